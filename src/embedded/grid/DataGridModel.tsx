import { action, computed, observableRef } from "mobx";
import { compareValues } from "../../base/records/compareValues";
import { Entity } from "../../base/records/Entity";
import { isEmpty } from "../../base/values/isEmpty";
import type { Column } from "../../ui/grid/columns/Column";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { GridModel } from "../../ui/grid/GridModel";
import type { Selection } from "../../ui/grid/selection/Selection";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { translate as t } from "../translations/useTranslate";
import { type DataColumn, type FilterItem, hasValue } from "./DataColumn";
import { PendingFilters } from "./PendingFilters";

const USUAL_ROW_HEIGHT = 54;

export interface DataGridSettings<Row> {
  columns: readonly DataColumn<Row>[];
  /** Read again whenever what it has read changes. */
  rows(): readonly Row[];
  getRowId(row: Row): string;
  /** In pixels, 54 by default, or as high as the content needs. */
  rowHeight?: number | "auto";
  columnLines?: boolean;
  /** The owner holds the selection: a click only asks for it. */
  selectedId?(): string | undefined;
  onRowClick?(row: Row): void;
  /** The selected row was clicked with the control key. */
  onDeselect?(): void;
  onFiltersChange?(filters: readonly FilterItem[]): void;
}

/** A plain record as a row of the shared grid. It stays the same row while the record of its id is replaced. */
export class PlainRow<Row> extends Entity {
  #data: Row;

  constructor(
    readonly id: string,
    data: Row,
    private readonly list: { readonly byId: ReadonlyMap<string, Row> },
  ) {
    super();
    this.#data = data;
  }

  /** A row that has left the list keeps its last record until it is undrawn. */
  get data(): Row {
    this.#data = this.list.byId.get(this.id) ?? this.#data;
    return this.#data;
  }
}

/** The shared grid over plain records, with filters that are applied together. `AppDataGrid` draws it. */
export class DataGridModel<Row> {
  readonly shared: GridModel<PlainRow<Row>>;
  readonly columns: readonly DataColumn<Row>[];
  /** Those that are applied. */
  @observableRef accessor filters: readonly FilterItem[] = [];
  /** While the filter panel is open. */
  @observableRef accessor pendingFilters: PendingFilters<Row> | undefined;
  /** The order of the ids while a row is being dragged. */
  @observableRef accessor draggedOrder: readonly string[] | undefined;
  @observableRef accessor draggedId: string | undefined;
  #known = new Map<string, PlainRow<Row>>();

