import type { FastifyInstance } from "fastify";
import { FormAccess } from "../forms/FormAccess.ts";
import { selectForms } from "../forms/selectForms.ts";
import { Refusal } from "../http/Refusal.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import type { SavedFilter } from "../store/records.ts";

interface OneFilter {
  Params: { queryId: string };
}

/** Selections of documents that each user keeps. */
export function savedFilterRoutes(app: FastifyInstance, { store }: Server): void {
  app.get("/userfilter", async ({ caller }) => ({ children: filtersOf(caller).map(shown) }));

  app.get("/userfilter/count", async ({ caller }) => {
    const forms = new FormAccess(store, caller).all();
    return Object.fromEntries(
      filtersOf(caller).map((filter) => [filter.queryId, selectForms(forms, filter).length]),
    );
  });

  app.post("/userfilter", async ({ caller, body }) => {
    const { tenantId, userId } = caller;
    const index = filtersOf(caller).length;
    const filter = { ...withoutLocalFlags(body), queryId: newId(), tenantId, userId, index };
    return shown(store.savedFilters.put(filter));
  });

  app.put<OneFilter>("/userfilter/:queryId", async ({ caller, body, params }) => {
    const { queryId, tenantId, userId, index } = find(caller, params.queryId);
    const changed = { ...withoutLocalFlags(body), queryId, tenantId, userId, index };
    return shown(store.savedFilters.change(find(caller, queryId), changed));
  });

  app.delete<OneFilter>("/userfilter/:queryId", async ({ caller, params }) => {
    store.savedFilters.remove(find(caller, params.queryId).queryId);
    renumber(filtersOf(caller));
    return {};
  });

  app.get<OneFilter & { Querystring: { newIndex?: string } }>(
    "/userfilter/:queryId/move",
    async ({ caller, params, query }) => {
      const moved = find(caller, params.queryId);
      const others = filtersOf(caller).filter((filter) => filter !== moved);
      others.splice(Number(query.newIndex), 0, moved);
      renumber(others);
      return {};
    },
  );

  function filtersOf({ userId, tenantId }: Caller): SavedFilter[] {
    return store.savedFilters
      .where((filter) => filter.userId === userId && filter.tenantId === tenantId)
      .sort((one, other) => one.index - other.index);
  }

  function find(caller: Caller, queryId: string): SavedFilter {
    const filter = filtersOf(caller).find((each) => each.queryId === queryId);
    if (!filter) throw new Refusal(404, "This filter doesn't exist any more.");
    return filter;
  }

  function renumber(filters: SavedFilter[]): void {
    for (const [index, filter] of filters.entries()) store.savedFilters.change(filter, { index });
  }
}

function shown({ tenantId, userId, ...filter }: SavedFilter): Item {
  return filter;
}
