import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { dateSpelling } from "../../../base/dates/dateSpelling";
import { formatDate } from "../../../base/dates/formatDate";
import { plainNumber } from "../../../base/numbers/numberFormat";
import { ownSpelling } from "../../../base/numbers/TableMarks";
import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";
import type { Area } from "../selection/Selection";
import { readBlock, writeBlock } from "./readBlock";
import { tellOfMisfits } from "./tellOfMisfits";

/** The cells' values, or what they show: as text, or as markup. */
export type CellFormat = "raw" | "text" | "html";

interface PastedCell<R extends Entity> {
  column: Column<R>;
  text: string;
}

/** Copies and pastes blocks of cells as spreadsheets do: tabs between cells, a new line for each row. */
export class CellClipboard<R extends Entity> {
  /** The rows that a paste is still to reach: what they hold may go. */
  readonly awaited = new Set<R>();

  constructor(readonly grid: GridModel<R>) {}

  /** Whether there is anything to copy. */
  get hasCells(): boolean {
    return this.#copiedArea !== undefined;
  }

  /** The selected cells as text. Cutting empties those that may be changed. */
  getCellData(format: CellFormat = "raw", erase = false): string {
    const area = this.#copiedArea;
    if (!area) return "";
    const text = writeBlock(
      area.records.map((record) => area.columns.map((column) => this.#textOf(record, column, format))),
    );
    if (erase && !this.grid.focus.below) this.#erase(area);
    return text;
  }

  /** Empties the selected cells, if there are several. A single one is emptied in its editor. */
  eraseRange(): boolean {
    const { selectsCells, area } = this.grid.selection;
    if (!selectsCells || !area || area.records.length * area.columns.length < 2) return false;
    this.#erase(area);
    return true;
  }

  /**
   * Pastes a block from the start of the selection on. Cells beyond the last column or row are dropped, and the user is
   * told; those that may not be changed stay as they are. Columns that a copy leaves out are passed over.
   */
  putCellData(text: string, format: CellFormat = "raw"): void {
    const { grid } = this;
    if (grid.isReadOnly) return;
    const start = this.#start;
    const rows = readBlock(text);
    // The records are taken first: the rows may be sorted anew while they change.
    const records = grid.rows.records.slice(start.row, start.row + rows.length);
    const columns = columnsFrom(grid, grid.columns.shown.slice(start.column), rows[0].length);
    const textsIn = (kind: "places" | "isDate") =>
      columns.flatMap(({ settings }, place) =>
        settings[kind] === undefined ? [] : rows.map((texts) => texts[place] ?? ""),
      );
    const [spellNumber, spellDate] = [ownSpelling(textsIn("places")), dateSpelling(textsIn("isDate"))];
    const block = rows.map((texts) =>
      columns.map((column, place): PastedCell<R> => {
        const { places, isDate } = column.settings;
        const text = texts[place] ?? "";
        const spelled = isDate ? spellDate(text) : text;
        return { column, text: places === undefined ? spelled : spellNumber(text, places) };
      }),
    );
    grid.editing.hold(records);
    let misfits: PastedCell<R>[] = [];
    // What a cell may hold can follow from others in its row: once those are there, it is pasted anew.
    const dependent = columns.filter(({ settings }) => settings.dependsOnRow);
    for (const part of [columns, ...dependent.map((column) => [column])]) {
      if (!grid.events.fire("beforeputcelldata", text, format)) return;
      const isInPart = ({ column }: PastedCell<R>) => part.includes(column);
      misfits = misfits.filter((cell) => !isInPart(cell));
      for (const record of records) this.awaited.add(record);
      try {
        grid.rows.batch(() => {
          for (const [index, record] of records.entries())
            misfits.push(...this.#putRow(record, block[index].filter(isInPart)));
        });
      } finally {
        this.awaited.clear();
        // Listeners that hold something back until the paste is over must be notified of its end.
        grid.events.fire("afterputcelldata", text, format);
      }
    }
    const texts = misfits.map((cell) => cell.text).filter(Boolean);
    tellOfMisfits(texts, grid.settings.owner?.ended, restBeyond(records.length, columns.length, rows));
  }

  /** A text that its column can't hold leaves the cell empty: what was there isn't part of the pasted row. Returns those cells. */
  #putRow(record: R, pasted: readonly PastedCell<R>[]): PastedCell<R>[] {
    const { editing } = this.grid;
    this.awaited.delete(record);
    const cells = pasted
      .filter(({ column }) => column.settings.dataIndex)
      .map(({ column, text }) => ({ column, text, value: column.read(text, record) }));
    const readable = cells.filter(({ value }) => value !== undefined);
    editing.changeRow(record, new Map(readable.map(({ column, value }) => [column, value])), "paste");
    const misfits = cells.filter(({ column, value }) =>
      value === undefined
        ? editing.mayEdit(record, column, "paste")
        : column.settings.validate?.(value, record),
    );
    editing.changeRow(
      record,
      new Map(misfits.map(({ column }) => [column, column.emptyValue(record)])),
      "paste",
    );
    return misfits;
  }

  get #copiedArea(): Area<R> | undefined {
    const { selection, focus } = this.grid;
    const focused = focus.record && focus.column && { records: [focus.record], columns: [focus.column] };
    const { records = [], columns = [] } = selection.area ?? focused ?? {};
    const copied = columns.filter((column) => !column.settings.ignoreExport);
    return copied.length ? { records, columns: copied } : undefined; // numbers of rows alone are nothing to paste
  }

  get #start(): { row: number; column: number } {
    const { selection, focus, rows, columns } = this.grid;
    const record = selection.start?.record ?? focus.record ?? selection.records[0];
    const column = selection.start?.column ?? focus.column;
    const firstOfValues = columns.shown.findIndex(({ settings }) => !settings.isRowHeader);
    return {
      row: record ? Math.max(0, rows.records.indexOf(record)) : 0,
      column: Math.max(firstOfValues, column ? columns.shown.indexOf(column) : 0),
    };
  }

