import { currentPress } from "../gestures/currentPress";
import { windowStack } from "./WindowStack";

/**
 * Calls back once the user has left a blurred element for something else in its own window. Until then, the user is only
 * away: another app has come to the front, or a window or mask of the page lies over the element.
 */
export function whenLeft(
  element: Element,
  { relatedTarget }: { relatedTarget: Element | null },
  leave: () => void,
): void {
  const isIn = (focused: Element | null) => element.contains(focused);
  const isAway = (focused: Element | null) =>
    !focused || focused === document.body
      ? windowStack.covers(element)
      : windowStack.layerOf(focused) !== windowStack.layerOf(element);
  const leaveAfterPress = () => currentPress.after(() => isIn(document.activeElement) || leave());

  // The element stays the active one while another app is in front.
  const next = relatedTarget ?? document.activeElement;
  if (!isIn(next) && !isAway(next)) {
    leaveAfterPress();
    return;
  }
  const waiting = new AbortController();
  const { signal } = waiting;
  const look = () => {
    const { activeElement } = document;
    if (!isIn(activeElement) && isAway(activeElement)) return;
    waiting.abort();
    leaveAfterPress();
  };
  document.addEventListener("focusin", look, { capture: true, signal });
  window.addEventListener("focus", look, { signal });
}
