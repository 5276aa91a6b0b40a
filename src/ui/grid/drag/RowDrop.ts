import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** Rows on their way to another place: what is carried from a grid. */
export class RowLoad {
  constructor(
    readonly grid: GridModel<never>,
    /** In the order in which they stand. What lies below a dragged row of a tree comes with it. */
    readonly records: readonly Entity[],
  ) {}
}

/** Rows that are dropped on a grid. */
export interface RowDrop<R extends Entity = Entity> {
  readonly load: RowLoad;
  /** None for the free space below the rows. */
  readonly target: R | undefined;
  /** "append" stands for below the target, or for the end of everything. */
  readonly position: "before" | "after" | "append";
}
