import { renamedChoices } from "../../src/base/calculation/radioChoices.ts";
import { shownValues } from "../../src/base/calculation/shownValues.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { DocumentData } from "../../src/base/entries/DocumentData.ts";
import { firstValues } from "../../src/base/entries/firstContents.ts";
import { NAME } from "../../src/base/templates/namesOrValues.ts";
import { chosenLabels } from "../../src/base/templates/radioButtons.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { onceFor } from "../../src/base/values/onceFor.ts";
import type { Form } from "../records/Form.ts";
import { itemsOf, type List } from "../records/List.ts";
import type { TagName } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Database } from "./Database.ts";
import { FilteredRows } from "./FilteredRows.ts";
import { FormTexts } from "./FormTexts.ts";
import { fieldAt, type Readings } from "./judgedContent.ts";
import type { LongData } from "./LongData.ts";
import { among, not, type OpenValue, type Sql, sql } from "./sql.ts";
import { Table } from "./Table.ts";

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
  editor: ({ lockedBy }: Form) => lockedBy,
  creator: creatorsOf,
  attachment: ({ attachments }: Form) => attachments.map((each) => each.attachmentId),
};

/** What is to go from documents once it is deleted. */
export type MarkKind = "tag" | "group" | "owner" | "editor";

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

/** The names of the device's copies that a document began as, with those in whose place it goes on. */
export function creatorsOf({ content, formerCreators = [] }: Form): string[] {
  return content.creatorUUID ? [content.creatorUUID, ...formerCreators] : formerCreators;
}

/** The documents, by `sortDate` in milliseconds. */
export class FormTable extends Table<Form, keyof typeof keys> {
  readonly texts: FormTexts;

  constructor(
    database: Database,
    readonly longData: LongData,
    readonly readings: Readings,
  ) {
    super(database, "forms", "formId", { keys, order: ({ content }) => Date.parse(content.sortDate) || 0 });
    // The latest change of each document, numbered in the order of their arrival.
    database.define(
      sql`CREATE TABLE IF NOT EXISTS formChanges
          (number INTEGER PRIMARY KEY AUTOINCREMENT, seq INTEGER NOT NULL UNIQUE)`,
    );
    this.texts = new FormTexts(database, this.keys, {
      read: (seq, known) => {
        const present = this.#at(seq);
        return present && this.#hasTextsOf(present, known) ? known : present;
      },
      valuesOf: (form) => {
        const template = readings.templates.get(form.content.templateId);
        if (!template) return firstValues(form.content.data);
        // Of several values of a field, the first counts: what its chosen button is called by now.
        const answers = renamedChoices(new DocumentData(form.content), template);
        const data = firstValues([...answers, ...shownValues(template)(form)]);
        return [...withLabels(data, template), ...translatedNames(data, template, readings)];
      },
    });
  }

  override updateIndex(): void {
    this.texts.mend();
    super.updateIndex();
  }

  /** How many bytes these documents have together: far quicker than to read them. */
  lengthOf(ids: readonly string[]): number {
    const length = sql`octet_length(item) + ${this.longData.lengthFor(sql`forms.item`)}`;
    return this.database.first(sql`SELECT sum(${length}) FROM forms WHERE id IN ${among(ids)}`) ?? 0;
  }

