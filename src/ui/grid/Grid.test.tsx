/*
 * Runs the grid in a real browser, from the model down to what is seen. A test usually builds a
 * model over a few numbered records, draws it into a small scrolling box, acts on it by mouse,
 * keys or clipboard events, and then compares the records, the model's state or the page. Drawing
 * lags behind the model, so checks on what is drawn mostly wait and retry, while values in the
 * records are read at once after the last key. Helpers find cells by their drawn place, so a row
 * has to be drawn before it is asked for.
 */
import { action } from "mobx";
import { flushSync } from "react-dom";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { separators } from "../../base/numbers/numberFormat";
import { Collection } from "../../base/records/Collection";
import { flag, int, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { undoInPlace } from "../gestures/undoInPlace";
import { painted } from "../painted";
import { draw } from "../testing/draw";
import { cutTextAt } from "../tips/cutText";
import { actionColumn } from "./columns/kinds/actionColumn";
import { checkColumn } from "./columns/kinds/checkColumn";
import { listColumn } from "./columns/kinds/listColumn";
import { numberColumn } from "./columns/kinds/numberColumn";
import { rowNumberColumn } from "./columns/kinds/rowNumberColumn";
import { textColumn } from "./columns/kinds/textColumn";
import { GridModel, type GridSettings } from "./GridModel";
import { GridSurface } from "./GridSurface";
import { CellSelection } from "./selection/CellSelection";
import { FormsModel } from "./selection/FormsModel";
import { Grid } from "./view/Grid";

/**
 * The defaults show in the tests that empty cells: a deleted name becomes an empty text and a
 * deleted amount 0, while id, which is declared without a default, becomes null.
 */
class Item extends record({ id: int(), name: text(""), amount: int(0), done: flag(false) }) {}

/**
 * Draws the grids one below the other in a box of 500 by 300 pixels, which is what scrolls around
 * grids at full height; tests find it as #page. The key is the id of a grid's first shown column,
 * so two grids drawn together must begin with different columns. Labels count from 1: the second
 * grid is "Items 2".
 */
function show(...grids: GridModel<Item>[]): void {
  draw(
    <div id="page" style={{ height: 300, width: 500, overflow: "auto" }}>
      {grids.map((grid, index) => (
        <Grid key={grid.columns.shown[0].id} grid={grid} label={`Items ${index + 1}`} />
      ))}
    </div>,
  );
}

/**
 * Record n has the id n, the name "Item n" and the amount n % 7, so amounts run from 0 to 6 and
 * begin again: item 6 has 6, item 7 has 0. With up to seven rows, each amount equals its row's
 * index, which the expected values below build on.
 */
function itemGrid(count: number, settings: Partial<GridSettings<Item>> = {}): GridModel<Item> {
  const source = new Collection(Item);
  source.loadData(Array.from({ length: count }, (_, id) => ({ id, name: `Item ${id}`, amount: id % 7 })));
  const columns = [
    textColumn<Item>({ dataIndex: "name", text: "Name", flex: 1, editor: {} }),
    numberColumn<Item>({ dataIndex: "amount", text: "Amount", width: 90, editor: {} }),
    checkColumn<Item>({ dataIndex: "done", text: "Done" }),
  ];
  // The settings are spread last, so a test's own source or columns replace these. With another
  // source, the count has no effect, which is why such tests pass 0.
  return new GridModel<Item>({ source, columns, ...settings });
}

/**
 * Counts the rows that are drawn, from the top of the document, and not the records: in a table
 * that has been scrolled, 0 is the first row drawn. A row that isn't drawn makes this throw; a
 * column that isn't there gives null in spite of the cast.
 */
const cell = (row: number, column: string) =>
  document.querySelectorAll("[data-key]")[row].querySelector(`[data-column=${column}]`) as HTMLElement;

test("draws the rows in view, and others after scrolling", async () => {
  const grid = itemGrid(10_000);
  show(grid);
  await expect.element(page.getByText("Item 0", { exact: true })).toBeVisible();
  // A box of 300 pixels shows about nine rows of 33 pixels, so 30 leaves room for some drawn
  // beyond the edges, but not for a table that draws all 10,000.
  expect(document.querySelectorAll(".grid-row").length).toBeLessThan(30);
  grid.view?.scrollToRow(9999);
  await expect.element(page.getByText("Item 9999")).toBeInViewport();
});

test("draws every row for print", async () => {
  show(itemGrid(120, { drawsAll: true, fullHeight: true }));
  await expect.poll(() => document.querySelectorAll(".grid-row").length).toBe(120);
  // 120 rows at 33 pixels make 3960, many times the height of the box: the rows must take up their
  // room in the page, not just exist in it.
  expect(document.querySelector("#page")?.scrollHeight).toBeGreaterThan(120 * 33);
});

test("comes back scrolled as it was left", async () => {
  const grid = itemGrid(1000);
  show(grid);
  await expect.element(page.getByText("Item 1", { exact: true })).toBeVisible();
  grid.view?.scrollToRow(500, "start");
  await expect.element(page.getByText("Item 501")).toBeInViewport();
  // Drawing nothing takes the table off the page, and flushSync has that done before the same
  // model is drawn again. The place it was scrolled to can therefore come only from the model, not
  // from an element that stayed.
  flushSync(() => draw());
  show(grid);
  await expect.element(page.getByText("Item 501")).toBeInViewport();
});

test("shows at its edge that columns lie behind it, and only then", async () => {
  const grid = itemGrid(3);
  show(grid);
  await expect.element(page.getByText("Item 0")).toBeVisible();
  const table = page.getByRole("grid");
  await expect.element(table).not.toHaveAttribute("data-more-right");
  grid.setColumns([{ dataIndex: "name", width: 700 }]);
  await expect.element(table).toHaveAttribute("data-more-right");
  grid.setColumns([{ dataIndex: "name", width: 100 }]);
  await expect.element(table).not.toHaveAttribute("data-more-right");
  document.querySelector<HTMLElement>("#page")!.style.width = "300px";
  // Waits until the model has measured the narrower box. The attribute is absent before and after,
  // so without this the last check could pass before the grid had noticed the change at all.
  await expect.poll(() => grid.columns.room).toBeLessThanOrEqual(300);
  await expect.element(table).not.toHaveAttribute("data-more-right");
});

test("the scrollbar of a wide table has room below the last row", async () => {
  const grid = itemGrid(1, { fullHeight: true });
  show(grid);
  // Measures from the first row drawn to the lower edge of the grid. That is the space below the
  // last row only because this grid has a single one.
  const bottomOf = (selector: string) => document.querySelector(selector)!.getBoundingClientRect().bottom;
  const room = () => bottomOf(".vexo-grid") - bottomOf(".grid-row");
  await expect.poll(room).toBe(0);
  grid.setColumns([{ dataIndex: "name", width: 700 }]);
  await expect.poll(room).toBeGreaterThan(9);
});

test("the way to the last row ends there, and not below the grid", async () => {
  const grid = itemGrid(100, { fullHeight: true });
  show(grid);
  const around = document.querySelector("#page") as HTMLElement;
  around.style.paddingBottom = "100px";
  await expect.element(page.getByText("Item 1", { exact: true })).toBeVisible();
  grid.view?.scrollToRow(99);
  const bottomOf = (element: HTMLElement) => element.getBoundingClientRect().bottom;
  // Below the grid lie 100 pixels of padding. Were the box scrolled to its very end, the last row
  // would stand about 100 pixels above the lower edge; it has to be within 20 of it.
  await expect
    .poll(() => bottomOf(page.getByText("Item 99").element() as HTMLElement))
    .toBeGreaterThan(bottomOf(around) - 20);
});

test("the last row stays where it is when it gets higher with its editor", async () => {
  const grid = itemGrid(30, { fullHeight: true, rowHeight: "auto" });
  show(grid);
  const around = document.querySelector("#page") as HTMLElement;
  around.style.paddingBottom = "200px";
  grid.view?.scrollToRow(29);
  const last = page.getByText("Item 29");
  await expect.element(last).toBeInViewport();
  around.scrollTop += 1;
  // The view has to have taken in the scrolling by hand before the place is remembered. Otherwise
  // its late answer to that one pixel could be mistaken for an answer to the row's new height.
  await expect.poll(() => grid.view?.scrollTop).toBe(around.scrollTop);
  const { scrollTop } = around;
  grid.view?.scrollToRow(29);
  (last.element().closest(".grid-row") as HTMLElement).style.height = "40px";
  // Nothing is supposed to happen, so there is nothing to wait for. Five frames give the grid time
  // to measure the higher row and to scroll after it, if it were going to.
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
  expect(around.scrollTop).toBe(scrollTop);
});

test("a click on a header sorts, another one turns the order", async () => {
  show(itemGrid(20));
  const header = page.getByRole("columnheader", { name: "Name" });
  await header.click();
  await header.click();
  // Row 0 is the header. That "Item 19" leads the descending order shows that the numbers within
  // texts are compared as numbers: letter by letter, "Item 9" would come first.
  await expect.element(page.getByRole("row").nth(1)).toHaveTextContent("Item 19");
  await header.hover();
  await page.getByRole("button", { name: "Name: menu" }).click();
  await page.getByRole("menuitem", { name: "Sort Ascending" }).click();
  await expect.element(page.getByRole("row").nth(1)).toHaveTextContent("Item 0");
});

test("a column's menu goes on while it hides others, and opens again after it has hidden its own", async () => {
  const grid = itemGrid(3, { hideableColumns: true });
  show(grid);
  const header = page.getByRole("columnheader", { name: "Amount" });
  const openColumns = async () => {
    await header.hover();
    await page.getByRole("button", { name: "Amount: menu" }).click();
    await page.getByRole("menuitem", { name: "Columns" }).click();
  };
  await openColumns();
  // The menu is opened once for both clicks. Hiding "Name" must leave it open, or the second entry
  // couldn't be found; hiding "Amount", the column that the menu belongs to, closes it.
  for (const name of ["Name", "Amount"]) await page.getByRole("menuitemcheckbox", { name }).click();
  expect(grid.columns.shown.map(({ id }) => id)).toEqual(["done"]);
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  grid.columns.find("amount")?.change({ hidden: false });
  await openColumns();
  await page.getByRole("menuitemcheckbox", { name: "Name" }).click();
  expect(grid.columns.shown.map(({ id }) => id)).toEqual(["name", "amount", "done"]);
});

test("the middle of a right-aligned header sorts, however short its text is", async () => {
  const grid = itemGrid(3);
  grid.setColumns([numberColumn<Item>({ dataIndex: "amount", text: "Lot", width: 90 })]);
  show(grid);
  const header = page.getByRole("columnheader", { name: "Lot" });
  // A click without a position goes to the middle of the element. In a header 90 pixels wide with
  // three letters at its right edge, that is beside the text, which is the very part under test.
  await header.click();
  await expect.element(header).toHaveAttribute("aria-sort", "ascending");
});

test("one click opens an editor, Tab goes on to the next cell, Enter writes", async () => {
  const grid = itemGrid(3);
  show(grid);
  await page.getByText("Item 1").click();
  await userEvent.keyboard("Changed{Tab}7{Enter}");
  const [, item] = grid.rows.records;
  expect([item.name, item.amount]).toEqual(["Changed", 7]);
  // The 9 is typed into the last row's amount and dropped by Escape, so that stays 2. The arrow
  // then goes on to the box beside it, which the space key ticks.
  await userEvent.keyboard("{ArrowDown}{Enter}9{Escape}{ArrowRight} ");
  const [, , last] = grid.rows.records;
  expect([last.amount, last.done]).toEqual([2, true]);
});

test("Tab stops at a box for the space key, and goes on to the next row", async () => {
  const grid = itemGrid(3);
  show(grid);
  await page.getByText("Item 1").click();
  await userEvent.keyboard("Changed{Tab}7{Tab} {Tab}Next{Enter}");
  const items = grid.rows.records.map(({ name, amount, done }) => [name, amount, done]);
  expect(items.slice(1)).toEqual([
    ["Changed", 7, true],
    ["Next", 2, false],
  ]);
});

test("readings are typed down a column: each into its cell, also after one that is refused", async () => {
  const grid = itemGrid(5, { isFilledIn: true });
  show(grid);
  await page.getByText("Item 0").click();
  // "1x" is refused, yet Enter goes on from it, so 13 lands in the third row and not in the
  // refused cell. Record 1 keeps its amount of 1, while its cell goes on showing "1x" and the
  // model lists that text as open.
  await userEvent.keyboard("{Tab}11{Enter}1x{Enter}13{Enter}");
  cell(4, "amount").click();
  // 16 is dropped by Escape, so the last row keeps its 15, and the arrow leads to the row above
  // for 14.
  await userEvent.keyboard("15{Enter}16{Escape}{ArrowUp}14{Enter}");
  const amounts = () => grid.rows.records.map(({ amount }) => amount);
  expect([amounts(), cell(1, "amount").textContent]).toEqual([[11, 1, 13, 14, 15], "1x"]);
  expect(grid.editing.openTexts).toMatchObject([{ text: "1x" }]);
  // After 14 and Enter the keyboard is in row 4, so three arrows up lead to row 1. Writing 12
  // there replaces the refused text, and none is left open.
  await userEvent.keyboard("{Escape}{ArrowUp}{ArrowUp}{ArrowUp}12{Enter}");
  expect([amounts(), grid.editing.openTexts]).toEqual([[11, 12, 13, 14, 15], []]);
});

test("the first click on a cell selects its text, also where Enter has led; arrows end what is typed and go on", async () => {
  const grid = itemGrid(4, { isFilledIn: true });
  grid.setColumns([textColumn<Item>({ dataIndex: "name", cellWrap: true, editor: {} })]);
  show(grid);
  const names = () => grid.rows.records.map(({ name }) => name);
  const click = () => userEvent.click(document.querySelector(".grid-editor textarea")!);
  await page.getByText("Item 0").click();
  await userEvent.keyboard("3-4{Enter}");
  await click();
  await userEvent.keyboard("4{Enter}");
  // The first of these two clicks would select the whole text, as after the 3-4 above, where 4
  // took the place of "Item 1". The second one sets the cursor into the text, so the b is added:
  // "Item 2b".
  await click();
  await click();
  await userEvent.keyboard("{End}b{Enter}");
  expect(names()).toEqual(["3-4", "4", "Item 2b", "Item 3"]);
  // Begins in the last row, where Enter has led. Going up, 1, 2, 3 and 4 are written into rows 3,
  // 2, 1 and 0. Two arrows down from row 0 lead to row 2, where 5 replaces the 2: read from the
  // top, that is 4, 3, 5, 1.
  await userEvent.keyboard("1{ArrowUp}2{ArrowUp}3{ArrowUp}4{ArrowDown}{ArrowDown}5{ArrowDown}");
  expect(names()).toEqual(["4", "3", "5", "1"]);
});

test("keys lead on from a cell until its text is opened; in half a sentence, arrows to the sides move the cursor", async () => {
  const grid = itemGrid(3, { isFilledIn: true });
  show(grid);
  await page.getByText("Item 0").click();
  // After "One" and after 16 the arrows leave the cell, as its text was typed over and never
  // opened. Home opens the 17 with the cursor at its start, so the next arrow only passes the 1,
  // and 0 makes it 107.
  await userEvent.keyboard(
    "One{ArrowRight}16{ArrowLeft}{ArrowRight}{ArrowLeft}Two{ArrowRight}17{Home}{ArrowRight}0{Enter}",
  );
  await expect.poll(() => [grid.rows.records[0].name, grid.rows.records[0].amount]).toEqual(["Two", 107]);
  await page.getByText("Item 1").click();
  // F2 opens the text with the cursor at its end: x is added, one step back, then y, which gives
  // "Item 1yx". In "Loose thrad" the arrows stay in the cell without F2, and two steps back put
  // the e before "ad".
  await userEvent.keyboard(
    "{ArrowRight}{ArrowLeft}{F2}x{ArrowLeft}y{Enter}Loose thrad{ArrowLeft}{ArrowLeft}e{Enter}",
  );
  expect(grid.rows.records.map(({ name }) => name)).toEqual(["Two", "Item 1yx", "Loose thread"]);
});

/** The cell in which the cursor is seen, and where the keyboard is. */
function seenCell(grid: GridModel<Item>): string {
  // An open editor counts first of all as the place of the cursor; else it is the focused cell,
  // but only while its grid shows that it has the keyboard. The row is given by its place in the
  // table's present order, so a row that moved would be noticed.
  const seen = document.querySelector<HTMLElement>(".edited, .vexo-grid:focus-visible .focused");
  const row = seen?.closest<HTMLElement>("[data-key]")?.dataset.key ?? "";
  return seen ? `${grid.rows.indexOf(row)} ${seen.dataset.column}` : "none";
}

/** Sends what the clipboard's keys do to whatever has the focus. Returns what is in the clipboard then. */
function useClipboardKey(type: "copy" | "cut" | "paste", text = ""): string {
  // The event carries a clipboard of its own, and the real one isn't touched. What a handler puts
  // in for copy or cut can be read from the same object afterwards; after a paste without such a
  // handler, it is still the text that was given.
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", text);
  const event = new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true });
  // An event made by a script has no default action, so the browser inserts or deletes nothing by
  // itself: any change comes from the program. flushSync has it drawn before the caller goes on.
  flushSync(() => document.activeElement?.dispatchEvent(event));
  return clipboardData.getData("text/plain");
}

