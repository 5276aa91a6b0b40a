/*
 * Keeps the rows of a table as plain objects and reports changes by events, so that forms can be
 * measured without the drawing of a real table. The rows start as copies of the settings and then
 * change through edit, setCellValue, insertRows and removeRows. Cells are addressed by keys whose
 * last two parts are row and field.
 */
import type { TableColumn, TableControl } from "../../src/forms/runtime/controls";
import {
  Component,
  type ComponentClass,
  optional,
  registerType,
  type Settings,
  settings,
  typeOf,
} from "../../src/ui/Component";

const tableSettings = {
  startRows: [] as readonly Settings[],
  columns: [] as readonly Settings[],
  rows: optional<number>(),
};

/** A table as far as the form needs it: rows of values, without a picture. */
export class TableStandIn extends settings(tableSettings, Component) implements TableControl {
  readonly hasSchema = true;
  readonly leafColumns: readonly TableColumn[] = [];
  #rows: Settings[] = [];

  override init(): void {
    super.init();
    // Copies each row, so that edits don't write into the settings, which other tables may be
    // created from.
    this.#rows = this.startRows.map((row) => ({ ...row }));
  }

  get rowCount(): number {
    return this.#rows.length;
  }

  /**
   * Compares by identity: a copy of a row gives -1.
   */
  indexOf(record: unknown): number {
    return this.#rows.indexOf(record as Settings);
  }

  /** The user changes a cell. */
  edit(row: number, field: string, value: unknown): void {
    this.#rows[row][field] = value;
    this.fire("change", this, this.#rows[row], [field], [field]);
  }

  getCellValue(cellKey: string): unknown {
    // Takes the last two parts, so "rows.2.c1" gives row 2 and field c1, whatever stands before
    // them.
    const [row, field] = cellKey.split(".").slice(-2);
    return this.#rows[Number(row)]?.[field] ?? null;
  }

  setCellValue(cellKey: string, value: unknown): void {
    const [row, field] = cellKey.split(".").slice(-2);
    const record = this.#rows[Number(row)];
    // Skips a row that doesn't exist and, unlike edit, fires no event.
    if (record) record[field] = value;
  }

  revealRow(): void {}

  getFieldEditorByKey(): undefined {}

  getSummary(): null {
    return null;
  }

  insertRows(position: number, count = 1): void {
    this.#rows.splice(position, 0, ...Array.from({ length: count }, () => ({})));
    // Fires once for each row, after all are in place: three rows at 2 report 2, 3 and 4. Removal
    // reports once, with the count.
    for (let row = 0; row < count; row += 1) this.fire("insert", this, position + row);
  }

  removeRows(position: number, count = 1): void {
    this.#rows.splice(position, count);
    this.fire("delete", this, position, count);
  }
}

// Leaves a table type that is registered already as it is.
if (!typeOf("table")) registerType("table", TableStandIn as ComponentClass);
