import type { FastifyRequest } from "fastify";
import type { Collection, Item } from "../store/Collection.ts";

/**
 * A client whose answer was lost sends its POST again, with the same key. Returns the key, to be kept with the new
 * item, and the item that an earlier attempt has made.
 */
export function creationOf<T extends Item>(request: FastifyRequest, items: Collection<T>) {
  const creationKey = creationKeyOf(request);
  return {
    creationKey,
    earlier: creationKey ? items.find((item) => item.creationKey === creationKey) : undefined,
  };
}

/** The same for all attempts of one caller at one POST. */
export function creationKeyOf({ headers, caller }: FastifyRequest): string | undefined {
  const sent = headers["idempotency-key"];
  return sent ? `${caller.tenantId} ${caller.userId} ${sent}` : undefined;
}
