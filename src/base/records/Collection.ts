import { observable, observableRef, runInAction } from "mobx";
import { inPortions, nextTask } from "../../platform/inPortions";
import { reportFailure } from "../events/reportFailure";
import { isUnanswered, RequestError } from "../transfer/http";
import { applyChange } from "../values/applyChange";
import type { Entity, Reason } from "./Entity";
import { needsWriting } from "./needsWriting";
import { RecordList, type RecordListOptions } from "./RecordList";
import type { RecordClass } from "./record";
import { registerCollection } from "./registry";
import type { ReadRequest, Storage } from "./Storage";
import { forgetShared, recordFor } from "./sharedRecords";
import { UnsentRecords } from "./UnsentRecords";
import { WriteQueue } from "./WriteQueue";

type Row = Record<string, unknown>;

// In records.
const LONG_LIST = 1000;
const PORTION = 100;

export interface CollectionOptions<R extends Entity> extends RecordListOptions<R> {
  /** A collection with an id is registered: `collectionById("Tags")` finds it. */
  id?: string;
  storage?: Storage<R>;
  /** Which of the storage's rows are this collection's. The others are neither loaded nor touched. */
  owns?: (row: Row) => boolean;
  /** Every addition, change and removal is written at once; otherwise only on `save`. */
  writesAtOnce?: boolean;
  /** Ends the collection, which lets go of its records then: the signal of the screen that it belongs to. */
  until?: AbortSignal;
}

export interface LoadOptions extends ReadRequest {
  /** Reads only when the writes that are under way have ended, so that the result holds them. */
  afterWrites?: boolean;
  /** Adds to the content, replacing by id, in place of replacing it. */
  add?: boolean;
}

/** A load under way. Its answer may be older than what was stored since it began. */
interface Load<R> {
  readonly add: boolean;
  /** The ids of what was deleted. */
  readonly erased: Set<string>;
  /** What the storage hadn't got before. */
  readonly created: Set<R>;
  /** The names of the fields that have a newer value. */
  readonly changed: Map<R, Set<string>>;
}

interface BuildOptions<R> {
  whole: boolean;
  /** The load that the rows come from. */
  from?: Load<R>;
}

/** Live records of one class, loaded from a storage and written to it. Without one, they are in memory only. */
export class Collection<R extends Entity> extends RecordList<R> {
  readonly id: string | undefined;
  readonly storage: Storage<R> | undefined;
  readonly writesAtOnce: boolean;

  /** The last load succeeded. */
  @observable accessor isLoaded = false;
  @observable accessor isLoading = false;
  /** How many records the storage has in all, when it says so. */
  @observable accessor total: number | undefined;
  /** Parameters of the last load. */
  @observableRef accessor lastParams: Row | undefined;

  readonly #owns: CollectionOptions<R>["owns"];
  readonly #writes: WriteQueue<R>;
  /** For collections that write to a server at once. */
  readonly #unsent: UnsentRecords<R> | undefined;
  /** Loads under way whose results are still wanted. */
  readonly #loads = new Set<Load<R>>();
  /** Records whose deletion is under way, or waits for the line. */
  readonly #erasing = new Set<R>();
  #writingPaused = 0;

