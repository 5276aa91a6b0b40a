import { compareStructural, computed, observable, reaction } from "mobx";
import { clock, type Timer } from "../../../base/dates/clock";
import { raise } from "../../../base/events/raise";
import { clamp } from "../../../base/numbers/clamp";
import { RecordList } from "../../../base/records/RecordList";
import { entriesOf, type NamedRow, nameEntries } from "../../../base/templates/nameEntries";
import { isBlank } from "../../../base/values/isEmpty";
import {
  Component,
  type ComponentEvents,
  registerType,
  type Settings,
  settings,
} from "../../../ui/Component";
import type { Column } from "../../../ui/grid/columns/Column";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { OpenText } from "../../../ui/grid/editing/CellEditing";
import { keepTyping } from "../../../ui/grid/editing/keepTyping";
import type { GridEvents } from "../../../ui/grid/GridEvents";
import { GridModel, type GridSettings } from "../../../ui/grid/GridModel";
import { Rows } from "../../../ui/grid/rows/Rows";
import { CellSelection } from "../../../ui/grid/selection/CellSelection";
import { BlockRow, watchRows } from "./BlockRow";
import { BlockSurface } from "./BlockSurface";
import { BlockTools } from "./BlockTools";
import { columnIds, joinColumns, widthOfColumns } from "./blockColumns";
import { blockSettings } from "./blockSettings";
import { type BlockPart, layOutBlocks } from "./layOutBlocks";
import { isValueColumn, nextNumberCell } from "./nextNumberCell";
import { addRow, insertRow, moveRows, removeRows } from "./rowCommands";

type Row = Readonly<Settings>;

/** No browser has a page long enough for many more values in a row. Such a quantity is a slip, like a scanned EAN. */
const MOST_VALUES = 100_000;

/** What the table passes on from its grids. */
type PassedOn = Pick<GridEvents<BlockRow>, "beforeputcelldata" | "afterputcelldata">;

interface BlockEvents extends ComponentEvents, PassedOn {
  /** Fields of a row have changed. */
  change: [row: BlockRow, fields: readonly string[]];
  /** What is stored beside the rows, under a key of its own such as "-format". */
  settingchange: [suffix: string, value: unknown];
  /** Everything in the table may have changed. These were its rows when the form was told last. */
  update: [before: readonly BlockRow[]];
}

/**
 * A table whose columns repeat for each of its blocks: sizes, samples or items. What has no room at the side goes on
 * in further grids below.
 */
export class BlockTable extends settings(blockSettings, Component) {
  declare readonly emits: BlockEvents;

  readonly hasSchema = true;
  /** The member of a row's value that lists its blocks. */
  readonly itemsName: string = "items";
  readonly source = new RecordList<BlockRow>(BlockRow);
  readonly surface: BlockSurface = new BlockSurface((place, grid = this.makeGrid()) =>
    this.#show(grid, this.layout[place]),
  );
  readonly rows = new Rows<BlockRow>({ source: this.source });
  /** The table's width, while it is drawn. */
  @observable accessor room = 0;
  /** What each grid shows: its blocks, in columns for little room or for much. */
  readonly #shown = new WeakMap<GridModel<BlockRow>, readonly [boolean, readonly BlockPart[]]>();
  /** What was typed and isn't in its cells, until the grids that have them show it. */
  #waiting: readonly OpenText<BlockRow>[] = [];
  #tools: BlockTools | undefined;
  #isQuiet = false;
  /** The rows that the form knows. */
  #told: readonly BlockRow[] = [];
  /** What will be reported to the form in a moment: everything, or only what is stored beside the rows. */
  #later: { timer: Timer; what: "all" | "metaData" } | undefined;

  /** The columns that say what is measured. */
  protected metaColumns(): readonly ColumnSettings<BlockRow>[] {
    return [];
  }

  protected blockColumns(_part: BlockPart): readonly ColumnSettings<BlockRow>[] {
    return [];
  }

  /** The fields of a row that belong to no block, as the value holds them. */
  protected ownValues(_row: BlockRow): Row {
    return {};
  }

  protected entryOf(_row: BlockRow, _block: string): Row {
    return {};
  }

  /** The fields of a row for what the value holds of it, and of one block. */
  protected ownFields(_row: Row): Row {
    return {};
  }

  protected entryFields(_block: string, _entry: Row): Row {
    return {};
  }

