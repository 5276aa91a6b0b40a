/** A list from outside: what is none counts as empty, and a single value as a list of one. */
export function listOf<T = string>(value: T | readonly T[] | undefined | null): T[] {
  if (value === undefined || value === null || value === "") return [];
  return Array.isArray(value) ? [...value] : [value as T];
}
