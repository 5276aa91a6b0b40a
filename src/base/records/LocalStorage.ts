import { clock, type Timer } from "../dates/clock";
import { askBeforeLeaving } from "../page/askBeforeLeaving";
import { whenPageHides } from "../page/whenPageHides";
import { decodeJson } from "../transfer/http";
import { autoId } from "../values/ids";
import type { Entity } from "./Entity";
import { ensureId } from "./ensureId";
import type { ReadAnswer, Storage } from "./Storage";
import { reportStorageFailure } from "./storageFailures";

type Data = Record<string, unknown>;

/**
 * Keeps records in the page's local storage, each in an entry of its own named after the storage and the
 * record's id: "User-1". No list of them is kept, so two tabs never drop each other's records.
 */
export class LocalStorage<R extends Entity> implements Storage<R> {
  readonly keepsInvalid = true;
  readonly #prefix: string;
  readonly #hold: number;
  /** Records still to be written, by id, with the timers of those that are being changed. */
  readonly #open = new Map<string, { record: R; timer?: Timer }>();
  /** Ids of those that found no room. They are written at the next occasion. */
  readonly #refused = new Set<string>();

  /** A record that changes again within `hold` milliseconds is written once, after the last change. */
  constructor(name: string, { hold = 0 } = {}) {
    this.#prefix = `${name}-`;
    this.#hold = hold;
    whenPageHides(() => this.flush());
    askBeforeLeaving(() => this.#refused.size > 0);
  }

  /** One record's data; nothing when there is none, or when it can't be read. */
  find(id: string): Data | undefined {
    this.flush();
    const refused = this.#open.get(id);
    return refused ? storedForm(refused.record) : readData(localStorage.getItem(this.#prefix + id));
  }

  /** In the order of their ids, which is the one in which `create` gave them. */
  async read({ id }: { id?: string } = {}): Promise<ReadAnswer> {
    const ids = id === undefined ? this.#ids() : [id];
    return { data: ids.map((each) => this.find(each)).filter((data) => data !== undefined) };
  }

  async create(record: R): Promise<void> {
    ensureId(record, autoId);
    this.write(record);
  }

  async update(record: R): Promise<void> {
    if (!this.#hold) return this.write(record);
    const id = String(record.getId());
    clock.clearTimeout(this.#open.get(id)?.timer);
    this.#open.set(id, { record, timer: clock.setTimeout(() => this.write(record), this.#hold) });
    record.commit();
  }

  async erase(record: R): Promise<void> {
    const id = String(record.getId());
    this.#close(id);
    localStorage.removeItem(this.#prefix + id);
    if (this.#refused.size) this.flush(); // there may be room now
  }

  async clear(): Promise<void> {
    for (const id of this.#ids()) {
      this.#close(id);
      localStorage.removeItem(this.#prefix + id);
    }
  }

  /** What is still to be written here replaces what another tab has written. */
  followOtherTabs(written: (data: Data, before?: Data) => void): void {
    if (!globalThis.document) return;
    addEventListener("storage", ({ key, newValue, oldValue }) => {
      if (!key?.startsWith(this.#prefix) || this.#open.has(key.slice(this.#prefix.length))) return;
      const data = readData(newValue);
      if (data) written(data, readData(oldValue));
    });
  }

  /** Writes a record at once. */
  write(record: R): void {
    const id = String(record.getId());
    clock.clearTimeout(this.#open.get(id)?.timer);
    try {
      localStorage.setItem(this.#prefix + id, JSON.stringify(storedForm(record)));
      this.#close(id);
    } catch (error) {
      this.#open.set(id, { record });
      if (!this.#refused.size) reportStorageFailure(error);
      this.#refused.add(id);
    }
    record.commit();
  }

  /** Writes at once whatever is still to be written. */
  flush(): void {
    for (const { record } of [...this.#open.values()]) this.write(record);
  }

  #close(id: string): void {
    clock.clearTimeout(this.#open.get(id)?.timer);
    this.#open.delete(id);
    this.#refused.delete(id);
  }

  #ids(): string[] {
    const stored = Object.keys(localStorage)
      .filter((key) => key.startsWith(this.#prefix))
      .map((key) => key.slice(this.#prefix.length));
    return [...new Set([...stored, ...this.#open.keys()])].sort();
  }
}

function storedForm(record: Entity): Data {
  const { settings } = record.constructor as typeof Entity;
  return { [settings.id]: record.getId(), ...record.toStored() };
}

function readData(text: string | null): Data | undefined {
  const data = decodeJson(text ?? "null", true);
  return typeof data === "object" && data !== null ? (data as Data) : undefined;
}
