import { action, computed, observable, observableRef, reaction } from "mobx";
import type { ReactNode } from "react";
import { Emitter } from "../../base/events/Emitter";
import { viewState } from "../../base/page/viewState";
import type { Entity } from "../../base/records/Entity";
import type { Component } from "../Component";
import type { MenuEntry } from "../menus/MenuEntry";
import { painted } from "../painted";
import { reveal } from "../reveal";
import { CellFocus } from "./CellFocus";
import type { CellMarks } from "./CellMarks";
import { CellClipboard } from "./clipboard/CellClipboard";
import type { Column } from "./columns/Column";
import type { Cell, ColumnSettings } from "./columns/ColumnSettings";
import { Columns } from "./columns/Columns";
import { fitContent } from "./columns/fitContent";
import { CellEditing } from "./editing/CellEditing";
import { ColumnFilters } from "./filters/ColumnFilters";
import type { GridEvents } from "./GridEvents";
import { type GridState, putBackState, readState } from "./GridState";
import type { GridSurface } from "./GridSurface";
import type { GridView, RowPlace, ScrollAlign } from "./GridView";
import type { GroupRow, RecordRow } from "./rows/Row";
import { type Grouping, Rows, type RowsSettings, type Sorter } from "./rows/Rows";
import { RowSelection } from "./selection/RowSelection";
import type { Selection } from "./selection/Selection";
import { getSummary } from "./summaries/getSummary";

type GroupSettings<R extends Entity> = Omit<Grouping<R>, "id" | "value">;

export interface GridSettings<R extends Entity> extends Partial<RowsSettings<R>> {
  /** Rows of another grid: both act as one surface, each with its own columns. */
  rows?: Rows<R>;
  columns: readonly ColumnSettings<R>[];
  /** One row at a time by default. */
  selection?: Selection<R>;
  /** Ends the list with an empty row. What is typed into it makes it a record of the source, once it is ready. */
  newRow?: { create(): R; add(record: R): void; isReady?(record: R): boolean };

  /** The component that the grid belongs to: editors inherit its settings. */
  owner?: Component;
  readOnly?: boolean;
  /** How many clicks open an editor: 1 by default. */
  clicksToEdit?: 1 | 2;
  /** Called when Enter has completed an edit and goes to no cell below, to go on from there. */
  afterEnter?(cell: Cell<R>): void;
  /** Whether Tab, on its way from a cell, passes over this one further on. */
  passesOver?(from: Column<R>, column: Column<R>, record: R): boolean;
  /** Picking a single value completes the edit. */
  completesOnPick?: boolean;
  /**
   * Its cells are filled in one after the other, as in a spreadsheet: the chosen one takes what is typed, and Enter goes on to
   * the one below. As in a field, what is typed is written after each pause, and what is refused stays to be mended.
   */
  isFilledIn?: boolean;
  /** Whether the user may add rows now, also by typing on after the last one. */
  mayAddRow?(): boolean;
  /** Adds an empty row at the end, and returns its record. */
  addRow?(): R;
  /** Marks cells whose change is not saved yet. */
  markDirty?: boolean;
  /** Sorting by another column keeps the earlier ones as second, third and so on. */
  multiColumnSort?: boolean;

  /** As high as its rows, without a scroll bar of its own. Otherwise it fills the height that it gets, and scrolls. */
  fullHeight?: boolean;
  /** In pixels, or as high as the content needs. That is the default where a column wraps or rows have a body. */
  rowHeight?: number | "auto";
  /** What a measured row is taken to need until it has been drawn. */
  estimatedRowHeight?: number;
  /** Draws every row, in view or not: for print. */
  drawsAll?: boolean;
  hideHeaders?: boolean;
  columnLines?: boolean;
  /** Lines lead from the rows of a tree to their ancestors. */
  treeLines?: boolean;
  /** Rows under the pointer are shaded. */
  trackOver?: boolean;
  /** Columns can be hidden and shown from the headers' menus, unless they say otherwise. */
  hideableColumns?: boolean;
  /** Columns can be moved by dragging their headers. */
  movableColumns?: boolean;
  /** Rows can be dragged out of the grid, or dropped on it. Its own take their new place in the source. */
  dragsRows?: boolean;
  takesRows?: boolean;
  /** What the pointer carries while a row is dragged; the row's name by default. */
  dragText?: string;
  /** Which rows of a tree can take dropped rows below them: all by default. */
  holdsRows?(record: R): boolean;
  /** Copies and pastes cells. */
  hasClipboard?: boolean;
  /** Sums leave out values below zero. */
  ignoreBelowZero?: boolean;
  /** Under this id, the device remembers how people leave the grid. */
  stateId?: string;
  /** What the grid shows without rows. */
  emptyText?: ReactNode;
  /** Points out the row at which the keyboard comes to the grid; else that is the first one in view. */
  isEntry?(record: R): boolean;
  rowClass?(record: R): string | undefined;
  /** What stands under the cells of a row, if anything. */
  rowBody?(record: R): ReactNode;
  /** The body shows only when the user opens it, by an expander column. */
  hasClosedBodies?: boolean;
  /** What groups are like that the user makes. */
  groups?: GroupSettings<R>;
  groupHeader?(group: GroupRow<R>): ReactNode;
  /** For a grid that filters in a way of its own: what a header's menu offers, and which headers are marked. */
  headerMenu?(column: Column<R>): MenuEntry[];
  isFiltered?(column: Column<R>): boolean;
}

