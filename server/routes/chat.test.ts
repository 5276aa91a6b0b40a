/*
 * Runs the chat routes and the two hubs against a real test server: who reads, writes, hears
 * events and enters video rooms, and what becomes of repeated or corrected requests. A typical
 * test opens hubs with `listen`, acts through HTTP clients, and compares statuses and the names of
 * the events that arrived. The server and the four people signed in at the start are shared by all
 * tests, so channels, messages and settings carry over from one to the next. The last test
 * disables the partner's company and has to stay behind those that need `lan`.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ChatUser, TenantMembership } from "../../src/base/transfer/chatProtocol.ts";
import { withChanges } from "../../src/base/values/applyChange.ts";
import type { RoomMember } from "../../src/platform/hub/hubProtocol.ts";
import { HubTestClient } from "../testing/HubTestClient.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";

/**
 * The client and the ids of its user in one object, so that the same value can send requests and
 * be named as a member.
 */
type Person = TestClient & { userId: string; tenantId: string };

let server: Awaited<ReturnType<typeof startTestServer>>;
let ingrid: Person;
let minh: Person;
let clara: Person;
let lan: Person;

beforeAll(async () => {
  server = await startTestServer();
  // The order has to match the destructuring below. The first three belong to one company, the
  // last to its partner.
  const names = [
    "admin@vexo.example",
    "inspector@vexo.example",
    "designer@vexo.example",
    "admin@partner.example",
  ];
  [ingrid, minh, clara, lan] = await Promise.all(names.map(signIn));
});
afterAll(() => server.end());

/**
 * Each call makes a client with a session of its own. A test can therefore sign in somebody a
 * second time, and switch or log out there without disturbing the shared clients.
 */
async function signIn(userName: string): Promise<Person> {
  const client = new TestClient(server.address);
  const { userId, tenantId } = (await client.signIn(userName)).json;
  return Object.assign(client, { userId, tenantId });
}

async function listen(person: TestClient): Promise<HubTestClient> {
  const hub = await HubTestClient.connect(person, "chathub");
  // Connecting isn't enough to hear anything: events arrive only after this call. A later test
  // opens a hub without it and expects silence.
  await hub.call("JoinUserHubGroups");
  return hub;
}

/**
 * Only the other person is listed. The founder belongs to the channel all the same: in the last
 * test two are listed and three are found.
 */
const invite = (founder: Person, { tenantId, userId }: Person, type = "private") =>
  founder.post(`chat/channels/${type}`, { members: [{ tenantId, memberId: userId }] });
/**
 * A private channel between the same two people is found again rather than made anew, whoever
 * asks. Several tests thus share one channel, along with the messages that earlier tests left in
 * it.
 */
const pathBetween = async (founder: Person, other: Person) =>
  `chat/channels/${(await invite(founder, other)).json.channel.channelId}`;
/**
 * Taking the events also empties the list, so each call returns what has arrived since the one
 * before.
 */
const names = async (hub: HubTestClient) => (await hub.takeEvents()).map(({ name }) => name);
const identity = ({ tenantId, userId }: Person) => ({ tenantId, userId });

