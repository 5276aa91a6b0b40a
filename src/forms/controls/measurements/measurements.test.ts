/*
 * Opens forms with tables of blocks, changes them as a user, a formula or another table would, and
 * compares what the document holds afterwards. Rows are written as nested objects, flattened into
 * the document's keys and read back without the table's own key. Time stands still until a test
 * advances the clock, so whatever a table puts off is seen only after that. Clock, separators and
 * spies are shared by all tests and are put back after each.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readMeasurements } from "../../../base/calculation/readRows";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { separators } from "../../../base/numbers/numberFormat";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { randomFrom } from "../../../base/testing/randomFrom";
import { Lists } from "../../../data/lists/Lists";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { CellSelection } from "../../../ui/grid/selection/CellSelection";
import { UI } from "../../../ui/UI";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { BlockTable } from "./BlockTable";
import type { ChemicalTable } from "./ChemicalTable";
import type { MatrixTable } from "./MatrixTable";
import type { MeasurementTable } from "./MeasurementTable";

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => {
  setClock();
  vi.restoreAllMocks();
  Object.assign(separators, { decimal: ".", thousands: "," });
});

type Row = Record<string, unknown>;

/** A form with one table that holds these rows. */
function open<T extends BlockTable>(
  xtype: string,
  rows: readonly Row[] = [],
  settings: Partial<PageComponent> = {},
  options: Parameters<typeof openTestForm>[1] = {},
) {
  // A row becomes one entry for each of its values: the name of the first block in the first row
  // stands under "t.0.sizes.0.name".
  const data = Object.fromEntries(rows.flatMap((row, at) => [...entries(`t.${at}`, row)]));
  const form = openTestForm([{ xtype, key: "t", itemId: "_t", ...settings }], { data, ...options });
  // Cuts off two characters, which fits both "t." before a row and "t-" before a count: "t.0.mp"
  // is compared as "0.mp", and "t-sampleCount" as "sampleCount".
  const stored = () =>
    Object.fromEntries(form.document.getRecords("t", true).map(({ k, v }) => [k.slice(2), v]));
  return { ...form, table: form.find<T>("t"), stored };
}

/**
 * Null and undefined are yielded as values, while an empty list yields nothing at all. A block
 * without measurements therefore has only its name and its nominal measure in the document.
 */
function* entries(path: string, value: unknown): Generator<[string, unknown]> {
  if (typeof value !== "object" || value === null) yield [path, value];
  else for (const [name, member] of Object.entries(value)) yield* entries(`${path}.${name}`, member);
}

/**
 * Values are deviations from the nominal measure of 10, and up to 0.5 either way is allowed,
 * unless a test says otherwise.
 */
const measured = (mp: string, sizes: Record<string, readonly (number | null)[]>, more: Row = {}) => ({
  mp,
  lowTol: 0.5,
  uppTol: 0.5,
  sizes: Object.entries(sizes).map(([name, values]) => ({
    name,
    spec: 10,
    measurements: values.map((value) => ({ _: value })),
  })),
  ...more,
});

// Sample 0 of S is off in both rows, by 0.6 and by -0.7, and counts once. With 0.51 in the other
// block that makes two defective samples, out of two blocks with three samples each. The braces in
// "M {x}" show that a block's name may contain the signs that enclose it in a key.
test("a cell is stored under the place of its block, and defective samples are counted once", () => {
  const { table, stored } = open<MeasurementTable>("measurementtable", [
    measured("Chest", { S: [0.6, 0], "M {x}": [] }),
    measured("Length", { S: [-0.7], "M {x}": [] }),
  ]);
  expect(table.blockSize).toBe(3);
  table.source.records[0].set({ "sizes.{M {x}}.measurements.1._": 0.51 });
  expect(stored()).toMatchObject({ "0.sizes.1.measurements.1._": 0.51, defectiveCount: 2, sampleCount: 6 });
});

test.each([{}, { readOnly: true }])(
  "a formula's result shows at once, also in a block or a new row, and what follows from it is counted: %j",
  (settings) => {
    // The results are set by their keys in the document and not through the table's rows. The
    // narrower tolerance of 0.2 makes the 0.3 in S defective, while 0.1 in M still passes. The key
    // "t.1.uppTol" belongs to a row that nobody has added: the table has to show it as its second
    // one.
    const rows = [measured("Chest", { S: [0.3], M: [0.1] })];
    const { form, table, stored } = open<MeasurementTable>("measurementtable", rows, settings);
    form.values.setValue("t.0.uppTol", 0.2, true);
    form.values.setValue("t.0.sizes.1.spec", 12, true);
    form.values.setValue("t.1.uppTol", 1, true);
    const [first, second] = table.source.records.map((row) => row.getData());
    expect(first).toMatchObject({ uppTol: 0.2, "sizes.{M}.spec": 12, "sizes.{M}.measurements.0._": 0.1 });
    expect([second, stored()]).toMatchObject([{ uppTol: 1 }, { defectiveCount: 1, sampleCount: 6 }]);
  },
);

