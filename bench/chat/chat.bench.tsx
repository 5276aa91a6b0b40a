/*
 * Times the chat window against a plain React list that shows the same channels and messages. The
 * chat's state is filled and its channel selected before the window first opens, and later events
 * come in through the hub of the test service. After the opening comparison, both views stay on
 * the page and grow with each arriving message. All messages come from one counter, which also
 * tells the end of the test which message to wait for. The last step counts which parts of the
 * page a single message touches.
 */
import { memo, useState } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { ChatMessage } from "../../src/base/transfer/chatProtocol";
import { changeEntry, keepMessages } from "../../src/chat/state/chatChanges";
import { me, message, userChannel } from "../../src/chat/testing/examples";
import { serveChat } from "../../src/chat/testing/serveChat";
import ChatWindow from "../../src/chat/views/ChatWindow";
import { painted } from "../../src/ui/painted";
import { showWindow } from "../../src/ui/screens/openWindows";
import { draw } from "../../src/ui/testing/draw";
import { compare } from "../compare";
import { drawNow } from "../draw";

const people = Array.from({ length: 1000 }, (_, index) => ({
  userId: `u${index}`,
  name: `User ${index}`,
  tenantId: "own",
}));
const channels = Array.from({ length: 100 }, (_, index) => {
  // Each channel starts eight people further on, so neighbours share most of their members: c0 has
  // u0 to u198 and c1 has u8 to u206. The last slice ends before 991, within the 1,000 people, so
  // every channel gets its full 199 besides `me`.
  const members = [me, ...people.slice(index * 8, index * 8 + 199)];
  return userChannel({ channelId: `c${index}`, tenants: [{ tenantId: "own", members }] });
});
let lastNumber = 0;
/**
 * Numbers start at 1 and are never used twice. The text is repeated one to four times, which
 * varies the height of the messages. The sender changes every three numbers, so 3, 4 and 5 come
 * from u1, and the remainder of 199 keeps senders among the members of c0.
 */
function nextMessage(): ChatMessage {
  lastNumber += 1;
  const body = "The lot is ready for inspection. ".repeat(1 + (lastNumber % 4));
  return message(lastNumber, { channelId: "c0", userId: `u${Math.floor(lastNumber / 3) % 199}`, body });
}
const history = Array.from({ length: 1000 }, nextMessage);

/** The baseline: all channels and messages in plain React, with the list scrolled to its end. */
const plain = { add: (_message: ChatMessage) => {}, markRead: (_id: string) => {} };

function PlainChat() {
  const [messages, setMessages] = useState(history);
  const [read, markRead] = useState("");
  // Each render puts the current state setters into `plain`, so the test can change this component
  // from outside. `add` builds on the previous list, so many calls within one draw all take
  // effect.
  Object.assign(plain, {
    markRead,
    add: (added: ChatMessage) => setMessages((before) => [...before, added]),
  });
  const last = messages[messages.length - 1];
  // Just the first row depends on the last message and the read marker; the other channel rows
  // keep their text, so `memo` skips them. The inline ref is a new function in each render, so
  // React calls it again and the list scrolls back to its end.
  return (
    <div style={{ display: "flex", width: 820, height: 560 }}>
      <div style={{ width: 300, overflow: "auto" }}>
        {channels.map(({ channel: { channelId } }, index) => (
          <PlainRow key={channelId} text={index ? channelId : `${last.body} ${read}`} />
        ))}
      </div>
      <div style={{ flex: 1, overflow: "auto" }} ref={(list) => list?.scrollTo(0, list.scrollHeight)}>
        {messages.map(({ messageId, body }) => (
          <PlainRow key={messageId} text={body} />
        ))}
      </div>
    </div>
  );
}

const PlainRow = memo(({ text }: { text: string }) => <div style={{ padding: 8 }}>{text}</div>);

