import type { Item } from "../records/Item.ts";
import { Items } from "./Collection.ts";
import { type Database, named } from "./Database.ts";
import { allOf, among, type Sql, sql } from "./sql.ts";

type KeyValue = string | undefined | null;

export interface Indexes<T, Key extends string> {
  /** What items are found by: one value for each key, several or none. */
  keys: Record<Key, (item: T) => KeyValue | readonly KeyValue[]>;
  /** What they are sorted by; the order of their arrival when not given. */
  order?(item: T): string | number;
}

/** Which of the items with a key's value are wanted. The bounds are values of the table's `order`. */
export interface Range {
  from?: string | number;
  after?: string | number;
  before?: string | number;
  upTo?: string | number;
  /** Further conditions, such as those of `has`; `found.seq` is the item's row. */
  where?: readonly Sql[];
  descending?: boolean;
  skip?: number;
  limit?: number;
}

/** Items that grow without bound: they stay in the database, and are found by their id or by an index. */
export class Table<T extends Item, Key extends string = never> extends Items<T> {
  protected readonly keys: Sql;

  constructor(
    database: Database,
    name: string,
    idName: keyof T & string,
    readonly indexes: Indexes<T, Key>,
  ) {
    super(database, name, idName);
    this.keys = named(`${name}_keys`);
    database.define(
      sql`CREATE TABLE IF NOT EXISTS ${this.keys} (key TEXT, value TEXT, sort, seq INTEGER,
          PRIMARY KEY (key, value, sort, seq)) WITHOUT ROWID`,
      sql`CREATE INDEX IF NOT EXISTS ${named(`${name}_keys_of`)} ON ${this.keys} (seq, key, value)`,
      sql`CREATE TABLE IF NOT EXISTS indexed (name TEXT PRIMARY KEY, keys TEXT)`,
    );
  }

  get(id: string): T | undefined {
    return this.readFirst(sql`SELECT item FROM ${this.rows} WHERE id = ${String(id)}`);
  }

  /** Whether there is an item with this id: far quicker than to read a large one. */
  includes(id: string): boolean {
    return this.rowOf(id) !== undefined;
  }

  /** The items that have this value under a key, in the table's order. */
  by(key: Key, value: string, range: Range = {}): T[] {
    return [...this.each(key, value, range)];
  }

