/*
 * Drives tables in a real browser by keyboard, pointer, clipboard and input method, and checks
 * what ends up in their rows. Each test draws one table in a box of a given width through show,
 * acts on the page, and then reads the model, the stored data or the layout. Rows are mostly read
 * from the source, whose order stays the same when the grid sorts or filters. Where the page may
 * follow an action with a delay, the tests poll instead of reading once.
 */
import { flushSync } from "react-dom";
import { expect, test } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { draw } from "../../../ui/testing/draw";
import "..";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { isEmpty } from "../../../base/values/isEmpty";
import { ComponentView } from "../../../ui/components/ComponentView";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { FlexTable } from "./flex/FlexTable";
import type { Table } from "./Table";

/**
 * Only the first component is drawn. The hidden container called place is there for a shortcut to
 * lead to, and the input called Beside gives clicks and focus a target outside the table.
 */
function show(component: PageComponent, width: number, data: Record<string, unknown> = {}) {
  const form = openTestForm([component, { xtype: "container", key: "place", hidden: true }], { data });
  // Flushed, so that the elements are in the page when show returns and a test can query them at
  // once.
  flushSync(() =>
    draw(
      <div style={{ width }}>
        <ComponentView component={form.pages.children[0]} />
        <input aria-label="Beside" />
      </div>,
    ),
  );
  return form;
}

/**
 * The fixed widths take 215 pixels together, and Action gets what is left. The counter has a cell
 * too, so the second cell of a row is that of Action.
 */
const columns = [
  { xtype: "countercol", key: "no", text: "#", width: 35 },
  { xtype: "gridcol", key: "action", text: "Action", flex: 1, cellWrap: true },
  { xtype: "datecol", key: "due", text: "Due", width: 110 },
  { xtype: "checkcol", key: "done", text: "Done", width: 70 },
];

const list = { items: [{ t: "Yes" }, { t: "Anna" }], forceSelection: true };
const answer = { xtype: "listcol", key: "answer", text: "Answer", width: 100, editor: list };

test("a row is filled in by keyboard and pointer, and another one is added below it", async () => {
  const { document } = show({ xtype: "table", key: "tbl", columns, toolbar: true }, 800);
  // Row 0 is the header, so this looks in the first row of data. The place of a column in the
  // array is also that of its cell.
  const cell = (name: string) =>
    page
      .getByRole("row")
      .nth(1)
      .getByRole("gridcell")
      .nth(columns.findIndex(({ key }) => key === name));
  await cell("action").click();
  await userEvent.keyboard("Mend the seam{Tab}31 May 2026{Enter}");
  await cell("done").getByRole("checkbox").click();
  await page.getByRole("button", { name: "Add Row" }).click();
  // Enter comes before any text here and must not lead out of the new row: Next still has to land
  // in row 1.
  await userEvent.keyboard("{Enter}Next{Tab}");
  // Whole contents are compared, so a value stored for the counter or for another row would fail
  // as well. The typed date is stored in its ISO form.
  expect(Object.fromEntries(document.data.map(({ k, v }) => [k, v]))).toEqual({
    "tbl.0.action": "Mend the seam",
    "tbl.0.due": "2026-05-31",
    "tbl.0.done": true,
    "tbl.1.action": "Next",
  });
});

// Each Enter leads to the cell below, and under the last row that is the place where a new row
// begins. The row itself comes into being with the text.
test("what is typed on after the last row goes into new ones, and replaces nothing", async () => {
  const { find } = show({ xtype: "table", key: "tbl", columns, toolbar: true }, 800);
  const actions = () => find<Table>("tbl").source.records.map((row) => row.get("action"));
  await page.getByRole("gridcell").nth(1).click();
  await userEvent.keyboard("Sew{Enter}Iron{Enter}Pack{Enter}");
  expect(actions()).toEqual(["Sew", "Iron", "Pack"]);
  // The arrows end on the last row, so Send replaces Pack. Delete and Enter in the place of a new
  // row must not leave an empty row behind.
  await userEvent.keyboard("{ArrowUp}{ArrowDown}Send{Enter}{Delete}{Enter}");
  expect(actions()).toEqual(["Sew", "Iron", "Send"]);
});

