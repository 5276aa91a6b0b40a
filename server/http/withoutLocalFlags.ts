import type { Item } from "../records/Item.ts";

const localFlags = new Set([
  "id",
  "heldFor",
  "valid",
  "phantom",
  "dirty",
  "editCached",
  "changedFrom",
  "takenBack",
]);

/** A record as a client sent it, without what has a meaning on its device only. */
export function withoutLocalFlags<Sent extends object>(sent: Sent): Sent & Item {
  // No schema declares a local flag, so what is left still has the declared members.
  return Object.fromEntries(Object.entries(sent).filter(([member]) => !localFlags.has(member))) as Sent &
    Item;
}