  override init(): void {
    super.init();
    // Templates store the sizes as a plain object.
    const sizes = this.get("blockSizeByItem");
    if (!(sizes instanceof Map)) this.blockSizeByItem = new Map(Object.entries(sizes ?? {}));
    watchRows(this.source, (edits) => {
      if (this.#isQuiet) return;
      this.value = true;
      for (const [row, fields] of edits) this.fire("change", row, [...fields]);
      if (edits.size > 0) this.saveMetaData();
      else this.tellUpdate();
    });
    const { value } = this;
    if (!Array.isArray(value) || value.length === 0) {
      this.quietly(() => this.source.add(new BlockRow()));
      this.#told = [...this.source.records];
      return;
    }
    this.setValue(value);
    this.value = true;
    // Later: the pages are still being made.
    if (this.#isIrregular(value)) this.tellLater("all");
  }

  getBlocks(): readonly string[] {
    return this.blocks;
  }

  sizeOf(block: string): number {
    return this.blockSizeByItem.get(block) ?? this.blockSize;
  }

  /** What a block shares its nominal measures under. */
  specNameOf(block: string): string {
    return block;
  }

  /** How many values a row has. */
  get sampleCount(): number {
    return this.blocks.reduce((sum, block) => sum + this.sizeOf(block), 0);
  }

  get isTooLarge(): boolean {
    return this.sampleCount > MOST_VALUES;
  }

  indexOf(row: unknown): number {
    return this.source.indexOf(row as BlockRow);
  }

  /** A row for each line, with an entry for each block. */
  getValue(): Row[] {
    return this.source.records.map((row) => ({
      ...this.ownValues(row),
      [this.itemsName]: this.blocks.map((name) => ({ name, ...this.entryOf(row, name) })),
    }));
  }

  /** Shows other rows. Those that lack the names of their blocks are refused, and what is stored of them is kept. */
  setValue(value: unknown): void {
    const rows: readonly Row[] = Array.isArray(value) ? value : [];
    const named = nameEntries(rows, this.itemsName);
    if (!named) {
      const msg = `Invalid table data (missing sample names): ${JSON.stringify(value)}`;
      raise({ msg, sourceClass: "BlockTable" });
      this.lock({ readOnly: true, isUnreadable: true });
      return;
    }
    this.quietly(() => {
      this.source.remove(this.source.records);
      this.source.insert(
        0,
        named.rows.map((row) => new BlockRow(this.#fieldsOf(row))),
      );
    });
    this.#told = [...this.source.records];
    if (named.names.length > 0) this.blocks = named.names;
  }

  /** Shows what a formula has left in a row, which can be a new one. */
  showRow(place: number, stored: Row = {}): void {
    const entries = entriesOf(stored, this.itemsName).flatMap((entry, at) =>
      entry ? [[String(entry.name ?? this.blocks[at]), entry] as const] : [],
    );
    this.quietly(() => {
      while (this.source.records.length <= place) this.source.add(new BlockRow());
      this.source.records[place].setByName(this.#fieldsOf({ row: stored, entries }));
    });
    this.saveMetaData();
  }

  /** The user chooses other blocks. */
  changeBlocks(blocks: readonly string[]): void {
    this.blocks = blocks;
    this.tellUpdate();
  }

  /** Calls the blocks otherwise, each in its place. They keep what was entered in them. Those called "" go. */
  renameBlocks(names: readonly string[]): void {
    const { blocks, surface } = this;
    if (compareStructural([...names], [...blocks])) return;
    this.flush();
    const nameAfter = (_all: string, block: string) => `{${names[blocks.indexOf(block)] ?? block}}`;
    this.#waiting = this.#openCells.map((cell) => {
      return { ...cell, column: cell.column.replace(/\{(.*)\}/s, nameAfter) };
    });
    for (const { marks } of surface.grids) marks.clear();
    this.quietly(() => {
      for (const row of this.source.records) {
        const entries = blocks.map((block) => this.entryOf(row, block));
        const former = blocks.map((block, place) => this.entryFields(block, entries[place]));
        const gone = former.flatMap(Object.keys).map((field) => [field, undefined]);
        const next = names.map((name, place) => this.entryFields(name, entries[place]));
        row.set(Object.assign(Object.fromEntries(gone), ...next));
      }
    });
    this.changeBlocks(names.filter(Boolean));
  }

  changeBlockSize(blockSize: number): void {
    this.blockSize = blockSize;
    this.tellUpdate();
  }

  addRow(grid = this.surface.grids[0]): void {
    addRow(this, grid);
  }

  removeRows(): Promise<void> {
    return removeRows(this);
  }

  moveRows(direction: 1 | -1): void {
    moveRows(this, direction);
  }

  /** The rows in which cells are selected, in the order of the table. */
  get selectedRows(): readonly BlockRow[] {
    return this.surface.selected?.selection.area?.records ?? [];
  }

  /** Reports again what is stored beside the rows. */
  saveMetaData(): void {}

  /** The toolbar's fields, made when they are first needed; none where nothing can be changed. */
  get tools(): BlockTools | undefined {
    if (!this.toolbar || this.isReadOnly) return undefined;
    this.#tools ??= new BlockTools(this);
    return this.#tools;
  }

  /** On a phone held upright, columns that say little are left out. */
  @computed get isNarrow(): boolean {
    return this.room < 480;
  }

  /** Which blocks stand in which grid. */
  @computed({ equals: compareStructural }) get layout(): readonly (readonly BlockPart[])[] {
    const { blocks, blockSize, blockSizeByItem, blockSizeLimit } = this;
    const wide = this.#measure(false);
    const squeezed = this.#measure(true);
    // A block with more values than the screen can hold goes on in the next grid.
    const fitting = Math.floor((this.room - squeezed.meta - squeezed.block) / squeezed.value);
    return layOutBlocks({
      blocks: this.isTooLarge ? [] : blocks,
      sizeOf: (block) => this.sizeOf(block),
      commonSize: blockSizeByItem.size > 0 ? undefined : blockSize,
      limit: squeezed.value && this.room ? clamp(fitting, 1, blockSizeLimit) : blockSizeLimit,
      room: this.room - wide.meta,
      widthOf: (size) => wide.block + size * wide.value,
    });
  }

  /** While the table is drawn, its grids follow its blocks and its width. Returns how to end that. */
  follow(): () => void {
    return reaction(
      () => this.room > 0 && ([this.isNarrow, this.layout] as const),
      (layout) => layout && this.refresh(),
      { fireImmediately: true, equals: compareStructural },
    );
  }

  /** Shows the blocks in as many grids as they need. Those that show the right ones stay as they are. */
  refresh(): void {
    const { surface, layout } = this;
    const placeOf = (column: string) =>
      layout.findIndex((parts) => columnIds(this.#columnsFor(parts)).includes(column));
    keepTyping(
      surface,
      () => surface.resize(layout.length),
      (column) => surface.gridAt(placeOf(column)),
    );
  }

  /** What was typed and isn't in its cells, by the table's key, the row's place and the column. */
  get openTexts(): Readonly<Record<string, string>> {
    const texts = this.#openCells;
    const columns = new Set(texts.length ? columnIds(this.#columnsFor(this.layout.flat())) : []);
    const isThere = ({ record, column }: OpenText<BlockRow>) =>
      this.indexOf(record) >= 0 && columns.has(column);
    const keyOf = ({ record, column }: OpenText<BlockRow>) =>
      `${this.dataKey}.${this.indexOf(record)}.${column}`;
    return Object.fromEntries(texts.filter(isThere).map((each) => [keyOf(each), each.text]));
  }

  /** Enters a text that was open in a cell before, as soon as the cell is drawn. */
  retype(cellKey: string, text: string): void {
    const [place, ...column] = cellKey.slice(`${this.dataKey}.`.length).split(".");
    const record = this.source.records[Number(place)];
    if (record) this.#waiting = [...this.#waiting, { record, column: column.join("."), text }];
  }

  /** Whether nothing is wrong in it so far. What is typed counts, and typing goes on. */
  isValid(): boolean {
    this.flush();
    return !Object.keys(this.openTexts).length;
  }

  /** What was refused keeps the document from being left. */
  validate(): boolean {
    return this.surface.grids.every((grid) => grid.editing.complete()) && !Object.keys(this.openTexts).length;
  }

  /** Shows the first cell in which something was typed and refused. Returns whether there is one. */
  revealFault({ takesFocus = false } = {}): boolean {
    for (const grid of this.surface.grids)
      for (const { record, column: id } of grid.editing.openTexts) {
        const column = grid.columns.find(id);
        if (!column) continue;
        void grid.revealCell(record, column, takesFocus);
        return true;
      }
    return false;
  }

  /** What is typed into a cell counts from now on. */
  override flush(): void {
    for (const grid of this.surface.grids) grid.editing.flush();
    this.#tools?.flush();
    this.#tellNow();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.flush();
    this.#tools?.destroy();
    for (const grid of this.surface.grids) grid.editing.reset();
    super.destroy();
  }

  protected makeGrid(): GridModel<BlockRow> {
    const grid: GridModel<BlockRow> = new GridModel<BlockRow>({
      owner: this,
      rows: this.rows,
      columns: [],
      selection: new CellSelection({ columnSelect: true }),
      hasClipboard: true,
      fullHeight: true,
      columnLines: true,
      rowHeight: "auto",
      drawsAll: this.drawsAll,
      isFilledIn: true,
      mayAddRow: () => this.toolbar && !this.isReadOnly && !this.parametersReadOnly,
      addRow: () => insertRow(this),
      afterEnter: ({ record, column }) => {
        const next = nextNumberCell({ grid, record, column });
        next?.grid.editing.start(next.record, next.column);
      },
      passesOver: (from, column, row) => this.#passesOver(from, column, row),
      ...this.gridSettings(),
    });
    // Checked each time: a rule may lock the parameters while the table is shown.
    grid.events.on("beforeedit", ({ column }) => !this.parametersReadOnly || isValueColumn(column));
    for (const event of ["beforeputcelldata", "afterputcelldata"] as const)
      grid.events.on(event, (text, format) => this.fire(event, text, format));
    return grid;
  }

  /** What the grids of a kind of table have for themselves. */
  protected gridSettings(): Partial<GridSettings<BlockRow>> {
    return {};
  }

  /** Everything in the table may have changed, also while nobody can type in it: the document follows. */
  protected tellUpdate(): void {
    if (this.isUnreadable) return;
    const before = this.#told;
    this.#told = [...this.source.records];
    this.fire("update", before);
  }

  /** Reports to the form once whoever changes the table is done with it. A part never takes the place of everything. */
  protected tellLater(what: "all" | "metaData"): void {
    clock.clearTimeout(this.#later?.timer);
    const timer = clock.setTimeout(() => this.#tellNow(), 10);
    this.#later = { timer, what: this.#later?.what === "all" ? "all" : what };
  }

  /** Changes rows without notifying the form. */
  protected quietly(work: () => void): void {
    this.#isQuiet = true;
    try {
      this.source.batch(work);
    } finally {
      this.#isQuiet = false;
    }
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, value);
    if (name === "blocks" || name === "blockSize") this.#tools?.show();
  }

  get #openCells(): readonly OpenText<BlockRow>[] {
    return [...this.#waiting, ...this.surface.grids.flatMap(({ editing }) => editing.openTexts)];
  }

  #tellNow(): void {
    const later = this.#later;
    if (!later) return;
    clock.clearTimeout(later.timer);
    this.#later = undefined;
    if (later.what === "all") this.tellUpdate();
    else this.saveMetaData();
  }

  /** In a regular table, every row has every block at its place. Rows that come from several documents may not. */
  #isIrregular(rows: readonly Row[]): boolean {
    return rows.some((row) => {
      const entries = entriesOf(row, this.itemsName);
      const isInPlace = (entry: Row | undefined, place: number) =>
        entry !== undefined && String(entry.name ?? this.blocks[place]) === this.blocks[place];
      return entries.length !== this.blocks.length || !entries.every(isInPlace);
    });
  }

  #fieldsOf({ row, entries }: NamedRow): Row {
    const fields = entries.map(([name, entry]) => this.entryFields(name, entry));
    return Object.assign({}, this.ownFields(row), ...fields);
  }

  /** The widths of what each grid begins with, of a block without its values, and of one value. */
  #measure(areSqueezed: boolean): { meta: number; block: number; value: number } {
    const widthOf = (end: number) =>
      widthOfColumns(this.blockColumns({ block: "", start: 0, end }), areSqueezed);
    const block = widthOf(0);
    return { meta: widthOfColumns(this.metaColumns(), areSqueezed), block, value: widthOf(1) - block };
  }

  #show(grid: GridModel<BlockRow>, parts: readonly BlockPart[]): GridModel<BlockRow> {
    const shown = [this.isNarrow, parts] as const;
    if (!compareStructural(this.#shown.get(grid), shown)) this.#setColumns(grid, this.#columnsFor(parts));
    this.#shown.set(grid, shown);
    for (const cell of this.#waiting) {
      const column = grid.columns.find(cell.column);
      if (!column) continue;
      this.#waiting = this.#waiting.filter((other) => other !== cell);
      grid.editing.retype(cell.record, column, cell.text);
    }
    return grid;
  }

  /** Where blocks are only called otherwise, the keyboard stays in the cell that was just pressed. */
  #setColumns(grid: GridModel<BlockRow>, settings: readonly ColumnSettings<BlockRow>[]): void {
    const { columns, focus } = grid;
    const { length } = columns.shown;
    const place = focus.column && columns.shown.indexOf(focus.column);
    grid.setColumns(settings);
    if (columns.shown.length === length) focus.set({ column: place });
  }

  #columnsFor(parts: readonly BlockPart[]): readonly ColumnSettings<BlockRow>[] {
    return joinColumns(
      this.metaColumns(),
      parts.map((part) => this.blockColumns(part)),
    );
  }

  /** From the end of a row, Tab goes on to the next one's values, unless that has yet to say what is measured. */
  #passesOver(from: Column<BlockRow>, column: Column<BlockRow>, row: BlockRow): boolean {
    const describing = columnIds(this.metaColumns());
    const isDescribed = Object.values(this.ownValues(row)).some((value) => !isBlank(value));
    return isDescribed && describing.includes(column.id) && !describing.includes(from.id);
  }
}

registerType("abstractmeasurementtable", BlockTable);
