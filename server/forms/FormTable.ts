import { setImmediate } from "node:timers/promises";
import { withoutNoise } from "../../src/base/numbers/numberFormat.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { idToDate } from "../../src/base/values/ids.ts";
import type { Database } from "../store/Database.ts";
import type { TagName } from "../store/records.ts";
import { allOf, among, anyOf, not, type OpenValue, type Sql, sql } from "../store/sql.ts";
import { Table } from "../store/Table.ts";
import { FilteredRows } from "./FilteredRows.ts";
import type { Form } from "./Form.ts";
import { FormMemory } from "./FormMemory.ts";
import type { LongData } from "./LongData.ts";

const keys = {
  tenant: ({ tenantId }: Form) => tenantId,
  company: companiesOf,
  partner: partnersOf,
  template: ({ content }: Form) => content.templateId,
  owner: ({ ownerId }: Form) => ownerId ?? "",
  grantee: ({ grants }: Form) => grants.map((grant) => grant.userId),
  /** The empty text stands for none. */
  divider: ({ content }: Form) => (content.divs.length ? content.divs : ""),
  tag: ({ content }: Form) => content.tags,
  group: ({ groupIds }: Form) => groupIds,
  parent: ({ content }: Form) => content.parentIds,
  state: ({ lockedBy }: Form) => (lockedBy ? "locked" : undefined),
  creator: ({ content }: Form) => content.creatorUUID,
  attachment: ({ attachments }: Form) => attachments.map((each) => each.attachmentId),
};

/**
 * In characters: so much of a document's texts is indexed with it. The rest follows in portions, as a megabyte takes a third
 * of a second.
 */
const PORTION = 50_000;
/** Longer ones are looked for by what they begin with, so that each stands in a portion as a whole. */
const LONGEST_PHRASE = 1000;
/** A document's portions have its row's number and a multiple of this one. */
const NEXT_PORTION = 2 ** 32;

/** The text index knows runs of three letters. Shorter runs are filled up with this mark, which no text holds. */
const FILLER = "\x01";

export type MarkKind = "tag" | "group" | "owner";

export interface FoundForms {
  ids: string[];
  /** How many there are in all. */
  total: number;
}

export interface FormCounts {
  total: number;
  /** How many have each template, tag and owner, by their ids. */
  counts: Partial<Record<"template" | "tag" | "owner", Record<string, number>>>;
}

/** A template that hides values in documents with one of the wanted tags, if there are any, and none of the unwanted ones. */
export interface HidingRule {
  templateId: string;
  wanted: string[];
  unwanted: string[];
}

/** What a template hides: whether keys with one of these beginnings, of which the longest counts, and whether all others. */
export interface HiddenKeys {
  /** They end with the sign behind a field's key: "colour-" stands for "colour" and "colour-display", too. */
  beginnings: Record<string, boolean>;
  hidesTheRest: boolean;
}

const textIndex = sql`CREATE VIRTUAL TABLE IF NOT EXISTS formSearch
                      USING fts5(text, tokenize = 'trigram case_sensitive 1', content = '', contentless_delete = 1)`;

/** The documents, by `sortDate` in milliseconds, with their texts indexed. Case and accents never count. */
export class FormTable extends Table<Form, keyof typeof keys> {
  protected override readonly indexVersion = 3;
  #isIndexing = false;

  constructor(
    database: Database,
    readonly longData: LongData,
  ) {
    super(database, "forms", "formId", { keys, order: ({ content }) => Date.parse(content.sortDate) || 0 });
    database.define(
      sql`CREATE TABLE IF NOT EXISTS formTexts (seq INTEGER PRIMARY KEY, texts TEXT NOT NULL)`,
      textIndex,
      // Documents of which only the first portion is indexed so far, numbered anew with each change.
      sql`CREATE TABLE IF NOT EXISTS formTextsLeft
          (number INTEGER PRIMARY KEY AUTOINCREMENT, seq INTEGER NOT NULL UNIQUE)`,
      // Long documents whose texts are still those of before their latest change.
      sql`CREATE TABLE IF NOT EXISTS formTextsDue (seq INTEGER PRIMARY KEY)`,
      // The latest change of each document, numbered in the order of their arrival.
      sql`CREATE TABLE IF NOT EXISTS formChanges
          (number INTEGER PRIMARY KEY AUTOINCREMENT, seq INTEGER NOT NULL UNIQUE)`,
    );
  }

