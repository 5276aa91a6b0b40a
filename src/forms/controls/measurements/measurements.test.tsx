/*
 * Runs the measurement and chemical test tables in a browser and checks them by clicking, typing
 * and pasting as a user would. Most tests build a table by its type name through `show`, act on it
 * through `page` and `userEvent`, then compare the records behind it, the grids it is split into,
 * or the page itself. One test opens a whole form instead, because it needs two tables that depend
 * on each other. The bare imports are there for their side effects alone, as tables are asked for
 * by a string and not by a class. Since grids are redrawn after an action, the tests wait with
 * `expect.element` or `expect.poll` before relying on a new layout.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { create, type Settings } from "../../../ui/Component";
import { ComponentView } from "../../../ui/components/ComponentView";
import { painted } from "../../../ui/painted";
import { draw } from "../../../ui/testing/draw";
import { openTestForm } from "../../runtime/testing/openTestForm";
import "..";
import "../types";
import type { BlockTable } from "./BlockTable";

/**
 * Settings are spread last, so a test can override the default width of 700. The type parameter is
 * only asserted by the cast, and waiting for the first grid lets callers read `surface.grids` at
 * once.
 */
async function show<T extends BlockTable>(type: string, settings: Settings): Promise<T> {
  const table = create(type, { toolbar: true, width: 700, ...settings }) as T;
  draw(<ComponentView component={table} />);
  await expect.element(page.getByRole("grid").first()).toBeVisible();
  return table;
}

const rowOf = (mp: string, ...names: string[]) => ({ mp, sizes: names.map((name) => ({ name })) });
/**
 * Gives one entry per grid for the same row and column position, so `[1, 5]` means 1 in the first
 * grid and 5 in the second. A position without a shown column gives undefined.
 */
const cells = (table: BlockTable, row: number, column: number) =>
  table.surface.grids.map(({ columns, rows }) => columns.shown[column]?.value(rows.records[row]));

test("values are entered down each column, sample after sample, and on in the next grid, which ends with a new row", async () => {
  const value = [rowOf("Chest", "S", "M"), rowOf("Length", "S", "M")];
  const table = await show("measurementtable", { value, blockSize: 2, width: 600 });
  await expect.poll(() => table.surface.grids.length).toBe(2);
  // Each of the two grids has its own row for Chest, hence `first()`. The index counts from zero
  // and matches column 5 in `cells`.
  await page.getByRole("row", { name: "Chest" }).first().getByRole("gridcell").nth(5).click();
  for (let value = 1; value <= 9; value++) await userEvent.keyboard(`${value}{Enter}`);
  // Two rows take 1 and 2 down column 5, then 3 and 4 down column 6. The second grid goes on with
  // 5 to 8 in the same way, and 9 lands in a third row below 8.
  expect([0, 1, 2].map((row) => [cells(table, row, 5), cells(table, row, 6)])).toEqual([
    [
      [1, 5],
      [3, 7],
    ],
    [
      [2, 6],
      [4, 8],
    ],
    [
      [undefined, undefined],
      [undefined, 9],
    ],
  ]);
});

test("numbers typed on below a column of them go to the top of the next one; below a name they begin a row", async () => {
  const table = await show("measurementtable", {
    value: [rowOf("Chest", "S"), rowOf("Length", "S")],
    blockSize: 1,
  });
  await page.getByRole("row", { name: "Chest" }).getByRole("gridcell").nth(2).click();
  for (let value = 1; value <= 8; value++) await userEvent.keyboard(`${value}{Enter}`);
  // With two rows, eight numbers fill four columns, each pair being one column from top to bottom.
  expect([2, 3, 4, 5].map((column) => [0, 1].map((row) => cells(table, row, column)[0]))).toEqual([
    [1, 2],
    [3, 4],
    [5, 6],
    [7, 8],
  ]);
  await page.getByRole("gridcell", { name: "Length" }).click();
  // The first Enter only leaves Length for the place below it; the name typed there makes the
  // third record.
  await userEvent.keyboard("{Enter}Hem{Enter}");
  expect(table.source.records.map((row) => row.get("mp"))).toEqual(["Chest", "Length", "Hem"]);
});

