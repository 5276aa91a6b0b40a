import type { TableColumn } from "../controls/tables/columns/TableColumn";
import type { Table } from "../controls/tables/Table";
import type { TableRow } from "../controls/tables/TableRow";
import { formatValue } from "./formatValue";
import type { OpenForm } from "./OpenForm";

/** Takes over what changes in the tables of a form. */
export class Tables {
  /** Columns in which cells have changed since their summaries were stored. */
  readonly #stale = new Map<TableColumn, Table>();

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
        if (column && toSave.includes(field)) this.#save(table, column, record, cellKey);
        else this.form.styles.updateBelow(cellKey);
      }
    });
  }

  /** Stores what the columns add up to, before formulas read it. */
  saveSummaries(table: Table): void {
    for (const column of table.leafColumns) if (column.summaryType) this.#saveSummary(table, column);
  }

  /** A formula has changed a cell. What its column adds up to is stored once all formulas have run. */
  noteResult(table: Table, cellKey: string): void {
    const column = table.columnOf(cellKey.slice(cellKey.lastIndexOf(".") + 1));
    if (column?.summaryType) this.#stale.set(column, table);
  }

  saveStaleSummaries(): void {
    const stale = [...this.#stale];
    this.#stale.clear();
    for (const [column, table] of stale) this.#saveSummary(table, column);
  }

  #save(table: Table, column: TableColumn, record: TableRow, cellKey: string): void {
    this.form.values.setValue(cellKey, formatValue(column.read(record) ?? null, column), column.field);
    if (column.summaryType) this.#stale.set(column, table);
  }

  #saveSummary(table: Table, column: TableColumn): void {
    const summary = table.getSummary(column);
    const value = summary === null || summary === "" ? Number.NaN : Number(summary);
    this.form.values.setValue(`${table.dataKey}-${column.dataIndex}-${column.summaryType}`, value);
  }
}
