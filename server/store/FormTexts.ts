import { setImmediate } from "node:timers/promises";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { withoutNoise } from "../../src/base/numbers/decimals.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Form } from "../records/Form.ts";
import type { Database } from "./Database.ts";
import { allOf, among, anyOf, type Sql, sql } from "./sql.ts";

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

/** What a template hides: whether keys with one of these beginnings, of which the longest counts, and whether all others. */
export interface HiddenKeys {
  /** They end with the sign behind a field's key: "colour-" stands for "colour" and "colour-display", too. */
  beginnings: Record<string, boolean>;
  hidesTheRest: boolean;
}

const textIndex = sql`CREATE VIRTUAL TABLE IF NOT EXISTS formSearch
                      USING fts5(text, tokenize = 'trigram case_sensitive 1', content = '', contentless_delete = 1)`;

/** The texts of documents, to be searched. Case and accents never count. */
export class FormTexts {
  #isIndexing = false;

  constructor(
    readonly database: Database,
    /** The table with the documents' keys. */
    readonly keys: Sql,
    readonly documents: {
      /** The document in a row. If the known one still has its texts, it spares the look at long values. */
      read(seq: number, known?: Form): Form | undefined;
      /** What its template makes of its values; one for each key. */
      valuesOf(form: Form): DataEntry[];
    },
  ) {
    database.define(
      sql`CREATE TABLE IF NOT EXISTS formTexts (seq INTEGER PRIMARY KEY, texts TEXT NOT NULL)`,
      textIndex,
      // Documents of which only the first portion is indexed so far, numbered anew with each change.
      sql`CREATE TABLE IF NOT EXISTS formTextsLeft
          (number INTEGER PRIMARY KEY AUTOINCREMENT, seq INTEGER NOT NULL UNIQUE)`,
      // Documents whose texts are still those of before their latest change, or of an earlier Vexo.
      sql`CREATE TABLE IF NOT EXISTS formTextsDue (seq INTEGER PRIMARY KEY)`,
    );
  }

  /** A condition: the title or a value is like the pattern, in which "*" stands for anything. */
  holds(pattern: string): Sql {
    const wanted = plain(pattern).replace(/\*+/g, "*");
    const isFound = allOf([holdsParts(wanted), hasText(wanted, sql`TRUE`)]);
    const [, phrase] = /^\*([^*]+)\*$/.exec(wanted) ?? [];
    const isInIndex = phrase !== undefined && phrase.length <= LONGEST_PHRASE;
    return isInIndex ? anyOf([isIndexed(phrase), allOf([isLeft, isFound])]) : isFound;
  }

  /**
   * Like `holds`, but values that the document's template hides don't count.
   * @param hidden JSON with a member for each template, as `HiddenKeys` describes them.
   */
  holdsInOpen(pattern: string, hidden: string): Sql {
    const ofTemplate = sql`(${hidden} -> (SELECT value FROM ${this.keys} WHERE seq = found.seq AND key = 'template'))`;
    const asItsField = sql`SELECT NOT known.value FROM json_each(${ofTemplate} -> 'beginnings') AS known
                           WHERE instr(field.key || '-', known.key) = 1
                           ORDER BY length(known.key) DESC LIMIT 1`;
    const asTheRest = sql`NOT ${ofTemplate} ->> 'hidesTheRest'`;
    return hasText(plain(pattern), sql`(field.key = '' OR coalesce((${asItsField}), ${asTheRest}))`);
  }

  /** A condition: a field, in any of its rows, has this value; "*" stands for anything. */
  hasValue(key: string, pattern: string): Sql {
    return allOf([holdsParts(plain(pattern)), hasText(plain(pattern), sql`field.key = ${key}`)]);
  }

  /** A condition: a field has one of these values. For many, one look at each document is quicker than the index. */
  hasOneOf(key: string, patterns: readonly string[]): Sql {
    const whole = patterns.filter((pattern) => !pattern.includes("*")).map(plain);
    if (whole.length < 5) return anyOf(patterns.map((pattern) => this.hasValue(key, pattern)));
    const open = patterns.filter((pattern) => pattern.includes("*"));
    const isOne = sql`entry.value IN ${among(whole)}`;
    return anyOf([...open.map((pattern) => this.hasValue(key, pattern)), hasEntryIn(key, isOne)]);
  }

  /** A condition: a field has a value within bounds. Dates and times as forms store them sort as texts. */
  hasValueBetween(key: string, from: string, to: string): Sql {
    const isWithin = sql`entry.value >= ${plain(from)} AND substr(entry.value, 1, ${to.length}) <= ${plain(to)}`;
    return hasEntryIn(key, isWithin);
  }

  /** A condition: a field has a number within one of the ranges. A bound that is no number is met by none. */
  hasNumberWithin(key: string, ranges: readonly (readonly [from: number, to: number])[]): Sql {
    const right = ranges.filter((bounds) => bounds.every(Number.isFinite));
    if (!right.length) return sql`FALSE`;
    const isWithin = sql`entry.value GLOB '*[0-9]' AND EXISTS (
      SELECT 1 FROM json_each(${JSON.stringify(right)}) AS range
      WHERE CAST(entry.value AS REAL) BETWEEN range.value ->> 0 AND range.value ->> 1)`;
    return hasEntryIn(key, isWithin);
  }

