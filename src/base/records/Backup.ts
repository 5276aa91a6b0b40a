import { clock } from "../dates/clock";
import { reportFailure } from "../events/reportFailure";
import { IndexedDB } from "./database/IndexedDB";

/** Notifies other tabs of a text that the local storage has refused: the last one, when the record was removed. */
interface Change {
  key: string;
  text: string;
  isRemoved: boolean;
}

/** By then the browser has surely written a removal from the local storage to the disk, in milliseconds. */
const REMOVAL_KEPT_FOR = 3_600_000;

/**
 * A second copy, in the object database, of entries of the local storage. That storage is small, and reaches the disk
 * a minute late or more; the database is large and prompt, but too slow for a closing page. So both get every text,
 * which begins with its time, and the later text counts. A text that holds nothing but its time marks a removal.
 */
export class Backup {
  readonly #store: IndexedDB;
  readonly #otherTabs: BroadcastChannel | undefined;
  readonly #latest = new Map<string, { savedAt: number; isRemoved: boolean }>();

  constructor(name: string) {
    this.#store = IndexedDB.get(`${name}Backup`);
    this.#otherTabs = globalThis.document && new BroadcastChannel(`${name}Backup`);
    this.followOtherTabs(({ key, text }) => this.note(key, text));
  }

  get keys(): string[] {
    return [...this.#latest].flatMap(([key, { isRemoved }]) => (isRemoved ? [] : key));
  }

  /** The text for an entry's new data, later than all before it. Without data it marks the entry's removal. */
  stamp(key: string, data?: object): string {
    const savedAt = Math.max(clock.now(), (this.#latest.get(key)?.savedAt ?? 0) + 1);
    const text = JSON.stringify({ savedAt, ...data });
    this.note(key, text);
    return text;
  }

  /** Takes note of a text's time. Returns false when a later text is known. */
  note(key: string, text: string): boolean {
    const savedAt = timeOf(text);
    if (savedAt < (this.#latest.get(key)?.savedAt ?? 0)) return false;
    this.#latest.set(key, { savedAt, isRemoved: marksRemoval(text) });
    return true;
  }

  /** The texts that are later than those of the local storage, by key. Repeats removals that the browser has lost. */
  async read(only?: string): Promise<Map<string, string>> {
    const present = new Set(Object.keys(localStorage)); // what is missing afterwards has just been removed in another tab
    const kept = await (only ? this.#store.getRange([only]) : this.#store.getAll());
    const later = new Map<string, string>();
    for (const [key, value] of Object.entries(kept)) {
      const [text, local] = [String(value), localStorage.getItem(key)];
      if (local) this.note(key, local);
      this.note(key, text);
      if (this.#latest.get(key)?.isRemoved) this.#finishRemoval(key, text);
      else if (local ? timeOf(text) > timeOf(local) : !present.has(key)) later.set(key, text);
    }
    return later;
  }

  async keep(key: string, text: string): Promise<void> {
    await this.#store.setItem(key, text);
  }

  /** A full device still lets the entry be deleted: the mark waits in the local storage, which has just got room. */
  async remove(key: string): Promise<void> {
    const mark = this.stamp(key);
    await this.keep(key, mark)
      .catch(() => this.#store.removeItem(key))
      .catch(() => localStorage.setItem(key, mark));
  }

  async clear(): Promise<void> {
    this.#latest.clear();
    await this.#store.clear();
  }

  tellOtherTabs(change: Change): void {
    this.#otherTabs?.postMessage(change);
  }

  followOtherTabs(changed: (change: Change) => void): void {
    this.#otherTabs?.addEventListener("message", ({ data }: MessageEvent<Change>) => changed(data));
  }

  #finishRemoval(key: string, text: string): void {
    if (!marksRemoval(text)) this.remove(key).catch(reportFailure);
    else if (localStorage.getItem(key) !== null) localStorage.removeItem(key);
    else if (timeOf(text) < clock.now() - REMOVAL_KEPT_FOR) this.#store.removeItem(key).catch(reportFailure);
  }
}

function timeOf(text: string): number {
  return Number(/^\{"savedAt":(\d+)/.exec(text)?.[1] ?? 0);
}

function marksRemoval(text: string): boolean {
  return /^\{"savedAt":\d+\}$/.test(text);
}
