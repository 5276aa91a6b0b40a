import type { FormerUser } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import type { Caller } from "./Caller.ts";
import { employersOf } from "./profileOf.ts";

export const UNKNOWN_USER = "Unknown user";

/** Who a user is. */
export function describeUser(
  store: Store,
  caller: Caller,
  userId: string | undefined,
  unknown = UNKNOWN_USER,
): string {
  const user = knownUser(store, caller, userId);
  return user ? `${user.name} <${user.email}>` : unknown;
}

/**
 * The user, also one deleted for good, for colleagues, partners, also former ones, and those whom customer service helps.
 * Strangers stay unknown: a document can have several partners, who don't know each other.
 */
export function knownUser(store: Store, { tenantId }: Caller, userId = ""): FormerUser | undefined {
  const user = store.users.get(userId) ?? store.formerUsers.get(userId);
  const known = [tenantId, ...partnershipsOf(store, tenantId).keys()];
  const isKnown = user && (user.serviceLevel || employersOf(user).some((id) => known.includes(id)));
  return isKnown ? user : undefined;
}
