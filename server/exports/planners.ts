import { expandFlatData } from "../../src/base/values/expandFlatData.ts";
import { sideBySide, textOfType } from "../../src/base/values/textOfType.ts";
import { Refusal } from "../base/Refusal.ts";
import { sortRows, testFor } from "../dataViews/arrangeRows.ts";
import { Projection } from "../dataViews/Projection.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { ownItem } from "../http/ownItems.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import { ExportedForm } from "./ExportedForm.ts";
import type { FileOrders } from "./fileOrders.ts";
import { formSheets, templateSheet } from "./formSheets.ts";
import type { PlannedFile } from "./PlannedFile.ts";
import { photoArchive } from "./photoArchive.ts";
import { printForm } from "./printForm.ts";
import { workbook } from "./workbook.ts";

/** In bytes: ten times what so many documents usually have. Whoever orders a file next waits until all are read. */
const MOST_AT_ONCE = 50 * 2 ** 20;

interface Planner<Order> {
  /** Checks the order against the caller's rights, and reads what the file is to hold. The folder is that of the files. */
  plan(order: Order, access: FormAccess, folder: string): PlannedFile;
}

/** By the kinds of `fileOrders`, whose schemas a thread that plans needn't load. */
export const planners: Record<string, Planner<unknown>> = {
  pdf: {
    plan: ({ formIds, ...options }, access, folder) =>
      printForm(exported(access, formIds)[0], folder, options),
  },

  file: {
    plan: ({ formIds }, access, folder) => photoArchive(exported(access, formIds)[0], folder),
  },

  xls: {
    plan: ({ formIds = [], flat }, access) =>
      workbook("Documents", formSheets(exported(access, formIds), { flat })),
  },

  "excel/forms": {
    plan(order, access) {
      const { store, caller } = access;
      const chosen = ownItem(store.excelTemplates, caller, order.excelTemplateName, "Excel template");
      const forms = exported(access, order.formIds);
      if (forms.some(({ template }) => template.templateId !== chosen.templateId))
        throw new Refusal(400, "This Excel template is for documents of another template.");
      const sheets = templateSheet(forms, chosen);
      return workbook(sheets[0].name, sheets);
    },
  },

  "excel/exportcolumnsdataview": { plan: planDataView },
} satisfies { [Kind in keyof FileOrders]: Planner<FileOrders[Kind]> };

/** Those of the documents that the caller still finds: since they were listed, others may have deleted some. */
function exported(access: FormAccess, formIds: readonly string[]): ExportedForm[] {
  const ids = [...new Set(formIds)];
  if (access.store.forms.lengthOf(ids) > MOST_AT_ONCE)
    throw new Refusal(400, "These documents are too long for one file. Select fewer of them.");
  const found = ids.flatMap((formId) => {
    const form = access.store.forms.get(formId);
    return form && access.may("view", form) ? [new ExportedForm(access, form)] : [];
  });
  if (!found.length) throw new Refusal(404, "There are no documents to export.");
  return found;
}

function planDataView(order: FileOrders["excel/exportcolumnsdataview"], access: FormAccess): PlannedFile {
  const { dataViewId, columns, sort, filters = [] } = order;
  const { store, caller } = access;
  const view = ownItem(store.dataViews, caller, dataViewId, "data view");
  const projection = new Projection(store, view);
  const { fields } = projection;
  const isShown = testFor(filters, fields, view.gridView?.columns, numberMarksOf(caller.user).decimal);
  const rows = sortRows(
    projection
      .rows(access, order)
      .flatMap((row) => expandFlatData(row, projection.inlineFields))
      .filter(isShown),
    sort ? [{ field: sort.key, order: sort.order === "asc" ? "ascending" : "descending" }] : [],
    fields,
  );
  const typeOf = (dataIndex: string) => fields.find(({ name }) => name === dataIndex)?.type;
  const formatOf = (dataIndex: string) =>
    view.gridView?.columns?.find((column) => column.dataIndex === dataIndex)?.format;
  return workbook(view.name, [
    {
      name: view.name,
      columns: columns.map(({ dataIndex, name }) => ({ text: name, type: typeOf(dataIndex) })),
      rows: rows.map((row) =>
        columns.map(({ dataIndex }) => listed(row[dataIndex], typeOf(dataIndex), formatOf(dataIndex))),
      ),
    },
  ]);
}

/** Tags and inline values share one cell, and read as on the screen. A single number stays one. */
function listed(value: unknown, type: string | undefined, format: string | undefined): unknown {
  if (!Array.isArray(value)) return value;
  const parts = value.map((entry) => entry?.name ?? entry);
  return parts.length === 1 ? parts[0] : sideBySide(parts.map((part) => textOfType(part, type, format)));
}
