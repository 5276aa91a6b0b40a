import { action, compareStructural, observableRef, reaction, runInAction } from "mobx";
import { clock } from "../../../base/dates/clock";
import type { Entity } from "../../../base/records/Entity";
import { html } from "../../../base/text/html";
import { createStored } from "../../Component";
import { BaseField } from "../../fields/BaseField";
import { currentPress } from "../../gestures/currentPress";
import { reveal } from "../../reveal";
import { UI } from "../../UI";
import type { Position } from "../CellFocus";
import type { CellMark } from "../CellMarks";
import type { Column } from "../columns/Column";
import type { Cell } from "../columns/ColumnSettings";
import type { GridModel } from "../GridModel";
import type { RecordRow } from "../rows/Row";
import { CellChange, type ChangedBy } from "./CellChange";
import type { EditorSettings } from "./EditorSettings";

/**
 * How far somebody has gone into a cell:
 * - "reached": a key has led there, or what is typed takes the place of all that it held. The keys that lead to other cells do.
 * - "pressed": the same, but a list or calendar that has opened gets the arrows first, and the next press sets the cursor.
 * - "opened": the cursor has been set, and the keys belong to the text.
 */
export type EditStage = "reached" | "pressed" | "opened";

/** The edit that is going on. */
export interface Edit<R extends Entity> extends Cell<R> {
  readonly field: BaseField;
  readonly change: CellChange<R>;
  stage: EditStage;
  /** What the cell holds by now of what is being typed. */
  written: unknown;
  /** What stood in the cell when the edit began, typed and refused. */
  readonly refused: CellMark["refused"];
}

/** What was typed into a cell that hasn't taken it. */
export interface OpenText<R extends Entity> {
  readonly record: R;
  /** The column's id. */
  readonly column: string;
  readonly text: string;
}

/**
 * Every change of a cell takes this road, whoever makes it:
 * may the cell be changed, is the value right, write it, emit "edit".
 */
export class CellEditing<R extends Entity> {
  @observableRef accessor edit: Edit<R> | undefined;
  /** Where the keyboard has come to, without an editor: Tab goes on from there. */
  #lastStop: Cell<R> | undefined;
  /** Lets the rows go that keep their places. */
  #releaseRows = () => {};
  readonly #fields = new Map<Column<R>, { settings: EditorSettings; field: BaseField }>();

  constructor(readonly grid: GridModel<R>) {}

  /**
   * From now on, a row that a filter or a removal takes away ends its edit. The end of the drawn grid completes it; what is
   * refused is there again when the grid is.
   */
  follow(): () => void {
    const stop = reaction(
      () => this.edit && this.grid.rows.indexOf(this.edit.row.key) < 0,
      (isGone) => isGone && this.#end(),
    );
    return () => {
      stop();
      this.complete();
      this.#leaveRows();
    };
  }

  mayEdit(record: R, column: Column<R>, by: ChangedBy = "editor"): boolean {
    return this.#allows(new CellChange(this.grid, record, column, by));
  }

  /** Changes one cell without an editor. False when it may not be changed, or not to this value. */
  change(record: R, column: Column<R>, value: unknown, by: ChangedBy = "code"): boolean {
    return this.changeRow(record, new Map([[column, value]]), by).length > 0;
  }

