import { Refusal } from "../http/Refusal.ts";
import type { Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Role } from "../store/records.ts";

/** What a partner has handed on to the company can't be changed by it, and no client can claim such an origin. */
export function mustBeOwn(item: Item): void {
  if (item.syncInjectOriginId) throw new Refusal(403, "What a partner has shared can't be changed here.");
}

/** Gives a partner copies of the shared roles of these templates, without members, and returns them. */
export function handOnRoles(store: Store, ownerId: string, partnerId: string, templateIds: string[]): Role[] {
  const shared = store.roles.where((role) => role.tenantId === ownerId && role.syncInject === true);
  return shared
    .filter((role) => role.templateIds.some((id) => templateIds.includes(id)))
    .map((role) => {
      const known = copiesOf(store, role).find(({ tenantId }) => tenantId === partnerId);
      return known ?? store.roles.put(copyOf(role, { roleId: newId(), tenantId: partnerId }));
    });
}

/** The partners' copies follow their role, and go when it is withdrawn. Returns the ids of those that went. */
export function updateCopies(store: Store, role: Role): string[] {
  const copies = copiesOf(store, role);
  for (const copy of copies) {
    if (role.syncInject && role.templateIds.length) store.roles.put(copyOf(role, copy));
    else store.roles.remove(copy.roleId);
  }
  return copies.map(({ roleId }) => roleId).filter((roleId) => !store.roles.get(roleId));
}

function copiesOf(store: Store, { roleId }: Role): Role[] {
  return store.roles.where(({ syncInjectOriginId }) => syncInjectOriginId === roleId);
}

function copyOf(role: Role, { roleId, tenantId }: Pick<Role, "roleId" | "tenantId">): Role {
  const { creationKey, syncInject, ...members } = role;
  return { ...members, roleId, tenantId, divs: [], syncInjectOriginId: role.roleId };
}