test("two people write to each other; nobody else hears or reads it, and each keeps an own marker", async () => {
  const [ofIngrid, ofMinh, ofClara] = await Promise.all([ingrid, minh, clara].map(listen));
  const path = await pathBetween(ingrid, minh);
  expect(await pathBetween(minh, ingrid)).toBe(path);
  // The author and the time in this body are false on purpose. The message has to carry the sender
  // from the session and the server's own time instead.
  const sent = { body: "One", copyId: "1", createdAt: "2020-01-01T00:00:00Z", userId: clara.userId };
  const first = (await ingrid.post(`${path}/messages`, sent)).json.message;
  // The same `copyId` from the same author stands for the same message, so the second post returns
  // the first one and stores nothing new.
  expect((await ingrid.post(`${path}/messages`, sent)).json.message).toEqual(first);
  expect(first).toMatchObject({ userId: ingrid.userId, createdAt: expect.not.stringContaining("2020") });
  const second = (await ingrid.post(`${path}/messages`, { body: "Two" })).json.message;

  // Three posts and two requests for the channel have led to one creation and two messages, so
  // repeats aren't announced either.
  expect(await names(ofMinh)).toEqual(["ReceiveChannelCreated", "ReceiveMessage", "ReceiveMessage"]);
  const hasUnread = async (person: Person) => (await person.get("chat/status")).json.hasUnread;
  expect([await hasUnread(ingrid), await hasUnread(minh)]).toEqual([false, true]);
  await ofIngrid.takeEvents();
  // The newer message is marked first and the older one after it. The marker must not move back,
  // which is why a single event is expected below.
  for (const { messageId } of [second, first]) await minh.post(`${path}/messages/${messageId}/lastseen`);
  expect((await minh.get(path)).json.readMessageId).toBe(second.messageId);
  // A marker concerns only its owner's own connections; the other person isn't told how far
  // somebody has read.
  expect([await names(ofMinh), await names(ofIngrid)]).toEqual([["ReceiveLastSeenMessageUpdated"], []]);

  // Writing moves the writer's own marker to the new message. The answer from the other side
  // doesn't mark this one as read for its sender: `ingrid` still has it unread after writing
  // "Four".
  const third = (await minh.post(`${path}/messages`, { body: "Three" })).json.message;
  await ingrid.post(`${path}/messages`, { body: "Four, while three is unread" });
  expect([await hasUnread(ingrid), (await minh.get(path)).json.readMessageId]).toEqual([
    true,
    third.messageId,
  ]);

  // The channel now holds One, Two, Three and Four. `skip` counts from the newest, so `skip=1`
  // leaves out Four, and `skip=2&take=1` leaves just Two. `startFrom` excludes the message of that
  // very time, which leaves One. Within an answer the oldest comes first.
  const texts = async (query: string) =>
    (await minh.get(`${path}/messages?${query}`)).json.messages.map(({ body }: typeof first) => body);
  expect([
    await texts("skip=1"),
    await texts("skip=2&take=1"),
    await texts(`startFrom=${second.createdAt}`),
  ]).toEqual([["One", "Two", "Three"], ["Two"], ["One"]]);

  // The expected statuses follow this order. An outsider gets 404 throughout, as if the channel
  // didn't exist; members who try to change who belongs to a private channel get 403. A text of
  // white space is refused with 400, and in the last attempt the user doesn't belong to the tenant
  // that is named with them.
  const attempts = [
    clara.get(path),
    clara.get(`${path}/messages`),
    clara.post(`${path}/messages`, { body: "Me too" }),
    clara.post(`${path}/members`, identity(clara)),
    clara.get(path.replace("channels", "video/access")),
    ingrid.post(`${path}/members`, identity(clara)),
    minh.send("DELETE", `${path}/members`, identity(ingrid)),
    minh.post(`${path}/messages`, { body: " \n" }),
    minh.post("chat/channels/private", { members: [{ tenantId: minh.tenantId, memberId: lan.userId }] }),
  ];
  expect((await Promise.all(attempts)).map(({ status }) => status)).toEqual([
    404, 404, 404, 404, 404, 403, 403, 400, 404,
  ]);
  // Checked after the attempts, so none of them may have brought the outsider into the channel's
  // audience.
  expect(await names(ofClara)).toEqual([]);
});

test("who may see a document reads its channel, and writes after joining", async () => {
  const { formId, templateId } = (await minh.get("form/?search=FO-10231")).json.forms[0];
  const topics = [{ topicId: formId, topicType: "form" }];
  // The partner can't see this document yet, and so can't open a channel about it.
  expect((await lan.post("chat/channels/topic", { topics })).status).toBe(404);
  const { channel } = (await minh.post("chat/channels/topic", { topics })).json;
  const path = `chat/channels/${channel.channelId}`;
  expect(channel.topics[0].topicDetails).toMatchObject({ title: expect.stringContaining("FO-10231") });
  expect((await clara.get(`form/${formId}`)).json.chatChannels).toEqual([channel.channelId]);

  const write = async () => (await clara.post(`${path}/messages`, { body: "A question" })).status;
  // The right to see the document is enough for reading. Writing takes membership, which people
  // who may read can give themselves.
  expect([(await clara.get(path)).json.access.permission, await write()]).toEqual(["read", 403]);
  await clara.post(`${path}/members`, identity(clara));
  expect([await write(), await write()]).toEqual([200, 200]);
  await ingrid.put(`template/${templateId}/settings/chat`, { isDisabled: true });
  // Switching chat off for the template stops writing but not reading. The count of two also shows
  // that neither refused message was stored.
  expect([(await clara.get(`${path}/messages`)).json.messages.length, await write()]).toEqual([2, 403]);
  // Switched on again because the other tests use the same server.
  await ingrid.put(`template/${templateId}/settings/chat`, { isDisabled: false });
  const notices = async () =>
    (await minh.get("notification")).json.filter(({ messageId }: { messageId?: string }) => messageId);
  const { channelId } = channel;
  // Two messages have led to a single notice, as `toMatchObject` also compares the length of an
  // array. It has status 0 until the channel's latest message is marked as seen, and status 1
  // afterwards.
  expect(await notices()).toMatchObject([{ formIds: [formId], channelId, status: 0 }]);
  const latest = (await minh.get(`${path}/messages`)).json.messages.at(-1);
  await minh.post(`${path}/messages/${latest.messageId}/lastseen`);
  expect(await notices()).toMatchObject([{ status: 1 }]);

  expect([(await lan.get(path)).status, (await clara.post(`${path}/members`, identity(lan))).status]).toEqual(
    [404, 403],
  );
  // Leaving takes away the right to write, while the view of the document still gives reading.
  expect((await clara.send("DELETE", `${path}/members`, identity(clara))).json.access.permission).toBe(
    "read",
  );
});

