/** Whether nothing has been entered: no value, an empty text or an empty list. */
export function isEmpty(value: unknown): boolean {
  return isBlank(value) || (Array.isArray(value) && !value.length);
}

/** Whether there is nothing that can be seen: blanks fill no field that needs a value. */
export function isMissing(value: unknown): boolean {
  return isEmpty(typeof value === "string" ? value.trim() : value);
}

/** No value, or an empty text. */
export function isBlank(value: unknown): value is undefined | null | "" {
  return value === undefined || value === null || value === "";
}
