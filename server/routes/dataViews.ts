/*
 * Serves a tenant's data views: their upkeep through the common collection routes, two listings of
 * views with their fields, and a query for the rows of one view. Both listings start from the
 * views of the caller's tenant, narrow them down and send each as `described` gives it. A query
 * first looks up the view for the caller, then turns view and request into an order for rows,
 * which a separate module works off and answers as finished JSON bytes.
 */
import { Type } from "typebox";
import { mustBeDispensable, mustKeepNames } from "../admin/references.ts";
import { count, list, manyIds, object, some, takes, text, texts } from "../base/schemas.ts";
import { fieldName, Projection } from "../dataViews/Projection.ts";
import { rowsOrder } from "../dataViews/rowsOrder.ts";
import type { Api } from "../http/Api.ts";
import { ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { dataViewDefinition, type StoredDataView } from "../records/DataView.ts";
import { rowFilter, rowOrder, rowsSource } from "../records/FormQuery.ts";
import type { Caller } from "../session/Caller.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import { serveCollection } from "./serveCollection.ts";

const dataViewQuery = object(
  { dataViewId: text },
  {
    ...rowsSource.properties,
    format: Type.Enum(["flat", "nested"]),
    page: Type.Integer({ minimum: 1, maximum: 1_000_000 }),
    /** All rows when not given. */
    pageSize: count,
    start: count,
    sorting: list(rowOrder, { maxItems: 20 }),
    filters: list(rowFilter, { maxItems: 100 }),
  },
);

const rowsQuery = { ...takes(dataViewQuery, manyIds), config: { slow: true } };
const makeRows = new URL("../dataViews/makeRows.ts", import.meta.url);

/** Values of many documents as one table, to look at or to choose from. Administrators define them. */
export function dataViewRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.dataViews, {
    path: "/dataviews",
    body: dataViewDefinition,
    readers: [],
    writers: [],
    beforeStoring(view, caller, stored) {
      const templatesOf = (each: StoredDataView) => ({
        templateIds: new Projection(store, each).templateIds,
      });
      mustKnowIds(store, caller, templatesOf(view), stored && templatesOf(stored));
      // A new view has no stored one, so `former` is empty and nothing counts as lost. If the
      // stored view had the fields day and kg and the new one has day alone, `lost` is kg, and the
      // check gets that name before the view is returned for storing.
      const [former = [], names] = [stored && namesIn(stored), namesIn(view)];
      const lost = former.filter((name) => !names.includes(name));
      mustKeepNames(store, caller, view.dataViewId, lost);
      return view;
    },
    afterRemoving: ({ dataViewId }, caller) => mustBeDispensable(store, caller, dataViewId),
  });

  app.get("/dataviews/lists", async ({ caller }, reply) => {
    const views = viewsOf(caller).filter((view) => !view.customViewBaseUrl);
    return sendEach(reply, store, views, described);
  });

  /** Returns all that apply, whatever page is requested: a menu has no second one. */
  app.post(
    "/dataviews/info",
    takes(some({ templateIds: texts, dataViewIds: texts })),
    async ({ caller, body: { templateIds = [], dataViewIds = [] } }, reply) => {
      // Asking by id also finds views whose `isSelection` is false. Without ids those are left
      // out, while a view that doesn't say stays in. An empty list counts as none given, for ids
      // and templates alike.
      const views = viewsOf(caller)
        .filter((view) =>
          dataViewIds.length ? dataViewIds.includes(view.dataViewId) : view.isSelection !== false,
        )
        .filter((view) => templateIds.length === 0 || appliesTo(view, templateIds));
      return sendEach(reply, store, views, described);
    },
  );

  app.post("/dataviews/query", rowsQuery, async ({ caller, body }, reply) => {
    const view = ownItem(store.dataViews, caller, body.dataViewId, "data view");
    // `buffer` is the whole memory behind the array, so the bytes must fill it from start to end.
    const json = await store.runAside<Uint8Array>(makeRows, rowsOrder(store, caller, view, body));
    return reply.type("application/json; charset=utf-8").send(Buffer.from(json.buffer));
  });

  function viewsOf(caller: Caller): StoredDataView[] {
    return store.dataViews.where((view) => view.tenantId === caller.tenantId);
  }

  function appliesTo(view: StoredDataView, templateIds: readonly string[]): boolean {
    // An empty list is treated like a missing one: the templates then come from the projection.
    const own = view.templateIds?.length ? view.templateIds : new Projection(store, view).templateIds;
    return view.isGlobal || own.some((id) => templateIds.includes(id));
  }

  function described(view: StoredDataView) {
    const { dataViewId, name, isTql = false, gridView, customViewBaseUrl } = view;
    return {
      dataViewId,
      name,
      isTql,
      fields: new Projection(store, view).fields,
      gridView,
      customViewBaseUrl,
    };
  }
}

/** What its fields are called. */
function namesIn({ projection }: StoredDataView): string[] {
  // A view without a projection has no names, and a name used for several templates comes several
  // times.
  return (projection?.templateProjections ?? []).flatMap(({ keys }) => Object.keys(keys).map(fieldName));
}
