import { removeKeyIndices } from "../../src/base/text/strings.ts";

/** No template has so many parts in one another. Users choose the keys that they send. */
const MOST_LEVELS = 10;

/** "colours.0._" is no row: it belongs to the field in which several colours were chosen. */
const ROW = /\.\d+\.(?!_(?:-|$))/g;

/** The paths of the rows that a data key names, from the outside in: "rooms.3.", "rooms.3.walls.0." */
export function rowsAround(key: string): string[] {
  const rows: string[] = [];
  for (const row of key.matchAll(ROW))
    if (rows.push(key.slice(0, row.index + row[0].length)) === MOST_LEVELS) break;
  return rows;
}

/** The repeated part of a row's path: "rooms.walls" of "rooms.3.walls.0." */
export function partOf(row: string): string {
  return removeKeyIndices(row).slice(0, -1);
}