// The same keys must do the same in each arrangement. Sorting turns the seven amounts round to 6
// down to 0. The filter lets all of them through at first, but would drop a row whose amount
// reaches 50, which several of the values typed and pasted here do.
describe.each<[string, (grid: GridModel<Item>) => void]>([
  ["plain", () => {}],
  ["sorted", (grid) => grid.sort(grid.columns.find("amount")!, "DESC")],
  ["filtered", (grid) => void grid.rows.filters.set("small", ({ amount }) => amount < 50)],
])("in a %s table", (_arrangement, arrange) => {
  async function showTable() {
    const columns = [
      textColumn<Item>({ dataIndex: "name", text: "Name", width: 150, cellWrap: true, editor: {} }),
      numberColumn<Item>({ dataIndex: "amount", text: "Amount", width: 90, editor: {} }),
      numberColumn<Item>({ dataIndex: "id", text: "Number", width: 90, editor: {} }),
    ];
    const selection = new CellSelection<Item>({ columnSelect: true });
    const grid = itemGrid(7, {
      columns,
      selection,
      isFilledIn: true,
      hasClipboard: true,
      // With this, Enter in the last row can lead on to where a new row would begin. No cell is
      // seen there, and what is typed must not end up in a row that exists.
      mayAddRow: () => true,
    });
    arrange(grid);
    show(grid);
    await expect.element(page.getByText("Item 0")).toBeVisible();
    const { records } = grid.rows;
    // Everything is compared as text, so an emptied id appears as "null".
    const values = () => records.map(({ name, amount, id }) => [name, amount, id].map(String));
    return { grid, records, values };
  }

  test("what is typed after any key, click or paste changes the cell in which the cursor is seen, and no other", async () => {
    const { grid, records, values } = await showTable();
    const input = () => document.querySelector<HTMLInputElement>(".grid-editor input")!;
    const toLast = "{Control>}{End}{/Control}{Enter}";
    // "in" a text, what is typed is added to it. Elsewhere, it takes its place.
    const steps: [act: string | (() => unknown), seen: string, isIn?: "in"][] = [
      ["", "2 amount"],
      ["{ArrowUp}", "1 amount"],
      ["{ArrowDown}", "3 amount"],
      ["{ArrowLeft}", "2 name"],
      ["{ArrowRight}", "2 id"],
      ["{PageUp}", "0 amount"],
      ["{PageDown}", "6 amount"],
      ["{Control>}{Home}{/Control}", "0 amount"],
      ["{Control>}{End}{/Control}", "6 amount"],
      ["{Tab}", "2 id"],
      ["{Shift>}{Tab}{/Shift}", "2 name"],
      ["{Enter}", "3 amount"],
      ["{Shift>} {/Shift}", "2 amount"],
      ["{Escape}{Shift>} {/Shift}", "2 amount"],
      ["{Escape}{ArrowDown}{Delete}", "3 amount"],
      ["{Home}", "2 amount", "in"],
      ["{F2}", "2 amount", "in"],
      ["{Escape}{F2}", "2 amount", "in"],
      [() => userEvent.click(input()), "2 amount", "in"],
      [
        () => userEvent.keyboard("{Escape}").then(() => userEvent.dblClick(cell(2, "amount"))),
        "2 amount",
        "in",
      ],
      [() => userEvent.keyboard("{Control}").then(() => useClipboardKey("paste", "9\n60\n1")), "2 amount"],
      [() => userEvent.keyboard("{Escape}").then(() => useClipboardKey("cut")), "2 amount"],
      [() => page.getByRole("columnheader", { name: "Number" }).click(), "none"],
      [toLast, "none"],
      [`${toLast}{Delete}{Enter}{F2}`, "none"],
      [`${toLast}{PageUp}`, "0 amount"],
      [`${toLast}{Control>}{Home}{/Control}`, "0 amount"],
    ];
    // Name and amount are put back before each step, since the step before has typed into one of
    // them. An id may stay changed; that does no harm, because the expected values are read anew
    // in each step.
    const given = records.map(({ name, amount }) => ({ name, amount }));
    for (const [act, seen, isIn] of steps) {
      for (const [at, record] of records.entries()) record.set(given[at]);
      await painted();
      await userEvent.click(cell(2, "amount"));
      await (typeof act === "string" ? act && userEvent.keyboard(act) : act());
      // The step itself is part of both sides, so that a failure tells which one it was.
      expect([act, seenCell(grid)]).toEqual([act, seen]);
      const [row, column] = seen.split(" ");
      // Read after the act and before the 7 is typed: what a paste or Delete has changed is
      // already in it, and only the seen cell is replaced. For "none" there is no column after the
      // split, so nothing at all may change.
      const expected = values();
      const place = ["name", "amount", "id"].indexOf(column);
      // Amounts have one digit here, and the 7 is added before or after it, depending on where the
      // cursor stands: a 2 becomes 72 after Home and 27 after F2. Where no text is open, the 7
      // replaces it.
      if (column) expected[Number(row)][place] = isIn ? expect.stringMatching(/^(7.|.7)$/) : "7";
      await userEvent.keyboard("7{Enter}");
      expect([act, values()]).toEqual([act, expected]);
      // A 7 would lead the descending order, and 72 would fall to the filter, yet the rows must
      // stay where they are while the keyboard is in the table.
      expect(grid.rows.records).toEqual(records);
    }
  });

  test("what is cut and pasted back, and what is pasted beside it, stands in the same rows", async () => {
    const { grid, records, values } = await showTable();
    const before = values();
    await userEvent.dragAndDrop(cell(1, "amount"), cell(3, "amount"));
    const copy = useClipboardKey("cut");
    useClipboardKey("paste", copy);
    expect([values(), grid.rows.records]).toEqual([before, records]);
    // 70 and 60 are beyond the filter's limit, and 5 between them breaks the descending order. If
    // rows moved or vanished at once, the names, the 71 and the emptied ids that follow would land
    // in other records.
    useClipboardKey("paste", "70\n5\n60");
    await userEvent.keyboard("{Escape}");
    await userEvent.click(cell(0, "name"));
    await page.getByRole("columnheader", { name: "Number" }).click();
    await userEvent.click(cell(1, "name"));
    useClipboardKey("paste", "a\nb\nc");
    await userEvent.click(cell(1, "amount"));
    // Typed over the pasted 70 and not ended by Enter: the click on another cell has to write it.
    await userEvent.keyboard("71");
    await userEvent.click(cell(3, "id"));
    await userEvent.dragAndDrop(cell(1, "id"), cell(3, "id"));
    await userEvent.keyboard("{Delete}");
    expect(grid.rows.records).toEqual(records);
    expect(values()).toEqual([
      before[0],
      ["a", "71", "null"],
      ["b", "5", "null"],
      ["c", "60", "null"],
      ...before.slice(4),
    ]);
  });

  test("a drag from a clicked cell selects cells; within it, or from a text that has been opened, it selects text", async () => {
    const { grid, records } = await showTable();
    const names = records.map(({ name }) => name);
    const text = () => document.querySelector(".grid-editor textarea")!;
    const selected = () => grid.selection.area?.records.length;
    await userEvent.click(cell(1, "name"));
    // The cell's own text lies under the pointer where the drag begins, since the click has opened
    // an editor there. As nothing was done to that text yet, the drag still selects cells: rows 1
    // to 3, hence three records.
    await userEvent.dragAndDrop(text(), cell(3, "name"));
    expect(selected()).toBe(3);
    await userEvent.keyboard("{Delete}");
    expect(records.map(({ name }) => name)).toEqual([names[0], "", "", "", ...names.slice(4)]);

    await userEvent.click(cell(0, "name"));
    const [sourcePosition, targetPosition] = [2, 20].map((x) => ({ x, y: 12 }));
    // Both points lie in the same text, near its start, so only some letters are selected. "New"
    // replaces those, and the rest stays behind it, which the pattern at the end asks for. Now
    // that the text has been opened, a drag out to another cell selects no more than this one.
    await userEvent.dragAndDrop(text(), text(), { sourcePosition, targetPosition });
    await userEvent.keyboard("New");
    await userEvent.dragAndDrop(text(), cell(2, "name"));
    expect(selected()).toBe(1);
    await userEvent.keyboard("{Enter}");
    expect(records[0].name).toMatch(/^New.+/);
  });

  test("Shift with an arrow or a click chooses more cells, and what is typed goes in where they begin; in a text that has been opened, they select text", async () => {
    const { grid, records } = await showTable();
    const amounts = () => records.map(({ amount }) => amount);
    const before = amounts();
    await userEvent.click(cell(1, "amount"));
    // F2 puts the cursor behind the single digit, and Shift with the arrow selects that digit, so
    // 7 replaces it. Enter then leads to row 2, which must be the whole selection: the Shift
    // before was meant for the text.
    await userEvent.keyboard("{F2}{Shift>}{ArrowLeft}{/Shift}7{Enter}");
    expect(grid.selection.area?.records).toEqual([records[2]]);
    await userEvent.keyboard("{Shift>}{ArrowDown}{ArrowDown}{/Shift}{Delete}");
    expect(amounts()).toEqual([before[0], 7, 0, 0, 0, ...before.slice(5)]);
    // Rows 2 to 4 have just been emptied, and typing begins in row 2, where the selection began,
    // not in row 4, where it ended. So 1 and 2 go into rows 2 and 3, and row 4 keeps its 0.
    await userEvent.keyboard("1{Enter}2{Enter}");
    await userEvent.click(cell(0, "amount"));
    await userEvent.keyboard("{Shift>}");
    await userEvent.click(cell(1, "amount"));
    await userEvent.keyboard("{/Shift}{Delete}3{Enter}4{Enter}");
    expect(amounts()).toEqual([3, 4, 1, 2, 0, ...before.slice(5)]);
    await userEvent.click(cell(0, "name"));
    // The selection covers the names of rows 0 and 1; Tab goes on from where it began, so 5 goes
    // into the amount of row 0.
    await userEvent.keyboard("{Shift>}{ArrowDown}{/Shift}{Tab}5{Enter}");
    expect(amounts()).toEqual([5, 4, 1, 2, 0, ...before.slice(5)]);
  });

  test("a copied empty cell empties those that it is pasted to", async () => {
    const { records } = await showTable();
    records[1].set({ name: "" });
    await painted();
    await userEvent.click(cell(1, "name"));
    const copy = useClipboardKey("copy");
    await userEvent.click(cell(2, "name"));
    useClipboardKey("paste", copy);
    // Only the cell that was pasted to is emptied. The name below it shows that the copy counts as
    // one cell, and not as two lines.
    expect(records.slice(1, 4).map(({ name }) => name)).toEqual(["", "", records[3].name]);
  });
});

