/*
 * Opens the controller of the field search on a small template, fills the editors of its rows and
 * compares the conditions that it answers with. open waits until the rows are there and hands out
 * what the tests share: the editor of a key, and the applied conditions without their name and
 * type. A controller that open makes ends with its test.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { FieldValueEntry } from "../../data/filters/FieldValueEntry";
import { Lists } from "../../data/lists/Lists";
import { Template } from "../../data/templates/Template";
import { UI } from "../../ui/UI";
import { FieldSearchController } from "./FieldSearchController";

Lists.loadData([{ id: "l", listId: "l", valueField: true, items: [{ t: "Lotus", v: "LOT" }] }]);

const field = (xtype: string, key: string, more = {}) => ({
  xtype,
  key,
  itemId: `_${key}`,
  keyName: key,
  indexed: true,
  ...more,
});

function templateWith(settings = {}): Template {
  // due is split into the rows due-From and due-To, size is found as rows.size, and photo isn't
  // among the keys that can be edited.
  const first = [
    field("datefield", "due", { label: "Due", minValue: "0" }),
    field("combo", "supplier", { forceSelection: true }),
    field("numberfield", "lot-size", { hidden: true }),
    field("checkbox", "done"),
    field("photofield", "photo"),
    field("table", "rows", { columns: [field("numbercol", "size")] }),
  ];
  const pages = [first, [field("textfield", "price")]].map((items, index) => ({
    xtype: "page",
    itemId: `_p${index}`,
    items,
  }));
  const template = new Template({
    pages,
    lists: [{ key: "_supplier", listId: "l", type: "user" }],
    ...settings,
  });
  template.updateProperties();
  return template;
}

async function open(fieldValues: FieldValueEntry[] = [], template = templateWith()) {
  const search = new FieldSearchController({ template, fieldValues });
  onTestFinished(() => search.end());
  await vi.waitUntil(() => search.values);
  const editorOf = (key: string) => search.rows.find((row) => row.key === key)!.editor;
  // undefined means that the search was refused, and an empty list that it went through without
  // conditions.
  const applied = async () => {
    await search.applyFiltersAndClose();
    return search.answer?.map(({ name, type, ...condition }) => condition);
  };
  return { search, editorOf, applied };
}

// A lot-size of 0 and an unticked done set no condition. "LOT" is on the list and is looked for as
// a value; "Nord" isn't, so the display text gets a condition too. Months count from 0 in a Date,
// so the 2 is March.
test.each<[string, unknown, object[]]>([
  ["due-From", new Date(2024, 2, 1), [{ key: "due", from: "2024-03-01" }]],
  ["lot-size", 0, []],
  ["done", false, []],
  ["done", true, [{ key: "done", value: true }]],
  ["supplier", ["LOT"], [{ key: "supplier", value: "LOT" }]],
  [
    "supplier",
    ["Nord"],
    [
      { key: "supplier", value: "Nord" },
      { key: "supplier-display", value: "Nord" },
    ],
  ],
  ["rows.size", ["4.5"], [{ key: "rows.size", value: 4.5 }]],
])("%s = %j", async (key, value, conditions) => {
  const { editorOf, applied } = await open();
  editorOf(key).setValue(value);
  expect(await applied()).toEqual(conditions);
});

test("what is no number is refused: a list that left the condition out would lie", async () => {
  const tell = vi.spyOn(UI, "ghostMsg");
  const { editorOf, applied } = await open();
  editorOf("rows.size").setValue(["4.5", "12 kg"]);
  expect(await applied()).toBeUndefined();
  expect(tell).toHaveBeenCalledWith('rows.size: "12 kg" is no number.');
});

test("days are looked for that the field itself takes no longer", async () => {
  const { editorOf } = await open();
  editorOf("due-From").enterText("2024-03-01");
  expect(editorOf("due-From").validate()).toBe(true);
});

test("the conditions that hold are shown and come back as they were, until they are cleared", async () => {
  const conditions = [
    { key: "supplier", value: "LOT" },
    { key: "supplier", value: "No longer listed" },
    { key: "lot-size", value: 0.125 },
    { key: "due", from: "2024-03-01", to: "2024-03-05" },
  ];
  const given = conditions.map((condition) => ({ ...condition, type: "" }));
  const { search, applied } = await open(given);
  // "No longer listed" has no entry on the list, so the stored value itself is shown, where "LOT"
  // appears as "Lotus".
  expect(search.rows.find(({ key }) => key === "supplier")?.render()).toBe("Lotus, No longer listed");
  expect(await applied()).toEqual(conditions);

  const again = await open(given);
  again.search.removeAllFilters();
  expect(await again.applied()).toEqual([]);
});

test("the start of a range can't pass its end, and a cancelled edit leaves no trace", async () => {
  const { search, editorOf, applied } = await open([{ key: "due", type: "date", to: "2024-03-05" }]);
  const { grid, properties } = search.values!;
  // The cell is still being edited when the filters are applied: March 6 lies after the end, March
  // 5, and is refused. Once the edit is cancelled, only the end is left.
  grid.editing.start(properties.find("due-From")!, grid.columns.shown[1]);
  editorOf("due-From").enterText("2024-03-06");
  expect(await applied()).toBeUndefined();
  grid.editing.cancel();
  expect(await applied()).toEqual([{ key: "due", to: "2024-03-05" }]);
});

test("what a cell has refused is mended before the search", async () => {
  const { search, editorOf, applied } = await open();
  const { grid, properties } = search.values!;
  // The cell is given a text that a number field can't take. The search is refused until the text
  // is replaced, and then has 12 as a number.
  grid.editing.retype(properties.find("lot-size")!, grid.columns.shown[1], "many");
  expect(await applied()).toBeUndefined();
  editorOf("lot-size").enterText("12");
  expect(await applied()).toEqual([{ key: "lot-size", value: 12 }]);
});

// Without isBlacklist, the listed page holds the keys that can be edited; with it, that page is
// shut and price on the other one stays open.
test.each([
  [{ keys: ["_p0"] }, ["due-From", "due-To", "supplier", "lot-size", "done", "rows.size"]],
  [{ keys: ["_p0"], isBlacklist: true, keyRestrictions: [{ key: "price", type: 0 }] }, ["price"]],
  [
    {
      isBlacklist: true,
      keyRestrictions: [
        { key: "rows", type: 2 },
        { key: "due", type: 2 },
        { key: "lot-size", type: 1 },
        { key: "_p1", type: 1 },
      ],
    },
    ["supplier", "lot-size", "done"],
  ],
])("under the restriction %j", async (accessRestriction, keys) => {
  const { search } = await open([], templateWith({ accessRestriction }));
  // A key that is absent here may have no row, or one that is read-only: the test doesn't tell
  // them apart.
  expect(search.rows.filter(({ editor }) => !editor.isReadOnly).map(({ key }) => key)).toEqual(keys);
});

test("a template without searchable fields", () => {
  const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  // The controller has ended by the time its constructor returns, so nothing is awaited.
  expect(new FieldSearchController({ template: new Template(), fieldValues: [] }).ended.aborted).toBe(true);
  expect(ghost).toHaveBeenCalledWith("Template has no indexed fields.");
});
