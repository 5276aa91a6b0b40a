import { notice } from "./boxes/notice";
import { isMobile } from "./fields/device";
import { tabStops } from "./tabStops";
import { windowStack } from "./windows/WindowStack";

const DARK_RED = "#8B0000";

interface RevealOptions {
  highlight?: boolean;
  /** The first thing in the element that Tab leads to gets the focus, but for phones: their keyboard covers half of the page. */
  takesFocus?: boolean;
  block?: ScrollLogicalPosition;
}

/** Scrolls an element into view; with a highlight, a frame shows for a moment which one it is. */
export function reveal(
  element: HTMLElement,
  { highlight = false, takesFocus = false, block = "center" }: RevealOptions = {},
): void {
  const calm = matchMedia("(prefers-reduced-motion: reduce)").matches;
  // On a long way, rows that are drawn in passing would move the goal.
  const isFar = Math.abs(element.getBoundingClientRect().top) > 2 * window.innerHeight;
  element.scrollIntoView({ behavior: calm || isFar ? "instant" : "smooth", block, inline: "nearest" });
  if (takesFocus && !isMobile) focusIn(element);
  if (!highlight) return;
  const frame = (width: number) => ({ outline: `${width}px solid ${DARK_RED}`, outlineOffset: "2px" });
  notice.keepClearOf(element);
  element.animate([frame(3), { ...frame(3), offset: 0.7 }, frame(0)], { duration: 1500 });
}

function focusIn(element: HTMLElement): void {
  const first = tabStops(element).find((stop) => !stop.matches("a")); // a label can hold links
  if (first) windowStack.focus(first);
}
