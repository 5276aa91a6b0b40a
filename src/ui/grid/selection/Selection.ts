import type { Entity } from "../../../base/records/Entity";
import type { Hit } from "../GridEvents";
import type { GridModel } from "../GridModel";

/** What is selected in a row: nothing, all of it, or the columns from the first to the last, by their places. */
export type Mark = "" | "row" | `${number}-${number}`;

/** How a grid selects. Exchangeable: rows, single cells and ranges, or nothing at all. */
export interface Selection<R extends Entity = Entity> {
  /** The records that a command on the selection concerns. */
  readonly records: readonly R[];
  /** Called when a grid takes it. Several grids can share one. */
  attach(grid: GridModel<R>): void;
  /** From now on, what goes from the rows goes from the selection. Answers how to end that. */
  follow?(): () => void;
  mark(key: string): Mark;
  clear(): void;
  /** A row was clicked or tapped. */
  click?(hit: Hit<R>): void;
  /** A mouse button went down, or moved on while down. */
  press?(hit: Hit<R>): void;
  drag?(hit: Hit<R>): void;
  /** The focus went to another cell by the keyboard. */
  move?(event: KeyboardEvent): void;
  /** Answers whether it took the key. */
  key?(event: KeyboardEvent): boolean;
}
