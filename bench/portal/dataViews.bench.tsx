/*
 * Compares the data view grid with a plain React table over the same 20,000 rows: opening, sorting
 * and scrolling by a page. A separate test times the expansion of the rows on its own. The made
 * rows go through JSON and expandFlatData once, and both sides then draw from that one expanded
 * array. The grid is drawn first just to count its slots, because the plain table has to draw as
 * many rows for the times to be comparable. Sorting and scrolling keep both views open together
 * and alternate between two states instead of repeating one.
 */
import { test } from "vitest";
import { expandFlatData } from "../../src/base/values/expandFlatData";
import { dataViewGrid } from "../../src/portal/dataviews/dataViewGrid";
import { RowRecord } from "../../src/portal/dataviews/RowRecord";
import { Grid } from "../../src/ui/grid/view/Grid";
import { changeNow, draw } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { type PlainRow, PlainTable, plain } from "../grid/PlainTable";

/**
 * 7919 shares no factor with 5000, so the orders are a permutation: ids 0, 1 and 2 get FO-0,
 * FO-2919 and FO-838, and none occurs twice. Each row carries four items, which is how 5,000 rows
 * become 20,000.
 */
const made = Array.from({ length: 5000 }, (_, id) => ({
  _formIds: [`f${id}`],
  order: `FO-${(id * 7919) % 5000}`,
  supplier: `Supplier ${id % 50}`,
  product: `Product ${id % 300}`,
  lot: id % 900,
  ...Object.fromEntries(
    [0, 1, 2, 3].flatMap((item) => [
      [`items.${item}.defect`, `Defect ${(id + item) % 40}`],
      [`items.${item}.severity`, ["Minor", "Major", "Critical"][(id + item) % 3]],
      [`items.${item}.spot`, `Spot ${item}`],
      [`items.${item}.qty`, (id * item) % 17],
    ]),
  ),
}));
const answer: typeof made = JSON.parse(JSON.stringify(made));
const expanded = answer.flatMap((row) => expandFlatData(row));
const names = Object.keys(expanded[0]).filter((name) => name !== "_formIds");

test("an answer of 5,000 rows becomes 20,000", async () => {
  await compare("Expand", {
    "a loop that copies as many objects": () =>
      expanded.map((row) => {
        const copy: Record<string, unknown> = {};
        for (const name in row) copy[name] = row[name];
        return copy;
      }),
    expandFlatData: () => answer.flatMap((row) => expandFlatData(row)),
  });
});

test("20,000 rows with groups, sums and a color rule", async () => {
  // Loads the icon font beforehand, or its arrival could fall into a measured run.
  await document.fonts.load("1rem FontAwesome", "\uf078");
  const grid = makeGrid();
  let view = draw(<Grid grid={grid} style={{ height: 600 }} />);
  const drawn = document.querySelectorAll(".grid-slot").length;
  view.close();

  await compare(`Open, ${drawn} rows drawn`, {
    "plain React": () => draw(<PlainTable rows={plainRows(expanded)} drawn={drawn} />).close(),
    "data view": () => draw(<Grid grid={makeGrid()} style={{ height: 600 }} />).close(),
  });

  view = draw(
    <>
      <PlainTable rows={plainRows(expanded)} drawn={drawn} />
      <Grid grid={grid} style={{ height: 600 }} />
    </>,
  );
  const { compare: natural } = new Intl.Collator("en", { numeric: true, sensitivity: "base" });
  // An even count sorts upward, an odd one downward. The scroll comparison goes on counting from
  // here, so it relies on the two positions alternating, not on which of them comes first.
  const turns = { plain: 0, grid: 0 };
  await compare("Sort", {
    "plain React": () => {
      const sign = turns.plain++ % 2 ? -1 : 1;
      const sorted = expanded.toSorted((a, b) => sign * natural(`${a.order}`, `${b.order}`));
      return changeNow(() => plain.show(plainRows(sorted), 0));
    },
    "data view": () => changeNow(() => grid.sort(grid.columns.shown[0], turns.grid++ % 2 ? "DESC" : "ASC")),
  });

  await compare("Scroll by a page", {
    "plain React": () => changeNow(() => plain.show(plain.rows, (turns.plain++ % 2) * 600)),
    "data view": () => {
      const scroller = document.querySelector(".vexo-grid");
      if (scroller) scroller.scrollTop = (turns.grid++ % 2) * 33 * 600;
      // The browser sends its own scroll event only with a later frame. This one runs the
      // listeners at once, within the measured time, and reading offsetHeight then forces the
      // layout.
      scroller?.dispatchEvent(new Event("scroll"));
      return document.body.offsetHeight;
    },
  });
  view.close();
});

function makeGrid() {
  // Single quantities run from 0 to 16, so for them the color rule applies from 11 up.
  const sum = { summary: "sum({group.items_qty})", styles: { bgColor: "value > 10 ? '#b3261e' : null" } };
  const columns = names.map((dataIndex) => ({
    dataIndex,
    width: 120,
    ...(dataIndex === "items.qty" && sum),
  }));
  // The type comes from the first row alone, so a column must hold the same type in every row.
  const fields = names.map((name) => ({ name, type: typeof expanded[0][name] }));
  const layout = { gridView: { columns, groupField: "supplier" }, fields, isTql: false };
  const grid = dataViewGrid(layout, { records: expanded.map((row) => new RowRecord(row)) });
  grid.groupBy(grid.columns.shown[1], { summaries: true }); // all open
  return grid;
}

/** The baseline puts the rows into their groups too, and does nothing else. */
function plainRows(rows: typeof expanded): PlainRow[] {
  // A Map keeps the order of insertion: groups stand in the order of their first row, and rows
  // keep their order within a group. The id is the place in the given array, so it changes with
  // the sorting.
  const groups = new Map<unknown, PlainRow[]>();
  for (const [id, row] of rows.entries()) {
    if (!groups.has(row.supplier)) groups.set(row.supplier, []);
    groups.get(row.supplier)?.push({ id, values: names.map((name) => row[name] as string) });
  }
  return [...groups.values()].flat();
}
