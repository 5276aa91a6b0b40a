import { computed, observable, runInAction } from "mobx";
import { Emitter } from "../Emitter";
import type { Entity, Reason, RecordHolder } from "./Entity";
import type { RecordClass } from "./record";
import { registerCollection } from "./registry";
import type { ReadRequest, Storage } from "./Storage";
import { forgetShared, share, sharedRecord } from "./sharedRecords";
import { type Filter, type Sorter, View } from "./View";
import { reportFailure, WriteQueue } from "./WriteQueue";

export interface CollectionEvents<R> {
  /** A load has ended; false for one that failed. */
  load: [success: boolean, records: readonly R[]];
  add: [records: readonly R[], index: number, reason: Reason];
  remove: [records: readonly R[], reason: Reason];
  update: [record: R, names: readonly string[], reason: Reason];
  /** Emptied without removing: nothing is deleted anywhere. */
  clear: [records: readonly R[]];
  /** Once after any of these, and once after a batch of them. */
  change: [];
}

export interface CollectionOptions<R extends Entity> {
  /** A collection with an id is registered: `collection("Tags")` finds it. */
  id?: string;
  storage?: Storage<R>;
  /** Every addition, change and removal is written at once; otherwise only on `save`. */
  writesAtOnce?: boolean;
  /** Order and filter of what `shown` lists. */
  sort?: readonly Sorter<R>[];
  filter?: Filter<R>;
}

export interface LoadOptions extends Omit<ReadRequest, "id"> {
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
  lastParams: Record<string, unknown> | undefined;

  readonly #records = observable.array<R>([], { deep: false });
  readonly #byId = new Map<string, R>();
  readonly #ids = new Map<R, string>();
  #writingPaused = 0;
  #batches = 0;
  #changedInBatch = false;
  #loads = 0;
  readonly #writes: WriteQueue<R>;

  constructor(
    readonly Class: RecordClass<R>,
    options: CollectionOptions<R> = {},
  ) {
    this.id = options.id;
    this.storage = options.storage;
    this.writesAtOnce = options.writesAtOnce ?? false;
    this.view = new View<R>(this, options);
    this.#writes = new WriteQueue<R>(options.storage);
    if (options.id) registerCollection(options.id, this);
  }

  /** All records, those that `view` hides included. */
  get records(): readonly R[] {
    return this.#records;
  }

  /** What `view` shows. */
  @computed get shown(): readonly R[] {
    return this.view.records;
  }

  /** Looks among all records. */
  find(id: string | undefined): R | undefined {
    void this.#records.length; // whoever asks hears of additions and removals
    return id === undefined ? undefined : this.#byId.get(id);
  }

  findBy<K extends keyof R>(name: K, value: R[K]): R | undefined {
    return this.#records.find((record) => record[name] === value);
  }

