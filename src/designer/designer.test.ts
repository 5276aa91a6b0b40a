import { expect, onTestFinished, test, vi } from "vitest";
import { handleErrorsWith } from "../base/events/raise";
import { separators } from "../base/numbers/numberFormat";
import { app } from "../core/app";
import { DataViewLists } from "../data/dataViews/DataViewLists";
import { FileService } from "../data/files/FileService";
import { UnreadablePictureError } from "../data/files/UnreadablePictureError";
import { Lists } from "../data/lists/Lists";
import { TemplateService } from "../data/templates/TemplateService";
import { formController } from "../forms/runtime/FormController";
import type { Hit } from "../ui/grid/GridEvents";
import { pageSize } from "../ui/pageSize";
import { UI } from "../ui/UI";
import { propertyCatalog } from "./catalog/propertyCatalog";
import type { FormEditorNode } from "./page/FormEditorNode";
import { ListSelectorController } from "./pickers/ListSelectorController";
import type { Choice } from "./pickers/PickerController";
import type { FormEditorController } from "./structure/FormEditorController";
import { drop, edit, openDesigner, pageOf, tool } from "./testing/openDesigner";

const text = (key: string, settings: object = {}) => ({ xtype: "textfield", key, ...settings });

function click({ inspector }: FormEditorController, record: FormEditorNode, column: string): void {
  inspector.events.fire("click", { record, column: inspector.columns.find(column) } as Hit<FormEditorNode>);
}

test("every page is shown; who only looks gives the lock back", async () => {
  const { designer, template, unlock } = openDesigner([
    pageOf([text("a")], { skip: true }),
    pageOf([], { itemId: "_two" }),
  ]);
  expect(designer.tree.root.itemId).toBe("_page");
  designer.canvas.setCard(1);
  expect([designer.tree.root.itemId, designer.properties.title]).toEqual(["_two", 'Properties of "Page"']);
  designer.end();
  await vi.waitFor(() => expect(unlock).toHaveBeenCalledWith(template));
  expect(template.dirty).toBe(false);
});

test("a template that another tab has uploaded is locked again: it is still open here", async () => {
  const lock = vi.spyOn(TemplateService, "lock").mockResolvedValue();
  const { template } = openDesigner([pageOf([])], { lockedBy: "me", lastChange: "1" });
  template.set({ lastChange: "2", lockedBy: undefined });
  await vi.waitFor(() => expect(lock).toHaveBeenCalledExactlyOnceWith(template));
});

test("the side panels take turns where a page has no room for both", () => {
  const { width } = pageSize;
  onTestFinished(() => {
    pageSize.width = width;
  });
  const { editor, properties } = openDesigner([pageOf([])]);
  const shown = () => [editor.region, properties.region].map(({ collapsed }) => !collapsed);
  expect(shown()).toEqual([true, true]);
  pageSize.width = 820;
  expect(shown()).toEqual([true, false]);
  properties.region.toggle();
  expect(shown()).toEqual([false, true]);
});

test("a new template gets a page, and the toolbox fills it", () => {
  const { designer, editor, template, items, notices } = openDesigner([]);
  drop(editor, tool(editor, "checkboxgroup"));
  drop(editor, tool(editor, "container"), editor.selected[0], "before");
  drop(editor, tool(editor, "numberfield"), editor.selected[0]);
  drop(editor, tool(editor, "gridcol"));
  expect(notices).toHaveBeenCalledExactlyOnceWith("Drop not possible here.");
  expect(template.pages).toMatchObject([{ caption: "Page 1" }]);
  expect(items()).toMatchObject([{ items: [{ key: "b" }] }, { items: [{ xtype: "checkbox", key: "a" }] }]);
  expect(template.keyMap.map(({ key }) => key)).toEqual(["b", "a"]);
  expect(designer.canvas.activePage?.all().map(({ type }) => type)).toEqual([
    "container",
    "numberfield",
    "checkboxgroup",
    "checkbox",
  ]);
});

test("Enter in the toolbox adds a component inside the selected one, or behind it", () => {
  const { editor, items } = openDesigner([]);
  for (const xtype of ["numberfield", "container", "textfield", "datefield"]) {
    editor.toolbox.focus.set({ row: tool(editor, xtype) });
    for (const repeat of [false, true]) {
      const event = new Event("keydown", { cancelable: true });
      editor.toolbox.events.fire("key", Object.assign(event, { key: "Enter", repeat }) as KeyboardEvent);
    }
  }
  expect(items()).toMatchObject([
    { xtype: "numberfield" },
    { xtype: "container", items: [{ xtype: "textfield" }, { xtype: "datefield" }] },
  ]);
});

test("list and source stay with a field that is moved or gets another key", async () => {
  const table = { xtype: "table", key: "t", columns: [{ xtype: "listcol", key: "c" }] };
  const lists = ["_a", "_c"].map((key) => ({ key, listId: "countries", type: "default" }));
  const { editor, template, node } = openDesigner(
    [pageOf([{ xtype: "combo", key: "a" }, { xtype: "dynamicpanel", key: "d" }, table, text("s")])],
    { lists, repeaters: [{ from: "s", to: ["a", "t.c"] }] },
  );
  drop(editor, node("_a"), node("_d"));
  await Promise.resolve();
  expect(edit(editor, node("_c"), "ownKey", "z")).toBe(false);
  editor.rawSettingsEnabled = true;
  edit(editor, node("_c"), "ownKey", "z");
  expect(template.keyMap.filter((row) => row.listReference).map(({ key }) => key)).toEqual(["d.a", "t.z"]);
  expect(template.repeaters).toEqual([{ from: "s", to: ["d.a", "t.z"] }]);
});

