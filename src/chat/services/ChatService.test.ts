/*
 * Checks how the chat service turns server answers and hub events into state, mostly for cases
 * where the two disagree, arrive late or fail. Every test sets up its own chat with serveChat,
 * giving the channels held at the start and, where needed, replies by request path. It then calls
 * the service, fires hub events or flips the state items chatAvailable and chatIsReady, and reads
 * the outcome from the state and from the list of sent requests. Entries of replies can be
 * exchanged midway, so that a path that failed answers the next time. Much of the service's work
 * runs in the background without a promise to await, which is why many outcomes are polled.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { Account } from "../../core/session/Account";
import { Notifications } from "../../data/notifications/Notifications";
import { me, message, minh, userChannel } from "../testing/examples";
import { serveChat, serveHistory } from "../testing/serveChat";

/**
 * The tests rely on message(2) having the id "m2", and on a higher number meaning a later message.
 */
const latest = (number: number) => ({ latestMessage: { message: message(number), user: minh } });

test("loads wait until the chat is available, and equal ones share a request", async () => {
  const { state, service, sent } = serveChat([], {
    "chat/channels": { body: { channels: [userChannel()] } },
  });
  state.setItem("chatAvailable", false);
  // Both calls have the same query, so they make the same task key and the second joins the run of
  // the first.
  const loads = [
    service.loadUserChannels({ type: "private" }),
    service.loadUserChannels({ type: "private" }),
  ];
  // Gives the loads a turn to go wrong: a request that didn't wait for chatAvailable could show up
  // in sent by now. The loading flag is set before the wait, so it is already true.
  await Promise.resolve();
  expect([sent.length, state.getItem("channels.private.loading")]).toEqual([0, true]);

  state.setItem("chatAvailable", true);
  expect((await Promise.all(loads)).map((entries) => entries.length)).toEqual([1, 1]);
  expect([sent.length, state.getItem("channels.private.loading")]).toEqual([1, false]);
});

test("a long list goes on page by page, and what is unread far down in it is known from the start", async () => {
  const channels = Array.from({ length: 230 }, (_, index) =>
    userChannel({ channelId: `c${index}`, type: "topic" }),
  );
  // Only the last channel has a message. It lies beyond the first page of 100, so the feed alone
  // would not reveal that something is unread.
  channels[229].channel.latestMessage = { message: message(1, { channelId: "c229" }) };
  const { state, service } = serveChat([]);
  const fetch = vi.fn(async (address: string) => {
    const query = new URL(address).searchParams;
    const [skip, take] = [Number(query.get("skip")), Number(query.get("take"))];
    // Stands in for the server's filter: the unread query finds just c229, any other query pages
    // through all 230.
    const wanted = query.get("unreadOnly") === "true" ? channels.slice(-1) : channels;
    return Response.json({ channels: wanted.slice(skip, skip + take) });
  });
  vi.stubGlobal("fetch", fetch);
  const held = () => state.getItem("userChannels").length;

  await service.loadUserChannels({ type: "feed" });
  // 100 channels come from the first page and one, c229, from the extra query for unread ones,
  // which the feed makes because its page was full.
  expect([held(), state.getItem("unreadMessages")]).toEqual([101, true]);
  await service.loadUserChannels({ type: "topic" });
  // Far more calls than there are pages. Once a page comes back short, the list has no next page
  // and further calls return without a request.
  for (const _ of channels) await service.loadNextChannels("topic");
  // The five requests are the feed page, the unread query, and the topic pages at skip 0, 100 and
  // 200. The last one holds 30 channels, fewer than the 100 asked for, and so ends the list.
  expect([held(), fetch.mock.calls.length]).toEqual([230, 5]);
});