  constructor(Class: RecordClass<R>, options: CollectionOptions<R> = {}) {
    super(Class, options);
    this.id = options.id;
    this.storage = options.storage;
    this.writesAtOnce = options.writesAtOnce ?? false;
    this.#owns = options.owns;
    this.#writes = new WriteQueue<R>(options.storage);
    if (this.writesAtOnce) {
      if (!options.storage?.keepsInvalid)
        this.#unsent = new UnsentRecords<R>({
          isErased: (record) => this.#erasing.has(record as R),
          send: (record) => this.#sendAgain(record),
        });
      this.#writeAtOnce();
    }
    if (options.id) registerCollection(options.id, this);
    // An older state held here would replace the newer one with the next change.
    options.storage?.followOtherTabs?.((row) => {
      this.find(String(row[Class.settings.id]))?.load(row, { whole: true });
    });
    options.until?.addEventListener("abort", () => this.reset(), { once: true });
  }

  /** Reads what was read last as it is by now, with all that this device has changed. */
  reload(options?: Pick<LoadOptions, "silent">): Promise<readonly R[]> {
    return this.load({ ...options, params: this.lastParams, afterWrites: true });
  }

  /** Reads from the storage. A reload is never a removal: nothing is deleted anywhere. */
  async load({ add = false, afterWrites, ...request }: LoadOptions = {}): Promise<readonly R[]> {
    if (!this.storage) return this.list;
    const created = this.#writes.busyRecords.filter((record) => record.isNew);
    const load: Load<R> = {
      add,
      erased: new Set(idsOf([...this.#erasing])),
      created: new Set(created),
      changed: new Map(),
    };
    if (!add) this.#dropReplacingLoads(); // their results come too late
    this.#loads.add(load);
    this.lastParams = request.params;
    this.isLoading = true;
    try {
      if (afterWrites) await this.#writes.ended();
      const { data, total } = await this.storage.read(request);
      const rows = this.#owns ? data.filter(this.#owns) : data;
      const options = { whole: !add, from: load };
      const isWanted = () => this.#loads.has(load);
      const built = rows.length > LONG_LIST ? await this.buildInPortions(rows, options, isWanted) : undefined;
      if (this.#loads.delete(load))
        this.batch(() => {
          const records = built ?? this.build(rows, options);
          const present = records.filter((record) => !this.#isErased(record, load));
          this.total = total && total - (records.length - present.length);
          this.#show(present, options);
        });
      return this.list;
    } catch (error) {
      if (this.#loads.delete(load)) this.#endLoad(false);
      throw error;
    }
  }

  /** Takes data as if the storage had returned them. */
  loadData(data: readonly Row[], { add = false }: { add?: boolean } = {}): void {
    const options = { whole: !add };
    this.batch(() => this.#show(this.build(data, options), options));
  }

  /** Empties the collection as if it had never been loaded. No deletion is ever sent. */
  reset(): void {
    this.#loads.clear();
    this.batch(() => {
      if (this.isLoading) this.events.fire("load", false, []); // who waits for it must not wait for ever
      const records = this.list.slice();
      // A shared collection gets them back when the same user loads it again.
      if (this.id) for (const record of this.unsent) this.#unsent?.keep(record, { isRefused: false });
      this.replaceAll([]);
      for (const record of records) if (!record.holders.length) forgetShared(record);
      this.isLoaded = false;
      this.isLoading = false;
      this.total = undefined;
      this.lastParams = undefined;
      if (records.length) this.events.fire("clear", records);
    });
  }

  /** Creates or updates one record in the storage. */
  save(record: R): Promise<void> {
    if (record.isNew) for (const load of this.#loads) load.created.add(record);
    return this.#writes.save(record);
  }

  /** The records that the storage has, once the writes that are under way have ended. */
  async savedRecords(): Promise<R[]> {
    await this.#writes.ended();
    return this.list.filter((record) => !record.isNew);
  }

  /** Records with changes that were to be written at once, and that the storage has neither got nor is getting. */
  get unsent(): R[] {
    if (!this.#unsent) return [];
    const failed = new Set(this.#unsent.records);
    return this.list.filter(
      (record) => (record.isChanged || failed.has(record)) && !this.#writes.isBusyWith(record),
    );
  }

  /**
   * Returns what takes back the changes that are unsent now. The storage is told where it may have got them: an answer was
   * lost, or the line returned while the user was asked.
   */
  noteUnsent(): () => void {
    const unsent = this.unsent.map((record) => {
      const changes = record.changedFields.map((name) => {
        return { name, typed: record.get(name), saved: record.savedValue(name) };
      });
      return { record, wasNew: record.isNew, changes };
    });
    return () => {
      for (const { record, wasNew, changes } of unsent) {
        const values = changes.map((change) => [change.name, withoutChange(record.get(change.name), change)]);
        if (wasNew) this.remove(record, "edit");
        else record.setByName(Object.fromEntries(values), "edit");
      }
    };
  }

  /** Deletes what was removed, and saves every new or changed record that is valid. */
  async saveAll(): Promise<void> {
    const open = this.list.filter((record) => (record.isNew || record.isChanged) && this.#maySave(record));
    const { removed } = this;
    await this.saveList(() =>
      Promise.all([
        ...removed.map((record) => this.#erase(record)),
        ...open.map((record) => this.save(record)),
      ]),
    );
  }

  /** Deletes one record from the storage, then from the collection. */
  async erase(record: R): Promise<void> {
    const isListed = record.holders.includes(this);
    await this.#erase(record);
    if (isListed) this.remove(record, "commit");
  }

  override remove(records: R | readonly R[], reason: Reason = "program"): void {
    if (reason === "commit" && this.#loads.size)
      this.#noteErased(Array.isArray(records) ? records : [records as R]);
    super.remove(records, reason);
  }

  override recordChanged(record: Entity, names: readonly string[], reason: Reason): void {
    const isStored = reason === "commit" || reason === "load";
    if (isStored) for (const load of this.#loads) noteChanged(load, record as R, names);
    super.recordChanged(record, names, reason);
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
  override get writesNow(): boolean {
    return this.writesAtOnce && !this.#writingPaused;
  }

  /** The records for loaded rows: those known already stay the same objects. */
  protected build(rows: readonly Row[], options: BuildOptions<R>): readonly R[] {
    return rows.map((row) => this.recordFor(row, options));
  }

  /** The same for a long list, so that the page responds meanwhile. Ends early when nobody wants the records any more. */
  protected async buildInPortions(
    rows: readonly Row[],
    options: BuildOptions<R>,
    isWanted: () => boolean,
  ): Promise<readonly R[]> {
    await nextTask(); // what has read the rows, and what shows the records, is long work by itself
    const records: R[] = [];
    const places = Array.from({ length: Math.ceil(rows.length / PORTION) }, (_, index) => index * PORTION);
    await inPortions(places, (place) => {
      if (isWanted())
        this.batch(() => records.push(...this.build(rows.slice(place, place + PORTION), options)));
    });
    await nextTask();
    return records;
  }

  protected recordFor(row: Row, { whole, from }: BuildOptions<R>): R {
    const id = row[this.Class.settings.id];
    const known = this.list.length > 0 ? this.find(String(id)) : undefined;
    return recordFor(this.Class, row, {
      known: known ?? this.#unsent?.find(String(id)),
      whole,
      except: known && from?.changed.get(known),
    });
  }

  async #erase(record: R): Promise<void> {
    this.#noteErased([record]);
    this.#erasing.add(record); // a list that is asked for meanwhile may still have it
    try {
      await this.#writes.erase(record);
      this.#unsent?.drop(record);
    } finally {
      this.#erasing.delete(record);
    }
  }

  #noteErased(records: readonly R[]): void {
    for (const { erased } of this.#loads) for (const id of idsOf(records)) erased.add(id);
  }

  /** One whose deletion has failed is listed again. */
  #isErased(record: R, { erased }: Load<R>): boolean {
    const id = record.getId() ?? "";
    return erased.has(id) && !this.find(id);
  }

  #show(records: readonly R[], { whole, from }: BuildOptions<R>): void {
    if (whole) this.#replaceSaved(records, from?.created);
    else this.insert(this.list.length, records, "load");
    this.#unsent?.changeOwner();
    this.#endLoad(true);
  }

  #dropReplacingLoads(): void {
    for (const load of this.#loads) if (!load.add) this.#loads.delete(load);
  }

  #endLoad(success: boolean): void {
    runInAction(() => {
      this.isLoading = this.#loads.size > 0;
      this.isLoaded = success;
    });
    this.events.fire("load", success, success ? this.list : []);
  }

  /** The storage's records come in place of the former ones. New ones that it hadn't got stay, also while they are typed. */
  #replaceSaved(records: readonly R[], created?: ReadonlySet<R>): void {
    const loaded = new Set(records);
    const others = this.list.filter((record) => !loaded.has(record));
    const isKept = (record: R) =>
      record.isNew ? created || this.#unsent || this.#writes.isBusyWith(record) : created?.has(record);
    // Deleted by somebody else.
    for (const record of others) if (!record.isNew && !isKept(record)) this.#unsent?.drop(record);
    const unsent = this.id ? (this.#unsent?.records ?? []) : [];
    this.replaceAll([...records, ...[...others, ...unsent].filter(isKept)]);
  }

  #sendAgain(record: R): void {
    if (this.#writes.isBusyWith(record)) return;
    void (this.#erasing.has(record) ? this.#eraseNow(record, true) : this.#writeNow(record));
  }

  /** What fails for want of a line, a server or a session is sent again when they are back. */
  async #writeNow(record: R): Promise<void> {
    try {
      await this.save(record);
    } catch (error) {
      const isRefused = !mayArriveLater(error);
      // Left there, it would keep the record's next changes from being stored, too.
      if (isForbidden(error) && !record.isNew && !this.#writes.isBusyWith(record)) record.reject();
      if (record.isNew || record.isChanged) this.#unsent?.keep(record, { isRefused });
      reportFailure(error);
      // Perhaps because of what others have changed or deleted meanwhile.
      if (isRefused && error instanceof RequestError && this.isLoaded && !this.isLoading)
        await this.reload({ silent: true }).catch(() => undefined);
    }
  }

  /**
   * A record whose deletion fails is listed again, with its changes. A new one was perhaps never stored: it stays away, and
   * its deletion waits for the line.
   */
  async #eraseNow(record: R, wasNew: boolean, place = this.list.length): Promise<void> {
    try {
      await this.#erase(record);
    } catch (error) {
      if (wasNew && this.#unsent && mayArriveLater(error)) {
        this.#erasing.add(record);
        this.#unsent.keep(record, { isRefused: false });
      } else {
        this.insert(place, [record], "reject");
        this.#unsent?.recordChanged(record); // a save before the deletion may have succeeded
      }
      reportFailure(error);
    }
  }

  /** Writes what user and program add, change and remove, each record once for a batch of changes. */
  #writeAtOnce(): void {
    const { events } = this;
    const changed = new Set<R>();
    const isWritten = (reason: Reason) => needsWriting(reason) && this.writesNow;

    events.on("add", (records, _index, reason) => {
      if (isWritten(reason)) for (const record of records) changed.add(record);
    });
    events.on("update", (record, _names, reason) => {
      if (isWritten(reason)) changed.add(record);
    });
    events.on("remove", (records, reason, places) => {
      for (const [index, record] of records.entries()) {
        changed.delete(record);
        if (isWritten(reason)) void this.#eraseNow(record, record.isNew, places[index]);
        else this.#unsent?.drop(record);
      }
    });
    events.on("change", () => {
      const open = [...changed].filter((record) => this.#maySave(record));
      changed.clear();
      for (const record of open) void this.#writeNow(record);
    });
  }

  #maySave(record: R): boolean {
    return record.isValid || Boolean(this.storage?.keepsInvalid);
  }
}

function idsOf(records: readonly Entity[]): string[] {
  return records.flatMap((record) => record.getId() ?? []);
}

/** A value without the user's change. Once it has become another, that is a colleague's, and stays. */
function withoutChange(present: unknown, { typed, saved }: { typed: unknown; saved: unknown }): unknown {
  if (present === typed) return saved;
  return Array.isArray(present) ? applyChange(present, typed, saved) : present;
}

function noteChanged<R>({ changed }: Load<R>, record: R, names: readonly string[]): void {
  changed.set(record, new Set([...(changed.get(record) ?? []), ...names]));
}

/** Whether the user has no right to the change. */
function isForbidden(error: unknown): boolean {
  return error instanceof RequestError && error.status === 403;
}

/** Whether a failed request says nothing of the change itself, which never reached the server or had no session. */
function mayArriveLater(error: unknown): boolean {
  if (!error) return true; // held back, because somebody else has signed in
  return isUnanswered(error) || (error instanceof RequestError && error.status === 401);
}