test("what was typed into a cell and refused is there again in another layout, and after a reload", () => {
  const rows = [measured("Chest", { S: [1, 2], M: [3, 4] })];
  const { table, document, form } = open<MeasurementTable>("measurementtable", rows);
  const refused = ({ openTexts }: BlockTable) => Object.entries(openTexts).flat();
  const id = table.valueKey("M", 1);
  // The layout depends on the room, so it is set by hand before each refresh. Each grid of the new
  // layout is then asked for, because a refused text has to turn up in whichever of them has its
  // cell.
  const show = (each: BlockTable, room: number) => {
    each.room = room;
    each.refresh();
    for (const place of each.layout.keys()) each.surface.gridAt(place);
  };
  show(table, 2000);
  const [grid] = table.surface.grids;
  grid.editing.start(table.source.records[0], grid.columns.find(id)!);
  grid.editing.edit!.field.enterText("4 cm");
  show(table, 300);
  expect([table.surface.grids.length > 1, refused(table), table.validate()]).toEqual([
    true,
    [`t.0.${id}`, "4 cm"],
    false,
  ]);
  // What was refused is part of the stored document: the second form gets no rows, only that
  // document, and is as invalid as the first.
  form.flush();
  const after = open<MeasurementTable>("measurementtable", [], {}, { document: document.toStored() }).table;
  expect(after.validate()).toBe(false);
  show(after, 2000);
  expect([refused(after), after.validate()]).toEqual([[`t.0.${id}`, "4 cm"], false]);
  // A refused text goes with its block. Without M there is no cell left to correct it in, and the
  // table would stay invalid for good.
  after.changeBlocks(["S"]);
  after.refresh();
  expect([refused(after), after.validate()]).toEqual([[], true]);
});

// The pattern takes "M" out of "M | red", which is also the name of the first block, so 12 is
// stored for both. L doesn't match and keeps its 10. A single "(" is no valid pattern; the table
// must open with its blocks even so.
test("blocks share a nominal measure by a part of their names, also with the block that is named so itself", () => {
  const rows = [measured("Chest", { M: [], "M | red": [], L: [] })];
  const { table, stored } = open<MeasurementTable>("measurementtable", rows, { blockSpecRegex: "^(.*) \\|" });
  table.source.records[0].set({ [table.getSpecKey("M | red")]: 12 });
  expect([0, 1, 2].map((block) => stored()[`0.sizes.${block}.spec`])).toEqual([12, 12, 10]);
  expect(open("measurementtable", rows, { blockSpecRegex: "(" }).table.blocks).toEqual(["M", "M | red", "L"]);
});

// A value exactly at the tolerance still passes. A factor of 2 widens 0.5 to 1, and absolute
// values are compared with 10, so that 9.5 to 10.5 is allowed. Empty cells are no defects.
test.each([
  ["at the limit", {}, [0.5, -0.5], [false, false]],
  ["beyond it", {}, [0.51, -0.51], [true, true]],
  ["with a factor", { outTolFactor: 2 }, [1, 1.01], [false, true]],
  [
    "measured against a nominal measure",
    { absoluteValues: true },
    [10.5, 9.5, 10.51, 9.49],
    [false, false, true, true],
  ],
  ["no number", {}, [null, ""], [false, false]],
])("values out of tolerance: %s", (_title, settings, values, expected) => {
  const { table } = open<MeasurementTable>("measurementtable", [measured("Chest", { S: [] })], settings);
  const [row] = table.source.records;
  expect(values.map((value) => table.isOutOfSpec(value, table.getSpecKey("S"), row))).toEqual(expected);
  // Without a lower tolerance nothing is too low, not even -99: null means no limit on that side,
  // and not a tolerance of zero.
  row.set({ lowTol: null });
  expect(table.isOutOfSpec(-99, table.getSpecKey("S"), row)).toBe(false);
});

// The comma is a decimal one here, although the separators in force are the English ones. The
// numbers are chosen to tell: if the comma were dropped, 0.3 would be within 2, and 4 would be
// under a limit of 5.
test("numbers that came as texts count: another field held them, or a designer who writes them in another way", () => {
  const row = measured("Chest", {}, { uppTol: "0,2", sizes: [{ name: "S", measurements: [{ _: "0.3" }] }] });
  expect(open<MeasurementTable>("measurementtable", [row]).table.defectiveCount).toBe(1);
  const samples = [{ name: "A", limit: "0,5", _: 4 }];
  const { table } = open<ChemicalTable>("chemicaltesttable", [{ samples }], { limitPerValue: true });
  expect(table.isOverLimit(4, "A", table.source.records[0])).toBe(true);
});

test("rows that lack blocks are stored anew, regular ones and those only looked at never", async () => {
  const regular = [measured("Chest", { S: [1] }), measured("Length", { S: [1] })];
  const irregular = [regular[0], { mp: "Length" }];
  // The hole stands where M is in the first row. Blocks are named by the order of all rows, so the
  // second row has to get M at place 1, between the two that it has.
  const sizes = [{ name: "S" }, undefined, { name: "L" }]; // another has stood between them
  const withGap = [measured("Chest", { S: [1], M: [1], L: [1] }), { mp: "Length", sizes }];
  // Gives 0 where nothing was written, and otherwise the name that the second row has for its
  // first block. Storing anew is put off, hence the advance of the clock before looking.
  const changesOf = async ({ form, stored }: ReturnType<typeof open>) => {
    await clock.advance(10);
    return form.changes.count && stored()["1.sizes.0.name"];
  };
  expect(await changesOf(open("measurementtable", irregular))).toBe("S");
  const { table, ...opened } = open("measurementtable", withGap);
  expect([table.getBlocks(), await changesOf({ table, ...opened })]).toEqual([["S", "M", "L"], "S"]);
  expect(opened.stored()["1.sizes.1.name"]).toBe("M");
  expect(await changesOf(open("measurementtable", irregular, {}, { mode: "disabled" }))).toBe(0);
  expect(await changesOf(open("measurementtable", regular))).toBe(0);
});

