import { Refusal } from "../base/Refusal.ts";
import type { Item } from "../records/Item.ts";
import type { Caller } from "../session/Caller.ts";
import { employersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { sharedTags } from "./sharedTags.ts";
import { sharedTemplate } from "./visibleTemplates.ts";

/**
 * Ends a request whose record names users, roles, tags or templates of another company. Ids that the stored record has
 * already stay, and so do those of what has been deleted.
 */
export function mustKnowIds(store: Store, caller: Caller, sent: Item, stored: Item = {}): void {
  const isForeign = (item?: { tenantId: string }) => item !== undefined && item.tenantId !== caller.tenantId;
  const isForeignUser = (id: string) => {
    const user = store.users.get(id);
    return user !== undefined && id !== caller.userId && !employersOf(user).includes(caller.tenantId);
  };
  const isForeignTemplate = (id: string) =>
    isForeign(store.templates.get(id)) && !sharedTemplate(store, caller, id);
  const isForeignTag = (id: string) =>
    isForeign(store.tags.get(id)) && !sharedTags(store, caller.tenant).some(({ tagId }) => tagId === id);
  const tests: Record<string, (id: string) => boolean> = {
    userIds: isForeignUser,
    authorizations: isForeignUser,
    memberIds: isForeignUser,
    assigneeUserId: isForeignUser,
    userRoleIds: (id) => isForeign(store.roles.get(id)),
    tagIds: isForeignTag,
    templateId: isForeignTemplate,
    defaultTemplateId: isForeignTemplate,
    templateIds: isForeignTemplate,
    childTemplateIds: isForeignTemplate,
    inputTemplateIds: isForeignTemplate,
    outputTemplateIds: isForeignTemplate,
    targetId: (id) => isForeignTemplate(id) || isForeignTag(id),
    taskEventTypeId: (id) => isForeign(store.taskEventTypes.get(id)),
    taskEventStatusId: (id) => isForeign(store.taskStatuses.get(id)),
    businessCategoryId: (id) => isForeign(store.businessCategories.get(id)),
    resourceId: (id) => isForeign(store.reports.get(id)),
    exportMappingId: (id) => isForeign(store.exportMappings.get(id)),
  };
  for (const [member, test] of Object.entries(tests)) {
    const before = [stored[member]].flat();
    // Both can be long: few ids are foreign, so only those are looked for among the stored ones.
    const ids = [...new Set([sent[member]].flat())];
    if (ids.some((id) => typeof id === "string" && test(id) && !before.includes(id)))
      throw new Refusal(403, `"${member}" names something of another company.`);
  }
}
