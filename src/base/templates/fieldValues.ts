import { removeKeyIndices } from "../text/strings";
import { addToGroup, groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { drawingNotes } from "./fieldMedia";
import { isIn } from "./fieldOf";
import type { KeyMapRow } from "./KeyMapRow";

interface Entry {
  k: string;
  v: unknown;
}

/** The value of a field, with all that follows from it and is stored beside it. */
export interface FieldValue extends Entry {
  /** By the ends of their keys: the text shown has "-display", the filter value "-filter". */
  readonly details: ReadonlyMap<string, unknown>;
  /** Its place among several values of the field, until somebody has chosen one. */
  readonly option?: number;
}

/** Most values have none: a document can have a hundred thousand. */
const NO_DETAILS: FieldValue["details"] = new Map();

/** How the key of a detail ends; nothing for a value of its own. */
export type DetailEnds = (key: string) => string | undefined;

/** The key of the value that a detail belongs to; any other key itself. */
export function ownerOf(key: string, endOf: DetailEnds): string {
  return key.slice(0, key.length - (endOf(key)?.length ?? 0));
}

/** Puts each value together with its details. Where a key has several values, the first detail belongs to the first. */
export function joinDetails(
  entries: readonly (Pick<Entry, "k"> & Partial<Entry>)[],
  endOf: DetailEnds,
): FieldValue[] {
  const byKey = groupBy(entries, ({ k }) => k);
  const details = new Map<string, { key: string; end: string }[]>();
  const areDetails = new Set<string>();
  for (const key of byKey.keys()) {
    const end = endOf(key);
    const owner = end && key.slice(0, -end.length);
    if (!owner || !byKey.has(owner)) continue;
    addToGroup(details, owner, { key, end });
    areDetails.add(key);
  }

  const detailsAt = (owner: string, place: number): FieldValue["details"] => {
    const own = details.get(owner);
    if (!own) return NO_DETAILS;
    const texts = own.flatMap(({ key, end }) => {
      const entry = byKey.get(key)?.[place];
      return entry && entry.v !== null ? [[end, entry.v] as const] : [];
    });
    return new Map(texts);
  };
  const values: FieldValue[] = [];
  for (const [k, all] of byKey)
    if (!areDetails.has(k))
      for (const [place, { v }] of all.entries())
        values.push({ k, v, details: detailsAt(k, place), option: place });
  return values;
}

/**
 * The entries that store values. Where a key has several, each detail is there once for each of them, so that they
 * find each other again.
 */
export function withDetails(values: readonly FieldValue[]): Entry[] {
  const joined = new Set<string>();
  for (const { k, details } of values) for (const end of details.keys()) joined.add(k + end);

  const entries: Entry[] = [];
  for (const [k, all] of groupBy(values, (value) => value.k)) {
    if (joined.has(k)) continue;
    const ends = endsOf(all);
    for (const { v, details } of all) {
      entries.push({ k, v });
      for (const end of ends) entries.push({ k: k + end, v: details.get(end) ?? null });
    }
  }
  return entries;
}

function endsOf(values: readonly FieldValue[]): Iterable<string> {
  const [{ details }] = values;
  return values.length > 1 ? new Set(values.flatMap((each) => [...each.details.keys()])) : details.keys();
}

/**
 * A field of several choices has a row for each: wherever they come from, they follow one another, and none comes twice.
 * Measured values have such keys, too, but each belongs to its place, also beside an equal one.
 */
export function withEachChoiceOnce(values: readonly FieldValue[], endOf: DetailEnds): FieldValue[] {
  const placeOf = ({ k }: FieldValue) => {
    const place = k.endsWith("._") && /^(.+)\.(\d+)\._$/.exec(k);
    return place && endOf(`${k}-display`) ? place : [];
  };
  return [...groupBy(values, (value) => placeOf(value)[1])].flatMap(([field, all]) => {
    if (field === undefined) return all;
    const chosen = all.filter(({ v }) => !isBlank(v));
    const inOrder = chosen.sort((one, other) => Number(placeOf(one)[2]) - Number(placeOf(other)[2]));
    return uniqueValues(inOrder).map((value, row) => ({ ...value, k: `${field}.${row}._` }));
  });
}

/** Of equal values the first. */
export function uniqueValues(values: readonly FieldValue[]): FieldValue[] {
  return [...groupBy(values, ({ v }) => v).values()].map(([first]) => first);
}

/**
 * Calls an item alike in all documents. Those from before its list had short values call it by its text, which is followed where
 * it can mean one value only.
 */
export function withOneValueForEachItem(values: FieldValue[]): FieldValue[] {
  const nameOf = ({ k }: FieldValue, text: unknown) => `${removeKeyIndices(k)} ${text}`;
  const named = values.filter(({ v, details }) => !isBlank(v) && !isBlank(details.get("-display")));
  if (!named.length) return values;
  const byText = groupBy(named, (value) => nameOf(value, value.details.get("-display")));
  return values.map((value) => {
    const items = value.details.has("-display") ? undefined : byText.get(nameOf(value, value.v));
    return items && uniqueValues(items).length === 1
      ? { ...value, v: items[0].v, details: items[0].details }
      : value;
  });
}

/** Whether two details of equal values name one item: the parts of a list can number their items anew. */
export function areOfOneItem(one: FieldValue["details"], other: FieldValue["details"]): boolean {
  const [part, otherPart] = [one.get("-filter"), other.get("-filter")];
  return isBlank(part) || isBlank(otherPart) || part === otherPart;
}

/** What a schema says of details. "colour-note" can be a field of its own beside "colour". */
export function detailEnds(keyMap: readonly KeyMapRow[]): DetailEnds {
  const keys = new Set(keyMap.map(({ key }) => key));
  const ends = new Map<string, string>(drawingNotes(keyMap));
  keyMap.forEach(({ key }, place) => {
    if (!keys.has(`${key}-display`)) return;
    const custom = customRowsAt(keyMap, place).map((row) => row.key.slice(key.length));
    for (const end of ["-display", "-filter", ...custom]) ends.set(key + end, end);
  });
  return (key) => ends.get(removeKeyIndices(key));
}

/**
 * Tells what a list stores beside its value: the item's name, and its part of the list. Lists that have become other fields have
 * left some, too. But "oil-filter" can be a field of its own.
 */
export function besideItems(keyMap: readonly KeyMapRow[]): (key: string) => boolean {
  const endOf = detailEnds(keyMap);
  const fields = new Set(keyMap.flatMap(({ key }) => (endOf(key) ? [] : key)));
  return (key) => /-(?:display|filter)$/.test(key) && !fields.has(removeKeyIndices(key));
}

/** The rows of a schema for fields, without those for what is stored beside a list's value or a table's rows. */
export function fieldsIn(keyMap: readonly KeyMapRow[]): KeyMapRow[] {
  const endOf = detailEnds(keyMap);
  const isBesideRows = besideRows(keyMap);
  return keyMap.filter(({ key }) => !endOf(key) && !isBesideRows(key));
}

/** Tells the keys of what tables store beside their rows: totals, the format of a size chart. */
export function besideRows(keyMap: readonly KeyMapRow[]): (key: string) => boolean {
  // "colours._" is one of several choices, not a column.
  const fields = keyMap.map(({ key }) => key.replace(/\._(?:-.*)?$/s, ""));
  const tables = new Set(
    fields.filter((key) => key.includes(".")).map((key) => key.slice(0, key.lastIndexOf("."))),
  );
  return (key) => isIn(tables, key);
}

/** The rows of the custom fields that a list stores with a value. They lie between the value's row and its text's. */
export function customRowsAt(keyMap: readonly KeyMapRow[], place: number): readonly KeyMapRow[] {
  const start = `${keyMap[place].key}-`;
  let end = place + 1;
  while (keyMap[end]?.key.startsWith(start) && keyMap[end].key !== `${start}display`) end += 1;
  return keyMap.slice(place + 1, end);
}
