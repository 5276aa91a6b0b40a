import { Refusal } from "../base/Refusal.ts";
import type { Item } from "../records/Item.ts";
import type { Role } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { syncTargets } from "./syncTargets.ts";

/** What a partner has handed on to the company can't be changed by it, and no client can claim such an origin. */
export function mustBeOwn(item: Item): void {
  if (item.syncInjectOriginId) throw new Refusal(403, "What a partner has shared can't be changed here.");
}

/** Gives a partner copies of the shared roles of these templates, without members, and returns them. */
export function handOnRoles(store: Store, ownerId: string, partnerId: string, templateIds: string[]): Role[] {
  const shared = store.roles.where((role) => role.tenantId === ownerId && role.syncInject === true);
  return shared
    .filter((role) => role.templateIds.some((id) => templateIds.includes(id)))
    .map((role) => putCopy(store, role, partnerId, copiesOf(store, role).get(partnerId)));
}

/**
 * The partners that have a shared role's templates get copies, which follow it, and go when it is withdrawn. Returns the
 * ids of those that went.
 */
export function updateCopies(store: Store, role: Role): string[] {
  const copies = copiesOf(store, role);
  const templates = role.syncInject ? ownTemplatesOf(store, role) : [];
  if (!templates.length) {
    const withdrawn = [...copies.values()].map(({ roleId }) => roleId);
    for (const roleId of withdrawn) store.roles.remove(roleId);
    return withdrawn;
  }
  const receivers = templates.flatMap((template) =>
    syncTargets(store, template).map(({ tenantId }) => tenantId),
  );
  for (const partnerId of new Set([...copies.keys(), ...receivers]))
    putCopy(store, role, partnerId, copies.get(partnerId));
  return [];
}

/** Whoever gets templates by now, because these or the partners have changed, gets their shared roles, too. */
export function updateAllCopies(store: Store): void {
  for (const role of store.roles.where(({ syncInject }) => syncInject === true)) updateCopies(store, role);
}

/** By the ids of the partners that have them. */
function copiesOf(store: Store, { roleId }: Role): Map<string, Role> {
  const copies = store.roles.where(({ syncInjectOriginId }) => syncInjectOriginId === roleId);
  return new Map(copies.map((copy) => [copy.tenantId, copy]));
}

function putCopy(store: Store, role: Role, partnerId: string, earlier?: Role): Role {
  const { syncInject, ...members } = role;
  return store.roles.put({
    ...members,
    roleId: earlier?.roleId ?? newId(),
    tenantId: partnerId,
    templateIds: ownTemplatesOf(store, role).map(({ templateId }) => templateId),
    divs: [],
    syncInjectOriginId: role.roleId,
  });
}

/** A copy covers no others: its giver would decide what the receiver's people may do with their own documents. */
function ownTemplatesOf(store: Store, { tenantId, templateIds }: Role): Template[] {
  return store.templates.where((each) => each.tenantId === tenantId && templateIds.includes(each.templateId));
}
