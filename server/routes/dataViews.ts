import { FormAccess } from "../forms/FormAccess.ts";
import { projectForms } from "../forms/projectForms.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { object, some, takes, text, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { StoredDataView } from "../store/records.ts";

/** Without `formIds` it is about all documents of the view's templates. */
const dataViewQuery = object({ dataViewId: text }, { formIds: texts });

/** Values of many documents as one table, to look at or to choose from. */
export function dataViewRoutes(app: Api, { store }: Server): void {
  app.get("/dataviews/lists", async ({ caller }) => viewsOf(caller).map(described));

  app.post(
    "/dataviews/info",
    takes(some({ templateIds: texts, dataViewIds: texts })),
    async ({ caller, body: { templateIds = [], dataViewIds = [] } }) => {
      return viewsOf(caller)
        .filter((view) => dataViewIds.length === 0 || dataViewIds.includes(view.dataViewId))
        .filter((view) => templateIds.length === 0 || templateIds.some((id) => view.templateIds.includes(id)))
        .map((view) => ({ ...described(view), projection: {} }));
    },
  );

  app.post("/dataviews/query", takes(dataViewQuery), async ({ caller, body }) => {
    const view = viewsOf(caller).find((each) => each.dataViewId === body.dataViewId);
    if (!view) throw new Refusal(404, "This data view doesn't exist any more.");
    const access = new FormAccess(store, caller);
    const forms = access.select(
      store.forms.has("template", view.templateIds),
      body.formIds?.length ? store.forms.is(body.formIds) : undefined,
    );
    const data = projectForms(access, forms, view);
    return { id: view.dataViewId, projection: { fields: described(view).fields, data }, total: data.length };
  });

  function viewsOf(caller: Caller): StoredDataView[] {
    return store.dataViews.where((view) => view.tenantId === caller.tenantId);
  }
}

function described({ dataViewId, name, isTql, fields, gridView }: StoredDataView) {
  return { dataViewId, name, isTql, fields: fields.map(({ name, type }) => ({ name, type })), gridView };
}
