import { groupBy } from "../../src/base/values/groupBy.ts";
import type { Partnership } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";

/** How a company comes into another's tree of partners. */
export interface ChainLink {
  partnership: Partnership;
  /** The company that it stands under. */
  parentId: string;
}

/**
 * A company's partners, and below those that it has invited whom they have invited in turn; each once, as high up as
 * it comes, by its id. So nobody learns a customer's other suppliers, or a supplier's other customers.
 */
export function supplyChain(store: Store, ownId: string): Map<string, ChainLink> {
  const purchases = store.partnerships.where((partnership) => isInviterBuying(store, partnership));
  const invitedBy = groupBy(purchases, ({ tenantId }) => tenantId);

  const chain = new Map<string, ChainLink>();
  for (const [partnerId, partnership] of partnershipsOf(store, ownId))
    chain.set(partnerId, { partnership, parentId: ownId });
  // The loop goes on over what it adds.
  for (const [parentId, { partnership: above }] of chain) {
    if (above.partnerId !== parentId || above.connectionDisabled || !isInviterBuying(store, above)) continue;
    for (const partnership of invitedBy.get(parentId) ?? [])
      if (partnership.partnerId !== ownId && !chain.has(partnership.partnerId))
        chain.set(partnership.partnerId, { partnership, parentId });
  }
  return chain;
}

/** Suppliers invite their customers, too: sourcing organizations, which only others of their kind buy through. */
function isInviterBuying({ tenants }: Store, { tenantId, partnerId }: Partnership): boolean {
  const isSourcing = (id: string) => tenants.get(id)?.category === "sourcing";
  return isSourcing(tenantId) || !isSourcing(partnerId);
}