// Three sizes compete when the document is opened again: 5 from the template, 1 that was measured,
// and 2 that the user chose. The user's choice wins, and two blocks of two samples make 4.
test("the number of samples that the user has chosen stays, also where fewer are measured", () => {
  const rows = [measured("Chest", { S: [0.6], M: [] })];
  const settings = { blockSize: 5, blockSizeAdjust: true };
  const { table, document } = open<MeasurementTable>("measurementtable", rows, settings);
  table.changeBlockSize(2);
  const data = document.toPlain().data;
  const again = open<MeasurementTable>("measurementtable", [], settings, { document: { data } });
  expect([again.table.blockSize, again.document.getValue("t-sampleCount")]).toEqual([2, 4]);
});

// Starting at 12, a step up changes nothing, a step down gives 11, and a step up gives 12 again.
// What the template begins with is thus a size that can be reached again, even beyond the usual
// limit.
test("a chart that begins with more samples than can be added loses none by +, and none but the last by −", () => {
  const { table } = open<MeasurementTable>("measurementtable", [], { blockSize: 12, toolbar: true });
  const sizes = [1, -1, 1].map((steps) => {
    table.tools?.size.stepBy(steps);
    return table.blockSize;
  });
  expect(sizes).toEqual([12, 11, 12]);
});

// The unit is kept in the document once it was switched, and there it goes before the template's
// setting.
test("a chart that was switched to centimetres stays so where its template begins with inches", () => {
  const settings = { format: "imperial" };
  const { table, document } = open<MeasurementTable>("measurementtable", [], settings);
  table.switchUnits();
  const data = document.toPlain().data;
  const again = open<MeasurementTable>("measurementtable", [], settings, { document: { data } });
  expect([table, again.table].map(({ format }) => format)).toEqual(["metric", "metric"]);
});

// Each row knows only its own block, and both stand at place 0. Together they give S and M, so the
// second row's M moves to place 1 with its values, and an empty S takes its old place. The two
// values of 1 are beyond 0.5, in different samples, and count as two.
test("rows of several documents get a place for each block", async () => {
  const rows = [measured("Chest", { S: [1] }), measured("Length", { M: [0, 1] })];
  const { document, stored } = open("measurementtable", rows);
  await clock.advance(10);
  expect([stored()["1.sizes.0.name"], stored()["1.sizes.1.measurements.1._"]]).toEqual(["S", 1]);
  expect(document.getValue("t-defectiveCount")).toBe(2);
});

// Zinc comes without samples. It gets their names, so that each result has a place, but not the
// template's default of -1: that would claim a test in which nothing was detected, in a table that
// nobody may fill in.
test.each([
  ["the template", { readOnly: true }, {}],
  ["a rule", {}, { conditionalStyles: [{ rule: "true", fields: ["t"], config: { readOnly: true } }] }],
])(
  "a table that %s locks has a place for each sample, and invents no results",
  async (_who, settings, template) => {
    const rows = [tested("Lead", "X", [1]), { parameter: "Zinc" }];
    const { stored, table } = open(
      "chemicaltesttable",
      rows,
      { blockDefaultValue: -1, ...settings },
      { template },
    );
    await clock.advance(10);
    expect([stored()["1.samples.0.name"], table.source.records[1].get("samples.{A}._")]).toEqual([
      "A",
      undefined,
    ]);
  },
);

// Counts such as "t-sampleCount" are stored under the table's key with a hyphen. "t-note" looks
// like one of them but belongs to another field, and has to survive when rows are written.
test("a new row leaves a field alone whose key begins like the table's", () => {
  const { table, stored } = open("matrixtable", [], {}, { data: { "t.0.label": "A", "t-note": "Mine" } });
  table.addRow();
  expect(stored()).toEqual({ "0.label": "A", note: "Mine" });
});

// The list for the points is found by the table's item id and the property "mp", not by the text
// in `mpList`. The blocks on offer come from the field whose key is "size", here from its value
// "S".
test("points and sizes are offered as the template says", () => {
  const settings = { itemId: "_t", mpList: "Limits", toolbar: true, blockDataListT: "size" };
  const lists = [{ key: "_t", property: "mp", listId: "aql_pct", type: "default" }];
  const size = { xtype: "textfield", key: "size" };
  const chart = { xtype: "measurementtable", key: "t", ...settings };
  const { find } = openTestForm([size, chart], { template: { lists }, data: { size: "S" } });
  const table = find<MeasurementTable>("t");
  expect(table.tools?.blocks.offeredItems).toMatchObject([{ t: "S" }]);
  table.room = 800;
  table.refresh();
  const [grid] = table.surface.grids;
  const editor = grid.editing.fieldFor(table.source.records[0], grid.columns.find("mp")!) as ComboBox;
  expect(editor.offeredItems.length).toBeGreaterThan(3);
});

// The value W1 stays the same while the list calls it something else. Each round loads the list
// again with another name and opens a new form, as if the document had been opened after the list
// was edited.
test("a point keeps the name under which it was chosen, until it is chosen again", () => {
  const lists = [{ key: "_t", property: "mp", listId: "l", type: "user" }];
  const openWith = (t: string, row: Row) => {
    Lists.loadData([{ id: "l", listId: "l", valueField: true, items: [{ id: "1", t, v: "W1" }] }]);
    const opened = open<MeasurementTable>(
      "measurementtable",
      [row],
      { mpList: "Points" },
      { template: { lists } },
    );
    const { table, stored } = opened;
    table.room = 800;
    table.refresh();
    const [{ columns, editing }] = table.surface.grids;
    const [column, record] = [columns.find("mp")!, table.source.records[0]];
    // Picks the first item and completes the edit, so that the value and the name beside it are
    // both written.
    const choose = () => {
      editing.start(record, column);
      const list = editing.edit?.field as ComboBox;
      list.pick(list.offeredItems[0]);
      editing.complete();
      return stored();
    };
    return { shown: column.textOf(record), choose };
  };
  const chosen = openWith("Waist", {}).choose();
  expect(chosen).toMatchObject({ "0.mp": "W1", "0.mp-display": "Waist" });
  // The stored name goes before the list's new one, so old documents read as they were signed off;
  // only choosing the item again brings the new name. Where no name was stored, the list's present
  // one has to do.
  const renamed = openWith("Waist, stretched", { mp: "W1", "mp-display": "Waist" });
  expect([renamed.shown, renamed.choose()["0.mp-display"]]).toEqual(["Waist", "Waist, stretched"]);
  expect(openWith("Waist, stretched", { mp: "W1" }).shown).toBe("Waist, stretched"); // stored without a name once
});

