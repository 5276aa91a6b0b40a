import type { List } from "../records/List.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

/** The lists of the caller's company, and those that partners' templates need of their own company's. */
export function visibleLists(store: Store, caller: Caller): List[] {
  const used = new Set(
    visibleTemplates(store, caller).flatMap(({ tenantId, lists }) =>
      lists.map(({ listId }) => store.lists.get(listId)).filter((list) => list?.tenantId === tenantId),
    ),
  );
  return store.lists.where((list) => list.tenantId === caller.tenantId || used.has(list));
}
