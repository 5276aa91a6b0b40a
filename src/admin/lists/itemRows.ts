import { dateSpelling } from "../../base/dates/dateSpelling";
import { DATE_FORMAT, parseTypedDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { parseNumber } from "../../base/numbers/numberFormat";
import { ownSpelling } from "../../base/numbers/TableMarks";
import type { StoredItem } from "../../base/templates/StoredItem";
import { readTabSeparated } from "../../base/text/readTabSeparated";
import { isEmpty } from "../../base/values/isEmpty";
import type { CustomField } from "../../data/lists/CustomField";
import { arrayToChunks, buildListTreeStructure } from "../../data/lists/listText";
import { customValueIndex } from "../../forms/customFields/customValues";

/** An item as the editor holds it: each translation and custom value is a member of its own, as "tr-de" or "cf-city". */
export type ItemRow = StoredItem & { isParent?: boolean };

export function translationIndex(language: string): string {
  return `tr-${language}`;
}

/** The rows for stored items, and the languages that occur in them. */
export function flattenItems(items: readonly StoredItem[]): { rows: ItemRow[]; languages: string[] } {
  const languages = new Set<string>();
  const flatten = (item: StoredItem): ItemRow => {
    const { tr, cf } = item;
    const row: ItemRow = Object.assign({}, item); // a spread copy takes further members much more slowly
    row.id ??= crypto.randomUUID();
    for (const language in tr) {
      languages.add(language);
      row[translationIndex(language)] = tr[language];
    }
    for (const name in cf) row[customValueIndex(name)] = cf[name];
    if (row.items?.length) {
      row.items = row.items.map(flatten);
      row.isParent = true;
    }
    return row;
  };
  const rows = items.map(flatten);
  return { rows, languages: [...languages] };
}

/** The rows that count as items, with their texts trimmed: those that have a text, and parents. */
export function filledRows(rows: readonly ItemRow[]): ItemRow[] {
  return rows
    .map((row) => ({ ...row, t: trimmed(row.t), v: trimmed(row.v), f: trimmed(row.f) }))
    .filter((row) => row.t || row.isParent)
    .map((row) => ({ ...row, items: filledRows(row.items ?? []) }));
}

/** The rows as their list stores them, and the names of the required custom fields that some item lacks. */
export function serializeItems(
  rows: readonly ItemRow[],
  languages: readonly string[],
  customFields: readonly CustomField[],
): { items: StoredItem[]; missing: string[] } {
  const missing = new Set<string>();
  const names = customFields.map(({ name }) => name);
  const serialize = (row: ItemRow, level: number): StoredItem => {
    const { id, t, v, f, tr: _tr, cf: _cf, items = [], isParent, ...others } = row;
    const cf = gather(row, names, customValueIndex);
    for (const field of customFields)
      if (field.required && appliesAt(field, level) && !(field.name in cf)) missing.add(field.name);
    return {
      id,
      t,
      ...(v && { v }),
      ...(f && { f }),
      tr: gather(row, languages, translationIndex) as Record<string, string>,
      cf,
      ...Object.fromEntries(Object.entries(others).filter(([name]) => !/^(tr|cf)-/.test(name))),
      items: items.map((child) => serialize(child, level + 1)),
    };
  };
  const items = filledRows(rows).map((row) => serialize(row, 1));
  return { items, missing: [...missing] };
}

/** Levels count from 1. */
export function appliesAt({ limitToLevels }: CustomField, level: number): boolean {
  return !limitToLevels?.length || limitToLevels.includes(level);
}

/** New rows for a pasted table, each line of which holds the cells of these columns once for each level. */
export function readPastedRows(
  text: string,
  dataIndexes: readonly string[],
  customFields: readonly CustomField[],
): ItemRow[] {
  // A spreadsheet fills short lines up with empty cells, which stand for no items.
  const lines = readTabSeparated(text)
    .map((cells) => cells.slice(0, cells.findLastIndex(Boolean) + 1))
    .filter((cells) => cells.length);
  const types = dataIndexes.map(
    (index) => customFields.find(({ name }) => index === customValueIndex(name))?.type,
  );
  const textsOf = (type: CustomField["type"]) =>
    lines.flatMap((cells) => cells.filter((_, at) => types[at % dataIndexes.length] === type));
  const [spellNumber, spellDate] = [ownSpelling(textsOf("number")), dateSpelling(textsOf("date"))];
  const readCell = (text: string, type: CustomField["type"]): unknown => {
    if (type === "number") return parseNumber(spellNumber(text));
    const date = type === "date" ? parseTypedDate(spellDate(text), DATE_FORMAT) : undefined;
    return date && formatDate(date, "Y-m-d");
  };
  const complete = (row: ItemRow): ItemRow => {
    for (const { name, type } of customFields) {
      const cell = row[customValueIndex(name)];
      if (typeof cell === "string") row[customValueIndex(name)] = readCell(cell, type) ?? cell;
    }
    return row.items?.length ? { ...row, isParent: true, items: row.items.map(complete) } : row;
  };
  const paths = lines.map((cells) => arrayToChunks(cells, dataIndexes.length));
  return buildListTreeStructure(withGroups(paths), dataIndexes).map(complete);
}

/** Spreadsheets name a group in its first line only, above all where its cells are merged. */
function withGroups(paths: readonly string[][][]): string[][][] {
  let above: string[][] = [];
  return paths.map((path) => {
    const first = path.findIndex(([text]) => text);
    above = first > 0 ? [...above.slice(0, first), ...path.slice(first)] : path;
    return above;
  });
}

/** The values that a row holds for these names, without the empty ones. */
function gather(row: ItemRow, names: readonly string[], indexOf: (name: string) => string) {
  const entries = names.map((name): [string, unknown] => {
    const value = row[indexOf(name)];
    return [name, typeof value === "string" ? value.trim() : value];
  });
  return Object.fromEntries(entries.filter(([, value]) => !isEmpty(value)));
}

function trimmed(value: unknown): string {
  return String(value ?? "").trim();
}
