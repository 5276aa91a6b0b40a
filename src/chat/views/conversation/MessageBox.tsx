import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from "react";
import { formatNumber } from "../../../base/numbers/numberFormat";
import { MOST_MESSAGE_LENGTH } from "../../../base/transfer/chatProtocol";
import { browserFacts } from "../../../platform/browser";
import { IconButton } from "../../../ui/buttons/IconButton";
import { isComposing } from "../../../ui/isComposing";
import { windowStack } from "../../../ui/windows/WindowStack";
import type { Conversation } from "./Conversation";

const MOST_HEIGHT = 180;

/** Where the user writes. It grows with the text. */
export const MessageBox = observer(({ conversation }: { conversation: Conversation }) => {
  const box = useRef<HTMLTextAreaElement>(null);
  const { text, outgoing, mayWrite, isTooLong, sendFailed, isVisible, frame } = conversation;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured in the element
  useLayoutEffect(() => {
    if (box.current) fitHeight(box.current);
  }, [text, outgoing]);

  // A phone that is turned draws another box: what is typed next goes on from there.
  useLayoutEffect(() => {
    const end = box.current?.value.length ?? 0;
    box.current?.setSelectionRange(end, end);
  }, []);

  const takesFocus = mayWrite && isVisible && frame.isReadyChatView;
  useEffect(() => {
    // A frame later, a mask that has just gone has given the focus back.
    const request = requestAnimationFrame(() => {
      if (takesFocus && box.current && !isElsewhere(box.current)) box.current.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(request);
  }, [takesFocus]);

  const onKeyDown = (event: KeyboardEvent) => {
    if (!sends(event)) return;
    event.preventDefault();
    void conversation.send();
  };
  return (
    <div className="vexo-chat-input">
      {isTooLong ? (
        <p role="alert">
          Your message is longer than {formatNumber(MOST_MESSAGE_LENGTH, "0,000.#")} characters. Please
          shorten it, or send it in parts.
        </p>
      ) : (
        sendFailed && <p role="alert">Your message was not sent.{mayWrite && " Please try again."}</p>
      )}
      <textarea
        ref={box}
        rows={1}
        aria-label="Your message"
        placeholder={outgoing.join("\n") || "Your message..."}
        value={text}
        disabled={!mayWrite}
        onChange={({ target }) => conversation.type(target.value)}
        onKeyDown={onKeyDown}
      />
      <IconButton
        glyph="paper-plane"
        label="Send"
        color="primary"
        disabled={!mayWrite || isTooLong || !text}
        onMouseDown={(event) => event.preventDefault()} // the box keeps the focus, and phones their keyboard
        onClick={() => conversation.send()}
      />
    </div>
  );
});

/** Whether the user is in another window, such as the call that has just opened beside the chat. */
function isElsewhere(box: HTMLElement): boolean {
  const present = document.activeElement && windowStack.layerOf(document.activeElement);
  return Boolean(present) && present !== windowStack.layerOf(box);
}

/** Enter sends, but for the keyboards of phones and tablets, which have no other way to start a line. */
function sends({ key, shiftKey, nativeEvent }: KeyboardEvent): boolean {
  const { os } = browserFacts();
  return key === "Enter" && !shiftKey && !isComposing(nativeEvent) && os !== "Android" && os !== "iOS";
}

function fitHeight(box: HTMLTextAreaElement): void {
  // The margin holds its room while it is measured: the list above would grow for a moment, and lose its place.
  Object.assign(box.style, { marginTop: `${box.offsetHeight}px`, height: "auto", overflowY: "hidden" });
  const wanted = box.scrollHeight + box.offsetHeight - box.clientHeight;
  const height = `${Math.min(wanted, MOST_HEIGHT)}px`;
  Object.assign(box.style, { marginTop: "", height, overflowY: wanted > MOST_HEIGHT ? "auto" : "hidden" });
}
