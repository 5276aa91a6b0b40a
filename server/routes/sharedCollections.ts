/*
 * Registers three read-only routes that answer from the store with what concerns the caller:
 * attachment types, the caller's groups and the linked partners. Each one picks its members by
 * name, so whatever else a record holds stays out of the answer.
 */
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { groupsOf } from "../session/groupsOf.ts";
import { partnersOf } from "../session/profileOf.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";

/** Small collections that every part of the application reads. */
export function sharedCollectionRoutes(app: Api, { store }: Server): void {
  /** Documents of a partner's template carry the partner's types. */
  app.get("/attachmenttypes", async ({ caller, query }) => {
    // A tenant id in the query counts only if it belongs to one of the caller's partners.
    // Otherwise the caller gets their own types.
    const partner = partnersOf(caller.tenantId, store).find((each) => each.tenantId === query.tenantId);
    const ownerId = partner?.tenantId ?? caller.tenantId;
    return store.attachmentTypes
      .where((type) => type.tenantId === ownerId)
      .map(({ id, name, isDefault, customFields }) => ({ id, name, isDefault, customFields }));
  });

  app.get("/formGroups/currentUser", async ({ caller }, reply) =>
    sendEach(reply, store, groupsOf(store, caller), ({ formGroupId, name, description, templateIds }) => ({
      formGroupId,
      name,
      description,
      templateIds,
    })),
  );

  app.get("/account/link", async ({ caller }) => {
    const partnerships = partnershipsOf(store, caller.tenantId);
    // The short name that the caller's tenant noted for a partner wins. An empty one falls
    // through, because of ||, to the partner's own short name and then to its name.
    return partnersOf(caller.tenantId, store).map(({ tenantId, name, shortName }) => ({
      clientId: tenantId,
      shortName: partnerships.get(tenantId)?.notes[caller.tenantId]?.shortName || shortName || name,
    }));
  });
}