  /**
   * Numbers were once indexed with the tail of digits that a formula leaves. Only documents that have one are indexed
   * anew: all of a large company's take minutes.
   */
  override updateIndex(): void {
    this.#mendTextIndex();
    super.updateIndex();
    if (this.database.first(sql`SELECT keys FROM indexed WHERE name = 'formNumbers'`)) return;
    const withManyDigits = `*${"[0-9.]".repeat(17)}*`;
    for (const seq of this.database.rows(sql`SELECT seq FROM formTexts WHERE texts GLOB ${withManyDigits}`)) {
      const form = this.readFirst(sql`SELECT item FROM forms WHERE seq = ${seq}`);
      if (form) this.index(form, seq);
    }
    this.database.write(sql`INSERT INTO indexed VALUES ('formNumbers', 'as shown')`);
  }

  /**
   * SQLite 3.45 breaks the index when it merges parts of it because much of them was deleted, while another merge is under
   * way. So it no longer does the former. An index that broke earlier is built anew, and documents are looked through until
   * their turn comes.
   */
  #mendTextIndex(): void {
    const { database } = this;
    try {
      database.first(sql`SELECT rowid FROM formSearch WHERE rowid = 0`);
    } catch (error) {
      if (Object(error).code !== "SQLITE_CORRUPT_VTAB") throw error;
      // It can be removed only when it seems to be whole: empty.
      database.write(sql`UPDATE formSearch_data SET block = x'00000000ff000001000000' WHERE id = 10`);
      database.write(sql`DROP TABLE formSearch`);
      database.write(textIndex);
      database.write(sql`INSERT OR IGNORE INTO formTextsLeft (seq) SELECT seq FROM formTexts`);
    }
    database.write(sql`INSERT INTO formSearch (formSearch, rank) VALUES ('deletemerge', 0)`);
  }

  override lengthOf(ids: readonly string[]): number {
    const length = sql`octet_length(item) + ${this.longData.lengthFor(sql`forms.item`)}`;
    return this.database.first(sql`SELECT sum(${length}) FROM forms WHERE id IN ${among(ids)}`) ?? 0;
  }

  /** With the values of its versions, which go in the same transaction. */
  override remove(formId: string): void {
    super.remove(formId);
    this.longData.removeOf(formId);
  }

  protected override toJson(form: Form): string {
    return this.longData.toJson(form);
  }

  protected override fromJson(json: string): Form {
    return this.longData.fromJson(json);
  }

  /** When the first of a company's documents arrived, by the time in its id. */
  firstUploadOf(tenantId: string): string | undefined {
    return idToDate(this.oldest("tenant", tenantId)?.formId)?.toISOString();
  }

  /** A company's documents that meet the conditions, read one by one. */
  newest(tenantId: string, where: readonly Sql[]): Generator<Form> {
    const rows = new FilteredRows(this.database, new FormMemory(this.database, this.longData));
    const settled = where.map((condition) => rows.settle(condition));
    return this.each("company", tenantId, { where: settled, descending: true });
  }

  /** Their rows, the newest first. */
  newestRows(tenantId: string, where: readonly Sql[]): number[] {
    return this.database.rows(
      sql`SELECT seq ${this.found("company", tenantId, { where })} ORDER BY sort DESC, seq DESC`,
    );
  }

  /** The newest of them by their ids, worked out beside the server. */
  async find(tenantId: string, where: readonly Sql[], limit: number, skip: number): Promise<FoundForms> {
    const found = this.found("company", tenantId, { where });
    // Hits that all fit on the first page are counted there: to find few takes as long as to find many.
    const pageOf = (hits: Sql) =>
      sql`SELECT json_object(
            'total', iif(${skip} = 0 AND count(*) < ${limit}, count(*), (SELECT count(*) ${hits})),
            'ids', json_group_array(id))
          FROM (SELECT seq ${hits} ORDER BY sort DESC, seq DESC LIMIT ${limit} OFFSET ${skip}) AS page
          CROSS JOIN forms USING (seq)`;
    // Most lists come straight from the index: to go through it twice takes a tenth of collecting and sorting all hits.
    if (!isSlow(found) && !isOpen(found)) return this.#askAside(pageOf(found));
    return this.#askAside(
      sql`WITH hits AS MATERIALIZED (SELECT seq, sort ${found}) ${pageOf(sql`FROM hits`)}`,
    );
  }

  /** Counts them beside the server. */
  async countEach(tenantId: string, where: readonly Sql[]): Promise<FormCounts> {
    return this.#askAside(
      sql`WITH hits AS MATERIALIZED (SELECT seq ${this.found("company", tenantId, { where })})
          SELECT json_object(
            'total', (SELECT count(*) FROM hits),
            'counts', json_group_object(key, json(numbers)))
          FROM (SELECT key, json_group_object(value, number) AS numbers
                FROM (SELECT key, value, count(*) AS number FROM hits CROSS JOIN ${this.keys} AS entry USING (seq)
                      WHERE key IN ('template', 'tag', 'owner') GROUP BY key, value)
                GROUP BY key)`,
      true,
    );
  }

  /** A condition: among a company's documents that meet another one, those whose content meets a role's conditions. */
  meets(tenantId: string, where: Sql, conditions: Omit<OpenValue, "among">): Sql {
    const among = sql`SELECT seq ${this.found("company", tenantId, { where: [where] })}`;
    return sql`+found.seq IN (SELECT value FROM json_each(${{ ...conditions, among }}))`;
  }

  /** A condition: a user was given the right to see the document, and still has it. */
  isGranted(userId: string, now: number): Sql {
    return sql`+found.seq IN (
      SELECT seq FROM ${this.keys} AS entry CROSS JOIN forms USING (seq), json_each(item, '$.grants') AS held
      WHERE entry.key = 'grantee' AND entry.value = ${userId}
        AND held.value ->> 'userId' = ${userId} AND held.value ->> 'view'
        AND (coalesce(held.value ->> 'endDate', '') = ''
             OR round(unixepoch(held.value ->> 'endDate', 'subsec') * 1000) > ${now}))`;
  }

  /**
   * Those documents with attachments that this one was made from, directly or not, and that a company has: there can be
   * thousands of others, and large ones.
   */
  ancestorsWithAttachments(formId: string, companyId: string): string[] {
    const isAtCompany = sql`EXISTS (SELECT 1 FROM ${this.keys} AS entry WHERE entry.seq = parent.seq
                                    AND entry.key = 'company' AND entry.value = ${companyId})`;
    return this.database.read<string>(
      sql`WITH RECURSIVE above (seq) AS (
            SELECT seq FROM forms WHERE id = ${formId}
            UNION
            SELECT parent.seq FROM above CROSS JOIN ${this.keys} AS entry USING (seq)
            CROSS JOIN forms AS parent ON parent.id = entry.value
            WHERE entry.key = 'parent' AND ${isAtCompany})
          SELECT id FROM above CROSS JOIN forms USING (seq)
          WHERE id <> ${formId} AND EXISTS (SELECT 1 FROM ${this.keys} AS entry
                                           WHERE entry.seq = above.seq AND entry.key = 'attachment')`,
    );
  }

  /** The ids without those of documents that a company doesn't have, or that belong to one of the others. */
  withoutForeign(ids: readonly string[], companyId: string, others: readonly string[]): string[] {
    const has = (key: string, values: readonly string[]) =>
      sql`EXISTS (SELECT 1 FROM ${this.keys} AS entry WHERE entry.seq = forms.seq AND entry.key = ${key}
                  AND entry.value IN ${among(values)})`;
    return this.database.read<string>(
      sql`SELECT wanted.value FROM json_each(${JSON.stringify(ids)}) AS wanted LEFT JOIN forms ON forms.id = wanted.value
          WHERE forms.seq IS NULL OR (${has("company", [companyId])} AND NOT ${has("tenant", others)})`,
    );
  }

  /** The ids of all that documents are marked with, and the empty text if some have no owner. */
  marksOf(kind: MarkKind): string[] {
    return this.database.read<string>(sql`SELECT DISTINCT value FROM ${this.keys} WHERE key = ${kind}`);
  }

  /** Who has documents open for editing. */
  editors(): string[] {
    return this.database.read<string>(
      sql`SELECT DISTINCT item ->> 'lockedBy' FROM ${this.keys} AS entry CROSS JOIN forms USING (seq)
          WHERE entry.key = 'state' AND entry.value = 'locked'`,
    );
  }

  /** A condition: a user has the document open for editing. */
  isLockedBy(userId: string): Sql {
    return sql`(SELECT item ->> 'lockedBy' FROM forms WHERE forms.seq = found.seq) = ${userId}`;
  }

  /** Those of its partners' tags that a company sees on documents: what partners don't share, only on their own. */
  tagsAt(companyId: string, tags: readonly TagName[]): string[] {
    const wanted = tags.map(({ tagId, tenantId, syncInject }) => ({
      tagId,
      owner: syncInject ? "" : tenantId,
    }));
    const has = (key: "company" | "tenant", value: Sql) =>
      sql`EXISTS (SELECT 1 FROM ${this.keys} AS entry WHERE entry.seq = found.seq
                  AND entry.key = ${key} AND entry.value = ${value})`;
    const isSeen = sql`${has("company", sql`${companyId}`)}
                       AND (tag.value ->> 'owner' = '' OR ${has("tenant", sql`tag.value ->> 'owner'`)})`;
    return this.database.read<string>(
      sql`SELECT tag.value ->> 'tagId' FROM json_each(${JSON.stringify(wanted)}) AS tag
          WHERE EXISTS (SELECT 1 FROM ${this.keys} AS found
                        WHERE found.key = 'tag' AND found.value = tag.value ->> 'tagId' AND ${isSeen})`,
    );
  }

  /**
   * Whether a company has documents of a template, besides those of these companies. It looks at the company's documents
   * one by one: a partner has far fewer than there are of the template.
   */
  hasAnyOf(templateId: string, companyId: string, besides: readonly string[]): boolean {
    const isOfTemplate = sql`EXISTS (SELECT 1 FROM ${this.keys} AS entry WHERE entry.seq = found.seq
                                     AND entry.key = 'template' AND entry.value = ${templateId})`;
    const where = [isOfTemplate, not(this.has("tenant", besides))];
    return this.hasAny("template", templateId) && this.hasAny("company", companyId, { where });
  }

  /** The templates of the documents that a user was given the right to see, or that lie in these dividers themselves. */
  templatesOpenTo(userId: string, now: number, dividers: readonly string[]): string[] {
    const granted = sql`SELECT seq ${this.found("grantee", userId, { where: [this.isGranted(userId, now)] })}`;
    const divided = sql`SELECT seq FROM ${this.keys} WHERE key = 'divider' AND value IN ${among(dividers)}`;
    return this.database.read<string>(
      sql`SELECT DISTINCT value FROM (${granted} UNION ${divided}) AS open CROSS JOIN ${this.keys} AS entry USING (seq)
          WHERE entry.key = 'template'`,
    );
  }

  /** A condition: the word stands in the id, the title or a value; "*" stands for anything within one of them. */
  holds(word: string): Sql {
    const pattern = plain(word).replace(/^\*+|\*+$/g, "");
    const isFound = allOf([holdsParts(pattern), hasText(`*${pattern}*`, sql`TRUE`)]);
    const isWhole = !pattern.includes("*") && pattern.length <= LONGEST_PHRASE;
    return isWhole ? anyOf([isIndexed(pattern), allOf([isLeft, isFound])]) : isFound;
  }

  /**
   * A condition: the document has one of these templates, and the tags with which that hides values. There can be
   * thousands of templates, so they come as a list: a query of many conditions is one that SQLite refuses.
   */
  hidesValues(rules: readonly HidingRule[]): Sql {
    const hasTag = (tags: "wanted" | "unwanted") =>
      sql`EXISTS (SELECT 1 FROM json_each(rule.value -> ${tags}) AS tag CROSS JOIN ${this.keys} AS held
                  WHERE held.seq = entry.seq AND held.key = 'tag' AND held.value = tag.value)`;
    return sql`+found.seq IN (
      SELECT seq FROM json_each(${JSON.stringify(rules)}) AS rule CROSS JOIN ${this.keys} AS entry
      WHERE entry.key = 'template' AND entry.value = rule.value ->> 'templateId'
        AND (json_array_length(rule.value -> 'wanted') = 0 OR ${hasTag("wanted")}) AND NOT ${hasTag("unwanted")})`;
  }

  /**
   * Like `holds`, but values that the document's template hides don't count.
   * @param hidden JSON with a member for each template, as `HiddenKeys` describes them.
   */
  holdsInOpen(word: string, hidden: string): Sql {
    const ofTemplate = sql`(${hidden} -> (SELECT value FROM ${this.keys} WHERE seq = found.seq AND key = 'template'))`;
    const asItsField = sql`SELECT NOT known.value FROM json_each(${ofTemplate} -> 'beginnings') AS known
                           WHERE instr(field.key || '-', known.key) = 1
                           ORDER BY length(known.key) DESC LIMIT 1`;
    const asTheRest = sql`NOT ${ofTemplate} ->> 'hidesTheRest'`;
    return hasText(`*${plain(word)}*`, sql`(field.key = '' OR coalesce((${asItsField}), ${asTheRest}))`);
  }

  /** A condition: a field, in any of its rows, has this value; "*" stands for anything. */
  hasValue(key: string, pattern: string): Sql {
    return allOf([holdsParts(plain(pattern)), hasText(plain(pattern), sql`field.key = ${key}`)]);
  }

  /** A condition: a field has a value within bounds. Dates and times as forms store them sort as texts. */
  hasValueBetween(key: string, from: string, to: string): Sql {
    const isWithin = sql`entry.value >= ${plain(from)} AND substr(entry.value, 1, ${to.length}) <= ${plain(to)}`;
    return hasEntry(sql`field.key = ${key} AND ${isWithin}`, sql`instr(texts, ${JSON.stringify(key)})`);
  }

  /** A condition: a field has a number within bounds. A bound that is no number is met by none. */
  hasNumberBetween(key: string, from: number, to: number): Sql {
    if (!Number.isFinite(from) || !Number.isFinite(to)) return sql`FALSE`;
    const isWithin = sql`entry.value GLOB '*[0-9]' AND CAST(entry.value AS REAL) BETWEEN ${from} AND ${to}`;
    return hasEntry(sql`field.key = ${key} AND ${isWithin}`, sql`instr(texts, ${JSON.stringify(key)})`);
  }

  /** A condition: a field has a value that is part of one of the texts. */
  hasValueWithin(key: string, texts: readonly string[]): Sql {
    return hasEntry(sql`field.key = ${key} AND instr(${plain(texts.join("\n"))}, entry.value)`);
  }

  protected override index(form: Form, seq: number, before?: Form): void {
    super.index(form, seq);
    this.#noteChange(seq);
    const { title } = form.content;
    const hasItsTexts = before?.content.title === title && this.longData.isSame(before.content, form.content);
    if (hasItsTexts) return; // locked, marked or shared
    if (this.longData.includes(form.content)) {
      this.database.write(sql`INSERT OR IGNORE INTO formTextsDue VALUES (${seq})`);
      this.database.goOn(() => this.#indexDue(seq));
      this.database.afterCommit(() => this.indexTheRest()); // what a full disk has refused before
    } else this.#indexTexts(form, seq);
  }

  #indexDue(seq: number): void {
    const due = sql`FROM formTextsDue WHERE seq = ${seq}`;
    if (this.database.first(sql`SELECT seq ${due}`) === undefined) return;
    this.database.write(sql`DELETE ${due}`);
    const form = this.readFirst(sql`SELECT item FROM forms WHERE seq = ${seq}`);
    if (form) this.#indexTexts(form, seq);
  }

  #indexTexts(form: Form, seq: number): void {
    const texts = textsOf(form);
    const json = JSON.stringify(texts);
    if (this.database.first(sql`SELECT texts FROM formTexts WHERE seq = ${seq}`) === json) return;
    this.#removeTexts(seq);
    this.database.write(sql`INSERT INTO formTexts VALUES (${seq}, ${json})`);
    const portions = portionsOf(texts);
    this.#addPortion(seq, 0, portions[0]);
    if (portions.length === 1) return;
    this.database.write(sql`INSERT INTO formTextsLeft (seq) VALUES (${seq})`);
    this.database.afterCommit(() => this.indexTheRest());
  }

  /** Goes on with what an earlier run of the server has left, and with documents of which only the first portion is indexed. */
  async indexTheRest(): Promise<void> {
    if (this.#isIndexing) return;
    this.#isIndexing = true;
    try {
      for (const seq of this.database.rows(sql`SELECT seq FROM formTextsDue`)) {
        await setImmediate();
        await this.database.transaction(() => this.#indexDue(seq));
      }
      const next = () => this.database.first<number>(sql`SELECT min(number) FROM formTextsLeft`);
      for (let number = next(); number; number = next()) await this.#indexRestOf(number);
    } finally {
      this.#isIndexing = false;
    }
  }

  async #indexRestOf(number: number): Promise<void> {
    const left = sql`FROM formTextsLeft WHERE number = ${number}`;
    const json = this.database.first<string>(
      sql`SELECT texts FROM formTexts WHERE seq = (SELECT seq ${left})`,
    );
    const portions = portionsOf(JSON.parse(json ?? "{}"));
    for (let place = 0; place <= portions.length; place++) {
      await setImmediate();
      await this.database.transaction(() => {
        const seq = this.database.first<number>(sql`SELECT seq ${left}`);
        if (seq === undefined) return; // changed or removed meanwhile
        if (place < portions.length) this.#addPortion(seq, place, portions[place]);
        else this.database.write(sql`DELETE ${left}`);
      });
    }
  }

  /** An earlier run of the server may have added it already. */
  #addPortion(seq: number, place: number, text: string): void {
    const row = seq + place * NEXT_PORTION;
    if (this.#isInIndex(row)) return;
    this.database.write(
      sql`INSERT INTO formSearch (rowid, text) VALUES (CAST(${row} AS INTEGER), ${withShortRuns(text)})`,
    );
  }

  protected override unindex(seq: number): void {
    super.unindex(seq);
    this.#noteChange(seq);
    this.#removeTexts(seq);
  }

  #noteChange(seq: number): void {
    this.database.write(sql`INSERT OR REPLACE INTO formChanges (seq) VALUES (${seq})`);
  }

  async #askAside<Answer>(query: Sql, takesLong = isSlow(query)): Promise<Answer> {
    const { readers } = this.database;
    const json = isOpen(query)
      ? await readers.run<string>(new URL("./readFiltered.ts", import.meta.url), query)
      : await readers.read<string>(query, takesLong);
    return JSON.parse(json);
  }

  #removeTexts(seq: number): void {
    this.database.write(sql`DELETE FROM formTexts WHERE seq = ${seq}`);
    this.database.write(sql`DELETE FROM formTextsLeft WHERE seq = ${seq}`);
    for (let row = seq; ; row += NEXT_PORTION) {
      if (!this.#isInIndex(row)) return;
      this.database.write(sql`DELETE FROM formSearch WHERE rowid = CAST(${row} AS INTEGER)`);
    }
  }

  #isInIndex(row: number): boolean {
    const found = sql`SELECT rowid FROM formSearch WHERE rowid = CAST(${row} AS INTEGER)`;
    return this.database.first(found) !== undefined;
  }
}