/**
 * Commits the word as an input method does, without a key press for each letter.
 */
const endWord = () => cdp().send("Input.insertText", { text: "Đinh" });

// The first two cases commit the word before they go on. In the last two nothing commits it but
// the click itself, and the word must still be kept.
test.each([
  ["another word", () => endWord().then(() => userEvent.keyboard(" ta{Enter}")), "Đinh ta"],
  [
    "a key that leads on",
    () => endWord().then(() => userEvent.keyboard("{ArrowRight}31 May 2026{Enter}")),
    "Đinh",
  ],
  ["a click on another cell", () => page.getByRole("gridcell").nth(1).click(), "Đinh"],
  ["a click beside the table", () => page.getByLabelText("Beside").click(), "Đinh"],
])("an input method composes the first word of a new row, which %s ends", async (_name, end, expected) => {
  const { find } = show({ xtype: "table", key: "tbl", columns, toolbar: true }, 800);
  await page.getByRole("gridcell").nth(1).click();
  await userEvent.keyboard("Sew{Enter}");
  // Each step replaces the composed text as a whole, with the caret at its end, so the row has to
  // take in a text that isn't final yet.
  for (const text of ["D", "Đ", "Đi", "Đinh"])
    await cdp().send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await end();
  const actions = () => find<Table>("tbl").source.records.map((row) => row.get("action"));
  // Polled, because the text may reach the row only after the click or key has been dealt with.
  // The date from the second case belongs to the next column and must not show up here.
  await expect.poll(actions).toEqual(["Sew", expected]);
});

// Twelve rows don't fit into a height of 150, so the added one begins out of view. The focus must
// be in its editor without another click.
test("a table with a scroll bar of its own shows the row that is added, and the keyboard is there", async () => {
  show({ xtype: "table", key: "tbl", columns, toolbar: true, height: 150, rows: 12 }, 800);
  await page.getByRole("button", { name: "Add Row" }).click();
  await expect.element(page.getByRole("textbox", { name: "Action" })).toHaveFocus();
});

// One click has to be enough. It would not be if the table took the focus back for the new row
// after the click.
test.each([["Add Row"], ["Enter"]])("after %s, a click leads out of the table at once", async (name) => {
  show({ xtype: "table", key: "tbl", columns, toolbar: true }, 800);
  await page.getByRole("gridcell").nth(1).click();
  // Sew is needed for the Enter case: it fills the first row, so that Enter leads on to the place
  // of a new one.
  if (name === "Enter") await userEvent.keyboard("Sew{Enter}");
  else await page.getByRole("button", { name }).click();
  await page.getByLabelText("Beside").click();
  await expect.element(page.getByLabelText("Beside")).toHaveFocus();
});

test("Tab goes from a row's last cell into a new row, or on to the next field where there can be none", async () => {
  const columns = ["kind", "pieces"].map((key) => ({ xtype: "gridcol", key, text: key, flex: 1 }));
  const { find } = show({ xtype: "table", key: "tbl", columns, toolbar: true }, 800);
  const table = find<Table>("tbl");
  const rows = () => table.source.records.map((row) => [row.get("kind"), row.get("pieces")]);
  await page.getByRole("gridcell").first().click();
  // Tab after Enter goes on beside Small, so 10 lands in the same row. The next Tab leaves the
  // last cell and begins the row of Large.
  await userEvent.keyboard("Small{Enter}{Tab}10{Tab}Large{Tab}12{Tab}");
  expect(rows()).toEqual([
    ["Small", "10"],
    ["Large", "12"],
  ]);
  // This is the place of a third row, not yet a row: the source still holds two.
  await expect.element(page.getByRole("textbox", { name: "New row" })).toHaveFocus();
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.closest(".vexo-grid")).toBeNull();

  // From now on mayAddRow answers no, so Tab in the last cell leads out of the grid at once.
  table.set({ toolbar: false });
  await page.getByRole("gridcell").last().click();
  await userEvent.keyboard("14{Tab}");
  expect(document.activeElement?.closest(".vexo-grid")).toBeNull();
  expect(rows()).toHaveLength(2);
});

