import type { Static } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, list, number, some, text, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import { sendPasswordLink } from "../session/sendPasswordLink.ts";
import { newId } from "../store/newId.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import type { Tenant } from "../store/records.ts";

/** What is known of a company. */
export const tenantMembers = {
  name: text,
  shortName: text,
  address: text,
  country: text,
  phone: text,
  category: text,
  tier: number,
};

export const newTenant = some({
  ...tenantMembers,
  /** Takes this company in place of a new one. */
  existingTenantId: text,
  codeName: text,
  users: list(some({ email: text, name: text, roles: texts }), { maxItems: 100 }),
  ignoreSimilarTenants: flag,
});
type NewTenant = Static<typeof newTenant>;

/** Registers a company with its first users, who get a mail, and makes it a partner where one is named. */
export async function createTenant(server: Server, request: NewTenant, partner?: Tenant): Promise<Tenant> {
  const { store } = server;
  const tenant = request.existingTenantId ? existing(server, request, partner) : register(server, request);
  for (const user of request.users ?? []) await addUser(server, tenant, user);

  const { shortName, codeName } = request;
  if (partner && !partnershipOf(store, partner.tenantId, tenant.tenantId))
    store.partnerships.put({
      partnershipId: newId(),
      tenantId: partner.tenantId,
      partnerId: tenant.tenantId,
      connectedAt: new Date(clock.now()).toISOString(),
      notes: { [partner.tenantId]: { shortName, codeName } },
    });
  return tenant;
}

/** Only customer service names a company that is no partner yet, and nobody adds users to one. */
function existing(
  { store }: Server,
  { existingTenantId = "", users = [] }: NewTenant,
  partner?: Tenant,
): Tenant {
  const tenant = store.tenants.get(existingTenantId);
  if (!tenant || (partner && !partnershipOf(store, partner.tenantId, tenant.tenantId)))
    throw new Refusal(404, "This company is no partner of yours.");
  if (users.length) throw new Refusal(403, "Only this company's own administrators can add users to it.");
  return tenant;
}

function register({ store }: Server, request: NewTenant): Tenant {
  const { name = "", shortName, address, country, phone, category, tier, ignoreSimilarTenants } = request;
  if (!name.trim()) throw new Refusal(400, "A company needs a name.");
  const similar = store.tenants.find((tenant) => tenant.name.toLowerCase() === name.trim().toLowerCase());
  if (similar && !ignoreSimilarTenants)
    throw new Refusal(
      409,
      `There is a company named ${similar.name} already. Send again to create another one.`,
    );
  const features = {
    chat: true,
    videoCall: true,
    taskManagement: true,
    insights: false,
    dataViews: true,
    excelTemplates: true,
    kryl: false,
    templates: true,
    watchlist: true,
  };
  const members = { shortName, address, country, phone, category, tier, features, dividers: {} };
  return store.tenants.put({ tenantId: newId(), name: name.trim(), ...members });
}

/** Somebody who has an account already keeps it. */
async function addUser(
  server: Server,
  { tenantId }: Tenant,
  { email = "", name = "", roles = [] }: { email?: string; name?: string; roles?: string[] },
): Promise<void> {
  const userName = email.trim();
  const isKnown = server.store.users.find((user) => user.userName.toLowerCase() === userName.toLowerCase());
  if (isKnown || !userName) return;
  const user = server.store.users.put({
    userId: newId(),
    tenantId,
    userName,
    email: userName,
    name,
    roles,
    userRoleIds: [],
    divs: [],
    otherTenantIds: [],
  });
  await sendPasswordLink(server, user);
}