  #textOf(record: R, column: Column<R>, format: CellFormat): string {
    if (format === "raw") return rawText(column.copyValue(record));
    const markup = cellMarkup(this.grid, record, column);
    return format === "html"
      ? markup
      : (new DOMParser().parseFromString(markup, "text/html").body.textContent ?? "");
  }

  #erase({ records, columns }: Area<R>): void {
    const erased = columns.filter((column) => column.settings.dataIndex);
    this.grid.editing.hold(records);
    this.grid.rows.batch(() => {
      for (const record of records) {
        const values = erased.map((column): [Column<R>, unknown] => [column, column.emptyValue(record)]);
        this.grid.editing.changeRow(record, new Map(values), "cut");
      }
    });
  }
}

/** So many of these columns of a grid; where they end, the next grid of its surface goes on with those that it doesn't repeat. */
function columnsFrom<R extends Entity>(
  grid: GridModel<R>,
  columns: readonly Column<R>[],
  count: number,
): Column<R>[] {
  const pasted = columns.filter(({ settings }) => !settings.ignoreExport).slice(0, count);
  const next = pasted.length < count ? grid.surface?.neighborOf(grid, 1) : undefined;
  if (!next) return pasted;
  const others = next.columns.shown.filter(({ id }) => !grid.columns.find(id));
  return [...pasted, ...columnsFrom(next, others, count - pasted.length)];
}

/** How many rows and columns of a pasted block hold something, but have no place. */
function restBeyond(rowCount: number, columnCount: number, block: readonly (readonly string[])[]) {
  const widths = block.map((texts) => texts.findLastIndex((text) => text.trim()) + 1);
  const widest = widths.slice(0, rowCount).reduce((most, width) => Math.max(most, width), 0);
  return { rows: widths.slice(rowCount).filter(Boolean).length, columns: Math.max(0, widest - columnCount) };
}

/** Numbers are written as the user's spreadsheet reads them, dates in ISO 8601, days without a time. */
function rawText(value: unknown): string {
  if (value === undefined || value === null) return "";
  if (typeof value === "number") return plainNumber(value);
  if (!(value instanceof Date)) return String(value);
  const isDay = !value.getHours() && !value.getMinutes() && !value.getSeconds();
  return formatDate(value, isDay ? "Y-m-d" : "Y-m-dTH:i:s");
}

/** What a cell shows, as markup. The cell is drawn for this, whether it is in view or not. */
function cellMarkup<R extends Entity>(grid: GridModel<R>, record: R, column: Column<R>): string {
  const row = grid.rows.rowOf(record);
  if (!row) return "";
  const place = document.createElement("div");
  const root = createRoot(place);
  flushSync(() => root.render(column.draw(column.value(record), { grid, column, row, record })));
  const markup = place.innerHTML;
  root.unmount();
  return markup;
}