test("what is pasted where a new row would begin becomes that row, unless other cells are selected meanwhile", async () => {
  const columns = ["kind", "pieces"].map((key) => ({ xtype: "gridcol", key, text: key, flex: 1 }));
  const { find } = show({ xtype: "table", key: "tbl", columns, toolbar: true, clipboard: true }, 800);
  // Sends the event by hand with its own data, so the system clipboard isn't touched. The rows are
  // read right after it, so pasting has to be done by then; join turns an empty cell into nothing,
  // as in ",16".
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    document.body.dispatchEvent(new ClipboardEvent("paste", { clipboardData }));
    return find<Table>("tbl").source.records.map((row) => [row.get("kind"), row.get("pieces")].join());
  };
  await page.getByRole("gridcell").first().click();
  await userEvent.keyboard("Small{Tab}10{Tab}");
  // The tab parts the cells, and the line break at the end must not begin a third row.
  expect(paste("Large\t12\n")).toEqual(["Small,10", "Large,12"]);
  // Tab leads to the second cell of the pasted row, where 14 replaces 12. Enter then opens the
  // place of a new row in the same column, so 16 goes into pieces and kind stays empty.
  await userEvent.keyboard("{Tab}14{Enter}");
  expect(paste("16")).toEqual(["Small,10", "Large,14", ",16"]);
  await page.getByRole("gridcell").last().click();
  // After Enter a new row would begin below, but selecting everything takes precedence: the paste
  // starts at the first cell and overwrites all three rows instead of adding to them.
  await userEvent.keyboard("18{Enter}{Control>}a{/Control}");
  expect(paste("a\t1\nb\t2\nc\t3")).toEqual(["a,1", "b,2", "c,3"]);
});

// The last cell is where Tab would begin a new row. The toolbar is on, so it must be the lock that
// prevents it.
test.each(["table", "flextable", "measurementtable"])("typing adds no rows to a locked %s", async (xtype) => {
  const columns = [{ xtype: "gridcol", key: "kind", text: "Kind" }];
  const { find } = show({ xtype, key: "tbl", columns, toolbar: true, readOnly: true }, 800);
  const { source } = find<Table>("tbl");
  const count = source.records.length;
  await page.getByRole("gridcell").last().click();
  await userEvent.keyboard("{Tab}x");
  expect(source.records).toHaveLength(count);
});

// The filter shows rows whose cell is empty, so filling in the cell of row 1 makes that row fail
// it. If it went at once, the keyboard would lose the row it stands in.
test.each([
  ["answer", "Yes{Enter}"],
  ["due", "31 May 2026{Enter}"],
  ["who", "Anna{Enter}{Tab}{Enter}"],
  ["done", "{ArrowDown}"],
])(
  "a row that its %s takes out of the filter stays until the keyboard leaves the table",
  async (key, keys) => {
    const more = [
      answer,
      { xtype: "listcol", key: "who", text: "Who", width: 100, editor: { xtype: "vexo-tagfield", ...list } },
      { xtype: "gridcol", key: "note", text: "Note", width: 100 },
    ];
    const { find } = show({ xtype: "table", key: "tbl", columns: [...columns, ...more], rows: 3 }, 1000);
    const { grid, source } = find<Table>("tbl");
    grid.rows.filters.set("open", (row) => isEmpty(row.get(key)));
    const cell = document.querySelectorAll(`[role=gridcell][data-column=${key}]`)[1];
    // A press on the box ticks it, and one on an input leads into it; other cells are pressed
    // themselves.
    await userEvent.click(cell.querySelector("[role=checkbox], input") ?? cell);
    await userEvent.keyboard(keys);
    // The keyboard has gone from row 1 to the one below it, counted in the source and not in the
    // filtered grid.
    expect(source.indexOf(grid.focus.record!)).toBe(2);
    await userEvent.click(document.body);
    await expect.poll(() => grid.rows.records.map((row) => source.indexOf(row))).toEqual([0, 2]);
  },
);

