import type { Role } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import type { Caller } from "./Caller.ts";

/** The roles that count where a caller is at work: those of that company. */
export function rolesOf(
  { roles }: Pick<Store, "roles">,
  { user, tenantId }: Pick<Caller, "user" | "tenantId">,
): Role[] {
  return user.userRoleIds.flatMap((roleId) => {
    const role = roles.get(roleId);
    return role?.tenantId === tenantId ? role : [];
  });
}