test("what names a field follows it when it is moved or gets another key", () => {
  const columns = [{ xtype: "numbercol", key: "c", summaryType: "sum" }];
  const label = { xtype: "label", text: "Hint" };
  const jump = { xtype: "shortcut", destination: "t.", defaultValue: "a:12:30" };
  const set = { xtype: "page", itemId: "_set", caption: "{Counter}: {p.n}", items: [text("n")] };
  const { designer, editor, template, node, items } = openDesigner(
    [
      pageOf([text("a"), text("b"), { xtype: "table", key: "t", columns, group: "c" }, jump]),
      pageOf([{ xtype: "dynamicpanel", key: "d", items: [label] }], { itemId: "_two" }),
      pageOf([{ xtype: "dynamicpages", key: "p", items: [set] }], { itemId: "_three" }),
    ],
    {
      titleTpl: "{b} {t.c}+ {a}",
      thumbnailKey: "a",
      calculations: [
        { type: "variable", display: "{v}", formula: "{t-c-sum} + {t.0.c} + {a-display}" },
        { display: "{b}", formula: "{v}" },
      ],
      conditionalStyles: [{ rule: "{a} > {v}", fields: ["a", "t.", "_label"], style: {}, config: {} }],
      defaultData: [{ name: "", data: [{ k: "t.1.c", v: 1 }] }],
      translations: {
        de: [
          { k: "a", tr: { fieldLabel: "A" } },
          { k: "d._label", tr: { text: "Hinweis" } },
          { k: "p._set", tr: { caption: "Satz {p.n}" } },
        ],
      },
    },
  );
  editor.rawSettingsEnabled = true;
  for (const [itemId, key] of [
    ["_a", "v1"],
    ["_c", "z"],
    ["_t", "w"],
  ])
    edit(editor, node(itemId), "ownKey", key);
  designer.canvas.setCard(2);
  edit(editor, node("_n"), "ownKey", "m");
  edit(editor, node("_p"), "ownKey", "q");
  expect(items().slice(2)).toMatchObject([{ group: "z" }, { destination: "w.", defaultValue: "v1:12:30" }]);
  expect(items(2)[0].items).toMatchObject([{ caption: "{Counter}: {q.m}" }]);
  expect(template).toMatchObject({
    titleTpl: "{b} {w.z}+ {v1}",
    thumbnailKey: "v1",
    calculations: [{ display: "{v}", formula: "{w-z-sum} + {w.0.z} + {v1-display}" }, { formula: "{v}" }],
    conditionalStyles: [{ rule: "{v1} > {v}", fields: ["v1", "w.", "_label"] }],
    defaultData: [{ data: [{ k: "w.1.z" }] }],
    translations: {
      de: [{ k: "v1" }, { k: "d._label" }, { k: "q._set", tr: { caption: "Satz {q.m}" } }],
    },
  });
});

test("what goes by an answer follows the name that its radio button gets", () => {
  const answers = ["Rejected", "Don't know"].map((keyName, at) => ({
    xtype: "radio",
    key: `r${at}`,
    keyName,
  }));
  const group = { xtype: "radiogroup", key: "result", shallow: true, items: answers };
  const jump = { xtype: "shortcut", destination: "a", defaultValue: "result:Rejected" };
  const styleFor = (rule: string) => ({ rule, fields: ["result"], style: {}, config: {} });
  const { editor, template, node, items } = openDesigner([pageOf([text("a"), group, jump])], {
    calculations: [{ display: "{a}", formula: "{result} !== 'Rejected' && {a} != 'Rejected'" }],
    conditionalStyles: ["value == 'Rejected'", '"Don\'t know" == {result}', "any({result}, 'Rejected')"].map(
      styleFor,
    ),
    defaultData: [{ name: "", data: ["result", "a"].map((k) => ({ k, v: "Rejected" })) }],
  });
  edit(editor, node("_r0"), "keyName", "Buyer's no");
  for (const name of ["", "Open"]) edit(editor, node("_r1"), "keyName", name);
  expect(items()[2]).toMatchObject({ defaultValue: "result:Buyer's no" });
  expect(template).toMatchObject({
    calculations: [{ formula: "{result} !== 'Buyer\\'s no' && {a} != 'Rejected'" }],
    conditionalStyles: ["value == 'Buyer\\'s no'", '"Open" == {result}', "any({result}, 'Buyer\\'s no')"].map(
      styleFor,
    ),
    defaultData: [{ data: [{ v: "Buyer's no" }, { v: "Rejected" }] }],
  });
});

test("the answer of a new radio button is its label, by which rules ask for it; older buttons go on having none", () => {
  const group = {
    xtype: "radiogroup",
    key: "result",
    shallow: true,
    items: [{ xtype: "radio", key: "old" }],
  };
  const { editor, properties, template, node, select, items } = openDesigner([pageOf([group])], {
    conditionalStyles: [{ rule: "{result} == 'Not OK'", fields: ["a"], style: {}, config: {} }],
  });
  const answers = () => items()[0].items?.map(({ inputValue }) => inputValue);
  for (const label of ["OK", "<b>Not OK</b>", "OK"]) {
    drop(editor, tool(editor, "radio"), node("_result"));
    properties.setProperty("boxLabel", label);
  }
  expect(answers()).toEqual([undefined, "OK", "Not OK", items()[0].items?.[3].key]);
  select(items()[0].items![2].itemId!);
  properties.setProperty("boxLabel", "Bad");
  expect(answers()?.[2]).toBe("Bad");
  expect(template.conditionalStyles[0].rule).toBe("{result} == 'Bad'");
});

test("a radio button can't be labelled like another one, as if their order changed: that would turn all answers round", () => {
  const items = ["OK", "Defect"].map((boxLabel, at) => ({ xtype: "radio", key: `r${at}`, boxLabel }));
  const group = { xtype: "radiogroup", key: "state", shallow: true, items };
  const { properties, template, select, notices } = openDesigner([pageOf([group])]);
  const { grid, properties: rows } = properties.sheet;
  const change = (label: string) =>
    grid.editing.change(rows.find("boxLabel")!, grid.columns.find("value")!, label);
  select("_r0");
  expect([change("Defect"), template.dirty, notices.mock.calls.length]).toEqual([false, false, 1]);
  expect([change("Good"), template.dirty, notices.mock.calls.length]).toEqual([true, true, 1]);
});

