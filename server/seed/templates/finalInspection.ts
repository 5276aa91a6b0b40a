/*
 * Describes the form an inspector fills in for one lot, as plain data that finishTemplate later
 * gives ids and a data schema. Components, formulas, repeaters and styles find each other by key
 * alone, so a key renamed in one place has to be renamed in all of them. Lot size, level and limit
 * give the sample size and the number of major defects allowed, while the findings give a total
 * for each severity. Both meet in the proposed result. The decision itself is a separate field
 * that no formula fills, so the inspector can depart from the proposal.
 */
import type { Lists } from "../seedLists.ts";
import { box, field, layouts, page, panel } from "./components.ts";
import { evidence } from "./evidence.ts";
import { sizeChart } from "./sizeChart.ts";
import { supplierField } from "./supplierField.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/**
 * What has to exist before this template can be described: the lists it binds, the audit template
 * it links to and the two data views it searches. Their ids are copied into the draft as they are,
 * so the caller creates those things first and passes on the ids they were given.
 */
interface Links {
  /**
   * Each list is bound under the item id of the component that uses it, not under its key.
   * finishComponent builds that id from the keys on the way down: the combo "defect" inside the
   * panel "findings" becomes "_findings-defect", and containers without a key add nothing. If a
   * component moves into or out of a keyed parent, its entry in the draft's lists must be renamed
   * too, or finishTemplate finds no list for it.
   */
  lists: Lists;
  /**
   * The template behind the "Open Audit" button. The button looks for a form whose key equals this
   * form's {supplier}, which works because supplierAudit builds its primary key from {supplier} as
   * well. Both templates must keep the same expression, or the button and the audit no longer
   * meet.
   */
  auditId: string;
  /**
   * A data view, so it is bound with the type "dataview" and not through userList. It feeds the
   * combo "lastAudit", whose dataListT names the column "supplier"; the view has to offer a column
   * of that name. The combo accepts only an entry from the view, as it sets forceSelection.
   */
  auditedSuppliersId: string;
  /**
   * Also a data view, bound to the combo "earlier", which reads its column "order" to name the
   * inspection that this one repeats. The combo is a lookup and, unlike "lastAudit", does not set
   * forceSelection.
   */
  inspectedOrdersId: string;
}

/**
 * Drives both the fields of the "Totals" panel and the formulas that fill them, so the two cannot
 * drift apart. The spelling counts: the formulas compare these words with the value chosen in a
 * finding, so the bound list of severities has to store exactly the same ones. The proposed result
 * names {critical} and {major} itself. Renaming one of those here breaks it, and a fourth severity
 * would get a field and a total but no say in the result. Minor defects are counted without
 * affecting it.
 */
const severities = ["Critical", "Major", "Minor"];

