/*
 * Drives the data grid in a real browser with clicks, typing and touch events, and checks mostly
 * the order of ids that the model reports. `drawGrid` plays the owner of the rows: it keeps them
 * in an observable box, and writes a dropped row's new order back into it. Without that write the
 * grid would fall back to the old order after a drag.
 */
import { observable } from "mobx";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { button } from "../../ui/testing/button";
import { draw } from "../../ui/testing/draw";
import { AppRoot } from "../AppRoot";
import { AppDataGrid } from "./AppDataGrid";
import { type DataColumn, textOperators } from "./DataColumn";
import { DataGridModel } from "./DataGridModel";
import { reorderColumn } from "./useTouchRowReorder";

type Mill = { name: string; city?: string };

const column = (field: keyof Mill): DataColumn<Mill> => {
  const value = (mill: Mill) => mill[field];
  return { field, headerName: field, width: 150, value, operators: textOperators(value) };
};

function drawGrid(mills: Mill[]) {
  // With `deep: false` the records stay plain objects, and only replacing the whole array makes
  // the grid read the rows again.
  const rows = observable.box(mills, { deep: false });
  const onFiltersChange = vi.fn();
  const grid = new DataGridModel<Mill>({
    columns: [reorderColumn(), column("name"), column("city")],
    rows: () => rows.get(),
    getRowId: ({ name }) => name,
    rowHeight: 50,
    onFiltersChange,
  });
  // Rebuilds the records from their ids alone, so a reordering loses the cities. The drag test
  // uses none.
  const onRowOrderChange = vi.fn((names: readonly string[]) => rows.set(names.map((name) => ({ name }))));
  draw(
    <AppRoot>
      <div style={{ display: "flex", height: 300 }}>
        <AppDataGrid
          grid={grid}
          label="Mills"
          rowReordering={{ labelOf: ({ name }) => name, onRowOrderChange }}
        />
      </div>
    </AppRoot>,
  );
  return { grid, onFiltersChange, onRowOrderChange };
}

test("rows of a given height leave no gap between them", async () => {
  drawGrid([{ name: "Ull" }, { name: "Lotus" }]);
  const lotus = page.getByRole("row", { name: "Lotus" });
  await expect.element(lotus).toBeVisible();
  const { bottom } = page.getByRole("row", { name: "Ull" }).element().getBoundingClientRect();
  expect(lotus.element().getBoundingClientRect().top).toBe(bottom);
});

test("filters are collected, applied as one change, and cleared at once; empty values sort first", async () => {
  const { grid, onFiltersChange } = drawGrid([
    { name: "Ull", city: "Bergen" },
    { name: "Ullmann", city: "Köln" },
    { name: "Lotus" },
  ]);
  const openPanel = async () => {
    await button("name: menu").click();
    await page.getByRole("menuitem", { name: "Filter" }).click();
  };
  await openPanel();
  // The panel starts with a "contains" filter on the column whose menu opened it. "ull" fits both
  // Ull and Ullmann.
  await page.getByLabelText("Value").fill("ull");
  await button("Add filter").click();
  // The added filter takes the free column, city. "koln" has to find "Köln", so the search ignores
  // the accent.
  await page.getByLabelText("Value").last().fill("koln");
  // Name and city now have a filter each, and a column can't have two.
  await expect.element(button("Add filter")).toBeDisabled();
  expect(onFiltersChange).not.toHaveBeenCalled();
  await button("Apply filters").click();
  expect([grid.order, onFiltersChange.mock.calls.length]).toEqual([["Ullmann"], 1]);

  await openPanel();
  await button("Delete filter").last().click();
  await expect.element(page.getByLabelText("Value")).toHaveFocus();
  // Deleting the only filter puts an empty one in its place. The grid still shows Ullmann alone,
  // because nothing has been applied.
  await button("Delete filter").click();
  await expect.element(page.getByLabelText("Value")).toHaveValue("");
  expect(grid.order).toEqual(["Ullmann"]);
  // With a single empty filter left, this clears the applied ones and also closes the panel. Had a
  // value been filled in, the panel would stay open.
  await button("Clear all").click();
  await expect.element(button("Clear all")).not.toBeInTheDocument();
  await page.getByText("city").click();
  // Lotus has no city and so comes before Bergen and Köln.
  expect(grid.order).toEqual(["Lotus", "Ull", "Ullmann"]);
});

test("a finger drags a row to its place and scrolls beyond the edge; let go outside, the order is back", async () => {
  const { grid, onRowOrderChange } = drawGrid([..."ABCDEFGHIJKL"].map((name) => ({ name })));
  const handle = button("Drag to reorder").first();
  await expect.element(handle).toBeVisible();
  const viewport = page.getByRole("grid").element();
  const { top, left } = handle.element().getBoundingClientRect();
  // A drag has to begin on a handle. The later events go straight to the window, so only listeners
  // there can hear them.
  const touch = (type: string, clientY: number, target: EventTarget = window) =>
    target.dispatchEvent(
      new PointerEvent(type, { bubbles: true, pointerType: "touch", clientX: left + 5, clientY }),
    );

  touch("pointerdown", top, handle.element());
  // Rows are 50 pixels high, so 120 pixels are two rows and a bit: A moves from the first place to
  // the third.
  touch("pointermove", top + 120);
  touch("pointerup", top + 120);
  expect(grid.order.join("")).toBe("BCADEFGHIJKL");

  // The next drag needs the handles of the redrawn rows, so wait until the first one lies in B's
  // row.
  await expect.poll(() => grid.idAt(handle.element())).toBe("B");
  touch("pointerdown", top + 60, button("Drag to reorder").nth(1).element());
  touch("pointermove", viewport.getBoundingClientRect().top + 5); // onto the header
  // The release is at 0 both here and in the last drag, yet only this one counts as a drop: the
  // last move decides, not the place of the release.
  touch("pointerup", 0);
  expect(grid.order.join("")).toBe("CBADEFGHIJKL");

  await expect.poll(() => grid.idAt(handle.element())).toBe("C");
  touch("pointerdown", top, handle.element());
  touch("pointermove", top + 170);
  touch("pointermove", viewport.getBoundingClientRect().bottom + 20);
  // No more moves are sent, so the scrolling has to go on by itself while the finger rests below
  // the edge.
  await expect.poll(() => viewport.scrollTop).toBeGreaterThan(20);
  touch("pointerup", 0);
  // The count is still 2, so the abandoned drag was not reported to the owner.
  expect([grid.order.join(""), onRowOrderChange.mock.calls.length]).toEqual(["CBADEFGHIJKL", 2]);
});
