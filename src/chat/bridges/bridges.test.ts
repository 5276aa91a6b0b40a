/*
 * Runs the bridges against a chat served by test helpers: hub events and direct changes go into
 * the service's state, and the tests look at what arrives in the records and members of the view
 * model. What differs between tests is mostly when that happens, in a microtask, after the batch
 * time or on an explicit flush. The rest covers who may bind a target, what a failed request
 * leaves behind and how channels get their names.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { Collection } from "../../base/records/Collection";
import type { ChatUser } from "../../base/transfer/chatProtocol";
import { Message } from "../records/Message";
import { User } from "../records/people";
import { me, message, minh, userChannel } from "../testing/examples";
import { serveChat } from "../testing/serveChat";
import { ViewBridge } from "./ViewBridge";

afterEach(() => setClock());

test("the first message shows at once, those that follow it in one update, and emptying never waits", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const { state, hub, viewModel } = serveChat([userChannel()]);
  const { messageStore, userChannelStore } = viewModel();
  const { channel } = userChannelStore.records[0];
  const updates: number[] = [];
  messageStore.events.on("change", () => updates.push(messageStore.records.length));

  // Ten steps of 30 ms and the 200 ms after them make 500, the length of one batch.
  for (let number = 1; number <= 10; number++) {
    hub.fire("ReceiveMessage", { message: message(number), user: minh });
    await clock.advance(30);
  }
  await clock.advance(200);
  expect(userChannelStore.records[0].latestMessage?.body).toBe("Text 10");
  // A change is loaded into the record that is there, so the nested channel stays the same object
  // while the latest message moves on.
  expect(userChannelStore.records[0].channel).toBe(channel);
  state.removeItem("messages");
  // Message 1 is flushed in a microtask, messages 2 to 10 wait for the timer and arrive together,
  // and clearing the state resets the collection without a timer.
  expect(updates).toEqual([1, 10, 0]);
});

test("a conversation that opens after its messages have come has them all at once", async () => {
  const { hub, viewport, viewModel } = serveChat([userChannel()]);
  const { messageStore, messageApi } = viewModel();
  hub.fire("ReceiveMessage", { message: message(1) });
  // Lets the microtask run that shows the first message and starts the batch time; the second
  // message then has to wait.
  await Promise.resolve();
  hub.fire("ReceiveMessage", { message: message(2) });
  expect(messageStore.records).toHaveLength(1);
  // The reaction in showAtOnce fires immediately, so its flush brings the waiting message before
  // the call returns.
  messageApi.showAtOnce("c", viewport.ended);
  expect(messageStore.records).toHaveLength(2);
});

test("members of a model follow the state both ways, and everything is read again from a new cache", () => {
  const { state, service, viewport, viewModel } = serveChat([userChannel()]);
  const chat = viewModel();
  const changed = vi.fn();
  state.events.on("add", changed);
  service.updateChannelSelection("settings");
  chat.channelId = "x";
  expect([chat.targetType, state.getItem("selected.channelId")]).toEqual(["settings", "x"]);
  // Bound targets are remembered across all bridges, and the claim comes before any path is looked
  // at: even an empty map throws.
  expect(() => new ViewBridge(service, viewport.ended).bindViewModel(chat, {})).toThrow(
    "bound to some bridge already",
  );

  state.initCache();
  expect([chat.targetType, chat.channelId, chat.userChannelStore.records.length]).toEqual([
    "private",
    null,
    0,
  ]);
});

test("a target is bound once, and is free for another bridge after that", () => {
  const { service, viewport } = serveChat([userChannel()]);
  const [first, second] = [1, 2].map(() => new ViewBridge(service, viewport.ended));
  const users = new Collection(User);
  // The second call returns the bridge that exists and ignores its other key.
  expect(first.bindStore(users, "users")).toBe(first.bindStore(users, "roles"));
  expect(() => second.bindStore(users, "users")).toThrow("bound to some bridge already");
  first.unbind(users);
  service.state.removeItem("users");
  // Unbinding aborted the listeners, so the collection keeps its two records although the state
  // has lost them.
  expect(users.records).toHaveLength(2);
  second.bindStore(users, "users");
  // A new binding resets the collection and reads the state, which holds no users by now.
  expect(users.records).toHaveLength(0);
});

test.each([
  ["is stored", { body: { message: message(1, { body: "Hello" }) } }, "m1"],
  ["is refused", { status: 503 }, undefined],
  ["is answered by a web page", { body: "<html>Sign in to this network</html>" }, undefined],
  ["is answered by something else", { body: {} }, undefined],
])(
  "a message that %s keeps its text, and has an id only if it is stored",
  async (_case, reply, messageId) => {
    const { viewModel, sent } = serveChat([userChannel()], { "chat/channels/c/messages": reply });
    // A failure is reported inside sendChatMessage and never rejects here: the same record comes
    // back, without an id.
    const record = await viewModel().messageApi.sendChatMessage(
      new Message({ channelId: "c", body: "Hello" }),
    );
    expect([record.messageId, record.body]).toEqual([messageId, "Hello"]);
    expect(sent[0].body).not.toHaveProperty("messageId");
  },
);

test("talks about a document say which company reads along; others that would have one name are told apart by it", () => {
  const between = (channelId: string, other: ChatUser) =>
    userChannel({ channelId, tenants: [{ tenantId: other.tenantId, members: [me, other] }] });
  const { state, viewModel } = serveChat([
    between("1", minh),
    between("2", { ...minh, tenantId: "lotus" }),
    between("3", { ...minh, userId: "lan", name: "Lan Pham" }),
    ...[minh, { ...minh, tenantId: "lotus" }].map((other, index) => {
      const { channel } = between(`about${index}`, other);
      const topics = [{ topicId: "7", topicType: "form" as const, topicDetails: { title: "FO-1" } }];
      return userChannel({ ...channel, type: "topic", topics });
    }),
  ]);
  state.setItem("partners", { tenantId: "lotus", tenantName: "Lotus", canInitiateWith: true });
  const chat = viewModel();
  const looks = chat.userChannelStore.records.map(({ channel }) => chat.lookOf(channel));
  // Channels 1 and 2 would both be "Minh Tran", so they are described again with company names;
  // "Lan Pham" occurs once and stays as it is. Topics keep "FO-1" even though two share it.
  expect(looks.map(({ name }) => name)).toEqual([
    "Minh Tran",
    "Minh Tran (Lotus)",
    "Lan Pham",
    "FO-1",
    "FO-1",
  ]);
  // For a topic, the company goes into the superscript instead of the name.
  expect(looks.slice(3).map(({ superscript }) => superscript)).toEqual(["", "With Lotus"]);
});
