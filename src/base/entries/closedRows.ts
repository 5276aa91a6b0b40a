import { ROWS_APART } from "../text/strings";
import { groupBy } from "../values/groupBy";

const OUTER_ROW = /^([^.]+\.)(\d+)(\..+)$/s;

/** Gives rows that lie far apart, as `mappedKey` leaves them, places one behind another. */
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