/** What searches texts takes a second where no index narrows it. */
function isSlow({ text }: Sql): boolean {
  return /formTexts|formSearch/.test(text);
}

/** Whether documents have to be read to answer it. */
function isOpen({ values }: Sql): boolean {
  return values.some((value) => typeof value === "object" && value !== null);
}

/** The owner of a document and the partners that have it. */
export function companiesOf(form: Form): string[] {
  return [form.tenantId, ...partnersOf(form)];
}

function partnersOf({ link, shares }: Form): string[] {
  return [...(link ? [link.partnerId] : []), ...shares.map((share) => share.tenantId)];
}

/** The values of each field as they are shown, whatever their rows; under the empty key the id and the title. */
function textsOf({ formId, content }: Form): Record<string, string[]> {
  const texts = new Map([["", new Set([formId, plain(content.title)])]]);
  for (const { k, v } of content.data) {
    const key = removeKeyIndices(k);
    const text = plain(String(withoutNoise(v) ?? ""));
    const known = texts.get(key);
    if (known) known.add(text);
    else texts.set(key, new Set([text]));
  }
  return Object.fromEntries([...texts].map(([key, values]) => [key, [...values]]));
}

/** The text, and behind it each of its letters and pairs of letters once, in the form that `indexed` looks for. */
function withShortRuns(text: string): string {
  const followers = new Map<number, Set<number>>();
  // A long text has the same few pairs of Latin letters again and again: to look up each of them takes a second.
  const isKnown = new Uint8Array(256 * 256);
  let last = Number.NaN;
  for (let at = 0; at < text.length; at += last > 0xffff ? 2 : 1) {
    const code = text.codePointAt(at) ?? 0;
    const pair = last < 256 && code < 256 ? 256 * last + code : undefined;
    if (pair === undefined || !isKnown[pair]) {
      if (!followers.has(code)) followers.set(code, new Set());
      followers.get(last)?.add(code);
    }
    if (pair !== undefined) isKnown[pair] = 1;
    last = code;
  }
  const runs = [...followers].flatMap(([letter, next]) => [
    String.fromCodePoint(letter),
    ...Array.from(next, (each) => String.fromCodePoint(letter, each)),
  ]);
  return [text, ...runs, ""].join(FILLER);
}

