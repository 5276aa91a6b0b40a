import type { Column } from "../../../ui/grid/columns/Column";
import type { GridModel } from "../../../ui/grid/GridModel";
import type { BlockRow } from "./BlockRow";

export interface BlockCell {
  grid: GridModel<BlockRow>;
  record: BlockRow;
  column: Column<BlockRow>;
}

/** Whether a column holds measured values, and not what they are measured against. */
export function isValueColumn({ settings }: Column<BlockRow>): boolean {
  return settings.dataIndex?.endsWith("_") ?? false;
}

/** Values are entered sample after sample: after the end of a column, from the top of the next one, in the next grid, too. */
export function nextValueCell({ grid, column }: BlockCell): BlockCell | undefined {
  const [record] = grid.rows.records;
  const { shown } = grid.columns;
  const next = shown.slice(shown.indexOf(column) + 1).find(isValueColumn);
  if (next) return { grid, record, column: next };

  for (let at = grid.surface?.neighborOf(grid, 1); at; at = at.surface?.neighborOf(at, 1)) {
    const first = at.columns.shown.find(isValueColumn);
    if (first) return { grid: at, record, column: first };
  }
  return undefined;
}