  constructor(readonly settings: DataGridSettings<Row>) {
    const { columns, rowHeight = USUAL_ROW_HEIGHT, columnLines } = settings;
    const records = computed(() => this.#records);
    this.columns = columns;
    this.shared = new GridModel({
      source: {
        get records() {
          return records.get();
        },
      },
      columns: columns.map((column) => sharedColumn(column)),
      selection: this.#selection(),
      rowHeight,
      estimatedRowHeight: rowHeight === "auto" ? USUAL_ROW_HEIGHT : undefined,
      columnLines,
      trackOver: Boolean(settings.onRowClick),
      headerMenu: (column) => this.#headerMenu(column),
      isFiltered: ({ id }) => this.filters.some((item) => item.field === id && this.#isOn(item)),
    });
  }

  @computed get byId(): ReadonlyMap<string, Row> {
    return new Map(this.settings.rows().map((row) => [this.settings.getRowId(row), row]));
  }

  /** The ids of the shown rows, from top to bottom. */
  get order(): string[] {
    return this.shared.rows.records.map(({ id }) => id);
  }

  /** The id of the row that an element lies in. */
  idAt(element: Element): string | undefined {
    const { rows } = this.shared;
    const row = rows.all[rows.indexOf(element.closest<HTMLElement>("[data-key]")?.dataset.key ?? "")];
    return row?.kind === "record" ? row.record.id : undefined;
  }

  /** Brings a row into view, if the grid shows it. */
  scrollTo(id: string): void {
    const row = this.shared.rows.records.find((other) => other.id === id);
    if (row) this.shared.reveal(row);
  }

  @action
  setFilters(filters: readonly FilterItem[]): void {
    this.filters = filters;
    this.shared.rows.filters.clear();
    for (const item of filters.filter((filter) => this.#isOn(filter))) {
      const { accepts } = this.operatorOf(item) ?? {};
      if (accepts) this.shared.rows.filters.set(item.field, ({ data }) => accepts(data, item.value));
    }
    this.settings.onFiltersChange?.(filters);
  }

  operatorOf({ field, operator }: FilterItem) {
    return this.#columnOf(field)?.operators?.find(({ name }) => name === operator);
  }

  @action
  openFilterPanel(column: DataColumn<Row>): void {
    this.pendingFilters = new PendingFilters(this, column);
  }

  @action
  closeFilterPanel(): void {
    this.pendingFilters = undefined;
  }

  get #records(): PlainRow<Row>[] {
    const known = this.#known;
    this.#known = new Map();
    for (const [id, data] of this.byId) this.#known.set(id, known.get(id) ?? new PlainRow(id, data, this));
    return this.draggedOrder?.flatMap((id) => this.#known.get(id) ?? []) ?? [...this.#known.values()];
  }

  #columnOf(field: string): DataColumn<Row> | undefined {
    return this.columns.find((column) => column.field === field);
  }

  #isOn(item: FilterItem): boolean {
    return hasValue(item.value) || this.operatorOf(item)?.Input === null;
  }

  #headerMenu(column: Column<PlainRow<Row>>): MenuEntry[] {
    const { shared } = this;
    const own = this.#columnOf(column.id);
    const isSorted = shared.rows.sorters.some(({ id }) => id === column.id);
    const sorting: MenuEntry[] = [
      { text: t("grid.column-menu-sort-asc"), glyph: "arrow-up", run: () => shared.sort(column, "ASC") },
      { text: t("grid.column-menu-sort-desc"), glyph: "arrow-down", run: () => shared.sort(column, "DESC") },
      { text: t("grid.column-menu-unsort"), glyph: "xmark", hidden: !isSorted, run: () => shared.unsort() },
    ];
    const filtering: MenuEntry[] = own?.operators
      ? [{ text: t("grid.column-menu-filter"), glyph: "filter", run: () => this.openFilterPanel(own) }]
      : [];
    return [...(column.isSortable ? sorting : []), ...filtering];
  }

  #selection(): Selection<PlainRow<Row>> {
    const { selectedId, onRowClick, onDeselect } = this.settings;
    const selected = () => {
      const id = this.draggedId ?? selectedId?.();
      return id && this.byId.has(id) ? this.#known.get(id) : undefined;
    };
    return {
      records: [],
      area: undefined,
      attach: () => {},
      select: () => {},
      clear: () => {},
      mark: (row) => (selected() === row ? "row" : ""),
      click: ({ record, event, target }) => {
        if (!record || target.closest("button, input, label, .field")) return;
        if (onDeselect && record === selected() && (event.ctrlKey || event.metaKey)) onDeselect();
        else onRowClick?.(record.data);
      },
    };
  }
}

/** Stands for an empty value, which sorts first here. */
const nothing = Number.NEGATIVE_INFINITY;

function sharedColumn<Row>(column: DataColumn<Row>): ColumnSettings<PlainRow<Row>> {
  const { field, headerName, width, minWidth, leastWidth, flex, pinned, value, render } = column;
  return {
    id: field,
    text: headerName,
    width,
    minWidth,
    leastWidth,
    flex,
    locked: pinned === "left" || pinned,
    resizable: !pinned,
    sortable: Boolean(value),
    render: (_, { data }) => (render ? render(data) : <span className="ellipsis">{value?.(data)}</span>),
    sortValue: ({ data }) => {
      const key = value?.(data);
      return isEmpty(key) ? nothing : key;
    },
    compare: (a, b) =>
      a === nothing || b === nothing ? Number(b === nothing) - Number(a === nothing) : compareValues(a, b),
  };
}
