import { clock, type Timer } from "../dates/clock";
import { raise } from "../events/raise";
import { askBeforeLeaving } from "../page/askBeforeLeaving";
import { whenPageHides } from "../page/whenPageHides";
import { decodeJson } from "../transfer/http";
import { compareValues } from "./compareValues";
import type { Entity } from "./Entity";
import { ensureId } from "./ensureId";
import type { ReadAnswer, ReadRequest, RowOrder, Storage } from "./Storage";
import { reportStorageFailure } from "./storageFailures";

type Row = Record<string, unknown>;

/** Texts by key, on the device. */
export interface TextStore {
  getKeys(): Promise<string[]>;
  getAll(): Promise<Record<string, unknown>>;
  /** The texts of those keys that are present. */
  getRange(keys: readonly string[]): Promise<Record<string, unknown>>;
  getItem(key: string): Promise<unknown>;
  setItem(key: string, value: string): Promise<unknown>;
  removeItem(key: string): Promise<unknown>;
  clear(): Promise<unknown>;
}

/** The member of each entry that holds the record's id. */
const ID_FIELD = "id";
/** Changes within this time are written together, in milliseconds. */
const HOLD = 20;

/**
 * Keeps records as texts in an asynchronous store. Nobody waits for a write: a record counts as saved at once,
 * and whoever reads sees it. Of several requests for one record only the latest is carried out.
 */
export class AsyncWebStorage<R extends Entity> implements Storage<R> {
  readonly keepsInvalid = true;
  /** What each key shall hold, as far as the store doesn't hold it yet; nothing for an entry to be removed. */
  readonly #open = new Map<string, Row | undefined>();
  /** An entry keeps its first key, even if its record's id changes. */
  readonly #keys = new Map<string, string>();
  #last: Promise<unknown> = Promise.resolve();
  #timer: Timer | undefined;
  /** Keys of what the store had no room for. */
  readonly #refused = new Set<string>();

  /** Through this channel, the tabs of a browser notify each other of the entries that they have written or removed. */
  constructor(
    readonly store: TextStore,
    readonly otherTabs?: BroadcastChannel,
  ) {
    whenPageHides(() => this.flush());
    askBeforeLeaving(() => this.#refused.size > 0);
  }

  read(request: ReadRequest = {}): Promise<ReadAnswer> {
    return this.#inTurn(async () => {
      const rows = await this.#rows();
      if (request.id === undefined) return select(rows, request);
      const data = rows.filter((row) => String(row[ID_FIELD]) === request.id);
      if (!data.length) throw new Error("Unable to load records");
      return { data, total: data.length };
    });
  }

  /** The rows with these ids. The others, which can be long, aren't touched. */
  readSome(isWanted: (id: string) => boolean): Promise<Row[]> {
    return this.#inTurn(() => this.#rows(isWanted));
  }

  async create(record: R): Promise<void> {
    this.#put(record);
  }

  async update(record: R): Promise<void> {
    this.#put(record);
  }

  async erase(record: R): Promise<void> {
    const id = this.#storedId(record);
    const key = this.#keys.get(id);
    if (key === undefined) return;
    this.#keys.delete(id);
    this.#write(key, undefined);
  }

  /** What is still to be written here replaces what another tab has written or removed. */
  followOtherTabs(written: (row: Row) => void, removed?: (id: string) => void): void {
    this.otherTabs?.addEventListener("message", ({ data: key }: MessageEvent<string>) =>
      this.#inTurn(async () => {
        const text = await this.store.getItem(key);
        if (this.#open.has(key)) return;
        const row = text ? this.#readRow(key, text) : undefined;
        if (row) written(row);
        else if (!text) removed?.(key);
      }).catch(() => undefined),
    );
  }

  /** Ends when the store is empty. Changes made before are not written afterwards. */
  async clear(): Promise<void> {
    for (const state of [this.#open, this.#keys, this.#refused]) state.clear();
    await this.#inTurn(() => this.store.clear());
  }

  /** Writes at once whatever is still to be written. */
  flush(): Promise<void> {
    clock.clearTimeout(this.#timer);
    this.#timer = undefined;
    return this.#inTurn(async () => {
      const removals = [...this.#open.keys()].filter((key) => !this.#open.get(key)); // they make room
      for (const key of new Set([...removals, ...this.#open.keys()])) await this.#writeNow(key);
    });
  }

  #put(record: R): void {
    const id = ensureId(record, () => crypto.randomUUID());
    const before = this.#storedId(record);
    const key = this.#keys.get(before) ?? id;
    this.#keys.delete(before);
    this.#keys.set(id, key);
    this.#write(key, { [ID_FIELD]: id, ...record.toStored() });
    record.commit();
  }

  #storedId(record: R): string {
    return String(record.savedValue(ID_FIELD) ?? "");
  }

  #write(key: string, row: Row | undefined): void {
    this.#open.set(key, row);
    this.#timer ??= clock.setTimeout(() => this.flush(), HOLD);
  }

  /** What the store refuses waits for the next write, unless it has been replaced by then. */
  async #writeNow(key: string): Promise<void> {
    if (!this.#open.has(key)) return;
    const row = this.#open.get(key);
    this.#open.delete(key);
    try {
      if (row) await this.store.setItem(key, JSON.stringify(row));
      else await this.store.removeItem(key);
      this.otherTabs?.postMessage(key);
      this.#refused.delete(key);
    } catch (error) {
      if (!this.#open.has(key)) this.#open.set(key, row);
      if (!this.#refused.size) reportStorageFailure(error);
      this.#refused.add(key);
    }
  }

  /** Reads and writes run one after another; a failure doesn't stop the next. */
  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const running = this.#last.then(work);
    this.#last = running.catch(() => undefined);
    return running;
  }

  async #rows(isWanted?: (key: string) => boolean): Promise<Row[]> {
    const keys = isWanted && (await this.store.getKeys()).filter(isWanted);
    const texts = await (keys ? this.store.getRange(keys) : this.store.getAll());
    for (const [key, row] of this.#open) {
      if (row && isWanted?.(key) !== false) texts[key] = JSON.stringify(row);
      else delete texts[key];
    }
    return Object.entries(texts)
      .map(([key, text]) => this.#readRow(key, text))
      .filter((row) => row !== undefined);
  }

  #readRow(key: string, text: unknown): Row | undefined {
    const row = decodeJson(String(text), true);
    if (row === undefined) raise({ msg: `The stored record "${key}" can't be read.` });
    if (!key || typeof row !== "object" || row === null) return undefined;
    const data: Row = { [ID_FIELD]: key, ...row };
    this.#keys.set(String(data[ID_FIELD]), key);
    return data;
  }
}

function select(rows: Row[], { sort = [], filters = [], start = 0, limit }: ReadRequest): ReadAnswer {
  const accepted = rows
    .sort((a, b) => compareRows(a, b, sort))
    .slice(start)
    .filter((row) => filters.every((accepts) => accepts(row)))
    .slice(0, limit);
  return { data: accepted, total: accepted.length };
}

function compareRows(a: Row, b: Row, sort: readonly RowOrder[]): number {
  for (const { by, descending } of sort) {
    const difference = compareValues(a[by], b[by]);
    if (difference) return descending ? -difference : difference;
  }
  return 0;
}
