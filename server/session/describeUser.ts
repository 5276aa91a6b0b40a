import type { Store } from "../store/openStore.ts";
import type { Caller } from "./Caller.ts";
import { partnersOf } from "./profileOf.ts";

/** Who a user is, for people. Strangers stay unknown: a document can have several partners, who don't know each other. */
export function describeUser(store: Store, { tenantId }: Caller, userId: string | undefined): string {
  const user = store.users.get(userId ?? "");
  const known = [tenantId, ...partnersOf(tenantId, store).map((partner) => partner.tenantId)];
  const isKnown = user && [user.tenantId, ...user.otherTenantIds].some((id) => known.includes(id));
  return isKnown ? `${user.name} <${user.email}>` : "Unknown user";
}
