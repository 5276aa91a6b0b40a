import { clamp } from "../../../base/numbers/clamp";
import { RecordList } from "../../../base/records/RecordList";
import { fieldOf } from "../../../base/templates/fieldOf";
import { isEmpty, isMissing } from "../../../base/values/isEmpty";
import {
  Component,
  type ComponentEvents,
  type ConditionalRule,
  optional,
  registerType,
  type Settings,
  settings,
} from "../../../ui/Component";
import type { BaseField } from "../../../ui/fields/BaseField";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { GridEvents } from "../../../ui/grid/GridEvents";
import type { GridModel } from "../../../ui/grid/GridModel";
import { getSummary } from "../../../ui/grid/summaries/getSummary";
import { titleSettings } from "../boxes/Panel";
import type { ActionButton } from "../buttons/ActionButton";
import type { RowEvents } from "../rows/Repeatable";
import { CellRules } from "./CellRules";
import { makeColumns } from "./columns/makeColumns";
import type { TableColumn } from "./columns/TableColumn";
import { makeTableGrid } from "./makeTableGrid";
import { addRows, removeRows } from "./rowCommands";
import { TableRow } from "./TableRow";

const tableSettings = {
  ...titleSettings,
  columns: [] as readonly Settings[],
  /** How many rows the table has at the least. */
  rows: optional<number>(),
  /** The rows that the table begins with, each with its cells by column key. */
  startRows: optional<readonly Readonly<Settings>[]>(),
  /** Columns that show another table's data. */
  repeatedColumns: [] as readonly string[],
  /** The rows are another table's: none can be added or removed here. */
  isRepeated: false,
  toolbar: false,
  /** Cells are selected, copied and pasted as in a spreadsheet. */
  clipboard: false,
  /** The key of the column whose values group the rows. */
  group: optional<string>(),
  hideHeaders: false,
  columnLines: false,
  disableSelection: false,
  /** Draws every row: for print. */
  drawsAll: false,
};

/** A cell of a table, found by its data key. */
export interface TableCell {
  row: TableRow;
  column: TableColumn;
  /** The column's key, or that of what is stored beside the value, such as "colour-display". */
  name: string;
}

/** What the table passes on from its grid. */
type PassedOn = Pick<GridEvents<TableRow>, "edit" | "beforeputcelldata" | "afterputcelldata">;

interface TableEvents extends ComponentEvents, RowEvents, PassedOn {
  delete: [index: number, count: number];
  /** A row has moved; those between have made room. */
  swap: [from: number, to: number];
  /** Cells of a row have changed: those that the document takes over, and all. */
  change: [row: TableRow, saved: readonly string[], changed: readonly string[]];
  /** With another filter, the value of a cell is that of another item. */
  itemchange: [list: ComboBox, cellKey: string, value: unknown];
  /** A new filter leaves out what a cell holds: it is about to go. */
  leftout: [cellKey: string];
}

/** Rows of data in a form: a row for each that the document has, a column for each of its fields. It works undrawn. */
export class Table extends settings(tableSettings, Component) {
  declare readonly emits: TableEvents;

  readonly hasSchema = true;
  /** All rows in the order of the document, whatever is shown. */
  readonly source = new RecordList<TableRow>(TableRow);
  readonly rules = new CellRules(this);
  leafColumns: readonly TableColumn[] = [];
  /** It is as wide as its columns. */
  isFitted = false;
  #columns: readonly TableColumn[] = [];
  #leaves: ReadonlyMap<string, TableColumn> = new Map();
  #grid: GridModel<TableRow> | undefined;
  #wasValid = true;

  override init(): void {
    super.init();
    this.#columns = makeColumns(this.columns, this);
    this.leafColumns = this.#columns.flatMap((column) => column.leaves);
    this.#leaves = new Map(this.leafColumns.map((column) => [column.dataIndex, column]));
    this.#fitColumns();
    const rows = this.startRows ?? Array.from({ length: this.rows ?? 1 }, () => ({}));
    this.source.insert(
      0,
      rows.map((cells) => new TableRow(cells)),
      "load",
    );
    this.#tellChanges();
  }

  /** The grid that shows the table, made when it is first needed: most tables of a form are never seen. */
  get grid(): GridModel<TableRow> {
    this.#grid ??= makeTableGrid(this, this.#columns);
    return this.#grid;
  }

  get rowCount(): number {
    return this.source.records.length;
  }

  get mayChangeRows(): boolean {
    return !this.isReadOnly && !this.isRepeated;
  }

  indexOf(record: unknown): number {
    return this.source.indexOf(record as TableRow);
  }

  /** What stands before the keys of a row's cells. */
  pathOf(row: TableRow): string {
    return `${this.dataKey}.${this.source.indexOf(row)}.`;
  }

  override keyPathOf(_column: Component): string {
    return this.key ? `${this.dataKey}.` : this.keyPath;
  }

  /** The column that a member of a row belongs to: "colour", or "colour-display". */
  columnOf(name: string): TableColumn | undefined {
    return this.#leaves.get(fieldOf(name, this.#leaves));
  }