  /** Changes several cells of a row with one write. Returns the changes that were made. */
  changeRow(record: R, values: ReadonlyMap<Column<R>, unknown>, by: ChangedBy): CellChange<R>[] {
    const changes: CellChange<R>[] = [];
    for (const [column, value] of values) {
      const change = new CellChange(this.grid, record, column, by);
      if (!this.#allows(change)) continue;
      change.value = value;
      if (this.#isRight(change)) changes.push(change);
    }
    this.#write(record, changes);
    return changes;
  }

  /** Opens the editor on a cell, and chooses that: what is typed in is what commands mean. Returns whether it is open now. */
  start(record: R, column: Column<R>, stage: EditStage = "reached"): boolean {
    if (this.edit?.record === record && this.edit.column === column) return true;
    const row = this.grid.rows.rowOf(record);
    if (!row || column.settings.toggles || !column.settings.editor) return false;
    if (!this.leaveCell() && !this.completeFirst()) return false;
    const change = new CellChange(this.grid, record, column, "editor");
    if (!this.#allows(change)) return false;
    const field = this.fieldFor(record, column);
    if (!field) return false;
    this.#describe(field, { grid: this.grid, column, row, record });
    this.grid.selection.selectCell?.(record, column);
    this.grid.view?.scrollToRow(this.grid.rows.indexOf(row.key));
    const refused = this.grid.marks.of(record, column)?.refused;
    runInAction(() => {
      this.grid.focus.set({ row: record, column });
      this.hold([record]);
      this.edit = {
        grid: this.grid,
        column,
        row,
        record,
        field,
        change,
        stage,
        written: field.getValue(),
        refused,
      };
    });
    if (refused) {
      this.grid.marks.set(record, column, { refused: undefined });
      field.retype(refused.text);
    }
    // The browser would leave a part of the editor beneath frozen columns.
    this.grid.view?.scrollToColumn(this.grid.columns.places.get(column) ?? 0);
    return true;
  }

  /**
   * The field that edits a column, set to a cell. It can be read and written without being drawn.
   * Each column has one, unless its settings differ from row to row.
   */
  fieldFor(record: R, column: Column<R>): BaseField | undefined {
    const { editor, prepareEditor } = column.settings;
    const settings = typeof editor === "function" ? editor(record) : editor;
    const field = settings && this.#fieldOf(column, settings);
    if (!field) return undefined;
    prepareEditor?.(field, record);
    if (!field.fieldLabel && !field.ariaLabel) field.set({ ariaLabel: column.label });
    field.silently(() => field.setValue(column.value(record)));
    field.showErrors([]);
    field.commit();
    return field;
  }

  /** What was typed into the open editor and isn't in the cell: it is refused, or typing goes on. */
  get openText(): string | undefined {
    const { field, written } = this.edit ?? {};
    return field?.openText ?? (compareStructural(field?.getValue(), written) ? undefined : field?.text);
  }

  /** All such texts, with those that were refused in other cells. */
  get openTexts(): readonly OpenText<R>[] {
    const { edit, openText, grid } = this;
    const refused = grid.rows.source.records.flatMap((record) =>
      grid.marks.refusedIn(record).map(([column, text]) => ({ record, column, text })),
    );
    const isOpen = edit && openText !== undefined;
    return isOpen ? [...refused, { record: edit.record, column: edit.column.id, text: openText }] : refused;
  }

  /** Enters a text that was open in a cell before. One that is refused stays there. */
  retype(record: R, column: Column<R>, text: string): void {
    const isStillOpen = this.edit?.record === record && this.edit.column === column;
    if (isStillOpen || !this.start(record, column)) return;
    this.edit?.field.retype(text);
    this.leaveCell();
    this.#leaveRows();
  }

  /** Writes what has been typed so far, if it is right. The edit goes on, and cancelling it takes that back. */
  flush(): void {
    const { edit } = this;
    if (!edit) return;
    const { field, record, column } = edit;
    field.flush();
    const value = field.getValue();
    if (!field.isValid() || compareStructural(value, edit.written)) return;
    if (compareStructural(value, field.originalValue)) this.#putBack(edit);
    else if (!this.change(record, column, value, "editor")) return;
    edit.written = value;
    this.#describe(field, edit);
  }

  /** Writes what was typed. False when it is refused: the editor stays open, then. */
  @action
  complete(): boolean {
    const { edit } = this;
    if (!edit) return true;
    const { field, change, record } = edit;
    const isValid = field.validate();
    // An old value may not be allowed any more: whoever has only looked at it isn't held up.
    if (!field.isEdited) {
      this.cancel();
      return true;
    }
    if (!isValid) return false;
    change.value = field.getValue();
    if (!this.#isRight(change)) {
      if (change.cancel) this.cancel();
      return Boolean(change.cancel);
    }
    this.edit = undefined;
    this.#write(record, [change]);
    field.leave();
    return true;
  }

  /**
   * Completes the edit before something that waits for it, such as a window's "Save". A refused value may have been
   * scrolled away: its editor comes into view, and a message says what is wrong.
   */
  completeFirst(): boolean {
    if (this.complete()) return true;
    const field = this.edit?.field;
    if (field?.activeErrors.length) UI.ghostMsg(html`${field.activeErrors.join("\n")}`);
    field?.focus();
    if (field?.element) reveal(field.element, { highlight: true, block: "nearest" });
    return false;
  }

  /** Opens the first cell that hasn't taken what was typed. False when there is none. */
  openRefused(): boolean {
    const [refused] = this.openTexts;
    const column = refused && this.grid.columns.find(refused.column);
    return column !== undefined && this.start(refused.record, column);
  }

  /** Ends the edit, so that the user can go on elsewhere. What is refused may stay in its cell, as in a field. */
  leaveCell(): boolean {
    if (this.complete()) return true;
    const { edit, grid } = this;
    if (!edit || !grid.settings.isFilledIn) return false;
    const { field } = edit;
    const refused = { text: field.text, error: field.activeErrors.join("\n") };
    field.leave();
    this.cancel(refused);
    return true;
  }

  /** Completes the edit of a cell that the keyboard has left. After Enter or a pick there is none: it is still in the grid. */
  leave(): void {
    if (!this.edit) return;
    this.complete();
    const { settings, view } = this.grid;
    const isStillHere = settings.isFilledIn && view?.hasFocus; // to select a range, or a column
    if (!isStillHere) this.#leaveRows();
  }

  /**
   * Completes the edit as Enter does, which may have picked something first, and goes on below where cells are filled in; a
   * negative step goes up. The grid may go on with another cell.
   */
  enter(step: 1 | -1 = 1): void {
    const { isFilledIn, afterEnter } = this.grid.settings;
    const width = this.grid.columns.shown.length * step;
    const from = this.edit ?? this.#presentStop;
    if (!from) return;
    const next = this.#leaveTo(from, width);
    if (next === undefined) return;
    const goesOn = isFilledIn && this.#startFrom(next, width);
    if (goesOn || step < 0) return;
    afterEnter?.(from);
    const isElsewhere = this.edit || this.grid.surface?.grids.some(({ editing }) => editing.edit);
    if (!isFilledIn || isElsewhere) return;
    this.#stopBelow(from.column);
    this.#lastStop = from;
  }

  /** Completes the edit of a cell from which something was picked. The keyboard stays in the grid. */
  completePick(): void {
    const { edit, grid } = this;
    if (!this.complete()) return;
    grid.view?.focus();
    this.#lastStop = edit;
  }

  /** These rows are being changed, and keep their places until the keyboard leaves the grid. */
  hold(records: readonly R[]): void {
    this.#releaseRows = this.grid.rows.hold(records);
  }

  /** The keyboard has come to the chosen cell: where cells are filled in, Tab goes on from there. */
  stopHere(): void {
    const { grid } = this;
    const { row, column } = grid.focus;
    if (grid.settings.isFilledIn && row?.kind === "record" && column)
      this.#stopAt({ grid, column, row, record: row.record });
  }

  /** The first cell that can be filled in, from a row on. */
  firstFrom(index: number): Position<R> | undefined {
    const { rows, columns } = this.grid;
    for (const row of rows.all.slice(index)) {
      if (row.kind !== "record") continue;
      const { record } = row;
      const column = columns.shown.find(
        (each) => (each.settings.editor || each.settings.toggles) && this.mayEdit(record, each),
      );
      if (column) return { row: record, column };
    }
    return undefined;
  }

  /** The keyboard is about to leave the grid: neither Tab nor typing goes on from the last cell any more. */
  forgetStop(): void {
    this.#lastStop = undefined;
    this.grid.focus.awaited = undefined;
  }

  leaveGrid(): void {
    this.forgetStop();
    this.#leaveRows();
  }

  /** @param refused what stays in the cell, to be mended */
  @action
  cancel(refused?: CellMark["refused"]): void {
    const { edit } = this;
    if (!edit) return;
    if (!compareStructural(edit.written, edit.field.originalValue)) {
      edit.field.reset(); // a list's value also stands for its item again
      this.#putBack(edit);
    }
    this.edit = undefined;
    if (refused) this.grid.marks.set(edit.record, edit.column, { refused });
    edit.field.showErrors([]);
    this.grid.events.fire("canceledit", edit.change);
  }

  /**
   * Completes the edit, and goes to the next cell that may be edited, also in the next grid of the surface; a negative
   * step goes back. It goes on from a pick or a box as from an open editor. Returns whether the keyboard stays here.
   */
  startNext(step: 1 | -1): boolean {
    const { grid } = this;
    const from = this.edit ?? this.#presentStop;
    const place = from && this.#leaveTo(from, step);
    if (!from || place === undefined) return false;
    return (
      this.#startFrom(place, step, from.column) ||
      Boolean(grid.surface?.neighborOf(grid, step)?.editing.startAtEnd(step, from.column)) ||
      (step > 0 && this.#stopBelow())
    );
  }

  /** Goes to the first cell that may be edited, or to the last one for a step back. */
  startAtEnd(step: 1 | -1, from?: Column<R>): boolean {
    const { rows, columns } = this.grid;
    return this.#startFrom(step > 0 ? 0 : rows.all.length * columns.shown.length - 1, step, from);
  }

  /** After the last cell, what is typed begins a new row, if there can be one. */
  #stopBelow(column = this.grid.columns.shown.find(({ settings }) => settings.editor)): boolean {
    const { focus, settings } = this.grid;
    if (!column || focus.below || !settings.mayAddRow?.()) return false;
    focus.awaited = { column };
    return true;
  }

  /** Ends the edit of a cell. Returns the place that comes so many cells after it; nothing while the cell can't be left. */
  #leaveTo({ row, column }: Cell<R>, step: number): number | undefined {
    const { rows, columns } = this.grid;
    const width = columns.shown.length;
    const rowStart = rows.indexOf(row.key) * width;
    if (!this.leaveCell()) return undefined;
    const place = rowStart + (columns.places.get(column) ?? 0);
    if (rows.indexOf(row.key) >= 0) return place + step;
    // The next row has the place of one that a rule has just hidden.
    return (Math.abs(step) === width ? place : rowStart) + Math.min(step, 0);
  }

  get #presentStop(): Cell<R> | undefined {
    const { rowKey, column } = this.grid.focus;
    return this.#lastStop?.row.key === rowKey && this.#lastStop?.column === column
      ? this.#lastStop
      : undefined;
  }

  #stopAt(cell: Cell<R>): void {
    this.#lastStop = cell;
    this.hold([cell.record]);
  }

