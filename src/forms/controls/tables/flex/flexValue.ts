import { tryParseJson } from "../../../../base/text/tryParseJson";
import { TableRow } from "../TableRow";

/** The rows of a stored value, and how many columns they have behind the first one. */
export function readFlexValue(text: unknown): { rows: TableRow[]; columns?: number } {
  const value = tryParseJson(String(text));
  if (!Array.isArray(value)) return { rows: [] };
  const rows = value.map((row: unknown) => (Array.isArray(row) ? row : []));
  const longest = rows.reduce((length, row) => Math.max(length, row.length), 1);
  return { rows: rows.map(toRow), columns: longest - 1 };
}

/** The value that documents store: nothing for a grid without texts. Empty rows at the end are left out. */
export function writeFlexValue(records: readonly TableRow[], dataCols: number): string | null {
  const names = ["pos", ...Array.from({ length: dataCols }, (_, column) => `c-${column}`)];
  const rows = records.map((row) => names.map((name) => row.get(name) ?? ""));
  const last = rows.findLastIndex((row) => row.some((text) => text !== ""));
  return last < 0 ? null : JSON.stringify(rows.slice(0, last + 1));
}

function toRow([first, ...others]: readonly unknown[]): TableRow {
  const texts = others.flatMap((text, column) => (text === null ? [] : [[`c-${column}`, text]]));
  return new TableRow({ pos: first, ...Object.fromEntries(texts) });
}
