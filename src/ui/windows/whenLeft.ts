import { windowStack } from "./WindowStack";

/**
 * Calls back once the user has left an element that was blurred: for something else in its own window. Until then, they
 * may only be away: another window or app has come to the front, or a window or mask of the page lies over the element.
 */
export function whenLeft(
  element: Element,
  { relatedTarget }: { relatedTarget: Element | null },
  leave: () => void,
): void {
  const isAway = (focused: Element | null) => {
    if (!focused || focused === document.body) return windowStack.covers(element);
    return windowStack.layerOf(focused) !== windowStack.layerOf(element);
  };
  const focused = relatedTarget ?? document.activeElement; // it stays the active one while another app is in front
  if (!element.contains(focused) && !isAway(focused)) {
    leave();
    return;
  }
  const waiting = new AbortController();
  const look = () => {
    const { activeElement } = document;
    const isBack = element.contains(activeElement);
    if (!isBack && isAway(activeElement)) return;
    waiting.abort();
    if (!isBack) leave();
  };
  const { signal } = waiting;
  document.addEventListener("focusin", look, { capture: true, signal });
  window.addEventListener("focus", look, { signal });
}