test("Delete empties all selected cells", async () => {
  const grid = itemGrid(3, { isFilledIn: true, selection: new CellSelection() });
  show(grid);
  await expect.element(page.getByText("Item 0")).toBeVisible();
  await userEvent.dragAndDrop(cell(1, "name"), cell(2, "amount"));
  await userEvent.keyboard("{Delete}");
  expect(grid.rows.records.map(({ name, amount }) => [name, amount])).toEqual([
    ["Item 0", 0],
    ["", 0],
    ["", 0],
  ]);
});

test("the chosen cell gets all that is typed, also when it was scrolled away", async () => {
  const grid = itemGrid(1000, { isFilledIn: true });
  show(grid);
  await page.getByText("Item 0", { exact: true }).click();
  await userEvent.keyboard("{Escape}");
  grid.view?.scrollToRow(900);
  await expect.element(page.getByText("Item 900")).toBeInViewport();
  // Row 0 isn't drawn any more when the F arrives, and it has to be brought back before it can
  // have an editor. None of the letters may be lost meanwhile.
  await userEvent.keyboard("First{Enter}");
  expect(grid.rows.records[0].name).toBe("First");
});

test("Shift and Enter begin a line in a cell, Enter ends it", async () => {
  const grid = itemGrid(2, { isFilledIn: true });
  grid.setColumns([textColumn<Item>({ dataIndex: "name", cellWrap: true, editor: {} })]);
  show(grid);
  await page.getByText("Item 0").click();
  await userEvent.keyboard("{Escape}One{Shift>}{Enter}{/Shift}two{Enter}Three{Enter}");
  expect(grid.rows.records.map(({ name }) => name)).toEqual(["One\ntwo", "Three"]);
});

