import { isRowIndex, removeKeyIndices, transferKey } from "../text/strings";
import { groupBy } from "../values/groupBy";

/** So far apart are the rows that come from one row and from the next, where both go into one part. */
const ROWS_APART = 1_000_000;
const OUTER_ROW = /^([^.]+\.)(\d+)(\..+)$/s;
/** Ends the key of one of several choices, or of what is stored beside it. */
const CHOICE = /\._(?:-|$)/;

/**
 * Where a value goes that another field is to take over: into the same rows, and into the first one of a repeated part that
 * it hasn't been in. "price" and "items.cost" give "items.0.cost". Where the new part has no rows within rows, each inner row
 * gets one of its own, far from those of the next outer row: how many there are shows only when all are there. Then `closedRows`
 * closes the gaps. "rooms.2.walls.1.color" and "walls.color" give "walls.2000001.color".
 * @param levels how many rows lie in one another, at most, of all that go into the same part
 */
export function spacedKey(source: string, target: string, levels = 0): string {
  const [depth, most] = [removeKeyIndices(source), target].map((key) => key.split(".").length - 1);
  const isChoice = CHOICE.test(target);
  const indices = source.split(".").filter(isRowIndex).map(Number);
  const choice = CHOICE.test(source) ? indices.pop() : undefined;
  if (depth > most || levels > indices.length) {
    while (indices.length < levels) indices.push(0);
    if (isChoice && most === 1) indices.push(choice ?? 0);
    const surplus = Math.max(0, indices.length - (isChoice && most > 1 ? most - 1 : most));
    const outer = indices.splice(0, surplus + 1).reduce((row, inner) => row * ROWS_APART + inner, 0);
    const rows = [outer, ...indices, ...(isChoice && most > 1 ? [choice ?? 0] : [])];
    return target
      .split(".")
      .flatMap((name, at) => (at < most ? [name, rows[at] ?? 0] : name))
      .join(".");
  }
  const key = transferKey(source, target);
  if (most <= depth) return key;
  const parts = key.split(".");
  const lacksRow = (at: number) => at < parts.length - 1 && ![parts[at], parts[at + 1]].some(isRowIndex);
  return parts.flatMap((part, at) => (lacksRow(at) ? [part, "0"] : part)).join(".");
}

/** Gives rows that lie far apart, as `spacedKey` leaves them, places one behind another. */
export function closedRows(keys: readonly string[]): (key: string) => string {
  const rows = keys.flatMap((key) => {
    const [, part, row] = OUTER_ROW.exec(key) ?? [];
    return part ? { part, row: Number(row) } : [];
  });
  const places = new Map<string, ReadonlyMap<number, number>>();
  for (const [part, within] of rows.some(({ row }) => row >= ROWS_APART)
    ? groupBy(rows, (each) => each.part)
    : [])
    if (within.some(({ row }) => row >= ROWS_APART)) {
      const inOrder = [...new Set(within.map(({ row }) => row))].sort((one, other) => one - other);
      places.set(part, new Map(inOrder.map((row, place) => [row, place])));
    }
  if (!places.size) return (key) => key;
  return (key) => {
    const [, part = "", row, rest] = OUTER_ROW.exec(key) ?? [];
    const place = places.get(part)?.get(Number(row));
    return place === undefined ? key : part + place + rest;
  };
}

interface Mapping {
  sourceKey: string;
  targetKey?: string;
}

/**
 * Tells how many rows have to lie around a value that goes to a field of the new document: as many as lie around any other
 * value that goes into the same part, or those of one row would be torn apart.
 */
export function levelsInto(map: readonly Mapping[]): (targetKey: string) => number {
  /** How many rows in one another become a single one, at most. */
  const joined = new Map<string, number>();
  for (const { sourceKey, targetKey = "" } of map) {
    const [part] = targetKey.split(".", 1);
    const levels = levelsAround(sourceKey) - levelsWithin(targetKey);
    joined.set(part, Math.max(joined.get(part) ?? 0, levels));
  }
  return (targetKey) =>
    targetKey.includes(".") ? (joined.get(targetKey.split(".", 1)[0]) ?? 0) + levelsWithin(targetKey) : 0;
}

/** How many rows can lie around the values of a field, its choices left out. */
export function levelsAround(key: string): number {
  return key.replace(/\._$/, "").split(".").length - 1;
}

/** Without the outermost row. */
function levelsWithin(key: string): number {
  return Math.max(0, levelsAround(key) - 1);
}
