import type { DataEntry } from "../../base/entries/DataEntry";

const FIRST_ROW = /^([\w-]+)\.(\d+)\.(.+)$/s;

export type NestedRow = { [name: string]: unknown };
/** Rows without a value are missing. */
export type NestedRows = (NestedRow | undefined)[];

/** Data entries as rows: "tbl.1.col" becomes the member "col" of row 1, and rows below it a list of their own. */
export function getDataNested(entries: readonly DataEntry[]): NestedRows {
  const rows: NestedRows = [];
  for (const { k, v } of entries) place(rows, k, v);
  return rows;
}

function place(rows: NestedRows, key: string, value: unknown): void {
  const [, , row, rest] = FIRST_ROW.exec(key) ?? [];
  if (rest === undefined) return;
  rows[Number(row)] ??= {};
  const members = rows[Number(row)] as NestedRow;
  if (!rest.includes(".")) {
    members[rest] = value;
    return;
  }
  const name = rest.slice(0, rest.indexOf("."));
  if (!Array.isArray(members[name])) members[name] = [];
  place(members[name] as NestedRows, rest, value);
}
