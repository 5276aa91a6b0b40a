import { searchable } from "../../src/base/text/searchFor.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { idToDate } from "../../src/base/values/ids.ts";
import type { Database } from "../store/Database.ts";
import { allOf, among, type Sql, sql } from "../store/sql.ts";
import { Table } from "../store/Table.ts";
import type { Form } from "./Form.ts";

const keys = {
  tenant: ({ tenantId }: Form) => tenantId,
  /** The owner and the partners that have the document. */
  company: (form: Form) => [form.tenantId, ...partnersOf(form)],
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

/** The text index knows runs of three letters. Shorter runs are filled up with this mark, which no text holds. */
const FILLER = "\x01";

/** The documents, by `sortDate` in milliseconds, with their texts indexed. Case and accents never count. */
export class FormTable extends Table<Form, keyof typeof keys> {
  protected override readonly indexVersion = 3;

  constructor(database: Database) {
    super(database, "forms", "formId", { keys, order: ({ content }) => Date.parse(content.sortDate) || 0 });
    database.define(
      sql`CREATE TABLE IF NOT EXISTS formTexts (seq INTEGER PRIMARY KEY, texts TEXT NOT NULL)`,
      sql`CREATE VIRTUAL TABLE IF NOT EXISTS formSearch
          USING fts5(text, tokenize = 'trigram case_sensitive 1', content = '', contentless_delete = 1)`,
    );
  }

  /** When the first of a company's documents arrived, by the time in its id. */
  firstUploadOf(tenantId: string): string | undefined {
    return idToDate(this.oldest("tenant", tenantId)?.formId)?.toISOString();
  }

  /** A condition: the word stands in the id, the title or a value; "*" stands for anything within one of them. */
  holds(word: string): Sql {
    const pattern = plain(word).replace(/^\*+|\*+$/g, "");
    if (!pattern.includes("*")) return holdsParts(pattern);
    return allOf([holdsParts(pattern), hasText(`*${pattern}*`, sql`TRUE`)]);
  }

  /** Like `holds`, but these fields don't count. */
  holdsOutside(word: string, keys: readonly string[]): Sql {
    return hasText(`*${plain(word)}*`, sql`field.key NOT IN ${among(keys)}`);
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

  /** Whether a condition reads the texts of documents, which takes a second where no index narrows them. */
  isSlow({ text }: Sql): boolean {
    return text.includes("formTexts");
  }

  protected override index(form: Form, seq: number): void {
    super.index(form, seq);
    const texts = textsOf(form);
    const json = JSON.stringify(texts);
    if (this.database.read(sql`SELECT texts FROM formTexts WHERE seq = ${seq}`)[0] === json) return;
    const text = withShortRuns([...new Set(Object.values(texts).flat())].join("\n"));
    this.#removeTexts(seq);
    this.database.write(sql`INSERT INTO formTexts VALUES (${seq}, ${json})`);
    this.database.write(sql`INSERT INTO formSearch (rowid, text) VALUES (CAST(${seq} AS INTEGER), ${text})`);
  }

  protected override unindex(seq: number): void {
    super.unindex(seq);
    this.#removeTexts(seq);
  }

  #removeTexts(seq: number): void {
    this.database.write(sql`DELETE FROM formTexts WHERE seq = ${seq}`);
    this.database.write(sql`DELETE FROM formSearch WHERE rowid = CAST(${seq} AS INTEGER)`);
  }
}

function partnersOf({ link, shares }: Form): (string | undefined)[] {
  return [link?.partnerId, ...shares.map((share) => share.tenantId)];
}

/** The values of each field, whatever their rows; under the empty key the id and the title. */
function textsOf({ formId, content }: Form): Record<string, string[]> {
  const texts = new Map([["", new Set([formId, plain(content.title)])]]);
  for (const { k, v } of content.data) {
    const key = removeKeyIndices(k);
    texts.set(key, (texts.get(key) ?? new Set<string>()).add(plain(String(v ?? ""))));
  }
  return Object.fromEntries([...texts].map(([key, values]) => [key, [...values]]));
}

/** The text, and behind it each of its letters and pairs of letters once, in the form that `indexed` looks for. */
function withShortRuns(text: string): string {
  const runs = new Set<string>();
  let before = "";
  for (const letter of text) {
    runs.add(letter).add(before + letter);
    before = letter;
  }
  return [text, ...runs, ""].join(FILLER);
}

/** What to look for in the index to find a part of a text. */
function indexed(part: string): string {
  return [...part].length < 3 ? FILLER + part + FILLER : part;
}

/** Queries the index for what stands between the stars, which spares the look at most documents. */
function holdsParts(pattern: string): Sql {
  const parts = [...new Set(pattern.split("*"))].filter(Boolean);
  const phrases = parts.map((part) => `"${indexed(part).replaceAll('"', '""')}"`);
  if (phrases.length === 0) return sql`TRUE`;
  return sql`+found.seq IN (SELECT rowid FROM formSearch WHERE formSearch MATCH ${phrases.join(" ")})`;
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