test("a partner who has the document for editing takes part in the talk about it, until it is no longer shared", async () => {
  // Takes the second document found, since the test before has already begun a talk about one from
  // this search.
  const [, { formId, templateId }] = (await ingrid.get("form/?search=FO-10231")).json.forms;
  await ingrid.put(`form/${formId}/sync/${lan.tenantId}`);
  // The partner has to fetch the document with the lock, which is what takes it over for editing;
  // being sent it is only the first half.
  await lan.get(`form/${formId}?applyLock=true`);
  const topics = [{ topicId: formId, topicType: "form" }];
  const begin = async () => (await ingrid.post("chat/channels/topic", { topics })).json.channel.channelId;
  const channelId = await begin();
  const path = `chat/channels/${channelId}`;
  const statuses = async () => [
    (await lan.get(`${path}/messages`)).status,
    (await lan.post(`${path}/messages`, { body: "A question" })).status,
  ];
  expect(await statuses()).toEqual([200, 200]);
  await ingrid.delete(`form/${formId}/sync/`);
  // Nobody took the partner out of the channel. The access went with the document.
  expect(await statuses()).toEqual([404, 404]);

  // With the next partner, a new talk begins.
  const mill = { name: "Mill", category: "factory", originTemplateIds: [templateId] };
  const { clientId } = (await ingrid.post("partner/", mill)).json;
  await ingrid.put(`form/${formId}/sync/${clientId}`);
  // The document no longer points to the talk with the first partner, so the next one can't come
  // upon what was said there.
  expect((await ingrid.get(`form/${formId}`)).json.chatChannels).toEqual([]);
  expect(await begin()).not.toBe(channelId);
});

test.each([
  {
    how: "exchanged with a partner",
    // These have to be functions: the table is built before `beforeAll` has run, when `ingrid` and
    // `lan` are still undefined.
    share: (formId: string) => ingrid.put(`form/${formId}/sync/${lan.tenantId}`),
    takeBack: (formId: string) => ingrid.delete(`form/${formId}/sync/`),
  },
  {
    how: "shown to a partner",
    share: (formId: string) => ingrid.post(`forms/${formId}/share`, { tenantId: lan.tenantId }),
    takeBack: (formId: string) => ingrid.delete(`forms/${formId}/share/${lan.tenantId}`),
  },
])(
  "before a document is $how, and while it is taken back, its owners talk among themselves",
  async (order) => {
    const { templateId } = (await ingrid.get("form/?search=FO-10231")).json.forms[0];
    // A new document for each row of the table, so that no sharing from another test affects which
    // talk is chosen.
    const { formId } = (await ingrid.post("form/", { templateId, title: "Trousers", data: [] })).json;
    const topics = [{ topicId: formId, topicType: "form" }];
    const begin = async () => (await ingrid.post("chat/channels/topic", { topics })).json.channel.channelId;
    const heard = async () => JSON.stringify((await lan.get("chat/channels")).json);
    // Begun before anything is shared, so this is the owners' own talk. The document then moves
    // between two talks: `among` while it is with its owners, `together` while it is shared.
    // Asking again opens the one that fits the moment instead of a third.
    const among = await begin();
    const { chatChannels } = (await order.share(formId)).json;
    // As soon as the document is shared, the earlier talk disappears from it, and the partner
    // can't open that talk even by its id.
    expect([chatChannels, (await lan.get(`chat/channels/${among}`)).status]).toEqual([[], 404]);

    // Nobody there has worked on it yet: those who were told of it hear the question.
    const together = await begin();
    expect(await heard()).toContain(together);
    expect((await order.takeBack(formId)).json.chatChannels).toEqual([among]);
    expect(await begin()).toBe(among);
    expect((await order.share(formId)).json.chatChannels).toEqual([together]);
    expect(await begin()).toBe(together);
    // Checked at the very end, after all the changes back and forth: the partner's list must never
    // have gained the internal talk.
    expect(await heard()).not.toContain(among);
  },
);

