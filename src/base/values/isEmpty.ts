/** Whether nothing has been entered: no value, an empty text or an empty list. */
export function isEmpty(value: unknown): boolean {
  return isBlank(value) || (Array.isArray(value) && !value.length);
}

/** No value, or an empty text. */
export function isBlank(value: unknown): value is undefined | null | "" {
  return value === undefined || value === null || value === "";
}
