import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";

/** By what means a cell is changed. */
export type ChangedBy = "editor" | "check" | "paste" | "cut" | "fill" | "code";

/** A change of one cell, as listeners get it: before the edit, while its value is checked, and afterwards. */
export class CellChange<R extends Entity = Entity> {
  readonly originalValue: unknown;
  /** The new value. While it is checked, a listener may set another. */
  value: unknown;
  /** Set by a listener that refuses the new value: the edit ends, and the cell keeps its old one. */
  cancel: boolean | undefined;

  constructor(
    readonly grid: GridModel<R>,
    readonly record: R,
    readonly column: Column<R>,
    readonly by: ChangedBy,
  ) {
    this.originalValue = column.value(record);
    this.value = this.originalValue;
  }

  /** The record's place in the source, whatever is shown. */
  get rowIdx(): number {
    return this.grid.rows.sourceIndexOf(this.record);
  }

  /** The column's data field. */
  get field(): string | undefined {
    return this.column.settings.dataIndex;
  }
}