test("a talk names the companies that read along, also where nobody of them takes part", async () => {
  const { templateId } = (await ingrid.get("form/?search=FO-10231")).json.forms[0];
  const { formId } = (await ingrid.post("form/", { templateId, title: "Skirt", data: [] })).json;
  const weaver = { name: "Weaver", category: "factory", originTemplateIds: [templateId] };
  const { clientId } = (await ingrid.post("partner/", weaver)).json;
  // Shared with two partners, neither of whom does anything, so a company can only be named below
  // because it is able to read.
  for (const tenantId of [lan.tenantId, clientId]) await ingrid.post(`forms/${formId}/share`, { tenantId });
  const topics = [{ topicId: formId, topicType: "form" }];
  const { channel } = (await ingrid.post("chat/channels/topic", { topics })).json;
  // The list depends on who asks. The owner sees all three companies, while a partner finds only
  // the owner's in it.
  const readers = async (person: Person) => {
    const { tenants } = (await person.get(`chat/channels/${channel.channelId}`)).json.channel;
    return tenants.map(({ tenantId }: TenantMembership) => tenantId);
  };
  expect(await readers(ingrid)).toEqual([ingrid.tenantId, lan.tenantId, clientId]);
  // Partners don't learn of each other.
  expect(await readers(lan)).toEqual([ingrid.tenantId]);
});

test.each(["by name", "through a role"])(
  "a member %s hears and reads about a document only with the right to it, also once it is deleted",
  async (how) => {
    const katrin = await signIn("analyst@vexo.example");
    const [{ templateId }] = (await ingrid.get("form/?search=FO-10231")).json.forms;
    const { formId } = (await ingrid.post("form/", { templateId, title: `Gone ${how}`, data: [] })).json;
    const topics = [{ topicId: formId, topicType: "form" }];
    const path = `chat/channels/${(await ingrid.post("chat/channels/topic", { topics })).json.channel.channelId}`;
    // The role carries no rights and replaces the roles that the member had. What they can see of
    // the document then rests on the grant alone.
    const { roleId } = (await ingrid.post("account/role/", { name: `Nothing, ${how}` })).json;
    await ingrid.put(`users/${katrin.userId}`, { userRoleIds: [roleId] });
    const grant = `form/${formId}/authorizations/${katrin.userId}`;
    await ingrid.put(grant, { view: true });
    // Membership by name is taken up by the member, membership through a role is given by the
    // owner. Both must be worthless without the right to the document.
    if (how === "by name") await katrin.post(`${path}/members`, identity(katrin));
    else await ingrid.post(`${path}/roles`, { tenantId: ingrid.tenantId, userRoleId: roleId });

    const ofKatrin = await listen(katrin);
    // Posts a new message each time and then looks at three ways to learn of it: the event, the
    // list of messages and the list of channels.
    const reaches = async () => {
      await ingrid.post(`${path}/messages`, { body: "About the price" });
      const { channels } = (await katrin.get("chat/channels")).json;
      return [
        (await names(ofKatrin)).includes("ReceiveMessage"),
        (await katrin.get(`${path}/messages`)).status === 200,
        JSON.stringify(channels).includes(formId),
      ];
    };
    expect(await reaches()).toEqual([true, true, true]);
    await ingrid.delete(grant);
    // The membership itself is untouched here; only the grant is gone.
    expect(await reaches()).toEqual([false, false, false]);
    expect((await ingrid.delete(`form/${formId}`)).status).toBeLessThan(300);
    // Deleting the document must not reopen what the missing right had closed, though there is no
    // document left to check against.
    expect(await reaches()).toEqual([false, false, false]);
    // One message for each of the three calls of `reaches`. The owner keeps both the talk and the
    // title of the deleted document.
    expect((await ingrid.get(`${path}/messages`)).json.messages).toHaveLength(3);
    expect((await ingrid.get("chat/channels")).text).toContain(`"title":"Gone ${how}`);
  },
);

