import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { PageComponent } from "../../base/templates/PageComponent";
import type { BaseField } from "../../ui/fields/BaseField";
import type { TagField } from "../../ui/fields/TagField";
import type { PhotoField } from "../controls/media/PhotoField";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
import type { Table } from "../controls/tables/Table";
import { openTestForm } from "./testing/openTestForm";

afterEach(() => setClock());

test("a value outside of all rows is shown in each row, also in those that come later", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const item = { xtype: "container", items: [{ xtype: "textfield", key: "lot" }] };
  const { find, document } = openTestForm(
    [
      { xtype: "textfield", key: "lot" },
      { xtype: "dynamicpanel", key: "rows", rows: 2, items: [item] },
    ],
    { data: { lot: "A" }, template: { repeaters: [{ from: "lot", to: ["rows.lot"] }] } },
  );
  const shown = () => [0, 1, 2].map((row) => find<BaseField>(`rows.${row}.lot`)?.getValue());
  expect(shown()).toEqual(["A", "A", undefined]);
  find<BaseField>("lot").setValue("B");
  await clock.advance(10);
  find("rows").set({ rows: 3 });
  expect(shown()).toEqual(["B", "B", "B"]);
  expect(document.data).toEqual([{ k: "lot", v: "B" }]);
});

test("what shows another field's data can't be filled in: it stores nothing", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const kinds = ["textfield", "combo", "checkbox", "datefield", "photofield", "canvas", "flextable"];
  const copies = kinds.map((xtype) => ({ xtype, key: xtype, autofill: "nanoid" }));
  const chart = { xtype: "measurementtable", key: "chart" };
  const { find, document } = openTestForm([{ xtype: "textfield", key: "lot" }, ...copies, chart], {
    template: { repeaters: [{ from: "lot", to: [...kinds, "chart"] }] },
  });
  expect([...kinds, "chart", "lot"].filter((key) => !find(key).isReadOnly)).toEqual(["chart", "lot"]);
  find("textfield").fire("afterrender");
  await clock.advance(10);
  expect(document.data).toEqual([]);
});

test("a text field and its formulas know what was chosen in a field of several choices, also when opened again", () => {
  const components = [
    { xtype: "vexo-tagfield", key: "colours" },
    ...["copy", "code"].map((key) => ({ xtype: "textfield", key })),
  ];
  const calculations = [{ formula: "'C-' + {copy}", display: "{code}" }];
  components.push({ xtype: "combo", key: "list" });
  const template = { repeaters: [{ from: "colours", to: ["copy", "list"] }], calculations };
  const data = { "colours.0._": "R", "colours.0._-display": "Red" };
  const { find } = openTestForm(components, { template, data });
  expect([find<BaseField>("copy").getValue(), find("code").get("value")]).toEqual(["Red", "C-R"]);
  find<BaseField>("colours").setValue(["Blue"]);
  expect(find("code").get("value")).toBe("C-Blue");
  find<BaseField>("colours").setValue(["Blue", "Green"]);
  expect(["copy", "list"].map((key) => find<BaseField>(key).getValue())).toEqual([
    "Blue, Green",
    "Blue, Green",
  ]);
  find<BaseField>("colours").setValue([]);
  expect(find<BaseField>("copy").isEmpty).toBe(true);
});

test("in each row, formulas read the choices of a field that is shown again there, without their names", () => {
  const items = [
    { xtype: "vexo-tagfield", key: "colours" },
    ...["copy", "code"].map((key) => ({ xtype: "textfield", key })),
  ];
  const components = [{ xtype: "dynamicpanel", key: "d", items: [{ xtype: "container", items }] }];
  const template = {
    repeaters: [{ from: "d.colours", to: ["d.copy"] }],
    calculations: [{ formula: "'C-' + {d.copy}", display: "{d.code}" }],
  };
  const data = { "d.0.colours.0._": "R", "d.0.colours.0._-display": "Red", "d.1.colours.0._": "B" };
  const { find } = openTestForm(components, { template, data });
  expect([0, 1].map((row) => find(`d.${row}.code`).get("value"))).toEqual(["C-R", "C-B"]);
});

