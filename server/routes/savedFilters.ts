/*
 * Lets users list, count, add, change, delete and reorder their saved selections of documents,
 * each within the caller's tenant. Changing, deleting and moving begin with one lookup that
 * refuses a filter of another user or tenant. The `index` of a filter is its place in the user's
 * list: a new one goes to the end, while a deletion or a move numbers the list from 0 again.
 */
import { Refusal } from "../base/Refusal.ts";
import { asks, count, smallBody, some, takes, text, withOthers } from "../base/schemas.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { selectForms } from "../forms/selectForms.ts";
import type { Api } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { idForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendLong } from "../http/sendLong.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { formQuery } from "../records/FormQuery.ts";
import type { Item } from "../records/Item.ts";
import type { SavedFilter } from "../records/records.ts";
import type { Caller } from "../session/Caller.ts";
import { mustHaveToken } from "../session/requireSession.ts";
import { inPortions } from "../store/inPortions.ts";

const sentFilter = withOthers(some({ ...formQuery.properties, name: text, icon: text }));

/** The counts of all of them are worked out together. */
const MOST_KEPT = 200;

/** Selections of documents that each user keeps. */
export function savedFilterRoutes(app: Api, { store }: Server): void {
  app.get("/userfilter", { config: { slow: true } }, async ({ caller }, reply) => {
    const filters = inPortions(store, filtersOf(caller), (filter) => [JSON.stringify(shown(filter))]);
    return sendLong(reply, '{"children":[', filters, "]}");
  });

  app.get("/userfilter/count", { config: { slow: true } }, async ({ caller }) => {
    const access = new FormAccess(store, caller);
    // The filters are counted one after the other, and the answer maps each `queryId` to its
    // number.
    const counts: Record<string, number> = {};
    for (const filter of filtersOf(caller))
      counts[filter.queryId] = await selectForms(access, filter).count();
    return counts;
  });

  app.post("/userfilter", takes(sentFilter, smallBody), async (request) => {
    const { tenantId, userId } = request.caller;
    const queryId = idForNew(request);
    const earlier = store.savedFilters.get(queryId);
    // An id that is already stored keeps its place. With filters at 0, 1 and 2, a new one gets 3.
    const index = earlier?.index ?? filtersOf(request.caller).length;
    // Places begin at 0, so the 200th filter gets 199 and still fits; 200 is refused.
    if (index >= MOST_KEPT) throw new Refusal(400, `You can keep ${MOST_KEPT} filters. Delete one first.`);
    const sent = withoutLocalFlags(onTopOf(earlier, request.body));
    const filter = { ...sent, queryId, tenantId, userId, index };
    return shown(store.savedFilters.put(filter));
  });

  app.put("/userfilter/:queryId", takes(sentFilter, smallBody), async ({ caller, body, params }) => {
    const stored = find(caller, params.queryId);
    const { queryId, tenantId, userId, index } = stored;
    // The id, the owner and the place come last in the spread, so that whatever the body says
    // about them is overwritten by what is stored.
    const changed = { ...withoutLocalFlags(onTopOf(stored, body)), queryId, tenantId, userId, index };
    return shown(store.savedFilters.change(stored, changed));
  });

  app.delete("/userfilter/:queryId", async ({ caller, params }) => {
    store.savedFilters.remove(find(caller, params.queryId).queryId);
    // The list is read again after the removal: of 0, 1 and 2 without 1, the last becomes 1.
    renumber(filtersOf(caller));
    return {};
  });

  app.get("/userfilter/:queryId/move", asks({ newIndex: count }), async (request) => {
    mustHaveToken(request);
    const { caller, params, query } = request;
    const moved = find(caller, params.queryId);
    const others = filtersOf(caller).filter(({ queryId }) => queryId !== moved.queryId);
    // The place counts among the others: moving A of A, B, C to 2 gives B, C, A. Without
    // `newIndex` the filter goes to the front, and a number past the end puts it last.
    others.splice(query.newIndex ?? 0, 0, moved);
    renumber(others);
    return {};
  });

  function filtersOf({ userId, tenantId }: Caller): SavedFilter[] {
    return store.savedFilters
      .by("user", userId)
      .filter((filter) => filter.tenantId === tenantId)
      .sort((one, other) => one.index - other.index);
  }

  function find(caller: Caller, queryId: string): SavedFilter {
    const filter = store.savedFilters.get(queryId);
    // A missing filter has no `userId` and fails the first comparison. Somebody else's gets the
    // same 404, so the answer doesn't tell that it exists.
    if (filter?.userId !== caller.userId || filter.tenantId !== caller.tenantId)
      throw new Refusal(404, "This filter doesn't exist any more.");
    return filter;
  }

  function renumber(filters: SavedFilter[]): void {
    for (const [index, filter] of filters.entries()) store.savedFilters.change(filter, { index });
  }
}

/** Without the count that earlier clients have sent along. */
function shown({ tenantId, userId, count, ...filter }: SavedFilter): Item {
  return filter;
}