/** What to look for in the index to find a part of a text. */
function indexed(part: string): string {
  return [...part].length < 3 ? FILLER + part + FILLER : part;
}

/** A condition: only the first portion of the document's texts is indexed so far. */
const isLeft = sql`+found.seq IN (SELECT seq FROM formTextsLeft)`;

/** Queries the index for what stands between the stars, which spares the look at most documents. */
function holdsParts(pattern: string): Sql {
  const parts = [...new Set(pattern.split("*"))].filter(Boolean);
  return anyOf([allOf(parts.map((part) => isIndexed(part.slice(0, LONGEST_PHRASE)))), isLeft]);
}

/** A condition: an indexed portion holds the phrase. */
function isIndexed(phrase: string): Sql {
  const match = `"${indexed(phrase).replaceAll('"', '""')}"`;
  return sql`+found.seq IN (SELECT rowid % ${NEXT_PORTION} FROM formSearch WHERE formSearch MATCH ${match})`;
}

/** All texts, cut so that no phrase is lost between two portions. */
function portionsOf(texts: Record<string, string[]>): string[] {
  const text = [...new Set(Object.values(texts).flat())].join("\n");
  const count = Math.max(1, Math.ceil(text.length / PORTION));
  return Array.from({ length: count }, (_, place) =>
    text.slice(place * PORTION, (place + 1) * PORTION + LONGEST_PHRASE),
  );
}

/** GLOB never goes back to an earlier star, so no pattern takes long. */
function hasText(pattern: string, inField: Sql): Sql {
  const inJson = glob(`*${JSON.stringify(pattern).slice(1, -1)}*`);
  return hasEntry(
    sql`${inField} AND field.value GLOB ${inJson} AND entry.value GLOB ${glob(pattern)}`,
    sql`texts GLOB ${inJson}`,
  );
}

/** The first look is at a document's texts as a whole: far quicker than taking them apart. */
function hasEntry(fits: Sql, firstLook = sql`TRUE`): Sql {
  return sql`EXISTS (SELECT 1 FROM formTexts, json_each(texts) AS field, json_each(field.value) AS entry
                     WHERE formTexts.seq = found.seq AND ${firstLook} AND ${fits})`;
}

function glob(pattern: string): string {
  return pattern.replace(/[?[]/g, "[$&]");
}

/** SQLite ends a text at its first NUL. */
function plain(text: string): string {
  return searchable(text).replaceAll("\0", " ").replaceAll(FILLER, " ");
}
