import { isDeepStrictEqual } from "node:util";
import { Refusal } from "../http/Refusal.ts";
import { Caller } from "../session/Caller.ts";
import { tenantsOf } from "../session/profileOf.ts";
import { rolesOf } from "../session/rolesOf.ts";
import type { Item } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import type { Level, Right, Role, User } from "../store/records.ts";
import { dividersOf } from "../templates/dividers.ts";
import { possibleRestriction } from "../templates/restrictionFor.ts";
import type { Template } from "../templates/Template.ts";

const rights: Right[] = ["view", "create", "edit", "delete", "permit"];

const signIn = ["userName", "email", "usesAD", "del"];
const rightsOfUser = ["roles", "userRoleIds", "divs", "isReadOnly", ...rights];
const rightsOfRole = ["templateIds", "divs", "restrictor", ...rights];

/** Nobody changes the sign-in or the rights of a user who holds more than they do, or hands out more. */
export function mustHoldUser(store: Store, caller: Caller, user: User, old?: User): void {
  if (old && !differ(user, old, [...signIn, ...rightsOfUser])) return;
  if (old && !holdsUser(store, caller, old))
    throw new Refusal(403, "This user has rights that you don't have yourself.");
  if (!holdsUser(store, caller, user)) throw notYours();
}

/** Otherwise whoever manages users could widen a role of their own, or reach other dividers through a colleague. */
export function mustHoldRole(store: Store, caller: Caller, role: Role, old?: Role): void {
  if (caller.has() || (old && !differ(role, old, rightsOfRole))) return;
  const holders = store.users.where(({ userRoleIds }) => userRoleIds.includes(role.roleId));
  const people = [caller.user, ...holders];
  const divs = people.every((user) => user.divs.length) ? people.flatMap((user) => user.divs) : [];
  if (!holds(store, caller, { divs }, [role])) throw notYours();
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
    holds(store, caller, user, rolesOf(store, other)) &&
    !seesMore(store, caller, other)
  );
}

/** Access restrictions can depend on roles: without one of the caller's, others may read what is hidden from the caller. */
function seesMore(store: Store, caller: Caller, other: Caller): boolean {
  const mayView = permissionsOf(other.user, rolesOf(store, other)).some(({ right }) => right === "view");
  const isShown = (template: Template) =>
    possibleRestriction(template, caller) !== null && possibleRestriction(template, other) === null;
  return mayView && store.templates.find(isShown) !== undefined;
}

/** Whether the caller may do everything with the company's documents that a user with these roles may. */
function holds(store: Store, caller: Caller, user: Holder, roles: readonly Role[]): boolean {
  const ownRoles = rolesOf(store, caller);
  const held = permissionsOf(caller.user, ownRoles);
  return (
    covers(new Set(dividersOf(caller.user, ownRoles)), new Set(dividersOf(user, roles))) &&
    permissionsOf(user, roles).every((wanted) =>
      held.some(
        ({ right, level, places, conditions }) =>
          right === wanted.right &&
          (level === "All" || level === wanted.level) &&
          covers(places, wanted.places) &&
          (conditions.length === 0 || isDeepStrictEqual(conditions, wanted.conditions)),
      ),
    )
  );
}

type Holder = Pick<User, "divs" | "isReadOnly" | Right>;

/** One right to some documents. */
interface Permission {
  right: Right;
  level: Level;
  /** Templates or dividers that the documents belong to; none for all. */
  places: ReadonlySet<string>;
  conditions: unknown[];
}

/** What a user may do by themselves: what they are given access to is decided for each document. */
function permissionsOf(user: Holder, roles: readonly Role[]): Permission[] {
  const sources = roles.map((role) => ({
    role,
    places: new Set(role.templateIds.length ? role.templateIds : role.divs),
    conditions: role.restrictor?.segments ?? [],
  }));
  const usable = rights.filter((right) => right === "view" || !user.isReadOnly);
  const permissions = usable.flatMap((right) => {
    const own = user[right];
    if (own) return { right, level: own, places: new Set<string>(), conditions: [] };
    return sources.map(({ role, ...limits }) => ({ right, level: role[right] ?? "", ...limits }));
  });
  return permissions.filter(({ level }) => level && level !== "Permit");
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
