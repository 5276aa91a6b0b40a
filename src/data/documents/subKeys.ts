import { groupBy } from "../../base/values/groupBy";
import type { DataEntry } from "./DataEntry";

/** The values of sub-keys by their suffixes: "colour-display" gives the member "display". */
export function bySuffix(entries: readonly DataEntry[]): Record<string, unknown> {
  return Object.fromEntries(entries.map(({ k, v }) => [k.slice(k.lastIndexOf("-") + 1), v]));
}

/** One entry for each key that has sub-keys, with their values by suffix. */
export function groupSubKeys(entries: readonly DataEntry[]): DataEntry[] {
  const groups = groupBy(entries, ({ k }) => k.slice(0, k.lastIndexOf("-")));
  return [...groups].map(([k, group]) => ({ k, v: bySuffix(group) }));
}

/** How often each key occurs. */
export function countKeys(keys: readonly string[]): DataEntry[] {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts].map(([k, v]) => ({ k, v }));
}