  /** Like `by`, but reads each item only when its turn comes: for many or large ones. */
  *each(key: Key, value: string, range: Range = {}): Generator<T> {
    const { descending, skip = 0, limit = -1 } = range;
    const order = descending ? sql`sort DESC, seq DESC` : sql`sort, seq`;
    // When its turn comes, an item may be gone, and its row be another one's.
    const isStillFound = this.rowHas(sql`${this.rows}.seq`, key, sql`(${String(value)})`);
    yield* this.#at(
      sql`SELECT seq ${this.found(key, value, range)} ORDER BY ${order} LIMIT ${limit} OFFSET ${skip}`,
      isStillFound,
    );
  }

  first(key: Key, value: string, range: Range = {}): T | undefined {
    return this.by(key, value, { ...range, limit: 1 })[0];
  }

  last(key: Key, value: string, range: Range = {}): T | undefined {
    return this.first(key, value, { ...range, descending: true });
  }

  /** What the items with this value have under another key, with what sorts them, the last first. None of them is read. */
  beside<Order extends string | number>(
    key: Key,
    value: string,
    other: Key,
  ): { value: string; order: Order }[] {
    const rows = this.database.read<string>(
      sql`SELECT json_array(entry.value, found.sort) FROM ${this.keys} AS found CROSS JOIN ${this.keys} AS entry USING (seq)
          WHERE found.key = ${key} AND found.value = ${value} AND entry.key = ${other} ORDER BY found.sort DESC, seq DESC`,
    );
    return rows.map((row) => {
      const [value, order] = JSON.parse(row);
      return { value, order };
    });
  }

  /** The item with this value that was stored first, whatever the table's order. */
  oldest(key: Key, value: string): T | undefined {
    const [item] = this.#at(sql`SELECT seq ${this.found(key, value, {})} ORDER BY seq LIMIT 1`);
    return item;
  }

  /** Whether there is an item: no matter how large it is. */
  hasAny(key: Key, value: string, range: Range = {}): boolean {
    return this.database.first(sql`SELECT 1 ${this.found(key, value, range)} LIMIT 1`) !== undefined;
  }

  count(key: Key, value: string, range: Range = {}): number {
    return this.database.first<number>(sql`SELECT count(*) ${this.found(key, value, range)}`) ?? 0;
  }

  /** A condition for `where`: the item has one of these values under a key. */
  has(key: Key, values: readonly string[]): Sql {
    return sql`+found.seq IN (SELECT seq FROM ${this.keys} WHERE key = ${key} AND value IN ${among(values)})`;
  }

  /** A condition: the item in a row has one of these values under a key. For few rows: `has` looks at all at once. */
  protected rowHas(seq: Sql, key: Key, values: Sql): Sql {
    return sql`EXISTS (SELECT 1 FROM ${this.keys} AS own
                       WHERE own.seq = ${seq} AND own.key = ${key} AND own.value IN ${values})`;
  }

  /** A condition for `where`: the item has one of these ids. */
  is(ids: readonly string[]): Sql {
    return sql`+found.seq IN (SELECT seq FROM ${this.rows} WHERE id IN ${among(ids)})`;
  }

  /** What the last item with this value is sorted by: far quicker than to read a large item. */
  lastOrder<Order extends string | number>(key: Key, value: string, range: Range = {}): Order | undefined {
    return this.database.first<Order>(
      sql`SELECT sort ${this.found(key, value, range)} ORDER BY sort DESC, seq DESC LIMIT 1`,
    );
  }

  override put(item: T): T {
    super.put(item);
    this.#index(item);
    return item;
  }

  override remove(id: string): void {
    this.database.write(
      sql`DELETE FROM ${this.keys} WHERE seq = (SELECT seq FROM ${this.rows} WHERE id = ${id})`,
    );
    super.remove(id);
  }

  /** Builds the index anew if it was made for other keys than the table has now. */
  updateIndex(): void {
    const { database, name } = this;
    const keys = Object.keys(this.indexes.keys).join();
    if (database.first(sql`SELECT keys FROM indexed WHERE name = ${name}`) === keys) return;
    for (const item of this.#at(sql`SELECT seq FROM ${this.rows}`)) this.#index(item);
    database.write(sql`INSERT OR REPLACE INTO indexed VALUES (${name}, ${keys})`);
  }

  #index(item: T): void {
    const { keys, order } = this.indexes;
    const seq = this.rowOf(this.idOf(item));
    const entries = (Object.keys(keys) as Key[]).flatMap((key) =>
      [keys[key](item)].flat().flatMap((value) => (typeof value === "string" ? [[key, value]] : [])),
    );
    this.database.write(sql`DELETE FROM ${this.keys} WHERE seq = ${seq}`);
    this.database.write(
      sql`INSERT OR IGNORE INTO ${this.keys}
          SELECT value ->> 0, value ->> 1, ${order?.(item) ?? 0}, ${seq} FROM json_each(${JSON.stringify(entries)})`,
    );
  }

  protected rowOf(id: string): number {
    return this.database.read<number>(sql`SELECT seq FROM ${this.rows} WHERE id = ${id}`)[0];
  }

  *#at(rowNumbers: Sql, where = sql`TRUE`): Generator<T> {
    for (const seq of this.database.rows(rowNumbers)) {
      const item = this.readFirst(sql`SELECT item FROM ${this.rows} WHERE seq = ${seq} AND ${where}`);
      if (item) yield item;
    }
  }

  /** What a query selects the `seq` of the items from. */
  protected found(key: Key, value: string, { from, after, before, upTo, where = [] }: Range): Sql {
    const bounds = [
      from === undefined ? [] : sql`sort >= ${from}`,
      after === undefined ? [] : sql`sort > ${after}`,
      before === undefined ? [] : sql`sort < ${before}`,
      upTo === undefined ? [] : sql`sort <= ${upTo}`,
    ].flat();
    return sql`FROM ${this.keys} AS found
               WHERE found.key = ${key} AND found.value = ${String(value)} AND ${allOf([...bounds, ...where])}`;
  }
}
