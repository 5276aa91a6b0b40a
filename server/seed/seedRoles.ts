/*
 * Stores the outfitter's example roles and returns them under short keys. Later steps take the
 * roleId from there, so the roles must be stored before the users, reports and workflows that
 * refer to them.
 */
import type { Role } from "../records/records.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";

/** What people in quality may do with documents. */
export function seedRoles(store: Store, { outfitter: { tenantId } }: Companies) {
  // A permission that a role doesn't name is left out of the record, not set to a default: the
  // partners' role has no delete and no permit.
  const role = (members: Pick<Role, "name"> & Partial<Role>) =>
    store.roles.put({ roleId: newId(), tenantId, divs: [], templateIds: [], ...members });
  return {
    inspector: role({
      name: "Inspector",
      view: "All",
      create: "All",
      edit: "Own",
      delete: "Own",
      permit: "Own",
    }),
    manager: role({
      name: "Quality Manager",
      view: "All",
      create: "All",
      edit: "All",
      delete: "All",
      permit: "All",
    }),
    partners: role({
      name: "Lotus Line Auditor",
      view: "Own",
      create: "All",
      edit: "Own",
      syncInjectOriginId: newId(),
    }),
  };
}

/**
 * Derived from the returned object, so a role added there is known to the callers at once.
 */
export type Roles = ReturnType<typeof seedRoles>;