test("when another user takes over, what waits or runs is dropped without a notice", async () => {
  const { state, service } = serveChat([]);
  // Each request parks its answer here, so the test decides when it arrives and can let one come
  // in after the change of user.
  const answers: ((channels: unknown[]) => void)[] = [];
  const fetch = vi.fn(
    () => new Promise((answer) => answers.push((channels) => answer(Response.json({ channels })))),
  );
  vi.stubGlobal("fetch", fetch);
  const notice = vi.fn();
  const handler = handleErrorsWith(notice);
  const running = service.loadUserChannels({ type: "private" });
  await vi.waitUntil(() => answers.length === 1);
  // Now the message has to wait for the chat, while the load before it has already reached fetch.
  // The two cover both ways of being dropped.
  state.setItem("chatAvailable", false);
  const waiting = service.sendChatMessage({ channelId: "c", body: "For the first company" });

  // Must come before the old answer. The service then starts over and loads the feed and the
  // selected list for the new user.
  state.initCache();
  answers[0]([userChannel({ channelId: "old" })]);
  expect(await Promise.allSettled([running, waiting])).toMatchObject([
    { status: "rejected" },
    { status: "rejected" },
  ]);
  state.setItem("chatAvailable", true);
  // One request is from before the change and two are the fresh lists. The waiting message must
  // not add a fourth, or it would be sent in the name of the next user.
  await vi.waitUntil(() => answers.length === 3);
  for (const answer of answers.slice(1)) answer([userChannel({ channelId: "new" })]);
  await vi.waitUntil(() => state.getItem("channels.private.loaded"));

  // Puts the earlier handler back before the checks, so that a failing check doesn't leave the
  // mock in place.
  handleErrorsWith(handler);
  expect(state.getItem("userChannels").map(({ channelId }) => channelId)).toEqual(["new"]);
  expect([fetch.mock.calls.length, notice.mock.calls]).toEqual([3, []]);
});

test("a channel that somebody else creates gets its real access, and the event never lowers one", async () => {
  const { state, service, hub, sent } = serveChat([], { "chat/channels/c": { body: userChannel() } });
  const announced = vi.fn();
  service.events.on("vexo_form_channel_created", announced);
  const { channel } = userChannel({ type: "topic", topics: [{ topicId: "f", topicType: "form" }] });
  const permission = () => state.getItem("userChannels", "c")?.access.permission;

  hub.fire("ReceiveChannelCreated", channel);
  // The event carries a channel but no access, so the permission is "none" until the service has
  // asked the server for the user's own entry.
  expect([permission(), announced.mock.calls]).toEqual(["none", [["f", "c"]]]);
  await expect.poll(permission).toBe("readReply");
  expect(sent).toHaveLength(1);
  // The same event once more meets an entry with known access, which has to survive.
  hub.fire("ReceiveChannelCreated", channel);
  expect(permission()).toBe("readReply");
});

test("a change of members keeps the later message, and its read marker", () => {
  const { state, hub } = serveChat([userChannel(latest(1))]);
  hub.fire("ReceiveMessage", { message: message(2) });
  hub.fire("ReceiveLastSeenMessageUpdated", { channelId: "c", messageId: "m2" });
  // Markers can arrive out of order. This one is older than m2 and must not move the marker back.
  hub.fire("ReceiveLastSeenMessageUpdated", { channelId: "c", messageId: "m1" });
  hub.fire("ReceiveMemberAdded", { channelId: "c", userId: "lan", name: "Lan", tenantId: "elsewhere" });
  hub.fire("ReceiveMemberRemoved", { channelId: "c", tenantId: "own", userId: "me" });

  // Lan belongs to another tenant and appears in neither list. The removed user leaves
  // channel.users but stays among the participants.
  expect(state.getItem("userChannels", "c")).toMatchObject({
    latestMessage: { messageId: "m2" },
    readMessageId: "m2",
    isChannelMember: false,
    participants: [minh, me],
    channel: { users: [minh] },
  });
  expect([state.getItem("unreadMessages"), state.getItem("users", "minh")]).toEqual([false, minh]);
});

test("a deleted member who writes again can be answered", () => {
  const { state, hub } = serveChat([
    userChannel({ tenants: [{ tenantId: "own", members: [me, { ...minh, hasLeft: true }] }] }),
  ]);
  hub.fire("ReceiveMessage", { message: message(2), user: minh });
  expect(state.getItem("userChannels", "c")?.channel.users).toEqual([me, minh]);
});

