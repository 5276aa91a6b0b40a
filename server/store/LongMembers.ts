import type { Item } from "../records/Item.ts";
import type { Collection } from "./Collection.ts";
import type { Database } from "./Database.ts";
import { sql } from "./sql.ts";

/** In characters of JSON: so much of an item is held in memory. */
export const MOST_HELD = 20_000;
/** So much of what was read lately stays at hand. */
const MOST_RECENT = 20_000_000;

/**
 * The members that are too long to be held in memory, mostly of lists and templates. Each has a row of its own, which is
 * read when somebody asks for it: to look through all items costs no more than what is looked at.
 */
export class LongMembers {
  /** By their rows. A failed transaction has all items read anew: whoever has an earlier copy shares its members. */
  readonly #members = new Map<string, LongMember>();
  /** The latest last. */
  readonly #recent = new Map<LongMember, { value: unknown; length: number }>();
  #length = 0;

  constructor(readonly database: Database) {
    database.define(
      sql`CREATE TABLE IF NOT EXISTS longMembers (seq INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, item TEXT NOT NULL)`,
    );
  }

  /** Stores the longest members of an item, if it is too long. Returns the rest as JSON, and what is to be held. */
  store<T extends Item>(collection: Collection<T>, item: T, before?: T): { json: string; held: T } {
    const former = longMembersOf(before);
    const unchanged = new Map([...longMembersOf(item)].filter(([name, each]) => former.get(name) === each));
    const texts = new Map<string, string>();
    for (const name of Object.keys(item)) {
      const text = unchanged.has(name) ? undefined : JSON.stringify(item[name]);
      if (text !== undefined) texts.set(name, text);
    }
    const long = longestOf(texts, collection.idName);
    const place = [collection.name, collection.idOf(item)];
    for (const [name, member] of former) if (!unchanged.has(name)) this.#remove(member);

    const held: Item = {};
    for (const name of Object.keys(item)) {
      const text = long.get(name);
      const member = unchanged.get(name) ?? (text && this.#add([...place, name], item[name], text));
      if (member) member.define(held, name);
      else held[name] = item[name];
    }
    const rest = [...texts].filter(([name]) => !long.has(name));
    const json = `{${rest.map(([name, text]) => `${JSON.stringify(name)}:${text}`).join()}}`;
    return { json, held: held as T };
  }

  remove(item: Item | undefined): void {
    for (const member of longMembersOf(item).values()) this.#remove(member);
  }

  /** Gives the items of a collection, as their rows hold them, their long members. */
  addTo(collection: string, items: ReadonlyMap<string, Item>): void {
    const rows = this.database.read<string>(sql`SELECT id FROM longMembers WHERE id ->> 0 = ${collection}`);
    for (const row of rows) {
      const [, id, name] = JSON.parse(row);
      const item = items.get(id);
      if (item) this.#memberAt(row).define(item, name);
    }
  }

  #add(place: string[], value: unknown, text: string): LongMember {
    const member = this.#memberAt(JSON.stringify(place));
    this.database.afterRollback(() => this.#members.delete(member.row));
    this.database.write(sql`INSERT OR REPLACE INTO longMembers (id, item) VALUES (${member.row}, ${text})`);
    this.#remember(member, { value, length: text.length });
    return member;
  }

  #memberAt(row: string): LongMember {
    const member = this.#members.get(row) ?? new LongMember(row, this.#read);
    this.#members.set(row, member);
    return member;
  }

  #remove(member: LongMember): void {
    member.settle();
    this.#members.delete(member.row);
    this.#forget(member);
    this.database.write(sql`DELETE FROM longMembers WHERE id = ${member.row}`);
  }

  readonly #read = (member: LongMember): unknown => {
    const found = this.#recent.get(member) ?? this.#load(member);
    this.#remember(member, found);
    return found.value;
  };

  #load({ row }: LongMember) {
    const json = this.database.first<string>(sql`SELECT item FROM longMembers WHERE id = ${row}`) ?? "null";
    return { value: JSON.parse(json), length: json.length };
  }

  #remember(member: LongMember, found: { value: unknown; length: number }): void {
    this.#forget(member);
    this.#recent.set(member, found);
    this.#length += found.length;
    for (const oldest of this.#recent.keys()) {
      if (this.#length <= MOST_RECENT || oldest === member) break;
      this.#forget(oldest);
    }
  }

  #forget(member: LongMember): void {
    this.#length -= this.#recent.get(member)?.length ?? 0;
    this.#recent.delete(member);
  }
}

/** A copy of an item with other members. What is long and stays the same isn't read for it. */
export function copyWith<T extends Item>(item: T, members: Partial<T>): T {
  const copy = Object.defineProperties({}, Object.getOwnPropertyDescriptors(item));
  return Object.defineProperties(copy, Object.getOwnPropertyDescriptors(members)) as T;
}

const membersByGetter = new WeakMap<() => unknown, LongMember>();

class LongMember {
  #former?: { value: unknown };

  constructor(
    readonly row: string,
    readonly read: (member: LongMember) => unknown,
  ) {}

  define(item: Item, name: string): void {
    const get = () => (this.#former ?? { value: this.read(this) }).value;
    membersByGetter.set(get, this);
    Object.defineProperty(item, name, { get, enumerable: true, configurable: true });
  }

  /** To be called before the row changes: whoever has the item goes on reading what it was. */
  settle(): void {
    this.#former = { value: this.read(this) };
  }
}

function longMembersOf(item: Item | undefined): Map<string, LongMember> {
  const found = new Map<string, LongMember>();
  for (const [name, { get }] of Object.entries(Object.getOwnPropertyDescriptors(item ?? {}))) {
    const member = get && membersByGetter.get(get);
    if (member) found.set(name, member);
  }
  return found;
}

/** Those of the texts without which the others are short enough. An item is found by its id, which stays. */
function longestOf(texts: ReadonlyMap<string, string>, idName: string): ReadonlyMap<string, string> {
  const lengthOf = ([name, text]: [string, string]) => name.length + text.length;
  let length = [...texts].reduce((sum, member) => sum + lengthOf(member), 0);
  const longest = new Map<string, string>();
  if (length <= MOST_HELD) return longest;
  const members = [...texts].filter(([name]) => name !== idName);
  for (const member of members.sort((one, other) => lengthOf(other) - lengthOf(one))) {
    if (length <= MOST_HELD) break;
    longest.set(...member);
    length -= lengthOf(member);
  }
  return longest;
}
