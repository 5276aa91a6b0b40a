import type { Entity } from "../../base/records/Entity";
import type { Column } from "./columns/Column";
import type { RowDrop, RowLoad } from "./drag/RowDrop";
import type { CellChange } from "./editing/CellChange";
import type { RecordRow, Row } from "./rows/Row";
import type { Area } from "./selection/Selection";

/** What a pointer met in a grid. */
export interface Hit<R extends Entity = Entity> {
  readonly row: Row<R>;
  /** None for the header of a group. */
  readonly record?: R;
  readonly column?: Column<R>;
  /** The `data-part` of what was hit in the cell, such as "check" or "opener". */
  readonly part?: string;
  readonly target: Element;
  readonly event: MouseEvent;
}

/** A listener that returns false keeps the grid from doing what it does by itself. */
export interface GridEvents<R extends Entity> {
  /** A button or finger went down on a row. */
  press: [hit: Hit<R>];
  click: [hit: Hit<R>];
  doubleclick: [hit: Hit<R>];
  longpress: [hit: Hit<R>];
  contextmenu: [hit: Hit<R>];
  key: [event: KeyboardEvent];

  selectionchange: [records: readonly R[]];
  /** The corner of a selection was dragged: what it covers now, and what it is to cover. */
  beforeselectionextend: [from: Area<R>, to: Area<R>];
  sortchange: [];
  filterchange: [];
  beforeexpand: [row: RecordRow<R>];
  expand: [row: RecordRow<R>];
  collapse: [row: RecordRow<R>];

  /** Rows are picked up, are over the rows of this grid, and are dropped there. */
  beforedrag: [load: RowLoad];
  dragover: [drop: RowDrop<R>];
  beforedrop: [drop: RowDrop<R>];
  drop: [drop: RowDrop<R>];

  /** May this cell be changed? */
  beforeedit: [change: CellChange<R>];
  /** Is the new value right? A listener may change or refuse it. */
  validateedit: [change: CellChange<R>];
  edit: [change: CellChange<R>];
  canceledit: [change: CellChange<R>];

  beforeputcelldata: [text: string, format: string];
  afterputcelldata: [text: string, format: string];
}
