import type { Database } from "../store/Database.ts";
import { type Sql, sql } from "../store/sql.ts";
import type { FormContent } from "./Form.ts";

/** In characters of JSON. */
const LONGEST_WITHIN = 20_000;

interface WithContent {
  content: FormContent;
}

/**
 * The contents of long documents. Each is stored once, for the version that brought it and for the document that has it:
 * to lock, mark or share a long document takes no longer than a short one.
 */
export class LongContents {
  /** The rows of contents that were stored or read, as long as somebody has these. */
  readonly #ids = new WeakMap<FormContent, string>();

  constructor(readonly database: Database) {
    database.define(
      sql`CREATE TABLE IF NOT EXISTS longContents (seq INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, item TEXT NOT NULL)`,
    );
  }

  /** Gives a long content a row, which `toJson` then names. */
  store(id: string, content: FormContent): void {
    const json = JSON.stringify(content);
    if (json.length <= LONGEST_WITHIN) return;
    this.database.write(sql`INSERT INTO longContents (id, item) VALUES (${id}, ${json})`);
    this.#ids.set(content, id);
  }

  remove(id: string): void {
    this.database.write(sql`DELETE FROM longContents WHERE id = ${id}`);
  }

  /** Whether a content has a row. The transaction that stored it may have failed. */
  has(content: FormContent): boolean {
    const id = this.#ids.get(content) ?? null;
    return this.database.first(sql`SELECT 1 FROM longContents WHERE id = ${id}`) !== undefined;
  }

  /** An item with its content, or with the name of the row that has it. */
  toJson<T extends WithContent>(item: T): string {
    if (!this.has(item.content)) return JSON.stringify(item);
    return JSON.stringify({ contentId: this.#ids.get(item.content), ...item, content: undefined });
  }

  /** Reads the content only when somebody asks for it. */
  fromJson<T extends WithContent>(json: string): T {
    const { contentId, ...item } = JSON.parse(json);
    if (contentId === undefined) return item;
    let content: FormContent | undefined;
    const get = () => {
      content ??= this.#read(contentId);
      return content;
    };
    return Object.defineProperty(item, "content", { get, enumerable: true });
  }

  /** The length of an item's long content, in bytes. */
  lengthFor(item: Sql): Sql {
    const id = sql`iif(${item} GLOB '{"contentId":*', ${item} ->> 'contentId', NULL)`;
    return sql`coalesce((SELECT octet_length(item) FROM longContents WHERE id = ${id}), 0)`;
  }

  #read(id: string): FormContent {
    const json = this.database.first<string>(sql`SELECT item FROM longContents WHERE id = ${id}`);
    if (json === undefined) throw new Error("This version has been deleted.");
    const content = JSON.parse(json);
    this.#ids.set(content, id);
    return content;
  }
}
