import { idsIn } from "../../src/base/templates/movedKeys.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { List, ListItem } from "../lists/List.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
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
  changeFilters(store, ({ k, v, negate }, { tenantId, templateIds = [] }, isWish) => {
    const field = k.replace(/-display$/, "");
    const others = (field === k ? values : texts).get(String(v));
    if (!(negate || isWish) || !others || (tenantId !== list.tenantId && !partnerships.has(tenantId)))
      return [];
    const isMeant = fields.some(
      ({ templateId, key }) => key === field && (!templateIds.length || templateIds.includes(templateId)),
    );
    return isMeant ? [String(v), ...others] : [];
  });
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

function* itemsOf(items: readonly ListItem[]): Generator<ListItem> {
  for (const item of items) {
    yield item;
    yield* itemsOf(item.items ?? []);
  }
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
