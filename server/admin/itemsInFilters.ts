import { idsIn } from "../../src/base/templates/movedKeys.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { List, ListChange, ListItem } from "../lists/List.ts";
import type { Store } from "../store/openStore.ts";
import { changeFilters } from "./changeFilters.ts";

/**
 * Filters call the items of a list as documents do. Where an item gets another value, documents of before keep the former one:
 * from then on, the filters of roles and workflows that name it mean both.
 */
export function renameItemsInFilters(store: Store, list: List, changes: ListChange["items"]): void {
  const storedFor = (item?: ListItem) => (list.valueField ? item?.v : item?.t);
  const renamed = changes
    .map(({ oldItem, newItem }) => ({ from: storedFor(oldItem), to: storedFor(newItem) }))
    .filter(({ from, to }) => !isBlank(from) && !isBlank(to) && from !== to);
  if (!renamed.length) return;
  const byFormer = groupBy(renamed, ({ from }) => String(from));
  const keys = keysOfFields(store, list);
  changeFilters(store, ({ k, v }, { tenantId }) => {
    const others = tenantId === list.tenantId && keys.has(k) ? (byFormer.get(String(v)) ?? []) : [];
    return others.length ? [String(v), ...others.map(({ to }) => String(to))] : [];
  });
}

/** The data keys of the fields that offer a list, also where they take several choices. */
function keysOfFields({ templates }: Store, { listId, tenantId }: List): ReadonlySet<string> {
  const own = templates.where((template) => template.tenantId === tenantId);
  const keys = own.flatMap(({ pages, lists = [] }) => {
    const itemIds = new Set(lists.flatMap((each) => (each.listId === listId ? each.key : [])));
    return itemIds.size ? idsIn(pages).flatMap(({ itemId, id }) => (itemIds.has(itemId) ? id : [])) : [];
  });
  return new Set(keys.flatMap((key) => [key, `${key}._`]));
}
