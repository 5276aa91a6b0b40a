/*
 * Serves a company's business categories in their order, and the navigation filters that can point
 * to one of them. The order is kept in each category's `index`, which clients never see: they get
 * a sorted list from `categoriesOf` and send back ids. Writes to categories ask `mustHave` first,
 * and existing records are looked up through `find`, which ties them to the caller. Filters are
 * left to `serveCollection`, with a check of their category before they are stored.
 */
import { Type } from "typebox";
import { object, some, takes, text, texts, withOthers } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { idForNew, ownItem, withoutTenant } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import type { BusinessCategory } from "../records/Task.ts";
import type { Caller } from "../session/Caller.ts";
import { serveCollection } from "./serveCollection.ts";

/**
 * Asks for at least one character that isn't white space: " a" passes, " " doesn't.
 */
const name = Type.String({ pattern: "\\S" });

/** A company's ordered categories, and the navigation filters that belong to them. Only administrators change either. */
export function categoryRoutes(app: Api, { store }: Server): void {
  const { businessCategories: categories, navigationFilters: filters } = store;
  const find = (caller: Caller, id: string) => ownItem(categories, caller, id, "category");

  app.get("/businessCategories", async ({ caller }) => categoriesOf(caller).map(shown));

  app.get("/businessCategories/:id", async ({ caller, params }) => shown(find(caller, params.id)));

  app.post("/businessCategories", takes(object({ name })), async (request) => {
    const { caller, body } = request;
    caller.mustHave();
    const id = idForNew(request);
    // A repeated request gets the same id again, so this is the category that its first attempt
    // made. It then keeps its place instead of moving to the end.
    const earlier = categories.get(id);
    const { name } = onTopOf(earlier, body);
    // One behind the last: after the indices 0, 1 and 4 comes 5, and the first category of all
    // gets -1 + 1 = 0.
    const index = earlier?.index ?? (categoriesOf(caller).at(-1)?.index ?? -1) + 1;
    return shown(categories.put({ id, tenantId: caller.tenantId, name, index }));
  });

  app.put("/businessCategories", takes(object({ id: text, name })), async ({ caller, body }) => {
    caller.mustHave();
    return shown(categories.change(find(caller, body.id), { name: body.name }));
  });

  /** Categories that the sender doesn't know yet stay behind the others; deleted ones are passed over. */
  app.put("/businessCategories/reorder", takes(object({ ids: texts })), async ({ caller, body }, reply) => {
    caller.mustHave();
    const present = categoriesOf(caller).map(({ id }) => id);
    const { ids } = onTopOf({ ids: present }, body);
    // Ids that are no longer stored are dropped first; `find` then checks that the rest are the
    // caller's.
    const named = ids.filter((id) => categories.get(id)).map((id) => find(caller, id));
    // The set keeps the first occurrence of each category. With A, B, C stored and C, A named, the
    // order becomes C, A, B. The list is complete before the loop starts changing indices.
    for (const [index, category] of [...new Set([...named, ...categoriesOf(caller)])].entries())
      categories.change(category, { index });
    return reply.code(204).send();
  });

  app.delete("/businessCategories/:id", async ({ caller, params }, reply) => {
    caller.mustHave();
    const { id } = find(caller, params.id);
    categories.remove(id);
    // The filters outlive their category and merely lose the link to it.
    for (const filter of filters.where((each) => each.businessCategoryId === id))
      filters.change(filter, { businessCategoryId: undefined });
    return reply.code(204).send();
  });

  serveCollection(app, filters, {
    path: "/navigation/filter",
    body: withOthers(some({ businessCategoryId: text })),
    writers: [],
    beforeStoring: (filter, caller, stored) => {
      const { businessCategoryId: categoryId } = filter;
      // Only a newly chosen category is looked up, so saving a filter with its category unchanged
      // needs no check.
      if (categoryId && categoryId !== stored?.businessCategoryId) find(caller, String(categoryId));
      return { ...filter, id: filter.filterId, createdAt: stored?.createdAt ?? filter.lastChange };
    },
  });

  app.get("/navigation/filter/:id", async ({ caller, params }) =>
    withoutTenant(ownItem(filters, caller, params.id, "filter")),
  );

  // Callers rely on the sorting: `at(-1)` has to be the category with the highest index.
  function categoriesOf({ tenantId }: Caller): BusinessCategory[] {
    return categories.where((category) => category.tenantId === tenantId).sort((a, b) => a.index - b.index);
  }
}

function shown({ id, name }: BusinessCategory) {
  return { id, name };
}
