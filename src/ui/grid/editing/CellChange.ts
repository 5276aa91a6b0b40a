import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";

/** By what means a cell is changed. */
export type ChangedBy = "editor" | "check" | "paste" | "cut" | "fill" | "code";

/** A change of one cell, from the question whether it may be changed to the news that it was. */
export interface CellChange<R extends Entity = Entity> {
  readonly grid: GridModel<R>;
  readonly record: R;
  readonly column: Column<R>;
  /** The record's place in the source, whatever is shown. */
  readonly rowIdx: number;
  /** The column's data field. */
  readonly field: string | undefined;
  readonly originalValue: unknown;
  /** The new value. While it is checked, a listener may set another. */
  value: unknown;
  /** Set by a listener that refuses the new value: the edit ends, and the cell keeps its old one. */
  cancel?: boolean;
  readonly by: ChangedBy;
}
