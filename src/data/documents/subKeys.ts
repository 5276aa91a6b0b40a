import type { DataEntry } from "./DataEntry";

/** The values of sub-keys by their suffixes: "colour-display" gives the member "display". */
export function bySuffix(entries: readonly DataEntry[]): Record<string, unknown> {
  return Object.fromEntries(entries.map(({ k, v }) => [k.slice(k.lastIndexOf("-") + 1), v]));
}

/** One entry for each key that has sub-keys, with their values by suffix. */
export function groupSubKeys(entries: readonly DataEntry[]): DataEntry[] {
  const groups = new Map<string, DataEntry[]>();
  for (const entry of entries) {
    const owner = entry.k.slice(0, entry.k.lastIndexOf("-"));
    const group = groups.get(owner);
    if (group) group.push(entry);
    else groups.set(owner, [entry]);
  }
  return [...groups].map(([k, group]) => ({ k, v: bySuffix(group) }));
}

/** How often each key occurs. */
export function countKeys(keys: readonly string[]): DataEntry[] {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts].map(([k, v]) => ({ k, v }));
}
