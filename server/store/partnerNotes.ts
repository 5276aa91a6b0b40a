import type { Store } from "./openStore.ts";
import type { PartnerNotes, Partnership } from "./records.ts";

/** What a tenant has noted about a partner. */
export function partnerNotes(store: Store, tenantId: string, partnerId: string): PartnerNotes {
  return partnershipOf(store, tenantId, partnerId)?.notes[tenantId] ?? {};
}

export function partnershipOf(store: Store, tenantId: string, partnerId: string): Partnership | undefined {
  return store.partnerships.find(
    (each) =>
      (each.tenantId === tenantId && each.partnerId === partnerId) ||
      (each.tenantId === partnerId && each.partnerId === tenantId),
  );
}

/** The partners with which a tenant's connection is interrupted: they share nothing any more. */
export function cutOffFrom(store: Store, tenantId: string): string[] {
  return store.partnerships
    .where((each) => each.connectionDisabled === true && [each.tenantId, each.partnerId].includes(tenantId))
    .map((each) => (each.tenantId === tenantId ? each.partnerId : each.tenantId));
}
