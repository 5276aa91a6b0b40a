/*
 * Draws a grid of two reports in a real browser and takes it through ticking, bookmarking, turning
 * boxes over and filtering. The steps share one grid, selection and source, so their order
 * matters: each starts from what the one before has left.
 */
import { flushSync } from "react-dom";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { int, list, text } from "../../base/records/fields";
import { RecordList } from "../../base/records/RecordList";
import { record } from "../../base/records/record";
import { draw } from "../testing/draw";
import { formsTreeColumn } from "./columns/kinds/formsTreeColumn";
import { triCheckColumn } from "./columns/kinds/triCheckColumn";
import { withBookmark } from "./columns/withBookmark";
import { listContains } from "./filters/listContains";
import { GridModel } from "./GridModel";
import { RecordMark } from "./RecordMark";
import { RowSelection } from "./selection/RowSelection";
import { Grid } from "./view/Grid";

class Report extends record({ id: text(), title: text(""), state: int(), tags: list() }) {}

test("documents are ticked, bookmarked and found by their tags; a box can stand for neither", async () => {
  const source = new RecordList(Report);
  source.add(
    new Report({ id: "a", title: "Audit", state: 0, tags: [{ id: 1 }] }),
    new Report({ id: "b", title: "Bolts", state: 1, tags: [{ id: 2 }, null] }),
  );
  const selection = new RowSelection<Report>({ mode: "multi", checkOnly: true });
  const lastViewed = new RecordMark();
  // Called when a row's details are drawn, so its count of calls shows how often rows are drawn
  // anew.
  const details = vi.fn(({ id }: Report) => <small>No {id}</small>);
  const grid = new GridModel<Report>({
    source,
    selection,
    rowHeight: "auto",
    columns: [
      withBookmark(formsTreeColumn({ dataIndex: "title", selection, details }), lastViewed),
      triCheckColumn({ dataIndex: "state", text: "All", indeterminatetip: "Some" }),
      { dataIndex: "tags", hidden: true, filter: listContains({ options: [{ v: 2, t: "Two" }] }) },
    ],
  });
  // `flushSync` makes React draw at once instead of at some later time.
  flushSync(() =>
    draw(
      <div style={{ width: 500, height: 300 }}>
        <Grid grid={grid} label="Reports" />
      </div>,
    ),
  );
  // `nth` counts from 0, so this is the box of the second row, "b".
  await page.getByRole("checkbox", { name: "Select row" }).nth(1).click();
  expect(selection.records.map(({ id }) => id)).toEqual(["b"]);

  lastViewed.set("a");
  await expect.element(page.getByRole("row", { name: "Audit" }).getByText("\uf02e")).toBeVisible();
  // Forgets the calls so far: only those caused by moving the bookmark from "a" to "b" are to
  // count.
  details.mockClear();
  lastViewed.set("b");
  await expect.element(page.getByRole("row", { name: "Bolts" }).getByText("\uf02e")).toBeVisible();
  // Setting the same record again must not draw any row once more, or the count below would exceed
  // two.
  lastViewed.set("b");
  expect(details).toHaveBeenCalledTimes(2); // each of the two rows once

  const boxes = document.querySelectorAll<HTMLElement>("[data-part=toggle]");
  // State 0 is neither checked nor unchecked, which is "mixed" to assistive technology; state 1 is
  // checked.
  expect([...boxes].map((box) => box.ariaChecked)).toEqual(["mixed", "true"]);
  for (const box of boxes) box.click();
  // A click makes anything but 1 a 1, so 0 becomes 1, while 1 becomes -1 and not 0.
  expect(source.records.map(({ state }) => state)).toEqual([1, -1]);

  // The third column is hidden but can still be filtered. Only "b" has a tag with the id 2, and
  // the null beside it must do no harm.
  grid.filters.set(grid.columns.every[2], "in", [2]);
  expect(grid.rows.records.map(({ id }) => id)).toEqual(["b"]);
});