// Each case is another way to learn of the loss: the hub says so, a complete list lacks the
// channel, or a request for its messages gets a 404.
test.each<[string, (chat: ReturnType<typeof serveChat>) => unknown]>([
  [
    "a removal",
    ({ hub }) => hub.fire("ReceiveMemberRemoved", { channelId: "c", tenantId: "own", userId: "me" }),
  ],
  ["a list without it", ({ service }) => service.loadUserChannels()],
  ["a refusal", ({ service }) => service.loadChannelMessages("c").catch(() => undefined)],
])("after %s, a channel that may not be read any more is forgotten", async (_, happen) => {
  // These two are missing from the list as well but must stay: the server still hands out the
  // first, and a 503 for the second says nothing about the right to read it.
  const others = ["lookedInto", "unanswered"];
  const chat = serveChat([userChannel(latest(1)), ...others.map((channelId) => userChannel({ channelId }))], {
    "chat/channels": { body: { channels: [] } },
    "chat/channels/c": { status: 404 },
    "chat/channels/c/messages": { status: 404 },
    "chat/channels/lookedInto": { body: userChannel({ channelId: "lookedInto" }) },
    "chat/channels/unanswered": { status: 503 },
  });
  await happen(chat);
  // Asks about both directly, so that they are put to the test in every case and not just after
  // the list. A rejection here would fail the test.
  await Promise.all(others.map((channelId) => chat.service.dropIfLost(channelId)));
  // The service looks into c in the background, so its removal can come after the awaited call.
  await expect
    .poll(() => chat.state.getItem("userChannels").map(({ channelId }) => channelId))
    .toEqual(others);
  expect(chat.state.getItem("messages")).toEqual([]);
});

test("a message brings its channel in, and a selection waits for that", async () => {
  const { state, service, hub, sent } = serveChat([], {
    "chat/channels/c": { body: userChannel(latest(2)) },
    "chat/channels/c/messages": { body: { messages: [message(1), message(2), message(3)] } },
  });
  // The channel is not held yet, so its messages can't be loaded here. That starts when the entry
  // arrives and may be read.
  service.updateChannelSelection("private", "c");
  hub.fire("ReceiveMessage", { message: message(2), user: minh });
  hub.fire("ReceiveMessage", { message: message(3), user: minh });
  await vi.waitUntil(() => state.getItem("userChannels", "c")?.areMessagesLoaded);
  // Two messages arrive, yet the channel is requested once, and its messages only after it.
  expect(sent.map(({ path }) => path)).toEqual(["chat/channels/c", "chat/channels/c/messages"]);
  // The server's entry names m2 as the latest, but m3 has come through the hub meanwhile and must
  // not be replaced by the older answer.
  expect(state.getItem("userChannels", "c")?.latestMessage?.messageId).toBe("m3");
});

test("when the hub is back, what was written meanwhile is fetched", async () => {
  const { state, service, replies } = serveChat([userChannel(latest(1))], {
    "chat/channels/c/messages": { body: { messages: [message(1)] } },
    "chat/channels": { body: { channels: [userChannel(latest(3))] } },
  });
  // Marks the conversation as loaded. Gaps are noted only for loaded conversations, so without
  // this the return of the hub would not refresh it as one.
  await service.loadNews("c");
  replies["chat/channels/c/messages"] = { body: { messages: [message(1), message(2), message(3)] } };
  state.setItem("chatIsReady", false);
  state.setItem("chatIsReady", true);
  await expect.poll(() => state.hasItem("messages", "m2")).toBe(true);
});

test("a talk is loaded once all that is new in it is there, though the line has dropped on the way", async () => {
  const { state, service } = serveChat([userChannel(latest(100), { readMessageId: "m2" })]);
  serveHistory(Array.from({ length: 100 }, (_, index) => message(index + 1)));
  const { fetch } = globalThis;
  // Only the large pages that search back to the read marker fail. The first page of 40 brings m61
  // to m100, and m2 is still out of reach, so the talk must not count as loaded.
  vi.stubGlobal("fetch", async (address: string) =>
    address.includes("take=1000") ? new Response("", { status: 503 }) : fetch(address),
  );
  service.updateChannelSelection("private", "c");
  await expect.poll(() => service.failedChannels.has("c")).toBe(true);
  vi.stubGlobal("fetch", fetch);
  // The return of the hub loads the selection again, because its messages were never marked as
  // loaded.
  state.setItem("chatIsReady", false);
  state.setItem("chatIsReady", true);
  await vi.waitUntil(() => state.getItem("userChannels", "c")?.areMessagesLoaded);
  expect(state.hasItem("messages", "m2")).toBe(true);
});

