import { compareStructural, reaction } from "mobx";
import { RecordList } from "../../../../base/records/RecordList";
import { html } from "../../../../base/text/html";
import { Component, type ComponentEvents, optional, registerType, settings } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { textColumn } from "../../../../ui/grid/columns/kinds/textColumn";
import type { OpenText } from "../../../../ui/grid/editing/CellEditing";
import { keepTyping } from "../../../../ui/grid/editing/keepTyping";
import { GridModel } from "../../../../ui/grid/GridModel";
import { GridSurface } from "../../../../ui/grid/GridSurface";
import { CellSelection } from "../../../../ui/grid/selection/CellSelection";
import { UI } from "../../../../ui/UI";
import { titleSettings } from "../../boxes/Panel";
import { TableRow } from "../TableRow";
import { readFlexValue, writeFlexValue } from "./flexValue";

const flexSettings = {
  ...titleSettings,
  /** The table's texts row by row, as JSON. */
  value: optional<string | null>(),
  /** What a new table begins with, beside its first row and column, which are headers. */
  rows: 2,
  cols: 2,
  /** The least widths of the first column and of the others. */
  posWidth: 150,
  valWidth: 100,
  toolbar: false,
  /** Draws every row: for print. */
  drawsAll: false,

  // State, kept with the settings so that one observable serves both.
  /** How many columns the table has behind the first one. */
  dataCols: 0,
  /** The width that the table is drawn with; 0 while it isn't drawn. */
  room: 0,
  /** What the document holds stays as it is. */
  isTooLarge: false,
};

/** In cells: no page could show many more, and the browser would stand still. */
const LARGEST = 100_000;

interface FlexEvents extends ComponentEvents {
  change: [value: string | null];
}

/**
 * A grid of texts whose rows and columns the user adds. What doesn't fit side by side is wrapped onto further bands,
 * each of which begins with the first column.
 */
export class FlexTable extends settings(flexSettings, Component) {
  declare readonly emits: FlexEvents;

  readonly source = new RecordList<TableRow>(TableRow);
  /** The bands, from top to bottom. */
  readonly surface = new GridSurface<TableRow>();

  override init(): void {
    super.init();
    if (this.value) this.#load(this.value);
    else {
      const rows = Array.from({ length: this.rows + 1 }, () => new TableRow());
      this.source.insert(0, rows, "load");
      this.set({ dataCols: this.cols });
    }
    this.source.events.on("change", () => this.fire("change", this.getValue()));
    const options = { equals: compareStructural, fireImmediately: true, signal: this.ended };
    reaction(
      () => layOutBands(this),
      () => this.refresh(),
      options,
    );
  }

  getValue(): string | null {
    return writeFlexValue(this.source.records, this.dataCols);
  }

