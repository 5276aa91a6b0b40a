import { type Database, named } from "./Database.ts";
import { LongMembers, MOST_HELD } from "./LongMembers.ts";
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
    this.write(item);
    return item;
  }

  /** Returns the length of the item's JSON. */
  protected write(item: T): number {
    const json = JSON.stringify(item);
    this.database.write(
      sql`INSERT INTO ${this.rows} (id, item) VALUES (${this.idOf(item)}, ${json})
          ON CONFLICT (id) DO UPDATE SET item = excluded.item`,
    );
    return json.length;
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

/** Items of which there are few: all of them are also held in memory, but for what is long. Never change one in place. */
export class Collection<T extends Item> extends Items<T> {
  #cache: Map<string, T> | undefined;
  #long = this.#longMembers();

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
    const id = this.idOf(item);
    this.#long.settle(this.get(id));
    const length = this.write(item);
    this.#changing().set(id, this.#long.heldOf(id, item, length));
    return item;
  }

  override remove(id: string): void {
    this.#long.settle(this.get(id));
    super.remove(id);
    this.#changing().delete(id);
    this.#long.forget(id);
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
    this.#drop();
  }

  get #items(): Map<string, T> {
    this.#cache ??= this.#readAll();
    return this.#cache;
  }

  /** Long items are read one by one: all at once could take more memory than there is. */
  #readAll(): Map<string, T> {
    const rows = this.database.read<string>(
      sql`SELECT CASE WHEN length(item) > ${MOST_HELD} THEN json_quote(id) ELSE item END FROM ${this.rows} ORDER BY seq`,
    );
    return new Map(
      rows.map((json) => {
        const found: T | string = JSON.parse(json);
        if (typeof found !== "string") return [this.idOf(found), found];
        const { item, length } = this.#read(found);
        return [found, this.#long.heldOf(found, item, length)];
      }),
    );
  }

  #read(id: string): { item: T; length: number } {
    const json = this.database.first<string>(sql`SELECT item FROM ${this.rows} WHERE id = ${id}`) ?? "{}";
    return { item: JSON.parse(json), length: json.length };
  }

  #longMembers(): LongMembers<T> {
    return new LongMembers<T>((id) => this.#read(id));
  }

  #drop(): void {
    this.#cache = undefined;
    this.#long = this.#longMembers();
  }

  #changing(): Map<string, T> {
    this.database.afterRollback(() => this.#drop());
    return this.#items;
  }
}