  /** The keyboard has left the rows, which stay until a click has hit what was pressed: it may be another one of them. */
  #leaveRows(): void {
    const release = this.#releaseRows;
    if (!this.edit) currentPress.after(() => void clock.setTimeout(release, 0));
  }

  /**
   * @param step how many cells it is to the next one, counted row by row
   * @param from the column that Tab comes from
   */
  #startFrom(first: number, step: number, from?: Column<R>): boolean {
    const { rows, columns, settings } = this.grid;
    const width = columns.shown.length;
    for (let place = first; place >= 0 && place < rows.all.length * width; place += step) {
      const row = rows.all[Math.floor(place / width)];
      const column = columns.shown[place % width];
      if (row.kind !== "record") continue;
      if (from && step > 0 && settings.passesOver?.(from, column, row.record)) continue;
      if (this.start(row.record, column) || this.#stopAtBox(row, column)) return true;
    }
    return false;
  }

  /** A box has no editor: the space key turns it over. */
  #stopAtBox(row: RecordRow<R>, column: Column<R>): boolean {
    const { grid } = this;
    const { record } = row;
    if (!column.settings.toggles || !this.mayEdit(record, column)) return false;
    this.#stopAt({ grid, column, row, record });
    grid.focus.set({ row: record, column });
    grid.selection.selectCell?.(record, column);
    grid.view?.scrollToRow(grid.rows.indexOf(row.key));
    grid.view?.scrollToColumn(grid.columns.places.get(column) ?? 0);
    grid.view?.focus();
    return true;
  }

  /** The cell gets back what it held, whether or not that would be right today. */
  #putBack({ record, column, change }: Edit<R>): void {
    const back = new CellChange(this.grid, record, column, "editor");
    back.value = change.originalValue;
    this.#write(record, [back]);
  }

  /** Tells whoever is read to what others see: how the cell stands out, and the texts before it, which name its row. */
  #describe(field: BaseField, cell: Cell<R>): void {
    const { column, record } = cell;
    const { shown, places } = this.grid.columns;
    const note = column.settings.cellNote?.(column.value(record), record);
    const before = shown.slice(0, places.get(column)).map((each) => {
      const content = each.draw(each.value(record), { ...cell, column: each });
      return typeof content === "string" || typeof content === "number" ? String(content) : "";
    });
    const texts = [note, ...before].filter((text) => text && text !== field.ariaLabel);
    field.set({ ariaDescription: texts.join("; ") || undefined });
  }

  /** Completes the edit, or cancels it when that is refused and can't stay in the cell. */
  #end(): void {
    if (!this.leaveCell()) this.cancel();
  }

  /** Ends the edit and drops all editors: the columns are about to be replaced. */
  reset(): void {
    this.#end();
    for (const { field } of this.#fields.values()) field.destroy();
    this.#fields.clear();
  }

  #fieldOf(column: Column<R>, settings: EditorSettings): BaseField {
    const known = this.#fields.get(column);
    if (known?.settings === settings) return known.field;
    if (known && known.field !== known.settings) known.field.destroy(); // one that was given may be needed again
    const field =
      settings instanceof BaseField ? settings : this.#create(settings, column.settings.endsOnPick);
    if (this.grid.settings.completesOnPick && !field.get("multiSelect"))
      field.on("select", () => this.completePick());
    if (this.grid.settings.isFilledIn && !field.takesNames)
      field.on("change", () => void clock.setTimeout(() => this.flush(), 0)); // at once where the cell is left
    this.#fields.set(column, { settings, field });
    return field;
  }

  #create({ xtype, ...settings }: Exclude<EditorSettings, BaseField>, endsOnPick = false): BaseField {
    const { isFilledIn, owner } = this.grid.settings;
    // Where cells are filled in, what is typed takes the place of what a cell holds, whatever its column says.
    const always = isFilledIn && { selectOnFocus: true };
    const field = createStored(xtype, { selectOnFocus: true, ...settings, ...always }, owner);
    if (!(field instanceof BaseField)) throw new Error(`"${xtype}" is no field.`);
    if (endsOnPick) field.on("select", () => this.completePick());
    return field;
  }

  #allows(change: CellChange<R>): boolean {
    const { grid } = this;
    const { settings } = change.column;
    if (grid.isReadOnly || settings.readOnly || !(settings.dataIndex || settings.changes)) return false;
    return !grid.marks.isReadOnly(change.record, change.column) && grid.events.fire("beforeedit", change);
  }

  #isRight(change: CellChange<R>): boolean {
    if (!this.grid.events.fire("validateedit", change)) return false;
    const error = change.column.settings.validate?.(change.value, change.record);
    if (error && change.by === "editor") this.edit?.field.showErrors([error]);
    return !error;
  }

  #write(record: R, changes: readonly CellChange<R>[]): void {
    if (!changes.length) return;
    const { grid } = this;
    runInAction(() => {
      const values = changes.map(({ column, value }) => column.changes(value, record));
      record.set(Object.assign({}, ...values), "edit");
      if (record === grid.rows.draft) grid.keepDraft();
      for (const { column } of changes)
        if (grid.marks.of(record, column)?.refused) grid.marks.set(record, column, { refused: undefined });
    });
    for (const change of changes) grid.events.fire("edit", change);
  }
}
