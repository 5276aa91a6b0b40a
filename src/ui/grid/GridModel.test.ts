/*
 * Drives grid models that are never drawn and checks how sorting, filters, grouping, selection,
 * editing, the clipboard and saved state act on one another. The tests build small collections
 * with grids on them, act through the model as a user or program would, and read the outcome from
 * the grid's rows, the source's records or the events fired. Columns are taken by position from
 * `columns.shown`, so the order in which a grid gets its columns matters to the assertions.
 * Sources and grids are built anew within each test, so no records or settings pass from one to
 * the next.
 */
import { expect, test } from "vitest";
import { Collection } from "../../base/records/Collection";
import { int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { TreeCollection } from "../../base/records/TreeCollection";
import { checkColumn } from "./columns/kinds/checkColumn";
import { dateColumn } from "./columns/kinds/dateColumn";
import { numberColumn } from "./columns/kinds/numberColumn";
import { rowNumberColumn } from "./columns/kinds/rowNumberColumn";
import { textColumn } from "./columns/kinds/textColumn";
import { GridModel, type GridSettings } from "./GridModel";
import { putBackState, readState } from "./GridState";
import { GridSurface } from "./GridSurface";
import { CellSelection } from "./selection/CellSelection";
import { RowSelection } from "./selection/RowSelection";

class Item extends record({
  id: int(),
  name: text(""),
  size: value<number | null>(null),
  made: value<Date | null>(null),
  done: value(false),
}) {}

/**
 * Id and size both equal the position in the list, so `items("a", "b", "c")` holds sizes 0, 1 and
 * 2. The expected sums, filters and pasted rows below count on these numbers.
 */
function items(...names: string[]): Collection<Item> {
  const source = new Collection(Item);
  source.loadData(names.map((name, id) => ({ id, name, size: id })));
  return source;
}

/**
 * The given settings are spread last, so `columns` or `selection` from a test replaces the default
 * as a whole and isn't merged with it. The default order of name, size, made and done is what the
 * tests destructure by.
 */
function gridOf(source: Collection<Item>, settings: Partial<GridSettings<Item>> = {}): GridModel<Item> {
  return new GridModel<Item>({
    source,
    selection: new CellSelection<Item>(),
    columns: [
      textColumn({ dataIndex: "name", editor: {} }),
      numberColumn({ dataIndex: "size", editor: {} }),
      dateColumn({ dataIndex: "made" }),
      checkColumn({ dataIndex: "done" }),
    ],
    ...settings,
  });
}

/**
 * An empty name still adds its comma, so "b,a10,a2," means four rows of which the last is unnamed.
 */
const names = (grid: GridModel<Item>) => grid.rows.records.map(({ name }) => name).join();

test("sorts naturally with empty values last in both directions, and numbers rows by their source", () => {
  const grid = gridOf(items("", "b", "a10", "a2"));
  const [name] = grid.columns.shown;
  // With no sorter present, a call without a direction sorts ascending. The "ASC" that follows
  // finds that same order already set and returns early, while "DESC" builds a new sorter.
  grid.sort(name);
  expect(names(grid)).toBe("a2,a10,b,");
  grid.sort(name, "ASC");
  expect(names(grid)).toBe("a2,a10,b,");
  grid.sort(name, "DESC");
  expect(names(grid)).toBe("b,a10,a2,");
  // "b" now leads the grid but stands second in the source, hence index 1.
  expect(grid.rows.sourceIndexOf(grid.rows.records[0])).toBe(1);
});

test("a filter of the program stays when the user's are cleared", () => {
  const grid = gridOf(items("a", "b", "c"));
  const [name, size] = grid.columns.shown;
  // This predicate goes straight to the rows under a key of its own, while the next ones belong to
  // columns. Clearing the column filters therefore brings back "c" but not "b".
  grid.rows.filters.set("hidden", (item) => item.name !== "b");
  grid.filters.set(name, "like", "c");
  grid.filters.set(size, "lt", 5);
  expect(names(grid)).toBe("c");
  // "eq" takes the place of the "lt" set before: the column is left with `{ eq: 2 }`, not with
  // both conditions.
  grid.filters.set(size, "eq", 2);
  expect(grid.filters.of(size)).toEqual({ eq: 2 });
  grid.filters.clear();
  expect(names(grid)).toBe("a,c");
});

// A number is found by what its format shows as well as by what it holds. 0.1 + 0.2 is slightly
// more than 0.3 but shows as 0.30, and 9.375 matches both its rounded form 9.38 and itself.
test.each([
  [0.1 + 0.2, 0.3],
  [9.375, 9.38],
  [9.375, 9.375],
])("the number %d is found as %d", (held, wanted) => {
  const columns = [numberColumn<Item>({ dataIndex: "size", format: "0.00" })];
  const grid = gridOf(items("a", "b"), { columns });
  grid.rows.records[0].set({ size: held });
  grid.filters.set(grid.columns.shown[0], "eq", wanted);
  expect(names(grid)).toBe("a");
});

test("groups rows, each group with its summaries", () => {
  const source = items("x", "y", "x");
  const grid = gridOf(source);
  const [name, size] = grid.columns.shown;
  size.change({ summaryType: "sum" });
  // Descending puts y (record 1) before x (records 0 and 2). Each group is a header, its records
  // and a summary, which makes seven rows, with the header of x at index 3.
  grid.groupBy(name, { summaries: true, descending: true });
  const shape = () =>
    grid.rows.all.map((row) => (row.kind === "record" ? row.record.id : row.kind)).join(" ");
  expect(shape()).toBe("group 1 summary group 0 2 summary");
  const [, , , head] = grid.rows.all;
  if (head.kind === "group") grid.rows.toggleGroup(head);
  expect(shape()).toBe("group 1 summary group summary");
  // Revealing a record inside the closed group opens that group again.
  grid.rows.reveal(source.records[0]);
  expect(shape()).toBe("group 1 summary group 0 2 summary");
  expect(grid.summaryOf(size, source.records)).toBe(3);
  // Focus stops at headers and records but passes over summaries: from record 1 it goes to the
  // header of x. After record 2 only a summary follows, so the next move returns false.
  const stops = [0, 1, 1, 1, 1].map((step) => grid.focus.move(step, 0) && grid.focus.row?.kind);
  expect(stops).toEqual(["group", "record", "group", "record", "record"]);
  expect(grid.focus.move(1, 0)).toBe(false);

  // These settings replace the earlier ones, so groups are ascending again and have no summaries.
  // Headers that can't be closed are no stops: even a focus set on row 0 moves to record 0, then
  // 2, then 1 across the next header.
  grid.groupBy(name, { collapsible: false });
  grid.focus.set({ row: 0 });
  const passed = [0, 1, 1].map((step) => {
    grid.focus.move(step, 0);
    return grid.focus.record?.id;
  });
  expect(passed).toEqual([0, 2, 1]);
});

test("a tree shows open branches, and the way to what a filter leaves", () => {
  class Node extends record({ id: text() }) {}
  const source = new TreeCollection(Node);
  source.loadData([
    { id: "a", children: [{ id: "a1" }, { id: "a2", children: [{ id: "a21" }] }] },
    { id: "b" },
  ]);
  const grid = new GridModel<Node>({ source, columns: [{ dataIndex: "id", tree: true }] });
  const shape = () =>
    grid.rows.all.map((row) => row.kind === "record" && `${row.record.id}:${row.lines}`).join(" ");
  // `lines` has one digit per level, 1 where a later sibling is shown at that level and 0 where
  // none is. Once all is open, a21 has "100": b follows a, but nothing follows a2 or a21. Under
  // the filter b is gone, so a turns from 1 to 0.
  expect(shape()).toBe("a:1 b:0");
  grid.rows.filters.set("search", ({ id }) => id === "a21");
  expect(shape()).toBe("a:0 a2:00 a21:000");
  grid.rows.filters.clear();
  grid.rows.reveal(source.find("a21") as Node);
  expect(shape()).toBe("a:1 a1:11 a2:10 a21:100 b:0");
});

test("every change of a cell may be refused before and after, and is told once written", () => {
  const source = items("a");
  const grid = gridOf(source);
  const [name, , , done] = grid.columns.shown;
  const [item] = source.records;
  const told: unknown[] = [];
  grid.events.on("edit", ({ field, originalValue, value, by }) =>
    told.push([field, originalValue, value, by]),
  );

  // `on` returns the function that removes the listener. While it is there, both ways to change a
  // cell are refused: opening an editor, and a direct change such as a tick.
  const end = grid.events.on("beforeedit", () => false);
  expect([grid.editing.start(item, name), grid.editing.change(item, done, true, "check")]).toEqual([
    false,
    false,
  ]);
  end();

  expect(grid.editing.start(item, name)).toBe(true);
  const field = grid.editing.edit?.field;
  field?.enterText("b");
  // A plain refusal keeps the editor open with what was typed. That is why the second `complete`
  // can write "b" without typing it again, and why "edit" is told once for the name.
  const endCheck = grid.events.on("validateedit", ({ value }) => value !== "b");
  expect(grid.editing.complete()).toBe(false);
  expect(item.name).toBe("a");
  endCheck();
  expect(grid.editing.complete()).toBe(true);
  grid.editing.change(item, done, true, "check");
  expect(told).toEqual([
    ["name", "a", "b", "editor"],
    ["done", false, true, "check"],
  ]);
});

test("a refusal marked as cancelled ends the edit and keeps the value", () => {
  const source = items("a");
  const grid = gridOf(source);
  grid.events.on("validateedit", (change) => {
    // With `cancel` set, the refusal closes the editor, and `complete` returns true although
    // nothing was written. Without it, the edit would stay open and `complete` would return false.
    change.cancel = true;
    return false;
  });
  grid.editing.start(source.records[0], grid.columns.shown[0]);
  grid.editing.edit?.field.enterText("b");
  expect(grid.editing.complete()).toBe(true);
  expect([source.records[0].name, grid.editing.edit]).toEqual(["a", undefined]);
});

test("opening and leaving an editor changes nothing, also where the old value isn't allowed any more", () => {
  const source = items("a", "b");
  const grid = gridOf(source, { columns: [numberColumn({ dataIndex: "size", editor: { minValue: 5 } })] });
  const [first, second] = source.records;
  const [column] = grid.columns.shown;
  // The sizes 0 and 1 both lie below the minimum of 5. Going on to the second row still works,
  // because an untouched value is neither refused nor written.
  grid.editing.start(first, column);
  expect(grid.editing.start(second, column)).toBe(true);
  expect(source.records.some(({ isChanged }) => isChanged)).toBe(false);

  // A typed 2 is below the minimum, so the editor stays on the second row and won't open
  // elsewhere. 7 is allowed, and starting on the first row writes it on the way.
  grid.editing.edit?.field.enterText("2");
  expect(grid.editing.start(first, column)).toBe(false);
  grid.editing.edit?.field.enterText("7");
  expect(grid.editing.start(first, column)).toBe(true);
  expect(second.size).toBe(7);
});

/**
 * With no cell chosen, text lands from the first cell on. A final line break adds no row, and
 * lines beyond the last record are dropped. Rows shorter than the widest one count as filled up
 * with empty pieces: in the last case "y" has no tab, yet its size is cleared because the line
 * above has two pieces.
 */
const pasted: [title: string, text: string, expected: unknown[]][] = [
  [
    "rows and columns",
    "x\t12\ny\t13\n",
    [
      ["x", 12],
      ["y", 13],
      ["c", 2],
    ],
  ],
  [
    "beyond the last row",
    "x\ny\nz\nmore",
    [
      ["x", 0],
      ["y", 1],
      ["z", 2],
    ],
  ],
  [
    "no number, and the cell is empty",
    "x\t12 kg",
    [
      ["x", null],
      ["b", 1],
      ["c", 2],
    ],
  ],
  [
    "an empty piece clears",
    "x\t\ny",
    [
      ["x", null],
      ["y", null],
      ["c", 2],
    ],
  ],
];
test.each(pasted)("pastes %s", (_title, text, expected) => {
  const source = items("a", "b", "c");
  gridOf(source).clipboard.putCellData(text);
  expect(source.records.map(({ name, size }) => [name, size])).toEqual(expected);
});

test("pasted dates have the day first where one of them shows it", () => {
  const source = items("a", "b");
  const grid = gridOf(source);
  // 13 can't be a month, so the whole paste is read day first and 03/04 becomes 3 April. Months of
  // `Date` count from 0, hence the 3 in the expected dates.
  grid.clipboard.putCellData("a\t1\t03/04/2026\nb\t2\t13/04/2026");
  const made = grid.columns.shown[2];
  expect(source.records.map((record) => made.value(record))).toEqual([
    new Date(2026, 3, 3),
    new Date(2026, 3, 13),
  ]);
});

test("a paste reads each column's kind, writes a row once and passes over what is locked", () => {
  const source = items("a", "b");
  const grid = gridOf(source);
  const [name, , made, done] = grid.columns.shown;
  const [first, second] = source.records;
  grid.marks.set(second, name, { readOnly: true });
  let updates = 0;
  source.events.on("update", () => {
    updates += 1;
  });
  // Several cells change in each row, but a row is written in one go, so two rows give two
  // updates. The locked name of the second row stays "b" while its other cells take their values.
  grid.clipboard.putCellData("x\t1\t2026-03-05\tFALSE\ny\t2\t05 Mar 2026\tyes");
  expect([first.name, second.name, second.size, updates]).toEqual(["x", "b", 2, 2]);
  expect([made.value(first), made.value(second)]).toEqual([new Date(2026, 2, 5), new Date(2026, 2, 5)]);
  expect([done.value(first), done.value(second)]).toEqual([false, true]);
  grid.clipboard.putCellData("x\t1\t2026-03-05\tja\ny\t2\t05 Mar 2026\toffen");
  expect([done.value(first), done.value(second)]).toEqual([true, false]);
  grid.clipboard.putCellData("x\t1\t2026-03-05\tja\ny\t2\t05 Mar 2026\tnein");
  expect([done.value(first), done.value(second)]).toEqual([true, false]);

  // A listener that returns false stops the paste before any cell is written.
  grid.events.on("beforeputcelldata", () => false);
  grid.clipboard.putCellData("z");
  expect(first.name).toBe("x");
});

test("texts with tabs, lines and quotes come back as they were copied", () => {
  // Unprotected, the tab and the line break in the first name would split it into several cells.
  // The other names check that quotes belonging to a text aren't taken for such protection.
  const names = ["x\t1\ny", '"', '"Best"', '12" ruler'];
  const selection = new CellSelection<Item>();
  const from = gridOf(items(...names), { selection });
  selection.selectAll();
  const source = items("a", "b", "c", "d");
  gridOf(source).clipboard.putCellData(from.clipboard.getCellData());
  expect(source.records.map(({ name }) => name)).toEqual(names);
});

test("quotes that a cell doesn't need are part of its text", () => {
  const source = items("a");
  gridOf(source).clipboard.putCellData('"x"\t2\n');
  expect(source.records[0].name).toBe('"x"');
});

test("copies a range as text; cutting empties it, unless the grid is read-only", () => {
  const source = items("a", "b", "c");
  const selection = new CellSelection<Item>();
  const grid = gridOf(source, { selection });
  const [first, second] = grid.rows.all;
  // The range runs from its lower right corner to its upper left one. The copied text still
  // follows the order shown, name before size and first row before second.
  selection.selectRange({ row: second.key, column: "size" }, { row: first.key, column: "name" });
  expect(grid.clipboard.getCellData()).toBe("a\t0\nb\t1");
  grid.readOnly = true;
  // The second argument asks for a cut. A read-only grid still hands out the text but leaves its
  // cells as they are; otherwise names become "" and sizes null.
  expect(grid.clipboard.getCellData("raw", true)).toBe("a\t0\nb\t1");
  expect(source.records[0].name).toBe("a");
  grid.readOnly = false;
  grid.clipboard.getCellData("raw", true);
  expect(source.records.map(({ name, size }) => [name, size])).toEqual([
    ["", null],
    ["", null],
    ["c", 2],
  ]);
});

test("Ctrl+A selects all rows; where they are ticked, it takes all ticks away again", () => {
  const selectAll = { key: "a", ctrlKey: true } as KeyboardEvent;
  const left = [false, true].map((simple) => {
    const selection = new RowSelection<Item>({ mode: "multi", simple });
    gridOf(items("a", "b"), { selection });
    // The keys are pressed twice on the same selection. Without `simple` the second press selects
    // both rows again; with it, the second press clears them.
    return [1, 2].map(() => selection.key(selectAll) && selection.records.length);
  });
  expect(left).toEqual([
    [2, 2],
    [2, 0],
  ]);
});

test("what a filter hides is no longer selected, unless the selection keeps it", () => {
  // The filter hides "a" after both rows were selected. By default one record remains selected,
  // while "listed" keeps both.
  const kinds = [undefined, "listed"] as const;
  const left = kinds.map((keeps) => {
    const selection = new RowSelection<Item>({ mode: "multi", keeps });
    const grid = gridOf(items("a", "b"), { selection });
    selection.selectAll();
    grid.filters.set(grid.columns.shown[0], "like", "b");
    return selection.records.length;
  });
  expect(left).toEqual([1, 2]);
});

test("rows' numbers alone leave the clipboard as it is: pasted, they would empty cells", () => {
  const columns = [rowNumberColumn<Item>(), textColumn<Item>({ dataIndex: "name" })];
  const selection = new CellSelection<Item>();
  const grid = gridOf(items("a", "b", "c"), { columns, selection });
  const [first, second] = grid.rows.all;
  const [number, name] = grid.columns.shown;
  // The first range covers the row numbers alone and copies nothing. The second also takes in the
  // names, and its text has no pieces for the numbers.
  const copies = [number, name].map(({ id }) => {
    selection.selectRange({ row: first.key, column: number.id }, { row: second.key, column: id });
    return [grid.clipboard.hasCells, grid.clipboard.getCellData()];
  });
  expect(copies).toEqual([
    [false, ""],
    [true, "a\nb"],
  ]);
});

test("the chosen row is the one that is typed in, however its editor was reached", () => {
  const grid = gridOf(items("a", "b", "c"), { selection: new RowSelection<Item>({ mode: "multi" }) });
  const [first, second, third] = grid.rows.records;
  const [name, , , done] = grid.columns.shown;
  grid.selection.select([first, third]);
  grid.editing.start(second, name);
  expect(grid.selection.records).toEqual([second]);
  // The words name the stops on the way: size and done of the second row, then name of the third.
  // The date column has no editor and is passed over. The selection moves along when the row
  // changes.
  for (const _ of ["size", "done", "name"]) grid.editing.startNext(1);
  expect([grid.selection.records, grid.editing.edit?.column]).toEqual([[third], name]);
  grid.editing.startNext(-1);
  expect([grid.selection.records, grid.focus.column]).toEqual([[second], done]);
});

test("the empty last row becomes a record when something is typed into it", () => {
  const source = items("a");
  // The draft is shown by the grid but isn't in the source, hence one record against two. Typing
  // into it adds it to the source and puts a fresh draft behind it, which is the trailing comma in
  // "a,b,".
  const newRow = { create: () => new Item(), add: (item: Item) => source.add(item) };
  const grid = gridOf(source, { newRow });
  expect([source.records.length, grid.rows.records.length]).toEqual([1, 2]);
  grid.editing.change(grid.rows.records[1], grid.columns.shown[0], "b");
  expect(names(grid)).toBe("a,b,");
  expect(source.records.length).toBe(2);
});

test("the column of row numbers grows with their length", async () => {
  const source = items("a");
  const grid = gridOf(source, { columns: [rowNumberColumn()] });
  const [column] = grid.columns.shown;
  // Columns are fitted only while the grid is followed, and the width may come a little later, so
  // it is polled for. Row numbers of up to five digits then need more room than the single 1.
  const end = grid.follow();
  await expect.poll(() => column.fullWidth).toBe(46);
  source.loadData(Array.from({ length: 10_000 }, (_, id) => ({ id })));
  await expect.poll(() => column.fullWidth).toBeGreaterThan(60);
  end();
});

test("a grid comes back as it was left", () => {
  const source = items("a", "b", "c");
  const grid = gridOf(source);
  const [name, size] = grid.columns.shown;
  grid.sort(size, "DESC");
  grid.filters.set(name, "like", "b");
  size.resize(150);
  name.change({ hidden: true });
  grid.columns.move(size, name);

  const next = gridOf(source);
  // Passing the state through JSON makes sure that it is plain data and loses nothing when it is
  // stored as text.
  putBackState(next, JSON.parse(JSON.stringify(readState(grid))));
  expect(readState(next)).toEqual(readState(grid));
  expect(names(next)).toBe("b");
});

test("other columns take over sorting and filters by their ids", () => {
  const source = items("a", "b", "c");
  const grid = gridOf(source);
  grid.sort(grid.columns.shown[0], "DESC");
  grid.filters.set(grid.columns.shown[1], "gt", 0);
  // Its id is still "name", so the descending sort carries over but now compares the new values: b
  // gives -1 and c gives -2, so b comes first. By name it would be "c,b". The filter on size goes
  // on hiding a, whose size is 0.
  const backwards = { dataIndex: "name", value: ({ id }: Item) => -(id ?? 0) } as const;
  grid.setColumns([backwards, numberColumn({ dataIndex: "size" })]);
  expect(names(grid)).toBe("b,c");
});

test("grids on the same rows hold one selection between them", () => {
  const first = gridOf(items("a", "b"));
  // Sharing `rows` shares the sorters too, so sorting the first grid reorders the second. Columns
  // and selections stay separate, and the surface clears one selection when the other grid gets
  // one.
  const second = new GridModel<Item>({
    rows: first.rows,
    columns: [{ dataIndex: "size" }],
    selection: new CellSelection(),
  });
  const surface = new GridSurface<Item>();
  surface.set([first, second]);
  first.selection.key?.({ key: "a", ctrlKey: true } as KeyboardEvent);
  expect(surface.selected).toBe(first);
  second.selection.key?.({ key: "a", ctrlKey: true } as KeyboardEvent);
  expect([surface.selected, first.selection.area]).toEqual([second, undefined]);
  first.sort(first.columns.shown[0], "DESC");
  expect(names(second)).toBe("b,a");
});

test("a new record of a sorted collection stands in its place", () => {
  class Dated extends record({ day: text() }) {}
  // The order comes from the collection itself. The grid has no sorter and not even a column, and
  // shows the records as the source places them.
  const source = new Collection(Dated, { sort: [{ by: "day", descending: true }] });
  const grid = new GridModel({ source, columns: [] });
  source.add(new Dated({ day: "1" }), new Dated({ day: "2" }));
  expect(grid.rows.records.map(({ day }) => day)).toEqual(["2", "1"]);
});