// Values are found by the names of their blocks, so a block without one can't be shown. The table
// then locks itself, offers no tools and leaves the document as it was, since writing rows anew
// would lose the 3. The reason goes to the console.
test("rows without the names of their blocks are left alone, and can't be written over", () => {
  const report = vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { table, stored } = open("measurementtable", [{ mp: "Chest", sizes: [{ spec: 3 }] }], {
    toolbar: true,
  });
  expect([table.isUnreadable, table.isReadOnly, table.tools]).toEqual([true, true, undefined]);
  expect(stored()).toEqual({ "0.mp": "Chest", "0.sizes.0.spec": 3 });
  expect(report).toHaveBeenCalledWith(
    expect.stringContaining("Invalid table data (missing sample names): [{"),
  );
});

test("rows are added, moved and removed where they are selected", async () => {
  const { table, stored } = open("matrixtable", [{ label: "A" }, { label: "B" }, { label: "C" }], {
    toolbar: true,
  });
  table.room = 800;
  table.refresh();
  const labels = () => table.source.records.map((row) => row.get("label"));
  const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  table.moveRows(1);
  expect(ghost).toHaveBeenCalledWith("Select row(s) to move.");

  const [grid] = table.surface.grids;
  // Selects from the first place to the second in one column. The cast is needed because the
  // general type of a grid's selection doesn't have `selectRange`.
  const select = (...places: number[]) => {
    const [from, to] = places.map((place) => ({ row: table.source.records[place].key, column: "label" }));
    (grid.selection as unknown as { selectRange(...corners: object[]): void }).selectRange(from, to);
  };
  select(0, 1);
  // Both rows are at the top already, so moving them up changes nothing. Moving them down carries
  // them past C as one, in their order.
  table.moveRows(-1);
  expect(labels()).toEqual(["A", "B", "C"]);
  table.moveRows(1);
  expect(labels()).toEqual(["C", "A", "B"]);
  expect([stored()["0.label"], stored()["2.label"]]).toEqual(["C", "B"]);
  // A new row comes right after the selected one and not at the end. It has no label yet, which is
  // why the question below calls it "Row 2" while the other goes by its name.
  select(0, 0);
  table.addRow();
  expect(labels()).toEqual(["C", undefined, "A", "B"]);

  select(0, 1);
  const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  await table.removeRows();
  expect(confirm).toHaveBeenCalledWith("Delete Measurement Points?", "C<br>Row 2");
  // The rows that are left move up, and nothing may remain under the place that has become free.
  expect([stored()["0.label"], stored()["1.label"], stored()["2.label"]]).toEqual(["A", "B", undefined]);
});

test("rows in groups are moved and removed as they are shown", async () => {
  // Rows come in the order of their groups: the two of method 1 first, although they stand second
  // and fourth in the document. Within a group they keep the document's order.
  const rows = ["Lead 2", "Cadmium 1", "Nickel 2", "Arsenic 1"].map((text) => {
    const [parameter, method] = text.split(" ");
    return { parameter, method };
  });
  const { table, stored } = open<ChemicalTable>("chemicaltesttable", rows);
  table.room = 800;
  table.refresh();
  const end = table.follow();
  const shown = () => table.rows.records.map((row) => row.get("parameter")).join();
  expect(shown()).toBe("Cadmium,Arsenic,Lead,Nickel");
  const [grid] = table.surface.grids;
  grid.selection.selectCell?.(table.rows.records[0], grid.columns.find("parameter")!);
  // The first move swaps Cadmium with Arsenic, its neighbour on the screen. The second finds
  // Cadmium last in its group and must leave everything as it is: moving on would put it among the
  // rows of another method.
  for (const _ of ["one place", "not into the next group"]) {
    table.moveRows(1);
    expect([shown(), stored()["1.parameter"]]).toEqual(["Arsenic,Cadmium,Lead,Nickel", "Cadmium"]);
  }

  // With nothing selected, the last row as shown is meant. The answer is no, so this looks only at
  // which row the question names.
  grid.selection.clear();
  const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(false);
  await table.removeRows();
  expect(confirm).toHaveBeenCalledWith("Delete Measurement Points?", "Nickel");
  end();
});

