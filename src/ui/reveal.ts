import { notice } from "./boxes/notice";

const DARK_RED = "#8B0000";

interface RevealOptions {
  highlight?: boolean;
  block?: ScrollLogicalPosition;
}

/** Scrolls an element into view; with a highlight, a frame shows for a moment which one it is. */
export function reveal(
  element: HTMLElement,
  { highlight = false, block = "center" }: RevealOptions = {},
): void {
  const calm = matchMedia("(prefers-reduced-motion: reduce)").matches;
  // On a long way, rows that are drawn in passing would move the goal.
  const isFar = Math.abs(element.getBoundingClientRect().top) > 2 * window.innerHeight;
  element.scrollIntoView({ behavior: calm || isFar ? "instant" : "smooth", block, inline: "nearest" });
  if (!highlight) return;
  const frame = (width: number) => ({ outline: `${width}px solid ${DARK_RED}`, outlineOffset: "2px" });
  notice.keepClearOf(element);
  element.animate([frame(3), { ...frame(3), offset: 0.7 }, frame(0)], { duration: 1500 });
}
