import { groupBy } from "../../src/base/values/groupBy.ts";
import type { Tenant } from "../records/records.ts";
import type { AccessRestriction, SyncSetting, Template } from "../records/Template.ts";
import { RestrictedValues } from "./RestrictedValues.ts";

/** Whose restrictions are asked for. */
interface Reader {
  tenant: Tenant;
  roleIds: string[];
}

/**
 * The access restriction that a template has for one reader. One that depends on tags counts for documents
 * only, and is asked for with theirs.
 */
export function restrictionFor(
  template: Template,
  reader: Reader,
  tags?: string[],
): AccessRestriction | null {
  return withTags(possibleRestriction(template, reader), tags);
}

/** The access restriction that a document of a template has for everybody in a company, whatever their roles. */
export function restrictionForAll(
  template: Template,
  tenant: Tenant,
  tags: string[],
): AccessRestriction | null {
  const restriction = restrictionAt(template, tenant);
  return restriction && isFree(roleCondition(restriction)) ? withTags(restriction, tags) : null;
}

/** The restriction that concerns a reader, whatever tags it asks for. */
export function possibleRestriction(template: Template, reader: Reader): AccessRestriction | null {
  const restriction = restrictionAt(template, reader.tenant);
  return restriction && applies(roleCondition(restriction), reader.roleIds) ? restriction : null;
}

/** How a template is shared with a partner; nothing when it isn't. */
export function settingFor(
  { syncSettings }: Pick<Template, "syncSettings">,
  partner: Tenant,
): SyncSetting | undefined {
  return syncSettings.find(
    ({ shared, categories = [] }) =>
      shared && (categories.length === 0 || categories.includes(String(partner.category))),
  );
}

/**
 * How a template is shared with a partner, and how it was before. A partner that no longer gets it still has documents of
 * it: what was hidden there stays hidden.
 */
export function settingsAt(template: Template, partner: Tenant): SyncSetting[] {
  const { syncSettings, formerSyncSettings = [] } = template;
  const { category, formerCategories = [] } = partner;
  const settings = [syncSettings, formerSyncSettings].flatMap((known) =>
    [category, ...formerCategories].map((each) =>
      settingFor({ syncSettings: known }, { ...partner, category: each }),
    ),
  );
  return settings.filter((setting) => setting !== undefined);
}

/** What a template remembers of its sharing when its settings change: whoever could ever create documents still can send them. */
export function formerSettings({ syncSettings, formerSyncSettings = [] }: Template): SyncSetting[] {
  const all = [...syncSettings.filter(({ shared }) => shared), ...formerSyncSettings];
  const alike = groupBy(all, ({ categories }) => JSON.stringify(categories));
  return Array.from(alike.values(), (settings) => ({
    ...settings[0],
    published: settings.some(({ published }) => published),
  }));
}

/** The tags of which a restricted document has one, and those of which it has none. */
export function tagCondition({ tagIds, notTagIds }: AccessRestriction): IdCondition {
  return conditionOf(tagIds, notTagIds);
}

/** The tags that restrict a template's documents for somebody, in its own company or at a partner. */
export function restrictingTags(template: Template): string[] {
  return restrictionsOf(template).flatMap((restriction) => tagCondition(restriction).wanted);
}

/** Those of them that hide anything; others only lock it. */
export function hidingTags(template: Template): string[] {
  const hiding = restrictionsOf(template).filter((each) => RestrictedValues.of(template, each).hidesAny);
  return hiding.flatMap((restriction) => tagCondition(restriction).wanted);
}

type Restricted = Pick<SyncSetting, "accessRestriction">;
type Restricting = Restricted & Partial<Pick<Template, "syncSettings" | "formerSyncSettings">>;

/** All that a template has, for somebody in its own company or at a partner, now or before. */
export function restrictionsOf({
  accessRestriction,
  syncSettings = [],
  formerSyncSettings = [],
}: Restricting): AccessRestriction[] {
  const settings = [{ accessRestriction }, ...syncSettings, ...formerSyncSettings];
  return settings.map((setting) => setting.accessRestriction).filter((each) => each != null);
}

/** The template with another one in the place of each of them. */
export function withRestrictions(
  template: Template,
  change: (restriction: AccessRestriction) => AccessRestriction,
): Template {
  const changed = <T extends Restricted>(setting: T): T =>
    setting.accessRestriction
      ? { ...setting, accessRestriction: change(setting.accessRestriction) }
      : setting;
  return {
    ...changed(template),
    syncSettings: template.syncSettings.map(changed),
    formerSyncSettings: template.formerSyncSettings?.map(changed),
  };
}

/** Whether a restriction that counts for a document ends when somebody changes the tags that they may. */
export function canBeLifted(
  restriction: AccessRestriction,
  tags: string[],
  mayTag: (tagId: string) => boolean,
): boolean {
  const { wanted, unwanted } = tagCondition(restriction);
  const held = wanted.filter((tagId) => tags.includes(tagId));
  return unwanted.some(mayTag) || (held.length > 0 && held.every(mayTag));
}

interface IdCondition {
  wanted: string[];
  unwanted: string[];
}

function restrictionAt(template: Template, tenant: Tenant): AccessRestriction | null | undefined {
  if (template.tenantId === tenant.tenantId) return template.accessRestriction;
  const present = settingFor(template, tenant);
  if (present) return present.accessRestriction;
  // What was ever hidden from a partner that no longer gets the template stays hidden.
  const former = settingsAt(template, tenant).map(({ accessRestriction }) => accessRestriction);
  return former.find(Boolean);
}

function withTags(
  restriction: AccessRestriction | null,
  tags: string[] | undefined,
): AccessRestriction | null {
  if (!restriction) return null;
  const condition = tagCondition(restriction);
  return isFree(condition) || (tags && applies(condition, tags)) ? restriction : null;
}

function roleCondition({ userRoleIds, notUserRoleIds }: AccessRestriction): IdCondition {
  return conditionOf(userRoleIds, notUserRoleIds);
}

function conditionOf(ids: string[] = [], not: string[] | boolean = false): IdCondition {
  return not === true ? { wanted: [], unwanted: ids } : { wanted: ids, unwanted: not || [] };
}

function isFree({ wanted, unwanted }: IdCondition): boolean {
  return wanted.length === 0 && unwanted.length === 0;
}

export function applies({ wanted, unwanted }: IdCondition, held: string[]): boolean {
  if (wanted.length && !wanted.some((id) => held.includes(id))) return false;
  return !unwanted.some((id) => held.includes(id));
}