test("a role brings its holders into a channel, and takes them out again", async () => {
  const path = `chat/channels/${(await invite(ingrid, clara, "public")).json.channel.channelId}`;
  const { roles } = (await ingrid.get(`chat/usersroles?ids=${ingrid.tenantId}`)).json.tenants[0];
  // Looked up by its name because the ids are made by the server. `minh` is signed in as the
  // inspector and so holds this role.
  const role = {
    tenantId: ingrid.tenantId,
    userRoleId: roles.find(({ name }: { name: string }) => /Inspector/.test(name)).roleId,
  };
  const ofMinh = await listen(minh);
  await ingrid.post(`${path}/roles`, role);
  await ingrid.post(`${path}/messages`, { body: "Welcome" });
  await ingrid.send("DELETE", `${path}/roles`, role);
  await ingrid.post(`${path}/messages`, { body: "Gone" });
  // The new holder first hears of the channel and then of the role. Of the two messages only the
  // one sent while the role was in the channel arrives.
  expect(await names(ofMinh)).toEqual([
    "ReceiveChannelCreated",
    "ReceiveMemberRoleAdded",
    "ReceiveMessage",
    "ReceiveMemberRoleRemoved",
  ]);
});

// The five statuses belong to the five requests in `answers`, in order: read a private channel,
// write in it, open one, write about a document shared earlier, and begin a talk about another.
// The widest permission comes last and stays in force for the tests below.
test.each([
  ["readReply", [200, 200, 403, 200, 403]],
  ["read", [200, 403, 403, 403, 403]],
  ["none", [404, 404, 403, 403, 403]],
  ["readReplyInitiate", [200, 200, 200, 200, 200]],
])(
  "a partner that is granted %s reads, replies and starts conversations accordingly, also about shared documents",
  async (chatPermission, statuses) => {
    const [{ templateId }] = (await ingrid.get("form/?search=FO-10231")).json.forms;
    const beginAboutShared = async () => {
      const { formId } = (await ingrid.post("form/", { templateId, title: "Shared", data: [] })).json;
      await ingrid.put(`form/${formId}/sync/${lan.tenantId}`);
      return lan.post("chat/channels/topic", { topics: [{ topicId: formId, topicType: "form" }] });
    };
    // The partner needs the widest permission for a moment to begin the first talk. The permission
    // under test is set only after that.
    await ingrid.put(`partner/${lan.tenantId}`, { chatPermission: "readReplyInitiate" });
    const { channelId } = (await beginAboutShared()).json.channel;
    await ingrid.send("DELETE", `chat/channels/${channelId}/members`, identity(ingrid)); // she still reads it

    // Set before the requests, while both the channel about the document and the people's
    // memberships may be older: the permission applies to existing talks too.
    await ingrid.put(`partner/${lan.tenantId}`, { chatPermission });
    const path = await pathBetween(ingrid, lan);
    const answers = [
      await lan.get(`${path}/messages`),
      await lan.post(`${path}/messages`, { body: "Hi" }),
      await invite(lan, minh),
      await lan.post(`chat/channels/${channelId}/messages`, { body: "Hi" }),
      await beginAboutShared(),
    ];
    expect(answers.map(({ status }) => status)).toEqual(statuses);
  },
);

