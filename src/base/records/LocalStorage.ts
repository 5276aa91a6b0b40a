import { clock, type Timer } from "../dates/clock";
import { askBeforeLeaving } from "../page/askBeforeLeaving";
import { whenPageHides } from "../page/whenPageHides";
import { decodeJson } from "../transfer/http";
import { autoId } from "../values/ids";
import { Backup } from "./Backup";
import type { Entity } from "./Entity";
import { ensureId } from "./ensureId";
import type { ReadAnswer, Storage } from "./Storage";
import { reportStorageFailure } from "./storageFailures";

type Data = Record<string, unknown>;

interface Options {
  /** A record that changes again within this many milliseconds is written once, after the last change. */
  hold?: number;
  /** Records are kept in the object database too: they outlast a full local storage and a killed browser. */
  backedUp?: boolean;
  /** Nobody is bothered with a record that finds no room. */
  quiet?: boolean;
}

/** Records that are backed up leave this many characters to those that aren't, such as the signed-in user. */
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
  readonly #backup: Backup | undefined;
  /** Records still to be written, by key, with the timers of those that are being changed. */
  readonly #open = new Map<string, { record: R; timer?: Timer }>();
  /** Why records found no room anywhere, by key. They are written at the next occasion. */
  readonly #refused = new Map<string, unknown>();
  /** Writes to the backup, of what the local storage has refused, that are under way. */
  readonly #overflowing = new Map<string, Promise<void>>();

  constructor(name: string, { hold = 0, backedUp = false, quiet = false }: Options = {}) {
    this.#prefix = `${name}-`;
    this.#hold = hold;
    this.#isQuiet = quiet;
    this.#backup = backedUp ? new Backup(name) : undefined;
    whenPageHides(() => this.flush());
    if (!this.#isQuiet) askBeforeLeaving(() => this.#refused.size + this.#overflowing.size > 0);
  }

  /** The ids of all records, those of other tabs too. */
  get ids(): string[] {
    return this.#keys().map((key) => key.slice(this.#prefix.length));
  }

  /** One record's data, without a look into the backup; nothing when there is none, or when it can't be read. */
  find(id: string): Data | undefined {
    this.flush();
    return this.#dataOf(this.#prefix + id);
  }

  /** The text that `find` reads: as long as it is the same, so is the record. */
  textFor(id: string): string {
    this.flush();
    const key = this.#prefix + id;
    const open = this.#open.get(key);
    return (open ? this.#textOf(open.record) : localStorage.getItem(key)) ?? "";
  }

  /** In the order of their ids, which is the one in which `create` gave them. */
  async read({ id }: { id?: string } = {}): Promise<ReadAnswer> {
    this.flush();
    const only = id === undefined ? undefined : this.#prefix + id;
    const later = this.#backup && (await this.#backup.read(only));
    const data = (only ? [only] : this.#keys()).map((key) => this.#dataOf(key, later?.get(key)));
    if (later) this.#takeBack(later);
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
    const timer = clock.setTimeout(() => this.write(record), this.#hold);
    this.#open.set(key, { record, timer });
    record.commit();
    // The timers of a hidden page come late: the tab that is used instead may write before.
    if (globalThis.document?.hidden)
      queueMicrotask(() => this.#open.get(key)?.timer === timer && this.write(record));
  }

  async erase(record: R): Promise<void> {
    const key = this.#keyOf(record);
    if (this.#open.has(key) || this.#backup) this.#leaveLastText(record);
    this.#close(key);
    localStorage.removeItem(key);
    await this.#backup?.remove(key);
    if (this.#refused.size) this.flush(); // there may be room now
  }

  async clear(): Promise<void> {
    for (const key of this.#keys()) {
      this.#close(key);
      localStorage.removeItem(key);
    }
    await this.#backup?.clear();
  }

  /** What is still to be written here replaces what another tab has written. */
  followOtherTabs(written: (data: Data, before?: Data) => void): void {
    this.#listen((key, text, before) => {
      if (text === null || this.#backup?.note(key, text) === false) return;
      const data = this.#open.has(key) ? undefined : readData(text);
      if (data) written(data, readData(before));
    });
  }

  /** Calls back with the last data of each record that another tab has erased. */
  followRemovals(removed: (last: Data) => void): void {
    this.#listen((_key, text, before) => {
      const last = text === null ? readData(before) : undefined;
      if (last) removed(last);
    });
  }

  /** Writes a record at once. */
  write(record: R): void {
    const key = this.#keyOf(record);
    const text = this.#textOf(record);
    const refusal = this.#store(key, text);
    if (!refusal) {
      this.#close(key);
      this.#backup?.keep(key, text).catch(() => undefined); // one copy is there
    } else if (this.#backup) this.#overflow(this.#backup, record, text);
    else this.#refuse(record, refusal);
    record.commit();
  }

  /** Writes at once whatever is still to be written. */
  flush(): void {
    for (const { record } of [...this.#open.values()]) this.write(record);
  }

  /** Writes what is still to be written, and notifies the user anew when the device doesn't take this record. */
  async ensureStored(record: R): Promise<void> {
    const key = this.#keyOf(record);
    this.flush();
    await this.#overflowing.get(key);
    if (this.#refused.has(key)) reportStorageFailure(this.#refused.get(key));
  }

  /** Returns why the local storage refused the text; nothing when it took it. */
  #store(key: string, text: string): unknown {
    try {
      if (this.#backup) localStorage.setItem("reserve", RESERVE);
      localStorage.setItem(key, text);
      return undefined;
    } catch (error) {
      return error;
    } finally {
      if (this.#backup) localStorage.removeItem("reserve");
    }
  }

  /** Copies texts of the backup to the local storage, as far as there is room. */
  #takeBack(texts: Map<string, string>): void {
    for (const [key, text] of texts) if (this.#store(key, text)) return;
  }

  /** Other tabs learn from a record's last text what became of it. */
  #leaveLastText(record: R): void {
    const [key, text] = [this.#keyOf(record), this.#textOf(record)];
    if (!this.#store(key, text) || !this.#backup) return;
    this.#backup.tellOtherTabs({ key, text, isRemoved: true });
    // An older text must not pass for the last one.
    if (localStorage.getItem(key) !== null) localStorage.setItem(key, "null");
  }

  #overflow(backup: Backup, record: R, text: string): void {
    const key = this.#keyOf(record);
    clock.clearTimeout(this.#open.get(key)?.timer);
    this.#open.delete(key);
    const end = (error?: unknown) => {
      if (this.#overflowing.get(key) !== writing) return; // written again or erased meanwhile
      this.#overflowing.delete(key);
      if (error) this.#refuse(record, error);
      else this.#refused.delete(key);
    };
    const writing: Promise<void> = backup.keep(key, text).then(end, end);
    this.#overflowing.set(key, writing);
    backup.tellOtherTabs({ key, text, isRemoved: false });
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
    this.#backup?.followOtherTabs(({ key, text, isRemoved }) =>
      isRemoved ? changed(key, null, text) : changed(key, text, null),
    );
  }

  #dataOf(key: string, later?: string): Data | undefined {
    const open = this.#open.get(key);
    return open ? storedForm(open.record) : readData(later ?? localStorage.getItem(key));
  }

  #textOf(record: R): string {
    const data = storedForm(record);
    return this.#backup?.stamp(this.#keyOf(record), data) ?? JSON.stringify(data);
  }

  #keyOf(record: R): string {
    return this.#prefix + record.getId();
  }

  #keys(): string[] {
    const stored = Object.keys(localStorage).filter((key) => key.startsWith(this.#prefix));
    return [...new Set([...stored, ...this.#open.keys(), ...(this.#backup?.keys ?? [])])].sort();
  }
}

function storedForm(record: Entity): Data {
  const { settings } = record.constructor as typeof Entity;
  return { [settings.id]: record.getId(), ...record.toStored() };
}

function readData(text: string | null): Data | undefined {
  const data = decodeJson(text ?? "null", true);
  if (typeof data !== "object" || data === null) return undefined;
  const { savedAt, ...members } = data as Data;
  return Object.keys(members).length ? members : undefined; // a mark of the backup
}
