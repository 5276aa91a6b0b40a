import type { Item } from "../records/Item.ts";
import { type Database, named } from "./Database.ts";
import { copyWith, type LongMembers, MOST_HELD } from "./LongMembers.ts";
import { type Sql, sql } from "./sql.ts";

/** Items of one kind in the database, a row of JSON for each. */
export abstract class Items<T extends Item> {
  protected readonly rows: Sql;

  constructor(
    protected readonly database: Database,
    readonly name: string,
    readonly idName: keyof T & string,
  ) {
    this.rows = named(name);
    database.define(
      sql`CREATE TABLE IF NOT EXISTS ${this.rows} (seq INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, item TEXT NOT NULL)`,
    );
  }

  abstract get(id: string): T | undefined;

  /** Stores a new item, or puts it in the place of the one with its id, which is given where it is at hand. */
  put(item: T, _before?: T): T {
    this.write(this.idOf(item), this.toJson(item));
    return item;
  }

  protected toJson(item: T): string {
    return JSON.stringify(item);
  }

  protected fromJson(json: string): T {
    return JSON.parse(json);
  }

  protected write(id: string, json: string): void {
    this.database.write(
      sql`INSERT INTO ${this.rows} (id, item) VALUES (${id}, ${json})
          ON CONFLICT (id) DO UPDATE SET item = excluded.item`,
    );
  }

  /** Changes some members of a stored item. */
  change(item: T, members: Partial<T>): T {
    return this.put(copyWith(item, members), item);
  }

  remove(id: string): void {
    this.database.write(sql`DELETE FROM ${this.rows} WHERE id = ${id}`);
  }

  idOf(item: T): string {
    return String(item[this.idName]);
  }

  protected readFirst(query: Sql): T | undefined {
    const json = this.database.first<string>(query);
    return json === undefined ? undefined : this.fromJson(json);
  }
}

/** Items of which there are few: all of them are also held in memory, but for what is long. Never change one in place. */
export class Collection<T extends Item> extends Items<T> {
  #cache: Map<string, T> | undefined;
  /** What the disk has no room for. */
  readonly #held = new Map<string, T>();

  constructor(
    database: Database,
    name: string,
    idName: keyof T & string,
    readonly longMembers: LongMembers,
  ) {
    super(database, name, idName);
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

  /** How many bytes an item has in all. */
  lengthOf(id: string): number {
    return Buffer.byteLength(JSON.stringify(this.get(id) ?? {}));
  }

  override put(item: T): T {
    const id = this.idOf(item);
    const items = this.#changing(id);
    const held = this.#store(id, item, items.get(id));
    items.set(id, held);
    return held;
  }

  /** Keeps an item in memory, in place of the stored one, until it is stored or the server ends. */
  hold(item: T): void {
    const id = this.idOf(item);
    this.#held.set(id, item);
    this.#items.set(id, item);
  }

  override remove(id: string): void {
    const items = this.#changing(id);
    this.longMembers.remove(items.get(id));
    super.remove(id);
    items.delete(id);
  }

  /** Takes an id out of this list of every item. */
  dropFrom(member: string, id: string): void {
    for (const item of this.all()) {
      const ids = item[member];
      if (Array.isArray(ids) && ids.includes(id))
        this.change(item, { [member]: ids.filter((each) => each !== id) } as Partial<T>);
    }
  }

  /** Long items were once stored in one piece. One by one: all at once could take more memory than there is. */
  splitLong(): void {
    for (const id of this.database.read<string>(
      sql`SELECT id FROM ${this.rows} WHERE length(item) > ${MOST_HELD}`,
    )) {
      const item = this.readFirst(sql`SELECT item FROM ${this.rows} WHERE id = ${id}`);
      if (item) this.#store(id, item);
    }
    this.#cache = undefined;
  }

  #store(id: string, item: T, before?: T): T {
    const { json, held } = this.longMembers.store(this, item, before);
    this.write(id, json);
    return held;
  }

  get #items(): Map<string, T> {
    this.#cache ??= this.#readAll();
    return this.#cache;
  }

  #readAll(): Map<string, T> {
    const rows = this.database.read<string>(sql`SELECT item FROM ${this.rows} ORDER BY seq`);
    const all = rows.map((json) => this.fromJson(json));
    const items = new Map(all.map((item) => [this.idOf(item), item]));
    this.longMembers.addTo(this.name, items);
    for (const [id, item] of this.#held) items.set(id, item);
    return items;
  }

  #changing(id: string): Map<string, T> {
    const items = this.#items;
    const held = this.#held.get(id);
    this.#held.delete(id);
    this.database.afterRollback(() => {
      if (held) this.#held.set(id, held);
      this.#cache = undefined;
    });
    return items;
  }
}
