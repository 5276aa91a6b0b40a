import { reaction } from "mobx";
import { clamp } from "../../base/numbers/clamp";
import { whenPageHides } from "../../base/page/whenPageHides";
import type { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import { isSameData } from "../../base/values/isSameData";
import { readBlock } from "../../ui/grid/clipboard/readBlock";
import type { Column } from "../../ui/grid/columns/Column";
import { RecordGrid, type RecordGridSettings } from "../../ui/grid/RecordGrid";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { UI } from "../../ui/UI";

/** The part of a template that a grid edits. */
interface EditedPart<R> {
  stored(): unknown;
  /** The stored part as new rows. */
  read(): readonly R[];
  /** The rows as they are to be stored. */
  written(): unknown;
}

interface EditorGridSettings<R extends Entity> extends RecordGridSettings<R> {
  /** Writes the rows into the template. Called once for an edit, a paste, a cut or a new order. */
  store(): void;
  /** The rows that the lines of a paste go to. By default those from the focus on, with new ones where they run out. */
  rowsForPaste?(
    lines: readonly string[][],
    columns: readonly Column<R>[],
    fromFocus: readonly R[],
  ): readonly (R | undefined)[];
}

/** The rows of a list that a template holds: edited in place, several at a time, and exchanged with spreadsheets. */
export class EditorGrid<R extends Entity> extends RecordGrid<R> {
  declare readonly settings: EditorGridSettings<R>;
  #isStoreDue = false;

  constructor(settings: EditorGridSettings<R>) {
    super({
      selection: new RowSelection<R>({ mode: "multi" }),
      hasClipboard: true,
      hideableColumns: false,
      markDirty: false,
      trackOver: true,
      ...settings,
      // Rows stand in the order in which they are stored.
      columns: settings.columns.map((column) => ({ ...column, sortable: false, filter: false })),
    });
    // A click that adds a row to the selection opens no editor.
    this.events.on("beforeedit", ({ by }) => by !== "editor" || this.selection.records.length < 2);
    this.events.on("edit", ({ by }) =>
      by === "paste" || by === "cut" ? this.#storeSoon() : settings.store(),
    );
    this.events.on("drop", () => settings.store());
    this.events.on("beforeputcelldata", (text) => this.#paste(readBlock(text)));
  }

  get source(): Collection<R> {
    return this.settings.source;
  }

  /**
   * Lists what is stored, and what another tab stores later: the next change here would undo that. What is being typed when
   * the page goes is stored, too.
   */
  show({ stored, read, written }: EditedPart<R>, until: AbortSignal): void {
    this.source.insert(0, read());
    const follow = () => {
      if (!isSameData(stored(), written())) this.#replaceRows(read());
    };
    reaction(stored, follow, { signal: until });
    whenPageHides(() => this.editing.flush(), { first: true, until });
  }

  /** Asks, then removes the selected rows and stores the rest. `what` names a row: "formula". */
  async removeSelected(what: string): Promise<void> {
    const { records } = this.selection;
    if (records.length === 0) return UI.ghostMsg(`Select ${what}(s) to delete.`);
    if (!(await UI.confirmWarning("Confirm Delete", `Delete selected ${what}(s)?`))) return;
    this.source.remove(records);
    this.settings.store();
  }

  /** Lets Enter open one column's cell, wherever the focus is in the row. */
  editOnEnter(columnId: string): void {
    this.events.on("key", (event) => {
      const [record, column] = [this.focus.record, this.columns.find(columnId)];
      if (event.key !== "Enter" || !record || !column) return true;
      event.preventDefault();
      return !this.editing.start(record, column);
    });
  }

  /**
   * Changed rows stay the same records, so that selection and editors don't notice. Where rows came or went with the
   * change, nobody can tell which ones have changed: only those that are as they were stay then.
   */
  #replaceRows(rows: readonly R[]): void {
    const { source } = this;
    const gone = [...source.records];
    const added: R[] = [];
    const next = rows.map((row) => {
      const at = gone.findIndex((each) => isSameData(each.getData(), row.getData()));
      if (at < 0) added.push(row);
      return at < 0 ? row : gone.splice(at, 1)[0];
    });
    const changed = new Map(gone.length === added.length ? added.map((row, at) => [row, gone[at]]) : []);
    source.batch(() => {
      for (const [row, record] of changed) takeData(record, row);
      if (!changed.size) source.remove(gone);
      const ordered = next.map((row) => changed.get(row) ?? row);
      source.add(...ordered);
      source.move(ordered, 0);
    });
  }

  /** A block begins at the focused column, or as far left of it as it needs. The grid itself is left nothing to do. */
  #paste(lines: readonly string[][]): false {
    const all = this.columns.shown.filter(({ settings }) => !settings.isRowHeader);
    const first = clamp(all.indexOf(this.focus.column!), 0, all.length - lines[0].length);
    const columns = all.slice(first, first + lines[0].length);
    const { records } = this.rows;
    const start = this.selection.area?.records[0] ?? this.focus.record;
    const fromFocus = start ? records.slice(records.indexOf(start)) : [];
    this.rows.batch(() => {
      const rows =
        this.settings.rowsForPaste?.(lines, columns, fromFocus) ??
        lines.map((_, at) => fromFocus[at] ?? this.#append());
      rows.forEach((row, at) => {
        if (!row) return;
        const values = columns.map(
          (column, place) => [column, column.read(lines[at][place] ?? "", row)] as const,
        );
        const readable = values.filter(([, value]) => value !== undefined);
        this.editing.changeRow(row, new Map(readable), "paste");
      });
    });
    return false;
  }

  #append(): R {
    const record = new this.source.Class();
    this.source.add(record);
    return record;
  }

  /** The cells of a block report their changes one by one. */
  #storeSoon(): void {
    if (this.#isStoreDue) return;
    this.#isStoreDue = true;
    queueMicrotask(() => {
      this.#isStoreDue = false;
      this.settings.store();
    });
  }
}

/** Undeclared members that the other record lacks are emptied. */
function takeData(record: Entity, other: Entity): void {
  const emptied = Object.keys(record.getData()).map((name) => [name, null]);
  record.setByName({ ...Object.fromEntries(emptied), ...other.getData() });
}
