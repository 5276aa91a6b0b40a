import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import type { Owned } from "../store/records.ts";

/** Whether a caller reaches a thing that lies in dividers. Without any, it is for all users. */
export function reaches(
  store: Store,
  caller: Caller,
  { tenantId, divs }: Pick<Owned, "tenantId"> & { divs: string[] },
): boolean {
  // Dividers are one company's own: they don't hold its users back from what belongs to another.
  if (caller.has() || !divs.length || tenantId !== caller.user.tenantId) return true;
  const reached = dividersOf(store, caller);
  return reached.length === 0 || divs.some((name) => reached.includes(name));
}

/** A user with dividers reaches these and those of their roles. Whoever has none reaches everything. */
export function dividersOf(store: Store, { user, tenantId }: Caller): string[] {
  if (!user.divs.length) return [];
  const roles = user.userRoleIds.flatMap((roleId) => store.roles.get(roleId) ?? []);
  return [...user.divs, ...roles.filter((role) => role.tenantId === tenantId).flatMap(({ divs }) => divs)];
}
