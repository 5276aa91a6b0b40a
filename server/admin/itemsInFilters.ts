import { idsIn } from "../../src/base/templates/movedKeys.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { itemsOf, type List, type ListItem } from "../lists/List.ts";
import { populate } from "../lists/populate.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { isOnly } from "../templates/movedConditions.ts";
import type { MergeTemplate, Template } from "../templates/Template.ts";
import { timeOfChange } from "../templates/timeOfChange.ts";
import { changeFilters } from "./changeFilters.ts";

/**
 * Filters call the items of a list as documents do. Where an item is called otherwise from now on, a filter that leaves out its
 * documents leaves out those with the new name, too, also at partners. One that lets documents in stays: whoever edits a list
 * gives nobody rights. A watchlist rule does neither, and finds both.
 */
export function renameItemsInFilters(store: Store, before: List, list: List): void {
  const fields = fieldsOffering(store, list);
  if (!fields.length) return;
  const values = renamed(before, list, ({ t, v }, { valueField }) => (valueField && !isBlank(v) ? v : t));
  const texts = renamed(before, list, ({ t }) => t);
  const partnerships = partnershipsOf(store, list.tenantId);
  const othersFor = (k: string, v: string) => [...((k.endsWith("-display") ? texts : values).get(v) ?? [])];
  changeFilters(store, ({ k, v, negate }, { tenantId, templateIds = [] }, isWish) => {
    const field = k.replace(/-display$/, "");
    const others = othersFor(k, String(v));
    if (!(negate || isWish) || !others.length || (tenantId !== list.tenantId && !partnerships.has(tenantId)))
      return [];
    const isMeant = fields.some(
      ({ templateId, key }) => key === field && (!templateIds.length || templateIds.includes(templateId)),
    );
    return isMeant ? [String(v), ...others] : [];
  });
  for (const [templateId, offering] of groupBy(fields, (field) => field.templateId)) {
    const keys = new Set(offering.flatMap(({ key }) => [key, `${key}-display`]));
    const othersAt: OthersAt = (key, value) => (keys.has(key) ? othersFor(key, value) : []);
    addToSavedFilters(store, templateId, othersAt);
    followInRelations(store, templateId, othersAt);
  }
}

/** What an item is called besides, by the key of a template's field and what it is called there. */
type OthersAt = (key: string, value: string) => string[];

/** A renamed item goes on to choose the relation that documents are made by, and the default data that they begin with. */
function followInRelations({ templates }: Store, templateId: string, othersAt: OthersAt): void {
  const template = templates.get(templateId);
  if (!template) return;
  const mergeTemplates = template.mergeTemplates.map((relation) => ({
    ...relation,
    ...renamedFilter(relation, othersAt),
    ...renamedSets(relation, templates.get(relation.templateId), othersAt),
  }));
  if (!isSameData(mergeTemplates, template.mergeTemplates))
    templates.change(template, { mergeTemplates, ...timeOfChange(template) });
}

/** Its window shows what the item is called now. */
function renamedFilter(relation: MergeTemplate, othersAt: OthersAt): Partial<MergeTemplate> {
  const { filterKey = "", filterValue = "", formerValues = [] } = relation;
  const [next, ...others] = othersAt(filterKey, filterValue);
  if (next === undefined) return {};
  return { filterValue: next, formerValues: [...new Set([...formerValues, filterValue, ...others])] };
}

function renamedSets(
  { defaultDataSetKey, setsOfRenamed = {} }: MergeTemplate,
  target: Template | undefined,
  othersAt: OthersAt,
): Partial<MergeTemplate> {
  if (!defaultDataSetKey || !target) return {};
  const chosenBy = [...target.defaultData.map(({ name }) => [name, name]), ...Object.entries(setsOfRenamed)];
  const added = chosenBy.flatMap(([item, set]) =>
    othersAt(defaultDataSetKey, item).map((other) => [other, set]),
  );
  return added.length ? { setsOfRenamed: { ...setsOfRenamed, ...Object.fromEntries(added) } } : {};
}

/** Changes one of a company's users: what their name or address was in lists that hold the users, filters call them, too. */
export function changeUser<T>(store: Store, tenantId: string, change: () => T): T {
  const lists = store.lists.where((list) => list.tenantId === tenantId && Boolean(list.autoPopulate));
  const before = lists.map((list) => populate(store, list));
  const changed = change();
  for (const [place, list] of lists.entries())
    renameItemsInFilters(store, before[place], populate(store, list));
  return changed;
}

/** Several conditions on one field are alternatives there. */
function addToSavedFilters({ savedFilters }: Store, templateId: string, othersAt: OthersAt): void {
  for (const filter of savedFilters.by("template", templateId)) {
    const known = filter.fieldValues ?? [];
    const others = known.flatMap((condition) => {
      const [, key = "", value = ""] = /^([^:]+):(.*)$/s.exec(condition) ?? [];
      return othersAt(key, value).map((other) => `${key}:${other}`);
    });
    const fieldValues = [...new Set([...known, ...others])];
    if (fieldValues.length > known.length && isOnly(filter.template, templateId))
      savedFilters.change(filter, { fieldValues });
  }
}

/** What items are called now, by what they were called before. */
function renamed(
  before: List,
  list: List,
  nameOf: (item: ListItem, list: List) => string | undefined,
): ReadonlyMap<string, Set<string>> {
  const former = new Map(Array.from(itemsOf(before.items), (item) => [item.id, nameOf(item, before)]));
  const names = new Map<string, Set<string>>();
  for (const item of itemsOf(list.items)) {
    const [from, to] = [former.get(item.id), nameOf(item, list)];
    if (from && to && from !== to) names.set(from, (names.get(from) ?? new Set()).add(to));
  }
  return names;
}

/** The fields that offer a list, also those that take several choices. */
function fieldsOffering({ templates }: Store, { listId, tenantId }: List) {
  const own = templates.where((template) => template.tenantId === tenantId);
  return own.flatMap(({ templateId, pages, lists = [] }) => {
    const itemIds = new Set(lists.flatMap((each) => (each.listId === listId ? each.key : [])));
    const known = itemIds.size ? idsIn(pages).filter(({ itemId }) => itemIds.has(itemId)) : [];
    return known.flatMap(({ id }) => [id, `${id}._`].map((key) => ({ templateId, key })));
  });
}
