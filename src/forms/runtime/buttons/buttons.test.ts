/*
 * Presses buttons in forms built by openTestForm and checks what they tell the user, write into
 * the document or ask of the panel. Spies stand in for messages, confirmations and the answers of
 * services, so each test decides what was found. Time moves by a manual clock: press fires an
 * event and advances it, and a test awaits that before it looks at results. The clock and the
 * message spy are shared by all tests, with hooks that set and clear them around each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { DataViewInfo } from "../../../data/dataViews/DataViewInfo";
import { FormService } from "../../../data/documents/FormService";
import { Lists } from "../../../data/lists/Lists";
import { Templates } from "../../../data/templates/Templates";
import type { Component } from "../../../ui/Component";
import type { BaseField } from "../../../ui/fields/BaseField";
import { type AnyController, openFrom } from "../../../ui/screens";
import { UI } from "../../../ui/UI";
import type { FormButton } from "../../controls/buttons/FormButton";
import type { DynamicPages } from "../../controls/rows/DynamicPages";
import { openTestForm } from "../testing/openTestForm";

const clock = new ManualClock();
const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
const aScreen = async () => ({ default: undefined as never });

beforeEach(() => {
  setClock(clock);
  // A button whose window isn't registered gets disabled, so these names are registered with a
  // loader that brings nothing.
  const screens = { "vexo-newform": aScreen, "vexo-dataview-grid": aScreen };
  openFrom(screens, {} as AnyController);
});
afterEach(() => {
  setClock();
  // mockClear drops the recorded calls but keeps the silent implementation, so one spy can serve
  // all tests.
  ghost.mockClear();
});

/**
 * A repeated part with one container for each row; its items are found by paths such as
 * "rows.0._link" and "rows.1._link".
 */
const row = (...items: PageComponent[]): PageComponent => ({
  xtype: "dynamicpanel",
  key: "rows",
  items: [{ xtype: "container", items }],
});

function press(button: Component, event: "click" | "mergeform" | "printlabel" = "click") {
  (button as FormButton).fire(event);
  // The handlers go on after promises, so this result must be awaited before anything is checked.
  return clock.advance(10);
}

test("a link finds the document by the values of its own row, and leaves for it", async () => {
  const link = {
    xtype: "vexo-formlink",
    itemId: "_link",
    foreignKeyTemplateId: "t2",
    foreignKeyTpl: "{rows.no}, {name}",
  };
  const { find, panel } = openTestForm(
    [{ xtype: "textfield", key: "name" }, row({ xtype: "textfield", key: "no" }, link)],
    {
      data: { "rows.1.no": "B" },
    },
  );
  const found = vi.spyOn(FormService, "getFormsByPrimaryKey");
  // Row 0 has no value of its own and doesn't borrow the "B" of row 1. The fields have no labels,
  // so the message ends without naming them.
  await press(find("rows.0._link"));
  expect(ghost).toHaveBeenCalledWith("Input required fields first.");

  // Neither an empty answer nor two documents may lead away: exit is expected exactly once in the
  // end, for the single match.
  for (const [answer, text] of [
    [[], "No linked documents found."],
    [[{ formId: "a" }, { formId: "b" }], "Multiple linked documents found."],
  ] as const) {
    found.mockResolvedValueOnce(answer as never);
    await press(find("rows.1._link"));
    expect(ghost).toHaveBeenLastCalledWith(text);
  }
  found.mockResolvedValueOnce([{ formId: "a" }] as never);
  await press(find("rows.1._link"));
  // The empty name has dropped out of the key, which leaves one value.
  expect(found).toHaveBeenLastCalledWith([{ templateId: "t2", values: ["B"] }]);
  expect(panel.exit).toHaveBeenCalledExactlyOnceWith([{ type: "open", formId: "a" }]);
});

test("a data view opens for a document that the server knows", async () => {
  const link = {
    xtype: "vexo-formlink",
    itemId: "_link",
    linkType: "dataview",
    dataViewId: "v",
    dataViewName: "<b>",
  };
  // The check for a phantom comes before the search, so findFor needs no answer here.
  const isNew = openTestForm([link], { document: { phantom: true } });
  await press(isNew.find("_link"));
  expect(ghost).toHaveBeenLastCalledWith("Submit new form first.");

  const { find, panel, document } = openTestForm([link]);
  const dataView = new DataViewInfo({ dataViewId: "v", name: "Totals" });
  // The first press gets no data view and the second gets one, so a single link shows both
  // outcomes.
  vi.spyOn(DataViewInfo, "findFor").mockResolvedValueOnce([]).mockResolvedValueOnce([dataView]);
  await press(find("_link"));
  // The name is markup here to show that it reaches the message escaped.
  expect(ghost).toHaveBeenLastCalledWith("Data view '&lt;b&gt;' not accessible");
  await press(find("_link"));
  const inputs = { title: "Totals", dataView, formIds: [document.formId] };
  expect(panel.open).toHaveBeenCalledExactlyOnceWith("vexo-dataview-grid", inputs);
});

