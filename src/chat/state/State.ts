import { action, observableRef } from "mobx";
import { Emitter } from "../../base/events/Emitter";
import type { Item } from "./Action";
import { Bag, type ChangeEvents, type ChangeKind, changeKinds, type Defaults, Root } from "./Bag";
import { type Actions, type Key, Operation } from "./Operation";

export interface StateSettings<Paths> {
  namespace: string;
  defaults: Defaults;
  actions?: Actions<Paths>;
}

interface StateEvents extends ChangeEvents {
  vexo_cache_cleared: [];
  vexo_cache_initialised: [];
}

/**
 * Observable values and collections, typed by `Paths`. An operation runs to its end before anything else does, and its
 * events follow when all of it is written: nobody waits for a lock, and nobody sees half a change.
 */
export class State<Paths> {
  readonly events = new Emitter<StateEvents>();
  @observableRef accessor cache: Bag;
  #lifetime = new AbortController();
  /** The events of operations that listeners start come after those that are waiting already. */
  readonly #waiting: [kind: ChangeKind, path: string, value: unknown][] = [];
  #isAnnouncing = false;

  constructor(readonly settings: StateSettings<Paths>) {
    this.cache = this.#createCache();
  }

  /** Aborted when the present values are dropped. */
  get dropped(): AbortSignal {
    return this.#lifetime.signal;
  }

  /** Returns every value to its default. */
  @action
  initCache(): void {
    this.#lifetime.abort();
    this.#lifetime = new AbortController();
    this.cache.destroy();
    this.cache = this.#createCache();
    this.events.fire("vexo_cache_cleared");
    this.events.fire("vexo_cache_initialised");
  }

  /** What is read is the stored object itself: change it only by writing another. */
  getItem<K extends Key<Paths>>(key: K): Paths[K];
  getItem<K extends Key<Paths>>(key: K, id: string): Item<Paths[K]> | undefined;
  getItem(key: string, id?: string): unknown {
    return this.cache.getItem(key, id);
  }

  /** The id under which a value would be kept; nothing for a key without items. */
  getId<K extends Key<Paths>>(key: K, value: Item<Paths[K]>): string | undefined {
    return this.settings.actions?.[key]?.getId(value);
  }

  hasItem(key: Key<Paths>, id?: string): boolean {
    return this.cache.hasItem(key, id);
  }

  setItem<K extends Key<Paths>>(key: K, value: Item<Paths[K]>, id?: string): Item<Paths[K]> | null {
    return this.doOperation((operation) => operation.setItem(key, value, id));
  }

  setItems<K extends Key<Paths>>(key: K, items: readonly Item<Paths[K]>[]): void {
    this.doOperation((operation) => operation.setItems(key, items));
  }

  removeItem(key: Key<Paths>, id?: string): void {
    this.doOperation((operation) => operation.removeItem(key, id));
  }

  /** Makes several writes one change. */
  @action
  doOperation<T>(work: (operation: Operation<Paths>) => T): T {
    const operation = new Operation(this.cache, this.settings.actions ?? {});
    const result = work(operation);
    operation.flush();
    this.#announce();
    return result;
  }

  #createCache(): Bag {
    const bag = new Bag(this.settings.defaults);
    bag.attachTo(Root, this.settings.namespace);
    for (const kind of changeKinds)
      bag.events.on(kind, (path, value) => this.#waiting.push([kind, path, value]));
    return bag;
  }

  #announce(): void {
    if (this.#isAnnouncing) return;
    this.#isAnnouncing = true;
    try {
      for (const [kind, path, value] of this.#waiting) this.events.fire(kind, path, value);
    } finally {
      this.#waiting.length = 0;
      this.#isAnnouncing = false;
    }
  }
}