test("undoing in a grid leaves what was typed into other fields", async () => {
  undoInPlace();
  const grid = itemGrid(2, { isFilledIn: true });
  draw(
    <>
      <input aria-label="Remark" />
      <Grid grid={grid} />
    </>,
  );
  const remark = page.getByRole("textbox", { name: "Remark" });
  await remark.click();
  await userEvent.keyboard("Seam");
  await page.getByText("Item 0").click();
  const undo = "{Control>}z{/Control}";
  // Undo is pressed in three situations: in an editor where nothing was typed yet, in the next
  // cell after "New" has been written, and after Escape, when no editor is open. Each time the
  // browser could turn to "Seam" in the other field.
  await userEvent.keyboard(`${undo}New{Enter}${undo}{Escape}${undo}`);
  await expect.element(remark).toHaveValue("Seam");
  expect(grid.rows.records.map(({ name }) => name)).toEqual(["New", "Item 1"]);
});

test("in a sorted grid, rows stay until the keyboard leaves it", async () => {
  const grid = itemGrid(100);
  grid.sort(grid.columns.find("name")!);
  show(grid);
  const edited = () => [grid.editing.edit?.record.name, grid.editing.edit?.column.id];
  await page.getByText("Item 0", { exact: true }).click();
  await userEvent.keyboard("Zip{Tab}");
  await expect.element(page.getByRole("textbox", { name: "Amount" })).toHaveFocus();
  await userEvent.keyboard("5");
  // "Zip" belongs at the end of this order, but its row still stands first, as the keyboard has
  // only gone on to the next cell.
  expect(cell(0, "name").textContent).toBe("Zip");
  await page.getByText("Item 1", { exact: true }).click();
  expect(edited()).toEqual(["Item 1", "name"]);
  await userEvent.keyboard("Zoo");
  await userEvent.click(cell(0, "amount"));
  expect(edited()).toEqual(["Zip", "amount"]);
  // The point lies outside the box of 500 by 300 pixels, so the keyboard leaves the grid. Only
  // then are the rows put in order, and both changed names go to the end.
  await userEvent.click(document.body, { position: { x: 600, y: 400 } });
  await expect.poll(() => grid.rows.records.slice(-2).map(({ name }) => name)).toEqual(["Zip", "Zoo"]);
});

