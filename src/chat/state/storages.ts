import { observable } from "mobx";

/** Holds the values that were set in a bag, by path. */
export interface BagStorage {
  readonly values: Map<string, unknown>;
  /** The items at a path by their ids, in the order in which the ids came first. */
  collection(path: string): Map<string, unknown>;
}

/** Keeps them in memory. Whoever reads one of them observes it. */
export class ArrayStorage implements BagStorage {
  readonly values = observable.map<string, unknown>({}, { deep: false });
  readonly #collections = new Map<string, Map<string, unknown>>();

  collection(path: string): Map<string, unknown> {
    const items = this.#collections.get(path) ?? observable.map<string, unknown>({}, { deep: false });
    this.#collections.set(path, items);
    return items;
  }
}

/** Keeps nothing: its bag announces every write, and goes on reading its defaults. */
export class EmptyStorage implements BagStorage {
  get values(): Map<string, unknown> {
    return new Map();
  }

  collection(): Map<string, unknown> {
    return new Map();
  }
}
