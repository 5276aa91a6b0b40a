import type { FormGroup } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import type { Caller } from "./Caller.ts";

/** The form groups that a caller may put documents in. */
export function groupsOf(store: Store, caller: Caller): FormGroup[] {
  return store.formGroups.where((group) => group.tenantId === caller.tenantId && isFor(group, caller));
}

/** Of some form groups, those that the caller may know of: others don't show on documents, and don't find any. */
export function knownGroups(store: Store, caller: Caller, groupIds: readonly string[]): string[] {
  return groupIds.filter((groupId) => {
    const group = store.formGroups.get(groupId);
    return group?.tenantId === caller.tenantId && isFor(group, caller);
  });
}

export function isFor(
  { isPublic, createdByUserId, userIds, userRoleIds }: FormGroup,
  { userId, user }: Caller,
): boolean {
  if (isPublic || createdByUserId === userId || userIds.includes(userId)) return true;
  return userRoleIds.some((roleId) => user.userRoleIds.includes(roleId));
}