test.each([
  ["S", ["1.", "2", "5"], 1.25],
  ["M", ["1.", "2", "5"], 1.25],
  ["S", ["", "28", ".5"], 28.5],
  ["M", ["", "28", ".5"], 28.5],
  ["S", ["", "", "64.5"], 64.5],
])("on a tablet that is turned, typing goes on in the same cell: size %s, %j", async (size, parts, value) => {
  const table = await show("measurementtable", { value: [rowOf("Chest", "S", "M")], width: 1000 });
  const key = `sizes.{${size}}.measurements.2._`;
  // The cell starts with a value, so the result also shows that typing replaces it: 1.25, not
  // something joined to 30.
  table.source.records[0].set({ [key]: 30 });
  // Found by its column key, because its position among the cells depends on how many grids there
  // are.
  await userEvent.click(document.querySelector(`[role=gridcell][data-column="${key}"]`) as Element);
  for (const [turn, part] of parts.entries()) {
    // Turns alternate between one grid at width 1000 and two at 500. For `["", "28", ".5"]`
    // nothing is typed at first, 28 goes in with two grids and .5 with one again, which must add
    // up to 28.5.
    const grids = 1 + (turn % 2);
    table.set({ width: 1000 / grids });
    await expect.poll(() => table.surface.grids.length).toBe(grids);
    if (part) await userEvent.keyboard(part);
  }
  await userEvent.keyboard("{Enter}");
  expect(table.source.records[0].get(key)).toBe(value);
});

test("sizes are typed into the toolbar; several make a group", async () => {
  const table = await show("measurementtable", { blockEmptyText: "Input sizes...", enableGroups: true });
  await page.getByPlaceholder("Input sizes...").click();
  await userEvent.keyboard("S{Enter}M{Enter}");
  await expect.element(page.getByRole("columnheader", { name: "M", exact: true })).toBeVisible();
  await page.getByRole("button", { name: "Add Group" }).click();
  await userEvent.keyboard("M{Enter}L{Enter}");
  await page.getByRole("button", { name: "Create Group" }).click();
  // M stands both alone and in the group, and the group's label has L first although M was typed
  // first.
  expect(table.blocks).toEqual(["S", "M", "L | M"]);
});

test("with steps, a press on a value counts it up and down", async () => {
  const table = await show("measurementtable", { value: [rowOf("Chest", "S")], blockSize: 1 });
  await page.getByRole("button", { name: "cm/inch" }).click();
  await page.getByRole("button", { name: "Pick Values" }).click();
  await page.getByRole("row", { name: "Chest" }).getByRole("gridcell").nth(5).click();
  for (let times = 0; times < 3; times++) await page.getByRole("button", { name: "+1/8" }).click();
  await expect.element(page.getByRole("gridcell", { name: "3/8" })).toBeVisible();
  // Three steps of 1/8 make 0.375: the cell shows the fraction, while the record keeps the decimal
  // number.
  expect(cells(table, 0, 5)).toEqual([0.375]);
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("button", { name: "+1/8" })).not.toBeInTheDocument();
});

test("what is chosen for a sample goes on to the next one, too", async () => {
  const value = ["Lead", "Nickel", "Zinc"].map((parameter) => ({ parameter, samples: [{ name: "A" }] }));
  const table = await show("chemicaltesttable", { value, width: 1000 });
  const column = table.surface.grids[0].columns.shown.length - 1;
  await page.getByRole("row", { name: "Lead" }).getByRole("gridcell").nth(column).click();
  await page.getByRole("button", { name: "Open" }).click();
  await page.getByRole("option", { name: "ND" }).click();
  // No cell is clicked between the choice and this typing, so 0.25 reaches Nickel only if choosing
  // ND has moved on by itself. ND is stored as -1 and No Test as null.
  await userEvent.keyboard("0.25{Enter}No Test{Enter}");
  expect([0, 1, 2].map((row) => cells(table, row, column)[0])).toEqual([-1, 0.25, null]);
});

