import { isDeepStrictEqual } from "node:util";
import { Refusal } from "../http/Refusal.ts";
import type { Caller } from "../session/Caller.ts";
import { tenantsOf } from "../session/profileOf.ts";
import type { Item } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import type { Level, Right, Role, User } from "../store/records.ts";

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

/** Otherwise whoever manages users could widen their own role. */
export function mustHoldRole(store: Store, caller: Caller, role: Role, old?: Role): void {
  if (old && !differ(role, old, rightsOfRole)) return;
  if (!holdsLevels(store, caller, role)) throw notYours();
}

function holdsUser(store: Store, caller: Caller, user: User): boolean {
  const own = caller.user;
  const reached = tenantsOf(own, store).map(({ tenantId }) => tenantId);
  if ((user.serviceLevel ?? 0) > (own.serviceLevel ?? 0)) return false;
  if (!tenantsOf(user, store).every(({ tenantId }) => reached.includes(tenantId))) return false;
  if (caller.has()) return true;

  const otherRoles = user.userRoleIds.filter((roleId) => !own.userRoleIds.includes(roleId));
  const isDivided = user.divs.length > 0 && user.divs.every((name) => own.divs.includes(name));
  return (
    user.roles.every((role) => caller.has(role)) &&
    (own.divs.length === 0 || isDivided) &&
    (!own.isReadOnly || user.isReadOnly === true) &&
    [user, ...otherRoles.map((roleId) => store.roles.get(roleId) ?? {})].every((levels) =>
      holdsLevels(store, caller, levels),
    )
  );
}

/** Of the caller's roles only those count that hold for all documents. */
function holdsLevels(store: Store, caller: Caller, levels: Partial<Record<Right, Level>>): boolean {
  const { user, tenantId } = caller;
  const roles = store.roles.where(
    ({ roleId, templateIds, divs, restrictor, ...role }) =>
      role.tenantId === tenantId &&
      user.userRoleIds.includes(roleId) &&
      !templateIds.length &&
      !divs.length &&
      !restrictor?.segments?.length,
  );
  return (
    caller.has() ||
    rights.every((right) => {
      const held = user[right] ? [user[right]] : roles.map((role) => role[right]);
      return (
        !levels[right] || levels[right] === "Permit" || held.includes("All") || held.includes(levels[right])
      );
    })
  );
}

function differ(one: Item, other: Item, members: string[]): boolean {
  return members.some((member) => !isDeepStrictEqual(one[member] || undefined, other[member] || undefined));
}

function notYours(): Refusal {
  return new Refusal(403, "You can't hand out rights that you don't have yourself.");
}
