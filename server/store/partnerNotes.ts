import type { PartnerNotes, Partnership } from "../records/records.ts";
import type { Store } from "./openStore.ts";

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

/** All partnerships of a tenant, interrupted ones too, by the other side's id. */
export function partnershipsOf(store: Store, tenantId: string): Map<string, Partnership> {
  const own = store.partnerships.where((each) => each.tenantId === tenantId || each.partnerId === tenantId);
  return new Map(own.map((each) => [each.tenantId === tenantId ? each.partnerId : each.tenantId, each]));
}

/** The partners with which a tenant's connection is interrupted: they share nothing any more. */
export function cutOffFrom(store: Store, tenantId: string): string[] {
  return [...partnershipsOf(store, tenantId)].flatMap(([id, each]) => (each.connectionDisabled ? id : []));
}
