import { action, observableRef } from "mobx";
import type { DataColumn, FilterItem } from "./DataColumn";

interface Filtered<Row> {
  readonly columns: readonly DataColumn<Row>[];
  readonly filters: readonly FilterItem[];
  setFilters(filters: readonly FilterItem[]): void;
  closeFilterPanel(): void;
}

let lastId = 0;

/** What the open filter panel shows. The grid hears nothing of it until it is applied. A column has one filter at most. */
export class PendingFilters<Row> {
  @observableRef accessor items: readonly FilterItem[];
  /** Shown when there is no other. */
  readonly #default: FilterItem;

  /** Starts with the applied filters, and with one for the column whose menu has opened the panel. */
  constructor(
    private readonly grid: Filtered<Row>,
    readonly openedBy: DataColumn<Row>,
  ) {
    const isFiltered = grid.filters.some(({ field }) => field === openedBy.field);
    this.items = isFiltered ? grid.filters : [...grid.filters, filterOn(openedBy)];
    this.#default = filterOn(this.#freeColumn(this.items) ?? openedBy);
  }

  /** The columns that a filter can be put on: its own, and those without one. */
  columnsFor(item: FilterItem): DataColumn<Row>[] {
    return this.#freeColumns(this.items.filter((other) => other !== item));
  }

  @action
  change(item: FilterItem): void {
    this.items = this.items.map((other) => (other.id === item.id ? item : other));
  }

  changeColumn({ id }: FilterItem, field: string): void {
    const column = this.grid.columns.find((other) => other.field === field);
    if (column) this.change({ ...filterOn(column), id });
  }

  get canAdd(): boolean {
    return this.#freeColumn(this.items) !== undefined;
  }

  @action
  add(): void {
    const column = this.#freeColumn(this.items);
    if (column) this.items = [...this.items, filterOn(column)];
  }

  /** The last filter is replaced, never removed. */
  @action
  remove(item: FilterItem): void {
    const others = this.items.filter((other) => other !== item);
    this.items = others.length ? others : [filterOn(this.#freeColumn([this.#default]) ?? this.openedBy)];
  }

  /** Acts at once. */
  @action
  clearAll(): void {
    const [first, ...more] = this.items;
    this.grid.setFilters([]);
    if (!more.length && !first.value?.length) this.grid.closeFilterPanel();
    else this.items = [this.#default];
  }

  @action
  apply(): void {
    this.grid.setFilters(this.items);
    this.grid.closeFilterPanel();
  }

  #freeColumn(items: readonly FilterItem[]): DataColumn<Row> | undefined {
    return this.#freeColumns(items)[0];
  }

  #freeColumns(items: readonly FilterItem[]): DataColumn<Row>[] {
    return this.grid.columns.filter(
      ({ field, operators }) => operators && !items.some((item) => item.field === field),
    );
  }
}

function filterOn<Row>({ field, operators = [] }: DataColumn<Row>): FilterItem {
  lastId += 1;
  return { id: lastId, field, operator: operators[0].name };
}
