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

/**
 * Numbers are entered column after column: after the end of one, from the top of the next, in the next grid, too. Values go on sample
 * after sample. Below a name there is no next cell: what is typed there is the next name.
 */
export function nextNumberCell({ grid, column }: BlockCell): BlockCell | undefined {
  if (!holdsNumbers(column)) return undefined;
  const [record] = grid.rows.records;
  const { shown } = grid.columns;
  const next = shown
    .slice(shown.indexOf(column) + 1)
    .find(isValueColumn(column) ? isValueColumn : holdsNumbers);
  if (next) return { grid, record, column: next };

  for (let at = grid.surface?.neighborOf(grid, 1); at; at = at.surface?.neighborOf(at, 1)) {
    const first = at.columns.shown.find(isValueColumn);
    if (first) return { grid: at, record, column: first };
  }
  return undefined;
}

function holdsNumbers({ settings }: Column<BlockRow>): boolean {
  return settings.places !== undefined;
}