test("a list that can't be had when the hub is back is fetched later", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { state, replies } = serveChat([userChannel(latest(1))], { "chat/channels": { status: 503 } });
  state.setItem("chatIsReady", false);
  state.setItem("chatIsReady", true);
  // Lets the first attempt fail before the reply is exchanged. Otherwise that attempt could
  // succeed and the repetition would go untested.
  await vi.advanceTimersByTimeAsync(1000);
  replies["chat/channels"] = { body: { channels: [userChannel(latest(3))] } };
  // The repetition comes after about 30 seconds, with some variation. 45 seconds leave room for
  // it.
  await vi.advanceTimersByTimeAsync(45_000);
  expect(state.getItem("userChannels", "c")?.latestMessage?.messageId).toBe("m3");
});

test("what was read while the server was away counts as read there when the hub is back", async () => {
  const path = "chat/channels/c/messages/m2/lastseen";
  const { state, service, replies, sent } = serveChat([userChannel(latest(2), { readMessageId: "m1" })], {
    [path]: { status: 503 },
  });
  await expect(service.updateLastSeenChatMessage("c", "m2")).rejects.toThrow("503");
  replies[path] = { body: {} };
  state.setItem("chatIsReady", false);
  state.setItem("chatIsReady", true);
  // The marker moved to m2 at once in spite of the 503, so the second request names the same
  // message.
  await expect.poll(() => sent.filter((request) => request.path === path).length).toBe(2);
});

test("what is read while nobody is signed in asks for no sign-in, and counts as read there later", async () => {
  const { state, service, sent } = serveChat([userChannel(latest(2), { readMessageId: "m1" })], {
    "chat/channels/c/messages/m2/lastseen": {},
  });
  const promptLogin = vi.spyOn(Account, "promptLogin").mockReturnValue();
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(false);
  // The rejection has no reason, unlike the 503 elsewhere, but the marker is still remembered as
  // unheard.
  await expect(service.updateLastSeenChatMessage("c", "m2")).rejects.toBeUndefined();
  expect([promptLogin.mock.calls, sent]).toEqual([[], []]);
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  state.setItem("chatIsReady", false);
  state.setItem("chatIsReady", true);
  await expect.poll(() => sent.map(({ path }) => path)).toContain("chat/channels/c/messages/m2/lastseen");
});

test("what was read on a broken line counts as read there once it is answered", async () => {
  const { service, replies, sent } = serveChat([userChannel(latest(2), { readMessageId: "m1" })], {
    "chat/channels/c/messages/m2/lastseen": { status: 503 },
    "chat/channels/c/messages": { body: { message: message(3, { userId: "me" }) } },
  });
  await expect(service.updateLastSeenChatMessage("c", "m2")).rejects.toThrow("503");
  replies["chat/channels/c/messages/m3/lastseen"] = { body: {} };
  await service.sendChatMessage({ channelId: "c", body: "Answer" });
  // The user had read everything, so the answer moves the marker from m2 to m3. What is sent again
  // is the current marker, not the one that failed.
  await expect.poll(() => sent.at(-1)?.path).toBe("chat/channels/c/messages/m3/lastseen");
});

test("a notice counts as read once its message is, in whatever window", async () => {
  const { hub } = serveChat([userChannel(latest(1))], {
    "notification/": { body: [{ notificationId: "n", channelId: "c", status: 1 }] },
  });
  Notifications.loadData([{ notificationId: "n", channelId: "c" }]);
  // The event comes from the hub, as it would if the message had been read in another window.
  // Nothing is called on the service here.
  hub.fire("ReceiveLastSeenMessageUpdated", { channelId: "c", messageId: "m1" });
  await expect.poll(() => Notifications.find("n")?.status).toBe(1);
});

