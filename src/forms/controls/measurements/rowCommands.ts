import { html } from "../../../base/text/html";
import { UI } from "../../../ui/UI";
import { BlockRow } from "./BlockRow";
import type { BlockTable } from "./BlockTable";

/** Adds an empty row after the selected ones, or at the end. */
export function addRow({ source, selectedRows }: BlockTable): void {
  const last = selectedRows.at(-1);
  source.insert(last ? source.indexOf(last) + 1 : source.records.length, [new BlockRow()], "edit");
}

/** Removes the selected rows, or the last one, after a question. */
export async function removeRows({ source, selectedRows, ended }: BlockTable): Promise<void> {
  const rows = selectedRows.length > 0 ? selectedRows : source.records.slice(-1);
  if (rows.length === 0) return;
  const names = rows.map((row) => nameOf(row) ?? `Row ${source.indexOf(row) + 1}`);
  const isSure = await UI.confirmWarning("Delete Measurement Points?", html`${names}`);
  if (isSure && !ended.aborted) source.remove(rows, "edit");
}

/** Moves the selected rows one place up or down. */
export function moveRows({ source, selectedRows }: BlockTable, direction: 1 | -1): void {
  const [first] = selectedRows;
  if (!first) {
    UI.ghostMsg("Select row(s) to move.");
    return;
  }
  const from = source.indexOf(first);
  const next = direction < 0 ? from - 1 : from + selectedRows.length;
  if (next < 0 || next >= source.records.length) return;
  source.move(selectedRows, direction < 0 ? next : next + 1);
}

function nameOf(row: BlockRow): string | undefined {
  const names = ["mp-display", "mp", "parameter", "cas", "label"].map((field) => row.get(field));
  const name = names.find(Boolean);
  return name === undefined ? undefined : String(name);
}
