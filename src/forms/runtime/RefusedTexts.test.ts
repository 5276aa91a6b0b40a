import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { BaseField } from "../../ui/fields/BaseField";
import type { Table } from "../controls/tables/Table";
import { openTestForm } from "./testing/openTestForm";

const qty = { xtype: "numberfield", key: "qty" };
const fibers = [
  { t: "Flax", v: "li" },
  { t: "Wool", v: "Wool" },
];
const list = { store: { records: fibers }, valueField: "v", displayField: "t" };
const components = [
  { ...qty, key: "sum" },
  { xtype: "datefield", key: "day" },
  { xtype: "timefield", key: "time" },
  { xtype: "dynamicpanel", key: "rows", items: [{ xtype: "container", items: [qty] }] },
  { xtype: "table", key: "tbl", columns: [{ xtype: "numbercol", key: "qty", text: "Qty", maxValue: 20 }] },
  { xtype: "textfield", key: "story", lockOnChange: true },
  { xtype: "combo", key: "fiber", forceSelection: true, ...list },
  { xtype: "vexo-tagfield", key: "fibers", forceSelection: true, ...list },
  { xtype: "vexo-tagfield", key: "marks", lockOnChange: true, ...list },
  { xtype: "datefield", key: "due", minValue: 0 },
  { xtype: "datefield", key: "made", maxValue: "0" },
  { xtype: "table", key: "days", columns: [{ xtype: "datecol", key: "due", editor: { minValue: 0 } }] },
];

afterEach(() => setClock());

function open(document: object) {
  const form = openTestForm(components, { document });
  const typeInto = (dataKey: string, text: string) => {
    const table = form.form.fields.getFieldOrTable(dataKey) as Table;
    if (table.type === "table")
      table.grid.editing.start(table.source.records[0], table.grid.columns.find("qty")!);
    const field = table.type === "table" ? table.grid.editing.edit!.field : form.find<BaseField>(dataKey);
    field.enter();
    field.enterText(text);
    field.leave();
  };
  return { ...form, typeInto };
}

test.each([
  ["sum", 12.5, "13,5", 12.5],
  ["day", "2026-12-01", "24.12.2026x", "2026-12-24"],
  ["time", "09:30", "25:99", "10:00"],
  ["rows.0.qty", 12.5, "13,5", 13],
  ["tbl.0.qty", 12.5, "99", 13],
  ["fiber", "li", "B-07", "Wool"],
])(
  "what was typed into %s and refused leaves the value, and is there again after a reload",
  (k, v, text, right) => {
    const before = open({ data: [{ k, v }] });
    before.typeInto(k, text);
    before.form.flush();
    before.pages.destroy();
    before.form.flush();
    const after = open(before.document.toStored());
    expect([after.document.getValue(k), after.document.refusedTexts, after.document.valid]).toEqual([
      v,
      { [k]: text },
      false,
    ]);
    expect(after.controller.beforeExit()).toBe(false);
    after.typeInto(k, String(right));
    expect(after.controller.beforeExit()).toBe(undefined);
    expect(after.document).toMatchObject({ refusedTexts: {}, valid: true });
    expect(after.document.getValue(k)).toBe(right);
  },
);

test("what was refused, or mended, is noted when its field is left: a browser can crash", () => {
  const { document, typeInto } = open({});
  typeInto("sum", "12x");
  expect(document.refusedTexts).toEqual({ sum: "12x" });
  typeInto("sum", "12");
  expect(document.refusedTexts).toEqual({});
});

test("what takes the place of a half typed text counts before its field is left; to leave the document locks it", () => {
  const texts = { fiber: "fla", story: "The goods" };
  const { document, find, form, controller } = open({ refusedTexts: texts });
  find<BaseField>("fiber").enter();
  find<BaseField>("fiber").setValue("li");
  expect(document.refusedTexts).toEqual({ story: "The goods" });
  expect(find<BaseField>("story").isReadOnly).toBe(false);
  controller.beforeExit();
  form.flush();
  expect(find<BaseField>("story").isReadOnly).toBe(true);
  expect(document).toMatchObject({ refusedTexts: {}, valid: true });
});

