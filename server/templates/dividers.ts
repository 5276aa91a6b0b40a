import type { Owned, Role, User } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { rolesOf } from "../session/rolesOf.ts";
import type { Store } from "../store/openStore.ts";

/** Whether a caller reaches a thing that lies in dividers. Without any, it is for all users. */
export function reaches(
  store: Store,
  caller: Caller,
  { tenantId, divs }: Pick<Owned, "tenantId"> & { divs: string[] },
): boolean {
  // Dividers are one company's own: they don't hold its users back from what belongs to another.
  if (caller.has() || !divs.length || tenantId !== caller.user.tenantId) return true;
  const reached = dividersOf(caller.user, rolesOf(store, caller));
  return reached.length === 0 || divs.some((name) => reached.includes(name));
}

/** A user with dividers reaches these and those of their roles. Whoever has none reaches everything. */
export function dividersOf({ divs }: Pick<User, "divs">, roles: readonly Role[]): string[] {
  return divs.length ? [...divs, ...roles.flatMap((role) => role.divs)] : [];
}
