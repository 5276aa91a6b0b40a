import {
  action,
  computed,
  createAtom,
  type ObservableMap,
  observable,
  observableRef,
  runInAction,
  untracked,
} from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { Filter } from "../../../base/records/View";
import { CellMarks } from "../CellMarks";
import type { GroupRow, RecordRow, Row, SummaryRow } from "./Row";
import { type Branch, joinLevels, type Level, readLevel, sameLevel } from "./readLevel";
import { type Order, sortByKeys } from "./sortByKeys";

/** A collection, a view on one, or any list that is observable. */
export interface RecordSource<R extends Entity> {
  readonly records: readonly R[];
  /** Its records in an order of its own, which the grid starts from. */
  readonly shown?: readonly R[];
  readonly isLoading?: boolean;
  /** Makes everything done inside one change for those who listen to the source. */
  batch?<T>(work: () => T): T;
  /** A record's place, among its siblings where it is a tree. */
  indexOf?(record: R): number;
  /** Those of the records that it holds: quicker than asking for the place of each. */
  heldOf?(records: readonly R[]): R[];
  /** Gives records another place. */
  move?(records: readonly R[], index: number): void;
}

/** A tree collection, or anything like it: its records are those of the top level. */
export interface TreeSource<R extends Entity> extends RecordSource<R> {
  /** Which branches are open, by the records' inner keys. */
  readonly expanded: ObservableMap<string, true>;
  childrenOf(record: R): readonly R[];
  /** From the parent up. */
  ancestorsOf(record: R): readonly R[];
  isLeaf(record: R): boolean;
  place?(records: readonly R[], place: { under?: R; before?: R }): void;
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
  readonly startsClosed?: boolean;
  /** Ends each group with its summaries. */
  readonly summaries?: boolean;
}

export interface RowsSettings<R extends Entity> {
  source: RecordSource<R> | TreeSource<R>;
  /** Order and filters are the source's business: a server's, for example. */
  arrangedBySource?: boolean;
  /** Rows that come above those in view don't move them. */
  growsAtTop?: boolean;
}

/** Records that keep their places, with what they were arranged by when they were held. */
type HeldRecords<R extends Entity> = ReadonlyMap<R, ReadonlyMap<(record: R) => unknown, unknown>>;

const PART_SIZE = 100;

/**
 * The rows of a grid in the order in which they stand: records of a list or tree, headers and summaries of groups.
 * The source keeps its own order. Several grids can share one of these, and act as one surface then.
 */
export class Rows<R extends Entity> {
  @observableRef accessor source: RecordSource<R> | TreeSource<R>;
  @observableRef accessor sorters: readonly Sorter<R>[] = [];
  @observableRef accessor grouping: Grouping<R> | undefined;
  /** Filters by name, so that each can be changed or dropped without touching the others. */
  readonly filters = observable.map<string, Filter<R>>({}, { deep: false });
  readonly marks = new CellMarks<R>();
  /** A record for new entries, always last. It belongs to the source once it holds something. */
  @observableRef accessor draft: R | undefined;

  // A map, because `has` of an observable set notifies every reader of any change, a map's only the key's.
  /** Groups that are not as all of them start: closed, or open. */
  readonly #turnedGroups = observable.map<string, true>();
  #lastRows: readonly Row<R>[] = [];
  /** Earlier rows by key. One that hasn't changed stays the same object, and stays drawn. */
  readonly #known = new Map<string, Row<R>>();

  #held: HeldRecords<R> | undefined;
  readonly #holding = createAtom("held records");

  constructor(readonly settings: RowsSettings<R>) {
    this.source = settings.source;
  }