test("a connection belongs to the page, the session and the company that opened it", async () => {
  // Three refusals at connecting: nobody signed in, a page from another origin, and a status that
  // the test server was told to give.
  await expect(HubTestClient.connect(new TestClient(server.address), "chathub")).rejects.toThrow("401");
  await expect(HubTestClient.connect(minh, "chathub", "https://elsewhere.example")).rejects.toThrow("403");
  await minh.order({ path: "chathub", status: 503 });
  await expect(HubTestClient.connect(minh, "chathub")).rejects.toThrow("503");

  const path = await pathBetween(minh, ingrid);
  // Two more sessions of the same user as `ingrid`, one to switch companies and one to log out.
  // The shared client keeps its session for later tests.
  const [switching, leaving] = await Promise.all([
    signIn("admin@vexo.example"),
    signIn("admin@vexo.example"),
  ]);
  // All three connections belong to a member of the channel, yet each has a reason to hear
  // nothing: its session changes company, its session ends, or it never joined the groups.
  const hubs = [
    await listen(switching),
    await listen(leaving),
    await HubTestClient.connect(ingrid, "chathub"),
  ];
  // Switching to the company that is already open serves to get the list of companies; the second
  // switch goes to the other one.
  const { tenants } = (await switching.post("account/switch", { tenantId: ingrid.tenantId })).json;
  await switching.post(
    "account/switch",
    tenants.find(({ tenantId }: Person) => tenantId !== ingrid.tenantId),
  );
  await leaving.post("account/logout");
  await minh.post(`${path}/messages`, { body: "For the first company only" });
  expect(await Promise.all(hubs.map(names))).toEqual([[], [], []]);
  expect((await switching.get("chat/channels")).json.channels).toEqual([]);
});

test("a room lets in whom its token names, once, and passes signals on within itself", async () => {
  const accessPath = (await pathBetween(ingrid, minh)).replace("channels", "video/access");
  const [ofIngrid, ofMinh, ofClara] = await Promise.all(
    [ingrid, minh, clara].map((each) => HubTestClient.connect(each, "videohub")),
  );
  const { token, room } = (await ingrid.get(accessPath)).json;
  // A token is bound to its person and its room. These two failed attempts don't use it up, since
  // the proper one after them still succeeds.
  expect((await ofMinh.call("JoinRoom", room.roomId, token)).error).toBeDefined();
  expect((await ofIngrid.call("JoinRoom", "another", token)).error).toBeDefined();
  await ofIngrid.call("JoinRoom", room.roomId, token);
  // The same person with the same token, but it has been used already, so a second connection
  // needs a new one.
  expect(
    (await (await HubTestClient.connect(ingrid, "videohub")).call("JoinRoom", room.roomId, token)).error,
  ).toBeDefined();

  const { members } = (await ofMinh.call("JoinRoom", room.roomId, (await minh.get(accessPath)).json.token))
    .result;
  expect(JSON.parse(members[0].identity)).toEqual(identity(ingrid));
  // The outsider knows the right `sid` and still doesn't get through, as only one "Signal"
  // arrives: the one from within the room.
  for (const sender of [ofClara, ofMinh]) await sender.call("Signal", members[0].sid, { offer: 1 });
  expect(await names(ofIngrid)).toEqual(["ParticipantJoined", "Signal"]);
  await minh.post("test/hubs/cut");
  // The count is polled because the server notices the cut connections in its own time, not before
  // the request above returns.
  await expect
    .poll(async () => (await minh.get(`chat/channels/${room.roomId}`)).json.videoRoomParticipants)
    .toBe(0);
});

test("whoever comes back to a room takes the place of their lost connection, never anybody else's", async () => {
  const accessPath = (await pathBetween(ingrid, minh)).replace("channels", "video/access");
  const enter = async (person: Person, earlierSid?: string) => {
    const hub = await HubTestClient.connect(person, "videohub");
    const { token, room } = (await person.get(accessPath)).json;
    const { members } = (await hub.call("JoinRoom", room.roomId, token, earlierSid)).result;
    return { hub, members };
  };
  await enter(ingrid);
  const ofMinh = await enter(minh);
  // Only `ingrid` was in the room when `minh` entered, so this is the `sid` of her connection.
  const [{ sid }] = ofMinh.members;
  // Here `minh` claims a `sid` that belongs to somebody else. It must have no effect: both earlier
  // connections are still there, which makes two members.
  expect((await enter(minh, sid)).members).toHaveLength(2);
  expect((await enter(ingrid, sid)).members.map(({ sid }: RoomMember) => sid)).not.toContain(sid);
  // Heard by the first connection of `minh`: the second one joins, then the old connection of
  // `ingrid` leaves and the new one joins. The claim in between caused no "ParticipantLeft".
  expect(await names(ofMinh.hub)).toEqual(["ParticipantJoined", "ParticipantLeft", "ParticipantJoined"]);
});