// If the grid sorted after each entry, 25 would move behind 20, Enter would lead from there to the
// reading of 30, and 21 would overwrite the wrong one.
test("readings that are corrected in a sorted table go into their own rows, which stay until the keyboard leaves the table", async () => {
  const data = { "tbl.0.cm": 10, "tbl.1.cm": 20, "tbl.2.cm": 30, "tbl.3.cm": 40 };
  const { find } = show(
    { xtype: "table", key: "tbl", columns: [{ xtype: "numbercol", key: "cm" }] },
    400,
    data,
  );
  const { grid, source } = find<Table>("tbl");
  const cells = page.getByRole("gridcell");
  grid.sort(grid.columns.find("cm")!);
  await cells.first().click();
  await userEvent.keyboard("25{Enter}21{Enter}");
  await cells.last().click();
  await userEvent.keyboard("5{ArrowUp}31{Enter}");
  expect(source.records.map((row) => row.get("cm"))).toEqual([25, 21, 31, 5]);
  // The rows still stand as they did before the corrections, although 25, 21, 31, 5 is no longer
  // in order. Only the click outside lets them be sorted.
  expect(grid.rows.records).toEqual(source.records);
  await userEvent.click(document.body);
  await expect.poll(() => grid.rows.records.map((row) => row.get("cm"))).toEqual([5, 21, 25, 31]);
});

// At a width of 130 the text wraps. Before F2 an arrow changes the row, and typing replaces the
// text; after it, Arrow up moves the caret within the text. The hyphen must therefore end up
// inside the third text, neither at its end nor in the row above.
test("a text of several lines is typed over however one gets there, and arrows move in it once it is opened", async () => {
  const text = "Zip tape torn at both ends";
  const data = { "tbl.0.remark": text, "tbl.1.remark": text, "tbl.2.remark": text };
  const remark = { xtype: "gridcol", key: "remark", text: "Remark", width: 130, cellWrap: true };
  const { find } = show({ xtype: "table", key: "tbl", columns: [remark] }, 400, data);
  const remarks = () => find<Table>("tbl").source.records.map((row) => row.get("remark"));
  await page.getByRole("gridcell").first().click();
  await userEvent.keyboard("Sewn{Enter}Ironed{ArrowDown}{ArrowUp}{ArrowDown}{F2}{ArrowUp}-{Enter}");
  expect(remarks()).toEqual(["Sewn", "Ironed", expect.stringMatching(/^Zip.*-.*ends$/)]);
});

// The fourth row is empty. In filled cells the keys only go from row to row, so their answers stay
// as they are although a list is open.
test("keys pass a list that opens where one has led, until Arrow down leads into that of an empty cell", async () => {
  const data = { "tbl.0.answer": "Yes", "tbl.1.answer": "Yes", "tbl.2.answer": "Yes" };
  const { find } = show({ xtype: "table", key: "tbl", columns: [answer], rows: 4 }, 400, data);
  const answers = () => find<Table>("tbl").source.records.map((row) => row.get("answer") ?? "");
  await page.getByRole("gridcell").nth(1).click();
  await userEvent.keyboard("Anna{Enter}{PageDown}{PageUp}{Enter}{ArrowDown}{ArrowUp}{ArrowDown}{Tab}");
  expect(answers()).toEqual(["Yes", "Anna", "Yes", ""]);
  // The cell is empty now, so the arrows move within its list, and Tab takes the entry they end
  // on, Anna.
  await userEvent.keyboard("{ArrowDown}{ArrowUp}{Tab}");
  expect(answers()).toEqual(["Yes", "Anna", "Yes", "Anna"]);
});