// A matrix counts pieces by row and column, and each count above zero becomes a block of the chart
// with that many samples. "A | y" has none and gets no block. The largest count is the chart's
// size, 3, and all of them together make 6 samples.
test.each([false, true])(
  "a matrix gives a chart its blocks; opening the document again writes nothing (locked: %s)",
  async (readOnly) => {
    const chart = { xtype: "measurementtable", key: "t", readOnly };
    const matrix = { xtype: "matrixtable", key: "m" };
    const template = { repeaters: [{ from: "m", to: ["t"] }] };
    const openBoth = (data: Row) => {
      const form = openTestForm([matrix, chart], { template, data });
      const source = form.find<MatrixTable>("m");
      // The matrix passes on its blocks at this event, which is fired by hand here.
      source.fire("afterrender");
      return { ...form, source, target: form.find<MeasurementTable>("t") };
    };
    const first = openBoth({
      ...Object.fromEntries(
        entries("m.0", {
          label: "A",
          items: [
            { name: "x", _: 2 },
            { name: "y", _: 0 },
          ],
        }),
      ),
      ...Object.fromEntries(
        entries("m.1", {
          label: "B",
          items: [
            { name: "x", _: 1 },
            { name: "y", _: 3 },
          ],
        }),
      ),
    });
    await clock.advance(10);
    const { target, document } = first;
    expect(target.blocks.map((block) => [block, target.sizeOf(block)])).toEqual([
      ["A | x", 2],
      ["B | x", 1],
      ["B | y", 3],
    ]);
    expect([target.blockSize, document.getValue("t-sampleCount")]).toEqual([3, 6]);
    target.source.records[0].set({ "sizes.{B | y}.measurements.2._": 1 });

    // The second form begins with just what the first has stored. If blocks were written again on
    // opening, the count of changes would show it, and a document would change by being read.
    const data = Object.fromEntries(document.data.map(({ k, v }) => [k, v]));
    const again = openBoth(data);
    await clock.advance(10);
    expect([again.target.sizeOf("B | x"), again.form.changes.count]).toEqual([1, 0]);

    // A count that was a slip gives back what it has left out.
    const last = "t.0.sizes.2.measurements.2._";
    for (const [count, expected] of [
      [2, null],
      [3, 1],
    ]) {
      again.source.source.records[1].set({ "items.{y}._": count });
      await clock.advance(10);
      expect(again.document.getValue(last)).toBe(expected);
    }

    // A million pieces are only counted, together with the 2 of "A | x". An emptied count takes
    // its block away, so that "B | y" moves up to the second place.
    again.source.source.records[1].set({ "items.{y}._": 1_000_000, "items.{x}._": null });
    await clock.advance(10);
    expect([again.target.blocks, again.target.blockSize]).toEqual([["A | x", "B | y"], 1_000_000]);
    expect(again.document.getValue("t-sampleCount")).toBe(1_000_002);

    again.source.source.remove(again.source.source.records[1]);
    again.source.source.records[0].set({ "items.{x}._": 5 });
    await clock.advance(10);
    expect(again.document.getValue("t-sampleCount")).toBe(5);
    expect(again.document.data.filter(({ k }) => k.startsWith("t.0.sizes.1"))).toEqual([]);

    for (const row of again.source.source.records) row.set({ "items.{x}._": null, "items.{y}._": null });
    await clock.advance(10);
    // With no counts left there are no blocks, but the size stays at the last 5 and doesn't fall
    // to zero.
    expect([again.target.blocks, again.target.blockSize]).toEqual([[], 5]);
  },
);

test("whatever a matrix calls its rows, and however many pieces it counts, what was measured stays with them", async () => {
  // The fixed seed gives the same steps in each run, so a failure at a step can be repeated.
  const random = randomFrom(7);
  const { find, document } = openTestForm(
    [
      { xtype: "matrixtable", key: "m", blocks: ["x"] },
      { xtype: "measurementtable", key: "t" },
    ],
    { template: { repeaters: [{ from: "m", to: ["t"] }] } },
  );
  const [matrix, chart] = [find<MatrixTable>("m"), find<MeasurementTable>("t")];
  for (const _ of "23") matrix.addRow();
  // A plain model of what should be stored. Each row keeps its samples through every change of
  // name and count, also while it has no name or a count of 0.
  const rows = matrix.source.records.map((row) => ({ row, label: "", count: 0, samples: [] as number[] }));
  // Rows with the same label share one block, in the order of the rows: counts of 2 and 3 give
  // five samples, those of the upper row first. Samples not measured yet are 0 here and in
  // `stored`, so both sides can be compared.
  const samplesOf = (label: string, others = rows) =>
    others
      .filter((row) => row.label === label)
      .flatMap(({ count, samples }) => Array.from({ length: count }, (_, at) => samples[at] ?? 0));
  const stored = (name: string) => {
    const [{ sizes = [] } = {}] = readMeasurements({ document }, "t") as { sizes?: Row[] }[];
    const { measurements } = sizes.find((size) => size.name === name) ?? {};
    return Array.from({ length: chart.sizeOf(name) }, (_, at) => (measurements as Row[])?.[at]?._ ?? 0);
  };

  for (let step = 1; step <= 400; step += 1) {
    const place = random(rows.length);
    const one = rows[place];
    // A count is either 0 or at least as many as the row has measured. A smaller one would cut off
    // samples, and which of them are then lost is not the question here.
    if (random(2)) one.label = ["", "A", "B", "C"][random(4)];
    else one.count = random(4) && Math.max(one.samples.length, random(4));
    one.row.set({ label: one.label, "items.{x}._": one.count });
    await clock.advance(10);
    for (const label of "ABC")
      if (samplesOf(label).length) expect(stored(`${label} | x`), `step ${step}`).toEqual(samplesOf(label));

    const at = random(one.count);
    if (!one.label || !one.count) continue;
    // The place in the shared block is the number of samples in the rows above with the same
    // label, plus the place in the row itself. The step is the value, so no two entries are alike
    // and any mix-up shows.
    const index = samplesOf(one.label, rows.slice(0, place)).length + at;
    chart.source.records[0].set({ [chart.valueKey(`${one.label} | x`, index)]: step });
    one.samples[at] = step;
  }
});

