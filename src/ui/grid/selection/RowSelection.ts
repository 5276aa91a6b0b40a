import { action, computed, observableRef, reaction } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { Hit } from "../GridEvents";
import type { GridModel } from "../GridModel";
import { SelectedRecords } from "./SelectedRecords";
import type { Area, Mark, Selection } from "./Selection";

export interface RowSelectionSettings<R extends Entity> {
  mode?: "none" | "single" | "multi";
  /** Only a check box or the space key selects, so that clicks on rows are free for other uses. */
  checkOnly?: boolean;
  /** A plain click adds to the selection, or takes away from it. */
  simple?: boolean;
  maySelect?: (record: R) => boolean;
  /**
   * Which records stay selected: those that are shown; those that the source lists, filtered out or in closed branches,
   * too; or all, also when another page of the source doesn't list them.
   */
  keeps?: "shown" | "listed" | "all";
  /** Records with one id are selected as one: on several pages, or under several parents. */
  byId?: boolean;
}

/** Selects whole rows. */
export class RowSelection<R extends Entity = Entity> implements Selection<R> {
  @observableRef accessor mode: NonNullable<RowSelectionSettings<R>["mode"]>;
  readonly #selected = new SelectedRecords<R>();
  protected grid: GridModel<R> | undefined;
  /** Where a range that is extended with the shift key starts. */
  #start: R | undefined;

  constructor(readonly settings: RowSelectionSettings<R> = {}) {
    this.mode = settings.mode ?? "single";
  }

  /** In the order in which they were selected. */
  @computed get records(): readonly R[] {
    const records = [...this.#selected.all.values()];
    const rows = this.grid?.rows;
    const { keeps = "shown" } = this.settings;
    if (!rows || !records.length || keeps === "all") return records;
    if (keeps === "listed") return rows.listedOf(records);
    return records.flatMap((record) => this.#shown.get(this.#keyOf(record)) ?? []);
  }

  /** The one selected record; nothing when there are several. */
  get record(): R | undefined {
    return this.records.length === 1 ? this.records[0] : undefined;
  }

  /** The selected rows in the order in which they stand, with all columns. */
  get area(): Area<R> | undefined {
    const grid = this.grid;
    if (!grid || !this.records.length) return undefined;
    const records = this.#among(grid.rows.records);
    return { records, columns: grid.columns.shown };
  }

  has(record: R): boolean {
    return this.#selected.has(this.#keyOf(record));
  }

  maySelect(record: R): boolean {
    return this.settings.maySelect?.(record) ?? true;
  }

  mark(record: R): Mark {
    return this.has(record) ? "row" : "";
  }

  attach(grid: GridModel<R>): void {
    this.grid ??= grid;
  }

  follow(): () => void {
    return reaction(
      () => this.#selected.all.size - this.records.length,
      (gone) => gone && this.select(this.records),
    );
  }

  /** Selects these and no others, without asking `maySelect`. A silent change emits no event. */
  @action
  select(records: R | readonly R[], { silent = false } = {}): void {
    const wished = (Array.isArray(records) ? records : [records]) as readonly R[];
    const allowed = this.mode === "multi" ? wished : wished.slice(0, this.mode === "none" ? 0 : 1);
    const selected = this.#byKey(allowed);
    const before = this.#selected.all;
    if (selected.size === before.size && [...selected.keys()].every((key) => before.has(key))) return;
    this.#selected.replace(selected);
    if (!silent) this.#tell();
  }

  @action
  toggle(record: R): void {
    const isSelected = this.has(record);
    if (!isSelected && !this.maySelect(record)) return;
    if (isSelected) this.select(this.records.filter((other) => this.#keyOf(other) !== this.#keyOf(record)));
    else this.select(this.mode === "multi" ? [...this.records, record] : record);
  }

  /** Lets the next range that is extended with the shift key start here, as a click on the row would. */
  startRangeAt(record: R): void {
    this.#start = record;
  }

  clear(silent = false): void {
    this.#start = undefined;
    this.select([], { silent });
  }

  /** Every row that is shown and may be selected. */
  selectAll(): void {
    if (this.mode === "multi") this.select(this.#selectable);
  }

  /** Ticks all rows, or takes all ticks away. */
  turnAll(): void {
    if (this.all) this.clear();
    else this.selectAll();
  }

  /** True or false for all or none of the shown rows, nothing for some: the look of a check box over them. */
  @computed get all(): boolean | undefined {
    const selectable = this.#selectable;
    const selected = this.#among(selectable).length;
    if (!selected) return false;
    return selected === selectable.length || undefined;
  }

  click({ record, event, part }: Hit<R>): void {
    if (!record || this.mode === "none") return;
    const onCheckBox = part === "check";
    if (this.settings.checkOnly && !onCheckBox) return;
    if (event.shiftKey && this.#start && this.mode === "multi") this.#selectRange(this.#start, record);
    else if (onCheckBox || this.settings.simple || event.ctrlKey || event.metaKey) this.#turnOver(record);
    else if (this.maySelect(record)) this.#selectOnly(record);
  }

  move(event: KeyboardEvent): void {
    const record = this.grid?.focus.record;
    const looksAround = (event.ctrlKey || event.metaKey) && event.key !== "Home" && event.key !== "End";
    if (!record || !this.#goesWithFocus || looksAround) return;
    if (event.shiftKey && this.#start && this.mode === "multi") this.#selectRange(this.#start, record);
    else this.selectCell(record);
  }

  selectCell(record: R): void {
    if (this.#goesWithFocus && this.maySelect(record)) this.#selectOnly(record);
  }

  key(event: KeyboardEvent): boolean {
    const record = this.grid?.focus.record;
    if (event.key === " " && record && this.mode !== "none") {
      this.#turnOver(record);
      return true;
    }
    if (event.key === "a" && (event.ctrlKey || event.metaKey) && this.mode === "multi") {
      if (this.#goesWithFocus) this.selectAll();
      else this.turnAll();
      return true;
    }
    return false;
  }

  get #goesWithFocus(): boolean {
    return !(this.settings.checkOnly || this.settings.simple);
  }

  @computed get #shown(): ReadonlyMap<string, R> {
    return this.#byKey(this.grid?.rows.records ?? []);
  }

  get #selectable(): R[] {
    return (this.grid?.rows.records ?? []).filter((record) => this.maySelect(record));
  }

  #selectOnly(record: R): void {
    this.#start = record;
    this.select(record);
  }

  #turnOver(record: R): void {
    this.#start = record;
    this.toggle(record);
  }

  #selectRange(from: R, to: R): void {
    const records = this.grid?.rows.records ?? [];
    const [first, last] = [records.indexOf(from), records.indexOf(to)].sort((a, b) => a - b);
    if (first < 0)
      this.#selectOnly(to); // its start is gone
    else this.select(records.slice(first, last + 1).filter((record) => this.maySelect(record)));
  }

  #keyOf(record: R): string {
    return (this.settings.byId && record.getId()) || record.key;
  }

  #byKey(records: readonly R[]): Map<string, R> {
    return new Map(records.map((record) => [this.#keyOf(record), record]));
  }

  /** The selected ones among these. */
  #among(records: readonly R[]): R[] {
    const selected = this.#selected.all;
    return selected.size ? records.filter((record) => selected.has(this.#keyOf(record))) : [];
  }

  #tell(): void {
    this.grid?.events.fire("selectionchange", this.records);
  }
}
