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
  const condition = tagCondition(restriction);
  const dependsOnTags = condition.wanted.length > 0 || condition.unwanted.length > 0;
  if (!dependsOnTags) return restriction;
  return tags && applies(condition, tags) ? restriction : null;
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

/** The tags of which a restricted document has one, and those of which it has none. */
export function tagCondition({ tagIds, notTagIds }: AccessRestriction): IdCondition {
  return conditionOf(tagIds, notTagIds);
}

/** The tags that restrict a template's documents for somebody, in its own company or at a partner. */
export function restrictingTags({ accessRestriction, syncSettings }: Template): string[] {
  const restrictions = [accessRestriction, ...syncSettings.map((setting) => setting.accessRestriction)];
  return restrictions.flatMap((restriction) => (restriction ? tagCondition(restriction).wanted : []));
}

interface IdCondition {
  wanted: string[];
  unwanted: string[];
}

function concerns({ userRoleIds, notUserRoleIds }: AccessRestriction, { user }: Caller): boolean {
  return applies(conditionOf(userRoleIds, notUserRoleIds), user.userRoleIds);
}

function conditionOf(ids: string[] = [], not: string[] | boolean = false): IdCondition {
  return not === true ? { wanted: [], unwanted: ids } : { wanted: ids, unwanted: not || [] };
}

function applies({ wanted, unwanted }: IdCondition, held: string[]): boolean {
  if (wanted.length && !wanted.some((id) => held.includes(id))) return false;
  return !unwanted.some((id) => held.includes(id));
}
