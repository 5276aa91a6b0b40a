import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { packRowNames, unpackRowNames } from "../../src/base/entries/rowNames.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Database } from "./Database.ts";
import { copyWith } from "./LongMembers.ts";
import { newId } from "./newId.ts";
import { type Sql, sql } from "./sql.ts";

/** In characters of JSON. */
const LONGEST_WITHIN = 20_000;

/** A document, or one of its versions. */
type WithContent = Pick<Form, "formId" | "content">;
/** A list of values, or what reads it. */
type Source = DataEntry[] | (() => DataEntry[]);

/**
 * The values of long documents. Each list of them is stored once, for the document and all versions that have it: to lock,
 * mark or share a long document writes no more than for a short one.
 */
export class LongData {
  /** The rows of lists that were stored or read, and of those that can be read, as long as somebody has these. */
  readonly #ids = new WeakMap<Source, string>();

  constructor(readonly database: Database) {
    database.define(
      sql`CREATE TABLE IF NOT EXISTS longData
          (seq INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, formId TEXT NOT NULL, data TEXT NOT NULL)`,
      sql`CREATE INDEX IF NOT EXISTS longData_of ON longData (formId)`,
    );
  }

  /** An item with its values, or with the name of the row that has them. */
  toJson(item: WithContent): string {
    const dataId = this.#idFor(item);
    if (dataId === undefined) return JSON.stringify(item);
    const { rowNames } = item.content;
    const content = {
      ...copyWith(item.content, { data: undefined }),
      rowNames: rowNames && packRowNames(rowNames),
    };
    return JSON.stringify({ dataId, ...item, content });
  }

  /** Reads long values only when somebody asks for them. */
  fromJson<T extends WithContent>(json: string): T {
    const { dataId, ...item } = JSON.parse(json);
    if (dataId === undefined) return item;
    const { rowNames } = item.content;
    if (rowNames) item.content.rowNames = unpackRowNames(rowNames);
    let data: DataEntry[] | undefined;
    const get = () => {
      data ??= this.#read(dataId);
      return data;
    };
    Object.defineProperty(item.content, "data", { get, enumerable: true, configurable: true });
    this.#ids.set(get, dataId);
    return item;
  }

  /** Whether a content that was stored or read is long. */
  includes(content: FormContent): boolean {
    return this.#ids.has(sourceOf(content));
  }

  /** Removes those of a document and of all its versions. */
  removeOf(formId: string): void {
    this.database.write(sql`DELETE FROM longData WHERE formId = ${formId}`);
  }

  /** Gives a document's values to another one, which gets its versions. */
  handOn(formId: string, successorId: string): void {
    this.database.write(sql`UPDATE longData SET formId = ${successorId} WHERE formId = ${formId}`);
  }

  /** Whether two contents have the same list of values. It reads none. */
  isSame(one: FormContent, other: FormContent): boolean {
    const [source, otherSource] = [sourceOf(one), sourceOf(other)];
    return source === otherSource || (this.#ids.get(source) ?? one) === this.#ids.get(otherSource);
  }

  /** Whether two contents hold the same values and files. Long values that nobody has changed aren't read for that. */
  hasSameFields(one: FormContent, other: FormContent): boolean {
    return (
      (this.isSame(one, other) || isSameData(one.data, other.data)) && isSameData(one.files, other.files)
    );
  }

  /** How many bytes an item's long values have. */
  lengthFor(item: Sql): Sql {
    const id = sql`iif(${item} GLOB '{"dataId":*', ${item} ->> 'dataId', NULL)`;
    return sql`coalesce((SELECT octet_length(data) FROM longData WHERE id = ${id}), 0)`;
  }

  /** The row of an item's values, which get one if they are long. */
  #idFor({ formId, content }: WithContent): string | undefined {
    const known = this.#ids.get(sourceOf(content));
    // The transaction that stored them may have failed, and a copy of a document has rows of its own.
    const isStored = sql`SELECT 1 FROM longData WHERE id = ${known ?? null} AND formId = ${formId}`;
    if (known && this.database.first(isStored)) return known;
    const json = JSON.stringify(content.data);
    if (json.length <= LONGEST_WITHIN) return undefined;
    const id = newId();
    this.database.write(sql`INSERT INTO longData (id, formId, data) VALUES (${id}, ${formId}, ${json})`);
    this.#ids.set(content.data, id);
    return id;
  }

  #read(id: string): DataEntry[] {
    const json = this.database.first<string>(sql`SELECT data FROM longData WHERE id = ${id}`);
    if (json === undefined) throw new Error("This document has been deleted.");
    const data = JSON.parse(json);
    this.#ids.set(data, id);
    return data;
  }
}

function sourceOf(content: FormContent): Source {
  const { get, value } = Object.getOwnPropertyDescriptor(content, "data") ?? {};
  return get ?? value;
}