test.each([
  [
    "exchange their names",
    [
      ["_r0", "No"],
      ["_r1", "Yes"],
    ],
    ["No", "Yes"],
  ],
  [
    "share one by mistake",
    [
      ["_r1", "Yes"],
      ["_r1", "Never"],
    ],
    ["Yes", "Never"],
  ],
])("formulas tell radio buttons apart that %s", (_, edits, [yes, no]) => {
  const items = ["Yes", "No"].map((keyName, at) => ({ xtype: "radio", key: `r${at}`, keyName }));
  const formulaFor = (first: string, second: string) =>
    `{result} == '${first}' ? 1 : {result} == '${second}' ? 2 : 3`;
  const { editor, template, node } = openDesigner(
    [pageOf([{ xtype: "radiogroup", key: "result", shallow: true, items }])],
    { calculations: [{ display: "{a}", formula: formulaFor("Yes", "No") }] },
  );
  for (const [button, name] of edits) edit(editor, node(button), "keyName", name);
  expect(template.calculations[0].formula).toBe(formulaFor(yes, no));
});

test("a rule for several questions goes on asking each for its own answer", () => {
  const questions = ["a", "b", "c"];
  const group = (key: string) => ({
    ...{ xtype: "radiogroup", key, shallow: true },
    items: [{ xtype: "radio", key: `${key}no`, keyName: "No" }],
  });
  const style = { style: { color: "red" }, config: {} };
  const { editor, template, node } = openDesigner([pageOf(questions.map(group))], {
    conditionalStyles: [{ ...style, rule: "value == 'No'", fields: questions }],
  });
  edit(editor, node("_bno"), "keyName", "Bad");
  expect(template.conditionalStyles).toEqual([
    { ...style, rule: "value == 'No'", fields: ["a", "c"] },
    { ...style, rule: "value == 'Bad'", fields: ["b"] },
  ]);
  for (const key of ["a", "c"]) edit(editor, node(`_${key}no`), "keyName", "Bad");
  expect(template.conditionalStyles).toEqual([{ ...style, rule: "value == 'Bad'", fields: ["a", "c", "b"] }]);
});

test("every property that is called a key follows its field", () => {
  const called = Object.keys(propertyCatalog).filter(
    (name) => /Key$/.test(propertyCatalog[name].displayName ?? "") && !name.startsWith("editor_"),
  );
  const settings = (key: string) => Object.fromEntries(called.map((name) => [name, key]));
  const { editor, node, items } = openDesigner([
    pageOf([text("a")]),
    pageOf([{ xtype: "label", ...settings("a") }], { itemId: "_two" }),
  ]);
  editor.rawSettingsEnabled = true;
  edit(editor, node("_a"), "ownKey", "z");
  expect(called).toContain("destination");
  expect(items(1)).toMatchObject([settings("z")]);
});

test("fields exchange their keys by way of one in use, and what names them goes on meaning them", () => {
  const { editor, template, node } = openDesigner([pageOf([text("a"), text("b")])], {
    titleTpl: "{a} - {b}",
    repeaters: [{ from: "a", to: ["b"] }],
    defaultData: [{ name: "", data: [{ k: "a", v: 1 }] }],
  });
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  editor.rawSettingsEnabled = true;
  const named = () => [template.titleTpl, template.repeaters[0].from, template.defaultData[0].data[0].k];
  edit(editor, node("_a"), "ownKey", "b");
  expect(alert).toHaveBeenCalledOnce();
  expect(named()).toEqual(["{a} - {b}", "a", "a"]);
  edit(editor, node("_b"), "ownKey", "a");
  expect(named()).toEqual(["{b} - {a}", "b", "b"]);
  edit(editor, node("_a"), "ownKey", "a");
  edit(editor, node("_a"), "ownKey", "c");
  expect(named()).toEqual(["{c} - {a}", "c", "c"]);
});

test("a field that takes the key of a deleted one keeps its own first value", () => {
  const data = [
    { k: "a", v: 1 },
    { k: "b", v: 2 },
    { k: "b-display", v: "Square" },
  ];
  const opened = openDesigner([pageOf([text("a")])], { defaultData: [{ name: "", data }] });
  opened.editor.rawSettingsEnabled = true;
  edit(opened.editor, opened.node("_a"), "ownKey", "b");
  expect(opened.template.defaultData[0].data).toEqual([{ k: "b", v: 1 }]);
});