test("an open editor lies beside the frozen columns, not beneath them", async () => {
  const columns = [
    textColumn<Item>({ dataIndex: "name", text: "Name", width: 200, locked: true }),
    numberColumn<Item>({ dataIndex: "amount", text: "Amount", width: 200, editor: {} }),
    numberColumn<Item>({ dataIndex: "id", text: "Number", width: 200, editor: {} }),
  ];
  show(itemGrid(1, { columns }));
  await expect.element(page.getByText("Item 0")).toBeVisible();
  cell(0, "amount").click();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("textbox", { name: "Number" })).toHaveFocus();
  // Three columns of 200 pixels don't fit into 500, so going to the last one scrolls the table. On
  // the way back, "Amount" could be left beneath the frozen column, whose right edge it is
  // compared with, give or take a pixel.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(page.getByRole("textbox", { name: "Amount" })).toHaveFocus();
  const { right } = cell(0, "name").getBoundingClientRect();
  expect(cell(0, "amount").getBoundingClientRect().left).toBeGreaterThanOrEqual(right - 1);
});

test("the keyboard comes to the first cell that can be filled in, Tab goes on, and after Escape it leaves", async () => {
  const columns = [
    textColumn<Item>({ dataIndex: "name", text: "Name", width: 200, editor: {}, readOnly: true }),
    numberColumn<Item>({ dataIndex: "id", text: "Number", width: 200, editor: {} }),
    numberColumn<Item>({ dataIndex: "amount", text: "Amount", width: 90, editor: {} }),
  ];
  const grid = itemGrid(2, { columns, isFilledIn: true });
  show(grid);
  await expect.element(page.getByText("Item 0")).toBeVisible();
  // The first Tab enters the grid at the id of row 0, as names are read-only. The second goes to
  // its amount, which gets 7. Two more lead to the amount of row 1, where Escape drops the 8, and
  // the last Tab leaves the grid.
  await userEvent.keyboard("{Tab}{Tab}7{Tab}{Tab}8{Escape}{Tab}");
  expect(grid.rows.records.map(({ id, amount }) => [id, amount])).toEqual([
    [0, 7],
    [1, 1],
  ]);
  expect(document.activeElement?.closest(".vexo-grid")).toBeNull();
});

