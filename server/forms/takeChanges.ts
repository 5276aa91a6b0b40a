import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { type DetailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { FileRef, FormContent } from "./Form.ts";
import { mix } from "./mix.ts";

type Values = Pick<FormContent, "data" | "files">;

/** By data key: the values with their details, and the files. */
interface Fields {
  entries: ReadonlyMap<string, DataEntry[]>;
  files: ReadonlyMap<string, FileRef[]>;
}

/** What each field holds, as a text to compare. */
type Texts = ReadonlyMap<string, string>;

/** Each row's values as one text, by the row's number. */
type Rows = ReadonlyMap<string, string>;

const MOST_TABLES = 1000;

/** Begins what stands for several values, or for files. No single value is the same. */
const SEVERAL = "\0";

/**
 * Brings what changed between two states of a source into a document that was made from it. A field that has been changed in
 * the document itself stays, and so does a table whose rows no longer stand beside those of the source.
 * @param partOf the repeated part whose rows a key lies in
 * @param names the keys that say what the values beside them belong to, without row indices
 */
export function takeChanges(
  own: FormContent,
  before: Values,
  after: Values,
  endOf: DetailEnds,
  partOf: (key: string) => string | undefined = tableOf,
  names: ReadonlySet<string> = new Set(),
) {
  const [mine, old, next] = [own, before, after].map((values) => fieldsOf(values, endOf));
  const changed = [...new Set([...keysIn(old), ...keysIn(next)])].filter(
    (key) => !isSameField(key, old, next) && textOf(key, mine) === textOf(key, old),
  );
  const cellOf = (key: string) => columnOf(partOf(key), key);
  const touched = new Set(changed.flatMap((key) => tableOf(cellOf(key)) ?? []));
  const tables = touched.size > 0 ? [mine, old, next].map((fields) => tablesIn(fields, cellOf)) : [];
  const textsIn = (table: string) => tables.map((each) => each.get(table) ?? new Map());
  const following = new Set([...touched].filter((table) => isInStep(table, textsIn(table), names)));
  const taken = changed.filter((key) => {
    const table = tableOf(cellOf(key));
    return table === undefined || following.has(table);
  });
  const isTaken = new Set(taken);
  const { locationMarkers } = own; // tell where this document was
  return {
    taken,
    content: mix(own, { ...after, locationMarkers }, (key) => isTaken.has(ownerOf(key, endOf))),
  };
}

/** What each field of a document holds, as a text to compare: its details follow from it. */
export function textsOf(values: Values, endOf: DetailEnds): Texts {
  const fields = fieldsOf(values, endOf);
  const texts = new Map<string, string>();
  for (const key of keysIn(fields)) texts.set(key, textOf(key, fields));
  return texts;
}

/**
 * Where the row with a path such as "items.3." stands in a later state of its document; nothing when it is gone, or can't be
 * told from others.
 */
export function movedRow(path: string, before: Values, after: Values): string | undefined {
  return rowMover(before, after)(path);
}

/** The same for any number of rows. */
export function rowMover(before: Values, after: Values): (path: string) => string | undefined {
  const [old, next] = [before, after].map((values) => memoize(rowsBy(values), MOST_TABLES));
  return (path) => {
    let [from, to] = ["", ""];
    for (const [, table, row] of path.matchAll(/(.*?)\.(\d+)\./gy)) {
      const place = placeAfter(row, old(from + table), next(to + table));
      if (place === undefined) return undefined;
      from += `${table}.${row}.`;
      to += `${table}.${place}.`;
    }
    return to;
  };
}

function rowsBy(values: Values): (table: string) => Rows {
  const texts = textsOf(values, () => undefined);
  return (table) => rowsOf(texts, table);
}

function placeAfter(row: string, before: Rows, after: Rows): string | undefined {
  const text = before.get(row);
  if (text === undefined) return undefined;
  if (after.get(row) === text) return row;
  const moved = [...after].find(([, other]) => other === text);
  return moved?.[0] ?? (isAligned(before, after) ? row : undefined);
}

/** The fields in repeated parts by the tables that they belong to. */
function tablesIn(fields: Fields, cellOf: (key: string) => string): ReadonlyMap<string, Map<string, string>> {
  const tables = new Map<string, Map<string, string>>();
  for (const key of keysIn(fields)) {
    const cell = cellOf(key);
    const table = tableOf(cell);
    if (table === undefined) continue;
    const texts = tables.get(table) ?? new Map<string, string>();
    tables.set(table, texts.set(cell, textOf(key, fields)));
  }
  return tables;
}

/** Cells can only be exchanged one by one while row 3 is still row 3, and sample 3 sample 3, here and there. */
function isInStep(table: string, [mine, old, next]: Texts[], names: ReadonlySet<string>): boolean {
  const columns = new Set([...old.keys(), ...next.keys()].map(removeKeyIndices));
  const own = rowsOf(mine, table);
  const ownOfSource = rowsOf(mine, table, columns);
  const before = rowsOf(old, table);
  const isUntouched = isSame(own, ownOfSource) && isSame(own, before);
  if (isUntouched) return true;
  const named = names.size > 0 ? [...old.keys()].filter((key) => names.has(removeKeyIndices(key))) : [];
  const keepNames = [mine, next].every((other) =>
    named.every((key) => (other.get(key) ?? "") === (old.get(key) ?? "")),
  );
  return keepNames && isAligned(before, ownOfSource) && isAligned(before, rowsOf(next, table));
}

function rowsOf(texts: Texts, table: string, columns?: ReadonlySet<string>): Rows {
  const rows = new Map<string, string[]>();
  const path = `${table}.`;
  for (const [key, text] of texts) {
    const cell = key.startsWith(path) && /^(\d+)\.(.*)$/.exec(key.slice(path.length));
    if (!cell || (columns && !columns.has(removeKeyIndices(key)))) continue;
    const [, row, column] = cell;
    const cells = rows.get(row) ?? [];
    if (text) cells.push(cellText(column, text));
    rows.set(row, cells);
  }
  return new Map(Array.from(rows, ([row, cells]) => [row, cells.sort().join()]));
}

/** Tells a cell of a row from all others, as JSON would, which takes several times as long. */
export function cellText(column: string, text: string): string {
  return `${column.length}:${text.length}:${column}${text}`;
}

function isSame(one: Rows, other: Rows): boolean {
  return one.size === other.size && [...one].every(([row, text]) => other.get(row) === text);
}

/** Whether rows have changed, but none came, went or took the place of another. */
function isAligned(before: Rows, after: Rows): boolean {
  const known = new Set(before.values());
  return (
    before.size === after.size &&
    [...after].every(([row, text]) => before.get(row) === text || (before.has(row) && !known.has(text)))
  );
}

function fieldsOf({ data, files }: Values, endOf: DetailEnds): Fields {
  return {
    entries: groupBy(data, ({ k }) => ownerOf(k, endOf)),
    files: groupBy(files, ({ key }) => ownerOf(key, endOf)),
  };
}

function keysIn({ entries, files }: Fields): Set<string> {
  const keys = new Set(entries.keys());
  for (const key of files.keys()) keys.add(key);
  return keys;
}

/** Whether a field has the same values, details and files in both states. */
function isSameField(key: string, one: Fields, other: Fields): boolean {
  return (
    isSameData(one.entries.get(key), other.entries.get(key)) &&
    isSameData(one.files.get(key), other.files.get(key))
  );
}

/** What a field holds, without its details; the empty text for nothing. A number equals its text. */
function textOf(key: string, fields: Fields): string {
  const entries = fields.entries.get(key) ?? [];
  const files = fields.files.get(key) ?? [];
  if (entries.length === 1 && !files.length) return textOfValue(entries[0].v);
  const own = entries.filter(({ k }) => k === key);
  // A drawing has no value of its own: its notes count.
  const texts = (own.length ? own : entries).map(({ v }) => textOfValue(v)).filter(Boolean);
  if (texts.length < 2 && !files.length) return texts[0] ?? "";
  const fileIds = files.map(({ property = "src", fileId }) => `${property}:${fileId}`);
  return `${SEVERAL}${JSON.stringify([texts, fileIds.sort()])}`;
}

function textOfValue(value: unknown): string {
  if (isEmpty(value)) return "";
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}

/** A cell that another table adds to the rows of a part, as if it were the part's own. */
function columnOf(part: string | undefined, key: string): string {
  const table = tableOf(key);
  if (!part || !table || table === part) return key;
  const [row, ...column] = key.slice(table.length + 1).split(".");
  return `${part}.${row}.${table} ${column.join(".")}`;
}

/** The table that a cell belongs to; nothing for a field outside of tables. */
function tableOf(key: string): string | undefined {
  return /^(.*?)\.\d+\./.exec(key)?.[1];
}