test.each<[string, (opened: ReturnType<typeof openDesigner>) => Promise<void>]>([
  [
    "copied, pasted and deleted",
    async ({ designer, editor, select }) => {
      designer.canvas.setCard(1);
      select("_b");
      editor.pasteNodes({ keepIdentity: true });
      designer.canvas.setCard(0);
      select("_a");
      await editor.removeNodes();
    },
  ],
  [
    "cut and pasted",
    async ({ designer, editor, select }) => {
      await editor.removeNodes();
      designer.canvas.setCard(1);
      select("_b");
      editor.pasteNodes({ keepIdentity: true });
    },
  ],
  [
    "copied and pasted, and its page removed",
    async ({ designer, editor, select }) => {
      designer.canvas.setCard(1);
      select("_b");
      editor.pasteNodes({ keepIdentity: true });
      designer.canvas.setCard(0);
      await designer.removePage();
    },
  ],
])("what names a field follows it to another page when it is %s", async (_, move) => {
  const onSecond = [
    { xtype: "dynamicpanel", key: "d", items: [text("b")] },
    { xtype: "barcode", destination: "a" },
    { xtype: "vexo-formlink", foreignKeyTpl: "{a}, {b}" },
    { xtype: "combo", key: "c", dataListT: "a" },
    { xtype: "table", key: "t", columns: [{ xtype: "listcol", key: "e", editor: { dataListT: "a" } }] },
    { xtype: "combo", key: "f", dataListT: "a", list: "View" },
  ];
  const opened = openDesigner([pageOf([text("a")]), pageOf(onSecond, { itemId: "_two" })], {
    calculations: [{ display: "{b}", formula: "{a} * 2" }],
    repeaters: [{ from: "a", to: ["d.b"] }],
    lists: [{ key: "_f", listId: "v", type: "dataview" }],
    attachments: [{ name: "Plan", keys: ["a"] }],
  });
  const { designer, editor, template, select, node } = opened;
  select("_a");
  editor.copyNodes();
  await move(opened);
  expect(template).toMatchObject({
    calculations: [{ formula: "{d.a} * 2" }],
    repeaters: [{ from: "d.a" }],
    attachments: [{ keys: ["d.a"] }],
  });
  expect(template.pages.at(-1)?.items?.slice(1)).toMatchObject([
    { destination: "d.a" },
    { foreignKeyTpl: "{d.a}, {b}" },
    { dataListT: "d.a" },
    { columns: [{ editor: { dataListT: "d.a" } }] },
    { dataListT: "a" }, // a column of the data view
  ]);
  // The next change of the page keeps what has followed.
  designer.canvas.setCard(template.pages.length - 1);
  expect(node("_barcode").configs.destination).toBe("d.a");
});

test("flags reach the fields that may have them, and outlast a change of page", () => {
  const group = {
    xtype: "radiogroup",
    key: "g",
    keyName: "G",
    shallow: true,
    items: [{ xtype: "radio", key: "r", keyName: "R" }],
  };
  const box = {
    xtype: "container",
    items: [text("a", { keyName: "A" }), text("b"), text("c", { keyName: "C" }), group],
  };
  const { designer, editor, node, notices, select } = openDesigner(
    [pageOf([box]), pageOf([], { itemId: "_two" })],
    {
      repeaters: [{ from: "a", to: ["c"] }],
    },
  );
  const indexed = () => designer.tree.nodes.filter((each) => each.indexed).map(({ ownKey }) => ownKey);
  select("_c");
  click(editor, node("_container"), "indexed");
  click(editor, node("_a"), "export");
  expect(edit(editor, node("_a"), "keyName", "")).toBe(false);
  expect(notices.mock.calls.flat()).toEqual([
    "Checked fields including their parents must have a name.",
    "Fields with source key cannot be indexed.",
    "Fields marked for export must have a name defined.",
  ]);
  designer.canvas.setCard(1);
  designer.canvas.setCard(0);
  expect(indexed()).toEqual(["a", "g"]);
  click(editor, node("_container"), "indexed");
  expect(indexed()).toEqual([]);
});

test("an edit reaches all selected components, and the canvas keeps its rules", () => {
  const conditionalStyles = [{ rule: "1", fields: ["a"], style: { color: "red" }, config: {} }];
  const { designer, properties, template, select, items, notices } = openDesigner(
    [pageOf([text("a"), text("b"), text("c", { keyName: "Third" })])],
    { conditionalStyles },
  );
  const set = (name: string, value: unknown) => {
    const { grid, properties: rows } = properties.sheet;
    grid.editing.change(rows.find(name)!, grid.columns.find("value")!, value);
  };
  select("_a", "_b");
  set("tooltip", "");
  expect(template.dirty).toBe(false);
  set("multiline", true);
  set("fieldLabel", "Both");
  set("source", "Thrid");
  expect(notices).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("Thrid"));
  set("source", "Third");
  expect(items()).toMatchObject([
    { xtype: "textarea", fieldLabel: "Both" },
    { xtype: "textarea" },
    { xtype: "textfield" },
  ]);
  expect(designer.canvas.activePage?.children[0].conditionalStyle).toEqual({ color: "red" });
  select("_a");
  set("source", "");
  expect(template.repeaters).toEqual([{ from: "c", to: ["b"] }]);
  select("_c");
  expect(properties.sheet.getSource()).toMatchObject({ fieldLabel: null, multiline: null });
});

test("what is being typed when another component is picked belongs to the one before", () => {
  const { properties, select, items } = openDesigner([pageOf([text("a"), text("b")])]);
  const { grid, properties: rows } = properties.sheet;
  select("_a");
  grid.editing.start(rows.find("fieldLabel")!, grid.columns.find("value")!);
  grid.editing.edit?.field.enterText("Weight");
  select("_b");
  expect(items()).toMatchObject([{ fieldLabel: "Weight" }, { key: "b" }]);
  expect(properties.sheet.getSource()).toMatchObject({ fieldLabel: null });
});

test("a box has room for what is in it in every layout, until its designer sets another", () => {
  const { editor, properties, node, select, items } = openDesigner([pageOf([])]);
  drop(editor, tool(editor, "container"));
  const spacing = () => {
    const [{ defaults, layout }] = items();
    return { defaults, layout };
  };
  properties.setProperty("layout_type", "hbox");
  expect(spacing()).toEqual({
    defaults: { margin: "0 10 10 0" },
    layout: { type: "hbox", padding: "10 0 0 10" },
  });
  properties.setProperty("layout_type", "grid");
  expect(spacing()).toEqual({ defaults: undefined, layout: { type: "grid", padding: "10", gap: "10 20" } });
  properties.setProperty("layout_gap", "4");
  properties.setProperty("layout_type", "vbox");
  expect(spacing()).toEqual({ defaults: undefined, layout: { type: "vbox", padding: "10" } });

  // Where components can stand anywhere, those that are there already don't lie on each other.
  drop(editor, tool(editor, "label"), node(String(items()[0].itemId)));
  drop(editor, tool(editor, "label"), node(String(items()[0].itemId)));
  select(String(items()[0].itemId));
  properties.setProperty("layout_type", "absolute");
  expect(items()[0]).toMatchObject({
    height: 70,
    items: [
      { x: 10, y: 10 },
      { x: 10, y: 19 },
    ],
  });
  properties.setProperty("layout_type", "vbox");
  expect(items()[0]).not.toHaveProperty("height");
});

