import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { Hit } from "../GridEvents";
import type { GridModel } from "../GridModel";

/**
 * What is selected in a row: nothing, all of it, or ranges of columns by their places, as in "0-2,5-5".
 * A text, so that only rows for which it differs are drawn again.
 */
export type Mark = "" | "row" | (string & {});

/** A block of cells. */
export interface Area<R extends Entity = Entity> {
  readonly records: readonly R[];
  readonly columns: readonly Column<R>[];
}

/** How a grid selects. Exchangeable: rows, single cells and ranges, or nothing at all. */
export interface Selection<R extends Entity = Entity> {
  /** The records that a command on the selection concerns. */
  readonly records: readonly R[];
  /** What is copied. */
  readonly area: Area<R> | undefined;
  /** The first of the selected cells, where single ones can be selected. */
  readonly start?: { readonly record: R; readonly column: Column<R> } | undefined;
  /** Called when a grid takes this selection. Several grids can share one. */
  attach(grid: GridModel<R>): void;
  /** From now on, what goes from the rows goes from the selection. Returns a function that ends that. */
  follow?(): () => void;
  mark(record: R): Mark;
  /** Selects these rows and no others. A silent change emits no event. */
  select(records: R | readonly R[], options?: { silent?: boolean }): void;
  clear(silent?: boolean): void;
  /** A row was clicked or tapped. */
  click?(hit: Hit<R>): void;
  /** A mouse button went down, and moved on while down. */
  press?(hit: Hit<R>): void;
  drag?(hit: Hit<R>): void;
  /** It came up again, wherever that was, or the drag was given up. */
  release?(isGivenUp: boolean): void;
  /** A header was clicked. Returns whether that selects something: the click doesn't sort, then. */
  clickHeader?(column: Column<R>, event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }): boolean;
  /** Moves the end of what is selected, by so many rows and columns. What is typed goes where it began. */
  extend?(rows: number, columns: number): boolean;
  /** The focus went to another cell by the keyboard. */
  move?(event: KeyboardEvent): void;
  /** The user has come to a cell in another way than by a click: selects it, or its row, and nothing else. */
  selectCell?(record: R, column: Column<R>): void;
  /** Returns whether the key was meant for the selection. */
  key?(event: KeyboardEvent): boolean;
  /** Dragging over the rows selects cells, not text. */
  readonly selectsCells?: boolean;
  /** Where the corner stands by which the selection is extended, if it can be. */
  readonly corner?: { readonly row: string; readonly column: string } | undefined;
}
