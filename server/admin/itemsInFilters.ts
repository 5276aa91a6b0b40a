import { idsIn } from "../../src/base/templates/movedKeys.ts";
import { NAME } from "../../src/base/templates/namesOrValues.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { populate } from "../lists/populate.ts";
import { itemsOf, type List, type ListItem } from "../records/List.ts";
import type { Store } from "../store/openStore.ts";
import { changeRelations } from "../templates/changeRelations.ts";
import { type OthersAt, renameChoicesInFilters, renameInRelation } from "../templates/choicesInFilters.ts";

/** Whatever goes by an item of a list goes on to do so where the item is called otherwise from now on. */
export function renameItemsInFilters(store: Store, before: List, list: List): void {
  const values = renamed(before, list, storedAs);
  const texts = renamed(before, list, ({ t }) => t);
  const renamedIn = new Map<string, OthersAt>();
  for (const [templateId, fields] of groupBy(fieldsOffering(store, list), (field) => field.templateId)) {
    const keys = new Set(fields.map(({ key }) => key));
    renamedIn.set(templateId, (key, value) => {
      const ofTexts = texts.get(value) ?? [];
      if (key.endsWith(NAME)) return keys.has(key.slice(0, -NAME.length)) ? [...ofTexts] : [];
      return keys.has(key) ? [...new Set([...(values.get(value) ?? []), ...ofTexts])] : [];
    });
  }
  if (!renamedIn.size) return;
  renameChoicesInFilters(store, list.tenantId, renamedIn);
  changeRelations(store, (relation, { templateId }) => {
    const othersAt = renamedIn.get(templateId);
    return othersAt ? renameInRelation(store, relation, othersAt) : relation;
  });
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

type NameOf = (item: ListItem, list: List) => string | undefined;

/** What documents store of an item. */
const storedAs: NameOf = ({ t, v }, { valueField }) => (valueField && !isBlank(v) ? v : t);

/** What items are called now, by what they were called before. */
function renamed(before: List, list: List, nameOf: NameOf): ReadonlyMap<string, Set<string>> {
  const formerOf = formerItems(before, list);
  const names = new Map<string, Set<string>>();
  for (const item of itemsOf(list.items)) {
    const former = formerOf(item);
    const [from, to] = [former && nameOf(former, before), nameOf(item, list)];
    if (from && to && from !== to) names.set(from, (names.get(from) ?? new Set()).add(to));
  }
  return names;
}

/** Items that went through a spreadsheet have new ids. Then one of the same value, or else text, that is gone is meant. */
function formerItems(before: List, list: List): (item: ListItem) => ListItem | undefined {
  const present = new Set(Array.from(itemsOf(list.items), ({ id }) => id));
  const byId = new Map(Array.from(itemsOf(before.items), (item) => [item.id, item]));
  const gone = [...byId.values()].filter(({ id }) => !present.has(id));
  const byValue = new Map(gone.map((item) => [item.v || item.t, item]));
  const byText = new Map(gone.map((item) => [item.t, item]));
  return ({ id, v, t }) => byId.get(id) ?? byValue.get(v || t) ?? byText.get(t);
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
