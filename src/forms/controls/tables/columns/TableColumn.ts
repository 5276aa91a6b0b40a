import { createElement, type ReactNode } from "react";
import { separators } from "../../../../base/numbers/numberFormat";
import { controlType } from "../../../../base/templates/controlTypes";
import { isBlank } from "../../../../base/values/isEmpty";
import { valueOfType } from "../../../../base/values/valueOfType";
import { Component, createStored, optional, type Settings, settings } from "../../../../ui/Component";
import { BaseField } from "../../../../ui/fields/BaseField";
import { FormattedText } from "../../../../ui/fields/FormattedText";
import type { Align, ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { CellChange } from "../../../../ui/grid/editing/CellChange";
import type { Table } from "../Table";
import type { TableRow } from "../TableRow";

const columnSettings = {
  /** The header. */
  text: optional<string>(),
  minWidth: optional<number>(),
  maxWidth: optional<number>(),
  flex: optional<number>(),
  align: optional<Align>(),
  /** Stays in view at the left while the others scroll. */
  locked: false,
  /** Texts take several lines. */
  cellWrap: false,
  emptyCellText: optional<string>(),
  /** False: each row needs a value here. Not given: the template's rules decide. */
  allowBlank: optional<boolean>(),
  /** False keeps what is entered out of the document. */
  saveValue: optional<boolean>(),
  summaryType: optional<"sum" | "average" | "min" | "max" | "count">(),
  /** Settings of the field that edits the cells. */
  editor: {} as Readonly<Settings>,
};

/** Narrower, a column that shares the free room can't be read: the table scrolls instead. */
const LEAST_SHARE = 130;

/**
 * A column of a table in a form. Each kind says how its cells are shown and edited, and what they hold.
 * It is no child of the table: data keys such as "actions.due" name cells, and not the column.
 */
export class TableColumn extends settings(columnSettings, Component) {
  /** Null where the column has none. */
  #field: BaseField | null | undefined;
  #table: Table | undefined;

  override init(): void {
    super.init();
    if (this.key && this.table.repeatedColumns.includes(this.key)) this.set({ readOnly: true });
  }

  /** How the grid shows the column, by its kind. */
  protected describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return common;
  }

  get table(): Table {
    this.#table ??= this.up("table") as Table;
    return this.#table;
  }

  /** The member of a row that holds the column's cells. */
  get dataIndex(): string {
    return this.key ?? this.id;
  }

  /** The columns that show something: itself, or those beneath it. */
  get leaves(): readonly TableColumn[] {
    return [this];
  }

  /** Whether the document takes over what is entered. */
  get isSaved(): boolean {
    return !this.readOnly && this.saveValue !== false;
  }

  /** The column as the grid takes it. */
  get gridColumn(): ColumnSettings<TableRow> {
    const settings = this.describe(this.#common);
    return { ...settings, editor: settings.editor && (() => this.field) };
  }

  /** The one field that edits all cells of the column, made when it is first needed; none for a read-only column. */
  get field(): BaseField | undefined {
    if (this.#field === undefined) this.#field = this.#makeField() ?? null;
    return this.#field ?? undefined;
  }

  /** What a cell holds. */
  read(row: TableRow): unknown {
    return valueOfType(row.get(this.dataIndex), controlType(this.type).dataType, {
      marks: separators,
      format: this.get("format"),
    });
  }

  /** What a new value of a cell makes of its row. */
  changesFor(value: unknown, _row: TableRow): Settings {
    return { [this.dataIndex]: value ?? null };
  }

  /** The user has changed a cell. */
  cellChanged(_change: CellChange<TableRow>): void {}

  /** Rows have come or gone: those from a position on have other places than before. */
  rowsMoved(_from: number): void {}

  /** What a row holds beside the value of its cell is another than before, and the value has stayed. */
  detailsChanged(_row: TableRow): void {}

  /** Its field has got a newer list, which can have what was refused in a cell. */
  listChanged(): void {}

  /** A rule narrows the list of a row's cell in another way than before. */
  filterChanged(_row: TableRow): void {}

  /** The row is gone, with all that belongs to it. */
  dropRow(_row: TableRow): void {}

  /** What stands in a cell has the cell's place in the document as its own: buttons, and the field during an edit. */
  override keyPathOf(child: Component): string {
    const row = child.get("tableRow") as TableRow | undefined;
    return row ? this.table.pathOf(row) : super.keyPathOf(child);
  }

  override destroy(): void {
    this.#field?.destroy();
    super.destroy();
  }

  /** What a narrow screen leaves it at the least, unless the template says so. */
  protected get leastWidth(): number {
    if (this.flex) return 28 + 40 * Math.min(this.flex, 2);
    const longestWord = Math.max(...(this.text ?? "").split(/\s+/).map((word) => word.length));
    return Math.max(58, longestWord * 6.5 + 14);
  }

  #makeField(): BaseField | undefined {
    const { editor } = this.describe(this.#common);
    if (!editor || editor instanceof BaseField || typeof editor === "function") return undefined;
    const { xtype, ...given } = editor;
    // The field's value belongs to the cell: the table reports it when the edit is complete.
    const field = createStored(
      xtype,
      { selectOnFocus: true, ...given, isCustomValue: true, column: this },
      this,
    );
    if (!(field instanceof BaseField)) return undefined;
    // Who picks a date or an item has done what the cell was opened for.
    if (!field.get("multiSelect")) field.on("select", () => this.table.completeEdit());
    return field;
  }

  get #common(): KindSettings<TableRow> {
    const { text, tooltip, width, minWidth, maxWidth, flex, align, locked, hidden, table } = this;
    const settings: KindSettings<TableRow> = {
      id: this.dataIndex,
      dataIndex: this.key,
      text: headerOf(text),
      tooltip,
      width: typeof width === "number" ? width : undefined,
      minWidth: minWidth ?? (flex ? LEAST_SHARE : undefined),
      maxWidth,
      leastWidth: minWidth ?? this.leastWidth,
      flex,
      align,
      locked,
      hidden,
      resizable: false,
      cellWrap: this.cellWrap,
      emptyCellText: this.emptyCellText,
      readOnly: this.readOnly || this.disabled,
      summaryType: this.summaryType,
      value: (row) => this.read(row),
      changes: (value, row) => this.changesFor(value, row),
      // However a value comes, it is one that can be typed.
      validate: (value) => (isBlank(value) ? undefined : this.field?.refusalOf(value)),
      editor: this.readOnly || this.disabled ? undefined : this.editor,
      cellStyle: (_value, row) => table.rules.styleOf(row, this),
      cellClass: (_value, row) => (this.#isLocked(row) ? "read-only" : undefined),
    };
    // A kind's own choice holds where the template makes none.
    return Object.fromEntries(Object.entries(settings).filter(([, value]) => value !== undefined));
  }

  /** In a table that can be filled in, some cells can't. */
  #isLocked(row: TableRow): boolean {
    const isLocked = this.readOnly || this.table.rules.settingOf(row, this, "readOnly");
    return Boolean(isLocked) && !this.table.isReadOnly;
  }
}

/** Templates may format the text of a header. */
function headerOf(text = ""): ReactNode {
  return /[<&]/.test(text) ? createElement(FormattedText, null, text) : text;
}