test("a list that failed to load is asked for again when the chat is next opened", async () => {
  const { state, service, replies } = serveChat([], { "chat/channels": { status: 503 } });
  service.updateChannelSelection("public");
  await vi.waitUntil(() => !state.getItem("channels.public.loading"));
  replies["chat/channels"] = { body: { channels: [userChannel()] } };
  await expect
    .poll(() => {
      // Opens the chat again at each poll. Without a target the selected one, "public", stays, and
      // a list that is loading or loaded is not requested anew.
      service.updateChannelSelection();
      return state.hasItem("userChannels", "c");
    })
    .toBe(true);
});

test("of a channel that may not be read, no messages are asked for", async () => {
  const { service, sent } = serveChat([userChannel({}, { access: undefined })]);
  await service.loadChannelMessages("c");
  expect([sent, service.isAllowedForVideoCall("c")]).toEqual([[], false]);
});

// All three get the same data, and the body keeps what fits the type: a private channel has no
// title, and a topic channel has neither title nor members.
test.each([
  ["private", { members: [{ tenantId: "own", memberId: "minh" }] }],
  ["public", { members: [{ tenantId: "own", memberId: "minh" }], title: "News" }],
  ["topic", { topics: [{ topicId: "f", topicType: "form" }] }],
] as const)("a %s channel is created with what belongs to its type", async (type, body) => {
  const { service, sent } = serveChat([], { [`chat/channels/${type}`]: { body: userChannel({ type }) } });
  await service.createChannel({
    type,
    title: "News",
    users: [minh],
    topics: [{ topicId: "f", topicType: "form" }],
  });
  expect(sent[0].body).toEqual(body);
});

test("a gap is filled even behind a message of one's own, and however long it is; none of it counts as read", async () => {
  const { state, service } = serveChat([userChannel(latest(1), { readMessageId: "m1" })]);
  const stored = [message(1)];
  serveHistory(stored);
  await service.loadNews("c");
  // The gap is noted now, after m1. If the user's own m100 were kept first, the gap would begin
  // behind it and m2 to m99 would not be looked for.
  state.setItem("chatIsReady", false);
  stored.push(...Array.from({ length: 99 }, (_, index) => message(index + 2)));
  // m100 is the user's own, but the gap means that something before it may be unread, so the read
  // marker stays at m1.
  service.keepMessage({ message: message(100, { userId: "me" }) });
  state.setItem("chatIsReady", true);
  expect(service.isFillingGap("c")).toBe(true);
  await expect.poll(() => service.isFillingGap("c")).toBe(false);
  // The first page of 40 reaches back to m61, which is later than m1, so a second one with skip 40
  // and take 1000 fetches the rest.
  expect(state.getItem("messages")).toHaveLength(100);
  expect(state.getItem("userChannels", "c")?.readMessageId).toBe("m1");
});

test("older messages come page by page to the first, though many were written within a second", async () => {
  const { state, service } = serveChat([userChannel(latest(130))]);
  // Messages are 7 ms apart, so all 130 fall within one second, the last at 910 ms. Requests name
  // whole seconds, and the start time alone can't tell the pages apart.
  const writtenAt = (number: number) => new Date(Date.UTC(2026, 0, 1) + 7 * number).toISOString();
  serveHistory(
    Array.from({ length: 130 }, (_, index) => message(index + 1, { createdAt: writtenAt(index + 1) })),
  );
  await service.loadChannelMessages("c");
  const counts = [];
  while (await service.loadOlderMessages("c")) counts.push(state.getItem("messages").length);
  // The first load brings m91 to m130. The start is then rounded up to the full second and the 40
  // messages already there are skipped, which gives 80, then 120, then 130. A fourth request finds
  // nothing older, which ends the loop and marks the channel as whole.
  expect([counts, service.isWhole("c")]).toEqual([[80, 120, 130], true]);
});

test("an answer doesn't skip what is unread", async () => {
  const { state, service } = serveChat([userChannel(latest(3000), { readMessageId: "m70" })]);
  // Messages after m70 are unread, so the user's own message is kept without moving the marker to
  // m3001.
  service.keepMessage({ message: message(3001, { userId: "me" }) });
  expect(state.getItem("userChannels", "c")?.readMessageId).toBe("m70");
});