test("a row that holds nothing else is there again, too", () => {
  const before = open({ data: [{ k: "rows.0.qty", v: 1 }] });
  before.find<BaseField & { addChild(): void }>("rows").addChild();
  before.typeInto("rows.1.qty", "x");
  before.form.flush();
  const after = open(before.document.toStored());
  expect(after.find<BaseField>("rows.1.qty").text).toBe("x");
  expect(after.document.rowNames).toEqual(before.document.rowNames);
});

test.each([
  ["fiber", "flax", { fiber: "li", "fiber-display": "Flax" }],
  ["fibers", "flax", { "fibers.0._": "li", "fibers.0._-display": "Flax" }],
  ["marks", "Own", { "marks.0._": "Own" }],
  ["story", "The goods", { story: "The goods" }],
])(
  "what somebody was typing into %s goes on when the page is loaded anew: it isn't lost, entered or locked",
  (key, text, data) => {
    const clock = new ManualClock();
    setClock(clock);
    let form = open({});
    form.find<BaseField>(key).enter();
    form.find<BaseField>(key).enterText(text);
    clock.advance(300);
    for (let reload = 0; reload < 2; reload += 1) {
      form.form.flush();
      form = open(form.document.toStored());
    }
    const field = form.find<BaseField>(key);
    expect([field.text, field.isReadOnly]).toEqual([text, false]);
    field.enter();
    field.leave();
    form.form.flush();
    expect(Object.fromEntries(form.document.data.map(({ k, v }) => [k, v]))).toEqual(data);
    expect([field.isReadOnly, form.document.refusedTexts]).toEqual([field.lockOnChange, {}]);
  },
);

test.each([
  ["due", "2024-05-14", "2024-05-15", "2024-05-15", false],
  ["due", "2024-05-15", "2024-05-15", "2024-05-17", true],
  ["made", "2024-05-17", "2024-05-15", "2024-05-16", false],
  ["made", "2024-05-15", "2024-05-15", "2024-05-14", true], // further west
])("%s: %s, entered on %s, is there again on %s, and is valid: %s", (key, day, entered, opened, isValid) => {
  setClock(new ManualClock(+new Date(`${entered}T12:00`)));
  const before = open({});
  before.typeInto(key, day);
  before.form.flush();
  setClock(new ManualClock(+new Date(`${opened}T12:00`)));
  expect(before.find<BaseField>(key).isValid()).toBe(isValid);
  const after = open(before.document.toStored());
  expect([after.document.getValue(key), after.find<BaseField>(key).isValid()]).toEqual([day, isValid]);
});

test("whoever only looks at a day in a cell that nobody could enter today leaves no text behind", () => {
  const { form, document, find } = open({ data: [{ k: "days.0.due", v: "2020-01-01" }] });
  const { grid, source } = find<Table>("days");
  expect(grid.editing.start(source.records[0], grid.columns.find("due")!)).toBe(true);
  form.flush();
  expect(document.refusedTexts).toEqual({});
});

test("formulas follow what mends a refused text in a table on a repeated page", () => {
  const table = {
    xtype: "table",
    key: "tbl",
    columns: ["qty", "twice"].map((key) => ({ xtype: "numbercol", key })),
  };
  const form = openTestForm(
    [{ xtype: "dynamicpages", key: "rooms", items: [{ xtype: "page", items: [table] }] }],
    {
      template: { calculations: [{ formula: "{rooms.tbl.qty} * 2", display: "{rooms.tbl.twice}" }] },
    },
  );
  const { grid, source } = form.find<Table>("rooms.0.tbl");
  for (const text of ["10,2", "11.4"]) {
    grid.editing.start(source.records[0], grid.columns.find("qty")!);
    const { field } = grid.editing.edit!;
    field.enter();
    field.enterText(text);
    field.flush(); // after a pause, typing goes on
    expect(grid.editing.edit?.field).toBe(field);
    grid.editing.complete();
    form.form.flush();
  }
  expect(form.document.getValue("rooms.0.tbl.0.twice")).toBe(22.8);
});