  setValue(text: unknown): void {
    if (text !== this.getValue()) this.silently(() => this.#load(text));
  }

  /** Adds an empty row at the end, and goes there in one of the bands. */
  addRow(grid = this.surface.grids[0]): void {
    grid.goToEmpty(this.#appendRow(), grid.columns.shown[0]);
  }

  /** Removes the selected rows, or the last one, after a question. */
  async removeRows(): Promise<void> {
    this.#completeEdit();
    const { records } = this.source;
    const rows = this.surface.selected?.selection.records ?? records.slice(-1);
    if (rows.length === 0) return;
    const names = rows.map((row) => nameOf(row.get("pos"), this.source.indexOf(row) + 1));
    if (await this.#confirm("Delete Rows?", names)) this.source.remove(rows);
  }

  /** Adds a column, and as many more as make all bands equally wide, and goes to its header. */
  addColumn(): void {
    this.#completeEdit();
    const { dataCols, posWidth, valWidth, room } = this;
    const { bands, perBand } = layOutBands({ dataCols: dataCols + 1, posWidth, valWidth, room });
    this.#setColumns(bands * perBand);
    const [top] = this.source.records;
    for (const grid of this.surface.grids) {
      const column = grid.columns.find(`c-${dataCols}`);
      if (top && column) grid.goToEmpty(top, column);
    }
  }

  /** Removes the selected columns, or the last one, after a question. The first column always stays. */
  async removeColumns(): Promise<void> {
    this.#completeEdit();
    const [top] = this.source.records;
    if (!top || this.dataCols === 0) {
      UI.ghostMsg("No columns to remove.");
      return;
    }
    const selected = this.surface.selected?.selection.area?.columns ?? [];
    const chosen = selected.filter(({ id }) => id !== "pos").map(({ id }) => Number(id.slice(2)));
    const columns = chosen.length > 0 ? chosen : [this.dataCols - 1];
    const names = columns.map((column) => nameOf(top.get(`c-${column}`), column + 2));
    if (await this.#confirm("Delete Columns?", names)) this.#dropColumns(new Set(columns));
  }

  /** Spreads the columns over as many bands as they need. */
  refresh(): void {
    const { bands, perBand } = layOutBands(this);
    const grids = Array.from({ length: bands }, (_, band) => this.surface.grids[band]);
    const [first = this.#makeBand()] = grids;
    const all = grids.map((grid, band) => grid ?? (band === 0 ? first : this.#makeBand(first)));
    keepTyping(this.surface, () => {
      for (const [band, grid] of all.entries()) {
        grid.selection.clear(true);
        const from = band * perBand;
        grid.setColumns(this.#columnsOf(from, Math.min(perBand, this.dataCols - from)));
      }
      this.surface.set(all);
    });
  }

  /** What was typed and isn't in its cell, by the table's key, the row's place and the column. */
  get openTexts(): Readonly<Record<string, string>> {
    const texts = this.surface.grids.flatMap(({ editing }) => editing.openTexts);
    const keyOf = ({ record, column }: OpenText<TableRow>) =>
      `${this.dataKey}.${this.source.indexOf(record)}.${column}`;
    return Object.fromEntries(texts.map((each) => [keyOf(each), each.text]));
  }

  /** Enters a text that was open in a cell before. Empty rows at the end aren't stored. */
  retype(cellKey: string, text: string): void {
    const [place, name] = cellKey.slice(`${this.dataKey}.`.length).split(".");
    while (this.source.records.length <= Number(place)) this.source.add(new TableRow());
    const grid = this.surface.grids.find(({ columns }) => columns.find(name));
    const column = grid?.columns.find(name);
    if (column) grid?.editing.retype(this.source.records[Number(place)], column, text);
  }

  /** What is typed into a cell counts from now on. */
  override flush(): void {
    for (const { editing } of this.surface.grids) editing.flush();
  }

  protected override write(name: string, value: unknown): void {
    if (name === "value" && this.isReady) this.setValue(value);
    else super.write(name, value);
  }

  #load(text: unknown): void {
    const { rows, columns } = readFlexValue(text);
    if (rows.length * (columns ?? 0) > LARGEST) {
      this.lock({ readOnly: true, isTooLarge: true });
      return;
    }
    // Empty rows at the end aren't stored, and only a toolbar adds any.
    const canAddRows = this.toolbar || this.form?.isReadOnly;
    while (!canAddRows && rows.length <= this.rows) rows.push(new TableRow());
    this.source.batch(() => {
      this.source.remove(this.source.records, "load");
      this.source.insert(0, rows, "load");
    });
    if (columns !== undefined) this.set({ dataCols: columns });
  }

  #setColumns(dataCols: number): void {
    this.set({ dataCols });
    this.fire("change", this.getValue());
  }

  /** What stands behind the removed columns moves up. */
  #dropColumns(dropped: ReadonlySet<number>): void {
    const count = this.dataCols;
    const kept = Array.from({ length: count }, (_, column) => column).filter(
      (column) => !dropped.has(column),
    );
    this.silently(() =>
      this.source.batch(() => {
        for (const row of this.source.records) {
          const texts = kept.map((column) => row.get(`c-${column}`));
          row.set(Object.fromEntries(Array.from({ length: count }, (_, at) => [`c-${at}`, texts[at]])));
        }
      }),
    );
    this.#setColumns(kept.length);
  }

  async #confirm(title: string, names: readonly string[]): Promise<boolean> {
    return (await UI.confirmWarning(title, names.join("<br>"))) && !this.isDestroyed;
  }

  #appendRow(): TableRow {
    this.#completeEdit();
    const row = new TableRow();
    this.source.add(row);
    return row;
  }

  #completeEdit(): void {
    for (const { editing } of this.surface.grids) if (!editing.complete()) editing.cancel();
  }

  #makeBand(first?: GridModel<TableRow>): GridModel<TableRow> {
    return new GridModel<TableRow>({
      owner: this,
      ...(first ? { rows: first.rows } : { source: this.source }),
      columns: [],
      selection: new CellSelection({ columnSelect: true }),
      hasClipboard: true,
      isFilledIn: true,
      hideHeaders: true,
      columnLines: true,
      rowHeight: "auto",
      fullHeight: true,
      drawsAll: this.drawsAll,
      mayAddRow: () => this.toolbar && !this.isReadOnly,
      addRow: () => this.#appendRow(),
    });
  }

  #columnsOf(from: number, count: number): ColumnSettings<TableRow>[] {
    const numbers = Array.from({ length: count }, (_, at) => from + at);
    return [
      this.#column("pos", this.posWidth, () => "header-cell"),
      ...numbers.map((number) =>
        this.#column(`c-${number}`, this.valWidth, (row) =>
          row === this.source.records[0] ? "header-cell" : undefined,
        ),
      ),
    ];
  }

  #column(
    dataIndex: string,
    minWidth: number,
    classOf: (row: TableRow) => string | undefined,
  ): ColumnSettings<TableRow> {
    return textColumn<TableRow>({
      dataIndex,
      minWidth,
      flex: 1,
      cellWrap: true,
      sortable: false,
      filter: false,
      cellClass: (_text, row) => classOf(row),
      editor: {},
    });
  }
}

interface BandSettings {
  dataCols: number;
  posWidth: number;
  valWidth: number;
  /** 0 while the width isn't known. */
  room: number;
}

/** How many bands the columns need, and how many of them each shows; the last one may show fewer. */
function layOutBands({ dataCols, posWidth, valWidth, room }: BandSettings) {
  const fitting = room > 0 ? Math.max(1, Math.floor((room - posWidth) / valWidth)) : Math.max(1, dataCols);
  const bands = Math.max(1, Math.ceil(dataCols / fitting));
  const perBand = Math.ceil(dataCols / bands);
  return { bands, perBand, dataCols };
}

/** What a question calls a row or column: by its header, else by its place, counted from 1. */
function nameOf(text: unknown, place: number): string {
  return text ? html`${String(text)}` : String(place);
}

registerType("flextable", FlexTable);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    flextable: typeof FlexTable;
  }
}
