import { isSame } from "../forms/meetsConditions.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Caller } from "../session/Caller.ts";
import { Collection } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import type { Owned, Restrictor } from "../store/records.ts";
import type { AccessRestriction, SyncSetting, Template } from "../templates/Template.ts";
import { isVisibleTo } from "../templates/visibleTemplates.ts";

/**
 * Lists of people, in whatever records: an empty one means nobody. Those of templates mean all when they are empty, and
 * so they keep the ids of deleted ones.
 */
const peopleIn = ["userIds", "authorizations", "userRoleIds"];

const LONGEST_NAME = 50;

/** Takes a deleted user or role out of everything that was meant for them. */
export function forgetPeople(store: Store, id: string): void {
  for (const items of Object.values(store))
    if (items instanceof Collection) for (const member of peopleIn) items.dropFrom(member, id);
}

/**
 * Ends the deletion of what documents need: a list that their fields offer, or a role or tag that keeps something of them
 * from somebody. Filters call a tag by its name, too.
 */
export function mustBeDispensable(store: Store, caller: Caller, id: string, tagName = id): void {
  const isVisible = isVisibleTo(store, caller);
  const isOwn = ({ tenantId, syncInjectOriginId }: Owned) =>
    tenantId === caller.tenantId && !syncInjectOriginId;
  const isFilteredBy = ({ restrictor }: { restrictor?: Restrictor }) =>
    tagsIn(restrictor).some((tag) => tag === id || isSame(tagName, tag));
  const [first, ...others] = [
    ...store.templates
      .where((template) => isOwn(template) && needsOf(template).includes(id))
      .map((template) => `the template${isVisible(template) ? ` "${shortened(template.name)}"` : ""}`),
    ...store.roles
      .where((role) => isOwn(role) && isFilteredBy(role))
      .map(({ name }) => `the role "${shortened(name)}"`),
    ...store.workflows.where((workflow) => isOwn(workflow) && isFilteredBy(workflow)).map(() => "a workflow"),
  ];
  if (!first) return;
  const more = others.length ? ` and ${others.length} more` : "";
  throw new Refusal(409, `This is still needed by ${first}${more}. Take it out there first.`);
}

/**
 * What a withdrawn template hid from a deleted role, or in documents with a deleted tag, it hides from everybody at the
 * partner and in all documents: nobody can change its former settings any more.
 */
export function closeFormerSettings({ templates }: Store, id: string): void {
  for (const template of templates.all()) {
    const { formerSyncSettings = [] } = template;
    const changed = formerSyncSettings.map((setting) => closedIf(setting, (name) => name === id));
    if (changed.some((setting, place) => setting !== formerSyncSettings[place]))
      templates.change(template, { formerSyncSettings: changed });
  }
}

/** A deleted template as it comes back. The roles and tags by which it hid something can be gone by now, too. */
export function withoutLostNames({ tags, roles }: Store, template: Template): Template {
  const isLost = (name: string) => !tags.get(name) && !roles.get(name);
  const formerSyncSettings = template.formerSyncSettings?.map((setting) => closedIf(setting, isLost));
  return { ...closedIf(template, isLost), formerSyncSettings };
}

/** What was hidden by a role or tag that fits is hidden from everybody and in all documents. */
function closedIf<T extends Pick<SyncSetting, "accessRestriction">>(
  setting: T,
  fits: (name: string) => boolean,
): T {
  const { accessRestriction } = setting;
  if (!accessRestriction || !namesIn(accessRestriction).some(fits)) return setting;
  const forAll = { tagIds: [], notTagIds: [], userRoleIds: [], notUserRoleIds: [] };
  return { ...setting, accessRestriction: { ...accessRestriction, ...forAll } };
}

function needsOf({ lists, accessRestriction, syncSettings }: Template): unknown[] {
  const restrictions = [accessRestriction, ...syncSettings.map((setting) => setting.accessRestriction)];
  return [
    ...lists.map(({ listId }) => listId),
    ...restrictions.flatMap((each) => (each ? namesIn(each) : [])),
  ];
}

function namesIn({ tagIds, notTagIds, userRoleIds, notUserRoleIds }: AccessRestriction): string[] {
  return [tagIds, notTagIds, userRoleIds, notUserRoleIds].flat().filter((name) => typeof name === "string");
}

function tagsIn(restrictor?: Restrictor): unknown[] {
  return (
    restrictor?.segments?.flatMap(({ data }) => data.flatMap(({ k, v }) => (k === "$tag" ? [v] : []))) ?? []
  );
}

function shortened(name: string): string {
  return name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}…` : name;
}
