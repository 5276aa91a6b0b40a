import { expect, test, vi } from "vitest";
import { message, minh, userChannel } from "../../testing/examples";
import { serveChat } from "../../testing/serveChat";
import { MessageList } from "./MessageList";

test("the read marker passes only what has been on screen, or is the user's own", async () => {
  const { service, state, hub, viewport, viewModel } = serveChat([userChannel({}, { readMessageId: "m1" })], {
    "chat/channels/c/messages": { body: { users: [minh], messages: [1, 2, 3, 4].map((n) => message(n)) } },
  });
  await service.loadChannelMessages("c");
  const chat = viewModel();
  const list = new MessageList(chat.userChannelStore.records[0], chat, viewport.ended);
  const markerAfter = (...seen: string[]) => {
    list.noteSeen(seen);
    list.markSeen();
    return state.getItem("userChannels", "c")?.readMessageId;
  };
  expect([markerAfter("m4"), markerAfter("m2"), markerAfter("m3")]).toEqual(["m1", "m2", "m4"]);
  hub.fire("ReceiveMessage", { message: message(5) });
  hub.fire("ReceiveMessage", { message: message(6, { userId: "me" }) });
  chat.messageApi.bridge.flush();
  expect([markerAfter(), markerAfter("m5")]).toEqual(["m4", "m6"]);
});

test("the list opens where the user has stopped reading, and doesn't go back there from the end", async () => {
  const messages = [1, 2, 3, 4, 5].map((n) => message(n));
  const { service, hub, viewport, viewModel } = serveChat([userChannel({}, { readMessageId: "m1" })], {
    "chat/channels/c/messages": { body: { users: [minh], messages } },
  });
  await service.loadChannelMessages("c");
  const chat = viewModel();
  const list = new MessageList(chat.userChannelStore.records[0], chat, viewport.ended);
  const reveal = vi.spyOn(list.grid, "reveal");
  const revealed = () => {
    list.refresh();
    return reveal.mock.lastCall?.[0].messageId;
  };
  expect(revealed()).toBe("m1");
  list.followsEnd = true;
  hub.fire("ReceiveMessage", { message: message(6) });
  chat.messageApi.bridge.flush();
  expect(revealed()).toBe("m6");
});
