import type { Tag, Tenant } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { receives } from "./syncTargets.ts";

/**
 * The tags that come with partners' templates, as a company sees them: for these templates only, and with its
 * copies of the allowed roles. They keep their ids, so that each side finds the documents that the other one has tagged.
 */
export function sharedTags(store: Store, tenant: Tenant): Tag[] {
  const { tenantId } = tenant;
  const partnerships = partnershipsOf(store, tenantId);
  const offered = store.tags.where((tag) => tag.syncInject === true && partnerships.has(tag.tenantId));
  if (!offered.length) return [];
  const templates = store.templates.where((each) => receives(tenant, each, partnerships.get(each.tenantId)));
  const handedOn = store.roles.where(
    (role) => role.tenantId === tenantId && Boolean(role.syncInjectOriginId),
  );
  return offered.flatMap(({ syncInject, ...tag }) => {
    const templateIds = templates
      .filter((template) => template.tenantId === tag.tenantId && appliesTo(tag, template.templateId))
      .map(({ templateId }) => templateId);
    if (!templateIds.length) return [];
    const userRoleIds = handedOn
      .filter(({ syncInjectOriginId = "" }) => tag.userRoleIds.includes(syncInjectOriginId))
      .map(({ roleId }) => roleId);
    return { ...tag, syncInjectOriginId: tag.tagId, templateIds, userRoleIds, authorizations: [], divs: [] };
  });
}

export function appliesTo({ templateIds }: Pick<Tag, "templateIds">, templateId: string): boolean {
  return templateIds.length === 0 || templateIds.includes(templateId);
}
