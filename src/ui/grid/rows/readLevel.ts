import type { Entity } from "../../../base/records/Entity";
import type { Filter } from "../../../base/records/View";
import type { TreeSource } from "./Rows";

/**
 * What was read of the records of a list, or of one branch of a tree, to give each its place.
 * Plain lists side by side: there may be tens of thousands, and they are read again at each change.
 */
export interface Level<R extends Entity> {
  readonly records: readonly R[];
  /** For each order the value of each record. */
  readonly keys: readonly (readonly unknown[])[];
  /** Those of the records that have something below them, or may have. */
  readonly branches: ReadonlyMap<R, Branch<R>>;
}

export interface Branch<R extends Entity> {
  readonly isOpen: boolean;
  readonly below: Level<R>;
}

export interface LevelSettings<R extends Entity> {
  keys: readonly ((record: R) => unknown)[];
  filters: readonly Filter<R>[];
  tree: TreeSource<R> | undefined;
}

/** Reads the records that pass the filters. In a tree, the ancestors of one that passes stay, and are open. */
export function readLevel<R extends Entity>(all: readonly R[], settings: LevelSettings<R>): Level<R> {
  const { filters, tree } = settings;
  const branches = tree ? readBranches(all, tree, settings) : new Map<R, Branch<R>>();
  const passes = (record: R) =>
    filters.every((accepts) => accepts(record)) || Boolean(branches.get(record)?.below.records.length);
  const records = filters.length ? all.filter(passes) : all.slice();
  return { records, keys: settings.keys.map((read) => records.map(read)), branches };
}

function readBranches<R extends Entity>(
  all: readonly R[],
  tree: TreeSource<R>,
  settings: LevelSettings<R>,
): Map<R, Branch<R>> {
  const isFiltered = settings.filters.length > 0;
  const branches = new Map<R, Branch<R>>();
  for (const record of all) {
    if (tree.isLeaf(record)) continue;
    const wished = tree.expanded.has(record.key);
    const below = readLevel(wished || isFiltered ? tree.childrenOf(record) : [], settings);
    branches.set(record, { isOpen: wished || (isFiltered && below.records.length > 0), below });
  }
  return branches;
}

/** Levels read in parts, as one. There is at least one part. */
export function joinLevels<R extends Entity>(parts: readonly Level<R>[]): Level<R> {
  if (parts.length === 1) return parts[0];
  return {
    records: ([] as R[]).concat(...parts.map(({ records }) => records)), // many times faster than flatMap
    keys: parts[0].keys.map((_, order) => parts.flatMap(({ keys }) => keys[order])),
    branches: new Map(parts.flatMap(({ branches }) => [...branches])),
  };
}

export function sameLevel(a: Level<Entity>, b: Level<Entity>): boolean {
  return (
    sameItems(a.records, b.records) &&
    a.keys.length === b.keys.length &&
    a.keys.every((keys, order) => sameItems(keys, b.keys[order])) &&
    a.branches.size === b.branches.size &&
    [...a.branches].every(([record, branch]) => sameBranch(branch, b.branches.get(record)))
  );
}

function sameBranch(a: Branch<Entity>, b: Branch<Entity> | undefined): boolean {
  return a.isOpen === b?.isOpen && sameLevel(a.below, b.below);
}

function sameItems(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((item, index) => Object.is(item, b[index]));
}