const isTouch = globalThis.matchMedia?.("(pointer: coarse)").matches ?? false;
/** A finger needs more room than a mouse. */
const usualRowHeight = isTouch ? 45 : 33;

/** The state of a grid. It works undrawn; `Grid` shows it. */
export class GridModel<R extends Entity = Entity> {
  readonly events = new Emitter<GridEvents<R>>();
  readonly columns: Columns<R>;
  readonly rows: Rows<R>;
  readonly focus: CellFocus<R>;
  readonly editing: CellEditing<R>;
  readonly filters: ColumnFilters<R>;
  readonly clipboard: CellClipboard<R>;
  readonly #openBodies = observable.map<string, true>();
  readonly selection: Selection<R>;
  @observable accessor readOnly: boolean;
  /** The surface that this grid forms with others. */
  surface: GridSurface<R> | undefined;
  /** The column whose menu is open. */
  @observableRef accessor openedHeader: Column<R> | undefined;
  /** Where dragged rows would land: a line between two rows, or around the one that they go under. */
  @observableRef accessor dropMark: { top: number; height: number } | undefined;
  /** While the grid is drawn. */
  view: GridView | undefined;
  /** How far it was scrolled when it was last drawn. */
  leftAt = 0;
  /** The same for measured rows, whose heights are unknown until they are drawn again. */
  leftAtPlace: RowPlace | undefined;

  constructor(readonly settings: GridSettings<R>) {
    this.columns = new Columns(settings.columns);
    this.rows = settings.rows ?? new Rows({ ...settings, source: settings.source ?? { records: [] } });
    this.focus = new CellFocus(this);
    this.editing = new CellEditing(this);
    this.filters = new ColumnFilters(this);
    this.clipboard = new CellClipboard(this);
    this.readOnly = settings.readOnly ?? false;
    this.selection = settings.selection ?? new RowSelection<R>();
    this.selection.attach(this);
    if (settings.newRow) this.rows.draft = settings.newRow.create();
    if (settings.stateId) putBackState(this, viewState.load<GridState>(settings.stateId) ?? {});
  }

  get marks(): CellMarks<R> {
    return this.rows.marks;
  }

  /** Whether its cells can only be looked at: by itself, or by what it belongs to. */
  get isReadOnly(): boolean {
    return this.readOnly || (this.settings.owner?.isReadOnly ?? false);
  }

  /** The height of a row with one line. */
  get rowHeight(): number {
    const { rowHeight } = this.settings;
    return typeof rowHeight === "number" ? rowHeight : usualRowHeight;
  }

  /** Whether rows take the height that their content needs. */
  @computed get isMeasured(): boolean {
    const { rowHeight, rowBody } = this.settings;
    if (rowHeight !== undefined) return rowHeight === "auto";
    return Boolean(rowBody) || this.columns.shown.some((column) => column.settings.cellWrap);
  }

  /** Shows other columns. Sorting and filters go on by those that have the same id. */
  @action
  setColumns(settings: readonly ColumnSettings<R>[]): void {
    const { columns, rows, filters } = this;
    this.editing.reset();
    columns.replace(settings);
    rows.sorters = rows.sorters.map((sorter) => {
      const column = columns.find(sorter.id);
      return column ? sorterOf(column, sorter.descending) : sorter;
    });
    for (const column of columns.every) if (filters.of(column)) filters.replace(column, filters.of(column));
  }

  /** Sorts by a column; without a direction, as a click on its header does. */
  @action
  sort(column: Column<R>, direction?: "ASC" | "DESC"): void {
    const { id } = column;
    const present = this.rows.sorters.find((sorter) => sorter.id === id);
    const descending = direction ? direction === "DESC" : present?.descending === false;
    if (direction && present && present.descending === descending) return;
    const others = this.settings.multiColumnSort ? this.rows.sorters.filter((other) => other.id !== id) : [];
    this.rows.sorters = [sorterOf(column, descending), ...others];
    this.events.fire("sortchange");
  }

