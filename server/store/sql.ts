import type { Restrictor, TagName } from "../records/records.ts";

export type SqlValue = string | number | null;

/** Stands for a list of rows that only code can work out. It is plain data, so that it reaches another thread. */
export interface OpenValue {
  /** The rows that come into question. */
  among: Pick<Sql, "text" | "values">;
  restrictor: Restrictor;
  /** Whose people the conditions are for. */
  readerId: string;
  /** Their day: what a condition calls today is over at midnight. */
  today: string;
  /** All of them, if the conditions name any. */
  tags: TagName[];
  /** When the last of the templates and lists was changed: they say how values are read. */
  readingsChange: string;
  /** By template. */
  secretKeys: Record<string, SecretKeys>;
}

/** Keys that are hidden in documents with one of the wanted tags, if there are any, and none of the unwanted ones. */
export interface SecretKeys {
  fields: string[];
  /** Those that no field has, or none any more. */
  others: string[];
  wanted: string[];
  unwanted: string[];
}

/** A piece of SQL with its values, which never become part of the text. */
export class Sql {
  constructor(
    readonly text: string,
    readonly values: readonly (SqlValue | OpenValue)[] = [],
  ) {}
}

/** Writes SQL: a value put into it is bound, a piece of SQL is taken in. */
export function sql(texts: TemplateStringsArray, ...parts: (SqlValue | OpenValue | Sql)[]): Sql {
  const pieces = parts.map((part) => (part instanceof Sql ? part : new Sql("?", [part])));
  return new Sql(
    texts.map((text, index) => text + (pieces[index]?.text ?? "")).join(""),
    pieces.flatMap((piece) => piece.values),
  );
}

/** The values as SQLite takes them. */
export function boundValues({ values }: Sql): SqlValue[] {
  return values.map((value) => {
    if (typeof value === "object" && value !== null) throw new Error("A value of this query is still open.");
    return value;
  });
}

export function allOf(conditions: readonly Sql[]): Sql {
  return conditions.length ? joined(conditions, " AND ") : sql`TRUE`;
}

export function anyOf(conditions: readonly Sql[]): Sql {
  return conditions.length ? joined(conditions, " OR ") : sql`FALSE`;
}

export function not(condition: Sql): Sql {
  return sql`NOT (${condition})`;
}

/** What follows IN, for any number of values. */
export function among(values: readonly string[]): Sql {
  return sql`(SELECT value FROM json_each(${JSON.stringify(values)}))`;
}

/** In halves, as SQLite takes a thousand conditions only where they don't hang on one another in a single row. */
function joined(conditions: readonly Sql[], word: string): Sql {
  if (conditions.length > 100) {
    const half = Math.ceil(conditions.length / 2);
    return joined([joined(conditions.slice(0, half), word), joined(conditions.slice(half), word)], word);
  }
  return new Sql(
    `(${conditions.map(({ text }) => `(${text})`).join(word)})`,
    conditions.flatMap(({ values }) => values),
  );
}
