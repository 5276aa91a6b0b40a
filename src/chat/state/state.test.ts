/*
 * These tests pin down how bags and the chat's state store values and announce changes. Most of
 * them collect announcements through `heardFrom` and compare the log as a whole, so a missing,
 * extra or reordered event fails them. The first three work on plain bags: defaults, nesting and
 * storage. The rest use `ChatState`, where one write may lead to others, such as a channel that
 * brings its people and its latest message.
 */
import { expect, test } from "vitest";
import { me, message, minh, userChannel } from "../testing/examples";
import { Bag, changeKinds } from "./Bag";
import { processRawUserChannel } from "./ChannelEntry";
import { ChatState } from "./ChatState";
import { EmptyStorage } from "./storages";

/**
 * Listens to every change kind and returns a live array, so changes made before the call are
 * missing and later ones appear in the order of their announcement.
 */
function heardFrom({ events }: Bag | ChatState): string[] {
  const heard: string[] = [];
  for (const kind of changeKinds) (events as Bag["events"]).on(kind, (path) => heard.push(`${path}.${kind}`));
  return heard;
}

const entry = (...sent: Parameters<typeof userChannel>) =>
  processRawUserChannel(userChannel(...sent), undefined, "me");

// Item 3 has the same id "a" as item 1: it takes over the first place, so the list reads [3, 2]
// and the change counts as a replacement.
test("a bag reads defaults, keeps the order of items, and announces each change once", () => {
  const bag = new Bag({ flag: null, group: { name: "x" }, items: [] });
  const heard = heardFrom(bag);
  expect([bag.getItem("flag"), bag.getItem("group.name"), bag.getItem("missing")]).toEqual([
    null,
    "x",
    false,
  ]);

  bag.setItem("items", 1, "a");
  bag.setItem("items", 2, "b");
  bag.setItem("items", 3, "a");
  // A path below a collection stores nothing and announces nothing, which the log further down
  // confirms.
  bag.setItem("items.too.deep", 4);
  expect(bag.getItem("items")).toEqual([3, 2]);
  bag.setItem("group.name", "y");
  bag.removeItem("group.name");
  // The second removal finds nothing to remove and stays silent. The default "x" doesn't come back
  // either: the value then reads as undefined.
  bag.removeItem("group.name");
  bag.removeItem("items");

  expect(bag.getItem("group.name")).toBeUndefined();
  expect(heard).toEqual([
    "items.add",
    "items.add",
    "items.replace",
    "group.name.add",
    "group.name.remove",
    "items.clear",
  ]);
});

test("a bag within another is reached by whole keys, and passes its changes on", () => {
  const [root, child] = [new Bag(), new Bag({ items: [] })];
  // A bag has one place at most, so the second attachment is refused.
  expect([child.attachTo(root, "chat"), child.attachTo(root, "other")]).toEqual([true, false]);
  const heard = heardFrom(root);
  child.setItem("chatIsReady", true);
  root.setItem("chat.items", 1, "a");
  // The child knows its items as "items". The parent's prefix means nothing to it, so this removes
  // and announces nothing.
  child.removeItem("chat.items");
  expect([root.getItem("chat.chatIsReady"), root.getItem("chatIsReady")]).toEqual([true, false]);
  expect(heard).toEqual(["chat.chatIsReady.add", "chat.items.add"]);
});

test("a bag keeps its values in its own storage, in its parent's or nowhere, until it is destroyed", () => {
  // No second argument gives a bag its own storage, null makes it use its parent's, and
  // `EmptyStorage` drops what is written, so "c" still reads 0.
  const [own, guest, none] = [
    new Bag({ a: 0 }),
    new Bag({ b: 0 }, null),
    new Bag({ c: 0 }, new EmptyStorage()),
  ];
  const root = new Bag({ own, guest, none });
  for (const path of ["own.a", "guest.b", "none.c"]) root.setItem(path, 1);
  const read = () => [own.getItem("a"), guest.getItem("b"), none.getItem("c")];
  expect(read()).toEqual([1, 1, 0]);
  root.destroy();
  expect(read()).toEqual([0, 0, 0]);
});