test("a click meets the row that was pressed, also when the edit that it ends brings others", async () => {
  const source = new Collection(Item);
  source.loadData([0, 1, 2].map((id) => ({ id, name: `Item ${id}` })));
  const grid = itemGrid(0, { source });
  grid.events.on("edit", () => source.insert(1, [new Item({ id: 9, name: "Detail" })]));
  show(grid);
  await page.getByText("Item 0").click();
  await userEvent.keyboard("New");
  const { x, y, width, height } = cell(2, "name").getBoundingClientRect();
  // The click goes to a point that was measured before, not to the cell: a locator would follow
  // the cell when it moves. The press ends the edit, "Detail" comes in above, and "Item 1" slides
  // to where "Item 2" was. The row that was pressed must still be the one that opens.
  await userEvent.click(document.body, { position: { x: x + width / 2, y: y + height / 2 } });
  await expect.element(page.getByText("Detail")).toBeVisible();
  expect(grid.editing.edit?.record.name).toBe("Item 2");
});

test("the keyboard starts at the first cell, reaches what cells hold, and comes back by Escape; the row that it is on is the chosen one", async () => {
  const press = vi.fn();
  const grid = itemGrid(3, { readOnly: true });
  grid.setColumns([
    { dataIndex: "name" },
    actionColumn<Item>([
      { glyph: "pencil", label: "Edit", press },
      { glyph: "trash", label: "Delete", press: ({ id }) => press(id) },
    ]),
  ]);
  show(grid);
  await expect.element(page.getByText("Item 0")).toBeVisible();
  await userEvent.keyboard("{Tab}");
  expect(grid.focus.record?.id).toBe(0);
  // The first Enter only steps into the cell with the buttons, the arrow goes to the second one,
  // and the next Enter presses it. A single call with the id 1 proves that "Edit", which calls the
  // same function, wasn't pressed on the way in.
  await userEvent.keyboard("{ArrowDown}{ArrowRight}{Enter}{ArrowRight}{Enter}");
  expect(press).toHaveBeenCalledExactlyOnceWith(1);
  const click = vi.fn();
  grid.events.on("click", ({ record }) => click(record?.id));
  await userEvent.keyboard("{Escape}{ArrowDown}{ArrowLeft}{Enter}");
  expect(click).toHaveBeenCalledExactlyOnceWith(2);
  await userEvent.keyboard("{Control>}{Home}{/Control}");
  expect(grid.selection.records.map(({ id }) => id)).toEqual([0]);
});

test("the key for menus means the focused row, as a right click does", async () => {
  const grid = itemGrid(5);
  const asked: unknown[] = [];
  grid.events.on("contextmenu", ({ record, column, event }) => {
    asked.push([record?.name, column?.id]);
    // Keeps the browser from opening its own menu over the page.
    event.preventDefault();
  });
  show(grid);
  await userEvent.keyboard("{Tab}{ArrowDown}{Shift>}{F10}{/Shift}");
  await expect.poll(() => asked).toEqual([["Item 1", "name"]]);
});

test("Escape closes an open picker before it ends the edit", async () => {
  const grid = itemGrid(2);
  grid.setColumns([listColumn<Item>({ dataIndex: "name", items: [{ t: "New" }], editor: {} })]);
  show(grid);
  await page.getByText("Item 0").click();
  await expect.element(page.getByRole("option", { name: "New" })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("option")).not.toBeInTheDocument();
  expect(grid.editing.edit).toBeDefined();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  expect([grid.editing.edit, grid.rows.records[0].name]).toEqual([undefined, "New"]);
});

test("an edited cell stays while others scroll past in both directions; leaving it writes", async () => {
  const grid = itemGrid(1000);
  grid.setColumns([
    textColumn<Item>({ dataIndex: "name", text: "Name", width: 200, editor: {} }),
    ...["Near", "Far"].map((header) =>
      numberColumn<Item>({ id: header, dataIndex: "amount", text: header, width: 2000 }),
    ),
  ]);
  show(grid);
  await page.getByText("Item 1", { exact: true }).click();
  await userEvent.keyboard("Ke");
  page.getByRole("grid").element().scrollLeft = 4000;
  await expect.element(page.getByText("Item 2", { exact: true })).not.toBeInTheDocument();
  // The neighbours of the edited cell are no longer drawn, but its editor must still be there with
  // its focus and with the "Ke" in it.
  await userEvent.keyboard("pt");
  grid.view?.scrollToRow(900);
  await expect.element(page.getByText("Item 900")).toBeInViewport();
  expect(grid.editing.edit?.field.text).toBe("Kept");
  await page.getByText("Item 900").click();
  expect(grid.rows.records[1].name).toBe("Kept");
});

test("a refused value says why, and comes back into view, if scrolled away, before anything goes on", async () => {
  const grid = itemGrid(1000);
  grid.setColumns([
    textColumn<Item>({ dataIndex: "name", text: "Title", flex: 1, editor: { allowBlank: false } }),
  ]);
  show(grid);
  await page.getByText("Item 4", { exact: true }).click();
  await userEvent.clear(page.getByRole("textbox", { name: "Title" }));
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("tooltip")).toHaveTextContent("Required");
  grid.view?.scrollToRow(900);
  await expect.element(page.getByText("Item 900")).toBeInViewport();
  // The edit can't be completed, as a blank is not allowed. Besides returning false, the call has
  // to scroll back from row 900 to the refused cell and give it the focus, which the next checks
  // wait for.
  expect(grid.editing.completeFirst()).toBe(false);
  await expect.element(page.getByRole("textbox")).toBeInViewport();
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await expect.element(page.getByRole("status")).toHaveTextContent("Required");
});