/** What an inspector finds out about a lot of garments before it is shipped. */
export function finalInspection({
  lists,
  auditId,
  auditedSuppliersId,
  inspectedOrdersId,
}: Links): TemplateDraft {
  // Takes only the id out of a company's list, so nothing else the list carries gets into the
  // draft. Without "as const" the type would widen to string and no longer fit a binding that
  // expects certain words. finishTemplate adds the key to each binding and looks up the list's
  // name by this id.
  const userList = ({ listId }: { listId: string }) => ({ listId, type: "user" as const });
  // Lists that come with the program have fixed ids, so the id is given as a plain string here
  // rather than read from the seeded lists. finishTemplate looks for a name in builtInLists first
  // and asks for a company's list only if there is none. A mistyped id would therefore end in a
  // component without a list name, not in an error.
  const builtIn = (listId: string) => ({ listId, type: "default" as const });

  // The derived fields follow their inputs. With a lot of 500 and 20 cartons of 24 pieces,
  // {cartons.pieces} is 480 and {shipped} is 96; without a lot size, both the share and the
  // proposal are null. A spec of 54 and an actual of 52.8 give -1.2, which is coloured because its
  // absolute value is above 1. A lot of 19 skips the page "_packing", a lot of 20 does not.
  // "reason" starts hidden and is shown for "Rejected" only, where it must be filled. The table of
  // findings starts with no rows, as the repeaters supply them.
  return {
    name: "Final Inspection",
    group: "1|f0b1|Quality",
    index: 0,
    titleTpl: "{order} {supplier-display}",
    thumbnailKey: "overview",
    primaryKeyStringTemplates: ["{order}"],
    locationSettings: { autoIntervalMinutes: 0, saveFromKeys: ["place"] },
    lists: {
      _supplier: userList(lists.suppliers),
      _product: userList(lists.products),
      _colleagues: userList(lists.colleagues),
      _lastAudit: { listId: auditedSuppliersId, type: "dataview" },
      _factory: userList(lists.factories),
      _method: userList(lists.packingMethods),
      _earlier: { listId: inspectedOrdersId, type: "dataview" },
      _colours: builtIn("material_colors"),
      _country: builtIn("countries"),
      _level: builtIn("aql_inspectionlevels"),
      _limit: builtIn("aql_pct"),
      "_findings-area": userList(lists.defectAreas),
      "_findings-defect": userList(lists.defects),
      "_findings-severity": userList(lists.severities),
      "_samples-size": userList(lists.sizes),
    },

    pages: [
      page("Order", [
        panel("Order", [
          field("textfield", "order", "Order No.", {
            keyName: "Order",
            allowBlank: false,
            regex: "^[A-Z]{2}-\\d{4,6}$",
            emptyText: "FO-10234",
            indexed: true,
            export: true,
          }),
          supplierField(),
          field("vexo-treecombo", "product", "Product", { export: true, forceSelection: true }),
          field("vexo-tagfield", "colours", "Colours", { export: true, forceSelection: true }),
          field("combo", "country", "Made In", { keyName: "Country", forceSelection: true }),
          field("vexo-treecombo", "factory", "Factory", { export: true, forceSelection: true }),
          {
            xtype: "container",
            layout: { type: "hbox", align: "middle" },
            items: [
              field("textfield", "ean", "EAN", { regex: "^\\d{13}$", flex: 1 }),
              { xtype: "barcode", destination: "ean", margin: "0 0 0 8" },
            ],
          },
          field("combo", "earlier", "Repeat Of", {
            dataListT: "order",
            isLookup: true,
            showAdvancedSearch: "only",
          }),
          field("combo", "lastAudit", "Last Audit", {
            dataListT: "supplier",
            showAdvancedSearch: "optional",
            forceSelection: true,
          }),
          {
            xtype: "vexo-formlink",
            linkType: "form",
            foreignKeyTemplateId: auditId,
            foreignKeyTpl: "{supplier}",
            text: "Open Audit",
            width: 160,
            height: 36,
          },
        ]),
        panel("Visit", [
          field("datefield", "date", "Date", {
            autofill: "date",
            maxValue: "0",
            indexed: true,
            export: true,
          }),
          field("timefield", "start", "Start", { increment: 15 }),
          field("textfield", "inspector", "Inspector", {
            export: true,
            autofill: "userrealname",
            readOnly: true,
          }),
          field("combo", "colleagues", "Colleague", { forceSelection: true }),
          field("textfield", "place", "Place", { vtype: "location", emptyText: "Latitude, Longitude" }),
          { xtype: "location", destination: "place", width: 40, height: 32 },
        ]),
        panel("Sampling (ISO 2859-1)", [
          field("numberfield", "lot", "Lot Size", {
            export: true,
            allowBlank: false,
            minValue: 2,
            decimalPrecision: 0,
          }),
          field("combo", "level", "Level", { keyName: "InspectionLevel", forceSelection: true }),
          field("combo", "limit", "AQL (Major)", { keyName: "QualityLimit", forceSelection: true }),
          {
            xtype: "container",
            layout: { type: "hbox", align: "middle" },
            items: [
              field("displayfield", "sample", "Sample Size", {
                export: true,
                dataType: "number",
                htmlEncode: true,
                flex: 1,
              }),
              {
                xtype: "infofield",
                key: "samplingHint",
                hideOnPrint: true,
                value: "Draw the pieces at random, from at least the square root of the number of cartons.",
              },
            ],
          },
        ]),
        {
          xtype: "photofield",
          key: "overview",
          keyName: "Overview",
          label: "Overview Photo",
          width: 380,
          height: 285,
          margin: "0 0 16",
        },
      ]),

      page("Findings", [
        {
          xtype: "dynamicpanel",
          key: "findings",
          title: "Findings",
          toolbar: true,
          layout: layouts.wide,
          ...box,
          items: [
            {
              xtype: "container",
              layout: { ...layouts.fields, minColWidth: 250 },
              style: {
                borderColor: "#D0D7DE",
                borderStyle: "solid",
                borderWidth: "1px",
                borderRadius: "6px",
              },
              margin: "0 0 12",
              items: [
                { xtype: "counter", key: "no", label: "No.", suffix: ".", saveValue: true, colspan: 2 },
                field("combo", "area", "Area", { export: true, forceSelection: true }),
                field("combo", "defect", "Defect", { export: true, forceSelection: true }),
                field("combo", "severity", "Severity", { export: true, forceSelection: true }),
                field("numberfield", "pieces", "Pieces", { export: true, minValue: 1, decimalPrecision: 0 }),
                field("textfield", "spot", "Where", { keyName: "Spot", export: true }),
                field("textarea", "remark", "Remark", { export: true, grow: true, colspan: 2 }),
                { xtype: "photofield", key: "photo", label: "Photo", width: 320, height: 240 },
                {
                  xtype: "table",
                  key: "actions",
                  keyName: "Actions",
                  title: "What is done about it",
                  toolbar: true,
                  rows: 1,
                  colspan: 2,
                  columns: [
                    { xtype: "countercol", key: "no", text: "#", width: 35, align: "right" },
                    { xtype: "gridcol", key: "action", text: "Action", flex: 1, cellWrap: true },
                    { xtype: "datecol", key: "due", text: "Due", width: 110, align: "center" },
                    { xtype: "checkcol", key: "done", text: "Done", width: 70, align: "center" },
                  ],
                },
              ],
            },
          ],
        },
        panel(
          "Totals",
          [
            ...severities.map((severity) =>
              field("displayfield", severity.toLowerCase(), severity, {
                export: true,
                dataType: "number",
                htmlEncode: true,
              }),
            ),
            {
              xtype: "shortcut",
              destination: "_evidence",
              text: "Mark Them on a Sketch",
              width: 220,
              height: 36,
            },
          ],
          { layout: { ...layouts.fields, columns: 3, minColWidth: 180 } },
        ),
      ]),

      evidence,

      page("Measurements", [
        {
          xtype: "dynamicpages",
          key: "samples",
          title: "Samples",
          toolbar: true,
          toolbarAddText: "Add Sample",
          toolbarRemoveText: "Remove Sample",
          ...box,
          items: [
            page("{Counter}. Size {samples.size}", [
              field("combo", "size", "Size", { forceSelection: true, width: 300, margin: "0 0 12" }),
              {
                xtype: "table",
                key: "points",
                keyName: "Points",
                title: "Measurements in cm",
                toolbar: true,
                clipboard: true,
                rows: 4,
                columns: [
                  { xtype: "gridcol", key: "point", text: "Point", flex: 1 },
                  { xtype: "numbercol", key: "spec", text: "Spec", width: 90, decimalPrecision: 1 },
                  { xtype: "numbercol", key: "actual", text: "Actual", width: 90, decimalPrecision: 1 },
                  {
                    xtype: "numbercol",
                    key: "off",
                    text: "Deviation",
                    width: 100,
                    decimalPrecision: 1,
                    readOnly: true,
                  },
                ],
              },
            ]),
          ],
        },
      ]),

      sizeChart.page,

      page(
        "Packing",
        [
          {
            xtype: "checkboxgroup",
            fieldLabel: "Packing",
            vertical: true,
            columns: 1,
            ...box,
            items: [
              { xtype: "checkbox", key: "bags", keyName: "PolyBags", boxLabel: "Each piece in its own bag" },
              {
                xtype: "checkbox",
                key: "marks",
                keyName: "CartonMarks",
                boxLabel: "Cartons marked as ordered",
              },
              { xtype: "checkbox", key: "dry", keyName: "Dry", boxLabel: "Cartons clean and dry" },
            ],
          },
          field("multilinecombo", "method", "Method", { keyName: "PackingMethod", ...box, maxWidth: 500 }),
          {
            xtype: "table",
            key: "cartons",
            title: "Cartons",
            toolbar: true,
            clipboard: true,
            rows: 1,
            ...box,
            columns: [
              { xtype: "countercol", key: "no", text: "#", width: 35, align: "right" },
              { xtype: "gridcol", key: "content", text: "Content", flex: 1 },
              {
                xtype: "numbercol",
                key: "count",
                keyName: "Count",
                text: "Cartons",
                width: 100,
                decimalPrecision: 0,
                summaryType: "sum",
              },
              {
                xtype: "numbercol",
                key: "each",
                keyName: "Each",
                text: "Pieces Each",
                width: 110,
                decimalPrecision: 0,
              },
              {
                xtype: "numbercol",
                key: "pieces",
                text: "Pieces",
                width: 100,
                decimalPrecision: 0,
                readOnly: true,
                summaryType: "sum",
              },
            ],
          },
          field("displayfield", "shipped", "Share of the Lot in %", {
            keyName: "Shipped",
            labelWidth: 180,
            dataType: "number",
            htmlEncode: true,
            ...box,
          }),
        ],
        { itemId: "_packing" },
      ),

      page("Result", [
        panel("Summary", [
          field("displayfield", "resultOrder", "Order No.", { keyName: "ResultOrder", htmlEncode: true }),
          field("displayfield", "proposal", "Result by AQL", { keyName: "Proposal", htmlEncode: true }),
          {
            xtype: "vexo-qrcode",
            key: "orderCode",
            keyName: "OrderCode",
            label: "Order as QR Code",
            width: 100,
            height: 100,
          },
          {
            xtype: "printlabel",
            contentTpl: "{order}",
            text: "Print Label",
            width: 160,
            height: 36,
          },
          {
            xtype: "table",
            key: "overviewTable",
            keyName: "FindingsOverview",
            title: "Findings",
            rows: 0,
            colspan: 2,
            columns: [
              { xtype: "gridcol", key: "severity", text: "Severity", width: 110 },
              { xtype: "numbercol", key: "pieces", text: "Pieces", width: 90, decimalPrecision: 0 },
              { xtype: "gridcol", key: "spot", keyName: "Spot", text: "Where", flex: 1 },
            ],
          },
          field("combo", "worstSpot", "Worst Place", { keyName: "WorstSpot", dataListT: "findings.spot" }),
        ]),
        panel(
          "Decision",
          [
            {
              xtype: "radiogroup",
              key: "result",
              shallow: true,
              fieldLabel: "Result",
              allowBlank: false,
              indexed: true,
              export: true,
              items: [
                { xtype: "radio", key: "accepted", boxLabel: "Accepted" },
                { xtype: "radio", key: "rejected", boxLabel: "Rejected" },
              ],
            },
            field("textarea", "reason", "Reason", {
              export: true,
              hidden: true,
              clearHiddenData: true,
              allowBlank: false,
              grow: true,
              growMin: 80,
            }),
            {
              xtype: "canvas",
              key: "signature",
              label: "Signature",
              width: 380,
              height: 180,
              color: "#1A237E",
              margin: "12 0 0",
            },
          ],
          { layout: layouts.wide },
        ),
      ]),
    ],

    repeaters: [
      { from: "order", to: ["resultOrder", "orderCode"] },
      sizeChart.repeater,
      { from: "findings", to: ["overviewTable"] },
      { from: "findings.severity", to: ["overviewTable.severity"] },
      { from: "findings.pieces", to: ["overviewTable.pieces"] },
      { from: "findings.spot", to: ["overviewTable.spot"] },
    ],

    calculations: [
      { formula: "aql_samplesize_single({lot}, {level}, {limit})", display: "{sample}" },
      { type: "variable", formula: "aql_allowed_single({lot}, {level}, {limit})", display: "{allowed}" },
      ...severities.flatMap((severity) => {
        // Gives "critical", "major" and "minor". The "Totals" panel lowers the same words in the
        // same way to name its fields, so each sum finds its field. The key serves twice below:
        // {findings.major} is the share of a single finding, {major} the total of the form.
        // Changing the case here alone would leave the totals empty.
        const key = severity.toLowerCase();
        // Only the parts with a dollar sign are filled in here; the other braces stay in the text
        // as placeholders for the form's own formulas. For "Major" this gives: {findings.severity}
        // == 'Major' ? {findings.pieces} : 0. A major finding of 3 pieces thus counts 3 for major
        // and 0 for the other two. The zero keeps findings of another severity out of the sum. As
        // the word stands between single quotes, a severity must not contain one.
        const formula = `{findings.severity} == '${severity}' ? {findings.pieces} : 0`;
        // Two steps for each severity: first a variable that holds every finding's share, then the
        // sum over all findings. Major findings of 3 and 1 pieces with a minor one of 2 between
        // them give the shares 3, 0 and 1 for major, so {major} is 4. If {allowed} is 3, the
        // proposal is "Rejected"; if it is 4, the lot is still accepted, as the comparison is a
        // strict one. The variables have no component of their own. flatMap keeps the list of
        // calculations flat, with these steps ahead of the proposal that reads their totals.
        return [
          { type: "variable", formula, display: `{findings.${key}}` },
          { formula: `sum({findings.${key}})`, display: `{${key}}` },
        ];
      }),
      {
        formula: "{lot} ? ({critical} > 0 || {major} > {allowed} ? 'Rejected' : 'Accepted') : null",
        display: "{proposal}",
      },
      {
        formula:
          "any({samples.points.spec}) && any({samples.points.actual}) ? round({samples.points.actual} - {samples.points.spec}, 1) : null",
        display: "{samples.points.off}",
      },
      {
        formula: "any({cartons.count}) && any({cartons.each}) ? {cartons.count} * {cartons.each} : null",
        display: "{cartons.pieces}",
      },
      { formula: "{lot} ? round(sum({cartons.pieces}) / {lot} * 100, 1) : null", display: "{shipped}" },
    ],

    conditionalStyles: [
      { rule: "{result} == 'Rejected'", style: {}, config: { hidden: false }, fields: ["reason"] },
      // A clean lot has no findings: the empty one that every inspection starts with may stay so.
      {
        rule: "{findings.area} || {findings.defect} || {findings.severity} || {findings.pieces}",
        style: {},
        config: { allowBlank: false },
        fields: ["findings.defect", "findings.severity", "findings.pieces"],
      },
      // Without a value of its own, the setting takes the rule's result.
      { rule: "{findings.area}", style: {}, config: { filterValue: null }, fields: ["findings.defect"] },
      {
        rule: "{findings.severity} == 'Critical'",
        style: { background: "#FFEBEE", color: "#B71C1C" },
        config: {},
        fields: ["findings.severity"],
      },
      {
        rule: "abs({samples.points.off}) > 1",
        style: { background: "#FFF3E0", color: "#E65100" },
        config: {},
        fields: ["samples.points.off"],
      },
      {
        rule: "{proposal} == 'Rejected'",
        style: { color: "#C62828", "font-weight": "bold" },
        config: {},
        fields: ["proposal"],
      },
      { rule: "{lot} && {lot} < 20", style: {}, config: { skip: true }, fields: ["_packing"] },
    ],

    translations: {
      de: [
        { k: "order", tr: { fieldLabel: "Auftragsnr." } },
        { k: "supplier", tr: { fieldLabel: "Lieferant" } },
        { k: "date", tr: { fieldLabel: "Datum" } },
        { k: "result", tr: { fieldLabel: "Ergebnis" } },
      ],
      vi: [
        { k: "order", tr: { fieldLabel: "Số đơn hàng" } },
        { k: "supplier", tr: { fieldLabel: "Nhà cung cấp" } },
        { k: "date", tr: { fieldLabel: "Ngày" } },
        { k: "result", tr: { fieldLabel: "Kết quả" } },
      ],
    },

    defaultData: [
      {
        name: "Standard",
        data: [{ k: "level", v: "II" }, { k: "limit", v: "2.5" }, ...sizeChart.startData],
      },
      {
        name: "Tightened",
        data: [{ k: "level", v: "III" }, { k: "limit", v: "1.5" }, ...sizeChart.startData],
      },
    ],
  };
}
