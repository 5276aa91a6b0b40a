/** Where a row can go, as seen on the page. */
export type Direction = "up" | "right" | "down" | "left";

interface Place {
  /** Counted from 1. */
  position: number;
  count: number;
  /** How many rows stand side by side; Infinity when all do. */
  perLine: number;
  /** Too small for arrows on opposite edges. */
  isShort: boolean;
  isNarrow: boolean;
}

/** The arrows that a row shows while rows are moved. */
export function moveArrows(layout: string, place: Place): Direction[] {
  const shown = arrowsFor(layout, place);
  return (["up", "right", "down", "left"] as const).filter((direction) => shown[direction]);
}

function arrowsFor(layout: string, { position, count, perLine, isShort, isNarrow }: Place) {
  const isFirst = position === 1;
  const isLast = position === count;
  if (count === 1) return { up: !isShort, right: true, down: true, left: !isNarrow };
  if (layout === "vbox") return { up: !isFirst, down: !(isLast || (isShort && !isFirst)) };
  if (layout === "hbox") return { left: !isFirst, right: !(isLast || (isNarrow && !isFirst)) };

  const line = Math.ceil(position / perLine);
  const lines = Math.ceil(count / perLine);
  return {
    up: line > 1,
    right: !(isLast || (isNarrow && position % perLine > 1)),
    down: !(line === lines || (isShort && line > 1)),
    left: !isFirst,
  } as Partial<Record<Direction, boolean>>;
}

/** By how many positions a move in a direction takes a row on. */
export function stepOf(direction: Direction, perLine: number): number {
  if (direction === "right") return 1;
  if (direction === "left") return -1;
  return direction === "down" ? perLine : -perLine;
}
