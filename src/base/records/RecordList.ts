import { compareShallow, computed, observable, runInAction, untracked } from "mobx";
import { Emitter } from "../events/Emitter";
import type { Entity, Reason, RecordHolder } from "./Entity";
import { needsWriting } from "./needsWriting";
import { RecordIndex } from "./RecordIndex";
import type { RecordClass } from "./record";
import { share } from "./sharedRecords";
import { type Filter, type Sorter, View } from "./View";

export interface RecordListOptions<R extends Entity> {
  /** Order and filter of what `shown` lists. */
  sort?: readonly Sorter<R>[];
  filter?: Filter<R>;
}

/** The events that a collection emits, with their arguments. */
interface CollectionEvents<R> {
  /** A load has ended; false for one that failed. */
  load: [success: boolean, records: readonly R[]];
  add: [records: readonly R[], index: number, reason: Reason];
  /** With the place that each record had. */
  remove: [records: readonly R[], reason: Reason, places: readonly number[]];
  update: [record: R, names: readonly string[], reason: Reason];
  /** Emptied without removing: nothing is deleted anywhere. */
  clear: [records: readonly R[]];
  /** Once after any of these, and once after a batch of them. */
  change: [];
}

/** Live records of one class in memory, in the order of their source. */
export class RecordList<R extends Entity> implements RecordHolder {
  readonly events = new Emitter<CollectionEvents<R>>();

  readonly #viewOptions: RecordListOptions<R>;
  #view: View<R> | undefined;
  readonly #records = observable.array<R>([], { deep: false });
  /** Made when the first record is looked up: a long list is often only shown. */
  #index: RecordIndex<R> | undefined;
  /** The list as last loaded or saved, once it differs from that without having been written. */
  #savedList: readonly R[] | undefined;
  #batches = 0;
  #changedInBatch = false;

  constructor(
    readonly Class: RecordClass<R>,
    options: RecordListOptions<R> = {},
  ) {
    this.#viewOptions = options;
  }

  /** The records as their users see them: filtered and sorted. Most tables of a form never need it. */
  get view(): View<R> {
    this.#view ??= runInAction(() => new View<R>(this, this.#viewOptions));
    return this.#view;
  }

  /** All records, those that `view` hides included. */
  get records(): readonly R[] {
    return this.list;
  }

  protected get list(): readonly R[] {
    return this.#records;
  }

  /** What `view` shows. */
  get shown(): readonly R[] {
    return this.view.records;
  }

  /** Looks among all records. */
  find(id: string | undefined): R | undefined {
    void this.#records.length; // subscribes the caller to additions and removals
    if (id === undefined) return undefined;
    this.#index ??= untracked(() => new RecordIndex(this.#records));
    return this.#index.find(id);
  }

  findBy<K extends keyof R>(name: K, value: R[K]): R | undefined {
    return this.#records.find((record) => record[name] === value);
  }

  /** A record's place among all records, whatever is shown and in which order; -1 for none. */
  indexOf(record: R): number {
    return this.#places.get(record) ?? -1;
  }

  /** Those of the records that this list holds. */
  heldOf(records: readonly R[]): R[] {
    void this.#records.length; // subscribes the caller to additions and removals
    return records.filter(({ holders }) => holders.includes(this));
  }

  // Kept while nobody observes it, too: formulas read the place of row after row.
  @computed({ keepAlive: true }) get #places(): ReadonlyMap<R, number> {
    return new Map(this.#records.map((record, index) => [record, index]));
  }

