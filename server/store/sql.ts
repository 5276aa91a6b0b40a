export type SqlValue = string | number | null;

/** A piece of SQL with its values, which never become part of the text. */
export class Sql {
  constructor(
    readonly text: string,
    readonly values: readonly SqlValue[] = [],
  ) {}
}

/** Writes SQL: a value put into it is bound, a piece of SQL is taken in. */
export function sql(texts: TemplateStringsArray, ...parts: (SqlValue | Sql)[]): Sql {
  const pieces = parts.map((part) => (part instanceof Sql ? part : new Sql("?", [part])));
  return new Sql(
    texts.map((text, index) => text + (pieces[index]?.text ?? "")).join(""),
    pieces.flatMap((piece) => piece.values),
  );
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

function joined(conditions: readonly Sql[], word: string): Sql {
  return new Sql(
    `(${conditions.map(({ text }) => `(${text})`).join(word)})`,
    conditions.flatMap(({ values }) => values),
  );
}
