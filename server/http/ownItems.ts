import { createHash } from "node:crypto";
import type { FastifyRequest } from "fastify";
import { Refusal } from "../base/Refusal.ts";
import type { Item } from "../records/Item.ts";
import type { Owned } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import type { Collection, Items } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";

/** The item of the caller's company with this id; otherwise the request ends. */
export function ownItem<T extends Owned>(items: Items<T>, { tenantId }: Caller, id: string, name: string): T {
  const item = items.get(id);
  if (item?.tenantId !== tenantId) throw new Refusal(404, `This ${name} doesn't exist any more.`);
  return item;
}

/**
 * The id for what a request creates, or for one of several things. A request that comes again under its key, its answer
 * lost, gets the same one, unless what it has made `isGone` since, but still has that id.
 */
export function idForNew(
  { caller, headers }: FastifyRequest,
  index = 0,
  isGone?: (id: string) => boolean,
): string {
  const key = headers["idempotency-key"];
  if (!key) return newId();
  let id = idFrom(caller.tenantId, caller.userId, key, ...(index ? [index] : []));
  while (isGone?.(id)) id = idFrom(id);
  return id;
}

function idFrom(...parts: unknown[]): string {
  return createHash("sha256").update(parts.join()).digest("hex").slice(0, 24);
}

/**
 * The same where the id tells users when the item was made: its first eight digits are that second. What the request
 * has made before, if anything, is among the items.
 */
export function datedIdForNew<T extends Item>(request: FastifyRequest, items: Collection<T>): string {
  const ending = idForNew(request).slice(8);
  const earlier = items.find((item) => items.idOf(item).endsWith(ending));
  return earlier ? items.idOf(earlier) : newId().slice(0, 8) + ending;
}

export function withoutTenant<T extends Owned>({ tenantId, ...item }: T) {
  return item;
}
