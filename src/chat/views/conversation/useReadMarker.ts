import { type RefObject, useEffect } from "react";
import { clock, type Timer } from "../../../base/dates/clock";
import type { MessageList } from "./MessageList";

/** Scrolling has ended, and new rows have been measured, after so many milliseconds. */
const REST_TIME = 120;

/** While a list is active, moves its read marker to the last bubble that the user can see. */
export function useReadMarker(
  list: MessageList,
  frame: RefObject<HTMLElement | null>,
  isActive: boolean,
): void {
  const { messages } = list;
  useEffect(() => {
    const element = frame.current;
    if (!isActive || !element || !messages.length) return;
    let timer: Timer | undefined;
    const lookSoon = () => {
      clock.clearTimeout(timer);
      timer = clock.setTimeout(() => list.markSeen(lastSeenIn(element)), REST_TIME);
    };
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true, passive: true };
    element.addEventListener("scroll", lookSoon, options);
    // After each of these, what lay over the list may be gone.
    for (const name of ["visibilitychange", "focusin", "pointerup"])
      document.addEventListener(name, lookSoon, options);
    lookSoon();
    return () => {
      listening.abort();
      clock.clearTimeout(timer);
    };
  }, [list, frame, isActive, messages]);
}

/** The id of the last message whose bubble is within the list, with nothing over it. */
function lastSeenIn(list: HTMLElement): string | undefined {
  if (document.hidden) return undefined;
  const area = list.getBoundingClientRect();
  const isSeen = (bubble: Element) => {
    const { left, right, top, bottom } = bubble.getBoundingClientRect();
    const [from, to] = [Math.max(top, area.top), Math.min(bottom, area.bottom)];
    return from < to && bubble.contains(document.elementFromPoint((left + right) / 2, (from + to) / 2));
  };
  return [...list.querySelectorAll<HTMLElement>(".vexo-chat-message-text")].findLast(isSeen)?.dataset.message;
}
