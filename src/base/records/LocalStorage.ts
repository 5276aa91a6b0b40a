import { clock, type Timer } from "../dates/clock";
import { reportFailure } from "../events/reportFailure";
import { askBeforeLeaving } from "../page/askBeforeLeaving";
import { whenPageHides } from "../page/whenPageHides";
import { decodeJson } from "../transfer/http";
import { autoId } from "../values/ids";
import type { Entity } from "./Entity";
import { ensureId } from "./ensureId";
import { Overflow } from "./Overflow";
import type { ReadAnswer, Storage } from "./Storage";
import { reportStorageFailure } from "./storageFailures";

type Data = Record<string, unknown>;

interface Options {
  /** A record that changes again within this many milliseconds is written once, after the last change. */
  hold?: number;
  /**
   * What becomes of a record that finds no room: the user is told ("tell"), it goes to the object database and
   * the user is told only when that fails too ("overflow"), or nobody is bothered with it ("keepQuiet").
   */
  whenFull?: "tell" | "overflow" | "keepQuiet";
}

/** Records that can overflow leave this many characters to those that can't, such as the signed-in user. */
const RESERVE = " ".repeat(20_000);

/**
 * Keeps records in the page's local storage, each in an entry of its own named after the storage and the
 * record's id: "User-1". No list of them is kept, so two tabs never drop each other's records.
 */
export class LocalStorage<R extends Entity> implements Storage<R> {
  readonly keepsInvalid = true;
  readonly #prefix: string;
  readonly #hold: number;
  readonly #isQuiet: boolean;
  readonly #overflow: Overflow | undefined;
  /** Records still to be written, by key, with the timers of those that are being changed. */
  readonly #open = new Map<string, { record: R; timer?: Timer }>();
  /** Why records found no room anywhere, by key. They are written at the next occasion. */
  readonly #refused = new Map<string, unknown>();
  /** Writes to the object database that are under way. */
  readonly #overflowing = new Map<string, Promise<void>>();

