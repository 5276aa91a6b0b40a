/*
 * Stores the example data views for inspections, audits, lab tests and sample reviews. Each view
 * draws on one template: its keys name the columns and point to fields of the documents, and its
 * grid then shows columns by those names. viewsOf binds the store, tenant and template, and headed
 * builds the plain columns. Views that other templates offer as lists are returned to the caller,
 * the others are only stored.
 */
import type { StoredDataView } from "../records/DataView.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";

/** Views of inspections and audits. Returns those that fields of the inspection offer as lists. */
export function seedInspectionViews(store: Store, tenantId: string, inspectionId: string, auditId: string) {
  // The keys on the left are free names that the grid columns must repeat; those on the right are
  // fields of the audit. So the column supplier shows supplier-display, the readable name, and not
  // the code.
  const audited = viewsOf(store, tenantId, auditId)(
    "Audited Suppliers",
    { supplier: "supplier-display", date: "date", score: "score" },
    {
      gridView: {
        canOpenForm: true,
        columns: headed({ supplier: "Supplier", date: "Date", score: "Score in %" }),
      },
    },
  );

  const add = viewsOf(store, tenantId, inspectionId);
  // A dotted key reaches into the rows of a table, and colours._ is the bare value of a row. The
  // summary formula writes the column findings.pieces with an underscore, so renaming the key
  // means changing both. The severity colours are tried from left to right: Critical, then Major,
  // and anything else gets null, which is no colour of its own.
  add(
    "All Findings",
    {
      order: "order",
      "colours.name": "colours._",
      "findings.defect": "findings.defect-display",
      "findings.severity": "findings.severity",
      "findings.pieces": "findings.pieces",
      "findings.actions.action": "findings.actions.action",
    },
    {
      gridView: {
        canOpenForm: true,
        showTags: true,
        groupField: "order",
        columns: [
          { dataIndex: "order", text: "Order No." },
          { dataIndex: "colours.name", text: "Colours", inline: true, width: 170 },
          { dataIndex: "findings.defect", text: "Defect" },
          {
            dataIndex: "findings.severity",
            text: "Severity",
            filter: { type: "list" },
            styles: { bgColor: "value == 'Critical' ? '#b3261e' : value == 'Major' ? '#ffd9a0' : null" },
          },
          {
            dataIndex: "findings.pieces",
            text: "Pieces",
            summary: "sum({group.findings_pieces})",
            summaryLabel: "Total: {value}",
          },
          { dataIndex: "findings.actions.action", text: "Actions of the Inspection", inline: true, flex: 3 },
        ],
      },
    },
  );
  // Has no grid settings and isn't returned, unlike the view after it.
  add("Inspected Orders", { order: "order" }, { isSelection: false });
  const orders = add(
    "Earlier Inspections",
    { order: "order", date: "date", result: "result" },
    { gridView: { columns: headed({ order: "Order No.", date: "Date", result: "Result" }) } },
  );
  return { audited, orders };
}

/** Views of the many lab tests: page by page, and as a chart. Returns the one that reviews offer as a list. */
export function seedLabViews(store: Store, tenantId: string, testId: string): StoredDataView {
  const add = viewsOf(store, tenantId, testId);
  // Shared by the chart and the grid, so a key renamed here must also be renamed in the columns
  // below.
  const keys = {
    report: "report",
    style: "style",
    color: "color",
    date: "date",
    column: "column",
    passed: "passed",
  };
  add("Water Column Chart", keys, { customViewBaseUrl: "/resources/examples/chart" });
  // Columns with more than a heading are written out after those from headed. A water column of
  // 9999 is coloured, one of exactly 10000 is not.
  const columns = [
    ...headed({ report: "Report No.", style: "Style", color: "Color", date: "Date" }),
    {
      dataIndex: "column",
      text: "Water Column in mm",
      styles: { bgColor: "value < 10000 ? '#b3261e' : null" },
    },
    { dataIndex: "passed", text: "Passed" },
  ];
  return add("Lab Results", keys, {
    isTql: true,
    gridView: { idProperty: "report", canOpenForm: true, showTags: true, columns },
  });
}

export function seedSampleViews(store: Store, tenantId: string, reviewId: string): void {
  const columns = headed({ photo: "Photo", style: "Style", color: "Color", stage: "Stage" });
  viewsOf(store, tenantId, reviewId)(
    "Sample Photos",
    { photo: "photo", style: "style", color: "color", stage: "stage" },
    { isTql: true, omitTotal: true, gridView: { canOpenForm: true, columns } },
  );
}

/** Returns a function that adds a view of one template's documents. */
function viewsOf(store: Store, tenantId: string, templateId: string) {
  // The settings are spread last and could replace any of the members before them, even the
  // projection.
  return (name: string, keys: Record<string, string>, settings: Partial<StoredDataView>) =>
    store.dataViews.put({
      dataViewId: newId(),
      tenantId,
      name,
      templateIds: [templateId],
      projection: { templateProjections: [{ templateId, keys }] },
      ...settings,
    });
}

/**
 * Columns appear in the order in which the headers are written: { date: "Date" } becomes [{
 * dataIndex: "date", text: "Date" }].
 */
function headed(headers: Record<string, string>) {
  return Object.entries(headers).map(([dataIndex, text]) => ({ dataIndex, text }));
}