  override put(form: Form, before?: Form): Form {
    super.put(form);
    const seq = this.rowOf(form.formId);
    this.#noteChange(seq);
    // Else it was locked, marked or shared.
    if (!this.#hasTextsOf(form, before)) this.texts.index(form, seq, this.longData.includes(form.content));
    return form;
  }

  /** Its long values go with its history. */
  override remove(formId: string): void {
    const seq = this.rowOf(formId);
    this.#noteChange(seq);
    this.texts.remove(seq);
    super.remove(formId);
  }

  /** What its editors have brought can be as long as the document itself. */
  protected override toJson(form: Form): string {
    const { formId, arrivals } = form;
    if (!arrivals?.some(({ brought }) => brought)) return this.longData.toJson(form);
    const packed = arrivals.map(({ brought: content, ...arrival }) => {
      return content ? { ...arrival, brought: this.longData.toJson({ formId, content }) } : arrival;
    });
    const stored = { ...form, arrivals: packed };
    return this.longData.toJson(stored);
  }

  protected override fromJson(json: string): Form {
    const form = this.longData.fromJson<Form>(json);
    for (const arrival of form.arrivals ?? [])
      if (arrival.brought) arrival.brought = this.longData.fromJson<Form>(String(arrival.brought)).content;
    return form;
  }

  /** A company's documents that meet the conditions, read one by one. */
  newest(tenantId: string, where: readonly Sql[]): Generator<Form> {
    const rows = new FilteredRows(this.database);
    const settled = where.map((condition) => rows.settle(condition, this.readings));
    return this.each("company", tenantId, { where: settled, descending: true });
  }

  /** Their rows, the newest first. */
  newestRows(tenantId: string, where: readonly Sql[]): number[] {
    return this.database.rows(
      sql`SELECT seq ${this.found("company", tenantId, { where })} ORDER BY sort DESC, seq DESC`,
    );
  }

  /** The newest of them by their ids, worked out beside the server. */
  async find(tenantId: string, where: readonly Sql[], limit: number): Promise<FoundForms> {
    const found = this.found("company", tenantId, { where });
    // Most lists come straight from the index: to go through it twice takes a tenth of collecting and sorting all hits.
    const how = isSlow(found) || isOpen(found) ? sql`MATERIALIZED` : sql`NOT MATERIALIZED`;
    // Hits that all fit on the first page are counted there: to find few takes as long as to find many.
    return this.#askAside(
      sql`WITH hits AS ${how} (SELECT seq, sort ${found})
          SELECT json_object(
            'total', iif(count(*) < ${limit}, count(*), (SELECT count(*) FROM hits)),
            'ids', json_group_array(id))
          FROM (SELECT seq FROM hits ORDER BY sort DESC, seq DESC LIMIT ${limit}) AS page
          CROSS JOIN forms USING (seq)`,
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
   * Those of a document's parents that have attachments, and of the documents above them, as far as a company has them: there
   * can be thousands of others, and large ones.
   */
  ancestorsWithAttachments(parentIds: readonly string[], companyId: string): string[] {
    if (!parentIds.length) return [];
    const isAtCompany = this.rowHas(sql`parent.seq`, "company", sql`(${companyId})`);
    return this.database.read<string>(
      sql`WITH RECURSIVE above (seq) AS (
            SELECT seq FROM forms AS parent WHERE id IN ${among(parentIds)} AND ${isAtCompany}
            UNION
            SELECT parent.seq FROM above CROSS JOIN ${this.keys} AS entry USING (seq)
            CROSS JOIN forms AS parent ON parent.id = entry.value
            WHERE entry.key = 'parent' AND ${isAtCompany})
          SELECT DISTINCT id FROM above CROSS JOIN ${this.keys} AS entry USING (seq) CROSS JOIN forms USING (seq)
          WHERE entry.key = 'attachment'`,
    );
  }

  /** The ids without those of documents that a company doesn't have, or that belong to one of the others. */
  withoutForeign(ids: readonly string[], companyId: string, others: readonly string[]): string[] {
    const has = (key: "company" | "tenant", values: readonly string[]) =>
      this.rowHas(sql`forms.seq`, key, among(values));
    return this.database.read<string>(
      sql`SELECT wanted.value FROM json_each(${JSON.stringify(ids)}) AS wanted LEFT JOIN forms ON forms.id = wanted.value
          WHERE forms.seq IS NULL OR (${has("company", [companyId])} AND NOT ${has("tenant", others)})`,
    );
  }

  /** The ids of all that documents are marked with, and the empty text if some have no owner. */
  marksOf(kind: MarkKind): string[] {
    return this.database.read<string>(sql`SELECT DISTINCT value FROM ${this.keys} WHERE key = ${kind}`);
  }

  /** Those of its partners' tags that a company sees on documents: what partners don't share, only on their own. */
  tagsAt(companyId: string, tags: readonly TagName[]): string[] {
    const has = (key: "company" | "tenant", id: string) => this.rowHas(sql`found.seq`, key, sql`(${id})`);
    const isSeen = ({ tagId, tenantId, syncInject }: TagName) => {
      const where = [has("company", companyId), ...(syncInject ? [] : [has("tenant", tenantId)])];
      return this.hasAny("tag", tagId, { where });
    };
    return tags.filter(isSeen).map(({ tagId }) => tagId);
  }

  /**
   * Whether a company has documents of a template, besides those of these companies. It looks at the company's documents
   * one by one: a partner has far fewer than there are of the template.
   */
  hasAnyOf(templateId: string, companyId: string, besides: readonly string[]): boolean {
    const isOfTemplate = this.rowHas(sql`found.seq`, "template", sql`(${templateId})`);
    const where = [isOfTemplate, not(this.has("tenant", besides))];
    return this.hasAny("template", templateId) && this.hasAny("company", companyId, { where });
  }

  /** Whether a company has a document that was made of this one. */
  hasChildren(formId: string, companyId: string): boolean {
    return this.hasAny("parent", formId, {
      where: [this.rowHas(sql`found.seq`, "company", sql`(${companyId})`)],
    });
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

  /**
   * A condition: the document has one of these templates, and the tags with which that hides values. There can be
   * thousands of templates, so they come as a list: a query of many conditions is one that SQLite refuses.
   */
  hidesValues(rules: readonly HidingRule[]): Sql {
    const hasTag = (tags: "wanted" | "unwanted") =>
      this.rowHas(sql`entry.seq`, "tag", sql`(SELECT value FROM json_each(rule.value -> ${tags}))`);
    return sql`+found.seq IN (
      SELECT seq FROM json_each(${JSON.stringify(rules)}) AS rule CROSS JOIN ${this.keys} AS entry
      WHERE entry.key = 'template' AND entry.value = rule.value ->> 'templateId'
        AND (json_array_length(rule.value -> 'wanted') = 0 OR ${hasTag("wanted")}) AND NOT ${hasTag("unwanted")})`;
  }

  #hasTextsOf({ content }: Form, other: Form | undefined): boolean {
    return other?.content.title === content.title && this.longData.isSame(other.content, content);
  }

  #at(seq: number): Form | undefined {
    return this.readFirst(sql`SELECT item FROM forms WHERE seq = ${seq}`);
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

export function partnersOf({ link, shares }: Form): string[] {
  return [...(link ? [link.partnerId] : []), ...shares.map((share) => share.tenantId)];
}

/** With the labels of chosen buttons beside the names that are stored for these. */
function withLabels(data: DataEntry[], { pages = [] }: Template): DataEntry[] {
  const labelOf = chosenLabels(pages);
  return data.flatMap((entry) => {
    const label = labelOf(removeKeyIndices(entry.k), entry.v);
    return label && label !== entry.v ? [entry, { k: entry.k + NAME, v: label }] : [entry];
  });
}

/** What chosen items are called in other languages: whoever reads Vexo in one of these looks for them by these names. */
function translatedNames(data: DataEntry[], template: Template, { lists }: Readings): DataEntry[] {
  return data.flatMap(({ k, v }) => {
    const list = lists.get(fieldAt(template, removeKeyIndices(k))?.listReference?.listId ?? "");
    const names = list && translationsIn(list).get(v);
    return names?.map((name) => ({ k: k + NAME, v: name })) ?? [];
  });
}

/** By what documents store of the items. */
const translationsIn = onceFor(({ items, valueField }: List) => {
  const names = Array.from(
    itemsOf(items),
    ({ t, v, tr }) => [(valueField && v) || t, Object.values(tr ?? {})] as const,
  );
  return new Map<unknown, string[]>(names.filter(([, translated]) => translated.length));
});
