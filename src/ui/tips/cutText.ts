const LONGEST = 1000;
const ICONS = /[\ue000-\uf8ff]/g;

/** What is pointed at in a table's cell or header, or a field that can't be edited, if its text ends in dots. */
export function cutTextAt(target: Element): HTMLElement | undefined {
  if (target instanceof HTMLInputElement && target.readOnly && isCut(target)) return target;
  const cell = target.closest("[role=gridcell], [role=columnheader]");
  if (!cell || cell.contains(document.activeElement)) return undefined; // it is being edited
  let element: Element | null = target;
  while (element && cell.contains(element)) {
    if (element instanceof HTMLElement && isCut(element)) return element;
    element = element.parentElement;
  }
  return undefined;
}

/** The text of an element that shows only its beginning. */
export function wholeText(element: Element): string | undefined {
  if (!(element instanceof HTMLElement) || !isCut(element)) return undefined;
  // biome-ignore lint/performance/useDomNodeTextContent: it keeps the lines of a text apart
  const written = element instanceof HTMLInputElement ? element.value : element.innerText;
  const text = written.replace(ICONS, "").trim();
  return text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text;
}

/** Its width in whole pixels doesn't tell: a part of one is enough to end a text in dots. */
function isCut(element: HTMLElement): boolean {
  const { textOverflow, paddingRight } = getComputedStyle(element);
  if (textOverflow !== "ellipsis") return false;
  if (element instanceof HTMLInputElement) return element.scrollWidth > element.clientWidth;
  const content = document.createRange();
  content.selectNodeContents(element);
  const corner = element.querySelector(":scope > .grid-fill");
  if (corner) content.setEndBefore(corner); // it lies on the edge of its cell
  const end = element.getBoundingClientRect().right - Number.parseFloat(paddingRight);
  return content.getBoundingClientRect().right > end + 0.05;
}
