import { idsIn } from "../../src/base/templates/movedKeys.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { List, ListItem } from "../lists/List.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { changeFilters } from "./changeFilters.ts";

/**
 * Filters call the items of a list as documents do. Where an item is called otherwise, documents of before keep what they have:
 * from then on, the filters of roles and workflows that name it mean both, those of partners too.
 */
export function renameItemsInFilters(store: Store, before: List, list: List): void {
  const keys = keysOfFields(store, list);
  if (!keys.length) return;
  const values = renamed(before, list, ({ t, v }, { valueField }) => (valueField && !isBlank(v) ? v : t));
  const texts = renamed(before, list, ({ t }) => t);
  const othersByKey = new Map(
    keys.flatMap((key) => [[key, values] as const, [`${key}-display`, texts] as const]),
  );
  const partnerships = partnershipsOf(store, list.tenantId);
  changeFilters(store, ({ k, v }, { tenantId }) => {
    const others = othersByKey.get(k)?.get(String(v));
    const isMeant = tenantId === list.tenantId || partnerships.has(tenantId);
    return others && isMeant ? [String(v), ...others] : [];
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

/** The data keys of the fields that offer a list, also where they take several choices. */
function keysOfFields({ templates }: Store, { listId, tenantId }: List): string[] {
  const own = templates.where((template) => template.tenantId === tenantId);
  return own.flatMap(({ pages, lists = [] }) => {
    const itemIds = new Set(lists.flatMap((each) => (each.listId === listId ? each.key : [])));
    const known = itemIds.size ? idsIn(pages).filter(({ itemId }) => itemIds.has(itemId)) : [];
    return known.flatMap(({ id }) => [id, `${id}._`]);
  });
}
