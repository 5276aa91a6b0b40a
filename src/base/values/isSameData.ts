import { compareStructural } from "mobx";

/** Like `compareStructural`, and several times as fast on what JSON holds: a reload compares every field of a list. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (typeof a !== "object" || typeof b !== "object" || a === b) return Object.is(a, b);
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((entry, index) => isSameData(entry, b[index]));
  if (!isPlain(a) || !isPlain(b)) return compareStructural(a, b);
  const names = Object.keys(a);
  return (
    names.length === Object.keys(b).length && names.every((name) => name in b && isSameData(a[name], b[name]))
  );
}

function isPlain(value: object | null): value is Record<string, unknown> {
  return value?.constructor === Object;
}
