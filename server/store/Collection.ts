import { type Database, named } from "./Database.ts";
import { type Sql, sql } from "./sql.ts";

/** Anything the server keeps: the members it knows, and whatever else a client sent along. */
export interface Item {
  [member: string]: unknown;
}

/** Items of one kind in the database, a row of JSON for each. */
export abstract class Items<T extends Item> {
  protected readonly rows: Sql;

  constructor(
    protected readonly database: Database,
    name: string,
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
    this.database.write(
      sql`INSERT INTO ${this.rows} (id, item) VALUES (${this.idOf(item)}, ${JSON.stringify(item)})
          ON CONFLICT (id) DO UPDATE SET item = excluded.item`,
    );
    return item;
  }

  /** Changes some members of a stored item. */
  change(item: T, members: Partial<T>): T {
    return this.put({ ...item, ...members }, item);
  }

  remove(id: string): void {
    this.database.write(sql`DELETE FROM ${this.rows} WHERE id = ${id}`);
  }

  idOf(item: T): string {
    return String(item[this.idName]);
  }

  protected read(query: Sql): T[] {
    return this.database.read<string>(query).map((json) => JSON.parse(json));
  }

  protected readFirst(query: Sql): T | undefined {
    const json = this.database.first<string>(query);
    return json === undefined ? undefined : JSON.parse(json);
  }
}

/** Items of which there are few: all of them are also held in memory. Never change one in place. */
export class Collection<T extends Item> extends Items<T> {
  #cache: Map<string, T> | undefined;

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

  override put(item: T): T {
    super.put(item);
    this.#changing().set(this.idOf(item), item);
    return item;
  }

  override remove(id: string): void {
    super.remove(id);
    this.#changing().delete(id);
  }

  /** Takes an id out of this list of every item. */
  dropFrom(member: string, id: string): void {
    for (const item of this.all()) {
      const ids = item[member];
      if (Array.isArray(ids) && ids.includes(id))
        this.put({ ...item, [member]: ids.filter((each) => each !== id) });
    }
  }

  /** Takes a member that nothing uses any more out of every item. */
  forget(member: string): void {
    const path = `$.${member}`;
    this.database.write(
      sql`UPDATE ${this.rows} SET item = json_remove(item, ${path}) WHERE json_extract(item, ${path}) IS NOT NULL`,
    );
    this.#cache = undefined;
  }

  get #items(): Map<string, T> {
    this.#cache ??= new Map(
      this.read(sql`SELECT item FROM ${this.rows} ORDER BY seq`).map((item) => [this.idOf(item), item]),
    );
    return this.#cache;
  }

  #changing(): Map<string, T> {
    this.database.afterRollback(() => {
      this.#cache = undefined;
    });
    return this.#items;
  }
}
