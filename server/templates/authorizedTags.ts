import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import type { Tag } from "../store/records.ts";

/** The tags that a caller may set on documents of a template. */
export function authorizedTags(store: Store, caller: Caller, templateId: string): Tag[] {
  return store.tags.where(
    (tag) =>
      tag.tenantId === caller.tenantId &&
      (tag.templateIds.length === 0 || tag.templateIds.includes(templateId)) &&
      maySet(tag, caller),
  );
}

function maySet({ authorizeAll, authorizations, userRoleIds }: Tag, caller: Caller): boolean {
  if (authorizeAll || caller.has() || authorizations.includes(caller.userId)) return true;
  return userRoleIds.some((roleId) => caller.user.userRoleIds.includes(roleId));
}
