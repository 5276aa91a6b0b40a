import { type RefObject, useLayoutEffect } from "react";

const GAP = 4;

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/**
 * Moves the texts of notes up or down until none covers another one or a pin, as far as their picture has room.
 * The open text stays where it is. The notes are drawn in the given element.
 */
export function useTextsApart(notes: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const { current } = notes;
    const picture = current?.querySelector<HTMLElement>("[data-note-pin]")?.offsetParent;
    if (!current || !picture) return;
    moveApart(current, picture);
    const sizes = new ResizeObserver(() => moveApart(current, picture));
    for (const text of [picture, ...textsIn(current)]) sizes.observe(text);
    return () => sizes.disconnect();
  });
}

function moveApart(notes: HTMLElement, picture: Element): void {
  const pins = Array.from(notes.querySelectorAll<HTMLElement>("[data-note-pin]"), boxOf);
  const placed: Box[] = [];
  for (const text of textsIn(notes)) {
    const own = boxOf(text);
    const top = freeTop(own, [...placed, ...pins], picture) ?? freeTop(own, placed, picture) ?? own.top;
    text.style.transform = top === own.top ? "" : `translateY(${top - own.top}px)`;
    placed.push({ ...own, top });
  }
}

/** The open one first. */
function textsIn(notes: HTMLElement): HTMLElement[] {
  const texts = Array.from(notes.querySelectorAll<HTMLElement>("[data-note-text]"));
  return texts.sort((a, b) => Number(isOpen(b)) - Number(isOpen(a)));
}

function isOpen(text: HTMLElement): boolean {
  return text.closest(".vexo-note.open") !== null;
}

/** The place nearest to a box's own at which it covers none of the others. */
function freeTop(box: Box, others: readonly Box[], { clientHeight }: Element): number | undefined {
  const beside = others.filter(({ left, width }) => left < box.left + box.width && left + width > box.left);
  const isFree = (top: number) =>
    beside.every((other) => other.top >= top + box.height || other.top + other.height <= top);
  return beside
    .flatMap(({ top, height }) => [top - box.height - GAP, top + height + GAP])
    .concat(box.top)
    .filter((top) => top === box.top || (top >= 0 && top + box.height <= clientHeight))
    .sort((a, b) => Math.abs(a - box.top) - Math.abs(b - box.top))
    .find(isFree);
}

/** Without what it was moved by. */
function boxOf({ offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement): Box {
  return { left: offsetLeft, top: offsetTop, width: offsetWidth, height: offsetHeight };
}