  constructor(name: string, { hold = 0, whenFull = "tell" }: Options = {}) {
    this.#prefix = `${name}-`;
    this.#hold = hold;
    this.#isQuiet = whenFull === "keepQuiet";
    this.#overflow = whenFull === "overflow" ? new Overflow(name) : undefined;
    whenPageHides(() => this.flush());
    if (!this.#isQuiet) askBeforeLeaving(() => this.#refused.size + this.#overflowing.size > 0);
  }

  /** One record's data, unless it has overflowed; nothing when there is none, or when it can't be read. */
  find(id: string): Data | undefined {
    this.flush();
    return this.#dataOf(this.#prefix + id);
  }

  /** In the order of their ids, which is the one in which `create` gave them. */
  async read({ id }: { id?: string } = {}): Promise<ReadAnswer> {
    this.flush();
    const overflowed = this.#overflow && (await this.#overflow.read());
    const keys = id === undefined ? this.#keys() : [this.#prefix + id];
    const data = keys.map((key) => this.#dataOf(key, overflowed?.get(key)));
    return { data: data.filter((each) => each !== undefined) };
  }

  async create(record: R): Promise<void> {
    ensureId(record, autoId);
    this.write(record);
  }

  async update(record: R): Promise<void> {
    if (!this.#hold) return this.write(record);
    const key = this.#keyOf(record);
    clock.clearTimeout(this.#open.get(key)?.timer);
    this.#open.set(key, { record, timer: clock.setTimeout(() => this.write(record), this.#hold) });
    record.commit();
  }

  async erase(record: R): Promise<void> {
    const key = this.#keyOf(record);
    // Other tabs learn from the entry's last text what became of the record.
    if (this.#open.has(key)) this.#store(key, textOf(record));
    this.#close(key);
    const dropped = this.#overflow?.drop(key, textOf(record));
    localStorage.removeItem(key);
    await dropped;
    if (this.#refused.size) this.flush(); // there may be room now
    this.#overflow?.handBack((other, text) => this.#takeBack(other, text)).catch(reportFailure);
  }

  async clear(): Promise<void> {
    for (const key of this.#keys()) {
      this.#close(key);
      localStorage.removeItem(key);
      await this.#overflow?.drop(key);
    }
  }

  /** What is still to be written here replaces what another tab has written. */
  followOtherTabs(written: (data: Data, before?: Data) => void): void {
    this.#listen((key, text, before) => {
      const data = this.#open.has(key) ? undefined : readData(text);
      if (data) written(data, readData(before));
    });
  }

  /** Calls back with the last data of each record that another tab has erased. */
  followRemovals(removed: (last: Data) => void): void {
    this.#listen((key, text, before) => {
      // Of an overflowed record, the local storage holds an older state at best.
      const last = text === null && !this.#overflow?.keys.includes(key) ? readData(before) : undefined;
      if (last) removed(last);
    });
  }

  /** Writes a record at once. */
  write(record: R): void {
    const key = this.#keyOf(record);
    const text = textOf(record);
    const refusal = this.#store(key, text);
    if (!refusal) {
      this.#close(key);
      this.#overflow?.drop(key).catch(reportFailure);
    } else if (this.#overflow) this.#letOverflow(this.#overflow, record, text);
    else this.#refuse(record, refusal);
    record.commit();
  }

  /** Writes at once whatever is still to be written. */
  flush(): void {
    for (const { record } of [...this.#open.values()]) this.write(record);
  }

  /** Writes what is still to be written, and tells the user anew when the device doesn't take this record. */
  async ensureStored(record: R): Promise<void> {
    const key = this.#keyOf(record);
    this.flush();
    await this.#overflowing.get(key);
    if (this.#refused.has(key)) reportStorageFailure(this.#refused.get(key));
  }

  /** Returns why the local storage refused the text; nothing when it took it. */
  #store(key: string, text: string): unknown {
    try {
      if (this.#overflow) localStorage.setItem("reserve", RESERVE);
      localStorage.setItem(key, text);
      return undefined;
    } catch (error) {
      return error;
    } finally {
      if (this.#overflow) localStorage.removeItem("reserve");
    }
  }

  /** A text on its way to the object database is newer than the one that was read from there. */
  #takeBack(key: string, text: string): boolean {
    return !this.#overflowing.has(key) && !this.#store(key, text);
  }

  #letOverflow(overflow: Overflow, record: R, text: string): void {
    const key = this.#keyOf(record);
    clock.clearTimeout(this.#open.get(key)?.timer);
    this.#open.delete(key);
    const end = (error?: unknown) => {
      if (this.#overflowing.get(key) !== writing) return; // written again or erased meanwhile
      this.#overflowing.delete(key);
      if (error) this.#refuse(record, error);
      else this.#refused.delete(key);
    };
    const writing: Promise<void> = overflow.keep(key, text).then(end, end);
    this.#overflowing.set(key, writing);
  }

  /** Marked before it is reported: the report may write to this very storage. */
  #refuse(record: R, error: unknown): void {
    const key = this.#keyOf(record);
    const isNews = !this.#refused.has(key);
    clock.clearTimeout(this.#open.get(key)?.timer);
    this.#open.set(key, { record });
    this.#refused.set(key, error);
    if (isNews && !this.#isQuiet) reportStorageFailure(error);
  }

  #close(key: string): void {
    clock.clearTimeout(this.#open.get(key)?.timer);
    for (const state of [this.#open, this.#refused, this.#overflowing]) state.delete(key);
  }

  /** Calls back with each entry that another tab writes; without a text, it has removed it. */
  #listen(changed: (key: string, text: string | null, before: string | null) => void): void {
    if (!globalThis.document) return;
    addEventListener("storage", ({ key, newValue, oldValue }) => {
      if (key?.startsWith(this.#prefix)) changed(key, newValue, oldValue);
    });
    this.#overflow?.followOtherTabs(({ key, text, isRemoved }) =>
      isRemoved ? changed(key, null, text) : changed(key, text, null),
    );
  }

  #dataOf(key: string, overflowed?: string): Data | undefined {
    const open = this.#open.get(key);
    return open ? storedForm(open.record) : readData(overflowed ?? localStorage.getItem(key));
  }

  #keyOf(record: R): string {
    return this.#prefix + record.getId();
  }

  #keys(): string[] {
    const stored = Object.keys(localStorage).filter((key) => key.startsWith(this.#prefix));
    return [...new Set([...stored, ...this.#open.keys(), ...(this.#overflow?.keys ?? [])])].sort();
  }
}

function textOf(record: Entity): string {
  return JSON.stringify(storedForm(record));
}

function storedForm(record: Entity): Data {
  const { settings } = record.constructor as typeof Entity;
  return { [settings.id]: record.getId(), ...record.toStored() };
}

function readData(text: string | null): Data | undefined {
  const data = decodeJson(text ?? "null", true);
  return typeof data === "object" && data !== null ? (data as Data) : undefined;
}
