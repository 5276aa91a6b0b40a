/*
 * Tests a document's data and tags against a restrictor's conditions. The wanted value of a
 * condition is resolved first, as it can depend on the day or on another field; then the values
 * under the condition's key are compared with it one by one. The outcome can change overnight
 * without any edit, since the clock is read.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Condition, Restrictor } from "../store/records.ts";
import type { FormContent } from "./Form.ts";

/** Whether a document meets all conditions of one of the groups. Without any group, every document does. */
export function meetsConditions(form: FormContent, restrictor?: Restrictor | null): boolean {
  const groups = restrictor?.segments ?? [];
  return groups.length === 0 || groups.some(({ data }) => data.every((condition) => meets(form, condition)));
}

function meets(form: FormContent, { k, v, symbol = ":", negate = false }: Condition): boolean {
  const wanted = resolve(form, v);
  const values = valuesOf(form, k);
  // A field without entries counts as one null, so that a test for emptiness can succeed. Negation
  // applies to the outcome for all rows together: with values 1 and 2, a negated ":" 2 fails,
  // although 1 differs.
  return (values.length ? values : [null]).some((value) => holds(value, symbol, wanted)) !== negate;
}

function valuesOf(form: FormContent, key: string): unknown[] {
  if (key === "$tag") return form.tags;
  return form.data.filter((entry) => removeKeyIndices(entry.k) === key).map((entry) => entry.v);
}

/** "NOW(7)" is the day in a week, "{key}" the value of another field. */
function resolve(form: FormContent, value: unknown): unknown {
  if (typeof value !== "string") return value;
  const days = /^NOW\((-?\d*)\)$/i.exec(value);
  // Without digits, Number("") gives 0 and thus today; the day is that of UTC.
  if (days) return new Date(clock.now() + Number(days[1]) * 24 * 3600 * 1000).toISOString().slice(0, 10);
  const key = /^\{(.+)\}$/.exec(value);
  return key ? (valuesOf(form, key[1])[0] ?? null) : value;
}

function holds(value: unknown, symbol: string, wanted: unknown): boolean {
  if (symbol === ":") return wanted === null ? isEmpty(value) : String(value) === String(wanted);
  if (isEmpty(value) || isEmpty(wanted)) return false;
  const order = compare(value, wanted);
  if (order === 0) return symbol.endsWith("=");
  return symbol.startsWith("<") ? order < 0 : order > 0;
}

function compare(one: unknown, other: unknown): number {
  const difference = Number(one) - Number(other);
  // Unless both are numeric, they compare as text, which keeps ISO days in order of time.
  return Number.isNaN(difference) ? String(one).localeCompare(String(other)) : difference;
}

function isEmpty(value: unknown): boolean {
  return value === null || value === undefined || value === "";
}