test("a cut text and a cut header are whole in their tips, before what else these say", async () => {
  const [title, name] = ["A header that is longer than its column", "A name that is longer than its column"];
  const grid = itemGrid(2, { selection: new CellSelection({ extensible: true }) });
  grid.setColumns([textColumn<Item>({ dataIndex: "name", text: title, tooltip: "As ordered", width: 120 })]);
  grid.rows.records[0].set({ name });
  show(grid);
  await page.getByText(title).hover();
  await expect.element(page.getByRole("tooltip")).toHaveTextContent(`${title} As ordered`);
  await page.getByText(name).hover();
  await expect.element(page.getByRole("tooltip")).toHaveTextContent(name);
  await page.getByText("Item 1").hover();
  await expect.element(page.getByRole("tooltip")).not.toBeInTheDocument();
  grid.view?.focus();
  await userEvent.keyboard("{ArrowDown}{ArrowUp}");
  await expect.element(page.getByRole("tooltip")).toHaveTextContent(name);
  await userEvent.keyboard("{ArrowDown}");
  // The focused cell now has the small corner for filling. That lies at the cell's edge and must
  // not make a short text count as cut, so the check waits until it is there.
  await expect.poll(() => cell(1, "name").querySelector(".grid-fill")).not.toBeNull();
  expect(cutTextAt(cell(1, "name"))).toBeUndefined();
});

test("a changed record redraws its own row and no other", async () => {
  const drawn: number[] = [];
  const grid = itemGrid(5);
  grid.columns.shown[0].change({ render: (_value, { id }) => void drawn.push(id ?? -1) });
  show(grid);
  await expect.poll(() => drawn.length).toBeGreaterThan(4);
  // Empties the same array that the render function adds to; a new one wouldn't receive anything.
  // What is in it afterwards was drawn because of the change, and only the row of id 3 may be.
  drawn.length = 0;
  grid.rows.records[3].set({ amount: 5 });
  await expect.poll(() => drawn).toEqual([3]);
});

test("several lines pasted into an empty editor fill the cells from there on", async () => {
  const grid = itemGrid(3, { hasClipboard: true, selection: new CellSelection() });
  show(grid);
  await page.getByText("Item 1").click();
  // The click has selected the whole text, so one key empties the editor.
  await userEvent.keyboard("{Backspace}");
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "a\t1\nb\t2");
  document.activeElement?.dispatchEvent(
    new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
  );
  expect(grid.rows.records.map(({ name, amount }) => `${name} ${amount}`)).toEqual([
    "Item 0 0",
    "a 1",
    "b 2",
  ]);
});

test("a single number pasted over another is read as in a block, and the arrows go on from it", async () => {
  const grid = itemGrid(2, { hasClipboard: true, isFilledIn: true });
  show(grid);
  await page.getByText("Item 1").click();
  await userEvent.keyboard("{Tab}");
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "12,5");
  document.activeElement?.dispatchEvent(
    new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
  );
  // The pasted number counts as typed and not as an opened text, so the arrow leaves the cell to
  // the name instead of moving the cursor. The comma has been read as a decimal sign: 12.5.
  await userEvent.keyboard("{ArrowLeft}Zip{Enter}");
  expect([grid.rows.records[1].name, grid.rows.records[1].amount]).toEqual(["Zip", 12.5]);
});

test("a dragged range is copied, and pasted where the focus goes", async () => {
  const grid = itemGrid(3, { hasClipboard: true, selection: new CellSelection(), readOnly: true });
  show(grid);
  await expect.element(page.getByText("Item 0")).toBeVisible();
  await userEvent.dragAndDrop(cell(0, "name"), cell(1, "amount"));
  await userEvent.copy();
  // The grid was read-only so far, so that the drag and the copy took place without an editor.
  // Pasting needs it to be writable.
  grid.readOnly = false;
  await userEvent.keyboard("{ArrowDown}");
  await userEvent.paste();
  expect(grid.rows.records.map(({ name }) => name)).toEqual(["Item 0", "Item 0", "Item 1"]);
});

test("cells are copied, cut and pasted while their grid has the focus, wherever the caret stands", async () => {
  const grid = itemGrid(3, { hasClipboard: true, selection: new CellSelection() });
  draw([<input key="remark" aria-label="Remark" />, <Grid key="grid" grid={grid} />]);
  const clipboardData = new DataTransfer();
  const init = { clipboardData, bubbles: true, cancelable: true };
  const { body } = document;
  const remark = page.getByLabelText("Remark").element();
  await userEvent.keyboard("{Tab}{Tab}{ArrowDown}");
  body.dispatchEvent(new ClipboardEvent("copy", init));
  await userEvent.keyboard("{ArrowDown}");
  // The events are sent to the body and to the other field, as if the caret stood there. What
  // counts is the cell that the keyboard is on: row 1 is copied, row 2 pasted to, and row 0 cut.
  remark.dispatchEvent(new ClipboardEvent("paste", init));
  await userEvent.keyboard("{ArrowUp}{ArrowUp}");
  body.dispatchEvent(new ClipboardEvent("cut", init));
  expect(grid.rows.records.map(({ name }) => name)).toEqual(["", "Item 1", "Item 1"]);
});

test("a press on another cell leaves the caret where something is typed: phones would scroll back to it", async () => {
  const grid = itemGrid(6, { selection: new CellSelection<Item>() });
  show(grid);
  await page.getByText("Item 0").click();
  await userEvent.keyboard("abc");
  cell(4, "name").dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  expect([grid.focus.record?.id, getSelection()?.rangeCount]).toEqual([4, 1]);
});

test("the corner of a selection fills up to the last row that it met, released anywhere, and nothing after Escape", async () => {
  const selection = new CellSelection<Item>({ extensible: true });
  const grid = itemGrid(6, { selection, readOnly: true });
  const fill = vi.fn();
  grid.events.on("beforeselectionextend", (from, to) => void fill(from.records.length, to.records.length));
  show(grid);
  const send = (target: Element, type: string, init: PointerEventInit = {}) =>
    target.dispatchEvent(
      new PointerEvent(type, { bubbles: true, pointerType: "mouse", pointerId: 1, buttons: 1, ...init }),
    );
  const dragCorner = async () => {
    selection.selectCell(grid.rows.records[0], grid.columns.shown[0]);
    await vi.waitUntil(() => document.querySelector(".grid-fill"));
    send(document.querySelector(".grid-fill")!, "pointerdown");
    send(cell(3, "name"), "pointermove");
  };
  await dragCorner();
  send(document.body, "pointerup", { buttons: 0 });
  // The call tells of one selected row that becomes four, rows 0 to 3, though the button was
  // released outside the grid. Afterwards no extension may be left over.
  expect([fill.mock.calls, selection.extension]).toEqual([[[1, 4]], undefined]);

  await dragCorner();
  await userEvent.keyboard("{Escape}");
  send(cell(4, "name"), "pointermove");
  send(document.body, "pointerup", { buttons: 0 });
  // Still the one call from the first drag: after Escape, neither the further move nor the release
  // fills anything, and the selection is the single row again.
  expect([fill.mock.calls.length, selection.records.length]).toEqual([1, 1]);
});

