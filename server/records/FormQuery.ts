import { type Static, Type } from "typebox";
import { anything, flag, list, moment, object, some, text, texts } from "../base/schemas.ts";

const pattern = Type.String({ maxLength: 1000 });

/** What documents are looked for, in a request's query or in a saved filter. */
export const formQuery = some({
  search: pattern,
  /** A data key, ":" and the value, or two bounds with "--" between them. */
  fieldValues: list(pattern, { maxItems: 1000 }),
  start: moment,
  /** The first moment that no longer counts. */
  end: moment,
  locked: flag,
  template: texts,
  owner: texts,
  sync: texts,
  tag: texts,
  ntag: texts,
  formgroup: texts,
  form: texts,
});
export type FormQuery = Static<typeof formQuery>;

/** What the rows of a data view come from: these documents or, where none are named, those that a search finds. */
export const rowsSource = some({ formIds: texts, formQuery });
export type RowsSource = Static<typeof rowsSource>;

/** Which of them are shown. */
export const rowFilter = object(
  { field: text, op: Type.Enum(["Like", "Lt", "Gt", "Eq", "In", "==", "Ne"]) },
  { value: anything },
);
export type RowFilter = Static<typeof rowFilter>;

export const rowOrder = object({ field: text, order: Type.Enum(["ascending", "descending"]) });
export type RowOrder = Static<typeof rowOrder>;
