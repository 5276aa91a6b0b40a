import { Emitter } from "../../base/events/Emitter";
import { copyDeep } from "../../base/values/copyDeep";
import { ArrayStorage, type BagStorage, EmptyStorage } from "./storages";

export const changeKinds = ["add", "replace", "remove", "clear"] as const;
export type ChangeKind = (typeof changeKinds)[number];
/** "remove" and "clear" carry what is gone. */
export type ChangeEvents = Record<ChangeKind, [path: string, value: unknown]>;

/** Defaults by key: a value, a group of further keys, a bag, or an empty list, which makes the key a collection. */
export type Defaults = Record<string, unknown>;

/** Observable values at dotted paths, with defaults and one event for each change. Bags nest. */
export class Bag {
  readonly events = new Emitter<ChangeEvents>();
  readonly #defaults: Defaults;
  #ownStorage: BagStorage | null;
  readonly #children = new Map<string, Bag>();
  #place: { parent: Bag; prefix: string } | undefined;

  /** Without a storage, it keeps its values in its parent's. */
  constructor(defaults: Defaults = {}, storage: BagStorage | null = new ArrayStorage()) {
    this.#defaults = copyDeep(defaults);
    this.#ownStorage = storage;
    for (const [key, value] of Object.entries(defaults)) if (value instanceof Bag) value.attachTo(this, key);
  }

  /** The keys from the root down to this bag. */
  get fullPath(): string {
    return [this.#place?.parent.fullPath, this.#place?.prefix].filter(Boolean).join(".");
  }

  /** False when the key is empty or the bag is attached already. */
  attachTo(parent: Bag, prefix: string): boolean {
    if (!prefix || this.#place) return false;
    this.#place = { parent, prefix };
    parent.#children.set(prefix, this);
    return true;
  }

  detach(): void {
    const { parent, prefix = "" } = this.#place ?? {};
    if (parent && parent.#children.get(prefix) === this) parent.#children.delete(prefix);
    this.#place = undefined;
  }

  /** Detaches this bag, and drops its values and those of the bags within. */
  destroy(): void {
    this.detach();
    this.#ownStorage = new EmptyStorage();
    for (const child of this.#children.values()) child.destroy();
  }

  hasItem(given: string, id?: string): boolean {
    const [bag, path] = this.#route(given);
    if (!bag.#isCollection(path)) return bag.#storage.values.has(path);
    return id === undefined || bag.#storage.collection(path).has(id);
  }

  /** The value, else its default, else false. Of a collection, the item of that id, or all items. */
  getItem(given: string, id?: string): unknown {
    if (!given) return undefined;
    const [bag, path] = this.#route(given);
    const storage = bag.#storage;
    if (!bag.#isCollection(path))
      return storage.values.has(path) ? storage.values.get(path) : bag.#defaultAt(path);
    return id === undefined ? [...storage.collection(path).values()] : storage.collection(path).get(id);
  }

  setItem(given: string, value: unknown, id?: string): void {
    const [bag, path] = this.#route(given);
    if (!path || !bag.#declare(path, id === undefined ? value : [])) return;
    const kind = bag.hasItem(path, id) ? "replace" : "add";
    if (!bag.#isCollection(path)) bag.#storage.values.set(path, value);
    else if (id !== undefined) bag.#storage.collection(path).set(id, value);
    bag.#announce(kind, path, value);
  }

  /** A removed value reads as nothing, not as its default. Without an id, a collection loses all items. */
  removeItem(given: string, id?: string): void {
    const [bag, path] = this.#route(given);
    if (!bag.hasItem(path, id)) return;
    const removed = bag.getItem(path, id);
    const items = bag.#isCollection(path) ? bag.#storage.collection(path) : undefined;
    if (!items) bag.#storage.values.set(path, undefined);
    else if (id === undefined) items.clear();
    else items.delete(id);
    if (removed) bag.#announce(items && id === undefined ? "clear" : "remove", path, removed);
  }

  get #storage(): BagStorage {
    return this.#ownStorage ?? (this.#place ? this.#place.parent.#storage : new EmptyStorage());
  }

  /** The deepest bag on a path, and the rest of the path. A path may start with this bag's own. */
  #route(given: string): [Bag, string] {
    const own = `${this.fullPath}.`;
    const path = given.startsWith(own) ? given.slice(own.length) : given;
    const [key, ...rest] = path.split(".");
    const child = this.#children.get(key);
    return child ? child.#route(rest.join(".")) : [this, path];
  }

  #isCollection(path: string): boolean {
    return Array.isArray(this.#defaultAt(path));
  }

  #defaultAt(path: string): unknown {
    let node: unknown = this.#defaults;
    for (const key of path.split(".")) {
      const group = groupOf(node, path);
      if (!(key in group)) return false;
      node = group[key];
    }
    return node;
  }

  /** Adds what the defaults lack of a path. False when it leads into a collection. */
  #declare(path: string, initial: unknown): boolean {
    const keys = path.split(".");
    let node: unknown = this.#defaults;
    for (const [index, key] of keys.entries()) {
      if (Array.isArray(node)) return false;
      const group = groupOf(node, path);
      if (!(key in group)) group[key] = index === keys.length - 1 ? initial : {};
      node = group[key];
    }
    return true;
  }

  #announce(kind: ChangeKind, path: string, value: unknown): void {
    this.events.fire(kind, path, value);
    if (this.#place && kind !== "clear")
      this.#place.parent.#announce(kind, `${this.#place.prefix}.${path}`, value);
  }
}

/** Every state attaches its bag here, under its namespace. */
export const Root = new Bag();

function groupOf(node: unknown, path: string): Defaults {
  if (typeof node !== "object" || node === null) throw new Error(`"${path}" leads through a plain value.`);
  return node as Defaults;
}
