import { computed, observable, runInAction } from "mobx";
import { Emitter } from "../Emitter";
import type { CollectionEvents } from "./CollectionEvents";
import type { Entity, Reason, RecordHolder } from "./Entity";
import { isOwnDoing } from "./isOwnDoing";
import { RecordIndex } from "./RecordIndex";
import type { RecordClass } from "./record";
import { registerCollection } from "./registry";
import type { ReadRequest, Storage } from "./Storage";
import { forgetShared, share, sharedRecord } from "./sharedRecords";
import { type Filter, type Sorter, View } from "./View";
import { WriteQueue } from "./WriteQueue";
import { writeAtOnce } from "./writeAtOnce";

type Row = Record<string, unknown>;

export interface CollectionOptions<R extends Entity> {
  /** A collection with an id is registered: `collectionById("Tags")` finds it. */
  id?: string;
  storage?: Storage<R>;
  /** Every addition, change and removal is written at once; otherwise only on `save`. */
  writesAtOnce?: boolean;
  /** Order and filter of what `shown` lists. */
  sort?: readonly Sorter<R>[];
  filter?: Filter<R>;
}

export interface LoadOptions extends ReadRequest {
  /** Adds to the content, replacing by id, in place of replacing it. */
  add?: boolean;
}

/** Live records of one class, in the order of their source. */
export class Collection<R extends Entity> implements RecordHolder {
  readonly id: string | undefined;
  readonly storage: Storage<R> | undefined;
  readonly writesAtOnce: boolean;
  readonly events = new Emitter<CollectionEvents<R>>();
  /** The collection as its users see it: filtered and sorted. */
  readonly view: View<R>;

  /** The last load succeeded. */
  @observable accessor isLoaded = false;
  @observable accessor isLoading = false;
  /** How many records the storage has in all, when it told. */
  @observable accessor total: number | undefined;
  /** Parameters of the last load. */
  lastParams: Row | undefined;

  readonly #records = observable.array<R>([], { deep: false });
  readonly #index = new RecordIndex<R>();
  readonly #writes: WriteQueue<R>;
  /** The list as last loaded or saved, once it differs from that without having been written. */
  #savedList: readonly R[] | undefined;
  /** Loads under way whose answers are still wanted. */
  readonly #loads = new Set<{ add: boolean }>();
  #writingPaused = 0;
  #batches = 0;
  #changedInBatch = false;

  constructor(
    readonly Class: RecordClass<R>,
    options: CollectionOptions<R> = {},
  ) {
    this.id = options.id;
    this.storage = options.storage;
    this.writesAtOnce = options.writesAtOnce ?? false;
    this.view = new View<R>(this, options);
    this.#writes = new WriteQueue<R>(options.storage);
    if (this.writesAtOnce) writeAtOnce(this);
    if (options.id) registerCollection(options.id, this);
  }

  /** All records, those that `view` hides included. */
  get records(): readonly R[] {
    return this.list;
  }

  protected get list(): readonly R[] {
    return this.#records;
  }

  /** What `view` shows. */
  @computed get shown(): readonly R[] {
    return this.view.records;
  }

  /** Looks among all records. */
  find(id: string | undefined): R | undefined {
    void this.#records.length; // whoever asks hears of additions and removals
    return id === undefined ? undefined : this.#index.find(id);
  }

  findBy<K extends keyof R>(name: K, value: R[K]): R | undefined {
    return this.#records.find((record) => record[name] === value);
  }

  /** A record's place among all records, whatever is shown and in which order; -1 for none. */
  indexOf(record: R): number {
    return this.#places.get(record) ?? -1;
  }

  // Kept while nobody observes it, too: formulas ask for the place of row after row.
  @computed({ keepAlive: true }) get #places(): ReadonlyMap<R, number> {
    return new Map(this.#records.map((record, index) => [record, index]));
  }

