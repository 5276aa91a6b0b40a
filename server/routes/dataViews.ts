import type { FastifyInstance } from "fastify";
import { FormAccess } from "../forms/FormAccess.ts";
import { projectForms } from "../forms/projectForms.ts";
import { listOf } from "../http/listOf.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { StoredDataView } from "../store/records.ts";

interface DataViewQuery {
  dataViewId: string;
  /** None for all documents of the view's templates. */
  formIds?: string[];
}

/** Values of many documents as one table, to look at or to choose from. */
export function dataViewRoutes(app: FastifyInstance, { store }: Server): void {
  app.get("/dataviews/lists", async ({ caller }) => viewsOf(caller).map(described));

  app.post<{ Body: { templateIds?: string[]; dataViewIds?: string[] } }>(
    "/dataviews/info",
    async ({ caller, body }) => {
      const dataViewIds = listOf(body.dataViewIds);
      const templateIds = listOf(body.templateIds);
      return viewsOf(caller)
        .filter((view) => dataViewIds.length === 0 || dataViewIds.includes(view.dataViewId))
        .filter((view) => templateIds.length === 0 || templateIds.some((id) => view.templateIds.includes(id)))
        .map((view) => ({ ...described(view), projection: {} }));
    },
  );

  app.post<{ Body: DataViewQuery }>("/dataviews/query", async ({ caller, body }) => {
    const view = viewsOf(caller).find((each) => each.dataViewId === body.dataViewId);
    if (!view) throw new Refusal(404, "This data view doesn't exist any more.");
    const formIds = listOf(body.formIds);
    const forms = new FormAccess(store, caller)
      .all()
      .filter(({ content }) => view.templateIds.includes(content.templateId))
      .filter(({ formId }) => formIds.length === 0 || formIds.includes(formId));
    const data = projectForms(forms, view, (tagId) => store.tags.get(tagId));
    return { id: view.dataViewId, projection: { fields: described(view).fields, data }, total: data.length };
  });

  function viewsOf(caller: Caller): StoredDataView[] {
    return store.dataViews.where((view) => view.tenantId === caller.tenantId);
  }
}

function described({ dataViewId, name, isTql, fields, gridView }: StoredDataView) {
  return { dataViewId, name, isTql, fields: fields.map(({ name, type }) => ({ name, type })), gridView };
}