test.each([["c"], ["Size"], ["In cm"]])("a table is grouped by the column that is typed as %j", (typed) => {
  const column = { xtype: "gridcol", key: "c", keyName: "Size", text: "In cm" };
  const { properties, select, items } = openDesigner([
    pageOf([{ xtype: "table", key: "t", columns: [{ xtype: "gridcol", key: "b", text: "c" }, column] }]),
  ]);
  select("_t");
  properties.setProperty("group", typed);
  expect(items()[0].group).toBe("c");
});

test.each([
  ["a:1,234", "a:1.234"],
  ["v:Good", "r:true"],
  ["b:12:30", "b:12:30"],
  ["c:yes", "c:true"],
  ["d:1.3.2026", "d:2026-03-01"],
])("what a shortcut fills in is typed as %j, and means the same to everybody", (typed, stored) => {
  onTestFinished(() => void Object.assign(separators, { decimal: ".", thousands: "," }));
  Object.assign(separators, { decimal: ",", thousands: "." });
  const radio = { xtype: "radio", key: "r", boxLabel: "Good" };
  const { properties, select, items } = openDesigner([
    pageOf([
      { xtype: "shortcut" },
      { xtype: "numberfield", key: "a", decimalPrecision: 3 },
      { xtype: "textfield", key: "b" },
      { xtype: "checkbox", key: "c" },
      { xtype: "datefield", key: "d" },
      { xtype: "radiogroup", key: "v", shallow: true, items: [radio] },
    ]),
  ]);
  select("_shortcut");
  properties.setProperty("defaultValue", typed);
  expect(items()[0].defaultValue).toBe(stored);
});

test.each([
  ["dataListT", "Samples.Sample", "c.d"],
  ["dataListT", "c.d", "c.d"],
  ["dataListT", "Samples.Smaple", "Samples.Smaple", 'There is no field "Samples.Smaple".'],
  ["destination", "Samples.", "c."],
  ["defaultValue", "Town:Porto", "t:Porto"],
])("where the setting %s names a field, %j means %j", (setting, typed, stored, ...notice) => {
  const columns = [{ xtype: "numbercol", key: "d", keyName: "Sample" }];
  const { properties, select, items, notices } = openDesigner([
    pageOf([
      { xtype: setting === "dataListT" ? "combo" : "shortcut", key: "a" },
      { xtype: "table", key: "c", keyName: "Samples", columns },
      text("t", { keyName: "Town" }),
    ]),
  ]);
  select("_a");
  properties.setProperty(setting, typed);
  expect([items()[0][setting], notices.mock.calls.flat()]).toEqual([stored, notice]);
});

test("a drag moves the selection by one offset, or only the component that isn't in it", () => {
  const page = pageOf([text("a", { x: 10, y: 10 }), text("b", { x: 100 }), text("c")], {
    layout: { type: "absolute" },
  });
  const { designer, select, items } = openDesigner([page]);
  const [a, b, c] = designer.canvas.activePage!.children;
  select("_a", "_b");
  designer.onDrag(a, { x: 36, y: 19 }, { x: 10, y: 10 }, { ctrlKey: true, metaKey: false });
  designer.onDrag(c, { x: 36, y: -20 }, { x: 0, y: 0 }, { ctrlKey: false, metaKey: false });
  expect(items().map(({ x, y }) => [x, y])).toEqual([
    [35, 20],
    [125, 10],
    [40, undefined],
  ]);
  expect(b.get("x")).toBe(125);
});

test("components are copied, converted and removed", async () => {
  const list = { xtype: "combo", key: "a", keyName: "A", list: "Countries", indexed: true };
  const lists = [{ key: "_a", listId: "countries", type: "default" }];
  const { editor, template, select, items, notices } = openDesigner(
    [pageOf([list, { xtype: "textarea", key: "b" }])],
    { lists },
  );
  select("_a");
  editor.copyNodes();
  editor.pasteNodes();
  expect(items()[1]).toEqual({ xtype: "combo", itemId: expect.not.stringMatching(/^_a$/), key: "c" });
  select("_a");
  await editor.removeNodes();
  expect(template.lists).toEqual([]);
  editor.pasteNodes({ keepIdentity: true });
  expect(items()[2]).toEqual({ xtype: "combo", itemId: "_a", key: "a", keyName: "A", list: "Countries" });
  expect(template.lists).toEqual(lists);
  editor.switchComponents("textfield");
  expect(items()[2]).not.toHaveProperty("list");
  expect([template.lists, template.keyMap.filter((row) => row.listReference)]).toEqual([[], []]);

  select("_b");
  editor.switchComponents("label");
  expect(notices).toHaveBeenLastCalledWith("Old and new component must have data keys.");
  editor.switchComponents("combo");
  editor.setConfigAllFields("allowBlank", false);
  expect(items()[1]).toMatchObject({ xtype: "multilinecombo", key: "b", allowBlank: false });
  expect(template.pages[0]).not.toHaveProperty("allowBlank");
});

test("a deletion leaves nothing selected, and only that of the page takes everything", async () => {
  const { editor, select, items, notices, questions } = openDesigner([pageOf([text("a"), text("b")])]);
  select("_b");
  await editor.removeNodes();
  await editor.removeNodes();
  expect(notices).toHaveBeenLastCalledWith("Select component(s).");
  expect(items()).toMatchObject([{ key: "a" }]);
  select("_page");
  await editor.removeNodes();
  expect(questions).toHaveBeenLastCalledWith('Delete everything on "One"?', expect.any(String));
  expect(items()).toEqual([]);
});

