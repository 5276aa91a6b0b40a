const darkRed = "#8B0000";

/** Scrolls an element into view; with a highlight, a frame shows for a moment which one it is. */
export function reveal(element: HTMLElement, { highlight = false } = {}): void {
  const calm = matchMedia("(prefers-reduced-motion: reduce)").matches;
  element.scrollIntoView({ behavior: calm ? "instant" : "smooth", block: "center", inline: "nearest" });
  if (!highlight) return;
  const frame = (width: number) => ({ outline: `${width}px solid ${darkRed}`, outlineOffset: "2px" });
  element.animate([frame(3), { ...frame(3), offset: 0.7 }, frame(0)], { duration: 1500 });
}
