import { type Static, Type } from "typebox";
import { flag, list, moment, some, texts } from "../base/schemas.ts";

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
