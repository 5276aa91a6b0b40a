import type { Item } from "../store/Collection.ts";

const localFlags = new Set(["id", "valid", "phantom", "dirty", "editCached"]);

/** A record as a client sent it, without what has a meaning on its device only. */
export function withoutLocalFlags(body: unknown): Item {
  if (typeof body !== "object" || body === null || Array.isArray(body)) return {};
  return Object.fromEntries(Object.entries(body).filter(([member]) => !localFlags.has(member)));
}
