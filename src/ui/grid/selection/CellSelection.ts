/*
 * Keeps one of three kinds of selection at a time: a range of cells, whole columns, or whole rows,
 * which a nested row selection holds. Whatever sets one kind empties the others, then a single
 * change event is fired. The range is stored by row keys and column ids, and its places are worked
 * out from the rows and columns now shown. Pointer input runs through press, drag and release,
 * with touch handled on click instead. Until a grid is attached there is nothing to select from,
 * and the derived values are empty.
 */
import { action, compareStructural, computed, observableRef } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { Hit } from "../GridEvents";
import type { GridModel } from "../GridModel";
import { RowSelection } from "./RowSelection";
import type { Area, Mark, Selection } from "./Selection";

interface CellSelectionSettings {
  /** A click on a header selects its whole column. */
  columnSelect?: boolean;
  /** A click on a row's number selects the whole row, else only the number's cell. */
  rowSelect?: boolean;
  /** The selection can be extended by dragging its corner. */
  extensible?: boolean;
}

interface Corner {
  row: string;
  column: string;
}

/**
 * Places among the shown rows and columns; both ends are included.
 */
interface Bounds {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/** Selects as a spreadsheet does: ranges of cells, whole columns, whole rows by their numbers. */
export class CellSelection<R extends Entity = Entity> implements Selection<R> {
  readonly selectsCells = true;
  /** Whole rows, while no cells are selected. */
  readonly rows = new RowSelection<R>({ mode: "multi" });
  /**
   * `from` is the fixed end and `to` the one that moves, so `to` may stand above or left of
   * `from`. Keys and ids let the range follow its rows when they are sorted anew.
   */
  @observableRef accessor range: { from: Corner; to: Corner } | undefined;
  /** The range that the corner has been dragged to. */
  @observableRef accessor extension: Bounds | undefined;
  @observableRef accessor columnIds: readonly string[] = [];
  #isDragged = false;
  #grid: GridModel<R> | undefined;

  constructor(readonly settings: CellSelectionSettings = {}) {}

  attach(grid: GridModel<R>): void {
    this.#grid ??= grid;
    this.rows.attach(grid);
  }

  /**
   * Only whole rows need following: the range and the columns are checked against what is shown
   * whenever they are read.
   */
  follow(): () => void {
    return this.rows.follow();
  }

  get records(): readonly R[] {
    return this.rows.records.length ? this.rows.records : (this.area?.records ?? []);
  }

  /** Whole columns that are shown. One that is hidden or gone is not selected any more. */
  @computed get columns(): readonly Column<R>[] {
    const ids = new Set(this.columnIds);
    return this.#shownColumns.filter((column) => ids.has(column.id));
  }

  /**
   * Whole rows come first, then whole columns, then the range. Rows leave out the row header
   * column, which has no values of its own.
   */
  @computed get area(): Area<R> | undefined {
    const { rows, columns, bounds } = this;
    const all = this.#grid?.rows.records ?? [];
    const withValues = this.#shownColumns.filter((column) => !column.settings.isRowHeader);
    if (rows.records.length) return { records: rows.area?.records ?? [], columns: withValues };
    if (columns.length) return { records: all, columns };
    return bounds && this.areaOf(bounds);
  }

  get start() {
    const [record] = this.area?.records ?? [];
    const [column] = this.area?.columns ?? [];
    return record && column && { record, column };
  }

  areaOf({ top, bottom, left, right }: Bounds): Area<R> {
    // `slice` excludes its end, hence the 1: top 2 and bottom 4 take places 2, 3 and 4. Rows of
    // other kinds within the range add no record.
    const rows = this.#grid?.rows.all.slice(top, bottom + 1) ?? [];
    return {
      records: rows.flatMap((row) => (row.kind === "record" ? [row.record] : [])),
      columns: this.#shownColumns.slice(left, right + 1),
    };
  }

