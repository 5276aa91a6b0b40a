/*
 * Puts a grid into a box 600 pixels high, and can draw it and then draw nothing in its place, each
 * step within its own `drawNow`.
 */
import type { Entity } from "../../src/base/records/Entity";
import type { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { draw } from "../../src/ui/testing/draw";
import { drawNow } from "../draw";

/** A grid as high as it is in a window. */
export function boxedGrid<R extends Entity>(grid: GridModel<R>) {
  return (
    <div style={{ height: 600 }}>
      <Grid grid={grid} />
    </div>
  );
}

export function openAndClose<R extends Entity>(grid: GridModel<R>): void {
  drawNow(() => draw(boxedGrid(grid)));
  drawNow(() => draw());
}
