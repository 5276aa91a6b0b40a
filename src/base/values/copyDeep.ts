/** A copy of lists, dates and plain objects at any depth. Everything else, a record for example, stays the same object. */
export function copyDeep<T>(value: T): T;
export function copyDeep(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => copyDeep(item));
  if (value instanceof Date) return new Date(value);
  if (!isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, copyDeep(member)]));
}

/** An object of named values: no list, and no instance of a class. */
export function isPlain(value: unknown): value is object {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
