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
  const invitedBy = groupBy(store.partnerships.all(), ({ tenantId }) => tenantId);

  const chain = new Map<string, ChainLink>();
  for (const [partnerId, partnership] of partnershipsOf(store, ownId))
    chain.set(partnerId, { partnership, parentId: ownId });
  // The loop goes on over what it adds.
  for (const [parentId, { partnership: above }] of chain) {
    if (above.partnerId !== parentId || above.connectionDisabled) continue;
    for (const partnership of invitedBy.get(parentId) ?? [])
      if (partnership.partnerId !== ownId && !chain.has(partnership.partnerId))
        chain.set(partnership.partnerId, { partnership, parentId });
  }
  return chain;
}