  /** A condition: a field has a value that is part of one of the texts. */
  hasValueWithin(key: string, texts: readonly string[]): Sql {
    return hasEntryIn(key, sql`instr(${plain(texts.join("\n"))}, entry.value)`);
  }

  /**
   * Has a broken index built anew; until their turn comes, documents are looked through. SQLite 3.45 breaks it when parts
   * are merged because much of them was deleted, while another merge is under way. So the former is switched off.
   */
  mend(): void {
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

  /** Has documents indexed anew, one by one: those of a template that makes something else of their values, or all. */
  renew(templateId?: string): void {
    const isMade = templateId === undefined ? sql`TRUE` : sql`value = ${templateId}`;
    this.database.write(
      sql`INSERT OR IGNORE INTO formTextsDue SELECT seq FROM ${this.keys} WHERE key = 'template' AND ${isMade}`,
    );
    this.database.afterCommit(() => this.indexTheRest());
  }

  /** Takes a document's texts in place of its former ones; those of a long one when others have had their turn. */
  index(form: Form, seq: number, isLong: boolean): void {
    if (isLong) {
      this.database.write(sql`INSERT OR IGNORE INTO formTextsDue VALUES (${seq})`);
      this.database.goOn(() => this.#indexDue(seq, form));
    } else this.#index(form, seq);
    this.database.afterCommit(() => this.indexTheRest()); // also what a full disk has refused before
  }

  remove(seq: number): void {
    this.database.write(sql`DELETE FROM formTexts WHERE seq = ${seq}`);
    this.database.write(sql`DELETE FROM formTextsLeft WHERE seq = ${seq}`);
    for (let row = seq; ; row += NEXT_PORTION) {
      if (!this.#isInIndex(row)) return;
      this.database.write(sql`DELETE FROM formSearch WHERE rowid = CAST(${row} AS INTEGER)`);
    }
  }

  /** Goes on with what an earlier run of the server has left, and with documents of which only the first portion is indexed. */
  async indexTheRest(): Promise<void> {
    if (this.#isIndexing) return;
    this.#isIndexing = true;
    try {
      for (const work of this.#rest()) {
        await setImmediate();
        await this.database.transaction(work);
      }
    } finally {
      this.#isIndexing = false;
    }
  }

  *#rest(): Generator<() => void> {
    for (;;) {
      const due = this.database.first<number>(sql`SELECT seq FROM formTextsDue`);
      const left = this.database.first<number>(sql`SELECT min(number) FROM formTextsLeft`);
      if (due !== undefined) yield () => this.#indexDue(due);
      else if (left) yield* this.#restOf(left);
      else return;
    }
  }

  #indexDue(seq: number, known?: Form): void {
    const due = sql`FROM formTextsDue WHERE seq = ${seq}`;
    if (this.database.first(sql`SELECT seq ${due}`) === undefined) return;
    this.database.write(sql`DELETE ${due}`);
    const form = this.documents.read(seq, known);
    if (form) this.#index(form, seq);
  }

  #index(form: Form, seq: number): void {
    const texts = textsOf(form, this.documents.valuesOf(form));
    const json = JSON.stringify(texts);
    if (this.database.first(sql`SELECT texts FROM formTexts WHERE seq = ${seq}`) === json) return;
    this.remove(seq);
    this.database.write(sql`INSERT INTO formTexts VALUES (${seq}, ${json})`);
    const portions = portionsOf(texts);
    this.#addPortion(seq, 0, portions[0]);
    if (portions.length > 1) this.database.write(sql`INSERT INTO formTextsLeft (seq) VALUES (${seq})`);
  }

  *#restOf(number: number): Generator<() => void> {
    const left = sql`FROM formTextsLeft WHERE number = ${number}`;
    const json = this.database.first<string>(
      sql`SELECT texts FROM formTexts WHERE seq = (SELECT seq ${left})`,
    );
    for (const [place, text] of portionsOf(JSON.parse(json ?? "{}")).entries())
      yield () => {
        const seq = this.database.first<number>(sql`SELECT seq ${left}`);
        if (seq !== undefined) this.#addPortion(seq, place, text); // else it was changed or removed meanwhile
      };
    yield () => this.database.write(sql`DELETE ${left}`);
  }

  /** An earlier run of the server may have added it already. */
  #addPortion(seq: number, place: number, text: string): void {
    const row = seq + place * NEXT_PORTION;
    if (this.#isInIndex(row)) return;
    this.database.write(
      sql`INSERT INTO formSearch (rowid, text) VALUES (CAST(${row} AS INTEGER), ${withShortRuns(text)})`,
    );
  }

  #isInIndex(row: number): boolean {
    const found = sql`SELECT rowid FROM formSearch WHERE rowid = CAST(${row} AS INTEGER)`;
    return this.database.first(found) !== undefined;
  }
}

/** The values of each field as they are shown, whatever their rows; under the empty key the title. */
function textsOf({ content }: Form, data: DataEntry[]): Record<string, string[]> {
  const texts = new Map([["", new Set([plain(content.title)])]]);
  for (const { k, v } of data) {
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

function hasEntryIn(key: string, fits: Sql): Sql {
  return hasEntry(sql`field.key = ${key} AND ${fits}`, sql`instr(texts, ${JSON.stringify(key)})`);
}

/** The first look is at a document's texts as a whole: far quicker than taking them apart. */
function hasEntry(fits: Sql, firstLook: Sql): Sql {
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
