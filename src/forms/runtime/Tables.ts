import type { Table } from "../controls/tables/Table";
import type { TableRow } from "../controls/tables/TableRow";
import { formatValue } from "./formatValue";
import type { OpenForm } from "./OpenForm";

/** Takes over what changes in the tables of a form. */
export class Tables {
  constructor(readonly form: OpenForm) {}

  /** Cells of a row have changed. Only those of `toSave` are stored, rules are there for all. */
  onChange(table: Table, record: TableRow, toSave: readonly string[], changed: readonly string[]): void {
    const { dataKey } = table;
    if (this.form.isReadOnly || !dataKey) return;
    const row = table.indexOf(record);
    this.form.changes.during(() => {
      for (const field of changed) {
        const cellKey = `${dataKey}.${row}.${field}`;
        const column = table.columnOf(field);
        if (column && toSave.includes(field))
          this.form.values.setValue(cellKey, formatValue(column.read(record) ?? null, column), column.field);
        else this.form.styles.updateBelow(cellKey);
      }
    });
  }
}
