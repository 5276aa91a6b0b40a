import { html } from "../../../base/text/html";
import type { GridModel } from "../../../ui/grid/GridModel";
import { UI } from "../../../ui/UI";
import { BlockRow } from "./BlockRow";
import type { BlockTable } from "./BlockTable";

/** Adds an empty row after the selected ones, or at the end, and goes there in one of the grids. */
export function addRow(table: BlockTable, grid?: GridModel<BlockRow>): void {
  const last = table.selectedRows.at(-1);
  const row = insertRow(table, last && table.source.indexOf(last) + 1);
  const column = grid?.columns.shown.find(({ settings }) => settings.editor);
  if (column) grid?.goToEmpty(row, column);
}

/** Adds an empty row, at the end unless a place is given. */
export function insertRow({ source }: BlockTable, place = source.records.length): BlockRow {
  const row = new BlockRow();
  source.insert(place, [row], "edit");
  return row;
}

/** Removes the selected rows, or the last one, after a question. */
export async function removeRows({ source, rows, selectedRows, ended }: BlockTable): Promise<void> {
  const removed = selectedRows.length > 0 ? selectedRows : rows.records.slice(-1);
  if (removed.length === 0) return;
  const names = removed.map((row) => nameOf(row) ?? `Row ${rows.numberOf(row)}`);
  const isSure = await UI.confirmWarning("Delete Measurement Points?", html`${names}`);
  if (isSure && !ended.aborted) source.remove(removed, "edit");
}

/** Moves the selected rows one place up or down, as they are shown. */
export function moveRows({ source, rows, selectedRows }: BlockTable, direction: 1 | -1): void {
  const [first] = selectedRows;
  if (!first) {
    UI.ghostMsg("Select row(s) to move.");
    return;
  }
  const shown = rows.records;
  const from = shown.indexOf(first);
  const next = direction < 0 ? from - 1 : from + selectedRows.length;
  if (next < 0 || next >= shown.length) return;
  source.batch(() => {
    // Groups show the rows in an order of their own. Once rows are moved, the document has them in that order.
    source.move(shown, 0);
    source.move(selectedRows, direction < 0 ? next : next + 1);
    source.move(rows.records, 0);
  });
}

function nameOf(row: BlockRow): string | undefined {
  const names = ["mp-display", "mp", "parameter", "cas", "label"].map((field) => row.get(field));
  const name = names.find(Boolean);
  return name === undefined ? undefined : String(name);
}