  parseCellKey(cellKey: string): TableCell | undefined {
    const path = `${this.dataKey}.`;
    const dot = cellKey.indexOf(".", path.length);
    if (dot < 0 || !cellKey.startsWith(path)) return undefined;
    const row = this.source.records[Number(cellKey.slice(path.length, dot))];
    const end = cellKey.indexOf(".", dot + 1);
    const name = cellKey.slice(dot + 1, end < 0 ? undefined : end);
    const column = this.columnOf(name);
    return row && column && { row, column, name };
  }

  getCellValue(cellKey: string): unknown {
    const { row, column, name } = this.parseCellKey(cellKey) ?? {};
    if (!row || !column) return null;
    return (name === column.dataIndex ? column.read(row) : row.get(name ?? "")) ?? null;
  }

  setCellValue(cellKey: string, value: unknown): void {
    const { row, column, name = "" } = this.parseCellKey(cellKey) ?? {};
    if (row && column) row.set(name === column.dataIndex ? column.changesFor(value, row) : { [name]: value });
  }

  /** Nothing for what is stored beside a cell's value. */
  getFieldEditorByKey(cellKey: string): BaseField | undefined {
    const { column, name } = this.parseCellKey(cellKey) ?? {};
    return column?.dataIndex === name ? column?.field : undefined;
  }

  getSummary(column: TableColumn): unknown {
    return getSummary(this.source.records, column.summaryType, (row) => column.read(row));
  }

  /** What was typed and isn't in its cell, by the cell's data key. */
  get openTexts(): Readonly<Record<string, string>> {
    const texts = this.#grid?.editing.openTexts ?? [];
    return Object.fromEntries(texts.map(({ record, column, text }) => [this.pathOf(record) + column, text]));
  }

  /** Enters a text that was open in a cell before. */
  retype(cellKey: string, text: string): void {
    const { row, name } = this.parseCellKey(cellKey) ?? {};
    const column = this.grid.columns.find(name ?? "");
    if (row && column) this.grid.editing.retype(row, column, text);
  }

  revealRow(position: number): void {
    const row = this.source.records[position];
    if (row) this.grid.reveal(row, "center");
  }

  /** Shows the cell in which something was typed and refused, else the first that is wrong. Returns whether there is one. */
  revealFault({ takesFocus = false } = {}): boolean {
    const fault = this.grid.editing.edit ?? this.#firstFault;
    if (fault) void this.grid.revealCell(fault.record, fault.column, takesFocus);
    return Boolean(fault);
  }

  /** Adds empty rows, each with an event of its own: the document makes room for one at a time. */
  insertRows(position: number, count = 1): readonly TableRow[] {
    this.fire("beforerenumber");
    const rows = Array.from({ length: count }, () => new TableRow());
    rows.forEach((row, at) => {
      this.source.insert(position + at, [row]);
    });
    return rows;
  }

  deleteRows(position: number, count = 1): void {
    this.fire("beforerenumber");
    this.source.remove(this.source.records.slice(position, position + count));
  }

  /** Moves a row by an offset, with all that its cells hold. */
  moveRow(position: number, offset: number): void {
    const row = this.source.records[position];
    const to = clamp(position + offset, 0, this.rowCount - 1);
    if (!row || to === position) return;
    this.fire("beforerenumber");
    this.source.move([row], offset > 0 ? to + 1 : to);
    this.fire("swap", position, to);
    this.#rowsMoved(Math.min(position, to));
  }

  /** The user adds rows: one after each selected row, or one at the end. */
  addRows(): void {
    addRows(this);
  }

  /** The user removes the selected rows, or the last one, after a question. */
  removeRows(): Promise<void> {
    return removeRows(this);
  }

  /** Whether nothing is wrong in it so far. What is typed counts, and typing goes on. */
  isValid(): boolean {
    this.flush();
    return !this.#firstFault;
  }

  /** Checks all cells that can be seen, and marks those that lack a value. What was refused has to be mended. */
  validate(): boolean {
    this.#grid?.editing.complete();
    let isValid = !this.#refusing.length;
    for (const row of this.source.records) if (!this.validateRow(row)) isValid = false;
    if (isValid !== this.#wasValid) {
      this.#wasValid = isValid;
      this.fire("validitychange", isValid);
    }
    return isValid;
  }

  validateRow(row: TableRow, columns: Iterable<TableColumn> = this.#leaves.values()): boolean {
    let isValid = true;
    for (const column of columns) {
      const error = this.#errorIn(row, column);
      this.#markError(row, column, error);
      if (error) isValid = false;
    }
    return isValid;
  }

  /** A rule concerns the table, one of its cells, or a whole row. */
  override setConditionalProperties(
    rule: ConditionalRule,
    result: unknown,
    keyParts?: readonly unknown[],
    linkedComponent?: Component,
  ): void {
    const { row, columns } = this.#ruledCells(keyParts);
    if (!columns) super.setConditionalProperties(rule, result, keyParts, linkedComponent);
    else if (row) for (const column of columns) this.rules.apply(row, column, rule, result);
  }