test("what was measured stays where somebody else has changed the matrix", async () => {
  const matrix = ["Cyan", "Black"].map((label) => ({ label, items: [{ name: "x", _: 2 }] }));
  // Somebody has renamed "Cyan Dark" and lowered the count for Black while the chart didn't
  // follow. It holds a block that the matrix no longer names, and a third sample where only two
  // are counted.
  const chart = [measured("Chest", { "Cyan Dark | x": [1, 2], "Black | x": [3, 4, 5] })];
  const { find, document } = openTestForm(
    [
      { xtype: "matrixtable", key: "m" },
      { xtype: "measurementtable", key: "t" },
    ],
    {
      template: { repeaters: [{ from: "m", to: ["t"] }] },
      data: Object.fromEntries([...entries("m", matrix), ...entries("t", chart)]),
    },
  );
  const { records } = find<MatrixTable>("m").source;
  const stored = async () => {
    await clock.advance(10);
    const [{ sizes }] = readMeasurements({ document }, "t") as { sizes: Row[] }[];
    return Object.fromEntries(
      sizes.map(({ name, measurements = [] }) => [name, (measurements as Row[]).map((sample) => sample._)]),
    );
  };
  const measuredBefore = { "Cyan Dark | x": [1, 2], "Black | x": [3, 4, 5] };
  find<MatrixTable>("m").fire("afterrender");
  // The matrix adds the block that it names, and takes away neither the block it doesn't know nor
  // the surplus sample: results would be lost without anybody having asked for it.
  expect(await stored()).toEqual({ "Cyan | x": [], ...measuredBefore });
  records[0].set({ "items.{x}._": 1 });
  expect(await stored()).toEqual({ "Cyan | x": [], ...measuredBefore });

  // A row that gets the former name has what was measured under it, behind its own.
  records[0].set({ label: "Cyan Dark" });
  expect(await stored()).toEqual(measuredBefore);
  records[1].set({ label: "Cyan Dark" });
  // Both rows now share a block. The first counts one sample, 1, and the second brings its 3 and
  // 4; the 2, which no row counts, goes behind them. The 5 was beyond Black's count of two, so it
  // doesn't move along and stays at its place under the old name.
  expect(await stored()).toEqual({ "Cyan Dark | x": [1, 3, 4, 2], "Black | x": [undefined, undefined, 5] });
});

// Nominal measures are found by a key that comes from the block's name. The second pattern takes
// "x" from both blocks, so they share one measure; the third takes the label, which is just what
// changes here.
test.each([undefined, "\\| (.*)$", "^(.*) \\|"])(
  "a row of a matrix that is called anew keeps its nominal measures, shared by %s",
  async (blockSpecRegex) => {
    const matrix = ["Jaket", "Shirt"].map((label) => ({ label, items: [{ name: "x", _: 1 }] }));
    const data = { ...Object.fromEntries(matrix.flatMap((row, at) => [...entries(`m.${at}`, row)])) };
    const { find, document } = openTestForm(
      [
        { xtype: "matrixtable", key: "m" },
        { xtype: "measurementtable", key: "t", blockSpecRegex },
      ],
      { template: { repeaters: [{ from: "m", to: ["t"] }] }, data },
    );
    const [source, chart] = [find<MatrixTable>("m"), find<MeasurementTable>("t")];
    source.fire("afterrender");
    chart.source.records[0].set({ [chart.getSpecKey("Jaket | x")]: 54 });
    const specs = () => [0, 1].map((size) => document.getValue(`t.0.sizes.${size}.spec`));
    await clock.advance(10);
    const before = specs();
    // The label is emptied before the new one comes, as when a user clears a cell first. The
    // measures have to outlast the moment in which the row has no name, in which the chart has
    // time to follow.
    for (const label of [null, "Jacket"]) {
      source.source.records[0].set({ label });
      await clock.advance(10);
    }
    expect([chart.blocks[0], specs()]).toEqual(["Jacket | x", before]);
  },
);

/**
 * A row of a chemical table with a limit of 5 and samples called A and B. There are names for two
 * values and no more.
 */
const tested = (parameter: string, method: string, values: readonly unknown[], more: Row = {}) => ({
  parameter,
  method,
  limit: 5,
  samples: values.map((_, at) => ({ name: "AB"[at], _ })),
  ...more,
});

// Without a sign, a value may reach the limit, so 5 passes; with "<" it doesn't. The -1 stands for
// "not detected" and is never over. Once samples have limits of their own, A's 6 counts and the
// row's 5 doesn't.
test("values over the limit are told; one at the limit only where values must stay below it", () => {
  const { table } = open<ChemicalTable>("chemicaltesttable", [tested("Lead", "X", [5])]);
  const [row] = table.source.records;
  const isOver = () => [5, 5.01, -1, null].map((value) => table.isOverLimit(value, "A", row));
  expect(isOver()).toEqual([false, true, false, false]);
  row.set({ sign: "<" });
  expect(isOver()).toEqual([true, true, false, false]);
  table.set({ limitPerValue: true });
  row.set({ [table.limitKey("A")]: 6 });
  expect(isOver()).toEqual([false, false, false, false]);
});

// C is new and starts at -1. B was there before without a result, and must not get one that nobody
// has found.
test("new samples begin with the template's value, those that weren't tested keep none", () => {
  const { table, stored } = open<ChemicalTable>("chemicaltesttable", [tested("Lead", "X", [7, null])], {
    blockDefaultValue: -1,
  });
  table.changeBlocks(["A", "B", "C"]);
  expect([0, 1, 2].map((sample) => stored()[`0.samples.${sample}._`])).toEqual([7, undefined, -1]);
});

test("after its method was changed, a row goes to the others of that method", () => {
  const rows = [tested("Lead", "X", [1]), tested("Zinc", "Y", [2]), tested("Iron", "X", [3])];
  const { table, stored } = open<ChemicalTable>("chemicaltesttable", rows);
  const update = vi.fn();
  table.on("update", update);
  table.editMethods(true);
  // While methods are edited, the list has the three rows and nothing between them, so a row
  // doesn't jump away while somebody types. Lead goes to the rows of method Y only when editing
  // ends, and that is told once.
  expect(table.rows.all.length).toBe(3);
  table.source.records[0].set({ method: "Y" });
  table.editMethods(false);
  expect(update).toHaveBeenCalledOnce();
  expect([0, 1, 2].map((row) => stored()[`${row}.parameter`])).toEqual(["Iron", "Lead", "Zinc"]);
});

