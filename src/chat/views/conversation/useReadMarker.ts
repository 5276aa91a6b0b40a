import { type RefObject, useEffect } from "react";
import { clock, type Timer } from "../../../base/dates/clock";
import { reportFailure } from "../../../base/events/reportFailure";
import type { MessageList } from "./MessageList";

/** Scrolling has ended, and new rows have been measured, after so many milliseconds. */
const REST_TIME = 120;
/** So near the end, in pixels, the list is taken to be there. */
const NEAR_END = 20;

/**
 * While a list is active, notes which messages the user sees, also in passing, and moves the read marker when the list
 * has come to rest. Near its top, older messages are loaded.
 */
export function useReadMarker(
  list: MessageList,
  frame: RefObject<HTMLElement | null>,
  isActive: boolean,
): void {
  const { messages } = list;
  useEffect(() => {
    const element = frame.current;
    const scroller = element?.querySelector(".vexo-grid");
    if (!isActive || !element || !scroller || !messages.length) return;
    let timer: Timer | undefined;
    let request = 0;
    let topBefore = scroller.scrollTop;

    const look = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      if (scrollHeight - scrollTop - clientHeight < NEAR_END) list.followsEnd = true;
      else if (scrollTop < topBefore) list.followsEnd = false;
      topBefore = scrollTop;
      list.noteSeen(seenIn(element));
    };
    const rest = () => {
      look();
      list.markSeen();
      if (scroller.scrollTop < scroller.clientHeight) list.loadOlder().catch(reportFailure);
    };
    const lookSoon = () => {
      cancelAnimationFrame(request);
      request = requestAnimationFrame(look); // the rows at the new place are drawn by then
      clock.clearTimeout(timer);
      timer = clock.setTimeout(rest, REST_TIME);
    };
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true, passive: true };
    element.addEventListener("scroll", lookSoon, options);
    // After each of these, what lay over the list may be gone.
    for (const name of ["focusin", "pointerup"]) document.addEventListener(name, lookSoon, options);
    lookSoon();
    return () => {
      listening.abort();
      cancelAnimationFrame(request);
      clock.clearTimeout(timer);
    };
  }, [list, frame, isActive, messages]);
}

/** The ids of the messages whose bubbles are within the list, with nothing over them. */
function seenIn(list: HTMLElement): string[] {
  const area = list.getBoundingClientRect();
  const isSeen = (bubble: Element) => {
    const { left, right, top, bottom } = bubble.getBoundingClientRect();
    const [from, to] = [Math.max(top, area.top), Math.min(bottom, area.bottom)];
    const isInView = to - from > Math.min(bottom - top, area.height) / 2;
    return isInView && bubble.contains(document.elementFromPoint((left + right) / 2, (from + to) / 2));
  };
  const bubbles = [...list.querySelectorAll<HTMLElement>(".vexo-chat-message-text")];
  return bubbles.filter(isSeen).flatMap(({ dataset }) => dataset.message ?? []);
}
