/*
 * Checks how far a MessageList counts messages as read, and which one it scrolls to when news
 * arrives. Messages come from a served history or from events on the hub, and the results are read
 * from the stored marker or from a spy on grid.reveal.
 */
import { expect, test, vi } from "vitest";
import { message, minh, userChannel } from "../../testing/examples";
import { serveChat, serveHistory } from "../../testing/serveChat";
import { MessageList } from "./MessageList";

test("the read marker passes what has been on screen or is the user's own, and everything once the newest is seen", async () => {
  const { service, state, hub, viewport, viewModel } = serveChat([userChannel({}, { readMessageId: "m1" })], {
    "chat/channels/c/messages": { body: { users: [minh], messages: [1, 2, 3, 4].map((n) => message(n)) } },
  });
  await service.loadChannelMessages("c");
  const chat = viewModel();
  const list = new MessageList(chat.userChannelStore.records[0], chat, viewport.ended);
  // The marker is read back without waiting, so updateLastSeenMessageTo has to move it at once.
  const markerAfter = (...seen: string[]) => {
    list.noteSeen(seen);
    list.markSeen();
    return state.getItem("userChannels", "c")?.readMessageId;
  };
  // With m3 seen, m2 still blocks the marker at m1. Once m2 is seen too, it passes both and stops
  // before m4.
  expect([markerAfter("m3"), markerAfter("m2")]).toEqual(["m1", "m3"]);
  hub.fire("ReceiveMessage", { message: message(5, { userId: "me" }) });
  chat.messageApi.bridge.flush();
  expect([markerAfter(), markerAfter("m4")]).toEqual(["m3", "m5"]);
  for (const number of [6, 7, 8]) hub.fire("ReceiveMessage", { message: message(number) });
  chat.messageApi.bridge.flush();
  // m6 is never on screen and holds the marker at m5, until m8, the newest, is seen.
  expect([markerAfter("m7"), markerAfter("m8")]).toEqual(["m5", "m8"]);
});

test("however much is new since what was read last, the list stays there", async () => {
  const { service, hub, viewport, viewModel } = serveChat([userChannel({}, { readMessageId: "m1" })]);
  serveHistory([message(1)]);
  await service.loadChannelMessages("c");
  const chat = viewModel();
  const list = new MessageList(chat.userChannelStore.records[0], chat, viewport.ended);
  list.refresh();
  const reveal = vi.spyOn(list.grid, "reveal");
  for (let number = 2; number < 100; number += 1) hub.fire("ReceiveMessage", { message: message(number) });
  chat.messageApi.bridge.flush();
  // 98 messages are new after m1. More than one makes the list reveal the last read message at the
  // top, not the end.
  list.refresh();
  expect(reveal.mock.lastCall?.[0].messageId).toBe("m1");
});

// "c" is the channel's id and matches no message. In a talk that isn't loaded to its beginning,
// that opens the list at the end.
test.each([
  ["m96", "m96"],
  ["m2", "m2"],
  ["c", "m100"], // nothing yet
])(
  "read up to %s of 100, the list opens at %s, and doesn't go back there from the end",
  async (readMessageId, first) => {
    const { service, hub, viewport, viewModel } = serveChat([userChannel({}, { readMessageId })]);
    serveHistory(Array.from({ length: 100 }, (_, index) => message(index + 1)));
    service.updateChannelSelection("private", "c");
    // A list refreshed before its messages are there has no latest one, and reveals nothing.
    await vi.waitUntil(() => service.state.getItem("userChannels", "c")?.areMessagesLoaded);

    const chat = viewModel();
    const list = new MessageList(chat.userChannelStore.records[0], chat, viewport.ended);
    const reveal = vi.spyOn(list.grid, "reveal");
    const revealed = () => {
      list.refresh();
      return reveal.mock.lastCall?.[0].messageId;
    };
    expect(revealed()).toBe(first);
    // As if the user had scrolled to the end. m100 then counts as passed, so m101 is the one new
    // message and the list moves on to it, even where the marker is still at m2.
    list.followsEnd = true;
    hub.fire("ReceiveMessage", { message: message(101) });
    chat.messageApi.bridge.flush();
    expect(revealed()).toBe("m101");
  },
);