  add(...records: R[]): void {
    this.insert(this.#records.length, records);
  }

  insert(index: number, records: readonly R[], reason: Reason = "program"): void {
    const added = records.filter((record) => !this.#holds(record));
    if (!added.length) return;
    this.batch(() => {
      this.#records.splice(index, 0, ...added);
      for (const record of added) this.#take(record);
      this.events.fire("add", added, index, reason);
      this.#noteChange();
      if (reason !== "load") for (const record of added) this.#writeAtOnce(record);
    });
  }

  /** Removes for good: what was written before is deleted, too. */
  remove(records: R | readonly R[], reason: Reason = "program"): void {
    const given = new Set<R>(Array.isArray(records) ? records : [records as R]);
    const removed = this.#records.filter((record) => given.has(record));
    if (!removed.length) return;
    const places = new Map(this.#records.map((record, index) => [record, index]));
    this.batch(() => {
      this.#records.replace(this.#records.filter((record) => !given.has(record)));
      for (const record of removed) this.#release(record);
      this.events.fire("remove", removed, reason);
      this.#noteChange();
      for (const record of removed) this.#eraseAtOnce(record, places.get(record) ?? 0);
    });
  }

  /** Moves records to another place of the source. */
  move(records: readonly R[], index: number): void {
    const moved = new Set(records);
    this.batch(() => {
      const before = this.#records.slice(0, index).filter((record) => !moved.has(record));
      const after = this.#records.slice(index).filter((record) => !moved.has(record));
      this.#records.replace([...before, ...records, ...after]);
      this.#noteChange();
    });
  }

  /** Reads from the storage. A reload is never a removal: nothing is deleted anywhere. */
  async load(options: LoadOptions = {}): Promise<readonly R[]> {
    if (!this.storage) return this.#records;
    const turn = ++this.#loads;
    const { add, ...request } = options;
    runInAction(() => {
      this.isLoading = true;
    });
    this.lastParams = request.params;
    try {
      const { data, total } = await this.storage.read(request);
      if (turn !== this.#loads) return this.#records; // a later load or a reset has taken over
      this.loadData(data, { add });
      runInAction(() => {
        this.total = total;
      });
      return this.#records;
    } catch (error) {
      if (turn === this.#loads) this.#endLoad(false);
      throw error;
    }
  }

  /** Takes data as if the storage had answered it. */
  loadData(data: readonly Record<string, unknown>[], { add = false }: { add?: boolean } = {}): void {
    this.batch(() => {
      const records = data.map((row) => this.#recordFor(row));
      if (add) this.insert(this.#records.length, records, "load");
      else this.#replace(records);
      this.#endLoad(true);
    });
  }

  /** Empties the collection as if it had never been loaded. No deletion is ever sent. */
  reset(): void {
    this.#loads += 1;
    this.batch(() => {
      const records = this.#records.slice();
      this.#replace([]);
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

  /** Saves every new or changed record that is valid. */
  async saveAll(): Promise<void> {
    const open = this.#records.filter((record) => (record.isNew || record.isChanged) && record.isValid);
    await Promise.all(open.map((record) => this.save(record)));
  }

  /** Deletes one record from the storage, then from the collection. */
  async erase(record: R): Promise<void> {
    if (!record.isNew) await this.#writes.erase(record);
    this.withoutWriting(() => this.remove(record));
  }

  commit(): void {
    this.batch(() => {
      for (const record of this.#records) if (record.isChanged || record.isNew) record.commit();
    });
  }

  /** Takes all changes back and drops records that were never saved. */
  reject(): void {
    this.batch(() => {
      this.withoutWriting(() =>
        this.remove(
          this.#records.filter((record) => record.isNew),
          "reject",
        ),
      );
      for (const record of this.#records) if (record.isChanged) record.reject();
    });
  }

  /** Everything done inside is one change. */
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

  recordChanged(record: Entity, names: readonly string[], reason: Reason): void {
    const changed = record as R;
    if (names.includes(this.Class.settings.id) || reason === "load" || reason === "commit")
      this.#index(changed);
    this.events.fire("update", changed, names, reason);
    this.#noteChange();
    if (reason === "edit" || reason === "program") this.#writeAtOnce(changed);
  }

  #recordFor(data: Record<string, unknown>): R {
    const id = data[this.Class.settings.id];
    const known = this.#byId.get(String(id)) ?? sharedRecord(this.Class, id);
    const record = known ?? new this.Class();
    record.load(data);
    return record;
  }

  #replace(records: readonly R[]): void {
    const kept = new Set(records);
    for (const record of this.#records) if (!kept.has(record)) this.#release(record);
    this.#records.replace([...kept]);
    for (const record of kept) this.#take(record);
    this.#noteChange();
  }

  #endLoad(success: boolean): void {
    runInAction(() => {
      this.isLoading = false;
      this.isLoaded = success;
    });
    this.events.fire("load", success, success ? this.#records : []);
  }

  #holds(record: R): boolean {
    return record.holders.includes(this);
  }

  #take(record: R): void {
    record.heldBy(this);
    this.#index(record);
  }

  #release(record: R): void {
    record.releasedBy(this);
    this.#unindex(record);
    forgetShared(record);
  }

  #index(record: R): void {
    const id = record.getId();
    if (this.#ids.get(record) === id) return;
    this.#unindex(record);
    if (id === undefined) return;
    this.#ids.set(record, id);
    if (!this.#byId.has(id)) this.#byId.set(id, record);
    share(record);
  }

  #unindex(record: R): void {
    const id = this.#ids.get(record);
    if (id === undefined) return;
    this.#ids.delete(record);
    if (this.#byId.get(id) === record) this.#byId.delete(id);
  }

  #noteChange(): void {
    if (this.#batches) this.#changedInBatch = true;
    else this.events.fire("change");
  }

  get #mayWrite(): boolean {
    return this.writesAtOnce && !this.#writingPaused;
  }

  #writeAtOnce(record: R): void {
    if (!this.#mayWrite || !(record.isValid || this.storage?.keepsInvalid)) return;
    this.save(record).catch(reportFailure);
  }

  #eraseAtOnce(record: R, place: number): void {
    if (!this.#mayWrite || record.isNew) return;
    this.#writes.erase(record).catch((error) => {
      this.withoutWriting(() => this.insert(place, [record], "reject"));
      reportFailure(error);
    });
  }
}
