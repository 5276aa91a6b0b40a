import { reportFailure } from "../../base/events/reportFailure";
import { Action, type Item } from "./Action";
import type { Bag } from "./Bag";

export type Key<Paths> = keyof Paths & string;
export type Actions<Paths> = { [K in keyof Paths]?: Action<Paths, Item<Paths[K]>> };

interface Change {
  key: string;
  id: string | undefined;
  /** Undefined for a removal. */
  value: unknown;
}

/**
 * One write to a state, with all that follows from it. Its reads see its own writes; the bag gets the last change of
 * each key and item at the end, or nothing if a step throws.
 */
export class Operation<Paths> {
  /** Each runs once when the changes are in the bag, however often it was added. */
  readonly afterwards = new Set<(operation: Operation<Paths>) => void>();
  /** While set, writes notify no listener. */
  disableEvents = false;
  readonly #changes = new Map<string, Change>();
  /** What listeners are being notified of: they can't change it again. */
  readonly #eventLocks = new Set<string>();
  readonly #bag: Bag;
  readonly #actions: Partial<Record<string, Action<Paths>>>;

  constructor(bag: Bag, actions: Actions<Paths>) {
    this.#bag = bag;
    this.#actions = actions;
  }

  /** A whole collection is read as the bag has it, without the items of this operation. */
  getItem<K extends Key<Paths>>(key: K): Paths[K];
  getItem<K extends Key<Paths>>(key: K, id: string | undefined): Item<Paths[K]> | undefined;
  getItem(key: string, id?: string): unknown {
    const change = this.#changes.get(changeKey(key, id));
    return change ? change.value : this.#bag.getItem(key, id);
  }

  hasItem(key: Key<Paths>, id?: string): boolean {
    const change = this.#changes.get(changeKey(key, id));
    return change ? Boolean(change.value) : this.#bag.hasItem(key, id);
  }

  /** Returns what is stored; null when the value was refused. */
  setItem<K extends Key<Paths>>(key: K, value: Item<Paths[K]>, id?: string): Item<Paths[K]> | null;
  setItem(key: Key<Paths>, value: unknown, givenId?: string): unknown {
    if (value === null || value === undefined) return null;
    const action = this.#actions[key] ?? new Action<Paths>();
    const id = givenId ?? action.getId(value);
    if (this.#eventLocks.has(changeKey(key, id))) return null;
    const held = this.getItem(key, id);
    const stored = action.prepare(value, held);
    if (stored === null) return null;
    this.#record({ key, id, value: stored });
    action.spread(this, stored, held);
    return this.getItem(key, id);
  }

  /** Stores a list item by item. One that fails doesn't stop the others. */
  setItems<K extends Key<Paths>>(key: K, items: readonly Item<Paths[K]>[]): void {
    for (const item of items) {
      try {
        this.setItem(key, item);
      } catch (error) {
        reportFailure(error);
      }
    }
  }

  removeItem(key: Key<Paths>, id?: string): void {
    const last = this.#changes.get(changeKey(key, id));
    const isRemoved = last !== undefined && last.value === undefined;
    if (!isRemoved && !this.#eventLocks.has(changeKey(key, id))) this.#record({ key, id, value: undefined });
  }

  /** Writes the changes in the order in which their keys were first changed. */
  flush(): void {
    for (const { key, id, value } of this.#changes.values()) {
      if (value === undefined) this.#bag.removeItem(key, id);
      else this.#bag.setItem(key, value, id);
    }
    this.#changes.clear();
    const steps = [...this.afterwards];
    this.afterwards.clear();
    for (const step of steps) step(this);
    if (steps.length) this.flush();
  }

  #record(change: Change): void {
    const lock = changeKey(change.key, change.id);
    this.#changes.set(lock, change);
    if (this.disableEvents) return;
    this.#eventLocks.add(lock);
    try {
      for (const action of Object.values(this.#actions))
        action?.listeners[change.key as keyof Paths]?.(this, change.value as never);
    } finally {
      this.#eventLocks.delete(lock);
    }
  }
}

function changeKey(key: string, id: string | undefined): string {
  return id === undefined ? key : `${key} ${id}`;
}