test("an operation sees its own writes, and stores the last of each key, or nothing when it fails", () => {
  const state = new ChatState();
  const heard = heardFrom(state);
  state.doOperation((operation) => {
    operation.setItem("users", minh);
    operation.setItem("users", { ...minh, name: "Minh" });
    // Read by id, the user is the one just written, but the whole list is still empty: it shows
    // what was stored before the operation.
    expect([operation.getItem("users", "minh")?.name, operation.getItem("users")]).toEqual(["Minh", []]);
  });
  const failing = () =>
    state.doOperation((operation) => {
      operation.setItem("users", me);
      throw new Error("broken");
    });
  expect(failing).toThrow("broken");
  // The state still accepts writes after the failure. The only event is from the first operation,
  // whose two writes to one id became a single "add".
  expect(state.setItem("currentUserId", null)).toBeNull();
  expect([heard, state.getItem("users").length]).toEqual([["users.add"], 1]);
});

test("listeners find a change whole, and what they write is announced after it", () => {
  const state = new ChatState();
  const heard = heardFrom(state);
  // The listener runs at the first "add" and already counts both users, hence "2". Its own write
  // is announced after the second user.
  state.events.once("add", () => state.setItem("currentUserId", String(state.getItem("users").length)));
  state.setItems("users", [me, minh]);
  expect([heard, state.getItem("currentUserId")]).toEqual([
    ["users.add", "users.add", "currentUserId.add"],
    "2",
  ]);
});

test("a channel spreads its people and its latest message; a new message then changes only what it must", () => {
  const state = new ChatState();
  // The author "gone" is no member of the channel, so a user named "Unknown" stands in, and
  // doesn't join the channel's own users.
  const stored = state.setItem(
    "userChannels",
    entry({ latestMessage: { message: message(1, { userId: "gone" }) } }),
  );
  expect(state.getItem("users").map(({ name }) => name)).toEqual(["Unknown", "Ingrid Solberg", "Minh Tran"]);
  expect([stored?.channel.users, state.getItem("messages").length]).toEqual([[me, minh], 1]);

  const heard = heardFrom(state);
  state.setItem("messages", message(3));
  // Message 2 arrives after message 3 but is older, so it is stored without touching the channel
  // or the unread flag.
  state.setItem("messages", message(2));
  expect(heard).toEqual(["messages.add", "userChannels.replace", "unreadMessages.replace", "messages.add"]);
  expect(state.getItem("userChannels", "c")?.latestMessage?.messageId).toBe("m3");
  // `toBe` compares identity: the inner channel object must survive a new message unchanged.
  expect(state.getItem("userChannels", "c")?.channel).toBe(stored?.channel);
});

test.each([
  ["an older marker", "m0", true],
  ["the marker of the latest message", "m1", false],
  ["no marker", undefined, false],
])("with %s, the unread flag is right", (_case, readMessageId, isUnread) => {
  const state = new ChatState();
  // An explicit undefined overrides the example's default marker "m0", which is how the third case
  // gets a channel without one.
  state.setItem("userChannels", entry({ latestMessage: { message: message(1) } }, { readMessageId }));
  expect(state.getItem("unreadMessages")).toBe(isUnread);
});

test("channels may be created once a partner allows it, until the cache is re-created", () => {
  const state = new ChatState();
  state.setItems("partners", [{ tenantId: "a", tenantName: "A", canInitiateWith: false }]);
  expect(state.getItem("forbidChannelCreation")).toBe(true);
  // One partner that allows it is enough to lift the ban.
  state.setItems("partners", [{ tenantId: "b", tenantName: "B", canInitiateWith: true }]);
  expect(state.getItem("forbidChannelCreation")).toBe(false);
  state.initCache();
  expect([state.getItem("forbidChannelCreation"), state.getItem("partners")]).toEqual([true, []]);
});
