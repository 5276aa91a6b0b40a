import type { Item } from "./Collection.ts";

/** In characters of JSON: an item that is longer is held without its long members. */
export const MOST_HELD = 200_000;
const LONG_MEMBER = 10_000;
/** So much of what was read lately stays at hand. */
const MOST_RECENT = 50_000_000;

/**
 * Keeps lists and templates of any length from filling the memory. Their long members are read from the database when
 * somebody asks for them.
 */
export class LongMembers<T extends Item> {
  /** By id, the latest last. */
  readonly #recent = new Map<string, { item: T; length: number }>();
  #length = 0;

  /** @param read reads a whole item, with the length of its JSON */
  constructor(readonly read: (id: string) => { item: T; length: number }) {}

  /** The item as it is to be held. */
  heldOf(id: string, item: T, length: number): T {
    this.forget(id);
    if (length <= MOST_HELD) return item;
    const held = { ...item };
    for (const [name, value] of Object.entries(item)) {
      if (typeof value !== "object" || JSON.stringify(value).length < LONG_MEMBER) continue;
      const get = () => this.#whole(id)[name];
      Object.defineProperty(held, name, { get, enumerable: true, configurable: true });
    }
    return held;
  }

  /** To be called before an item is changed or removed: whoever has it goes on reading what it was. */
  settle(held: T | undefined): void {
    for (const [name, { get }] of Object.entries(Object.getOwnPropertyDescriptors(held ?? {})))
      if (get) Object.defineProperty(held, name, { value: get(), enumerable: true, configurable: true });
  }

  forget(id: string): void {
    this.#length -= this.#recent.get(id)?.length ?? 0;
    this.#recent.delete(id);
  }

  #whole(id: string): T {
    const read = this.#recent.get(id) ?? this.read(id);
    this.forget(id);
    this.#recent.set(id, read);
    this.#length += read.length;
    for (const oldest of this.#recent.keys()) {
      if (this.#length <= MOST_RECENT || oldest === id) break;
      this.forget(oldest);
    }
    return read.item;
  }
}
