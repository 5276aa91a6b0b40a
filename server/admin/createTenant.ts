import { type Static, Type } from "typebox";
import { regex, replaceAccented } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import { flag, list, some, text, texts } from "../base/schemas.ts";
import type { ApiRequest } from "../http/Api.ts";
import { isCorrected } from "../http/onTopOf.ts";
import { datedIdForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import type { Features, Role, Tenant, User } from "../records/records.ts";
import { holdersOf } from "../session/accountsNamed.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf, partnershipsOf } from "../store/partnerNotes.ts";
import { mustBeOpen } from "../templates/syncTargets.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";
import { awaitedPartners } from "./awaitedPartners.ts";
import { connect } from "./connect.ts";
import { countryCode } from "./countries.ts";
import { newsFor, sendConnectingLink } from "./sendConnectingLink.ts";
import { sendPasswordLink } from "./sendPasswordLink.ts";

/** Any user can create companies, and all of them are held in memory. */
const line = Type.String({ maxLength: 500 });

/** What is known of a company. */
export const tenantMembers = {
  name: line,
  shortName: line,
  address: line,
  country: line,
  phone: line,
  category: line,
  tier: Type.Integer({ minimum: 0, maximum: 5 }),
};

const firstUser = some({ email: line, name: line, roles: texts, originTemplatesRoleIds: texts });

export const newTenant = some({
  ...tenantMembers,
  /** Takes this company in place of a new one. */
  existingTenantId: text,
  codeName: line,
  users: list(firstUser, { maxItems: 100 }),
  /** The inviting company, where customer service acts for it. */
  originTenantId: text,
  originTemplateIds: texts,
  originFormId: text,
  defaultTemplateMatches: texts,
  ignoreSimilarTenants: flag,
});
export type NewTenant = Static<typeof newTenant>;

export const firstFeatures: Features = {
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

/**
 * What any user may do: invite a new company, or offer more to one that is a partner already. The answer reveals
 * nothing of the companies and the people that the caller doesn't work with.
 */
export function invitePartner(server: Server, request: ApiRequest, sent: NewTenant): Promise<Tenant> {
  const { store } = server;
  const { caller } = request;
  const { existingTenantId, originTemplateIds = [], users = [] } = sent;
  const partnerships = partnershipsOf(store, caller.tenantId);
  if (existingTenantId && !partnerships.has(existingTenantId))
    throw new Refusal(404, "This company is no partner of yours.");
  mustBeOpen(store.tenants.get(existingTenantId ?? ""));
  const visible = visibleTemplates(store, caller).map(({ templateId }) => templateId);
  if (!originTemplateIds.every((templateId) => visible.includes(templateId)))
    throw new Refusal(403, "You can share only the templates that you have yourself.");

  server.countInvited(caller, 1 + users.length);
  const invitation = { ...sent, originTemplateIds, defaultTemplateMatches: undefined };
  return createTenant(server, request, invitation, {
    origin: caller.tenant,
    warnOfNamesake({ tenantId, name }) {
      if (partnerships.has(tenantId)) throw new Refusal(409, `${name} is a partner of yours already.`);
    },
    knows: (user) => user.tenantId === caller.tenantId,
  });
}

/** What customer service may do, who see all accounts: register a company, alone or as the partner of another. */
export function registerAccount(
  server: Server,
  request: ApiRequest,
  sent: NewTenant,
  origin?: Tenant,
): Promise<Tenant> {
  const originTemplateIds = sent.originTemplateIds?.length ? sent.originTemplateIds : undefined;
  return createTenant(
    server,
    request,
    { ...sent, originTemplateIds },
    {
      origin,
      warnOfNamesake({ name }) {
        if (!sent.ignoreSimilarTenants)
          throw new Refusal(
            409,
            `There is a company named ${name} already. Send again to create another one.`,
          );
      },
      knows: () => true,
    },
  );
}

/** Where an invitation and a registration differ. */
interface Founding {
  /** The company that the new one becomes a partner of. */
  origin?: Tenant;
  /** Called for each company with a similar name; it may end the request. */
  warnOfNamesake(namesake: Tenant): void;
  /** Whether the caller may learn that this user has an account. */
  knows(user: User): boolean;
}

/**
 * Creates a company with its first users, who get a mail, and makes it a partner of the origin, if there is one. Where nobody
 * has come yet, others can be invited in place of the first.
 */
async function createTenant(
  server: Server,
  request: ApiRequest,
  sent: NewTenant,
  { origin, warnOfNamesake, knows }: Founding,
): Promise<Tenant> {
  const { store } = server;
  const { caller } = request;
  const id = datedIdForNew(request, store.tenants);
  // Whoever has invited a new company by mistake can correct that to one that exists, even to this very one.
  const earlier = id === sent.existingTenantId ? undefined : store.tenants.get(id);
  if (earlier && !isCorrected(sent)) return earlier;
  const isNeeded = Boolean(earlier && sent.existingTenantId && isInUse(store, earlier));
  const corrected = earlier && !isNeeded ? takeBack(store, earlier, origin?.tenantId) : [];
  if (!sent.existingTenantId) namesakesOf(store, sent.name).forEach(warnOfNamesake);
  const tenant = sent.existingTenantId ? existing(store, sent, origin) : register(store, sent, id);
  const roles = origin ? connect(store, origin, tenant, sent) : [];

  const users = usersFor(tenant, sent, roles);
  const replaced = users.length ? removeUsers(store, tenant) : [];
  const partnership = origin && partnershipOf(store, origin.tenantId, tenant.tenantId);
  if (partnership && (users.length || !sent.existingTenantId))
    store.partnerships.change(partnership, { invited: users.map(({ userName }) => userName) });
  const news = newsFor(tenant, origin);
  for (const user of users) {
    const isSame = ({ userName }: User) => userName.toLowerCase() === user.userName.toLowerCase();
    const [holder] = holdersOf(store, user.userName, caller.tenantId);
    const known = corrected.find(isSame);
    const { userId } = replaced.find(isSame) ?? user;
    if (known) store.users.put({ ...user, userId: known.userId });
    else if (!holder) await sendPasswordLink(server, store.users.put({ ...user, userId }), news);
    else if (knows(holder)) throw new Refusal(409, `${user.email} has an account already.`);
    else await sendConnectingLink(server, holder, tenant, origin);
  }
  for (const { userId } of [...corrected, ...replaced])
    if (!store.users.get(userId)) store.passwordResets.remove(userId);
  return tenant;
}

/** Whether a company has people by now, documents, or other partners than the one that has invited it. */
function isInUse(store: Store, { tenantId }: Tenant): boolean {
  const { users, forms } = store;
  return (
    users.find((user) => user.tenantId === tenantId && Boolean(user.ownAddress)) !== undefined ||
    forms.hasAny("company", tenantId) ||
    partnershipsOf(store, tenantId).size > 1
  );
}

/**
 * Undoes an invitation that nobody has accepted, as its sender has corrected it, or another company takes its place. Returns
 * the users that have got their mail: its link stays good for those who are invited again.
 */
export function takeBack(store: Store, tenant: Tenant, originId = ""): User[] {
  const { tenantId } = tenant;
  const users = removeUsers(store, tenant);
  const partnership = partnershipOf(store, originId, tenantId);
  if (partnership) store.partnerships.remove(partnership.partnershipId);
  const isFromOrigin = ({ syncInjectOriginId = "" }: Role) =>
    store.roles.get(syncInjectOriginId)?.tenantId === originId;
  for (const role of store.roles.where((each) => each.tenantId === tenantId))
    if (isFromOrigin(role)) store.roles.remove(role.roleId);
  store.tenants.remove(tenantId);
  return users;
}

/** Those who were invited to a company, as long as none of them has come. */
function removeUsers(store: Store, { tenantId, name }: Tenant): User[] {
  const users = store.users.where((user) => user.tenantId === tenantId);
  if (users.some(({ ownAddress }) => ownAddress))
    throw new Refusal(409, `${name} has accepted your invitation already.`);
  for (const { userId } of users) store.users.remove(userId);
  return users;
}

/** Nobody adds users to a company where somebody works, not even customer service. */
function existing(store: Store, { existingTenantId = "", users = [] }: NewTenant, origin?: Tenant): Tenant {
  const tenant = store.tenants.get(existingTenantId);
  if (!tenant) throw new Refusal(404, "This account doesn't exist any more.");
  const isAwaited = awaitedPartners(store, origin?.tenantId ?? "").has(existingTenantId);
  if (users.length && !isAwaited)
    throw new Refusal(403, "Only this company's own administrators can add users to it.");
  return tenant;
}

function register(store: Store, sent: NewTenant, tenantId: string): Tenant {
  const { shortName, address, phone, category, tier } = sent;
  const name = sent.name?.trim();
  if (!name) throw new Refusal(400, "A company needs a name.");
  const members = { name, shortName, address, country: countryCode(sent.country), phone, category, tier };
  return store.tenants.put({
    tenantId,
    ...members,
    features: firstFeatures,
    dividers: {},
  });
}

/** Names are similar when only case, accents, blanks and punctuation tell them apart. */
function namesakesOf(store: Store, name = ""): Tenant[] {
  const lettersOf = (text: string) =>
    replaceAccented(text)
      .toLowerCase()
      .replace(/[\s\p{P}]/gu, "");
  const letters = lettersOf(name);
  return store.tenants.where((tenant) => lettersOf(tenant.name) === letters);
}

function usersFor(tenant: Tenant, { users = [] }: NewTenant, handedOn: Role[]): User[] {
  const addresses = new Set(users.map(({ email }) => email?.trim().toLowerCase()));
  if (addresses.size < users.length) throw new Refusal(400, "Two users have the same e-mail address.");
  return users.map((user) => userFor(tenant, user, handedOn));
}

/** `handedOn` are the roles that the company has got with its templates. */
function userFor(
  { tenantId }: Tenant,
  { email = "", name = "", roles = [], originTemplatesRoleIds = [] }: Static<typeof firstUser>,
  handedOn: Role[],
): User {
  const userName = email.trim();
  if (!regex.email.test(userName)) throw new Refusal(400, `"${userName}" is no e-mail address.`);
  const userRoleIds = originTemplatesRoleIds.map((originId) => {
    const role = handedOn.find(({ syncInjectOriginId }) => syncInjectOriginId === originId);
    if (!role) throw new Refusal(403, `A role of ${userName} doesn't come with the shared templates.`);
    return role.roleId;
  });
  return {
    userId: newId(),
    tenantId,
    userName,
    email: userName,
    name,
    roles,
    userRoleIds,
    divs: [],
    otherTenantIds: [],
  };
}