test("Ctrl and Shift with a click on row numbers select several rows", async () => {
  const selection = new CellSelection<Item>({ rowSelect: true });
  const grid = itemGrid(6, { selection });
  grid.setColumns([rowNumberColumn(), ...grid.columns.every.map(({ settings }) => settings)]);
  show(grid);
  const press = async (row: number, ...modifiers: ("Control" | "Shift")[]) => {
    await userEvent.click(cell(row, "row-number"), { modifiers });
    return selection.records.map(({ id }) => id).join();
  };
  await expect.element(page.getByText("Item 5")).toBeVisible();
  await userEvent.click(cell(5, "amount"));
  // The presses run in this order and build on each other. Ctrl adds row 2 to row 0; Shift then
  // selects from the row pressed last, 2, up to 4 and lets go of row 0. The click on an amount
  // before them leaves no trace.
  expect([await press(0), await press(2, "Control"), await press(4, "Shift")]).toEqual(["0", "0,2", "2,3,4"]);
  expect(await press(1)).toBe("1");
});

test("documents are selected by their boxes only", async () => {
  const selection = new FormsModel<Item>();
  const grid = itemGrid(3, { selection, readOnly: true });
  grid.columns.shown[2].change({ render: () => <span data-part="check">box</span> });
  show(grid);
  await page.getByText("Item 1").click();
  expect(selection.records).toEqual([]);
  await page.getByText("box").nth(1).click();
  await page.getByText("box").nth(2).click();
  await page.getByText("box").nth(1).click();
  // The boxes of rows 1, 2 and 1 again were clicked: each click turns its own row on or off and
  // leaves the others, so only row 2 remains.
  expect(selection.records.map(({ id }) => id)).toEqual([2]);
});

test("rows take the place that they are dragged to, and the edge scrolls", async () => {
  const grid = itemGrid(4, { dragsRows: true, takesRows: true, readOnly: true });
  show(grid);
  await expect.element(page.getByText("Item 3")).toBeVisible();
  // The drop is near the lower edge of row 2, so the dragged row goes below it and not above: 1,
  // 2, 0, 3.
  await userEvent.dragAndDrop(cell(0, "name"), cell(2, "name"), { targetPosition: { x: 20, y: 28 } });
  expect(grid.rows.records.map(({ id }) => id).join()).toBe("1,2,0,3");
});

test("grids at full height are drawn in part by the page around them, and the keyboard goes from one to the next", async () => {
  const first = itemGrid(200, { fullHeight: true, selection: new CellSelection() });
  // Shares the rows of the first grid but not its columns or its focus. Joined in one surface, the
  // two follow each other for the keyboard in the order given.
  const second = new GridModel<Item>({
    rows: first.rows,
    columns: [{ dataIndex: "amount", text: "Again" }],
    fullHeight: true,
    selection: new CellSelection(),
  });
  new GridSurface<Item>().set([first, second]);
  show(first, second);
  await expect.element(page.getByText("Item 0", { exact: true })).toBeVisible();
  const around = document.querySelector("#page") as HTMLElement;
  expect(around.scrollHeight).toBeGreaterThan(2 * 200 * 33);
  expect(document.querySelectorAll(".grid-row").length).toBeLessThan(40);

  // -1 counts from the end, so with 200 rows this is row 199. From there, one arrow down has to
  // leave the first grid for the first row of the second.
  first.focus.set({ row: -1, column: 0 });
  first.view?.scrollToRow(199);
  await expect.element(page.getByText("Item 199")).toBeInViewport();
  first.view?.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(second.focus.record?.id).toBe(0);
  await expect
    .poll(() => document.querySelectorAll("[aria-label='Items 2'] .grid-row").length)
    .toBeGreaterThan(5);
});

test("a number is looked for as its user writes it; what can't be read is marked, and once it is left, no row fits it", async () => {
  const write = action((decimal: string, thousands: string) =>
    Object.assign(separators, { decimal, thousands }),
  );
  write(",", ".");
  // The separators are shared by everything in this page, so they are put back even if the test
  // fails halfway.
  onTestFinished(() => void write(".", ","));
  const source = new Collection(Item);
  source.loadData([1500, 2000, 2500].map((amount, id) => ({ id, amount })));
  const grid = itemGrid(0, { source });
  show(grid);
  const found = () => grid.rows.records.map(({ amount }) => amount);
  const openFilter = async () => {
    await page.getByRole("columnheader", { name: "Amount" }).hover();
    await page.getByRole("button", { name: "Amount: menu" }).click();
    await page.getByRole("menuitem", { name: "Filter" }).click();
  };
  const limit = page.getByLabelText("More than");
  await openFilter();
  await limit.fill("2.000");
  await expect.poll(found).toEqual([2500]);
  await limit.fill("2k");
  await expect.element(page.getByText("This is no number.")).toBeVisible();
  // One Escape for the submenu and one for the menu. Until then the filter is only marked as
  // unreadable; once it is left, it holds with no row fitting, and the text is kept for the next
  // time it is opened.
  await userEvent.keyboard("{Escape}{Escape}");
  await expect.poll(found).toEqual([]);
  await openFilter();
  await expect.element(limit).toHaveValue("2k");
  // Read with the point for thousands and the comma for decimals, this is 1999.5, so 2000 fits
  // again.
  await limit.fill("1.999,5");
  await expect.poll(found).toEqual([2000, 2500]);
});

test("by keyboard, a filter's fields are typed over one after the other, and Enter closes the menu", async () => {
  const { innerWidth, innerHeight } = window;
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await page.viewport(800, 600);
  const source = new Collection(Item);
  source.loadData([15, 20, 25].map((amount, id) => ({ id, amount })));
  const grid = itemGrid(0, { source });
  const amount = grid.columns.find("amount")!;
  grid.filters.replace(amount, { lt: 10, gt: 1 });
  show(grid);
  await page.getByRole("columnheader", { name: "Amount" }).hover();
  await page.getByRole("button", { name: "Amount: menu" }).click();
  await page.getByRole("menuitem", { name: "Filter" }).click();
  await expect.element(page.getByLabelText("Less than")).toHaveFocus();
  // The fields hold 10 and 1 at first. Each is selected when the focus comes to it, so 22 and 18
  // replace these instead of being added to them.
  await userEvent.keyboard("22{Tab}18{Enter}");
  await expect.poll(() => grid.filters.of(amount)).toEqual({ lt: 22, gt: 18 });
  expect(document.querySelector("[role=menu]")).toBeNull();
});