test("arrows pass a calendar that opens where a key has led, and go through one that was opened by a press", async () => {
  const data = { "tbl.0.due": "2026-05-31", "tbl.1.due": "2026-06-30" };
  const { find } = show({ xtype: "table", key: "tbl", columns }, 800, data);
  const days = () => find<Table>("tbl").source.records.map((row) => row.get("due"));
  const press = () => userEvent.click(document.querySelectorAll("[role=gridcell][data-column=due]")[1]);
  await press();
  // These keys only lead from cell to cell, so both dates stay.
  await userEvent.keyboard("{ArrowUp}{Enter}{ArrowLeft}{ArrowRight}{Enter}");
  expect(days()).toEqual(["2026-05-31", "2026-06-30"]);
  await press();
  // After the second press the arrows move in the calendar: Left from 30 to 29 June, Up one week
  // back to 22 June, which Enter takes.
  await userEvent.keyboard("{ArrowLeft}{ArrowUp}{Enter}");
  expect(days()).toEqual(["2026-05-31", "2026-06-22"]);
});

// Delete leaves an empty cell, yet the arrows must not go into its list or calendar. If they did,
// the next Delete would hit the same cell again and a later row would keep its value.
test.each([
  ["answer", "Yes"],
  ["due", "2026-05-31"],
])("after Delete, the arrows go on from its %s", async (key, value) => {
  const data = Object.fromEntries([0, 1, 2].map((row) => [`tbl.${row}.${key}`, value]));
  const { find } = show({ xtype: "table", key: "tbl", columns: [...columns, answer] }, 900, data);
  await userEvent.click(document.querySelectorAll(`[role=gridcell][data-column=${key}]`)[0]);
  await userEvent.keyboard("{Delete}{ArrowDown}{Delete}{ArrowDown}{Delete}{ArrowUp}");
  expect(find<Table>("tbl").source.records.map((row) => row.get(key) || "")).toEqual(["", "", ""]);
});

// With a clipboard the grid selects cells, and a press on the number has to stand for the whole
// row. Without one it selects rows, and a press that ticks a box must choose the row too.
test.each([
  ["number", true, () => page.getByRole("gridcell", { name: "2" })],
  ["box", false, () => page.getByRole("checkbox").nth(1)],
])(
  "a press on a row's %s chooses that row, not the one pressed before",
  async (_what, clipboard, pressed) => {
    const data = { "tbl.0.action": "Sew", "tbl.1.action": "Iron", "tbl.2.action": "Pack" };
    const { find } = show({ xtype: "table", key: "tbl", columns, clipboard }, 800, data);
    const { grid } = find<Table>("tbl");
    await page.getByText("Sew").click();
    await pressed().click();
    expect(grid.selection.records.map((row) => row.get("action"))).toEqual(["Iron"]);
  },
);

// The fixed columns leave at most 65 of the 280 pixels for Action. Equal client and scroll widths
// mean that nothing is cut off.
test("on a phone the usual columns are all in view; what is too much for it scrolls", () => {
  const grid = () => document.querySelector(".vexo-grid") as HTMLElement;
  show({ xtype: "table", key: "tbl", columns }, 280);
  expect([grid().clientWidth, grid().scrollWidth]).toEqual([280, 280]);
  // Drawn with nothing in between, because grid() takes the first grid it finds in the page.
  flushSync(() => draw());
  const more = ["a", "b", "c"].map((key) => ({ xtype: "gridcol", key, text: key, width: 100 }));
  show({ xtype: "table", key: "tbl", columns: [...columns, ...more] }, 280);
  // Three more columns of 100 bring the fixed widths to 515, well above the limit of 400.
  expect(grid().scrollWidth).toBeGreaterThan(400);
});

// The asked width of 60 is too small for numbers with three decimals, and the sum is wider than
// the first of them.
test("no column is narrower than its numbers or its sum, and a table as wide as its columns grows with them", async () => {
  const mass = {
    xtype: "numbercol",
    key: "mass",
    text: "g",
    width: 60,
    decimalPrecision: 3,
    summaryType: "sum",
  };
  const data = { "tbl.0.mass": 987654.321, "tbl.1.mass": 98765432.123 };
  show({ xtype: "table", key: "tbl", columns: [mass] }, 400, data);
  const cells = () => [...document.querySelectorAll("[data-column=mass], .grid-foot .grid-cell")];
  // Waits for the sum first. Otherwise the next check could pass before the widest text is there.
  await expect.poll(() => cells().map(({ textContent }) => textContent)).toContain("99753086.444");
  await expect.poll(() => cells().filter((cell) => cell.scrollWidth > cell.clientWidth)).toEqual([]);
  const grid = document.querySelector(".vexo-grid") as HTMLElement;
  expect(grid.scrollWidth).toBe(grid.clientWidth);
});

