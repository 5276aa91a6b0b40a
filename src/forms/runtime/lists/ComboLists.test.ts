/*
 * Follows the choices of combo, tag and list column fields from the list that offers them to the
 * records that a document ends up with. Lists are loaded into shared stores and fields are reached
 * through a form that openTestForm builds; loading a list again while the form is open plays the
 * part of an update that arrives. Where a stored value follows a pick or a search, the manual
 * clock is advanced before the document is read.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { app } from "../../../core/app";
import { Account } from "../../../core/session/Account";
import { Config } from "../../../core/settings/Config";
import { DataViewLists } from "../../../data/dataViews/DataViewLists";
import { Lists } from "../../../data/lists/Lists";
import { ResourceService } from "../../../data/resources/ResourceService";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { Table } from "../../controls/tables/Table";
import { openTestForm } from "../testing/openTestForm";

const clock = new ManualClock();
const rows = [
  { no: "A1", name: "Bolt" },
  { no: "B2", name: "Nut" },
];

// Each test begins with the two rows of "parts". Lists of the type "user" aren't filled here, so
// the tests that use one load it before they open their form.
beforeEach(() => {
  setClock(clock);
  DataViewLists.loadData([{ dataViewId: "parts", name: "Parts", fields: [], items: rows }]);
});
// The locale outlives a test: without the reset, the "de" of one test would still hold in the
// next.
afterEach(() => {
  setClock();
  vi.restoreAllMocks();
  Config.locale = null;
});

test.each([
  ["combo", { part: "B2", "part-display": "Nut" }],
  ["vexo-tagfield", { "part.0._": "B2", "part.0._-display": "Nut" }],
])("a %s that only looks up takes what the search window answers", async (xtype, stored) => {
  const part = { dataListT: "name", dataListV: "no", isLookup: true, showAdvancedSearch: true };
  const { find, panel, document } = openTestForm([{ xtype, key: "part", itemId: "_part", ...part }], {
    template: { lists: [{ key: "_part", type: "dataview", listId: "parts" }] },
  });
  // The search window is replaced by its answer: the rows that were chosen, and the values for
  // which it found no row.
  panel.open.mockResolvedValue({ rows: [rows[1]], missing: [] });
  const field = find<ComboBox>("part");
  // The list has two rows, but a lookup offers none of them itself. All it has is the button for
  // the search.
  expect([field.allItems, field.buttons.map(({ id }) => id)]).toEqual([[], ["search"]]);

  field.onTriggerClick();
  // The window answers with a promise, so the clock has to be awaited before the call and the
  // records are looked at.
  await clock.advance(50);
  expect(panel.open).toHaveBeenCalledWith(
    "vexo-dataview-list",
    expect.objectContaining({ selection: [], selectionKey: "no", isMultiSelect: field.multiSelect }),
  );
  // The chosen row is { no: "B2", name: "Nut" }. `dataListV` takes "B2" from it as the value and
  // `dataListT` takes "Nut" as the text. The combo stores them under "part", the tag field under
  // "part.0" as its first choice.
  expect(Object.fromEntries(document.data.map(({ k, v }) => [k, v]))).toEqual(stored);

  // The row is gone: whoever only looks at the others keeps it.
  panel.open.mockResolvedValue({ rows: [], missing: ["B2"] });
  field.onTriggerClick();
  await clock.advance(50);
  expect([field.textOf("B2"), Object.fromEntries(document.data.map(({ k, v }) => [k, v]))]).toEqual([
    "Nut",
    stored,
  ]);
});

test("a press on a lookup opens its search, but in the designer, where it chooses the field, only the button does", async () => {
  const part = { xtype: "combo", key: "part", itemId: "_part", dataListT: "name", isLookup: true };
  const lists = [{ key: "_part", type: "dataview", listId: "parts" }];
  for (const mode of ["enabled", "design"] as const) {
    const { find, panel } = openTestForm([part], { mode, template: { lists } });
    const opened = async (act: () => void) => {
      // Clearing the calls before each act keeps the counts apart, so the press on the field can't
      // be counted again for the button.
      panel.open.mockClear();
      act();
      await clock.advance(50);
      return panel.open.mock.calls.length;
    };
    const field = find<ComboBox>("part");
    const [button] = field.buttons;
    // The two acts run one after the other, because the first is awaited before the second begins.
    // Only the count for the field depends on the mode.
    expect([await opened(() => field.press()), await opened(() => button.press(field))]).toEqual([
      mode === "design" ? 0 : 1,
      1,
    ]);
  }
});

test.each([
  ["combo", { color: "R", "color-display": "Red", "color-filter": "warm" }],
  ["vexo-tagfield", { "color.0._": "R", "color.0._-display": "Red", "color.0._-filter": "warm" }],
])(
  "a %s shows its list in the user's language, and stores the text that all share",
  async (xtype, stored) => {
    // `t` is the text that all languages share, `v` the value, `f` the filter and `tr` holds the
    // translations.
    const items = [{ id: "1", t: "Red", v: "R", f: "warm", tr: { de: "Rot" } }];
    Lists.loadData([{ id: "l", listId: "l", valueField: true, items }]);
    Config.locale = "de";
    const { find, document } = openTestForm([{ xtype, key: "color", itemId: "_color" }], {
      template: { lists: [{ key: "_color", type: "user", listId: "l" }] },
    });
    const field = find<ComboBox>("color");
    field.pick(field.allItems[0]);
    await clock.advance(50);
    // "Rot" is for showing alone. The records keep "Red" and "warm" from the item, so a reader
    // with another language doesn't find a German text in the document.
    expect(field.textOf("R")).toBe("Rot");
    expect(Object.fromEntries(document.data.map(({ k, v }) => [k, v]))).toEqual(stored);
  },
);

test.each([null, "de"])("answers that are pasted count in any language, with the locale %s", (locale) => {
  const items = [
    { id: "1", t: "Yes", tr: { de: "Ja" } },
    { id: "2", t: "Partly", tr: { de: "Teilweise" } },
  ];
  Lists.loadData([{ id: "l", listId: "l", items }]);
  Config.locale = locale;
  const editor = { forceSelection: true };
  const columns = [{ xtype: "listcol", key: "answer", itemId: "_answer", editor }];
  const { find } = openTestForm([{ xtype: "table", key: "t", rows: 4, clipboard: true, columns }], {
    template: { lists: [{ key: "_answer", type: "user", listId: "l" }] },
  });
  const { grid, source } = find<Table>("t");
  // The four lines fill the four rows of the table. They mix shared texts with translations and
  // capitals with small letters, and each must end as the shared text, also when no locale is set.
  grid.clipboard.putCellData("Yes\nja\nTeilweise\npartly");
  expect(source.records.map((row) => row.get("answer"))).toEqual(["Yes", "Yes", "Partly", "Partly"]);
});

// In the first and third case the name comes from the document, in the second and fourth from the
// field's `proposedName`. The list calls the same value "Crimson" and must give way in all four.
test.each([
  ["combo", { color: "R", "color-display": "Red" }, {}],
  ["combo", {}, { value: "R", proposedName: "Red" }],
  ["vexo-tagfield", { "color.0._": "R", "color.0._-display": "Red" }, {}],
  ["vexo-tagfield", {}, { value: "R", proposedName: "Red" }],
])("a %s shows the name of what it holds or proposes when its list says another", (xtype, data, settings) => {
  Lists.loadData([{ id: "l", listId: "l", valueField: false, items: [{ id: "1", t: "Crimson", v: "R" }] }]);
  const { find } = openTestForm([{ xtype, key: "color", itemId: "_color", ...settings }], {
    template: { lists: [{ key: "_color", type: "user", listId: "l" }] },
    data,
  });
  expect(find<ComboBox>("color").textOf("R")).toBe("Red");
});

test.each(["combo", "vexo-treecombo", "vexo-tagfield"])(
  "a %s of an open document offers what comes into its list, once that isn't open, and keeps the names of its choices",
  async (xtype) => {
    Lists.loadData([{ id: "l", listId: "l", valueField: true, items: [{ id: "1", t: "Lotus", v: "L" }] }]);
    const { find, document } = openTestForm([{ xtype, key: "supplier", itemId: "_supplier" }], {
      template: { lists: [{ key: "_supplier", type: "user", listId: "l" }] },
    });
    const field = find<ComboBox>("supplier");
    const offered = () => field.offeredItems.map((item) => field.itemText(item));
    field.enter();
    field.pick(field.allItems[0]);
    await clock.advance(50);
    field.expand();
    // The update puts a new item in front and renames the chosen one, which keeps its value "L".
    const items = [
      { id: "2", t: "Delta", v: "D" },
      { id: "1", t: "Lotus Garments", v: "L" },
    ];
    Lists.find("l")?.load({ items });
    // While the list is expanded its items stay as they were, so nothing moves under the user's
    // pointer. Collapsing it lets the update in.
    expect(offered()).toEqual(["Lotus"]);
    field.collapse();
    expect(offered()).toEqual(["Delta", "Lotus Garments"]);
    field.leave();
    await clock.advance(50);
    expect(field.textOf("L")).toBe("Lotus");
    // Only the values are compared, since the keys depend on the type: a combo writes "supplier",
    // a tag field "supplier.0._". The document keeps the name "Lotus" from the moment of choosing,
    // although the list now says "Lotus Garments".
    expect(document.data.map(({ v }) => v)).toEqual(["L", "Lotus"]);
  },
);

test.each(["typing", "gone on"])(
  "a text that a list lacks counts when the list gets it, its user %s",
  async (at) => {
    Lists.loadData([{ id: "l", listId: "l", items: [{ id: "1", t: "Lotus" }] }]);
    const supplier = { xtype: "combo", key: "supplier", itemId: "_supplier", forceSelection: true };
    const { find, document } = openTestForm([supplier], {
      template: { lists: [{ key: "_supplier", type: "user", listId: "l" }] },
    });
    // Keeps the test off the server and counts how often the lists are asked for.
    const fetchLists = vi.spyOn(ResourceService, "fetchLists").mockResolvedValue();
    const field = find<ComboBox>("supplier");
    field.enter();
    field.enterText("Delta");
    await clock.advance(500);
    if (at === "gone on") field.leave();
    expect(field.getErrors()).toEqual(["Not in the list"]);
    // A refused text makes the field ask for newer lists once its user has left it. While the user
    // is still typing, even a wait of 500 doesn't.
    expect(fetchLists).toHaveBeenCalledTimes(at === "typing" ? 0 : 1);
    Lists.find("l")?.load({
      items: [
        { id: "1", t: "Lotus" },
        { id: "2", t: "Delta" },
      ],
    });
    // The error goes away in both cases, but the list is open only for the user who is still
    // typing. It must not open for one who has gone on.
    expect([field.isExpanded, field.getErrors()]).toEqual([at === "typing", []]);
    field.leave();
    await clock.advance(50);
    // The text becomes the field's value without being typed again.
    expect([field.activeErrors, document.getValue("supplier")]).toEqual([[], "Delta"]);
  },
);

test("what was refused in a table's cells counts when the list gets it, and what is being typed there goes on", () => {
  Lists.loadData([{ id: "l", listId: "l", valueField: true, items: [{ id: "1", t: "Lotus", v: "L" }] }]);
  const column = { xtype: "listcol", key: "supplier", itemId: "_supplier", editor: { forceSelection: true } };
  const { find, document } = openTestForm([{ xtype: "table", key: "t", columns: [column] }], {
    template: { lists: [{ key: "_supplier", type: "user", listId: "l" }] },
  });
  const { grid, source } = find<Table>("t");
  // Three texts need three rows, so two are added to what the table begins with.
  find<Table>("t").insertRows(0, 2);
  const cells = grid.columns.find("supplier")!;
  // Starting the edit in the next row leaves the one before. "Delta" and "Nobody" are thus left
  // behind as refused texts, while "Del" is still being typed when the list changes.
  for (const [row, text] of ["Delta", "Nobody", "Del"].entries()) {
    grid.editing.start(source.records[row], cells);
    grid.editing.edit?.field.enter();
    grid.editing.edit?.field.enterText(text);
  }
  Lists.find("l")?.load({ items: [{ id: "2", t: "Delta", v: "D" }] });
  const texts = grid.editing.openTexts.map(({ text }) => text);
  // "Delta" is now in the list, so its value "D" is stored. "Nobody" still isn't, and "Del" is not
  // completed to "Delta" while its edit is open.
  expect([document.getValue("t.0.supplier"), texts]).toEqual(["D", ["Nobody", "Del"]]);
});

test("a list of a data view offers, when its field is entered, what has come since the form was opened", () => {
  const items = [{ name: "Bolt" }];
  // Replaces the "parts" that each test begins with by a list of one row, so "Nut" can come only
  // from the later load.
  DataViewLists.loadData([{ dataViewId: "parts", name: "Parts", fields: [], items }]);
  const { find } = openTestForm([{ xtype: "combo", key: "part", itemId: "_part", dataListT: "name" }], {
    template: { lists: [{ key: "_part", type: "dataview", listId: "parts" }] },
  });
  const field = find<ComboBox>("part");
  DataViewLists.find("parts")?.load({ items: [...items, { name: "Nut" }] });
  // The new items are checked after the focus event; whether the field would show them earlier is
  // left open here.
  field.fire("focus");
  expect(field.allItems.map((item) => field.itemText(item))).toEqual(["Bolt", "Nut"]);
});

test.each([
  ["combo", "Red"],
  ["vexo-tagfield", [{ _: "Red" }]],
])(
  "a locked %s keeps its value when its list is narrowed, and takes only what that has once it's open",
  (xtype, red) => {
    const items = [
      { id: "1", t: "Red", f: "warm" },
      { id: "2", t: "Blue", f: "cold" },
    ];
    Lists.loadData([{ id: "l", listId: "l", items }]);
    const { find } = openTestForm(
      [{ xtype, key: "color", itemId: "_color", readOnly: true, forceSelection: true, value: "Red" }],
      { template: { lists: [{ key: "_color", type: "user", listId: "l" }] } },
    );
    const field = find<ComboBox>("color");
    // The filter "cold" leaves only "Blue" in the list, so the value "Red" is no longer offered. A
    // locked field must keep it all the same.
    field.set({ filterValue: "cold" });
    expect(field.value).toEqual(red);
    // Without the filter "Red" is in the list again. "Nonsense" is not, so `forceSelection`
    // refuses it and the value from before remains.
    field.set({ readOnly: false, filterValue: undefined });
    field.enter();
    field.enterText("Nonsense");
    field.leave();
    expect(field.value).toEqual(red);
  },
);

test("who works offline isn't asked to sign in for a list, and sees what is stored", () => {
  // A call is counted here instead of opening the sign-in.
  const signIn = vi.spyOn(Account, "promptLogin").mockImplementation(() => undefined);
  const { find } = openTestForm([{ xtype: "combo", key: "part", itemId: "_part", dataListT: "name" }], {
    template: { lists: [{ key: "_part", type: "dataview", listId: "never loaded" }] },
    data: { part: "Bolt" },
  });
  // No list with this id was loaded, so the text can come only from the document's data.
  expect(find<ComboBox>("part").text).toBe("Bolt");
  expect(signIn).not.toHaveBeenCalled();
});

test.each([{ isLookup: true }, { forceSelection: true }])(
  "a field %o that finds no connection to its list is locked until the server answers again",
  async (settings) => {
    // Removes the "parts" loaded before the test. The request for the available lists then
    // succeeds without bringing any, so the field is left without its list.
    DataViewLists.reset();
    vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
    vi.spyOn(DataViewLists, "getAvailableLists").mockResolvedValue();
    const part = { xtype: "combo", key: "part", itemId: "_part", dataListT: "name", ...settings };
    const { find } = openTestForm([part], {
      template: { lists: [{ key: "_part", type: "dataview", listId: "parts" }] },
    });
    const field = find<ComboBox>("part");
    await vi.waitFor(() => expect(field.isDisabled).toBe(true));

    DataViewLists.loadData([{ dataViewId: "parts", name: "Parts", fields: [], items: rows }]);
    // The list is loaded before the event, so that the field finds it when it looks again.
    app.fire("serverback");
    await vi.waitFor(() => expect(field.isDisabled).toBe(false));
    // Being unlocked doesn't make a lookup offer items: it still has none, while the other field
    // gets both rows.
    expect(field.allItems).toHaveLength(settings.isLookup ? 0 : rows.length);
  },
);

// Each case stores the entry "Hole" in another shape. The second is a tag field whose document
// holds a single value the way a combo stores it, the third has numbered choices. The text field
// has no "-display" record although the list asks for one, so its own text has to be shown.
test.each([
  [
    "combo",
    { "found.0.defect": "H", "found.0.defect-display": "Hole" },
    ["found.defect-display", "found.defect"],
  ],
  [
    "vexo-tagfield",
    { "found.0.defect": "H", "found.0.defect-display": "Hole" },
    ["found.defect-display", "found.defect"],
  ],
  [
    "vexo-tagfield",
    { "found.0.defect.0._": "H", "found.0.defect.0._-display": "Hole" },
    ["found.defect-display", "found.defect"],
  ],
  ["textfield", { "found.0.defect": "Hole" }, ["found.defect-display", "found.defect._"]],
])(
  "a list made of the entries of a %s %o names it as before it was one",
  (xtype, data, [dataListT, dataListV]) => {
    const items = [{ xtype: "container", items: [{ xtype, key: "defect" }] }];
    const fields = [
      { xtype: "dynamicpanel", key: "found", items },
      { xtype: "combo", key: "worst", dataListT, dataListV },
    ];
    const worst = openTestForm(fields, { data }).find<ComboBox>("worst");
    worst.focus();
    expect(worst.allItems.map((item) => worst.itemText(item))).toEqual(["Hole"]);
  },
);

test("a list made of the document's rows has their order, also where one was filled later", () => {
  const rows = [0, 2, 10, 1].map((row) => [`samples.${row}.mark`, `K${row}`]);
  const items = [{ xtype: "textfield", key: "mark" }];
  const fields = [
    { xtype: "dynamicpanel", key: "samples", items: [{ xtype: "container", items }] },
    { xtype: "combo", key: "worst", dataListT: "samples.mark" },
  ];
  // The records reach the form in the order 0, 2, 10, 1. The list must follow the row numbers as
  // numbers: sorted as text, "K10" would come before "K2".
  const worst = openTestForm(fields, { data: Object.fromEntries(rows) }).find<ComboBox>("worst");
  worst.focus();
  expect(worst.allItems.map((item) => worst.itemText(item))).toEqual(["K0", "K1", "K2", "K10"]);
});
