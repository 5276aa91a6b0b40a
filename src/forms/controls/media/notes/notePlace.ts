import type { CSSProperties } from "react";
import { type DrawingNote, PIN } from "../../../../base/templates/noteList";

const GAP = 4;

/** Where a pin lies on its picture. No pin sticks out at the edges. */
export function pinStyle({ x, y }: DrawingNote): CSSProperties {
  return { left: `min(${percent(x)}, 100% - ${PIN}px)`, top: `min(${percent(y)}, 100% - ${PIN}px)` };
}

/** A text stands below its pin, to the right; near the edges of the picture above it, or to the left. */
export function textStyle({ x, y }: DrawingNote): CSSProperties {
  const across =
    x <= 0.5
      ? { left: percent(x), maxWidth: percent(1 - x) }
      : { right: `max(0px, ${percent(1 - x)} - ${PIN}px)`, maxWidth: `calc(${percent(x)} + ${PIN}px)` };
  const down =
    y <= 0.6
      ? { top: `calc(${percent(y)} + ${PIN + GAP}px)` }
      : { bottom: `calc(max(${percent(1 - y)}, ${PIN}px) + ${GAP}px)` };
  return { ...across, ...down };
}

function percent(share: number): string {
  return `${(share * 100).toFixed(1)}%`;
}
