/*
 * Stores example imports, two finished runs of one of them, and the layouts of exported workbooks.
 * The small helpers fill in the tenant, the ids and the dates, and the rest of the function only
 * lists the examples. The templates must be stored before, since imports and layouts refer to them
 * by id.
 */
import { clock } from "../../src/base/dates/clock.ts";
import type { ExcelTemplate } from "../records/Export.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Templates } from "./seedTemplates.ts";
import type { Users } from "./seedUsers.ts";

const DAY = 86_400_000;

/** The spreadsheets that documents are made from, and those that they are laid out in. */
export function seedSpreadsheets(store: Store, { admin }: Users, { inspection, audit }: Templates): void {
  const { tenantId } = admin;
  // Takes fractions of a day as well, counted back from the moment of the call.
  const daysAgo = (days: number) => new Date(clock.now() - days * DAY).toISOString();
  const addImport = (name: string, defaultTemplateId: string) =>
    store.imports.put({ importId: newId(), tenantId, name, divs: [], defaultTemplateId });
  // The order in which the columns are written is the order in which they are stored, because
  // Object.entries keeps it for keys such as these. A key that is a plain whole number would move
  // to the front.
  const addLayout = (fileName: string, category: string, columns: Record<string, string>): ExcelTemplate =>
    store.excelTemplates.put({
      fileName,
      tenantId,
      templateId: inspection.templateId,
      category,
      created: daysAgo(200),
      lastModified: daysAgo(40),
      columns: Object.entries(columns).map(([key, text]) => ({ key, text })),
    });

  // Only this import's id is needed further on, for its runs.
  const { importId } = addImport("Planned Inspections", inspection.templateId);
  addImport("Supplier Audits", audit.templateId);
  // What both runs have in common. Each still gets its own sessionId, as they are separate
  // attempts at the same import.
  const job = { importId, tenantId, user: admin.name, isFinished: true };
  store.importJobs.put({
    ...job,
    sessionId: newId(),
    timestamp: daysAgo(21),
    created: 0,
    notes: ["This is a workbook in the old format. Save it as .xlsx or .csv."],
  });
  // 0.01 of a day is 864 seconds, so this run comes a little over 14 minutes after the one that
  // created nothing. It made three documents and left one line out.
  store.importJobs.put({
    ...job,
    sessionId: newId(),
    timestamp: daysAgo(20.99),
    created: 3,
    notes: ['Line 4 was left out: "Lotos Garments" doesn\'t fit "Supplier".'],
  });

  // Spread first into the layouts below, so these columns lead in each of them.
  const order = { order: "Order No.", supplier: "Supplier", date: "Inspected On" };
  addLayout("Inspection Summary.xlsx", "forms", { ...order, product: "Product", lot: "Lot Size" });
  addLayout("Defects by Order.xlsx", "forms", {
    ...order,
    "findings.defect": "Defect",
    "findings.severity": "Severity",
    "findings.pieces": "Pieces",
  });
  addLayout("Nightly Feed.xlsx", "workflows", order);
}
