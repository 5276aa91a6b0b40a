import { hash } from "../values/ids";
import { IndexedDB } from "./database/IndexedDB";

interface Entry {
  text: string;
  /** Tells which text of the local storage it is newer than. Once another stands there, that one is the newer. */
  replaces: string;
}

/** What another tab hears: the entry's new text, or its last one when it is removed. */
interface Change {
  key: string;
  text: string | null;
  isRemoved: boolean;
}

/** Keeps the entries for which the local storage has no room in the object database, until it has. */
export class Overflow {
  readonly #store: IndexedDB;
  readonly #otherTabs: BroadcastChannel | undefined;
  readonly #keys = new Set<string>();

  constructor(name: string) {
    this.#store = IndexedDB.get(`${name}Overflow`);
    this.#otherTabs = globalThis.document && new BroadcastChannel(`${name}Overflow`);
    this.followOtherTabs(({ key, isRemoved }) => (isRemoved ? this.#keys.delete(key) : this.#keys.add(key)));
  }

  get keys(): readonly string[] {
    return [...this.#keys];
  }

  /** The texts that are newer than those of the local storage, by key. */
  async read(): Promise<Map<string, string>> {
    const entries = Object.entries(await this.#store.getAll()) as [string, Entry][];
    for (const [key] of entries) this.#keys.add(key);
    return new Map(entries.flatMap(([key, entry]) => (isNewer(key, entry) ? [[key, entry.text]] : [])));
  }

  async keep(key: string, text: string): Promise<void> {
    this.#keys.add(key);
    await this.#store.setItem(key, { text, replaces: markOf(key) } satisfies Entry);
    this.#otherTabs?.postMessage({ key, text, isRemoved: false } satisfies Change);
  }

  /** Drops an entry. Given its last text, other tabs hear that the record is gone. */
  async drop(key: string, lastText: string | null = null): Promise<void> {
    if (!this.#keys.delete(key)) return;
    await this.#store.removeItem(key);
    this.#otherTabs?.postMessage({ key, text: lastText, isRemoved: true } satisfies Change);
  }

  /** Hands entries back to the local storage, until `write` finds no room there. */
  async handBack(write: (key: string, text: string) => boolean): Promise<void> {
    for (const key of this.keys) {
      const entry = (await this.#store.getItem(key)) as Entry | null;
      if (!this.#keys.has(key)) continue;
      if (entry && isNewer(key, entry) && !write(key, entry.text)) return;
      await this.drop(key);
    }
  }

  followOtherTabs(changed: (change: Change) => void): void {
    this.#otherTabs?.addEventListener("message", ({ data }: MessageEvent<Change>) => changed(data));
  }
}

function isNewer(key: string, { replaces }: Entry): boolean {
  return replaces === markOf(key);
}

function markOf(key: string): string {
  const text = localStorage.getItem(key);
  return text === null ? "" : `${text.length}:${hash(text)}`;
}