test("who deletes a field, or its page, is told which results need it, or its total", async () => {
  const column = { xtype: "numbercol", key: "c", summaryType: "sum" };
  const fields = [..."abde"].map((key) => ({ ...text(key), fieldLabel: `Label ${key}` }));
  const { designer, editor, select, questions } = openDesigner(
    [pageOf([...fields, { xtype: "table", key: "t", columns: [column] }, text("a-b")]), pageOf([text("f")])],
    {
      calculations: [
        { display: "{b}", formula: "{a} * 2" },
        { display: "{d}", formula: "{t-c-sum} + {a-b}" },
        { display: "{e}", formula: "{t.0.c} - {a}" },
        { display: "{f}", formula: "{d}" },
      ],
    },
  );
  questions.mockResolvedValue(false);
  const told = async (...ids: string[]) => {
    select(...ids);
    await editor.removeNodes();
    return questions.mock.lastCall?.[1].split("<br><br>")[1];
  };
  expect(await told("_a")).toBe("Without it, these results are wrong: Label b, Label e.");
  expect(await told("_a", "_b")).toBe("Without it, these results are wrong: Label e.");
  expect(await told("_c")).toBe("Without it, these results are wrong: Label d, Label e.");
  expect(await told("_b")).toBeUndefined();
  await designer.removePage();
  expect(questions.mock.lastCall?.[1]).toMatch(/ wrong: f\.$/);
});

test("a component is selected as long as it is seen, and acted upon once with the box around it", () => {
  const box = { xtype: "container", layout: { type: "absolute" }, items: [text("a")] };
  const { designer, editor, properties, node, select, items } = openDesigner([
    pageOf([box, text("b")], { layout: { type: "absolute" } }),
  ]);
  select("_container", "_a");
  const [shown] = designer.canvas.activePage!.children;
  designer.onDrag(shown, { x: 20, y: 20 }, { x: 0, y: 0 }, { ctrlKey: false, metaKey: false });
  expect([node("_container"), node("_a")].map(({ configs }) => configs.x)).toEqual([20, undefined]);
  editor.copyNodes();
  editor.pasteNodes();
  expect(items().map(({ xtype }) => xtype)).toEqual(["container", "container", "textfield"]);

  select("_a");
  editor.inspector.rows.close(node("_container"));
  expect(editor.selected).toEqual([]);
  select();
  properties.setProperty("tooltip", "For nobody");
  expect(JSON.stringify(items())).not.toContain("For nobody");
});

test("what names a field that is copied along means its copy", () => {
  const table = { xtype: "table", key: "t", group: "c", columns: [{ xtype: "gridcol", key: "c" }] };
  const { editor, select, items } = openDesigner([
    pageOf([
      { xtype: "container", items: [table, text("a")] },
      { xtype: "addbutton", destination: "t" },
      { xtype: "printlabel", contentTpl: "{a} {o}" },
      text("o"),
    ]),
  ]);
  select("_container", "_addbutton", "_printlabel");
  editor.copyNodes();
  select();
  editor.pasteNodes();
  const [{ items: [copy, field] = [] }, button, label] = items().slice(4);
  expect(copy).toMatchObject({ key: "b", group: "d", columns: [{ key: "d" }] });
  expect([button.destination, label.contentTpl]).toEqual(["b", `{${field.key}} {o}`]);
});

test("what names a field's value still finds it once the field is of another kind", async () => {
  const { editor, template, select, items } = openDesigner(
    [pageOf([{ xtype: "combo", key: "a" }, { xtype: "printlabel", contentTpl: "{a-display}" }, text("b")])],
    {
      titleTpl: "{a}",
      calculations: [{ display: "{b}", formula: "{a-display} + {a}" }],
      defaultData: [{ name: "Set", data: [{ k: "a", v: "CO" }] }],
    },
  );
  select("_a");
  const named = async (xtype: string) => {
    await editor.switchComponents(xtype);
    return [items()[1].contentTpl, template.titleTpl, template.calculations[0].formula];
  };
  expect(await named("vexo-tagfield")).toEqual(["{a._-display}", "{a._}", "{a._-display} + {a._}"]);
  expect(template.defaultData[0].data).toEqual([{ k: "a.0._", v: "CO" }]);
  expect(await named("combo")).toEqual(["{a-display}", "{a}", "{a-display} + {a}"]);
  expect(await named("textfield")).toEqual(["{a-display}", "{a}", "{a-display} + {a}"]);
  expect(template.isValidFormulaVariable("a-display")).toBe(true);
});

test("what names a deleted field finds the one of another kind that takes its key, also days later", () => {
  const titleTpl = "{a-display}, {b._}";
  const fields = [{ xtype: "vexo-tagfield", key: "d" }, text("e")];
  const { editor, template, node } = openDesigner([pageOf(fields)], { titleTpl });
  editor.rawSettingsEnabled = true;
  edit(editor, node("_d"), "ownKey", "a");
  edit(editor, node("_e"), "ownKey", "b");
  expect(template.titleTpl).toBe("{a._-display}, {b}");
});