test("a corner is dragged over what takes its value", () => {
  const { table } = open<ChemicalTable>("chemicaltesttable", [
    tested("Lead", "X", [-1, 2]),
    tested("Zinc", "X", [0, 4]),
  ]);
  table.room = 1200;
  table.refresh();
  const [grid] = table.surface.grids;
  // Corners of a selection as the grid hands them over: whole records and columns, not keys.
  const area = (names: string[], rows: number[]) => ({
    records: rows.map((row) => table.source.records[row]),
    columns: names.map((name) => grid.columns.find(name)!),
  });
  const [a, b] = [table.valueKey("A"), table.valueKey("B")];
  const drag = (...areas: ReturnType<typeof area>[]) =>
    grid.events.fire("beforeselectionextend", areas[0], areas[1]);
  const values = (...names: string[]) =>
    table.source.records.map((row) => names.map((name) => row.get(name)));

  // The -1 is dragged across four columns and only B takes it. The unit takes texts alone, and a
  // limit can't be "not detected".
  drag(area([a], [0]), area(["unit", "limit", a, b], [0]));
  expect(values("unit", "limit", a, b)).toEqual([
    [undefined, 5, -1, -1],
    [undefined, 5, 0, 4],
  ]);
  // Dragged down, both results go to Zinc, but its name stays: a copied parameter would turn it
  // into a second row for Lead.
  drag(area(["parameter", a, b], [0]), area(["parameter", a, b], [0, 1]));
  expect(values("parameter", a, b)).toEqual([
    ["Lead", -1, -1],
    ["Zinc", -1, -1],
  ]);
});

/**
 * Sets the decimal comma before the form is opened; it is put back after each test. There is room
 * for the whole table, so its first grid has all the samples.
 */
function openResults(rows: readonly Row[], settings = {}) {
  Object.assign(separators, { decimal: ",", thousands: "." });
  const opened = open<ChemicalTable>("chemicaltesttable", rows, settings);
  opened.table.room = 1200;
  opened.table.refresh();
  const [grid] = opened.table.surface.grids;
  return {
    ...opened,
    grid,
    records: opened.table.source.records,
    result: grid.columns.find("samples.{A}._")!,
  };
}

// The row starts with 7, so a refused text shows by the 7 that stays. "0.125" can only be a
// decimal, whereas "1.250" could also mean 1250 with these separators and is refused rather than
// guessed. "No Test" is a valid entry that empties the cell.
test.each([
  ["0.125", true, 0.125],
  ["1,5e-3", true, 0.0015],
  ["1.250", false, 7],
  ["nd", true, -1],
  ["No Test", true, undefined],
  ["<0,5", false, 7],
  ["n.d.", false, 7],
  ["1,5e-3 mg", false, 7],
  ["-5", false, 7],
])("with a decimal comma, %s is a result: %s", (text, isResult, value) => {
  const { grid, records, result, stored, table } = openResults([tested("Lead", "X", [7])]);
  grid.editing.start(records[0], result);
  grid.editing.edit?.field.enterText(text);
  expect([table.validate(), stored()["0.samples.0._"]]).toEqual([isResult, value]);
  // A refused text stays in the field, where it can be corrected; one that was taken leaves no
  // text behind.
  expect(grid.editing.edit?.field.text).toBe(isResult ? undefined : text);
});

test("copied results come back as they were; a pasted text that is none is named, and leaves its cell empty", () => {
  const { grid, records, result, stored } = openResults([
    tested("Lead", "X", [1.234, -1]),
    tested("Zinc", "X", [7, 7]),
  ]);
  const ghost = vi.spyOn(UI, "keptMsg").mockImplementation(() => undefined);
  const selection = grid.selection as CellSelection<(typeof records)[number]>;
  selection.selectRange(
    { row: records[0].key, column: result.id },
    { row: records[0].key, column: "samples.{B}._" },
  );
  const copy = grid.clipboard.getCellData();
  selection.selectCell(records[1], result);
  // The copy has the decimal comma and "ND" as they are shown, and both are read back as 1.234 and
  // -1 without a message.
  grid.clipboard.putCellData(copy);
  // This one is no result: its cell is emptied, and the message names the text with its "<"
  // escaped, as it is shown as HTML. B keeps what came with the first paste.
  grid.clipboard.putCellData("<0,5");
  expect([copy, stored()["1.samples.0._"], stored()["1.samples.1._"]]).toEqual(["1,234\tND", undefined, -1]);
  expect(ghost).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("&lt;0,5"));
});

test("a pasted block goes on in the next grids, without what they repeat; all of it tells how its numbers are written", () => {
  const rows = [measured("Chest", { S: [], M: [] })];
  // Two samples with one to a grid cut each block in two, which makes four grids. Each of them
  // begins with the nominal measure of its block.
  const settings = { blockSize: 2, blockSizeLimit: 1 };
  const { table, stored } = open<MeasurementTable>("measurementtable", rows, settings);
  table.refresh();
  const [{ clipboard, columns, selection }] = table.surface.grids;
  selection.selectCell?.(table.source.records[0], columns.find(table.valueKey("S", 0))!);
  // The 5 skips the nominal measure that the second grid repeats, so S keeps its 10, and 60
  // becomes the one of M. "1,234" alone could be a thousand and more; "2,5" in the same paste
  // shows that the comma is a decimal one.
  clipboard.putCellData("1,234\t5\t60\t2,5");
  expect([table.layout.length, stored()]).toMatchObject([
    4,
    {
      "0.sizes.0.spec": 10,
      "0.sizes.0.measurements.0._": 1.234,
      "0.sizes.0.measurements.1._": 5,
      "0.sizes.1.spec": 60,
      "0.sizes.1.measurements.0._": 2.5,
    },
  ]);
});

