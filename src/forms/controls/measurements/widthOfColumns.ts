import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { BlockRow } from "./BlockRow";

/** What columns need at the least where there is enough room, in pixels. */
export function widthOfColumns(columns: readonly ColumnSettings<BlockRow>[]): number {
  const widths = columns.map(({ hidden, columns: below, width, minWidth = 0 }) => {
    if (hidden) return 0;
    return below ? widthOfColumns(below) : (width ?? minWidth);
  });
  return widths.reduce((sum, width) => sum + width, 0);
}
