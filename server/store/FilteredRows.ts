/*
 * Makes a query answerable where it depends on the content of documents. Each open value, an
 * object with a subquery and a role's conditions, becomes a JSON list of the rows that meet them,
 * and other values stay as they are.
 */
import type { Database } from "./Database.ts";
import { FormMemory } from "./FormMemory.ts";
import { judgedContent, type Readings } from "./judgedContent.ts";
import { meetsConditions } from "./meetsConditions.ts";
import { type OpenValue, Sql } from "./sql.ts";
import { tagsOn } from "./tagsOn.ts";

/** Tells which documents meet the conditions of roles, where a query depends on that. */
export class FilteredRows {
  readonly #memory: FormMemory<boolean>;

  constructor(readonly database: Database) {
    this.#memory = new FormMemory(database);
  }

  /** The query with lists of rows in the place of its open values. */
  settle({ text, values }: Pick<Sql, "text" | "values">, readings: Readings): Sql {
    const settled = values.map((value) =>
      typeof value === "object" && value !== null ? this.#rowsOf(value, readings) : value,
    );
    return new Sql(text, settled);
  }

  #rowsOf({ among: { text, values }, ...conditions }: OpenValue, readings: Readings): string {
    const rows = this.database.rows(new Sql(text, values));
    // The subquery is left out, so queries with the same conditions share findings; another
    // `today` makes another name.
    const name = JSON.stringify(conditions);
    const { restrictor, readerId, today, secretKeys } = conditions;
    const tags = new Map(conditions.tags.map((tag) => [tag.tagId, tag]));
    const isMet = this.#memory.recall(name, rows, (form) =>
      meetsConditions(judgedContent(readings, form), restrictor, {
        today,
        tags: tagsOn({ ...readings, tags }, form, readerId),
        secrets: secretKeys[form.content.templateId],
      }),
    );
    // The memory can also know rows from earlier queries, so it only filters those of this one.
    return JSON.stringify(rows.filter((seq) => isMet.get(seq)));
  }
}