test("a block of a spreadsheet pasted into an empty name fills the cells from there on", async () => {
  const table = await show("chemicaltesttable", { width: 1000 });
  await page.getByRole("gridcell").nth(1).click();
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "7439-92-1\tLead\tmg/kg\t0.1\t>\t90\n50-00-0\tFormaldehyde");
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  // The event is dispatched on the focused element with its own data, so the system clipboard is
  // not involved; it bubbles to reach handlers further up.
  document.activeElement?.dispatchEvent(paste);
  await expect.element(page.getByText('These don\'t fit, and left their cells empty: ">"')).toBeVisible();
  await expect.element(page.getByText("There was no room for 1 row of what was pasted.")).toBeVisible();

  await page.getByRole("gridcell", { name: "Lead" }).click();
  // End puts the caret behind the existing text, so the addition is appended instead of replacing
  // Lead. The limit of 90 shows that a refused value does not shift those after it.
  await userEvent.keyboard("{End} (Pb){Enter}{Tab}");
  const { cas, parameter, limit } = table.source.records[0].getData();
  expect([cas, parameter, limit]).toEqual(["7439-92-1", "Lead (Pb)", 90]);
});

test.each([
  {
    names: { xtype: "table", key: "names", columns: [{ xtype: "gridcol", key: "name" }] },
    table: { xtype: "chemicaltesttable", key: "t", blockDataListT: "names.name" },
    data: { "names.0.name": "A", "t.0.parameter": "Lead", "t.0.samples.0.name": "A" },
    result: "t.0.samples.0._",
  },
  {
    names: { xtype: "matrixtable", key: "names" },
    table: { xtype: "measurementtable", key: "t" },
    repeaters: [{ from: "names", to: ["t"] }],
    data: { "names.0.label": "A", "names.0.items.0.name": "M", "names.0.items.0._": 1, "t.0.mp": "Lead" },
    result: "t.0.sizes.0.measurements.0._",
  },
])("after a name is corrected, a click leads into $table.xtype, which follows it", async (each) => {
  const template = { repeaters: each.repeaters ?? [] };
  const { document, pages } = openTestForm([each.names, each.table], { data: each.data, template });
  draw(<ComponentView component={pages.children[0]} />);
  await page.getByRole("gridcell", { name: "A", exact: true }).click();
  // There is no Enter here: the next click has to commit the name and still land in its cell while
  // the other table takes over the change.
  await userEvent.keyboard("A1");
  await page.getByRole("row", { name: "Lead" }).getByRole("gridcell").last().click();
  await userEvent.keyboard("7{Enter}");
  await expect.element(page.getByRole("columnheader", { name: "A1" })).toBeVisible();
  // The value must be found under index 0, which shows that the sample was renamed and not joined
  // by a second one.
  await expect.poll(() => document.getValue(each.result)).toBe(7);
});

test("of thousands of samples, only the grids near the view are made", async () => {
  const table = await show("measurementtable", {
    value: [rowOf("Chest", "S")],
    blockSize: 3000,
    width: 1000,
  });
  await page.getByRole("columnheader", { name: "20", exact: true }).click();
  window.scrollTo(0, document.body.scrollHeight);
  await expect.element(page.getByRole("columnheader", { name: "3000" })).toBeInTheDocument();
  // `layout` covers all 3000 samples, ten to an entry on average, while `surface.grids` holds only
  // those that were made.
  expect([table.layout.length, table.surface.grids.length < 80]).toEqual([300, true]);
});

/**
 * Measurements here are deviations from the spec of 32.5. With `absoluteValues` the same two are
 * written as 32.625 (32.5 + 0.125) and 32.125 (32.5 - 0.375).
 */
const waist = (...measurements: number[]) => ({
  value: [{ mp: "Waist", lowTol: 0.25, uppTol: 0.25, sizes: [{ name: "32", spec: 32.5, measurements }] }],
  format: "imperial",
});
test.each([
  ["chemicaltesttable", { value: [{ parameter: "Lead", limit: 90, samples: [{ name: "A", _: 12 }] }] }],
  ["measurementtable", { value: [rowOf("Chest", "S")], blockSize: 5 }],
  ["measurementtable", waist(0.125, -0.375)],
  ["measurementtable", { ...waist(32.625, 32.125), absoluteValues: true }],
])("on a phone, a %s needs no scrolling to the side", async (type, settings) => {
  await show(type, { ...settings, width: 357 });
  await painted();
  const grids = page.getByRole("grid").elements();
  // Comparing lists of differences makes a failure show which grid is too wide and by how many
  // pixels.
  expect(grids.map((grid) => grid.scrollWidth - grid.clientWidth)).toEqual(grids.map(() => 0));
});
