import { type Static, Type } from "typebox";
import { flag, list, moment, some, texts } from "../http/schemas.ts";
import { not, sql } from "../store/sql.ts";
import type { FormAccess } from "./FormAccess.ts";
import { FormSearch } from "./FormSearch.ts";
import type { FormCondition, FormSelection } from "./FormSelection.ts";
import type { FormTable } from "./FormTable.ts";

const pattern = Type.String({ maxLength: 1000 });
const mostWords = 20;

/** What documents are looked for, in a request's query or in a saved filter. */
export const formQuery = some({
  search: pattern,
  /** A data key, ":" and the value, or two bounds with "--" between them. */
  fieldValues: list(pattern, { maxItems: 50 }),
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

/** The documents that a caller finds with a query. */
export function selectForms(access: FormAccess, query: FormQuery): FormSelection {
  const { forms } = access.store;
  const { start, end, search = "", fieldValues = [] } = query;
  const words = [...new Set(search.split(/\s+/))].filter(Boolean).slice(0, mostWords);
  const values = new FormSearch(access);
  return access.select(
    given(query.form, (ids) => forms.is(ids)),
    given(query.template, (ids) => forms.has("template", ids)),
    given(query.owner, (ids) => forms.has("owner", ids)),
    given(query.sync, (ids) => forms.has("partner", ids)),
    given(query.tag, (ids) => forms.has("tag", ids)),
    given(query.ntag, (ids) => not(forms.has("tag", ids))),
    given(query.formgroup, (ids) => forms.has("group", ids)),
    query.locked ? forms.has("state", ["locked"]) : undefined,
    start ? sql`found.sort >= ${Date.parse(start)}` : undefined,
    end ? sql`found.sort < ${Date.parse(end)}` : undefined,
    ...words.map((word) => values.holds(word)),
    ...fieldValues.map((condition) => hasFieldValue(forms, values, condition)),
  );
}

function given(ids: string[] | undefined, conditionOf: (ids: string[]) => FormCondition): FormCondition {
  return ids?.length ? conditionOf(ids) : undefined;
}

function hasFieldValue(forms: FormTable, values: FormSearch, condition: string): FormCondition {
  const [, key, wanted] = /^([^:]+):(.*)$/s.exec(condition) ?? [];
  if (key === undefined) return sql`FALSE`;
  if (!wanted) return not(values.onField(key, forms.hasValue(key, "*")));
  const [from, to] = wanted.split("--");
  return values.onField(
    key,
    to === undefined ? forms.hasValue(key, wanted) : forms.hasValueBetween(key, from, to),
  );
}