  add(...records: R[]): void {
    this.insert(this.#records.length, records);
  }

  insert(index: number, records: readonly R[], reason: Reason = "program"): void {
    const added = records.filter((record) => !record.holders.includes(this));
    if (!added.length) return;
    this.batch(() => {
      if (isOwnDoing(reason)) this.#keepSavedList();
      this.#records.splice(index, 0, ...added);
      for (const record of added) this.#take(record);
      this.events.fire("add", added, index, reason);
      this.#changedInBatch = true;
    });
  }

  /** Removes for good: what was written before is deleted, too, at once or with the next `saveAll`. */
  remove(records: R | readonly R[], reason: Reason = "program"): void {
    const given = new Set<R>(Array.isArray(records) ? records : [records as R]);
    const removed = this.#records.filter((record) => given.has(record));
    if (!removed.length) return;
    const places = removed.map((record) => this.#places.get(record) ?? 0);
    this.batch(() => {
      if (isOwnDoing(reason)) this.#keepSavedList();
      this.#records.replace(this.#records.filter((record) => !given.has(record)));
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

  /** Reads from the storage. A reload is never a removal: nothing is deleted anywhere. */
  async load({ add = false, ...request }: LoadOptions = {}): Promise<readonly R[]> {
    if (!this.storage) return this.#records;
    const load = { add };
    if (!add) this.#dropReplacingLoads(); // their answers come too late
    this.#loads.add(load);
    this.lastParams = request.params;
    runInAction(() => {
      this.isLoading = true;
    });
    try {
      const { data, total } = await this.storage.read(request);
      if (this.#loads.delete(load)) {
        runInAction(() => {
          this.total = total;
          this.loadData(data, { add });
        });
      }
      return this.#records;
    } catch (error) {
      if (this.#loads.delete(load)) this.#endLoad(false);
      throw error;
    }
  }

  /** Takes data as if the storage had answered it. */
  loadData(data: readonly Row[], { add = false }: { add?: boolean } = {}): void {
    this.batch(() => {
      const records = this.build(data, { whole: !add });
      if (add) this.insert(this.#records.length, records, "load");
      else this.#replace([...records, ...this.#records.filter((record) => this.#isBeingCreated(record))]);
      this.#endLoad(true);
    });
  }

  /** Empties the collection as if it had never been loaded. No deletion is ever sent. */
  reset(): void {
    this.#loads.clear();
    this.batch(() => {
      const records = this.#records.slice();
      this.#replace([]);
      for (const record of records) forgetShared(record);
      this.isLoaded = false;
      this.isLoading = false;
      this.total = undefined;
      this.lastParams = undefined;
      if (records.length) this.events.fire("clear", records);
    });
  }

  /** Creates or updates one record in the storage. */
  save(record: R): Promise<void> {
    return this.#writes.save(record);
  }

  /** Deletes what was removed, and saves every new or changed record that is valid. */
  async saveAll(): Promise<void> {
    const open = this.#records.filter(
      (record) => (record.isNew || record.isChanged) && this.#maySave(record),
    );
    const removed = this.removed;
    await Promise.all([
      ...removed.map((record) => this.#writes.erase(record)),
      ...open.map((record) => this.save(record)),
    ]);
    this.#savedList = undefined;
  }

  /** Deletes one record from the storage, then from the collection. */
  async erase(record: R): Promise<void> {
    const isListed = record.holders.includes(this);
    await this.#writes.erase(record);
    if (isListed) this.remove(record, "commit");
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
      this.#replace([...saved, ...this.#records]);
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

  /** Changes made inside reach the storage only with a later save. */
  withoutWriting<T>(work: () => T): T {
    this.#writingPaused += 1;
    try {
      return work();
    } finally {
      this.#writingPaused -= 1;
    }
  }

  /** Changes are written at once at the moment. */
  get writesNow(): boolean {
    return this.writesAtOnce && !this.#writingPaused;
  }

  recordChanged(record: Entity, names: readonly string[], reason: Reason): void {
    const changed = record as R;
    this.batch(() => {
      if (names.includes(this.Class.settings.id)) this.#idChanged(changed, reason);
      this.events.fire("update", changed, names, reason);
      this.#changedInBatch = true;
    });
  }

  /** The records for loaded rows: those known already stay the same objects. */
  protected build(rows: readonly Row[], { whole }: { whole: boolean }): readonly R[] {
    return rows.map((row) => this.recordFor(row, { whole }));
  }

  protected recordFor(row: Row, { whole }: { whole: boolean }): R {
    const id = row[this.Class.settings.id];
    const known = this.#index.find(String(id)) ?? sharedRecord(this.Class, id);
    const record = known ?? new this.Class();
    record.load(row, { whole: whole && Boolean(known) });
    return record;
  }

  #replace(records: readonly R[]): void {
    const kept = new Set(records);
    for (const record of this.#records) if (!kept.has(record)) this.#release(record);
    this.#records.replace([...kept]);
    for (const record of kept) this.#take(record);
    this.#savedList = undefined;
    this.#changedInBatch = true;
  }

  #dropReplacingLoads(): void {
    for (const load of this.#loads) if (!load.add) this.#loads.delete(load);
  }

  #endLoad(success: boolean): void {
    runInAction(() => {
      this.isLoading = this.#loads.size > 0;
      this.isLoaded = success;
    });
    this.events.fire("load", success, success ? this.#records : []);
  }

  #take(record: R): void {
    record.heldBy(this);
    this.#index.put(record);
    share(record);
  }

  #release(record: R): void {
    record.releasedBy(this);
    this.#index.delete(record);
  }

  /** A record that has just got its id may have come by a load, too: the one that the user sees stays. */
  #idChanged(record: R, reason: Reason): void {
    const twin = this.#index.put(record);
    if (twin && reason === "load") {
      this.remove(twin, "load");
      this.#index.put(record);
    }
    share(record);
  }

  #keepSavedList(): void {
    if (!this.writesNow) this.#savedList ??= this.#records.slice();
  }

  #isBeingCreated(record: R): boolean {
    return record.isNew && this.#writes.isBusyWith(record);
  }

  #maySave(record: R): boolean {
    return record.isValid || Boolean(this.storage?.keepsInvalid);
  }
}
