import { observable } from "mobx";
import type { Entity } from "../../base/records/Entity";
import type { GridModel } from "./GridModel";

/**
 * Several grids on the same rows, one below the other, that people use as one: at most one of them holds a
 * selection, and the keyboard goes on from each to the next.
 */
export class GridSurface<R extends Entity = Entity> {
  readonly #grids = observable.array<GridModel<R>>([], { deep: false });
  readonly #ends = new Map<GridModel<R>, () => void>();

  get grids(): readonly GridModel<R>[] {
    return this.#grids;
  }

  /** The grid that holds the selection, if any does. */
  get selected(): GridModel<R> | undefined {
    return this.#grids.find((grid) => grid.selection.area);
  }

  /** Shows these grids from now on. Those that stay keep their state. */
  set(grids: readonly GridModel<R>[]): void {
    for (const grid of this.#grids) if (!grids.includes(grid)) this.#leave(grid);
    for (const grid of grids) if (!this.#ends.has(grid)) this.#take(grid);
    this.#grids.replace([...grids]);
  }

  deselectOthers(grid: GridModel<R>): void {
    for (const other of this.#grids) if (other !== grid) other.selection.clear(true);
  }

  /** The grid above or below. */
  neighborOf(grid: GridModel<R>, step: 1 | -1): GridModel<R> | undefined {
    return this.#grids[this.#grids.indexOf(grid) + step];
  }

  #take(grid: GridModel<R>): void {
    grid.surface = this;
    this.#ends.set(
      grid,
      grid.events.on("selectionchange", () => this.deselectOthers(grid)),
    );
  }

  #leave(grid: GridModel<R>): void {
    grid.surface = undefined;
    this.#ends.get(grid)?.();
    this.#ends.delete(grid);
  }
}
