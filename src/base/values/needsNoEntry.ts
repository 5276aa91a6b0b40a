/** Whether a document keeps no entry for the value. */
export function needsNoEntry(value: unknown): boolean {
  if (typeof value === "string") return value === "&nbsp;" || value.trim() === "";
  if (typeof value === "number") return !Number.isFinite(value);
  return value === null || value === undefined || value === false;
}