test("a shortcut shows what it leads to, fills it in and goes there", async () => {
  // The first colon of defaultValue ends the key and the rest is the value: "rooms.time:12:30"
  // writes "12:30" into the time of the button's own row.
  const shortcut = {
    xtype: "shortcut",
    itemId: "_go",
    destination: "rooms.details",
    voidColor: "grey",
    trackColor: "green",
    defaultValue: "rooms.time:12:30",
  };
  const details = { xtype: "container", itemId: "_details", key: "details", hidden: true };
  const rooms = {
    xtype: "dynamicpages",
    key: "rooms",
    rows: 2,
    items: [{ xtype: "page", items: [shortcut, { xtype: "timefield", key: "time" }, details] }],
  };
  const { find, document, panel, pages } = openTestForm([rooms]);
  const button = find("rooms.1._go");
  button.fire("afterrender");
  expect(button.get("iconColor")).toBe("grey");
  await press(button);
  expect([button.get("iconColor"), find("rooms.1.details").hidden]).toEqual(["green", false]);
  // Row 0 keeps null, as the button stands in row 1.
  expect([document.getValue("rooms.0.time"), document.getValue("rooms.1.time")]).toEqual([null, "12:30"]);
  const set = find<DynamicPages>("rooms");
  expect(set.activePage).toBe(set.children[1]);
  expect(panel.setCard).toHaveBeenCalledWith(pages.children[0]);

  // A value that is already there wins over the default: "09:15" isn't replaced by "12:30".
  const opened = openTestForm([rooms], { data: { "rooms.0.time": "09:15" } });
  await press(opened.find("rooms.0._go"));
  expect(opened.document.getValue("rooms.0.time")).toBe("09:15");

  // In a disabled form the shortcut is hidden as soon as it is rendered, without a press.
  const readOnly = openTestForm([rooms], { mode: "disabled" }).find("rooms.0._go");
  readOnly.fire("afterrender");
  expect(readOnly.hidden).toBe(true);
});

test.each([
  [{ xtype: "vexo-tagfield", key: "extra" }, "extra:Medium", ["Own"]],
  [{ xtype: "vexo-tagfield", key: "extra" }, "extra:Medium", []],
  [{ xtype: "textfield", key: "extra" }, "extra:None", ""],
  [{ xtype: "checkbox", key: "extra" }, "extra:true", false],
])(
  "a shortcut to %j with %s leaves it at %j when the document is open again",
  async (field, defaultValue, entered) => {
    const components = [
      { xtype: "shortcut", itemId: "_go", destination: "_box", defaultValue },
      { xtype: "container", itemId: "_box", hidden: true, items: [field] },
    ];
    const before = openTestForm(components);
    await press(before.find("_go"));
    // Without this check the test could pass although the first press had filled in nothing.
    expect(before.find<BaseField>("extra").isEmpty).toBe(false);
    // The user's own value comes after the default. It is flushed before the document is stored
    // and opened again, and the second press must leave it alone: a field that was emptied or
    // unchecked counts as answered, not as open to the default.
    before.find<BaseField>("extra").setValue(entered);
    before.form.flush();
    const after = openTestForm(components, { document: before.document.toStored() });
    await press(after.find("_go"));
    expect(after.find<BaseField>("extra").getValue()).toEqual(before.find<BaseField>("extra").getValue());
  },
);

test.each(["R", "Red"])("a shortcut that names %s fills in that item of a list", async (named) => {
  // The item can be named by its value "R" or by its text "Red"; either way "R" is stored and
  // "Red" is kept for display.
  const items = [{ id: "1", t: "Red", v: "R" }];
  Lists.loadData([{ id: "l", listId: "l", valueField: true, items }]);
  const { find, document } = openTestForm(
    [
      { xtype: "combo", key: "color", itemId: "_color" },
      { xtype: "shortcut", itemId: "_go", destination: "_box", defaultValue: `color:${named}` },
      { xtype: "container", itemId: "_box", hidden: true },
    ],
    { template: { lists: [{ key: "_color", type: "user", listId: "l" }] } },
  );
  await press(find("_go"));
  expect([document.getValue("color"), document.getValue("color-display")]).toEqual(["R", "Red"]);
});

