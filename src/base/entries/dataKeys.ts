import { escapeKeyRegex, removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import type { DataEntry } from "./DataEntry";

const ROW_INDEX = /\.\d+(?=\.|$)/;
const ROW_AND_REST = /^(\d+)(\..+)$/s;
/** "colours.0._" is no row: it belongs to the field in which several colours were chosen. */
const ROW = /\.\d+\.(?!_(?:-|$))/g;
/** No template has so many parts in one another. Users choose the keys that they send. */
const MOST_LEVELS = 10;

/** A key without a row index stands for every row: "tbl.col" for "tbl.0.col", "tbl.1.col" and so on. */
export function standsForAllRows(key: string): boolean {
  return !ROW_INDEX.test(key);
}

/** Accepts the key, in all rows if it stands for them, and what lies below it; its sub-keys when asked for. */
export function keyMatcher(key: string, withSubKeys: boolean): RegExp {
  const literal = escapeKeyRegex(key);
  const stem = standsForAllRows(key) ? literal.replaceAll("\\.", "\\.\\d+\\.") : literal;
  return new RegExp(`^${stem}(?:$|[${withSubKeys ? ".-" : "."}])`);
}

/** The row under a prefix like "tbl." that a key belongs to, and the rest of the key with its first dot. */
export function rowUnder(prefix: string, key: string): { row: number; rest: string } | undefined {
  if (!key.startsWith(prefix)) return undefined;
  const [, row, rest] = ROW_AND_REST.exec(key.slice(prefix.length)) ?? [];
  return rest === undefined ? undefined : { row: Number(row), rest };
}

/** The paths of the rows that a data key names, from the outside in: "rooms.3.", "rooms.3.walls.0." */
export function rowsAround(key: string): string[] {
  const rows: string[] = [];
  for (const row of key.matchAll(ROW))
    if (rows.push(key.slice(0, row.index + row[0].length)) === MOST_LEVELS) break;
  return rows;
}

export function isInRow(key: string): boolean {
  return rowsAround(key).length > 0;
}

/** The repeated part of a row's path: "rooms.walls" of "rooms.3.walls.0." */
export function partOf(row: string): string {
  return removeKeyIndices(row).slice(0, -1);
}

/** Sorts by names as texts and by rows as numbers. A key and a longer one that extends it count as equal. */
export function compareDataKeys(a: string, b: string): number {
  const [ours, theirs] = [a.split("."), b.split(".")];
  const shared = Math.min(ours.length, theirs.length);
  for (let part = 0; part < shared; part++) {
    const isRow = part % 2 === 1;
    const [one, other] = isRow ? [Number(ours[part]), Number(theirs[part])] : [ours[part], theirs[part]];
    if (one < other) return -1;
    if (one > other) return 1;
  }
  return 0;
}

/** The values of sub-keys by their suffixes: "colour-display" gives the member "display". */
export function bySuffix(entries: readonly DataEntry[]): Record<string, unknown> {
  return Object.fromEntries(entries.map(({ k, v }) => [k.slice(k.lastIndexOf("-") + 1), v]));
}

/** One entry for each key that has sub-keys, with their values by suffix. */
export function groupSubKeys(entries: readonly DataEntry[]): DataEntry[] {
  const groups = groupBy(entries, ({ k }) => k.slice(0, k.lastIndexOf("-")));
  return [...groups].map(([k, group]) => ({ k, v: bySuffix(group) }));
}

/** How often each key occurs. */
export function countKeys(keys: readonly string[]): DataEntry[] {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts].map(([k, v]) => ({ k, v }));
}
