/*
 * Turns an order for a file into a PlannedFile: each path has a schema for its order and a plan
 * that carries it out. Plans for named documents wrap them as ExportedForms and hand them to a
 * printer, an archive or a workbook. The plan for a data view instead projects documents into
 * rows, sorts these and then picks the columns. Documents are read through the caller's FormAccess
 * in either case.
 */
import { type Static, type TSchema, Type } from "typebox";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { expandFlatData } from "../../src/base/values/expandFlatData.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { FileStore } from "../files/openFileStore.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { projectForms } from "../forms/projectForms.ts";
import { formQuery } from "../forms/selectForms.ts";
import { ownItem } from "../http/ownItems.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, list, object, some, text, texts } from "../http/schemas.ts";
import type { PlannedFile } from "./Export.ts";
import { ExportedForm } from "./ExportedForm.ts";
import { formSheets, templateSheet } from "./formSheets.ts";
import { photoArchive } from "./photoArchive.ts";
import { printForm } from "./printForm.ts";
import { workbook } from "./workbook.ts";

export const MOST_IN_SPREADSHEET = 1000;

export interface ExportKind<Body extends TSchema = TSchema> {
  body: Body;
  /** Checks the order against the caller's rights, and reads what the file is to hold. */
  plan(order: Static<Body>, access: FormAccess, files: FileStore): PlannedFile;
}

/**
 * Infers the order's type from its schema for the plan, then widens both to a plain ExportKind, so
 * that kinds with different orders fit in one record.
 */
const kind = <Body extends TSchema>(body: Body, plan: ExportKind<Body>["plan"]): ExportKind => ({
  body,
  plan,
});
/**
 * The minimum of one is what lets the plans take the first document without a check.
 */
const upTo = (maxItems: number) => list(text, { minItems: 1, maxItems });

/**
 * The plan for "xls" reads only formIds and flat, so a formQuery has to become formIds before it
 * runs.
 */
export const spreadsheetOrder = some({
  formIds: list(text, { maxItems: MOST_IN_SPREADSHEET }),
  /** Stands for the documents where none are named. */
  formQuery,
  flat: flag,
});

const dataViewOrder = object(
  {
    dataViewId: text,
    columns: list(object({ dataIndex: text, name: text }), { minItems: 1, maxItems: 1000 }),
  },
  { formIds: texts, sort: object({ key: text, order: Type.Enum(["asc", "desc"]) }) },
);

/** The files that can be ordered, by their paths below "export/". */
export const exportKinds: Record<string, ExportKind> = {
  pdf: kind(object({ formIds: upTo(1) }, { language: text }), ({ formIds, language }, access, files) =>
    printForm(exported(access, formIds)[0], files, { language }),
  ),

  file: kind(object({ formIds: upTo(1) }), ({ formIds }, access, files) =>
    photoArchive(exported(access, formIds)[0], files),
  ),

  xls: kind(spreadsheetOrder, ({ formIds = [], flat }, access) => {
    if (!formIds.length) throw new Refusal(404, "There are no documents to export.");
    return workbook("Documents", formSheets(exported(access, formIds), { flat }));
  }),

  "excel/forms": kind(
    object({ formIds: upTo(100), templateId: text, excelTemplateName: text }),
    (order, access) => {
      const chosen = ownItem(
        access.store.excelTemplates,
        access.caller,
        order.excelTemplateName,
        "Excel template",
      );
      const forms = exported(access, order.formIds);
      // A single document of another template refuses the whole order: templateSheet looks up the
      // columns in the first document's template and uses them for all.
      if (forms.some(({ template }) => template.templateId !== chosen.templateId))
        throw new Refusal(400, "This Excel template is for documents of another template.");
      const sheets = templateSheet(forms, chosen);
      return workbook(sheets[0].name, sheets);
    },
  ),

  "excel/exportcolumnsdataview": kind(dataViewOrder, planDataView),
};

export function exported(access: FormAccess, formIds: readonly string[]): ExportedForm[] {
  return formIds.map((formId) => new ExportedForm(access, access.get(formId)));
}

function planDataView(order: Static<typeof dataViewOrder>, access: FormAccess): PlannedFile {
  const { dataViewId, formIds = [], columns, sort } = order;
  const { store, caller } = access;
  const view = ownItem(store.dataViews, caller, dataViewId, "data view");
  // Without formIds the second condition is undefined, and the view's templates alone choose the
  // documents.
  const forms = access.select(
    store.forms.has("template", view.templateIds),
    formIds.length ? store.forms.is(formIds) : undefined,
  );
  const rows = projectForms(access, forms, view).flatMap(expandFlatData);
  // Sorting comes before the columns are picked, so the key may be a field that has no column in
  // the file.
  if (sort) rows.sort((a, b) => compareCells(a[sort.key], b[sort.key], sort.order));
  const typeOf = (dataIndex: string) => view.fields.find(({ name }) => name === dataIndex)?.type;
  return workbook(view.name, [
    {
      name: view.name,
      columns: columns.map(({ dataIndex, name }) => ({ text: name, type: typeOf(dataIndex) })),
      rows: rows.map((row) => columns.map(({ dataIndex }) => row[dataIndex])),
    },
  ]);
}

/** As grids sort: empty cells come last in both directions. */
function compareCells(a: unknown, b: unknown, order: "asc" | "desc"): number {
  // The order isn't looked at here, so "desc" can't bring empty cells to the top: 3, empty, 5
  // becomes 5, 3, empty. Two empty cells give 0 and keep their places.
  if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b));
  return order === "asc" ? compareValues(a, b) : compareValues(b, a);
}
