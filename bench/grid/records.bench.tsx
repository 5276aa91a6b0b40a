/*
 * Measures a grid of 10,000 records against `PlainTable` with the same rows: opening, sorting,
 * scrolling and changing one record. A first grid is drawn only to count its rows, which sets how
 * many the baseline draws. After the opening is timed, one table and one grid stay drawn for the
 * rest, so the order that sorting leaves behind is the one in which the later measurements scroll
 * and change.
 */
import { test } from "vitest";
import { Collection } from "../../src/base/records/Collection";
import { int, text } from "../../src/base/records/fields";
import { record } from "../../src/base/records/record";
import { GridModel } from "../../src/ui/grid/GridModel";
import { changeNow, draw } from "../draw";
import { boxedGrid } from "./boxedGrid";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { PlainTable, plain } from "./PlainTable";

const names = ["title", "template", "owner", "partner", "status", "place", "count", "weight"] as const;

class Report extends record({
  id: int(),
  title: text(""),
  template: text(""),
  owner: text(""),
  partner: text(""),
  status: text(""),
  place: text(""),
  count: int(0),
  weight: int(0),
}) {}

const data = Array.from({ length: 10_000 }, (_, id) => ({
  id,
  title: `Inspection ${(id * 7919) % 10_000}`,
  template: `Template ${id % 40}`,
  owner: `Owner ${id % 90}`,
  partner: `Partner ${id % 300}`,
  status: ["Draft", "Sent", "Approved"][id % 3],
  place: `Hall ${id % 12}`,
  count: id % 17,
  weight: (id * 31) % 900,
}));
/**
 * Built from the same items and in the order of `names`, so index 0 is the title and index 1 the
 * template.
 */
const rows = data.map((item) => ({ id: item.id, values: names.map((name) => item[name]) }));

const source = new Collection(Report);
source.loadData(data);
/**
 * Compares digits as numbers: "Inspection 2" comes before "Inspection 10".
 */
const collator = new Intl.Collator(undefined, { numeric: true });

test("a grid of 10,000 records with 8 columns", async () => {
  // Loads the icon font before anything is drawn, or its loading could fall into the first
  // measurement.
  await document.fonts.load("1rem FontAwesome", "\uf078");
  let grid = makeGrid();
  const opened = draw(boxedGrid(grid));
  const drawn = document.querySelectorAll(".grid-row").length;
  opened.close();

  await compare(`Open, ${drawn} rows drawn`, {
    "plain React": () => draw(<PlainTable rows={rows} drawn={drawn} />).close(),
    grid: () => draw(boxedGrid(makeGrid())).close(),
  });

  grid = makeGrid();
  const table = draw(<PlainTable rows={rows} drawn={drawn} />);
  const view = draw(boxedGrid(grid));
  const title = grid.columns.shown[0];
  // Counted for each side by itself, so each one alternates on its own: an even turn sorts upwards
  // or goes to the top, an odd one sorts downwards or goes to row 600.
  const turns = { plain: 0, grid: 0 };

  await compare("Sort", {
    "plain React": () => {
      const sign = turns.plain++ % 2 ? -1 : 1;
      const sorted = rows.toSorted((a, b) => sign * collator.compare(`${a.values[0]}`, `${b.values[0]}`));
      return changeNow(() => plain.show(sorted, 0));
    },
    grid: () => changeNow(() => grid.sort(title, turns.grid++ % 2 ? "DESC" : "ASC")),
  });

  await compare("Scroll by a page", {
    "plain React": () => changeNow(() => plain.show(plain.rows, (turns.plain++ % 2) * 600)),
    grid: () => {
      const scroller = document.querySelector(".vexo-grid");
      // 600 rows of 33 pixels are 19,800, the same distance as the 600 rows of the baseline.
      if (scroller) scroller.scrollTop = (turns.grid++ % 2) * 33 * 600;
      // The browser sends its own scroll event only later, with a frame. This one runs the
      // listeners at once, within the measured time.
      scroller?.dispatchEvent(new Event("scroll"));
      return document.body.offsetHeight;
    },
  });

  await compare("Change one record of a sorted list", {
    "plain React": () =>
      changeNow(() => {
        const [first, ...others] = plain.rows;
        // Only the first row becomes a new object. The others keep theirs, so the memoized cells
        // of `PlainTable` aren't drawn again for them. Index 1 is the template, the field that the
        // grid's side sets, too.
        const values = [first.values[0], `Changed ${turns.plain++}`, ...first.values.slice(2)];
        plain.show([{ id: first.id, values }, ...others], 0);
      }),
    grid: () => changeNow(() => grid.rows.records[0].set({ template: `Changed ${turns.grid++}` })),
  });
  table.close();
  view.close();
});

function makeGrid(): GridModel<Report> {
  return new GridModel<Report>({
    source,
    columns: names.map((name) => ({ dataIndex: name, text: name, width: 120 })),
  });
}
