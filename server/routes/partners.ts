import { createTenant, newTenant } from "../admin/createTenant.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, some, takes, text, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import type { Tenant } from "../store/records.ts";

const sentPartner = some({
  shortName: text,
  codeName: text,
  labels: texts,
  defaultTemplateMatches: texts,
  chatPermission: text,
  connectionDisabled: flag,
});

/** The companies that a tenant works with, and what it notes about them. */
export function partnerRoutes(app: Api, server: Server): void {
  const { store } = server;

  app.get("/partner/tree", async ({ caller }) => {
    caller.mustHave("PartnerAdmin");
    const children = partnersOf(caller).map((partner) => ({
      ...describe(caller, partner),
      children: [],
      leaf: true,
    }));
    return { children: [{ ...describe(caller, caller.tenant), children, leaf: children.length === 0 }] };
  });

  app.get("/partner/list", async ({ caller }) => {
    caller.mustHave("PartnerAdmin", "TemplateDesign");
    return partnersOf(caller).map(({ tenantId, name }) => ({ clientId: tenantId, name }));
  });

  app.get("/partner/options/chat/permissions", async () => [
    { name: "None", value: "none" },
    { name: "Read", value: "read" },
    { name: "Read And Reply", value: "readReply" },
    { name: "Read, Reply And Start Conversations", value: "readReplyInitiate" },
  ]);

  app.post("/partner", takes(newTenant), async ({ caller, body }) => {
    caller.mustHave("PartnerAdmin", "TemplateDesign");
    return describe(caller, await createTenant(server, body, caller.tenant));
  });

  app.put("/partner/:clientId", takes(sentPartner), async ({ caller, body, params }) => {
    caller.mustHave("PartnerAdmin");
    const partnership = partnershipOf(store, caller.tenantId, params.clientId);
    if (!partnership) throw new Refusal(404, "This company is no partner of yours.");
    const { shortName, codeName, labels, defaultTemplateMatches, chatPermission, connectionDisabled } = body;
    const notes = { shortName, codeName, labels, defaultTemplateMatches, chatPermission };
    store.partnerships.change(partnership, {
      notes: { ...partnership.notes, [caller.tenantId]: notes },
      connectionDisabled: caller.user.serviceLevel
        ? connectionDisabled === true
        : partnership.connectionDisabled,
    });
    return describe(caller, store.tenants.get(params.clientId)!);
  });

  /** Interrupted connections included: they stay in the administration's view. */
  function partnersOf({ tenantId }: Caller): Tenant[] {
    return store.tenants.where((tenant) => partnershipOf(store, tenantId, tenant.tenantId) !== undefined);
  }

  function describe(
    { tenantId: own }: Caller,
    { tenantId, name, shortName, country, category, tier, disabled }: Tenant,
  ) {
    const partnership = partnershipOf(store, own, tenantId);
    const { connectedAt, connectionDisabled = false, notes } = partnership ?? {};
    return {
      clientId: tenantId,
      name,
      shortName,
      country,
      category,
      tier,
      disabled: disabled === true,
      labels: [],
      defaultTemplateMatches: [],
      ...notes?.[own],
      connectedAt,
      connectionDisabled,
    };
  }
}
