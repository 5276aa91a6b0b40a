import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import type { Caller } from "./Caller.ts";

/**
 * Who a user is, for colleagues, partners, also former ones, and those whom customer service helps. Strangers stay
 * unknown: a document can have several partners, who don't know each other.
 */
export function describeUser(store: Store, { tenantId }: Caller, userId: string | undefined): string {
  const user = store.users.get(userId ?? "");
  const known = [tenantId, ...partnershipsOf(store, tenantId).keys()];
  const isKnown =
    user && (user.serviceLevel || [user.tenantId, ...user.otherTenantIds].some((id) => known.includes(id)));
  return isKnown ? `${user.name} <${user.email}>` : "Unknown user";
}
