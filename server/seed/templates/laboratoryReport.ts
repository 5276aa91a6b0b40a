/*
 * Describes a laboratory's report, in which the table of samples is the source for the rest. The
 * results table takes its blocks from the samples' marks, and two formulas sum up the samples in
 * one line above it. The restricted substances are reshaped from short rows into objects and
 * become the start data of the results. Each sample can also lead to the inspection of its order.
 */
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { dataEntries } from "../dataEntries.ts";
import { box, field, page, panel } from "./components.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/** Restricted substances in clothing, with the limits of REACH, Annex XVII, and the company's own for phthalates. */
export const substances = [
  ["7439-92-1", "Lead, extractable", "EN 16711-2", "mg/kg", 0.1, 1],
  ["7440-43-9", "Cadmium, extractable", "EN 16711-2", "mg/kg", 0.02, 1],
  ["7440-38-2", "Arsenic, extractable", "EN 16711-2", "mg/kg", 0.05, 1],
  ["50-00-0", "Formaldehyde", "ISO 14184-1", "mg/kg", 16, 75],
  ["92-87-5", "Benzidine", "ISO 14362-1", "mg/kg", 5, 30],
  ["60-09-3", "4-Aminoazobenzene", "ISO 14362-3", "mg/kg", 5, 30],
  ["117-81-7", "DEHP", "ISO 14389", "%", 0.005, 0.1],
  ["84-74-2", "DBP", "ISO 14389", "%", 0.005, 0.1],
].map(([cas, parameter, method, unit, mdl, limit]) => ({
  cas,
  parameter,
  method,
  unit,
  mdl,
  sign: "<",
  limit,
}));

/** What a laboratory has found in the materials of an order. */
export function laboratoryReport(inspectionId: string): TemplateDraft {
  // {samples.named} is worked out for each row and then joined. A sample "A" of cotton and a
  // sample "B" without a material give "A: cotton; B: ?", so a gap stays visible instead of
  // vanishing from the line. The start data is stored under "results", which has to remain the key
  // of the substances table.
  return {
    name: "Laboratory Report",
    group: "5|f492|Laboratory",
    index: 0,
    titleTpl: "{report} {article}",
    pages: [
      page("Samples", [request, samples(inspectionId)]),
      page("Results", [
        field("displayfield", "tested", "Samples", { keyName: "Tested", htmlEncode: true, ...box }),
        {
          xtype: "chemicaltesttable",
          key: "results",
          keyName: "Results",
          title: "Restricted Substances",
          toolbar: true,
          enableRowMove: true,
          blockDataListT: "samples.sample",
          blockEmptyText: "Samples...",
          ...box,
        },
        {
          xtype: "flextable",
          key: "fastness",
          keyName: "Fastness",
          title: "Colour Fastness (Grey Scale, 5 Is Best)",
          toolbar: true,
          rows: 3,
          cols: 3,
          ...box,
        },
        field("textarea", "conclusion", "Conclusion", { labelAlign: "top", grow: true, ...box }),
      ]),
    ],
    // Results stand under a sample's mark, so that its material can still be corrected.
    calculations: [
      {
        type: "variable",
        formula: "({samples.sample} || '?') + ': ' + ({samples.material} || '?')",
        display: "{samples.named}",
      },
      { formula: "join({samples.named}, '; ')", display: "{tested}" },
    ],
    defaultData: [{ name: "Clothing", data: dataEntries({ results: substances }) }],
  };
}

/**
 * One object shared by every report template that is built. That works because finishComponent
 * copies components before ids and list names are set on them. The title of a report reads
 * "report" and "article" from here.
 */
const request: PageComponent = panel("Request", [
  field("textfield", "report", "Report No.", { keyName: "Report", allowBlank: false, indexed: true }),
  field("textfield", "article", "Article", { indexed: true }),
  field("datefield", "date", "Date", { autofill: "date", indexed: true }),
  field("textfield", "analyst", "Analyst", { autofill: "userrealname" }),
]);

/**
 * A function and not a constant like the request panel, because the link column needs the id of
 * the inspection template, which is known only when the report is built.
 */
function samples(inspectionId: string): PageComponent {
  // The keys "samples", "sample" and "material" are read by the formulas and by the results table,
  // so they must change together. The link takes the "order" of its own row and matches it with an
  // inspection, whose primary key is {order}. Having no key, the link column is named after its
  // place, "_samples_9", and inserting a column before it changes that id.
  return {
    xtype: "table",
    key: "samples",
    keyName: "Samples",
    title: "Samples Received",
    toolbar: true,
    clipboard: true,
    ...box,
    columns: [
      { xtype: "countercol", key: "no", text: "#", width: 35, align: "right" },
      { xtype: "gridcol", key: "sample", text: "Sample", width: 75, allowBlank: false },
      { xtype: "gridcol", key: "material", text: "Material", flex: 1, minWidth: 95, allowBlank: false },
      { xtype: "numbercol", key: "mass", keyName: "Mass", text: "Mass in g", width: 95, decimalPrecision: 3 },
      { xtype: "datecol", key: "received", text: "Received", width: 115 },
      { xtype: "timecol", key: "time", text: "Time", width: 100 },
      { xtype: "checkcol", key: "sealed", text: "Sealed", width: 75 },
      { xtype: "vexo-attachmentcol", key: "files", text: "Files", width: 65 },
      { xtype: "gridcol", key: "order", text: "Order", width: 100 },
      {
        xtype: "vexo-formlinkcol",
        text: "Inspection",
        width: 95,
        linkType: "form",
        foreignKeyTemplateId: inspectionId,
        foreignKeyTpl: "{samples.order}",
      },
    ],
  };
}
