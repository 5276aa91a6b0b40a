import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { drawingNotes } from "./fieldMedia";
import type { KeyMapRow } from "./KeyMapRow";

interface Entry {
  k: string;
  v: unknown;
}

/** The value of a field, with all that follows from it and is stored beside it. */
export interface FieldValue extends Entry {
  /** By the ends of their keys: the text shown has "-display", the filter value "-filter". */
  readonly details: ReadonlyMap<string, unknown>;
}

/** How the key of a detail ends; nothing for a value of its own. */
export type DetailEnds = (key: string) => string | undefined;

/** Puts each value together with its details. Where a key has several values, the first detail belongs to the first. */
export function joinDetails(
  entries: readonly (Pick<Entry, "k"> & Partial<Entry>)[],
  endOf: DetailEnds,
): FieldValue[] {
  const byKey = groupBy(entries, ({ k }) => k);
  const ownerOf = (key: string) => {
    const end = endOf(key);
    const owner = end && key.slice(0, -end.length);
    return owner && byKey.has(owner) ? owner : undefined;
  };

  const values = new Map<string, { k: string; v: unknown; details: Map<string, unknown> }[]>();
  for (const [k, all] of byKey)
    if (!ownerOf(k))
      values.set(
        k,
        all.map(({ v }) => ({ k, v, details: new Map() })),
      );
  for (const [key, all] of byKey) {
    const owner = ownerOf(key);
    if (!owner) continue;
    all.forEach(({ v }, place) => {
      if (v !== null) values.get(owner)?.[place]?.details.set(key.slice(owner.length), v);
    });
  }
  return [...values.values()].flat();
}

/**
 * The entries that store values. Where a key has several, each detail is there once for each of them, so that they
 * find each other again.
 */
export function withDetails(values: readonly FieldValue[]): Entry[] {
  const joined = new Set(values.flatMap(({ k, details }) => [...details.keys()].map((end) => k + end)));
  const own = values.filter(({ k }) => !joined.has(k));
  return [...groupBy(own, ({ k }) => k)].flatMap(([k, all]) => {
    const ends = new Set(all.flatMap(({ details }) => [...details.keys()]));
    return all.flatMap(({ v, details }) => [
      { k, v },
      ...[...ends].map((end) => ({ k: k + end, v: details.get(end) ?? null })),
    ]);
  });
}

/**
 * A field of several choices has a row for each: wherever they come from, they follow one another, and none comes twice.
 * Measured values have such keys, too, but each belongs to its place, also beside an equal one.
 */
export function withEachChoiceOnce(values: readonly FieldValue[], endOf: DetailEnds): FieldValue[] {
  const placeOf = ({ k }: FieldValue) => {
    const place = /^(.+)\.(\d+)\._$/.exec(k);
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

/** The rows of the custom fields that a list stores with a value. They lie between the value's row and its text's. */
export function customRowsAt(keyMap: readonly KeyMapRow[], place: number): readonly KeyMapRow[] {
  const start = `${keyMap[place].key}-`;
  let end = place + 1;
  while (keyMap[end]?.key.startsWith(start) && keyMap[end].key !== `${start}display`) end += 1;
  return keyMap.slice(place + 1, end);
}
