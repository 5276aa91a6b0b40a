/*
 * Rebuilds the nested rows of a measurement table from flat records, whose keys are paths below
 * the table's data key. Format and rows come out of the same pass, so a table without rows still
 * gets its format.
 */
import type { MeasurementControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

type Row = Record<string, unknown>;

/** Gives a measurement table its rows and its format. */
export function prepareMeasurements(form: OpenForm, table: MeasurementControl): void {
  const { dataKey } = table;
  if (form.mode === "print") table.set({ drawsAll: true });
  if (!dataKey) return;
  const rows: unknown[] = [];
  for (const { k, v } of form.document.getRecords(dataKey, true)) {
    const rest = k.slice(dataKey.length + 1);
    if (rest === "format") table.set({ format: v });
    else if (k[dataKey.length] === ".") put(rows, rest.split("."), v);
  }
  if (rows.length === 0) {
    hideEmpty(form, table);
    return;
  }
  // Array.from also visits gaps, so a record in row 2 alone gives three rows, the first two empty.
  table.set({ value: Array.from(rows, (row) => row ?? {}) });
}

/** Positions lead into lists, names into rows; what is missing on the way is made. */
function put(rows: unknown[], [position, name, ...rest]: string[], value: unknown): void {
  const at = Number(position);
  if (name === undefined) {
    rows[at] = value;
    return;
  }
  const row = (rows[at] ?? {}) as Row;
  rows[at] = row;
  if (rest.length === 0) {
    row[name] = value;
    return;
  }
  const inner = (row[name] ?? []) as unknown[];
  row[name] = inner;
  // The path "0.size.1.v" sets `v` in the second entry of the list `size` in row 0.
  put(inner, rest, value);
}