test("whoever loses the right to call in the middle of it gets no signal, and meets no newcomer", async () => {
  const accessPath = (await pathBetween(ingrid, lan)).replace("channels", "video/access");
  const enter = async (person: Person) => {
    const hub = await HubTestClient.connect(person, "videohub");
    const { token, room } = (await person.get(accessPath)).json;
    return { hub, members: (await hub.call("JoinRoom", room.roomId, token)).result.members };
  };
  // The partner enters first, so that the first member `ingrid` finds on entering is the partner's
  // connection, to which the signal goes later.
  const ofLan = await enter(lan);
  const ofIngrid = await enter(ingrid);
  await ingrid.put(`partner/${lan.tenantId}`, { chatPermission: "none" });
  await ofIngrid.hub.call("Signal", ofIngrid.members[0].sid, { offer: 1 });
  // Just the arrival of `ingrid` from before the change; the signal sent afterwards is missing.
  expect(await names(ofLan.hub)).toEqual(["ParticipantJoined"]);
  // The one member left is the earlier connection of `ingrid` herself. The partner's was put out
  // of the room, which that connection hears as "ParticipantLeft" before the newcomer joins.
  expect((await enter(ingrid)).members).toHaveLength(1);
  expect(await names(ofIngrid.hub)).toEqual(["ParticipantLeft", "ParticipantJoined"]);
});

test("a channel that is corrected after a lost answer is one, with the people chosen last", async () => {
  const channel = (title: string, ...people: Person[]) => ({
    title,
    members: people.map(({ tenantId, userId }) => ({ tenantId, memberId: userId })),
  });
  const first = channel("Pirces", clara);
  // Each attempt has the same idempotency key, as when a form is sent again after a lost answer.
  // `withChanges` builds the body from the first attempt and the new values, so the server can
  // tell a correction from a plain repeat.
  const create = async (title: string, ...people: Person[]) => {
    const body = withChanges(first, channel(title, ...people));
    const answer = await ingrid.send("POST", "chat/channels/public", body, { "idempotency-key": "n" });
    return answer.json.channel.channelId;
  };
  const [ofMinh, ofClara] = await Promise.all([minh, clara].map(listen));
  const channelId = await create("Pirces", clara);
  expect(await create("Prices", minh)).toBe(channelId);
  // The person who was replaced sees the channel come and go, while the one chosen last hears only
  // of its creation.
  expect([await names(ofClara), await names(ofMinh)]).toEqual([
    ["ReceiveChannelCreated", "ReceiveMemberRemoved"],
    ["ReceiveChannelCreated"],
  ]);
  expect(await create("Pirces", clara)).toBe(channelId); // held up on the line
  // The late copy of the first attempt gets the channel's id as its answer but doesn't bring back
  // the old title.
  expect((await minh.get(`chat/channels/${channelId}`)).json.channel.title).toBe("Prices");
  await minh.post(`chat/channels/${channelId}/messages`, { body: "4.50" });
  // Somebody has written in the channel by now, so a further correction may no longer turn it into
  // a different one and makes a new channel instead.
  const other = await create("Prizes", clara);
  expect(other).not.toBe(channelId);
});

test("a channel that is corrected into one that is there already leaves no other behind", async () => {
  const members = [minh, clara].map(({ tenantId, userId }) => [{ tenantId, memberId: userId }]);
  const create = async (body: object) =>
    (await ingrid.send("POST", "chat/channels/private", body, { "idempotency-key": "t" })).json.channel
      .channelId;
  const withMinh = (await invite(ingrid, minh)).json.channel.channelId;
  // Begun by mistake with two other people. The correction leaves `minh` alone, for whom a private
  // channel with `ingrid` exists already.
  const first = { members: [...members[1], { tenantId: lan.tenantId, memberId: lan.userId }] };
  const mistaken = await create(first);
  // The answer is the existing channel, and the mistaken one is gone, even for a person who had
  // been invited to it.
  expect(await create(withChanges(first, { members: members[0] }))).toBe(withMinh);
  expect((await clara.get(`chat/channels/${mistaken}`)).status).toBe(404);
});