  /**
   * Nobody's rows go elsewhere while they fill them in: they keep their places until the returned function is called. That
   * lets all records go, unless others have been held since.
   */
  @action
  hold(records: readonly R[]): () => void {
    const { grouping, sorters, filters } = this;
    const reads = [...sorters, ...(grouping ? [grouping] : [])].map(({ value }) => value);
    const all = [...reads, ...filters.values()].map((read) => [read, this.#asHeld(read)] as const);
    const valuesOf = (record: R) => new Map(all.map(([read, asHeld]) => [read, asHeld(record)]));
    const held = new Map([
      ...(this.#held ?? []),
      ...records.map((record) => [record, valuesOf(record)] as const),
    ]);
    this.#keep(held);
    return () => {
      if (this.#held === held) this.#keep(undefined);
    };
  }

  /** Everything that is shown, from top to bottom. */
  @computed get all(): readonly Row<R>[] {
    const { grouping, draft } = this;
    const level = this.#level;
    const sorters = this.settings.arrangedBySource ? [] : this.sorters;
    const turned = new Set(this.#turnedGroups.keys());
    return untracked(() => {
      for (const row of this.#lastRows) this.#known.set(row.key, row);
      const rows = grouping
        ? this.#groupRows(level, sorters, grouping, turned)
        : this.#levelRows(level, sorters, 0, "");
      if (draft) rows.push(this.#rowOf(draft, 0, "", undefined));
      // Filling `#known` anew costs more than arranging the rows: that waits until half of it is of no use.
      if (this.#known.size > 2 * rows.length) this.#known.clear();
      this.#lastRows = rows;
      return rows;
    });
  }

  /** The records among them. */
  @computed get records(): readonly R[] {
    return this.all.filter((row) => row.kind === "record").map(({ record }) => record);
  }

  @computed get #places(): ReadonlyMap<string, number> {
    return new Map(this.all.map((row, index) => [row.key, index]));
  }

  @computed get #numbers(): ReadonlyMap<R, number> {
    return new Map(this.records.map((record, index) => [record, index + 1]));
  }

  /** Which of the shown records it is, counted from 1. */
  numberOf(record: R): number | undefined {
    return this.#numbers.get(record);
  }

  /** Where a row stands; -1 when it is not shown. */
  indexOf(key: string): number {
    return this.#places.get(key) ?? -1;
  }

  /** Those of the records that the source holds, whatever is shown. */
  listedOf(records: readonly R[]): R[] {
    return this.source.heldOf?.(records) ?? records.filter((record) => this.sourceIndexOf(record) >= 0);
  }

  /** A record's place in the source, whatever is shown; -1 for one that the source doesn't hold. */
  sourceIndexOf(record: R): number {
    return this.source.indexOf?.(record) ?? this.source.records.indexOf(record);
  }

  rowOf(record: R): RecordRow<R> | undefined {
    return this.all[this.indexOf(record.key)] as RecordRow<R> | undefined;
  }

  /** Many changes of records as one. */
  batch<T>(work: () => T): T {
    return runInAction(() => (this.source.batch ? this.source.batch(work) : work()));
  }

  /** The source, where it is a tree. */
  get tree(): TreeSource<R> | undefined {
    return "childrenOf" in this.source ? this.source : undefined;
  }

  isOpen(record: R): boolean {
    return this.tree?.expanded.has(record.key) ?? false;
  }

  @action
  open(record: R): void {
    this.tree?.expanded.set(record.key, true);
  }

  @action
  close(record: R): void {
    this.tree?.expanded.delete(record.key);
  }

  /** Opens everything below some records: the whole tree, unless they are given. */
  @action
  openAll(records: readonly R[] = this.source.records): void {
    for (const record of records) {
      const below = this.tree?.childrenOf(record) ?? [];
      if (below.length) this.open(record);
      this.openAll(below);
    }
  }

  @action
  toggleGroup(row: GroupRow<R>): void {
    if (this.grouping?.collapsible === false) return;
    if (!this.#turnedGroups.delete(row.key)) this.#turnedGroups.set(row.key, true);
  }

  get groups(): GroupRow<R>[] {
    return this.all.filter((row) => row.kind === "group");
  }

  /** Opens the groups that pass the test, and closes the others. */
  @action
  openGroups(isOpen: (group: GroupRow<R>) => boolean): void {
    for (const group of this.groups) if (group.isOpen !== isOpen(group)) this.toggleGroup(group);
  }

  /** Opens whatever hides a record. */
  @action
  reveal(record: R): void {
    for (const ancestor of this.tree?.ancestorsOf(record) ?? []) this.open(ancestor);
    const key = this.grouping && groupKey(this.grouping.value(record));
    const group = this.all.find((row) => row.key === key);
    if (group?.kind === "group" && !group.isOpen) this.toggleGroup(group);
  }

  /** What order, filters and groups depend on: only a difference in it arranges the rows again. */
  @computed get #level(): Level<R> {
    return joinLevels(this.#parts.map((part) => part.get()));
  }

  /** The source in parts, so that a changed record has its own part read again, and not everything. */
  @computed get #parts() {
    const { tree, sorters, grouping } = this;
    const arranges = !this.settings.arrangedBySource;
    const reading = {
      keys: [...(arranges ? sorters : []), ...(grouping ? [grouping] : [])].map((by) =>
        this.#asHeld(by.value),
      ),
      filters: arranges ? Array.from(this.filters.values(), (filter) => this.#asHeld(filter)) : [],
      tree,
    };
    const records = (this.source.shown ?? this.source.records).slice();
    return Array.from({ length: Math.max(1, Math.ceil(records.length / PART_SIZE)) }, (_, index) => {
      const part = records.slice(index * PART_SIZE, (index + 1) * PART_SIZE);
      return computed(() => readLevel(part, reading), { equals: sameLevel });
    });
  }

  #keep(held: HeldRecords<R> | undefined): void {
    this.#held = held;
    this.#holding.reportChanged();
  }

  #asHeld<T>(read: (record: R) => T): (record: R) => T {
    return (record) => {
      const values = this.#held?.get(record);
      if (!values?.has(read)) return read(record);
      this.#holding.reportObserved();
      return values.get(read) as T;
    };
  }

  #levelRows(
    { records, keys, branches }: Level<R>,
    sorters: readonly Sorter<R>[],
    depth: number,
    above: string,
  ): Row<R>[] {
    if (!this.tree && !sorters.length) return records.map((record) => this.#rowOf(record, 0, "", undefined));
    const places = sortByKeys(records.length, keys, sorters);
    if (!this.tree) return places.map((place) => this.#rowOf(records[place], 0, "", undefined));
    return places.flatMap((place, index) => {
      const record = records[place];
      const branch = branches.get(record);
      const lines = above + (index < places.length - 1 ? "1" : "0");
      const row = this.#rowOf(record, depth, lines, branch);
      return branch?.isOpen ? [row, ...this.#levelRows(branch.below, sorters, depth + 1, lines)] : [row];
    });
  }

  #groupRows(
    { records, keys }: Level<R>,
    sorters: readonly Sorter<R>[],
    grouping: Grouping<R>,
    turned: ReadonlySet<string>,
  ): Row<R>[] {
    const values = keys.at(-1) ?? [];
    const places = sortByKeys(records.length, keys, sorters);
    const groups = new Map<string, { value: unknown; members: R[] }>();
    for (const place of places) {
      const key = groupKey(values[place]);
      const group = groups.get(key);
      if (group) group.members.push(records[place]);
      else groups.set(key, { value: values[place], members: [records[place]] });
    }
    const found = [...groups];
    const order = sortByKeys(found.length, [found.map(([, { value }]) => value)], [grouping]);
    return order.flatMap((place): Row<R>[] => {
      const [key, { value, members }] = found[place];
      const isOpen = turned.has(key) === Boolean(grouping.startsClosed);
      const head = this.#keptRow({ kind: "group", key, value, records: members, isOpen });
      const summary = this.#keptRow({ kind: "summary", key: `summary-${key}`, records: members });
      const below = isOpen ? members.map((record) => this.#rowOf(record, 0, "", undefined)) : [];
      return [head, ...below, ...(grouping.summaries ? [summary] : [])];
    });
  }

  #rowOf(record: R, depth: number, lines: string, branch: Branch<R> | undefined): RecordRow<R> {
    // Even in an empty map, the first look-up of a key takes its time.
    const known = this.#known.size ? this.#known.get(record.key) : undefined;
    const isLeaf = !branch;
    const isOpen = branch?.isOpen ?? false;
    const isSame = known?.kind === "record" && known.record === record && known.depth === depth;
    if (isSame && known.lines === lines && known.isLeaf === isLeaf && known.isOpen === isOpen) return known;
    return { kind: "record", key: record.key, record, depth, isLeaf, isOpen, lines };
  }

  #keptRow<T extends GroupRow<R> | SummaryRow<R>>(row: T): T {
    const known = this.#known.get(row.key);
    if (!known || known.kind === "record" || known.records.length !== row.records.length) return row;
    if (known.kind === "group" && row.kind === "group" && known.isOpen !== row.isOpen) return row;
    return known.records.every((record, index) => record === row.records[index]) ? (known as T) : row;
  }
}

function groupKey(value: unknown): string {
  return `group-${value ?? ""}`;
}