test.each([
  ["a list for several choices", { xtype: "combo" }, "vexo-tagfield", false],
  ["several choices for a list", { xtype: "vexo-tagfield" }, "combo", true],
  ["a photo for a text", { xtype: "photofield" }, "textfield", true],
  ["a photo for a sketch", { xtype: "photofield" }, "canvas", false],
  ["a sketch for a photo", { xtype: "canvas" }, "photofield", true],
  ["a number for a text", { xtype: "numberfield" }, "textfield", false],
  ["a text for a number", { xtype: "textfield" }, "numberfield", true],
  ["buttons for a list", { xtype: "radiogroup", items: [{ xtype: "radio", key: "b" }] }, "combo", true],
  [
    "buttons that may have got their names later for a list",
    { xtype: "radiogroup", items: [{ xtype: "radio", key: "b", keyName: "Yes" }] },
    "combo",
    true,
  ],
  [
    "buttons that have always been answers for a list",
    { xtype: "radiogroup", items: [{ xtype: "radio", key: "b", inputValue: "Yes" }] },
    "combo",
    false,
  ],
  ["a list for a text", { xtype: "combo" }, "textfield", false],
  ["a list with short values for a text", { xtype: "combo", itemId: "_short" }, "textfield", true],
  [
    "a list with short values for several choices",
    { xtype: "combo", itemId: "_short" },
    "vexo-tagfield",
    false,
  ],
  ["a photo for a label, which is refused", { xtype: "photofield" }, "label", false],
])("who changes %s is asked where documents lose a value from sight", async (_, field, xtype, isAsked) => {
  Lists.loadData([{ listId: "suppliers", valueField: true }]);
  onTestFinished(() => Lists.reset());
  const { editor, select, items, questions } = openDesigner(
    [pageOf([{ itemId: "_a", ...field, key: "a" }])],
    {
      lists: [{ key: "_short", listId: "suppliers", type: "user" }],
    },
  );
  const before = items();
  questions.mockResolvedValueOnce(false);
  select(before[0].itemId!);
  await editor.switchComponents(xtype);
  expect(questions).toHaveBeenCalledTimes(Number(isAsked));
  if (isAsked) expect(items()).toEqual(before);
});

test.each([
  ["_a", "_d", true],
  ["_b", "_page", true],
  ["_box", "_d", true],
  ["_a", "_box", false],
  ["_label", "_d", false],
])("who moves %s to %s is asked where documents lose a value from sight", async (moved, to, isAsked) => {
  const box = { xtype: "container", itemId: "_box", items: [text("c")] };
  const repeated = { xtype: "dynamicpanel", key: "d", items: [text("b")] };
  const items = [text("a"), box, { xtype: "label" }, repeated];
  const { editor, template, node, questions } = openDesigner([pageOf(items, { itemId: "_page" })]);
  const before = template.pages;
  questions.mockResolvedValueOnce(false);
  drop(editor, node(moved), node(to));
  await Promise.resolve();
  expect(questions).toHaveBeenCalledTimes(Number(isAsked));
  expect(template.pages === before).toBe(isAsked);
});

test("who moves or converts a field of a template that was never uploaded isn't asked: it has no documents", async () => {
  const page = pageOf([text("a"), { xtype: "dynamicpanel", key: "d" }]);
  const { editor, select, node, questions } = openDesigner([page], { phantom: true });
  select("_a");
  await editor.switchComponents("numberfield");
  drop(editor, node("_a"), node("_d"));
  expect([node("_a").xtype, node("_a").dataKey]).toEqual(["numberfield", "d.a"]);
  expect(questions).not.toHaveBeenCalled();
});

test("a component becomes none that can't hold what is in it", async () => {
  const { editor, select, items, notices } = openDesigner([
    pageOf([
      { xtype: "dynamicpanel", key: "d", items: [text("a")] },
      { xtype: "table", key: "t", columns: [{ xtype: "gridcol", key: "c" }] },
    ]),
  ]);
  const before = items();
  select("_d", "_t");
  for (const xtype of ["table", "radiogroup", "dynamicpages", "dynamicpanel"])
    await editor.switchComponents(xtype);
  expect(items()).toEqual(before);
  expect(new Set(notices.mock.calls.flat())).toEqual(new Set(["Illegal conversion."]));
});

test("a new field never gets the key of one that is gone, nor any field that of a variable", async () => {
  const calculations = [{ type: "variable", display: "{d}", formula: "1" }];
  const { editor, select, items } = openDesigner([pageOf([text("b"), text("c")])], { calculations });
  editor.rawSettingsEnabled = true;
  select("_b");
  await editor.removeNodes();
  for (const key of ["x", "d"]) edit(editor, editor.designer.tree.nodeOf("_c")!, "ownKey", key);
  drop(editor, tool(editor, "numberfield"));
  drop(editor, tool(editor, "numberfield"));
  expect(items().map(({ key }) => key)).toEqual(["x", "a", "e"]);
});

test("a key that is pasted twice is named at once, and all is well when one of them is gone", async () => {
  const { editor, select, designer } = openDesigner([pageOf([text("a")])]);
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  select("_a");
  editor.copyNodes();
  editor.pasteNodes({ keepIdentity: true });
  expect(alert).toHaveBeenCalledExactlyOnceWith("Invalid Data Schema", expect.stringContaining("twice: a"));
  editor.select([designer.tree.nodes[1]]);
  await editor.removeNodes();
  expect(formController.current?.calculationEngine.isValid()).toBe(true);
  expect(alert).toHaveBeenCalledOnce();
});

test("a picture that is moved to another page by pasting and deleting keeps its file", async () => {
  const files = [{ key: "_image", property: "src", storeId: "logo" }];
  const pages = [pageOf([{ xtype: "image" }]), pageOf([], { itemId: "_two" })];
  vi.spyOn(FileService, "getURL").mockResolvedValue("blob:logo");
  vi.spyOn(FileService, "remove").mockResolvedValue();
  const { designer, editor, template, select } = openDesigner(pages, { files });
  const removeOn = (page: number) => {
    designer.canvas.setCard(page);
    select("_image");
    return editor.removeNodes();
  };
  select("_image");
  editor.copyNodes();
  designer.canvas.setCard(1);
  editor.pasteNodes({ keepIdentity: true });
  await removeOn(0);
  expect(template.files).toEqual(files);
  await removeOn(1);
  expect(template.files).toEqual([]);
});