test("a text that is changed after a lost answer replaces the first one, unless somebody has seen that", async () => {
  const [{ templateId }] = (await minh.get("form/?search=FO-10231")).json.forms;
  const { formId } = (await ingrid.post("form/", { templateId, data: [] })).json;
  const topics = [{ topicId: formId, topicType: "form" }];
  const path = `chat/channels/${(await ingrid.post("chat/channels/topic", { topics })).json.channel.channelId}`;
  await minh.post(`${path}/members`, identity(minh));
  // Grows with each sending, so the texts get 2, 3, 4 and so on, while `copyId` stays the same.
  // That tells a newer text from an older one that merely arrives late.
  let sentAt = 1;
  const send = async (body: string, author = ingrid) => {
    sentAt += 1;
    return (await author.post(`${path}/messages`, { body, copyId: "2", sentAt })).json.message;
  };
  const texts = async () =>
    (await minh.get(`${path}/messages`)).json.messages.map(({ body }: { body: string }) => body);

  const ofIngrid = await listen(ingrid);
  const { messageId } = await send("At five");
  // Nobody else has seen the first text, so the message keeps its id and only its text changes.
  // Listeners get a second event with the same id, and the notice shows the new text without
  // becoming two.
  expect(await send("At six")).toMatchObject({ messageId, body: "At six" });
  const heard = (await ofIngrid.takeEvents()).filter(({ name }) => name === "ReceiveMessage");
  expect(heard).toMatchObject(
    ["At five", "At six"].map((body) => ({ data: { message: { messageId, body } } })),
  );
  const inbox: { messageId?: string }[] = (await minh.get("notification")).json;
  expect(inbox.filter((each) => each.messageId === messageId)).toMatchObject([
    { text: expect.stringMatching(/: At six$/) },
  ]);
  // From here on the text has been seen and must stay. "At seven" therefore becomes a message of
  // its own, and sending it twice still makes only one.
  await minh.post(`${path}/messages/${messageId}/lastseen`);
  await send("At seven");
  await send("At seven");
  // The same `copyId` from another author is no repeat: it counts for each author separately.
  await send("Fine", minh);
  // The first attempt, held up on the line.
  await ingrid.post(`${path}/messages`, { body: "At five", copyId: "2", sentAt: 2 });
  // The late copy with `sentAt` 2 is older than what replaced it, so it neither returns as a
  // message nor undoes "At six".
  expect(await texts()).toEqual(["At six", "At seven", "Fine"]);
});

test("who has worked on a document for their second company is asked about it there", async () => {
  // `elsewhere` is the same user as `ingrid` in a separate session, which works for the second
  // company while the shared client stays with the first.
  const [elsewhere, service] = await Promise.all(["admin@vexo.example", "service@vexo.example"].map(signIn));
  const { tenants } = (await elsewhere.post("account/switch", { tenantId: ingrid.tenantId })).json;
  const { tenantId } = tenants.find((each: Person) => each.tenantId !== ingrid.tenantId);
  // Both have to switch before the template and the document are made, so that these belong to the
  // second company.
  for (const person of [elsewhere, service]) await person.post("account/switch", { tenantId });
  const { templateId } = (await elsewhere.post("template/", { published: true })).json;
  const { formId } = (await elsewhere.post("form/", { templateId })).json;
  const topics = [{ topicId: formId, topicType: "form" }];
  const { channel } = (await service.post("chat/channels/topic", { topics })).json;
  // The author of the document is drawn into the talk as a member of the company where the work
  // was done, not of the one where the shared client is signed in.
  expect(channel.tenants).toMatchObject([
    { tenantId, members: [{ userId: service.userId }, { userId: ingrid.userId }] },
  ]);
});

test("a channel keeps the names of those who can't read it any more: the deleted, and the people of a closed company", async () => {
  const person = { name: "Nora Lie", email: "nora@vexo.example" };
  const { userId } = (await ingrid.post("users/", person)).json;
  const members = [
    { tenantId: ingrid.tenantId, memberId: userId },
    { tenantId: lan.tenantId, memberId: lan.userId },
  ];
  // The channel has to be made while both people can still read it; only then is one deleted and
  // the company of the other disabled.
  const { channel } = (await ingrid.post("chat/channels/private", { members })).json;
  expect((await ingrid.delete(`users/${userId}`)).status).toBe(200);
  const service = await signIn("service@vexo.example");
  await service.put(`admin/client/${lan.tenantId}`, { disabled: true });
  const { tenants } = (await ingrid.get(`chat/channels/${channel.channelId}`)).json.channel;
  const people: ChatUser[] = tenants.flatMap((tenant: TenantMembership) => tenant.members);
  const left = people.flatMap(({ hasLeft, name }) => (hasLeft ? name : []));
  // Three people remain listed: the founder and the two who can't read any more. Only those two
  // are marked with `hasLeft`, and both keep their names.
  expect([people.length, left]).toEqual([3, [person.name, "Lan Pham"]]);
});
