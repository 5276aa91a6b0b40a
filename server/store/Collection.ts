import { readFileSync } from "node:fs";
import { clock, type Timer } from "../../src/base/dates/clock.ts";
import { writeSafely } from "./writeSafely.ts";

/** Anything the server keeps: the members it knows, and whatever else a client sent along. */
export interface Item {
  [member: string]: unknown;
}

const writeDelay = 50;

/** Items of one kind, held in memory and written to one file shortly after a change. */
export class Collection<T extends Item> {
  readonly #path: string;
  readonly #items: Map<string, T>;
  #timer: Timer | undefined;
  #changed = false;
  #writing: Promise<void> = Promise.resolve();

  constructor(
    path: string,
    readonly idName: keyof T & string,
  ) {
    this.#path = path;
    this.#items = new Map(readItems<T>(path).map((item) => [this.idOf(item), item]));
  }

  get size(): number {
    return this.#items.size;
  }

  all(): T[] {
    return [...this.#items.values()];
  }

  where(test: (item: T) => boolean): T[] {
    return this.all().filter(test);
  }

  find(test: (item: T) => boolean): T | undefined {
    return this.all().find(test);
  }

  get(id: string): T | undefined {
    return this.#items.get(id);
  }

  /** Stores a new item, or puts it in the place of the one with its id. */
  put(item: T): T {
    this.#items.set(this.idOf(item), item);
    this.#writeSoon();
    return item;
  }

  /** Changes some members of a stored item. */
  change(item: T, members: Partial<T>): T {
    return this.put({ ...item, ...members });
  }

  remove(id: string): void {
    if (this.#items.delete(id)) this.#writeSoon();
  }

  /** Resolves when everything is on the disk. */
  async write(): Promise<void> {
    clock.clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#writing = this.#writing.catch(() => undefined).then(() => this.#writeChanges());
    await this.#writing;
  }

  idOf(item: T): string {
    return String(item[this.idName]);
  }

  #writeSoon(): void {
    this.#changed = true;
    this.#timer ??= clock.setTimeout(() => {
      this.write().catch((error) => console.error(`Could not write ${this.#path}:`, error));
    }, writeDelay);
  }

  async #writeChanges(): Promise<void> {
    if (!this.#changed) return;
    this.#changed = false;
    try {
      await writeSafely(this.#path, JSON.stringify(this.all()));
    } catch (error) {
      this.#changed = true;
      throw error;
    }
  }
}

function readItems<T>(path: string): T[] {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "ENOENT") return [];
    throw new Error(`The data file ${path} can't be read.`, { cause: error });
  }
}
