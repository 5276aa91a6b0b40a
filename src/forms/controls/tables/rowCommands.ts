import { CellSelection } from "../../../ui/grid/selection/CellSelection";
import { UI } from "../../../ui/UI";
import type { Table } from "./Table";
import type { TableRow } from "./TableRow";

/** Adds an empty row after each selected one, or one at the end, and selects what is new. */
export function addRows(table: Table): void {
  const { grid, source } = table;
  const { editing, selection, focus, columns } = grid;
  if (!editing.completeFirst()) return;
  // Whole columns say nothing about a place among the rows.
  const selected =
    selection instanceof CellSelection && selection.columns.length > 0 ? [] : selection.records;
  showAll(table);
  const before = selected.length > 0 ? selected : [source.records.at(-1)];
  const added = before.flatMap((row) => table.insertRows(row ? source.indexOf(row) + 1 : 0));
  selection.select(added);
  focus.goToEmpty(
    added[0],
    columns.shown.find(({ settings }) => settings.editor),
  );
}

/** Adds an empty row at the end. */
export function appendRow(table: Table): TableRow {
  showAll(table);
  return table.insertRows(table.rowCount)[0];
}

/** A new row must be seen, and stand where it belongs. */
function showAll({ grid }: Table): void {
  grid.filters.clear();
  if (grid.rows.sorters.length > 0) grid.unsort();
}

/** Removes the selected rows, or the last one that is shown, after a question. */
export async function removeRows(table: Table): Promise<void> {
  const { grid, source, ended } = table;
  const { rows, selection, editing } = grid;
  const selected = selection.records.length > 0 ? selection.records : rows.records.slice(-1);
  const positions = selected.map((row) => source.indexOf(row));
  if (selected.length === 0 || !table.fire("beforedelete", positions)) return;
  const numbers = selected.map((row) => rows.numberOf(row) ?? 0).sort((a, b) => a - b);
  const release = rows.hold(selected); // the numbers are those of the rows behind the question
  const isSure = await UI.confirmWarning("Delete Rows?", numbers.join(", "));
  release();
  if (!isSure || ended.aborted) return;

  editing.cancel();
  // From the end on, one run of neighbours at a time: the document follows each removal before the next one.
  for (const run of runsOf(selected.map((row) => source.indexOf(row))).reverse()) {
    table.deleteRows(run[0], run.length);
  }
  selection.clear();
}

/** Positions in order, those that follow each other together. */
function runsOf(positions: readonly number[]): number[][] {
  const runs: number[][] = [];
  for (const position of positions.filter((each) => each >= 0).sort((a, b) => a - b)) {
    const run = runs.at(-1);
    if (run?.at(-1) === position - 1) run.push(position);
    else runs.push([position]);
  }
  return runs;
}
