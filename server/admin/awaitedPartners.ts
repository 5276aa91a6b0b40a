import type { Partnership } from "../records/records.ts";
import { employersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";

/** Companies that one has made by its invitations, or any has, and to which nobody has come yet, by their ids. */
export function awaitedPartners(store: Store, inviterId?: string): Map<string, Partnership> {
  const inhabited = new Set(
    store.users.where(({ ownAddress }) => Boolean(ownAddress)).flatMap((user) => employersOf(user)),
  );
  const awaited = store.partnerships.where(
    (each) =>
      each.invited !== undefined &&
      each.tenantId === (inviterId ?? each.tenantId) &&
      !inhabited.has(each.partnerId) &&
      partnershipsOf(store, each.partnerId).size === 1 &&
      !store.forms.hasAny("tenant", each.partnerId),
  );
  return new Map(awaited.map((partnership) => [partnership.partnerId, partnership]));
}
