import { onceFor } from "../../src/base/values/onceFor.ts";
import type { Tag, Tenant } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { reaches } from "./dividers.ts";
import { appliesTo, sharedTags } from "./sharedTags.ts";

/** The tags that a caller may set on documents of a template. */
export function authorizedTags(store: Store, caller: Caller, templateId: string): Tag[] {
  return removableTags(store, caller).filter((tag) => appliesTo(tag, templateId));
}

/** Those that a caller may take off a document, also when they apply to other templates by now. */
export function removableTags(store: Store, caller: Caller): Tag[] {
  return tagsAt(store, caller.tenant).filter((tag) => isOpenTo(store, caller, tag));
}

/** Whether a caller may set a tag and take it off. */
export function maySet(store: Store, caller: Caller, tagId: string): boolean {
  return tagSetters(store)(caller, tagId);
}

/** The same for many callers: what partners share is looked up once for each company. */
export function tagSetters(store: Store): (caller: Caller, tagId: string) => boolean {
  const known = onceFor((tenant: Tenant) => tagsAt(store, tenant));
  return (caller, tagId) =>
    known(caller.tenant).some((tag) => tag.tagId === tagId && isOpenTo(store, caller, tag));
}

/** A company's own tags, and those that come with its partners' templates. */
function tagsAt(store: Store, tenant: Tenant): Tag[] {
  return [...store.tags.where(({ tenantId }) => tenantId === tenant.tenantId), ...sharedTags(store, tenant)];
}

function isOpenTo(store: Store, caller: Caller, tag: Tag): boolean {
  const { tenantId, authorizeAll, authorizations, userRoleIds } = tag;
  const { user } = caller;
  // Of a partner's tags, administrators may set those for which they could give themselves a role.
  if (caller.has() && (tenantId === caller.tenantId || userRoleIds.length)) return true;
  if (!reaches(store, caller, tag)) return false;
  if (authorizeAll || authorizations.includes(user.userId)) return true;
  return userRoleIds.some((roleId) => user.userRoleIds.includes(roleId));
}
