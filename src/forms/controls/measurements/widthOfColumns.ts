import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { BlockRow } from "./BlockRow";

/** What columns need in pixels: where there is enough room, or when they are squeezed as far as they give way. */
export function widthOfColumns(columns: readonly ColumnSettings<BlockRow>[], areSqueezed = false): number {
  const widths = columns.map(({ hidden, columns: below, width, minWidth = 0, leastWidth }) => {
    if (hidden) return 0;
    if (below) return widthOfColumns(below, areSqueezed);
    return Math.min(width ?? minWidth, (areSqueezed && leastWidth) || Number.POSITIVE_INFINITY);
  });
  return widths.reduce((sum, width) => sum + width, 0);
}