test("a copied picture has its file, also in another template and after the first one is gone", async () => {
  const files = [{ key: "_image", property: "src", storeId: "logo" }];
  const box = { xtype: "container", itemId: "_box", items: [{ xtype: "image" }] };
  vi.spyOn(FileService, "getURL").mockResolvedValue("blob:logo");
  vi.spyOn(FileService, "remove").mockResolvedValue();
  const first = openDesigner([pageOf([box])], { files });
  first.select("_box");
  first.editor.copyNodes();
  first.editor.pasteNodes();
  const copy = first.items()[1].items?.[0].itemId;
  expect(first.template.files).toEqual([...files, { ...files[0], key: copy }]);
  first.select("_box");
  await first.editor.removeNodes();
  first.designer.end();

  const other = openDesigner([pageOf([])]);
  other.editor.pasteNodes();
  const [{ items: [pasted] = [] }] = other.items();
  expect(other.template.files).toEqual([{ ...files[0], key: pasted.itemId }]);
});

test("the next user finds the clipboard empty", () => {
  const { editor, select, notices } = openDesigner([pageOf([text("a")])]);
  select("_a");
  editor.copyNodes();
  app.fire("logout");
  editor.pasteNodes();
  expect(notices).toHaveBeenLastCalledWith("Clipboard is empty.");
});

test("a picture is replaced only by one that could be stored", async () => {
  const old = { key: "_image", property: "src", storeId: "old", fileId: "f1" };
  const { properties, template, select, items } = openDesigner([
    pageOf([{ xtype: "image", width: 200, height: 150 }]),
  ]);
  template.set({ files: [{ ...old, property: "src" }] });
  vi.spyOn(FileService, "getURL").mockResolvedValue("blob:new");
  const remove = vi.spyOn(FileService, "remove").mockResolvedValue();
  const save = vi
    .spyOn(FileService, "resizeImageAndSave")
    .mockRejectedValueOnce(new UnreadablePictureError())
    .mockResolvedValue("new");
  const file = new File([], "logo.png", { type: "image/png" });
  select("_image");
  await properties.selectImageFile(new File([], "a.pdf", { type: "application/pdf" }));
  await properties.selectImageFile(file);
  expect([template.files, template.dirty, remove.mock.calls]).toEqual([[old], false, []]);
  await properties.selectImageFile(file);
  expect(save).toHaveBeenLastCalledWith(file, 400, 300, "jpeg");
  expect([template.files, items()[0].file]).toEqual([
    [{ key: "_image", property: "src", storeId: "new" }],
    "logo.png",
  ]);
  expect(remove).toHaveBeenCalledWith([old]);
});

test("the list picker binds all components or none", async () => {
  const page = pageOf([
    { xtype: "measurementtable", key: "m" },
    { xtype: "vexo-tagfield", key: "a" },
    { xtype: "combo", key: "b" },
  ]);
  const { designer, template, node, items } = openDesigner([page]);
  vi.spyOn(DataViewLists, "load").mockResolvedValue([]);
  const choose = async (text: string, propName: string, ...itemIds: string[]) => {
    const picker = new ListSelectorController({ propName, template, nodes: itemIds.map(node) }, designer);
    const record = await vi.waitUntil(() =>
      picker.grid.rows.records.find((row) => row.text.startsWith(text)),
    );
    picker.grid.events.fire("click", { record } as Hit<Choice>);
    await Promise.resolve();
    if (picker.answer) designer.changePage(picker.answer.apply, { schema: true });
    return template.keyMap.flatMap(({ key, listReference }) =>
      listReference ? `${key}: ${listReference.listId}` : [],
    );
  };
  await choose("Incoterms", "mpList", "_m");
  expect(await choose("Countries", "list", "_a", "_b")).toEqual([
    "m.mp: incoterms",
    "a._: countries",
    "b: countries",
  ]);
  expect(await choose("(No List)", "list", "_b")).toEqual(["m.mp: incoterms", "a._: countries"]);
  expect(items().map(({ list }) => list)).toEqual([undefined, "Countries (ISO 3166)", undefined]);

  Lists.loadData([{ id: "1", name: "Shades", phantom: true }]);
  onTestFinished(() => Lists.reset());
  const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  expect(await choose("Shades (not uploaded)", "list", "_b")).toEqual(["m.mp: incoterms", "a._: countries"]);
  expect(ghost).toHaveBeenLastCalledWith('Please upload this list first, under "Manage Lists".');

  const errors = vi.fn();
  const handler = handleErrorsWith(errors);
  template.set({ keyMap: template.keyMap.filter(({ key }) => key !== "b") });
  expect(await choose("Currencies", "list", "_a", "_b")).toEqual(["m.mp: incoterms", "a._: countries"]);
  expect(errors.mock.calls[0][0].msg).toBe('List selector cannot find datafield for node "_b"');
  handleErrorsWith(handler);
});

test("a list is shown by its present name", () => {
  const combo = (key: string, list: string) => ({ xtype: "combo", key, list });
  const lists = ["_a", "_b"].map((key) => ({ key, listId: "colors", type: "user" }));
  const { properties, select } = openDesigner(
    [pageOf([combo("a", "Colours"), combo("b", "Tints"), combo("c", "Not here")])],
    { lists },
  );
  Lists.loadData([{ listId: "colors", name: "Colors" }]);
  onTestFinished(() => Lists.reset());
  const shown = (...itemIds: string[]) => {
    select(...itemIds);
    return properties.sheet.getSource().list;
  };
  expect([shown("_a", "_b"), shown("_c"), shown("_a", "_c")]).toEqual(["Colors", "Not here", null]);
});

test("what another tab has stored stays when this one goes on", () => {
  const { template, designer, node, select, editor, items } = openDesigner([
    pageOf([text("a"), text("b")]),
    pageOf([], { itemId: "_two" }),
  ]);
  select("_b");
  const labelled = (key: string, label: string) => text(key, { itemId: `_${key}`, fieldLabel: label });
  template.load({ pages: [pageOf([labelled("a", "Theirs"), labelled("b", "Old")])] });
  expect(editor.selected).toEqual([node("_b")]);
  designer.changePage(() => node("_b").configure({ fieldLabel: "Mine" }));
  expect(template.pages).toHaveLength(1);
  expect(items().map(({ fieldLabel }) => fieldLabel)).toEqual(["Theirs", "Mine"]);
});
