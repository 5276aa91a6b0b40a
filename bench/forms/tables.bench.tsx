/*
 * Measures a drawn table with calculations and a drawn measurement chart against a plain React
 * sheet with the same data. `compareOpening` times the opening of both, then hands over one open
 * pair, on which typing, adding rows and pasting are timed. The changes go through `drawNow`,
 * those of the sheet by way of the shared `sheet` object and those of the form by way of its grid
 * or table. The pair must be closed at the end of each test.
 */
import { test } from "vitest";
import type { Entity } from "../../src/base/records/Entity";
import type { MeasurementTable } from "../../src/forms/controls/measurements/MeasurementTable";
import type { Table } from "../../src/forms/controls/tables/Table";
import type { GridModel } from "../../src/ui/grid/GridModel";
import { draw, drawNow } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { drawPage, makeTemplate, openForm } from "./openForm";
import { type Cells, PlainSheet, readRows, sheet, writeRows } from "./PlainSheet";

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index);
/**
 * Shared by both sides and both tests, and only counted up, so a typed or pasted value differs
 * from the one before it.
 */
let turn = 0;

test("a drawn table of 1,000 rows and 8 columns with a formula, a sum and a rule", async () => {
  const columns = upTo(8).map((at) => ({
    xtype: "numbercol",
    key: `c${at}`,
    summaryType: at === 7 ? "sum" : undefined,
  }));
  const template = makeTemplate([[{ xtype: "table", key: "rows", clipboard: true, columns }]], {
    calculations: [{ formula: "{rows.c0} * {rows.c1}", display: "{rows.c7}" }],
    conditionalStyles: [{ rule: "{rows.c7} > 900", fields: ["rows.c7"], style: { color: "red" } }],
  });
  // The last value is already the product of the first two. Row 450 has 900 and keeps its colour,
  // row 451 has 902 and falls under the rule.
  const rows = upTo(1000).map((row) => [row, 2, 3, 4, 5, 6, 7, row * 2]);
  const data = Object.fromEntries(writeRows(rows).map(({ k, v }) => [k, v]));
  const { opened, plain, close } = await compareOpening("a table of 1,000 rows", template, data);

  const table = opened.find<Table>("rows");
  const { grid } = table;
  await compare("Type into a cell of it", { "plain React": typePlain, Vexo: () => typeInCell(grid, 0) });
  // Each side draws twice, once with the new row and once without it, and ends with as many rows
  // as it had.
  await compare("Insert a row at its top, and delete it", {
    "plain React": () => {
      changePlain((all) => [[0, 0, 0, 0, 0, 0, 0, 0], ...all]);
      changePlain((all) => all.slice(1));
    },
    Vexo: () => {
      drawNow(() => table.insertRows(0));
      drawNow(() => table.deleteRows(0));
    },
  });
  // Lines of seven numbers with tabs between them: block(1) begins with 1 to 7, and its second
  // line has 2 to 8. The eighth column is left out because it is calculated.
  const block = (first: number) =>
    upTo(500)
      .map((row) =>
        upTo(7)
          .map((at) => first + row + at)
          .join("\t"),
      )
      .join("\n");
  await compare("Paste 500 rows into it", {
    "plain React": () => {
      const pasted = block(++turn)
        .split("\n")
        .map((line) => line.split("\t").map(Number));
      // The sheet has no formulas, so the product is worked out here. The pasted rows take the
      // place of the first 500, and the count stays.
      changePlain((all) => [...pasted.map((cells) => [...cells, cells[0] * cells[1]]), ...all.slice(500)]);
    },
    Vexo: () => drawNow(() => grid.clipboard.putCellData(block(++turn))),
  });
  plain.close();
  close();
});

test("a drawn chart of 60 rows, 10 blocks and 5 values", async () => {
  const template = makeTemplate([[{ xtype: "measurementtable", key: "rows", width: 1000, blockSize: 5 }]]);
  // One name for the row, then a name and five values for each of ten blocks: 61 entries. The
  // fourth value of block 2 in row 0 is rows.0.sizes.2.measurements.3._ with 0.3.
  const entriesOf = (row: number) => [
    [`rows.${row}.mp`, `Point ${row}`],
    ...upTo(10).flatMap((block) => [
      [`rows.${row}.sizes.${block}.name`, `Size ${block}`],
      ...upTo(5).map((at) => [`rows.${row}.sizes.${block}.measurements.${at}._`, at / 10]),
    ]),
  ];
  const data = Object.fromEntries(upTo(60).flatMap(entriesOf));
  const { opened, plain, close } = await compareOpening("a chart of 60 rows and 50 values", template, data);

  const chart = opened.find<MeasurementTable>("rows");
  const [grid] = chart.surface.grids;
  await compare("Type into a cell of it", { "plain React": typePlain, Vexo: () => typeInCell(grid, 5) });
  // The added rows stay, so both sides grow by one with each run.
  await compare("Add a row to it", {
    "plain React": () => changePlain((all) => [...all, upTo(50)]),
    Vexo: () => drawNow(() => chart.addRow()),
  });
  plain.close();
  close();
});

/** Leaves both open. The plain sheet draws as many cells as the form does. */
async function compareOpening(name: string, ...given: Required<Parameters<typeof openForm>>) {
  const open = () => {
    const opened = openForm(...given);
    const page = drawPage(opened.pages.children[0]);
    const close = () => {
      page.close();
      opened.close();
    };
    // The cells are counted while the page is still drawn.
    return { opened, close, cells: page.element.querySelectorAll(".grid-cell").length };
  };
  // Opened just to learn how many cells the form draws. With 240 cells and 8 columns, the plain
  // sheet would draw 30 rows.
  const first = open();
  first.close();
  const openPlain = () => {
    const rows = readRows(given[1]);
    return draw(<PlainSheet start={rows} drawn={Math.round(first.cells / rows[0].length)} />);
  };
  await compare(`Open ${name}, ${first.cells} cells drawn`, {
    "plain React": () => openPlain().close(),
    Vexo: () => open().close(),
  });
  return { ...open(), plain: openPlain() };
}

/**
 * The result of `writeRows` isn't used, but turning all rows into entries counts in the time of
 * each change.
 */
function changePlain(change: (rows: readonly Cells[]) => readonly Cells[]): void {
  drawNow(() =>
    sheet.change((rows) => {
      const changed = change(rows);
      writeRows(changed);
      return changed;
    }),
  );
}

/**
 * Three draws, as in `typeInCell`: an empty editor, the typed text, then the closed editor with
 * the number in the first cell of the first row.
 */
function typePlain(): void {
  drawNow(() => sheet.edit(""));
  drawNow(() => sheet.edit(String(++turn)));
  drawNow(() => {
    sheet.edit(undefined);
    sheet.change(([[, ...cells], ...others]) => [[turn, ...cells], ...others]);
  });
}

/**
 * Types into the first record, in the shown column at `place`. The order matters: `edit` is there
 * only after the start, and without it `enterText` would be skipped silently.
 */
function typeInCell<R extends Entity>({ editing, rows, columns }: GridModel<R>, place: number): void {
  drawNow(() => editing.start(rows.records[0], columns.shown[place]));
  drawNow(() => editing.edit?.field.enterText(String(++turn)));
  drawNow(() => editing.complete());
}