const mergeResult = { form: {}, forms: [{}], createRemote: false };

test("a new document is made from the button's own row, or several from those that the user picks", async () => {
  const merge = vi.spyOn(FormService, "getMerge").mockResolvedValue(mergeResult as never);
  // Plays a user who agrees to the question about several documents.
  vi.spyOn(UI, "confirm").mockResolvedValue(true);
  const { find, panel, document } = openTestForm(
    [
      row({ xtype: "textfield", key: "no" }, { xtype: "mergeform", itemId: "_one" }),
      { xtype: "mergeform", itemId: "_batch", batchPluckKey: "rows" },
      { xtype: "mergeform", itemId: "_none", batchPluckKey: "others" },
    ],
    { mode: "disabled", data: { "rows.0.no": "A", "rows.1.no": "B" } },
  );
  const forms = [{ formId: document.formId, templateId: "t1" }];
  const mergeTemplates = [{ targetId: "r", templateId: "t1", action: 1, pluckKey: "rows" }];
  Templates.loadData([{ templateId: "t1", mergeTemplates }]);
  // No part has the key "others", so the handler stops before it asks for any options.
  await press(find("_none"), "mergeform");
  expect(ghost).toHaveBeenLastCalledWith("No rows found to select.");

  await press(find("rows.1._one"), "mergeform");
  expect(merge).toHaveBeenLastCalledWith(expect.objectContaining({ forms, plucks: ["rows.1."] }));
  expect(panel.openMerged).toHaveBeenCalledWith(mergeResult);

  // The dialog answers with the paths of two rows, which gives the number in the confirmation
  // below.
  panel.open.mockResolvedValueOnce(["rows.0.", "rows.1."]);
  await press(find("_batch"), "mergeform");
  expect(UI.confirm).toHaveBeenCalledWith("Please Confirm", "Create 2 new documents?");
  expect(panel.exit).toHaveBeenCalledWith([{ type: "newForm", mergeResult }]);
});

test("rows that a rule hides aren't offered as sources of new documents", async () => {
  const columns = [{ xtype: "gridcol", key: "article" }];
  const { find, panel } = openTestForm(
    [
      { xtype: "table", key: "lines", columns },
      { xtype: "mergeform", itemId: "_batch", batchPluckKey: "lines" },
    ],
    {
      mode: "disabled",
      data: { "lines.0.article": "Scrap", "lines.1.article": "Shirt" },
      template: {
        conditionalStyles: [
          { rule: '{lines.article} == "Scrap"', fields: ["lines."], style: {}, config: { hidden: true } },
        ],
      },
    },
  );
  const mergeTemplates = [{ targetId: "r", templateId: "t1", action: 1, pluckKey: "lines" }];
  Templates.loadData([{ templateId: "t1", mergeTemplates }]);
  await press(find("_batch"), "mergeform");
  // The hidden first row leaves a gap, so "Shirt" keeps its place 1.
  const offered = expect.objectContaining({ records: [undefined, { article: "Shirt" }] });
  expect(panel.open).toHaveBeenCalledWith("vexo-pluckmerge-dialog", offered);
});

test("a label shows the values of the button's own row", async () => {
  const print = { xtype: "printlabel", itemId: "_print", contentTpl: "No {rows.no}", pagesTotalKey: "boxes" };
  const { find, panel, document } = openTestForm(
    [{ xtype: "textfield", key: "boxes" }, row({ xtype: "textfield", key: "no" }, print)],
    { data: { "rows.1.no": "B" } },
  );
  // The presses clear one hurdle at a time: row 0 lacks the value for its text, row 1 has "No B"
  // but no number in boxes, and with "3" entered there the dialog opens. Exactly one call to open
  // shows that the first two presses opened nothing.
  await press(find("rows.0._print"), "printlabel");
  expect(ghost).toHaveBeenLastCalledWith("Input required fields first.");
  await press(find("rows.1._print"), "printlabel");
  expect(ghost).toHaveBeenLastCalledWith("Invalid number of pages to print.");
  find<BaseField>("boxes").enterText("3");
  await press(find("rows.1._print"), "printlabel");
  const inputs = expect.objectContaining({ form: document, labelContent: "No B", pagesTotal: 3 });
  expect(panel.open).toHaveBeenCalledExactlyOnceWith("printlabel-dialog", inputs);
});
