/*
 * Builds a template with a single page of rows that are hard to narrow, then saves and publishes
 * it through the server's API. The small helpers turn a label into a field or a number column and
 * use the label as its key, too. The default data refers to those keys, so the table's columns and
 * `numbers` have to change together. The returned name is what a test needs to make a document of
 * it.
 */
import { finishTemplate } from "../server/seed/templates/finishTemplate.ts";
import { TestClient } from "../server/testing/TestClient.ts";

const sides = ["Length", "Width", "Height"];
/**
 * Fields share a row evenly through `flex`. The "Box" panel takes that away again and sets 200
 * pixels for each of its three fields, 600 in all, which is more than an upright phone has.
 */
const field = (fieldLabel: string) => ({ xtype: "textfield", key: fieldLabel, fieldLabel, flex: 1 });
const weight = (text: string) => ({ xtype: "numbercol", key: text, text, precision: 2 });
const layout = { type: "hbox" };

/** What is hardest to fit on a phone: fields, choices and numbers side by side. */
const pages = [
  {
    xtype: "page",
    layout: { type: "vbox", align: "stretch" },
    items: [
      {
        xtype: "panel",
        title: "Box",
        layout,
        items: sides.map(field).map((each) => ({ ...each, flex: undefined, width: 200 })),
      },
      {
        xtype: "dynamicpanel",
        key: "boxes",
        items: [{ xtype: "container", layout, items: sides.map(field) }],
      },
      {
        xtype: "panel",
        layout,
        items: ["Depth", "Girth", "Weight"].map((name) => ({
          xtype: "container",
          flex: 1,
          layout: { type: "vbox", align: "stretch" },
          items: [field(name)],
        })),
      },
      {
        xtype: "panel",
        layout: { type: "grid", columns: 3 },
        items: ["Red", "Green", "Blue"].map(field),
      },
      {
        xtype: "container",
        layout,
        items: [
          {
            xtype: "container",
            layout: { type: "grid", columns: 3, minColWidth: 200 },
            items: ["Warp", "Weft", "Pile"].map(field),
          },
        ],
      },
      {
        xtype: "radiogroup",
        key: "result",
        fieldLabel: "Result",
        width: 250,
        items: ["Accepted", "Rejected", "On hold"].map((boxLabel) => ({
          xtype: "radio",
          key: boxLabel,
          boxLabel,
        })),
      },
      {
        xtype: "table",
        key: "pallets",
        title: "Pallets",
        rows: 2,
        columns: ["Gross", "Net", "Tare", "Ordered", "Delivered", "Missing"].map(weight),
      },
    ],
  },
];
/**
 * A key joins the table's key, the row's index and the column's key, as in `pallets.0.Gross`. The
 * first of the two rows is filled; the long value makes its columns compete for width.
 */
const numbers = ["Gross", "Net", "Tare", "Ordered", "Delivered", "Missing"].map((key) => ({
  k: `pallets.0.${key}`,
  v: 1234567.89,
}));

/** Gives the company a template of that kind, and returns its name. */
export async function addNarrowForm(address: string): Promise<string> {
  const name = "Side by Side";
  const designer = await TestClient.signedIn(address);
  // With just one set of data, no set has to be chosen when a document is made.
  const defaultData = [{ name: "Standard", data: numbers }];
  // The cast switches off type checking for the whole description, so a misspelt property shows up
  // no earlier than at run time.
  const template = finishTemplate({ name, pages, defaultData } as never, () => undefined);
  const { status, json, text } = await designer.post("template/", template);
  // Stops here with the server's own words, as publishing needs the id from a successful answer.
  if (status !== 200) throw new Error(text);
  await designer.post(`template/publish/${json.templateId}`);
  return name;
}