  /** What a row is called, where it is spoken of: the text of its first column that has one. */
  nameOf(record: R): string {
    const named = this.columns.shown.find((column) => !column.settings.isRowHeader && column.textOf(record));
    return named?.textOf(record) ?? "";
  }

  /** The summary of a column, over some records or all that are shown. */
  summaryOf(column: Column<R>, records: readonly R[] = this.rows.records): unknown {
    return getSummary(records, column.settings.summaryType, (record) => column.value(record), this.settings);
  }

  /** Back to the order of the source. */
  @action
  unsort(): void {
    this.rows.sorters = [];
    this.events.fire("sortchange");
  }

  /** Puts rows with the same value in a column under a common header; without a column, no longer. */
  @action
  groupBy(
    column: Column<R> | undefined,
    settings: GroupSettings<R> | undefined = this.settings.groups,
  ): void {
    const value = (record: R) => column?.value(record);
    this.rows.grouping = column && { compare: column.settings.compare, ...settings, id: column.id, value };
  }

  /** Opens or closes a branch of a tree, unless a listener objects. */
  toggle(row: RecordRow<R>): void {
    if (row.isOpen) {
      this.rows.close(row.record);
      this.events.fire("collapse", row);
    } else if (this.events.fire("beforeexpand", row)) {
      this.rows.open(row.record);
      this.events.fire("expand", row);
    }
  }

  isBodyOpen(record: R): boolean {
    return !this.settings.hasClosedBodies || this.#openBodies.has(record.key);
  }

  @action
  toggleBody(record: R): void {
    if (!this.#openBodies.delete(record.key)) this.#openBodies.set(record.key, true);
  }

  /** Opens what hides a record, and brings it into view. */
  reveal(record: R, align?: ScrollAlign, animated?: boolean): void {
    this.rows.reveal(record);
    const index = this.rows.indexOf(record.key);
    if (index >= 0) this.view?.scrollToRow(index, align, animated);
  }

  /** Chooses an empty cell, and takes the keyboard there. */
  goToEmpty(record: R, column: Column<R>): void {
    this.selection.selectCell?.(record, column);
    this.focus.goToEmpty(record, column);
  }

  /** After the last cell, what is typed or pasted begins a new row, if there can still be one. Returns its record. */
  beginRow(column = this.focus.below): R | undefined {
    if (!column || !this.settings.mayAddRow?.()) return undefined;
    const record = this.settings.addRow?.();
    if (!record) return undefined;
    this.focus.set({ row: record, column });
    this.selection.selectCell?.(record, column);
    this.editing.stopHere();
    return record;
  }

  /** Brings a cell into view, whatever hides it, chooses it, and points it out. The keyboard can follow. */
  async revealCell(record: R, column: Column<R>, takesFocus = false): Promise<void> {
    if (!this.rows.rowOf(record)) this.filters.clear();
    this.rows.reveal(record);
    this.focus.set({ row: record, column });
    this.selection.selectCell?.(record, column);
    await painted();
    this.reveal(record, "center");
    this.view?.scrollToColumn(this.columns.places.get(column) ?? 0);
    await painted();
    const cell = document.getElementById(this.focus.elementId);
    if (cell) reveal(cell, { highlight: true });
    if (takesFocus) (this.editing.edit?.field ?? this.view)?.focus();
  }

  /** The new row has got a value: it becomes a record like the others, and another empty one follows it. */
  @action
  keepDraft(): void {
    const { newRow } = this.settings;
    const { draft } = this.rows;
    if (!newRow || !draft || newRow.isReady?.(draft) === false) return;
    this.rows.draft = newRow.create();
    newRow.add(draft);
  }

  /** From now on, rows that go take their edit and selection with them, and columns fit their numbers. Returns a function that ends that. */
  follow(): () => void {
    const { stateId } = this.settings;
    const save = () => stateId && viewState.save(stateId, readState(this));
    const ends = [
      this.editing.follow(),
      this.selection.follow?.(),
      fitContent(this),
      stateId && reaction(() => readState(this), save, { delay: 300 }),
    ];
    return () => {
      save();
      for (const end of ends) if (end) end();
    };
  }
}

function sorterOf<R extends Entity>(column: Column<R>, descending = false): Sorter<R> {
  const { id, settings } = column;
  return { id, value: (record) => column.sortValue(record), descending, compare: settings.compare };
}