  override resetConditionalProperties(rule: ConditionalRule, keyParts?: readonly unknown[]): void {
    const { row, columns } = this.#ruledCells(keyParts);
    if (!columns) super.resetConditionalProperties(rule, keyParts);
    else if (row) for (const column of columns) this.rules.drop(row, column, rule);
  }

  /** Lets a button elsewhere on the page add or remove rows. */
  registerButton(button: ActionButton): void {
    button.set({ holder: this });
    if (button.action === "add") button.on("click", () => this.addRows(), this.ended);
    else if (button.action === "remove") button.on("click", () => void this.removeRows(), this.ended);
  }

  /** Ends the edit of a cell from which something was picked. The keyboard stays in the table. */
  completeEdit(): void {
    this.grid.editing.completePick();
  }

  /** What is typed into a cell counts from now on. */
  override flush(): void {
    this.#grid?.editing.flush();
    for (const column of this.leafColumns) column.flush();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.#grid?.editing.complete();
    for (const column of this.#columns) column.destroy();
    super.destroy();
  }

  /** Where nothing else sets its width, the table is as wide as its columns, or fills the room that they share. */
  #fitColumns(): void {
    const widths = this.leafColumns.map(({ flex, hidden, width }) =>
      flex ? Number.NaN : hidden ? 0 : Number(width ?? 100),
    );
    const all = widths.reduce((sum, width) => sum + width, 2);
    this.isFitted = this.width === undefined && !this.get("flex") && all > 2;
    if (this.isFitted) this.set({ width: all });
  }

  /** The form moves the data of the other rows before anything else happens to a row. */
  #tellChanges(): void {
    const { events } = this.source;
    events.on("add", (rows, index) => {
      this.fire("insert", index);
      for (const row of rows) this.#tellChange(row, filledCells(row));
      this.#rowsMoved(index);
    });
    events.on("remove", (rows, _reason, [first]) => {
      for (const row of rows) for (const column of this.#leaves.values()) column.dropRow(row);
      this.#grid?.marks.clear(rows);
      this.fire("delete", first, rows.length);
      this.#rowsMoved(first);
    });
    events.on("update", (row, names) => this.#tellChange(row, names));
  }

  #tellChange(row: TableRow, names: readonly string[]): void {
    const changed = names.filter((name) => this.#leaves.has(name));
    const saved = changed.filter((name) => this.#leaves.get(name)?.isSaved);
    if (changed.length) this.fire("change", row, saved, changed);
    const details = names.filter((name) => !this.#leaves.has(name));
    for (const column of new Set(details.map((name) => this.columnOf(name))))
      if (column && !changed.includes(column.dataIndex)) column.detailsChanged(row);
  }

  #rowsMoved(from: number): void {
    for (const column of this.#leaves.values()) column.rowsMoved(from);
  }

  /** The cells that hold something refused, as far as it can still be mended. */
  get #refusing() {
    const { editing, columns } = this.#grid ?? {};
    return (editing?.openTexts ?? []).flatMap(({ record, column: id }) => {
      const column = this.rules.hides(record) ? undefined : columns?.shown.find((each) => each.id === id);
      return column && editing?.mayEdit(record, column) ? [{ record, column }] : [];
    });
  }

  get #firstFault() {
    const [refusing] = this.#refusing;
    if (refusing) return refusing;
    for (const record of this.source.records) {
      const wrong = this.leafColumns.find((each) => this.#errorIn(record, each));
      const column = wrong && this.grid.columns.find(wrong.dataIndex);
      if (column) return { record, column };
    }
    return undefined;
  }

  /** Nobody can fill what the rules or rights hide. */
  #errorIn(row: TableRow, column: TableColumn): string | undefined {
    const allowBlank = column.allowBlank ?? this.rules.settingOf(row, column, "allowBlank");
    if (allowBlank !== false || !column.key || column.hidden || this.rules.hides(row)) return undefined;
    return isMissing(column.read(row)) ? "Must be present" : undefined;
  }

  #markError(row: TableRow, column: TableColumn, error: string | undefined): void {
    if (!error && !this.#grid?.marks.has(row)) return;
    const gridColumn = this.grid.columns.find(column.dataIndex);
    if (gridColumn && this.grid.marks.of(row, gridColumn)?.error !== error)
      this.grid.marks.set(row, gridColumn, { error });
  }

  /** The cells that a rule's key stands for; no columns for the table itself, no row for one that isn't there. */
  #ruledCells(keyParts: readonly unknown[] = []): { row?: TableRow; columns?: readonly TableColumn[] } {
    if (keyParts.length <= this.keyPath.split(".").length) return {};
    const row = this.source.records[Number(keyParts.at(-2))];
    const name = String(keyParts.at(-1));
    const column = this.#leaves.get(name);
    return { row, columns: column ? [column] : name ? [] : this.leafColumns };
  }
}

function filledCells(row: TableRow): string[] {
  return Object.keys(row.getData()).filter((name) => !isEmpty(row.get(name)));
}

registerType("table", Table);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    table: typeof Table;
  }
}
