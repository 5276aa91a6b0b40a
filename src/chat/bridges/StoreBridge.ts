import { clock, type Timer } from "../../base/dates/clock";
import type { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import { loaded } from "../../base/records/records";
import type { StatefulService } from "../services/StatefulService";

type Item = Record<string, unknown>;
export type CollectionKey = "userChannels" | "messages" | "partners" | "users" | "roles";

const UPDATE_TIMEOUT = 500;

/**
 * Mirrors a collection of the state into records. After a quiet time, a change shows at once; what follows within half
 * a second becomes one update. Emptying never waits.
 */
export class StoreBridge<R extends Entity> {
  /** By id, the latest state of what has changed; undefined for what was removed. */
  readonly #pending = new Map<string, Item | undefined>();
  /** What each record was last filled from. */
  readonly #applied = new WeakMap<R, Item>();
  #timer: Timer | undefined;
  #isDue = false;

  constructor(
    readonly target: Collection<R>,
    readonly service: StatefulService,
    readonly key: CollectionKey,
    readonly until: AbortSignal,
  ) {
    const { changes, state } = service;
    changes.on(`${key}.add`, (item: object) => this.#note(item, true), until);
    changes.on(`${key}.replace`, (item: object) => this.#note(item, true), until);
    changes.on(`${key}.remove`, (item: object) => this.#note(item, false), until);
    changes.on(`${key}.clear`, () => this.#clear(), until);
    state.events.on("vexo_cache_initialised", () => this.#readAll(), until);
    until.addEventListener("abort", () => clock.clearTimeout(this.#timer));
    this.#readAll();
  }

  /** Shows what has changed without waiting: for what the user has just done. */
  flush(): void {
    const added: R[] = [];
    const removed: R[] = [];
    this.target.batch(() => {
      for (const [id, item] of this.#pending) {
        const record = this.target.find(id);
        if (item && record) this.#update(record, item);
        else if (item) added.push(this.#create(item));
        else if (record) removed.push(record);
      }
      this.#pending.clear();
      this.target.remove(removed, "load");
      this.target.insert(this.target.records.length, added, "load");
    });
  }

  #readAll(): void {
    this.#clear();
    for (const item of this.service.state.getItem(this.key)) this.#pending.set(this.#idOf(item), { ...item });
    this.flush();
  }

  #clear(): void {
    this.#pending.clear();
    this.target.reset();
  }

  #note(item: object, isThere: boolean): void {
    this.#pending.set(this.#idOf(item), isThere ? (item as Item) : undefined);
    if (this.#isDue) return;
    this.#isDue = true;
    // The other changes of the same operation come first.
    queueMicrotask(() => this.#endBatch());
  }

  #endBatch(): void {
    this.#isDue = this.#pending.size > 0 && !this.until.aborted;
    if (!this.#isDue) return;
    this.#timer = clock.setTimeout(() => this.#endBatch(), UPDATE_TIMEOUT);
    this.flush();
  }

  #create(item: Item): R {
    const record = loaded(this.target.Class, item);
    this.#applied.set(record, item);
    return record;
  }

  /** The state shares what hasn't changed between an item and its successor: only the rest is read. */
  #update(record: R, item: Item): void {
    const before = this.#applied.get(record) ?? {};
    record.load(Object.fromEntries(Object.entries(item).filter(([name, value]) => value !== before[name])));
    this.#applied.set(record, item);
  }

  #idOf(item: object): string {
    return String(Reflect.get(item, this.target.Class.settings.id));
  }
}