test("a field of several choices and its formulas show what was chosen in a list, also when opened again", () => {
  const components = [
    { xtype: "combo", key: "colour", store: { records: [{ t: "Green", v: "G" }] }, valueField: "v" },
    { xtype: "vexo-tagfield", key: "copy", valueField: "v" },
    { xtype: "textfield", key: "code" },
  ];
  const calculations = [{ formula: "'C-' + {copy._}", display: "{code}" }];
  const template = { repeaters: [{ from: "colour", to: ["copy"] }], calculations };
  const data = { colour: "R", "colour-display": "Red" };
  const { find, form } = openTestForm(components, { template, data });
  const texts = () => {
    form.values.flush();
    return find<TagField>("copy").chosen.map((value) => find<TagField>("copy").textOf(value));
  };
  expect(texts()).toEqual(["Red"]);
  find<BaseField>("colour").setValue("G");
  expect([...texts(), find("code").get("value")]).toEqual(["Green", "C-G"]);
  find<BaseField>("colour").setValue(null);
  expect(texts()).toEqual([]);
});

test("photos that are shown again move with their rows, which can be photos themselves", () => {
  const photo = { xtype: "photofield", key: "photo" };
  const { find } = openTestForm(
    [
      { xtype: "dynamicpanel", key: "from", items: [{ xtype: "container", items: [photo] }] },
      { xtype: "dynamicpanel", key: "to", items: [photo] },
    ],
    {
      template: {
        repeaters: [
          { from: "from", to: ["to"] },
          { from: "from.photo", to: ["to.photo"] },
        ],
      },
      document: { files: ["one", "two"].map((url, row) => ({ key: `from.${row}.photo`, url })) },
    },
  );
  const shown = () =>
    find<DynamicPanel>("to").children.map((_, row) => find<PhotoField>(`to.${row}.photo`).src);
  find<DynamicPanel>("from").addChild(0);
  expect(shown()).toEqual([undefined, "one", "two"]);
  find<DynamicPanel>("from").removeChild(1);
  expect(shown()).toEqual([undefined, "two"]);
});

test("single columns and fields show the rows of their source, whatever becomes of their own and when opened again", () => {
  const part = (xtype: string, key: string, columns: PageComponent[]): PageComponent =>
    xtype === "table"
      ? { xtype, key, rows: 0, columns }
      : { xtype, key, rows: 0, items: [{ xtype: "container", items: columns }] };
  const components = [
    { xtype: "textfield", key: "lot" },
    part("dynamicpanel", "items", [
      { xtype: "textfield", key: "name" },
      { xtype: "numberfield", key: "price" },
      part("table", "parts", [
        { xtype: "numbercol", key: "count" },
        { xtype: "numbercol", key: "price", summaryType: "sum" },
        { xtype: "numbercol", key: "cost" },
      ]),
    ]),
    part(
      "table",
      "marks",
      ["name", "lot", "mark"].map((key) => ({ xtype: "gridcol", key })),
    ),
    part("dynamicpanel", "notes", [{ xtype: "textfield", key: "name" }]),
  ];
  const template = {
    calculations: [{ formula: "{items.parts.count} * {items.parts.price}", display: "{items.parts.cost}" }],
    repeaters: [
      { from: "lot", to: ["marks.lot"] },
      { from: "items.name", to: ["marks.name", "notes.name"] },
      { from: "items.price", to: ["items.parts.price"] },
    ],
  };
  const data = {
    lot: "A",
    "items.0.name": "Bolt",
    "items.0.price": 5,
    "items.1.name": "Nut",
    "items.1.price": 7,
    "items.1.parts.0.count": 2,
    "marks.1.mark": "second",
  };
  const shownIn = ({ find }: ReturnType<typeof openTestForm>) => {
    const marks = find<Table>("marks").source.records.map((row) =>
      ["name", "lot", "mark"].map((key) => row.get(key)),
    );
    const notes = find<DynamicPanel>("notes").children.map((_, row) =>
      find<BaseField>(`notes.${row}.name`).getValue(),
    );
    return { marks, notes, price: find<Table>("items.1.parts").getCellValue("items.1.parts.0.price") };
  };
  const opened = openTestForm(components, { data, template });
  opened.find<Table>("marks").deleteRows(0);
  expect(shownIn(opened)).toEqual({
    marks: [
      ["Bolt", "A", "second"],
      ["Nut", "A", undefined],
    ],
    notes: ["Bolt", "Nut"],
    price: 7,
  });
  const stored = opened.document.data.map(({ k, v }) => [k, v]);
  expect(Object.fromEntries(stored)).toEqual({
    ...data,
    "marks.1.mark": undefined,
    "marks.0.mark": "second",
    "items.1.parts.0.cost": 14,
  });
  expect(shownIn(openTestForm(components, { document: opened.document.toPlain(), template }))).toEqual(
    shownIn(opened),
  );
});
