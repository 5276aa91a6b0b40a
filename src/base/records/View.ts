import { compareShallow, computed, computedStruct, observable, observableRef, untracked } from "mobx";
import { compareValues } from "./compareValues";
import type { Entity } from "./Entity";

export interface Sorter<R> {
  /** The value that records are compared by: a field's name, or worked out. */
  by: string | ((record: R) => unknown);
  descending?: boolean;
  compare?: (a: never, b: never) => number;
}

export type Filter<R> = (record: R) => boolean;

/** A live, filtered and sorted view on the records of a source. It shares them and never changes the source. */
export class View<R extends Entity> {
  /** Filters by name, so that each can be changed or dropped without touching the others. */
  readonly filters = observable.map<string, Filter<R>>({}, { deep: false });
  @observableRef accessor sorters: readonly Sorter<R>[];
  /** What was shown last: the next order is seldom much different, and found faster from there. */
  #last: readonly R[] = [];

  constructor(
    readonly source: { readonly records: readonly R[] },
    options: { sort?: readonly Sorter<R>[]; filter?: Filter<R> } = {},
  ) {
    this.sorters = options.sort ?? [];
    if (options.filter) this.filters.set("default", options.filter);
  }

  /** Stays the same list while its content does. */
  @computed get records(): readonly R[] {
    const shown = this.#accepted;
    const keys = this.#sortKeys;
    const { sorters } = this; // their direction may change while the keys stay
    const next = untracked(() => arrange(shown, keys, sorters, this.#last));
    if (!compareShallow(next, this.#last)) this.#last = next;
    return this.#last;
  }

  get length(): number {
    return this.records.length;
  }

  // What is compared is worked out apart from the arranging: a change of any other field then moves nothing.
  @computedStruct get #acceptance(): boolean[] {
    const filters = [...this.filters.values()];
    return filters.length
      ? this.source.records.map((record) => filters.every((accepts) => accepts(record)))
      : [];
  }

  @computed get #accepted(): readonly R[] {
    const accepted = this.#acceptance;
    // Always a list of its own: the source's stays the same object while its content changes.
    return this.source.records.filter((_, index) => accepted[index] ?? true);
  }

  @computed({ equals: sameKeys }) get #sortKeys(): unknown[][] {
    const records = this.#accepted;
    return this.sorters.map(({ by }) =>
      records.map((record) => (typeof by === "string" ? record.get(by) : by(record))),
    );
  }
}

function arrange<R>(
  records: readonly R[],
  keys: unknown[][],
  sorters: readonly Sorter<R>[],
  last: readonly R[],
): readonly R[] {
  if (!sorters.length) return [...records];
  const order = placesInOrderOf(last, records);
  order.sort((a, b) => {
    for (const [level, { compare = compareValues, descending }] of sorters.entries()) {
      const difference = compare(keys[level][a] as never, keys[level][b] as never);
      if (difference) return descending ? -difference : difference;
    }
    return a - b;
  });
  return order.map((index) => records[index]);
}

/** The places of all records: those listed last in that order, then the others. */
function placesInOrderOf<R>(last: readonly R[], records: readonly R[]): number[] {
  const places = new Map(records.map((record, index) => [record, index]));
  const known = last.filter((record) => places.has(record));
  return [...new Set([...known, ...records])].map((record) => places.get(record) as number);
}

function sameKeys(a: unknown[][], b: unknown[][]): boolean {
  return (
    a.length === b.length &&
    a.every((level, i) => level.length === b[i].length && level.every((key, j) => Object.is(key, b[i][j])))
  );
}
