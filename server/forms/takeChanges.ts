import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { DetailEnds } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { FileRef, FormContent } from "./Form.ts";
import { mix } from "./RestrictedValues.ts";

type Values = Pick<FormContent, "data" | "files">;

/** By data key: a value with its details, and the files. */
type Fields = ReadonlyMap<string, { entries: DataEntry[]; files: FileRef[] }>;

type Rows = ReadonlyMap<string, string>;

const MOST_TABLES = 1000;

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
  const keys = [...new Set([...old.keys(), ...next.keys()])];
  const keyInPart = (key: string) => columnOf(partOf(key), key);
  const tables = [mine, old, next].map((fields) => {
    const cells = [...fields].map(([key, field]) => [keyInPart(key), field] as const);
    return groupBy(cells, ([key]) => tableOf(key));
  });
  const followers = new Map<string, boolean>();
  const tableFollows = (table: string) => {
    const follows =
      followers.get(table) ??
      isInStep(
        table,
        tables.map((each) => new Map(each.get(table))),
        names,
      );
    followers.set(table, follows);
    return follows;
  };
  const taken = keys.filter((key) => {
    if (JSON.stringify(old.get(key)) === JSON.stringify(next.get(key))) return false;
    const table = tableOf(keyInPart(key));
    return textOf(key, mine) === textOf(key, old) && (table === undefined || tableFollows(table));
  });
  const isTaken = new Set(taken);
  const { locationMarkers } = own; // tell where this document was
  return {
    taken,
    content: mix(own, { ...after, locationMarkers }, (key) => isTaken.has(ownerOf(key, endOf))),
  };
}

/** What each field of a document holds, as a text to compare: its details follow from it. */
export function textsOf(values: Values, endOf: DetailEnds): ReadonlyMap<string, string> {
  const fields = fieldsOf(values, endOf);
  return new Map([...fields.keys()].map((key) => [key, textOf(key, fields)]));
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
  const fields = fieldsOf(values, () => undefined);
  return (table) => rowsOf(fields, table);
}

function placeAfter(row: string, before: Rows, after: Rows): string | undefined {
  const text = before.get(row);
  if (text === undefined) return undefined;
  if (after.get(row) === text) return row;
  const moved = [...after].find(([, other]) => other === text);
  return moved?.[0] ?? (isAligned(before, after) ? row : undefined);
}

/** Cells can only be exchanged one by one while row 3 is still row 3, and sample 3 sample 3, here and there. */
function isInStep(table: string, [mine, old, next]: Fields[], names: ReadonlySet<string>): boolean {
  const columns = new Set([...old.keys(), ...next.keys()].map(removeKeyIndices));
  const own = rowsOf(mine, table);
  const ownOfSource = rowsOf(mine, table, columns);
  const before = rowsOf(old, table);
  const isUntouched = isSame(own, ownOfSource) && isSame(own, before);
  if (isUntouched) return true;
  const named = names.size > 0 ? [...old.keys()].filter((key) => names.has(removeKeyIndices(key))) : [];
  const keepNames = [mine, next].every((other) =>
    named.every((key) => textOf(key, other) === textOf(key, old)),
  );
  return keepNames && isAligned(before, ownOfSource) && isAligned(before, rowsOf(next, table));
}

/** Each row's values as one text, by the row's number. */
function rowsOf(fields: Fields, table: string, columns?: ReadonlySet<string>): Rows {
  const rows = new Map<string, string[]>();
  for (const key of fields.keys()) {
    const cell = key.startsWith(`${table}.`) && /^(\d+)\.(.*)$/.exec(key.slice(table.length + 1));
    if (!cell || (columns && !columns.has(removeKeyIndices(key)))) continue;
    const [, row, column] = cell;
    const value = textOf(key, fields);
    const cells = rows.get(row) ?? [];
    if (value) cells.push(JSON.stringify([column, value]));
    rows.set(row, cells);
  }
  return new Map([...rows].map(([row, cells]) => [row, cells.sort().join()]));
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
  const fields = new Map<string, { entries: DataEntry[]; files: FileRef[] }>();
  const fieldAt = (key: string) => {
    const owner = ownerOf(key, endOf);
    const field = fields.get(owner) ?? { entries: [], files: [] };
    fields.set(owner, field);
    return field;
  };
  for (const entry of data) fieldAt(entry.k).entries.push(entry);
  for (const file of files) fieldAt(file.key).files.push(file);
  return fields;
}

export function ownerOf(key: string, endOf: DetailEnds): string {
  return key.slice(0, key.length - (endOf(key)?.length ?? 0));
}

/** What a field holds, without its details; the empty text for nothing. A number equals its text. */
function textOf(key: string, fields: Fields): string {
  const { entries = [], files = [] } = fields.get(key) ?? {};
  const own = entries.filter(({ k }) => k === key);
  // A drawing has no value of its own: its notes count.
  const values = (own.length ? own : entries).filter(({ v }) => !isEmpty(v)).map(({ v }) => v);
  const texts = values.map((value) => (typeof value === "object" ? JSON.stringify(value) : String(value)));
  const fileIds = files.map(({ property = "src", fileId }) => `${property}:${fileId}`);
  return texts.length || fileIds.length ? JSON.stringify([texts, fileIds.sort()]) : "";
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
