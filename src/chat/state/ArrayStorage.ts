import { type ObservableMap, observable } from "mobx";

/** Holds the values of a bag by path, in memory. Whoever reads one of them observes it. */
export class ArrayStorage {
  readonly values = observable.map<string, unknown>({}, { deep: false });
  readonly #collections = new Map<string, ObservableMap<string, unknown>>();

  /** The items at a path by their ids, in the order in which the ids came first. */
  collection(path: string): ObservableMap<string, unknown> {
    const items = this.#collections.get(path) ?? observable.map<string, unknown>({}, { deep: false });
    this.#collections.set(path, items);
    return items;
  }
}