  /** The selected range by the places of its rows and columns. */
  @computed({ equals: compareStructural }) get bounds(): Bounds | undefined {
    if (!this.range || !this.#grid) return undefined;
    const { from, to } = this.range;
    const { rows } = this.#grid;
    // Sorted as numbers, ends at 7 and 3 give top 3 and bottom 7. An end that is not found has a
    // negative place and comes first, so testing `top` and `left` covers both ends.
    const [top, bottom] = [rows.indexOf(from.row), rows.indexOf(to.row)].sort((a, b) => a - b);
    const [left, right] = [this.#placeOf(from.column), this.#placeOf(to.column)].sort((a, b) => a - b);
    return top < 0 || left < 0 ? undefined : { top, bottom, left, right };
  }

  /**
   * The bottom right cell of the range, from which it can be extended; nothing if the settings or
   * a read-only owner forbid that.
   */
  get corner(): Corner | undefined {
    const { bounds } = this;
    const isLocked = this.#grid?.settings.owner?.isReadOnly;
    if (!bounds || !this.settings.extensible || isLocked) return undefined;
    const row = this.#grid?.rows.all[bounds.bottom].key ?? "";
    return { row, column: this.#shownColumns[bounds.right].id };
  }

  /**
   * Gives "row" for a whole row, otherwise the marked column places: "1-1,3-3" for two whole
   * columns, "2-5" for a range. While the corner is dragged, the extension is marked in place of
   * the range.
   */
  mark(record: R): Mark {
    if (this.rows.has(record)) return "row";
    if (this.columns.length) return this.columns.map((column) => rangeText(this.#placeOf(column.id))).join();
    const area = this.extension ?? this.bounds;
    const index = area ? (this.#grid?.rows.indexOf(record.key) ?? -1) : -1;
    return area && index >= area.top && index <= area.bottom ? rangeText(area.left, area.right) : "";
  }

  select(records: R | readonly R[], options?: { silent?: boolean }): void {
    // Silent, so that only the row selection tells of the change.
    this.clear(true);
    this.rows.select(records, options);
  }

  selectCell({ key }: R, { id }: Column<R>): void {
    this.selectRange({ row: key, column: id });
  }

  /** Selects the cells from one to another. */
  @action
  selectRange(from: Corner, to: Corner = from): void {
    // `records` prefers whole rows, so they must be gone before the change is told.
    this.rows.clear(true);
    this.columnIds = [];
    this.range = { from, to };
    this.#tell();
  }

  @action
  clear(silent = false): void {
    // Clearing what is already empty fires no event.
    if (!this.range && !this.columnIds.length && !this.rows.records.length) return;
    this.rows.clear(true);
    this.range = undefined;
    this.columnIds = [];
    if (!silent) this.#tell();
  }

  press(hit: Hit<R>): void {
    if ("pointerType" in hit.event && hit.event.pointerType === "touch") return; // may be a scroll
    this.#isDragged = true;
    // The extension starts out equal to the range, and its presence tells `drag` that the corner
    // is being pulled.
    if (hit.part === "fill") this.extension = this.bounds;
    else this.#meet(hit, hit.event.shiftKey);
  }

  drag(hit: Hit<R>): void {
    if (!this.#isDragged) return;
    // After a press that selected whole rows there is neither extension nor range, so dragging
    // changes nothing.
    if (this.extension) this.#extendTo(hit);
    else if (this.range) this.#meet(hit, true);
  }

  release(isGivenUp: boolean): void {
    // Both are read before the extension is reset, as the rest still needs them.
    const { extension, bounds } = this;
    this.extension = undefined;
    this.#isDragged = false;
    // A corner let go where it started changes nothing and asks nobody.
    if (isGivenUp || !extension || !bounds || compareStructural(extension, bounds)) return;
    const grid = this.#grid;
    // An edit that can't be completed, or a listener that refuses the event, leaves the old range
    // selected.
    if (!grid?.editing.complete()) return;
    if (!grid.events.fire("beforeselectionextend", this.areaOf(bounds), this.areaOf(extension))) return;
    // Turns places back into the key and id by which a range is stored.
    const corner = (row: number, column: number) => ({
      row: grid.rows.all[row].key,
      column: this.#shownColumns[column].id,
    });
    this.selectRange(corner(extension.top, extension.left), corner(extension.bottom, extension.right));
  }

  click(hit: Hit<R>): void {
    if ("pointerType" in hit.event && hit.event.pointerType === "touch") this.#meet(hit, false);
  }

  @action
  clickHeader(column: Column<R>, event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }): boolean {
    if (column.settings.isRowHeader) {
      this.selectAll();
      return true;
    }
    if (!this.settings.columnSelect) return false;
    this.rows.clear(true);
    this.range = undefined;
    // With ctrl or meta the column is added, or taken away if it was selected; a plain click
    // leaves it as the only one.
    this.columnIds = event.ctrlKey || event.metaKey ? toggled(this.columnIds, column.id) : [column.id];
    this.#tell();
    return true;
  }

  @action
  extend(rows: number, columns: number): boolean {
    const { range, bounds } = this;
    const grid = this.#grid;
    if (!grid || !range || !bounds) return false; // a filter may have hidden its rows
    const { focus, view } = grid;
    // The focus is lent to the moving end: it goes to `to`, takes the step, is read, and returns
    // to `from`. If it has no row or column after the step, the old one is kept.
    this.#goTo(range.to);
    focus.move(rows, columns);
    const { rowKey: row = range.to.row, columnId: column = range.to.column } = focus;
    this.selectRange(range.from, { row, column });
    this.#goTo(range.from);
    grid.editing.stopHere();
    // The view follows the moving end, not the focus, which is back at the start.
    view?.scrollToRow(grid.rows.indexOf(row));
    view?.scrollToColumn(this.#placeOf(column));
    return true;
  }

  /**
   * Shrinks the selection to the focused cell; without a focused cell it stays as it is.
   */
  move(): void {
    const { rowKey: row, columnId: column } = this.#grid?.focus ?? {};
    if (row !== undefined && column !== undefined) this.selectRange({ row, column });
  }

  key(event: KeyboardEvent): boolean {
    const isAll = event.key === "a" && (event.ctrlKey || event.metaKey);
    if (isAll) this.selectAll();
    return isAll;
  }

  /**
   * Selects a range between the first and last shown cells, not whole rows or columns.
   */
  selectAll(): void {
    const rows = this.#grid?.rows.all ?? [];
    const columns = this.#shownColumns;
    if (!rows.length || !columns.length) return;
    this.selectRange(
      { row: rows[0].key, column: columns[0].id },
      { row: rows[rows.length - 1].key, column: columns[columns.length - 1].id },
    );
  }

  #goTo({ row, column }: Corner): void {
    this.#grid?.focus.set({ row: this.#grid.rows.indexOf(row), column: this.#placeOf(column) });
  }

  get #shownColumns(): readonly Column<R>[] {
    return this.#grid?.columns.shown ?? [];
  }

  /**
   * Gives -1 for a column that is not shown.
   */
  #placeOf(id: string): number {
    return this.#shownColumns.findIndex((column) => column.id === id);
  }

  @action
  #meet(hit: Hit<R>, isExtended: boolean): void {
    const { row, column } = hit;
    if (!column || row.kind !== "record") return;
    if (column.settings.isRowHeader && this.settings.rowSelect) {
      // Emptied without an event, since the row selection handles the click, with its shift and
      // ctrl keys, and tells of the change itself.
      this.columnIds = [];
      this.range = undefined;
      this.rows.click(hit);
      return;
    }
    const corner = { row: row.key, column: column.id };
    // Extending keeps the old start and moves only the other end; without a range, it begins at
    // this cell.
    this.selectRange(isExtended && this.range ? this.range.from : corner, corner);
  }

  /** A selection grows in one direction: the one in which the pointer is farther away from it. */
  #extendTo({ row, column }: Hit<R>): void {
    const { bounds } = this;
    if (!bounds || !column || !this.#grid) return;
    const index = this.#grid.rows.indexOf(row.key);
    const place = this.#placeOf(column.id);
    // Distance outside the range, 0 within it. For rows 2 to 4 and columns 1 to 2, a pointer at
    // row 7, column 3 is 3 down and 1 aside, so the rows grow to 2 to 7 and the columns stay.
    const down = Math.max(bounds.top - index, index - bounds.bottom, 0);
    const aside = Math.max(bounds.left - place, place - bounds.right, 0);
    // Measured from the range, not from the last extension, so it shrinks again as the pointer
    // comes back.
    this.extension =
      down >= aside
        ? { ...bounds, top: Math.min(bounds.top, index), bottom: Math.max(bounds.bottom, index) }
        : { ...bounds, left: Math.min(bounds.left, place), right: Math.max(bounds.right, place) };
  }

  #tell(): void {
    if (this.#grid) this.#grid.focus.awaited = undefined; // what comes next is meant for these cells, not for a new row
    this.#grid?.events.fire("selectionchange", this.records);
  }
}

function rangeText(first: number, last = first): string {
  return `${first}-${last}`;
}

/**
 * Returns a new array, because `columnIds` is observed by reference and a change within the old
 * one would go unnoticed.
 */
function toggled(ids: readonly string[], id: string): readonly string[] {
  return ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
}
