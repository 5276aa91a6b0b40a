import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { BlockRow } from "./BlockRow";

type Columns = readonly ColumnSettings<BlockRow>[];

/** The columns of a grid: those that say what is measured, and each block's, with a stronger line at its end. */
export function joinColumns(metaColumns: Columns, blocks: readonly Columns[]): Columns {
  return [...metaColumns, ...blocks.flatMap(endWithLine)].map(fixed);
}

/** What columns need in pixels: where there is enough room, or when they are squeezed as far as they give way. */
export function widthOfColumns(columns: Columns, areSqueezed = false): number {
  const widths = columns.map(({ hidden, columns: below, width, minWidth = 0, leastWidth }) => {
    if (hidden) return 0;
    if (below) return widthOfColumns(below, areSqueezed);
    return Math.min(width ?? minWidth, (areSqueezed && leastWidth) || Number.POSITIVE_INFINITY);
  });
  return widths.reduce((sum, width) => sum + width, 0);
}

/** What identifies the columns that show values. */
export function columnIds(columns: Columns): string[] {
  return columns.flatMap(({ id, dataIndex, columns: below }) =>
    below ? columnIds(below) : (id ?? dataIndex ?? []),
  );
}

/** A group's name in two lines: its first member, then the others. */
export function headerText(block: string): string {
  return block.replace(" | ", "\n");
}

function endWithLine(columns: Columns): Columns {
  const last = columns.at(-1);
  if (!last) return [];
  const ended: ColumnSettings<BlockRow> = last.columns
    ? { ...last, columns: endWithLine(last.columns) }
    : { ...last, cellClass: (...cell) => `${last.cellClass?.(...cell) ?? ""} grid-cell-border-right` };
  return [...columns.slice(0, -1), ended];
}

/** Nobody sorts such a table, or changes its columns. */
function fixed(column: ColumnSettings<BlockRow>): ColumnSettings<BlockRow> {
  const columns = column.columns?.map(fixed);
  return { ...column, sortable: false, resizable: false, filter: false, ...(columns && { columns }) };
}