test("where parameters are read-only, so are the samples' own limits", () => {
  const { grid, records } = openResults([tested("Lead", "X", [1])], {
    parametersReadOnly: true,
    limitPerValue: true,
  });
  // Asks for pasting, since a paste reaches cells without opening an editor. Of all columns only
  // the result is left, not the limit beside it.
  const open = grid.columns.shown.filter((column) => grid.editing.mayEdit(records[0], column, "paste"));
  expect(open.map(({ id }) => id)).toEqual(["samples.{A}._"]);
});

test("Tab goes from a row's last value to the values of the next one, also in the next grid; a new row is described first", () => {
  const rows = ["Chest", "Length"].map((mp) => measured(mp, { S: [], M: [] }));
  const { table } = open<MeasurementTable>("measurementtable", rows, { blockSize: 1 });
  table.addRow();
  table.room = 400;
  table.refresh();
  const [upper, lower] = [0, 1].map((place) => table.surface.gridAt(place)!);
  // Starts in the last cell of a row in the upper grid, goes one on, and tells where the edit is
  // now. Only one grid has it, so the other is asked when the upper one has none.
  const after = (row: number) => {
    upper.editing.start(table.source.records[row], upper.columns.find(table.valueKey("S", 0))!);
    upper.editing.startNext(1);
    const { record, column } = (upper.editing.edit ?? lower.editing.edit)!;
    return [table.indexOf(record), column.id];
  };
  // From the first row it goes to the second. The third is new, so its point comes before its
  // values. After the last row it goes on in the lower grid, at the top.
  expect([after(0), after(1), after(2)]).toEqual([
    [1, "sizes.{S}.spec of S"],
    [2, "mp"],
    [0, "sizes.{M}.spec of M"],
  ]);
});

// Cutting such a block into parts of a few values would fill the memory long before anything is
// drawn. The layout is therefore one empty grid, while the count stays exact.
test("a quantity that no page has room for is counted, and not laid out", () => {
  const settings = { blockSizeByItem: { S: 7071234567898 } };
  const { table } = open<MeasurementTable>("measurementtable", [measured("Chest", { S: [] })], settings);
  expect([table.sampleCount, table.layout]).toEqual([7071234567898, [[]]]);
});

test("a typed result is stored after a pause, and Escape takes it back", async () => {
  const { grid, records, stored } = openResults([tested("Lead", "X", [1])]);
  grid.editing.start(records[0], grid.columns.find("samples.{A}._")!);
  // "0." is already read as 0 and stored after the pause. "n" may become "nd" but is no result
  // yet, so the last good value stays.
  for (const [text, expected] of [
    ["0.", 0],
    ["0.25", 0.25],
    ["n", 0.25],
  ] as const) {
    grid.editing.edit?.field.enterText(text);
    await clock.advance(500);
    expect(stored()["0.samples.0._"]).toBe(expected);
  }
  // Escape goes back to the value from before the edit, 1, and not to the one that was stored
  // last.
  grid.editing.cancel();
  await clock.advance(10);
  expect(stored()["0.samples.0._"]).toBe(1);
});

// There is nothing more to enter after a choice from two signs, so the edit closes without Enter.
test("picking a sign ends its edit", () => {
  const { grid, records, stored } = openResults([tested("Lead", "X", [1])]);
  grid.editing.start(records[0], grid.columns.find("sign")!);
  const field = grid.editing.edit?.field as ComboBox;
  field.pick(field.items[0]);
  expect([grid.editing.edit, stored()["0.sign"]]).toEqual([undefined, "<"]);
});

test("what another table notes beside measured rows goes along when these are moved or removed", async () => {
  const names = {
    xtype: "table",
    key: "names",
    itemId: "_n",
    columns: ["name", "note"].map((key) => ({ xtype: "gridcol", key })),
  };
  const rows = ["Iron", "Zinc", "Lead"].map((name) => tested(name, "X", [1]));
  const data = Object.fromEntries([
    ...rows.flatMap((row, at) => [...entries(`t.${at}`, row)]),
    ["names.1.note", "of zinc"],
    ["names.2.note", "of lead"],
  ]);
  // The second table has a row for each row of the first and takes its names from there. Its notes
  // are its own, and they have to follow the substance and not the place.
  const { find, document } = openTestForm([{ xtype: "chemicaltesttable", key: "t", itemId: "_t" }, names], {
    data,
    template: {
      repeaters: [
        { from: "t", to: ["names"] },
        { from: "t.parameter", to: ["names.name"] },
      ],
    },
  });
  const table = find<ChemicalTable>("t");
  const notes = () =>
    document
      .getRecords("names.note")
      .map(({ k, v }) => `${k} ${v}`)
      .sort();
  // Zinc goes to the top, and its note from place 1 to 0, while Lead stays third. Then Iron, now
  // second, is removed, and the note on Lead moves up to place 1.
  table.source.move(table.source.records.slice(1, 2), 0);
  clock.advance(20);
  expect(notes()).toEqual(["names.0.note of zinc", "names.2.note of lead"]);
  table.source.remove(table.source.records.slice(1, 2));
  clock.advance(20);
  expect(notes()).toEqual(["names.0.note of zinc", "names.1.note of lead"]);
});
