import type { Item } from "../records/Item.ts";

/** A record from outside, where a member that is missing or of another kind than its default gives way to it. */
export function withDefaults<D extends object>(record: Item, defaults: D): Item & D {
  const replaced = Object.entries(defaults).filter(
    ([member, value]) => kindOf(record[member]) !== kindOf(value),
  );
  return { ...defaults, ...record, ...Object.fromEntries(replaced) };
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? "list" : typeof value;
}
