import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { customFieldsIn } from "../../src/base/templates/rebuildDataSchema.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { Refusal } from "../base/Refusal.ts";
import { shortened } from "../base/shortened.ts";
import type { Owned, Restrictor } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { Collection } from "../store/Collection.ts";
import { isSame, tagsIn } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { restrictionsOf } from "../store/restrictionFor.ts";
import { namesIn } from "../templates/closeSettings.ts";
import { isVisibleTo } from "../templates/visibleTemplates.ts";

/**
 * Lists of people, in whatever records: an empty one means nobody. Those of templates mean all when they are empty, and
 * so they keep the ids of deleted ones.
 */
const peopleIn = ["userIds", "authorizations", "userRoleIds"];

const LISTED = ["dataListT", "dataListV", "dataListF"].flatMap((name) => [name, `editor_${name}`]);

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
  const isFilteredBy = ({ restrictor }: { restrictor?: Restrictor }) =>
    tagsIn(restrictor).some((tag) => tag === id || isSame(tagName, tag));
  mustBeUnneeded([
    ...templatesWhere(store, caller, (template) => needsOf(template).includes(id)),
    ...store.roles
      .where((role) => isOwn(role, caller) && isFilteredBy(role))
      .map(({ name }) => `the role "${shortened(name)}"`),
    ...store.workflows
      .where((workflow) => isOwn(workflow, caller) && isFilteredBy(workflow))
      .map(() => "a workflow"),
  ]);
}

/** Ends a change that takes names out of a data view by which fields look up or store what they offer. */
export function mustKeepNames(
  store: Store,
  caller: Caller,
  dataViewId: string,
  names: readonly string[],
): void {
  if (!names.length) return;
  const isLost = (name: unknown) => names.includes(String(name));
  const looksUp = (component: PageComponent) =>
    LISTED.some((setting) => isLost(component.editor?.[setting] ?? component[setting]));
  const needsThem = ({ lists, keyMap, pages = [] }: Template) => {
    const fields = lists.flatMap(({ key, listId }) => (listId === dataViewId ? key : []));
    if (!fields.length) return false;
    const stored = fields.flatMap((itemId) => customFieldsIn(keyMap, itemId));
    return (
      stored.some(({ name }) => isLost(name)) ||
      walkPages(pages, (each) => fields.includes(each.itemId ?? "") && looksUp(each)).some(Boolean)
    );
  };
  mustBeUnneeded(templatesWhere(store, caller, needsThem));
}

/** Ends the withdrawal from partners of a role or tag by which a template keeps something from their people. */
export function mustBeDispensableAtPartners(store: Store, caller: Caller, id: string): void {
  mustBeUnneeded(
    templatesWhere(store, caller, ({ syncSettings }) =>
      restrictionsOf({ syncSettings }).flatMap(namesIn).includes(id),
    ),
  );
}

function mustBeUnneeded([first, ...others]: string[]): void {
  if (!first) return;
  const more = others.length ? ` and ${others.length} more` : "";
  throw new Refusal(409, `This is still needed by ${first}${more}. Take it out there first.`);
}

function templatesWhere(store: Store, caller: Caller, isMeant: (template: Template) => boolean): string[] {
  const isVisible = isVisibleTo(store, caller);
  return store.templates
    .where((template) => isOwn(template, caller) && isMeant(template))
    .map((template) => `the template${isVisible(template) ? ` "${shortened(template.name)}"` : ""}`);
}

function isOwn({ tenantId, syncInjectOriginId }: Owned, caller: Caller): boolean {
  return tenantId === caller.tenantId && !syncInjectOriginId;
}

function needsOf({ lists, accessRestriction, syncSettings }: Template): string[] {
  const restrictions = restrictionsOf({ accessRestriction, syncSettings });
  return [...lists.map(({ listId }) => listId), ...restrictions.flatMap(namesIn)];
}
