import { transferKey } from "../text/strings";
import type { RowSet } from "./RowSet";

/** The outermost row that a data key lies in: 3 for "rooms.3.walls.0.colour". */
export function outerRow(dataKey: string): number | undefined {
  const start = dataKey.indexOf(".") + 1;
  const end = start && dataKey.indexOf(".", start);
  const row = end > 0 ? Number(dataKey.slice(start, end)) : Number.NaN;
  return Number.isNaN(row) ? undefined : row;
}

/** Whether a key of the template stands for a value in each row. */
export function isRepeated(key: string): boolean {
  return key.includes(".") && outerRow(key) === undefined;
}

/** What stands before the last name of a repeated key of the template: "rooms.walls." for "rooms.walls.colour". */
export function partAround(key: string): string | undefined {
  return isRepeated(key) ? key.slice(0, key.lastIndexOf(".") + 1) : undefined;
}

/** Whether a key of the template lies in more rows than another one, whose value all of those rows can show. */
export function isInMoreRows(key: string, other: string): boolean {
  return key.split(".").length > other.split(".").length;
}

export function isInRows(dataKey: string, rows: RowSet): boolean {
  return rows.isAll || rows.has(outerRow(dataKey) ?? Number.NaN);
}

/** The data key that a key of the template means for a component in a row. A key outside of its rows stays as it is. */
export function keyInRow(rowPath: string, templateKey: string): string {
  const levels = templateKey.split(".").length - 1;
  const shared = rowPath.split(".").slice(0, 2 * levels);
  return transferKey(shared.join("."), templateKey);
}