  add(...records: R[]): void {
    this.insert(this.#records.length, records);
  }

  insert(index: number, records: readonly R[], reason: Reason = "program"): void {
    const added = [...new Set(records)].filter((record) => !record.holders.includes(this));
    if (!added.length) return;
    this.batch(() => {
      if (needsWriting(reason)) this.#keepSavedList();
      this.#records.splice(index, 0, ...added);
      for (const record of added) this.#take(record);
      this.events.fire("add", added, index, reason);
      this.#changedInBatch = true;
    });
  }

  /** Removes for good: what was written before is deleted, too, at once or with the next `saveAll`. */
  remove(records: R | readonly R[], reason: Reason = "program"): void {
    const given = new Set<R>(Array.isArray(records) ? records : [records as R]);
    const all = this.#records.slice();
    const places = [...all.keys()].filter((place) => given.has(all[place]));
    if (!places.length) return;
    const removed = places.map((place) => all[place]);
    this.batch(() => {
      if (needsWriting(reason)) this.#keepSavedList();
      this.#records.replace(all.filter((record) => !given.has(record)));
      for (const record of removed) this.#release(record);
      this.events.fire("remove", removed, reason, places);
      this.#changedInBatch = true;
    });
  }

  /** Moves records to another place of the source. */
  move(records: readonly R[], index: number): void {
    if (!records.length) return;
    const moved = new Set(records);
    this.batch(() => {
      this.#keepSavedList();
      const before = this.#records.slice(0, index).filter((record) => !moved.has(record));
      const after = this.#records.slice(index).filter((record) => !moved.has(record));
      this.#records.replace([...before, ...records, ...after]);
      this.#changedInBatch = true;
    });
  }

  /** Records that the storage still has, and that are to be deleted with the next `saveAll`. */
  get removed(): readonly R[] {
    const gone = this.#savedList?.filter((record) => !record.holders.includes(this) && !record.isNew);
    return gone ?? [];
  }

  /** The list and all its records count as saved. */
  commit(): void {
    this.batch(() => {
      this.#savedList = undefined;
      for (const record of this.#records) record.commit();
    });
  }

  /** Takes all changes back, those of the list included. Records that were never saved go. */
  reject(): void {
    this.batch(() => {
      this.remove(
        this.#records.filter((record) => record.isNew),
        "reject",
      );
      const saved = this.#savedList?.filter((record) => !record.isNew) ?? [];
      this.insert(this.#records.length, saved, "reject");
      this.replaceAll([...saved, ...this.#records]);
      for (const record of this.#records) record.reject();
    });
  }

  /** Everything done inside is one change, and each record is written once. */
  batch<T>(work: () => T): T {
    return runInAction(() => {
      this.#batches += 1;
      try {
        return work();
      } finally {
        this.#batches -= 1;
        if (!this.#batches && this.#changedInBatch) {
          this.#changedInBatch = false;
          this.events.fire("change");
        }
      }
    });
  }

  /** Every change is written as it happens: nothing of it can be taken back. */
  get writesNow(): boolean {
    return false;
  }

  recordChanged(record: Entity, names: readonly string[], reason: Reason): void {
    const changed = record as R;
    this.batch(() => {
      if (names.includes(this.Class.settings.id)) this.#idChanged(changed, reason);
      this.events.fire("update", changed, names, reason);
      this.#changedInBatch = true;
    });
  }

  /** Other records come in place of those that there are. Nothing counts as added or removed. */
  protected replaceAll(records: readonly R[]): void {
    const kept = new Set(records);
    this.#index = undefined;
    for (const record of this.#records.slice()) if (!kept.has(record)) this.#release(record);
    this.#records.replace([...kept]);
    for (const record of kept) this.#take(record);
    this.#savedList = undefined;
    this.#changedInBatch = true;
  }

  /** Runs what saves the list as it is now. What is removed meanwhile is still to be deleted afterwards. */
  protected async saveList(save: () => Promise<unknown>): Promise<void> {
    const before = this.#savedList;
    const list = this.#records.slice();
    await save();
    if (!before || before !== this.#savedList) return; // it had no changes, or has been loaded anew
    this.#savedList = compareShallow(list, this.#records.slice()) ? undefined : list;
  }

  #take(record: R): void {
    record.heldBy(this);
    this.#index?.put(record);
    share(record);
  }

  #release(record: R): void {
    record.releasedBy(this);
    this.#index?.delete(record);
  }

  /** A record that has just got its id may have come by a load, too: the one that the user sees stays. */
  #idChanged(record: R, reason: Reason): void {
    this.#index ??= new RecordIndex(this.#records.filter((other) => other !== record));
    const twin = this.#index.put(record);
    if (twin && reason === "load") {
      this.#records.remove(twin);
      this.#release(twin);
      this.#index.put(record);
    }
    share(record);
  }

  #keepSavedList(): void {
    if (!this.writesNow) this.#savedList ??= this.#records.slice();
  }
}
