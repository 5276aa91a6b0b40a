/*
 * Turns records into a tree of readings that hold each record's sort keys, its leaf and open
 * state, and the readings below it. The reading calls itself for children, so a parent's fate
 * under a filter is known only after its branch was read. Two such trees can then be compared to
 * see whether anything changed.
 */
import type { Entity } from "../../../base/records/Entity";
import type { Filter } from "../../../base/records/View";

/** What was read of a record to give it its place. */
export interface Reading<R extends Entity> {
  readonly record: R;
  readonly keys: readonly unknown[];
  readonly below: readonly Reading<R>[];
  readonly isLeaf: boolean;
  readonly isOpen: boolean;
}

export interface ReadingSettings<R extends Entity> {
  keys: readonly ((record: R) => unknown)[];
  filters: readonly Filter<R>[];
  children?: (record: R) => readonly R[] | undefined;
  isLeaf?: (record: R) => boolean;
  isOpen: (record: R) => boolean;
}

const none: readonly never[] = [];

/** Reads the records that pass the filters. In a tree, the ancestors of one that passes stay, and are open. */
export function readRecords<R extends Entity>(
  records: readonly R[],
  settings: ReadingSettings<R>,
): readonly Reading<R>[] {
  const { keys, filters, children } = settings;
  const readings: Reading<R>[] = [];
  for (const record of records) {
    const passes = filters.every((accepts) => accepts(record));
    const children_ = children?.(record) ?? none;
    const wished = children_.length > 0 && settings.isOpen(record);
    // With filters, closed branches are read too, since a match inside keeps the parent. A closed
    // parent that fails while one child passes gets one reading below and is open; one that passes
    // itself stays closed, though `below` is filled.
    const below = wished || (children_.length && filters.length) ? readRecords(children_, settings) : none;
    if (!passes && !below.length) continue;
    readings.push({
      record,
      keys: keys.length ? keys.map((read) => read(record)) : none,
      below,
      isLeaf: !children_.length && (settings.isLeaf?.(record) ?? true),
      isOpen: wished || !passes,
    });
  }
  return readings;
}

export function sameReadings(a: readonly Reading<Entity>[], b: readonly Reading<Entity>[]): boolean {
  // Order counts: the same records in other places are not the same.
  return a.length === b.length && a.every((reading, index) => isSame(reading, b[index]));
}

function isSame(a: Reading<Entity>, b: Reading<Entity>): boolean {
  return (
    a.record === b.record &&
    a.isLeaf === b.isLeaf &&
    a.isOpen === b.isOpen &&
    a.keys.length === b.keys.length &&
    a.keys.every((key, index) => Object.is(key, b.keys[index])) &&
    sameReadings(a.below, b.below)
  );
}
