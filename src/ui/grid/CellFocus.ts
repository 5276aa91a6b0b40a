import { action, computed, observable, observableRef } from "mobx";
import type { Entity } from "../../base/records/Entity";
import type { Column } from "./columns/Column";
import type { GridModel } from "./GridModel";
import type { Row } from "./rows/Row";

export interface Position<R extends Entity> {
  /** An index (a negative one counts from the end), a record or a drawn row. */
  row?: number | R | Element | null;
  column?: number | Column<R> | null;
}

/** An empty cell that waits for its first word: of a row that was just added, or else of one that begins with it. */
export interface AwaitedCell<R extends Entity> {
  readonly column: Column<R>;
  readonly record?: R;
}

/**
 * The cell that the keyboard acts on: what is typed changes this one, and where there is none, nothing. It stays the same cell
 * when rows and columns around it change.
 */
export class CellFocus<R extends Entity> {
  @observable accessor rowKey: string | undefined;
  @observable accessor columnId: string | undefined;
  @observableRef accessor awaited: AwaitedCell<R> | undefined;

  constructor(readonly grid: GridModel<R>) {}

  @computed get row(): Row<R> | undefined {
    const { rows } = this.grid;
    return this.rowKey === undefined ? undefined : rows.all[rows.indexOf(this.rowKey)];
  }

  @computed get column(): Column<R> | undefined {
    return this.grid.columns.shown.find(({ id }) => id === this.columnId);
  }

  /** Enter or Tab has ended the last cell: what is typed or pasted next belongs into a new row, in this column. */
  get below(): Column<R> | undefined {
    return this.awaited?.record ? undefined : this.awaited?.column;
  }

  /** The id of the element that draws the cell. */
  get elementId(): string {
    return `${this.rowKey}-${this.columnId}`.replace(/\s/g, "_");
  }

  get record(): R | undefined {
    return this.row?.kind === "record" && !this.below ? this.row.record : undefined;
  }

  /** What is not given stays as it is. */
  @action
  set({ row, column }: Position<R>): void {
    const { shown } = this.grid.columns;
    this.awaited = undefined;
    if (row !== undefined && row !== null) this.rowKey = this.#keyOf(row) ?? this.rowKey;
    if (column === undefined || column === null) return;
    this.columnId = (typeof column === "number" ? shown[clamp(column, shown.length)] : column)?.id;
  }

  /** Takes the keyboard to an empty cell: what is typed next goes into it. */
  @action
  goToEmpty(record: R, column: Column<R> | undefined): void {
    const { rows, view, editing } = this.grid;
    this.set({ row: record, column });
    if (column && editing.mayEdit(record, column)) this.awaited = { record, column };
    view?.focus(); // the cell takes it over from the grid when it is drawn
    view?.scrollToRow(rows.indexOf(record.key));
  }

  /** A column is meant as a whole. The keyboard goes on from there, and is in none of its cells. */
  @action
  leaveTo(column: Column<R>): void {
    this.awaited = undefined;
    this.rowKey = undefined;
    this.columnId = column.id;
  }

  /** The keyboard has come to the grid: it goes on where it was, or begins at the first cell of a row or to be filled in. */
  enter(): void {
    const { columns, editing, rows, settings, view } = this.grid;
    if (!this.row) {
      const column = columns.shown.find((each) => !each.settings.isRowHeader);
      const entry = { row: this.#entry, column };
      this.set((settings.isFilledIn && editing.firstFrom(entry.row)) || entry);
    }
    if (this.rowKey !== undefined) view?.scrollToRow(rows.indexOf(this.rowKey));
  }

  /** Moves by rows and columns, as far as there are any. Returns whether the focus moved. */
  @action
  move(rows: number, columns: number): boolean {
    const { grid } = this;
    const last = this.rowKey === undefined ? -1 : grid.rows.indexOf(this.rowKey);
    const row = this.below && rows < 0 ? last + 1 : last;
    const column = this.column ? (grid.columns.places.get(this.column) ?? 0) : 0;
    const nextRow = this.#stopFrom(clamp(Math.max(row + rows, 0), grid.rows.all.length), rows < 0 ? -1 : 1);
    const nextColumn = Math.min(Math.max(column + columns, 0), grid.columns.shown.length - 1);
    if (nextRow < 0 || (nextRow === row && nextColumn === column && this.column)) return false;
    this.set({ row: nextRow, column: nextColumn });
    return true;
  }

  get #entry(): number {
    const { rows, settings, view } = this.grid;
    const { isEntry, fullHeight } = settings;
    const wanted = isEntry ? rows.all.findIndex((row) => row.kind === "record" && isEntry(row.record)) : -1;
    if (wanted >= 0) return wanted;
    return fullHeight ? 0 : (view?.place.index ?? 0);
  }

  /** Summaries are passed over, and headings that nobody can close: what is typed there would be lost. */
  #stopFrom(index: number, step: 1 | -1): number {
    const { all, grouping } = this.grid.rows;
    const isStop = (at: number) =>
      all[at]?.kind === "record" || (all[at]?.kind === "group" && grouping?.collapsible !== false);
    for (let at = index; at in all; at += step) if (isStop(at)) return at;
    for (let at = index; at in all; at -= step) if (isStop(at)) return at;
    return -1;
  }

  #keyOf(row: number | R | Element): string | undefined {
    const { all } = this.grid.rows;
    if (typeof row === "number") return all[this.#stopFrom(clamp(row, all.length), row < 0 ? -1 : 1)]?.key;
    return "dataset" in row ? (row as HTMLElement).dataset.key : (row as R).key;
  }
}

function clamp(index: number, length: number): number {
  return Math.min(Math.max(index < 0 ? index + length : index, 0), length - 1);
}
