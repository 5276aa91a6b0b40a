import type { DataEntry } from "../entries/DataEntry";
import { addToGroup } from "../values/groupBy";

/** What a name stands for: one value for all rows, or the entries of a repeated key, one a row. */
export type FormulaInput = { value: unknown } | { records: readonly DataEntry[] };
export type FormulaData = ReadonlyMap<string, FormulaInput>;

/** A formula with the values of one row. Values are never read as a part of the formula. */
export interface BoundExpression {
  formula: string;
  bound: ReadonlyMap<string, unknown>;
}

type Row = Map<string, unknown>;

/** The value of an outer row, which all rows inside it see. */
interface Broadcast {
  name: string;
  value: unknown;
}

/**
 * Gives each row of the target its own values, by the row's data key. Rows are matched by their position:
 * row 3 of one repeated part feeds row 3 of another.
 */
export function bindRows(
  formula: string,
  data: FormulaData,
  targetKey: string,
): Map<string, BoundExpression> {
  const path = rowIndices(targetKey).length > 0 ? [targetKey] : targetKey.split(".");
  const leaf = path[path.length - 1];
  const depth = path.length - 1;

  const rows = new Map<string, Row>();
  const broadcasts = new Map<string, Broadcast[]>();
  const plain: Row = new Map();

  for (const [name, input] of data) {
    if ("value" in input) {
      plain.set(name, input.value);
      continue;
    }
    for (const { indices, value } of inRowOrder(input.records)) {
      // A column can show a value of the row around its own: then its entries lie in fewer rows than its name.
      const inputDepth = indices.length;
      const rowPath = pathOfRow(path, depth, indices);
      if (depth > inputDepth) {
        addToGroup(broadcasts, rowPath, { name, value });
        continue;
      }
      const row = rowAt(rows, rowPath + leaf);
      if (depth === inputDepth) row.set(name, value);
      else addToGroup(row as Map<string, unknown[]>, name, value);
    }
  }

  if (broadcasts.size > 0) for (const [key, row] of rows) spread(broadcasts, key, row);
  if (depth === 0 && rows.size === 0) rows.set(leaf, new Map());

  const names = [...data.keys()];
  const bound = new Map<string, BoundExpression>();
  for (const [key, row] of rows) bound.set(key, { formula, bound: completed(row, names, plain) });
  return bound;
}

/** Gives a row the names that it has no value of its own for: the value that all rows share, or null. */
function completed(row: Row, names: readonly string[], plain: Row): Row {
  for (const name of names) if ((row.get(name) ?? null) === null) row.set(name, plain.get(name) ?? null);
  return row;
}

function inRowOrder(records: readonly DataEntry[]): { indices: number[]; value: unknown }[] {
  return records
    .map(({ k, v }) => ({ indices: rowIndices(k), value: v }))
    .sort((one, other) => compareIndices(one.indices, other.indices));
}

/** The rows that a key lies in, from the outermost on. Formulas over long tables read thousands of keys. */
function rowIndices(key: string): number[] {
  const indices: number[] = [];
  let start = key.indexOf(".") + 1;
  for (let end = key.indexOf(".", start); start > 0 && end > 0; end = key.indexOf(".", start)) {
    const index = Number(key.slice(start, end));
    if (!Number.isNaN(index)) indices.push(index);
    start = end + 1;
  }
  return indices;
}

function compareIndices(one: number[], other: number[]): number {
  for (let level = 0; level < one.length; level += 1) {
    if (one[level] !== other[level]) return one[level] - (other[level] ?? -1);
  }
  return one.length - other.length;
}

/** The target's path down to the row, for as many levels as there are indices: "a.2.b.0." */
function pathOfRow(path: string[], depth: number, indices: number[]): string {
  let rowPath = "";
  for (let level = 0; level < Math.min(depth, indices.length); level += 1) {
    rowPath += `${path[level]}.${indices[level]}.`;
  }
  return rowPath;
}

function rowAt(rows: Map<string, Row>, key: string): Row {
  const known = rows.get(key);
  if (known) return known;
  const row: Row = new Map();
  rows.set(key, row);
  return row;
}

/** Looks up what reaches the row by the beginnings of its key, so that many rows cost no more than their number. */
function spread(broadcasts: Map<string, Broadcast[]>, key: string, row: Row): void {
  for (let end = 0; end < key.length; end += 1) {
    if (end > 0 && key[end - 1] !== ".") continue;
    for (const { name, value } of broadcasts.get(key.slice(0, end)) ?? []) row.set(name, value);
  }
}
