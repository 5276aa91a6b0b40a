import type { Caller } from "../session/Caller.ts";
import type { Tenant } from "../store/records.ts";
import type { AccessRestriction, SyncSetting, Template } from "./Template.ts";

/**
 * The access restriction that a template has for one caller. One that depends on tags counts for documents
 * only, and is asked for with theirs.
 */
export function restrictionFor(
  template: Template,
  caller: Caller,
  tags?: string[],
): AccessRestriction | null {
  const restriction = possibleRestriction(template, caller);
  if (!restriction) return null;
  const { tagIds = [], notTagIds = [] } = restriction;
  const dependsOnTags = tagIds.length > 0 || notTagIds.length > 0;
  if (!dependsOnTags) return restriction;
  return tags && applies(tagIds, notTagIds, tags) ? restriction : null;
}

/** The restriction that concerns a caller, whatever tags it asks for. */
export function possibleRestriction(template: Template, caller: Caller): AccessRestriction | null {
  const restriction =
    template.tenantId === caller.tenantId
      ? template.accessRestriction
      : settingFor(template, caller.tenant)?.accessRestriction;
  return restriction && concerns(restriction, caller) ? restriction : null;
}

/** How a template is shared with a partner; nothing when it isn't. */
export function settingFor({ syncSettings }: Template, partner: Tenant): SyncSetting | undefined {
  return syncSettings.find(
    ({ shared, categories = [] }) =>
      shared && (categories.length === 0 || categories.includes(String(partner.category))),
  );
}

function concerns({ userRoleIds = [], notUserRoleIds = [] }: AccessRestriction, { user }: Caller): boolean {
  return applies(userRoleIds, notUserRoleIds, user.userRoleIds);
}

function applies(wanted: string[], unwanted: string[], held: string[]): boolean {
  if (wanted.length && !wanted.some((id) => held.includes(id))) return false;
  return !unwanted.some((id) => held.includes(id));
}
