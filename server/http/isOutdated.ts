import { isDeepStrictEqual } from "node:util";

/** Whether a change starts from an older version than the stored one. One that names no version doesn't. */
export function isOutdated(lastChange: unknown, stored: { lastChange: string }): boolean {
  return typeof lastChange === "string" && Date.parse(lastChange) < Date.parse(stored.lastChange);
}

/** Whether two values would be stored alike, in whatever order their members stand. */
export function isSameJson(one: object, other: object): boolean {
  return isDeepStrictEqual(JSON.parse(JSON.stringify(one)), JSON.parse(JSON.stringify(other)));
}