// The target is outside the table and isn't drawn, so its hidden flag is read from the form. The
// button in the second row is pressed, to show that not only the first one works.
test("buttons in cells work in the place of their row", async () => {
  const shortcut = {
    xtype: "shortcutcol",
    text: "Go",
    destination: "place",
    voidColor: "red",
    trackColor: "green",
  };
  const { find } = show({ xtype: "table", key: "tbl", rows: 2, columns: [shortcut] }, 400);
  expect(find("place").hidden).toBe(true);
  await page.getByRole("button", { name: "Go" }).nth(1).click();
  expect(find("place").hidden).toBe(false);
});

// Four columns follow the first one. In two bands each shows two of them, so Q4 stands in the
// second grid, and typing over it has to work there as well.
test("a free-form table wraps its columns onto bands when it gets narrow", async () => {
  const flex = JSON.stringify([
    ["", "Q1", "Q2", "Q3", "Q4"],
    ["Sales", "1", "2", "3", "4"],
  ]);
  show({ xtype: "flextable", key: "flex", toolbar: true }, 360, { flex });
  await expect.poll(() => page.getByRole("grid").elements().length).toBe(2);
  await page.getByText("Q4").click();
  await userEvent.keyboard("Year{Tab}");
  await expect.element(page.getByText("Year")).toBeVisible();
});

// Fifteen columns make bands of five at a width of 700 and of eight at 1000. Column 5 thus moves
// from the second band to the first and back, column 13 from the third to the second, while column
// 1 stays in the first.
test.each([1, 5, 9, 13])(
  "on a tablet that is turned, typing goes on in column %i of a free-form table",
  async (column) => {
    const { find } = show({ xtype: "flextable", key: "flex", toolbar: true, rows: 1, cols: 15 }, 700);
    const table = find<FlexTable>("flex");
    const box = table.element?.parentElement;
    const turn = async (width: number, bands: number) => {
      if (box) box.style.width = `${width}px`;
      // Waits until the bands have changed, so that the next key is typed into the new layout.
      await expect.poll(() => page.getByRole("grid").elements().length).toBe(bands);
    };
    await expect.poll(() => page.getByRole("grid").elements().length).toBe(3);
    await userEvent.click(document.querySelector(`[role=gridcell][data-column=c-${column}]`) as Element);
    await userEvent.keyboard("4");
    await turn(1000, 2);
    await userEvent.keyboard("-");
    await turn(700, 3);
    await userEvent.keyboard("5{Enter}");
    // All three keys must reach one edit. If it ended at a turn, the next key would replace the
    // text instead of adding to it.
    expect(table.source.records[0].get(`c-${column}`)).toBe("4-5");
  },
);

// The table begins with two rows, so Washing opens the third, and Enter after 4 leads to a fourth
// in the same column. Lining goes to the top of the new column. The empty second row is kept, as
// only those at the end are dropped.
test("in a free-form table, what is typed after a row or column was added goes into it, and replaces nothing", async () => {
  const { find } = show({ xtype: "flextable", key: "flex", toolbar: true, rows: 1, cols: 1 }, 800);
  await page.getByRole("button", { name: "Add Row" }).click();
  await userEvent.keyboard("Washing{Tab}4{Enter}5{Enter}");
  await page.getByRole("button", { name: "Add Column" }).click();
  await userEvent.keyboard("Lining{Enter}");
  expect(JSON.parse(String(find<FlexTable>("flex").getValue()))).toEqual([
    ["", "", "Lining"],
    ["", "", ""],
    ["Washing", "4", ""],
    ["", "5", ""],
  ]);
});
