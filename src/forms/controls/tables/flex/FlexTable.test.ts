/*
 * Tests the table of free texts: what it stores, how it lays its columns out in bands, and how
 * rows and columns come and go. Each test opens a form with one such table and works on it through
 * helpers that list the bands, type into a cell and read the stored JSON. The question before a
 * deletion is mocked and answered with yes unless a test says otherwise.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../../base/dates/clock";
import { UI } from "../../../../ui/UI";
import { openTestForm } from "../../../runtime/testing/openTestForm";
import type { FlexTable } from "./FlexTable";

const clock = new ManualClock();
const confirm = vi.spyOn(UI, "confirmWarning");
const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
beforeEach(() => {
  setClock(clock);
  // The reset also drops earlier calls and answers that were set for one call only.
  confirm.mockReset().mockResolvedValue(true);
});
afterEach(() => setClock());

function open(rows?: unknown, settings: object = {}) {
  // A string goes in as it stands, so that unreadable values can be tested; anything else is
  // turned into JSON.
  const value = typeof rows === "string" ? rows : rows && JSON.stringify(rows);
  const data = value ? { flex: value } : {};
  const { find, document, form } = openTestForm(
    [{ xtype: "flextable", key: "flex", toolbar: true, ...settings }],
    { data },
  );
  const table = find<FlexTable>("flex");
  return {
    table,
    // One text for each band, with the ids of its columns, such as "pos c-0 c-1".
    bands: () => table.surface.grids.map((grid) => grid.columns.every.map(({ id }) => id).join(" ")),
    type(row: number, id: string, text: string) {
      const grid = table.surface.grids.find((each) => each.columns.find(id))!;
      grid.editing.change(table.source.records[row], grid.columns.find(id)!, text);
    },
    stored() {
      // Hands over the values that the form still holds back, before the document is read.
      form.values.flush();
      const text = document.getValue("flex");
      return text && JSON.parse(String(text));
    },
  };
}

test("a new grid stores nothing until a cell gets a text; empty rows at its end never are", () => {
  const { table, type, stored, bands } = open();
  // Two rows and two columns are the defaults, and the header row and first column come on top:
  // three records, and "pos" before c-0 and c-1.
  expect([table.source.records.length, bands(), table.getValue()]).toEqual([3, ["pos c-0 c-1"], null]);
  type(1, "c-1", "x");
  expect(stored()).toEqual([
    ["", "", ""],
    ["", "", "x"],
  ]);
  type(1, "c-1", "");
  expect(stored()).toBe(null);
});

test("where nobody can add rows, those that were left empty are there again", () => {
  // Without a toolbar the one stored row is filled up to 4 rows and the header row, which makes 5.
  // With it, the user can add rows, and the stored one stays alone.
  const rowsWith = (toolbar: boolean) => open([["", "Q1"]], { rows: 4, toolbar }).table.source.records.length;
  expect([false, true].map(rowsWith)).toEqual([5, 1]);
});

test("short rows are filled up", () => {
  const { table } = open([["", "Q1", "Q2"], ["Sales"], null, ["Costs", null, "3"]]);
  expect(JSON.parse(table.getValue()!)).toEqual([
    ["", "Q1", "Q2"],
    ["Sales", "", ""],
    ["", "", ""],
    ["Costs", "", "3"],
  ]);
});

test.each(["{not json", "{}", "[]"])(
  "what can't be read (%s) gives an empty grid that can be filled",
  (text) => {
    const { table, stored } = open(text);
    expect([table.source.records.length, table.getValue()]).toEqual([0, null]);
    table.addRow();
    table.addColumn();
    expect([table.source.records.length, stored()]).toEqual([1, null]);
  },
);

// Beside the first column of 150, 1020 pixels leave room for 8 columns of 100. Nine need two bands
// of at most 5, so 5 and 4. In 200 pixels not even one fits, but each band still shows one.
test.each([
  [1020, 8, ["pos c-0 c-1 c-2 c-3 c-4 c-5 c-6 c-7"]],
  [1020, 9, ["pos c-0 c-1 c-2 c-3 c-4", "pos c-5 c-6 c-7 c-8"]],
  [200, 2, ["pos c-0", "pos c-1"]],
])("in %i pixels, %i columns lie in bands", (room, count, expected) => {
  const row = Array.from({ length: count + 1 }, (_, at) => String(at));
  const { table, bands } = open([row]);
  table.set({ room });
  expect(bands()).toEqual(expected);
  expect(JSON.parse(table.getValue()!)).toEqual([row]); // a narrow screen adds no columns for good
  table.set({ room: 2000 });
  expect(bands()).toHaveLength(1);
});

test("a sheet that no page could show stays as it is", () => {
  // 401 rows of about 400 columns make some 160,000 cells, above the limit of 100,000. The table
  // then loads no rows and leaves the document's value alone.
  const rows = [...Array(400).fill([]), Array(400).fill("x")];
  const { table, stored } = open(rows);
  expect([table.isTooLarge, table.isReadOnly, table.source.records.length]).toEqual([true, true, 0]);
  expect(stored()).toEqual(rows);
});

test("a new column fills the bands up, a deleted one is gone", async () => {
  const { table, bands } = open([Array.from({ length: 9 }, (_, at) => String(at))]);
  // The first column is repeated in each band and isn't counted.
  const counts = () => bands().map((band) => band.split(" ").length - 1);
  table.set({ room: 1020 });
  table.addColumn();
  // The ninth column needs a second band, and a tenth is added to make both equally wide.
  expect(counts()).toEqual([5, 5]);
  await table.removeColumns();
  expect(counts()).toEqual([5, 4]);
});

test("columns go after a question, and those behind them move up", async () => {
  const { table, stored } = open([
    ["", "A", "<b>", "C", ""],
    ["x", "1", "2", "3", "4"],
  ]);
  const [grid] = table.surface.grids;
  const [top] = table.source.records;
  const select = (from: string, to: string) => {
    const selection = grid.selection as unknown as { selectRange(...corners: object[]): void };
    selection.selectRange({ row: top.key, column: from }, { row: top.key, column: to });
  };
  // The range begins in the first column, which can't be removed, so the question names only the
  // other two. Header texts are escaped, since the question is markup.
  select("pos", "c-1");
  confirm.mockResolvedValueOnce(false);
  await table.removeColumns();
  expect(confirm).toHaveBeenLastCalledWith("Delete Columns?", "A<br>&lt;b&gt;");
  select("c-1", "c-1");
  await table.removeColumns();
  expect(stored()).toEqual([
    ["", "A", "C", ""],
    ["x", "1", "3", "4"],
  ]);
  // The new layout has cleared the selection, so the last column is meant. Its header is empty,
  // and it is called by its place, with the first column counted as 1.
  await table.removeColumns(); // the last one
  expect(confirm).toHaveBeenLastCalledWith("Delete Columns?", "4");
  await table.removeRows();
  expect(confirm).toHaveBeenLastCalledWith("Delete Rows?", "x");
  expect(stored()).toEqual([["", "A", "C"]]);
  // This removes the header row, the next call finds no row to ask about, and without rows there
  // are no columns to remove either.
  await table.removeRows();
  await table.removeRows();
  await table.removeColumns();
  expect(ghost).toHaveBeenLastCalledWith("No columns to remove.");
});
