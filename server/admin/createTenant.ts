import type { Static } from "typebox";
import { regex, replaceAccented } from "../../src/base/text/strings.ts";
import type { ApiRequest } from "../http/Api.ts";
import { creationOf } from "../http/creationOf.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, list, number, some, text, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import { sendPasswordLink } from "../session/sendPasswordLink.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import type { Role, Tenant } from "../store/records.ts";
import { connect } from "./connect.ts";
import { countryCode } from "./countries.ts";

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

const firstUser = some({ email: text, name: text, roles: texts, originTemplatesRoleIds: texts });

export const newTenant = some({
  ...tenantMembers,
  /** Takes this company in place of a new one. */
  existingTenantId: text,
  codeName: text,
  users: list(firstUser, { maxItems: 100 }),
  /** The inviting company, where customer service acts for it. */
  originTenantId: text,
  originTemplateIds: texts,
  originFormId: text,
  defaultTemplateMatches: texts,
  ignoreSimilarTenants: flag,
});
export type NewTenant = Static<typeof newTenant>;

const firstFeatures = {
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

/** What any user may do: invite a new company, or offer more to one that is a partner already. */
export function invitePartner(server: Server, request: ApiRequest, sent: NewTenant): Promise<Tenant> {
  const { tenant } = request.caller;
  if (sent.existingTenantId && !partnershipOf(server.store, tenant.tenantId, sent.existingTenantId))
    throw new Refusal(404, "This company is no partner of yours.");
  return createTenant(server, request, { ...sent, defaultTemplateMatches: undefined }, tenant);
}

/** Registers a company with its first users, who get a mail, and makes it a partner of the origin, if there is one. */
export async function createTenant(
  server: Server,
  request: ApiRequest,
  sent: NewTenant,
  origin?: Tenant,
): Promise<Tenant> {
  const { store } = server;
  const { creationKey, earlier } = creationOf(request, store.tenants);
  if (earlier) return earlier;
  const tenant = sent.existingTenantId ? existing(store, sent) : register(store, sent, creationKey);
  const roles = origin ? connect(store, origin, tenant, sent) : [];
  for (const user of sent.users ?? []) await addUser(server, tenant, user, roles);
  return tenant;
}

/** Nobody adds users to a company that exists, not even customer service. */
function existing(store: Store, { existingTenantId = "", users = [] }: NewTenant): Tenant {
  const tenant = store.tenants.get(existingTenantId);
  if (!tenant) throw new Refusal(404, "This account doesn't exist any more.");
  if (users.length) throw new Refusal(403, "Only this company's own administrators can add users to it.");
  return tenant;
}

function register(store: Store, sent: NewTenant, creationKey?: string): Tenant {
  const { shortName, address, phone, category, tier } = sent;
  const name = sent.name?.trim();
  if (!name) throw new Refusal(400, "A company needs a name.");
  const letters = lettersOf(name);
  const similar = store.tenants.find((tenant) => lettersOf(tenant.name) === letters);
  if (similar && !sent.ignoreSimilarTenants)
    throw new Refusal(
      409,
      `There is a company named ${similar.name} already. Customer service can connect you with it, or create another one by sending again.`,
    );
  const members = { name, shortName, address, country: countryCode(sent.country), phone, category, tier };
  return store.tenants.put({
    tenantId: newId(),
    ...members,
    features: firstFeatures,
    dividers: {},
    creationKey,
  });
}

/** Names are similar when only case, accents, blanks and punctuation tell them apart. */
function lettersOf(name: string): string {
  return replaceAccented(name)
    .toLowerCase()
    .replace(/[\s\p{P}]/gu, "");
}

/** `handedOn` are the roles that the company has got with its templates. */
async function addUser(
  server: Server,
  { tenantId }: Tenant,
  { email = "", name = "", roles = [], originTemplatesRoleIds = [] }: Static<typeof firstUser>,
  handedOn: Role[],
): Promise<void> {
  const { users } = server.store;
  const userName = email.trim();
  if (!regex.email.test(userName)) throw new Refusal(400, `"${userName}" is no e-mail address.`);
  if (users.find((user) => user.userName.toLowerCase() === userName.toLowerCase()))
    throw new Refusal(409, `${userName} has an account already.`);
  const userRoleIds = originTemplatesRoleIds.map((originId) => {
    const role = handedOn.find(({ syncInjectOriginId }) => syncInjectOriginId === originId);
    if (!role) throw new Refusal(403, `A role of ${userName} doesn't come with the shared templates.`);
    return role.roleId;
  });
  const user = users.put({
    userId: newId(),
    tenantId,
    userName,
    email: userName,
    name,
    roles,
    userRoleIds,
    divs: [],
    otherTenantIds: [],
  });
  await sendPasswordLink(server, user);
}
