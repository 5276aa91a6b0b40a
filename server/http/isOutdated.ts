/** Whether a change starts from an older version than the stored one. One that names no version doesn't. */
export function isOutdated(lastChange: unknown, stored: { lastChange: string }): boolean {
  return typeof lastChange === "string" && Date.parse(lastChange) < Date.parse(stored.lastChange);
}
