import { isDeepStrictEqual } from "node:util";
import { placesOfValue } from "../../src/base/templates/convertedKeys.ts";
import { Refusal } from "../base/Refusal.ts";
import { memberKey } from "../records/Channel.ts";
import type { Item } from "../records/Item.ts";
import type { Level, Right, Role, Tag, User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { Caller } from "../session/Caller.ts";
import { employersOf, tenantsOf } from "../session/profileOf.ts";
import { rolesOf } from "../session/rolesOf.ts";
import { keysIn } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import { possibleRestriction, tagCondition } from "../store/restrictionFor.ts";
import { maySet } from "../templates/authorizedTags.ts";
import { dividersOf } from "../templates/dividers.ts";

const rights: Right[] = ["view", "create", "edit", "delete", "permit"];

const signIn = ["userName", "email", "usesAD", "del"];
const rightsOfUser = ["roles", "userRoleIds", "divs", "isReadOnly", ...rights];
const settersOfTag = ["authorizeAll", "authorizations", "userRoleIds", "divs", "clearOnEdit", "clearOnSync"];
const rightsOfRole = ["templateIds", "divs", "restrictor", ...rights];

/** Nobody changes the sign-in or the rights of a user who holds more than they do, or hands out more. */
export function mustHoldUser(store: Store, caller: Caller, user: User, old?: User): void {
  if (old && !differ(user, old, [...signIn, ...rightsOfUser])) return;
  if (old && !holdsUser(store, caller, old))
    throw new Refusal(403, "This user has rights that you don't have yourself.");
  if (!holdsUser(store, caller, user)) throw notYours();
  // A new password is mailed to the new address.
  if (old && differ(user, old, ["userName", "email"]) && hasSecrets(store, caller, old))
    throw new Refusal(
      403,
      "This user has talks or documents that you may not read. Only a Global Admin can change their address.",
    );
}

/** Otherwise whoever manages users could widen a role of their own, or reach other dividers through a colleague. */
export function mustHoldRole(store: Store, caller: Caller, role: Role, old?: Role): void {
  if (caller.has() || (old && !differ(role, old, rightsOfRole))) return;
  mustSeeConditions(store, caller, role);
  const own = permissionsOf(caller.user, rolesOf(store, caller));
  if (!include(own, permissionsOf({ divs: caller.user.divs }, [role]))) throw notYours();
  const holders = store.users.where(({ userRoleIds }) => userRoleIds.includes(role.roleId));
  for (const user of holders.filter(({ roles }) => !roles.includes("Admin"))) {
    const before = rolesOf(store, { user, tenantId: caller.tenantId });
    const after = before.map((each) => (each.roleId === role.roleId ? role : each));
    if (!include([...own, ...permissionsOf(user, before)], permissionsOf(user, after))) throw notYours();
  }
}

/** Otherwise whoever manages tags could unveil what a tag hides from them. */
export function mustHoldTag(store: Store, caller: Caller, tag: Tag, old: Tag): void {
  if (caller.has() || !differ(tag, old, settersOfTag) || maySet(store, caller, tag.tagId)) return;
  const isHiding = (template: Template) => {
    const restriction = possibleRestriction(template, caller);
    return restriction !== null && Object.values(tagCondition(restriction)).flat().includes(tag.tagId);
  };
  if (store.templates.find(isHiding)) throw notYours();
}

/** Whoever tries conditions on a hidden value would read it by whom they let in. */
function mustSeeConditions({ templates }: Store, caller: Caller, { templateIds, restrictor }: Role): void {
  const named =
    restrictor?.segments?.flatMap(({ data }) => data.flatMap(keysIn)).flatMap(placesOfValue) ?? [];
  if (!named.length) return;
  const hiding = templates.find((template) => {
    if (template.tenantId !== caller.tenantId) return false; // partners' hidden values meet no condition
    if (templateIds.length && !templateIds.includes(template.templateId)) return false;
    const values = RestrictedValues.of(template, possibleRestriction(template, caller));
    return named.some((key) => values.hasField(key) && values.isOutOfSight(key));
  });
  if (hiding)
    throw new Refusal(
      403,
      `A condition names a field that "${hiding.name}" hides from you. Choose another one.`,
    );
}

function holdsUser(store: Store, caller: Caller, user: User): boolean {
  const own = caller.user;
  const reached = tenantsOf(own, store).map(({ tenantId }) => tenantId);
  if ((user.serviceLevel ?? 0) > (own.serviceLevel ?? 0)) return false;
  if (!tenantsOf(user, store).every(({ tenantId }) => reached.includes(tenantId))) return false;
  if (caller.has()) return true;

  const other = Caller.of(store, user, caller.tenant);
  return (
    user.roles.every((role) => caller.has(role)) &&
    (!own.isReadOnly || user.isReadOnly === true) &&
    include(permissionsOf(own, rolesOf(store, caller)), permissionsOf(user, rolesOf(store, other))) &&
    !seesMore(store, caller, other) &&
    !opensMore(store, caller, other)
  );
}

/** Whether somebody reads what no level opens to the caller: private talks, and documents that they own or were given. */
function hasSecrets(store: Store, caller: Caller, user: User): boolean {
  const { userId } = user;
  if (caller.has() || userId === caller.userId) return false;
  for (const tenantId of employersOf(user))
    for (const { type } of store.channels.each("member", memberKey({ tenantId, userId })))
      if (type === "private") return true;
  if (include(permissionsOf(caller.user, rolesOf(store, caller)), [allDocuments])) return false;
  return store.forms.hasAny("owner", userId) || store.forms.hasAny("grantee", userId);
}

/** Access restrictions can depend on roles: without one of the caller's, others may read what is hidden from the caller. */
function seesMore(store: Store, caller: Caller, other: Caller): boolean {
  const mayView = permissionsOf(other.user, rolesOf(store, other)).some(({ right }) => right === "view");
  const isShown = (template: Template) =>
    possibleRestriction(template, caller) !== null && possibleRestriction(template, other) === null;
  return mayView && store.templates.find(isShown) !== undefined;
}

/** Roles also open the tags, reports, form groups and chats that name them, whatever their levels. */
function opensMore(
  { tags, reportAccess, formGroups, channels }: Store,
  caller: Caller,
  other: Caller,
): boolean {
  const roleIds = other.roleIds.filter((roleId) => !caller.roleIds.includes(roleId));
  const isNamedIn = ({ userRoleIds }: Pick<User, "userRoleIds">) =>
    roleIds.some((roleId) => userRoleIds.includes(roleId));
  return (
    [tags, reportAccess, formGroups].some((items) => items.all().some(isNamedIn)) ||
    roleIds.some((roleId) => channels.hasAny("role", roleId))
  );
}

/** Whether the first permissions allow all that the second ones do. */
function include(held: readonly Permission[], others: readonly Permission[]): boolean {
  return others.every((wanted) =>
    held.some(
      ({ right, level, dividers, places, conditions }) =>
        right === wanted.right &&
        (level === "All" || level === wanted.level) &&
        covers(dividers, wanted.dividers) &&
        covers(places, wanted.places) &&
        (conditions.length === 0 || isDeepStrictEqual(conditions, wanted.conditions)),
    ),
  );
}

type Holder = Pick<User, "divs" | "isReadOnly" | Right>;

/** One right to some documents. */
interface Permission {
  /** Everybody may "reach" the lists, tags and reports of their dividers. */
  right: Right | "reach";
  level: Level;
  dividers: ReadonlySet<string>;
  /** Templates or dividers that the documents belong to; none for all. */
  places: ReadonlySet<string>;
  conditions: unknown[];
}

const allDocuments: Permission = {
  right: "view",
  level: "All",
  dividers: new Set(),
  places: new Set(),
  conditions: [],
};

/** What a user may do by themselves: what they are given access to is decided for each document. */
function permissionsOf(user: Holder, roles: readonly Role[]): Permission[] {
  const dividers = new Set(dividersOf(user, roles));
  const unlimited = { dividers, places: new Set<string>(), conditions: [] };
  const sources = roles.map((role) => ({
    role,
    dividers,
    places: new Set(role.templateIds.length ? role.templateIds : role.divs),
    conditions: role.restrictor?.segments ?? [],
  }));
  const usable = rights.filter((right) => right === "view" || !user.isReadOnly);
  const permissions = usable.flatMap((right) => {
    const own = user[right];
    if (own) return { right, level: own, ...unlimited };
    return sources.map(({ role, ...limits }) => ({ right, level: role[right] ?? "", ...limits }));
  });
  const reach: Permission = { right: "reach", level: "All", ...unlimited };
  return [reach, ...permissions.filter(({ level }) => level && level !== "Permit")];
}

/** Whether one limit lets through all that another one does. An empty one lets everything through. */
function covers(limit: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  return limit.size === 0 || (other.size > 0 && [...other].every((each) => limit.has(each)));
}

function differ(one: Item, other: Item, members: string[]): boolean {
  return members.some((member) => !isDeepStrictEqual(one[member] || undefined, other[member] || undefined));
}

function notYours(): Refusal {
  return new Refusal(403, "You can't hand out rights that you don't have yourself.");
}