test("a chat of 100 channels with 200 members each, and 1,000 messages in one", async () => {
  await page.viewport(1280, 800);
  const { state, service, hub, viewport, viewModel } = serveChat(channels);
  // Stores the history and marks it as loaded before the channel is selected, so the window finds
  // its messages in the state.
  state.doOperation((operation) => {
    keepMessages(operation, "c0", history, []);
    changeEntry(operation, "c0", { areMessagesLoaded: true });
  });
  service.updateChannelSelection("private", "c0");
  service.updateLastSeenChatMessage = async () => {}; // the marker is measured by itself
  draw();
  await painted();

  const plainRoot = createRoot(document.body.appendChild(document.createElement("div")));
  let close = () => {};
  // Gives each window its own abort signal and replaces `close` with a function for that window.
  // `close` must therefore be read after `open` has run.
  const open = () => {
    const lifetime = new AbortController();
    const chat = viewModel(lifetime.signal);
    const window = ChatWindow.create({ chat }, viewport);
    close = () => {
      window.end();
      lifetime.abort();
    };
    drawNow(() => showWindow(ChatWindow, window));
    return chat;
  };
  await compare("Open and close the window", {
    plain: () => {
      drawNow(() => plainRoot.render(<PlainChat />));
      drawNow(() => plainRoot.render(null));
    },
    chat: () => {
      open();
      // Makes sure that messages were really drawn; otherwise an empty window would count as a
      // fast one.
      expect(document.querySelector(".vexo-chat-message")).not.toBeNull();
      drawNow(close);
    },
  });

  drawNow(() => plainRoot.render(<PlainChat />));
  const { bridge } = open().messageApi;
  await painted();
  const receive = () => hub.fire("ReceiveMessage", { message: nextMessage() });
  // Flushes the bridge inside the draw, so changes it still holds back are shown within the
  // measured time.
  const shown = (work: () => unknown) =>
    drawNow(() => {
      work();
      bridge.flush();
    });

  await compare("One message arrives", {
    plain: () => drawNow(() => plain.add(nextMessage())),
    chat: () => shown(receive),
  });

  // Both works raise the same counter, so every marker is new and moves forward.
  let read = 0;
  await compare("One read marker moves", {
    plain: () => drawNow(() => plain.markRead(`m${++read}`)),
    chat: () =>
      shown(() => hub.fire("ReceiveLastSeenMessageUpdated", { channelId: "c0", messageId: `m${++read}` })),
  });

  // A second holds two batches.
  const inTwoBatches = (add: () => unknown, show: (work: () => void) => void) => {
    // Draws twice, with 100 messages added before each draw.
    for (const count of [100, 100]) show(() => Array.from({ length: count }, add));
  };
  // Each round leaves 200 more messages in both views, so five rounds add 1,000 to each.
  await compare(
    "200 messages arrive within a second",
    {
      plain: () => inTwoBatches(() => plain.add(nextMessage()), drawNow),
      chat: () => inTwoBatches(receive, shown),
    },
    5,
  );

  // Waits until the chat shows the newest message, so that drawing left over from the comparisons
  // isn't counted below.
  await expect.poll(() => document.querySelector(`[data-message="m${lastNumber}"]`)).not.toBeNull();
  // The callback stays empty because `takeRecords` collects the changes synchronously, before it
  // could be called.
  const changes = new MutationObserver(() => {});
  changes.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
  shown(receive);
  // Text nodes have no `closest`, so their parent element stands for them; a detached one has no
  // parent and drops out.
  const targets = changes
    .takeRecords()
    .map(({ target }) => (target instanceof Element ? target : target.parentElement));
  // Counts an element once, however many changes it had. An inserted bubble is recorded on its
  // container, so the new message isn't counted for its insertion.
  const changed = (selector: string) =>
    new Set(targets.flatMap((target) => target?.closest(selector) ?? [])).size;
  console.log(
    `One message changes ${changed(".vexo-chat-channel")} channel row and ${changed(".vexo-chat-message")} earlier bubbles`,
  );
  plainRoot.unmount();
});
