import { action, computed, observable, observableRef, untracked } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { Filter } from "../../../base/records/View";
import type { GroupRow, RecordRow, Row, SummaryRow } from "./Row";
import { type Reading, readRecords, sameReadings } from "./readRecords";
import { type Order, sortReadings } from "./sortReadings";

/** A collection, a view on one, or any list that tells of its changes. */
export interface RecordSource<R extends Entity> {
  readonly records: readonly R[];
}

export interface Sorter<R extends Entity> extends Order {
  /** The column that it sorts by. */
  readonly id: string;
  readonly value: (record: R) => unknown;
}

export interface Grouping<R extends Entity> extends Order {
  /** The column that it groups by. */
  readonly id: string;
  readonly value: (record: R) => unknown;
  readonly collapsible?: boolean;
  /** Ends each group with its summaries. */
  readonly summaries?: boolean;
}

export interface RowsSettings<R extends Entity> {
  source: RecordSource<R>;
  /** Makes it a tree. */
  children?: (record: R) => readonly R[] | undefined;
  /** What comes without children may still have some: opening it loads them. */
  isLeaf?: (record: R) => boolean;
  /** Order and filters are the source's business: a server's, for example. */
  arrangedBySource?: boolean;
}

/**
 * The rows of a grid in the order in which they stand: records of a list or tree, headers and summaries of groups.
 * The source keeps its own order. Several grids can share one of these, and act as one surface then.
 */
export class Rows<R extends Entity> {
  @observableRef accessor source: RecordSource<R>;
  @observableRef accessor sorters: readonly Sorter<R>[] = [];
  @observableRef accessor grouping: Grouping<R> | undefined;
  /** Filters by name, so that each can be changed or dropped without touching the others. */
  readonly filters = observable.map<string, Filter<R>>({}, { deep: false });
  /** A record for new entries, always last. It belongs to the source once it holds something. */
  @observableRef accessor draft: R | undefined;

  // Maps, because `has` of an observable set wakes every reader at any change, that of a map only the key's.
  readonly #opened = observable.map<string, true>();
  readonly #closedGroups = observable.map<string, true>();
  readonly #recordRows = new WeakMap<R, RecordRow<R>>();
  #groupRows = new Map<string, GroupRow<R> | SummaryRow<R>>();

  constructor(readonly settings: RowsSettings<R>) {
    this.source = settings.source;
  }

  /** Everything that is shown, from top to bottom. */
  @computed get all(): readonly Row<R>[] {
    const { grouping, draft, sorters } = this;
    const readings = this.#readings;
    const closed = new Set(this.#closedGroups.keys());
    return untracked(() => {
      const rows: Row<R>[] = [];
      const sorted = this.settings.arrangedBySource ? [] : sorters;
      if (grouping) this.#addGroups(rows, readings, sorted, grouping, closed);
      else this.#addLevel(rows, readings, sorted, 0, "");
      if (draft)
        rows.push(this.#rowOf({ record: draft, keys: [], below: [], isLeaf: true, isOpen: false }, 0, ""));
      return rows;
    });
  }

  /** The records among them. */
  @computed get records(): readonly R[] {
    return this.all.flatMap((row) => (row.kind === "record" ? [row.record] : []));
  }

  @computed get #places(): ReadonlyMap<string, number> {
    return new Map(this.all.map((row, index) => [row.key, index]));
  }

  @computed get #sourcePlaces(): ReadonlyMap<R, number> {
    return new Map(this.source.records.map((record, index) => [record, index]));
  }

  /** Where a row stands; -1 when it is not shown. */
  indexOf(key: string): number {
    return this.#places.get(key) ?? -1;
  }

  /** A record's place in the source, whatever is shown; -1 for one that the source doesn't list itself. */
  sourceIndexOf(record: R): number {
    return this.#sourcePlaces.get(record) ?? -1;
  }

  /** The source holds it, shown or not. */
  isListed(record: R): boolean {
    return this.#sourcePlaces.has(record) || this.ancestorsOf(record).length > 0;
  }

  rowOf(record: R): RecordRow<R> | undefined {
    return this.all[this.indexOf(record.key)] as RecordRow<R> | undefined;
  }

  childrenOf(record: R): readonly R[] {
    return this.settings.children?.(record) ?? [];
  }

  isOpen(record: R): boolean {
    return this.#opened.has(record.key);
  }

  @action
  open(record: R): void {
    this.#opened.set(record.key, true);
  }

  @action
  close(record: R): void {
    this.#opened.delete(record.key);
  }

  @action
  openAll(): void {
    const openBelow = (records: readonly R[]) => {
      for (const record of records) {
        const below = this.childrenOf(record);
        if (!below.length) continue;
        this.open(record);
        openBelow(below);
      }
    };
    openBelow(this.source.records);
  }

  @action
  closeAll(): void {
    this.#opened.clear();
  }

  @action
  toggleGroup(row: GroupRow<R>): void {
    if (this.grouping?.collapsible === false) return;
    if (!this.#closedGroups.delete(row.key)) this.#closedGroups.set(row.key, true);
  }

  /** Opens whatever hides a record. */
  @action
  reveal(record: R): void {
    for (const ancestor of this.ancestorsOf(record)) this.open(ancestor);
    if (this.grouping) this.#closedGroups.delete(groupKey(this.grouping.value(record)));
  }

  /** From the top down. */
  ancestorsOf(record: R): readonly R[] {
    if (!this.settings.children) return [];
    const find = (records: readonly R[], above: readonly R[]): readonly R[] | undefined => {
      for (const other of records) {
        if (other === record) return above;
        const found = find(this.childrenOf(other), [...above, other]);
        if (found) return found;
      }
      return undefined;
    };
    return find(this.source.records, []) ?? [];
  }

  /**
   * What order, filters and groups depend on. It is worked out again when any record changes,
   * but only a difference arranges the rows again.
   */
  @computed({ equals: sameReadings }) get #readings(): readonly Reading<R>[] {
    const { settings, sorters, grouping } = this;
    const arranges = !settings.arrangedBySource;
    return readRecords(this.source.records, {
      keys: [...(arranges ? sorters : []), ...(grouping ? [grouping] : [])].map(({ value }) => value),
      filters: arranges ? [...this.filters.values()] : [],
      children: settings.children,
      isLeaf: settings.isLeaf,
      isOpen: (record) => this.isOpen(record),
    });
  }

  #addLevel(
    rows: Row<R>[],
    readings: readonly Reading<R>[],
    sorters: readonly Sorter<R>[],
    depth: number,
    above: string,
  ): void {
    const isTree = Boolean(this.settings.children);
    const sorted = sortReadings(readings, sorters);
    sorted.forEach((reading, index) => {
      const lines = isTree ? above + (index < sorted.length - 1 ? "1" : "0") : "";
      rows.push(this.#rowOf(reading, depth, lines));
      if (reading.isOpen) this.#addLevel(rows, reading.below, sorters, depth + 1, lines);
    });
  }

  #addGroups(
    rows: Row<R>[],
    readings: readonly Reading<R>[],
    sorters: readonly Sorter<R>[],
    grouping: Grouping<R>,
    closed: ReadonlySet<string>,
  ): void {
    const heads = new Map<string, { key: string; members: Reading<R>[]; keys: unknown[] }>();
    for (const reading of readings) {
      const value = reading.keys.at(-1);
      const key = groupKey(value);
      const head = heads.get(key);
      if (head) head.members.push(reading);
      else heads.set(key, { key, members: [reading], keys: [value] });
    }
    const kept = new Map<string, GroupRow<R> | SummaryRow<R>>();
    for (const { key, members, keys } of sortReadings([...heads.values()], [grouping])) {
      const records = members.map(({ record }) => record);
      const isOpen = !closed.has(key);
      const head = this.#keptRow({ kind: "group", key, value: keys[0], records, isOpen });
      kept.set(key, head);
      rows.push(head);
      if (isOpen) this.#addLevel(rows, members, sorters, 0, "");
      if (!grouping.summaries) continue;
      const summary = this.#keptRow({ kind: "summary", key: `summary-${key}`, records });
      kept.set(summary.key, summary);
      rows.push(summary);
    }
    this.#groupRows = kept;
  }

  /** The same object as long as nothing about the row changed, so that a drawn row stays as it is. */
  #rowOf({ record, isLeaf, isOpen }: Reading<R>, depth: number, lines: string): RecordRow<R> {
    const known = this.#recordRows.get(record);
    const isSame = known?.depth === depth && known.lines === lines && known.isLeaf === isLeaf;
    if (isSame && known.isOpen === isOpen) return known;
    const row: RecordRow<R> = { kind: "record", key: record.key, record, depth, isLeaf, isOpen, lines };
    this.#recordRows.set(record, row);
    return row;
  }

  #keptRow<T extends GroupRow<R> | SummaryRow<R>>(row: T): T {
    const known = this.#groupRows.get(row.key);
    if (known?.kind !== row.kind || known.records.length !== row.records.length) return row;
    if (known.kind === "group" && row.kind === "group" && known.isOpen !== row.isOpen) return row;
    return known.records.every((record, index) => record === row.records[index]) ? (known as T) : row;
  }
}

function groupKey(value: unknown): string {
  return `group-${value ?? ""}`;
}
