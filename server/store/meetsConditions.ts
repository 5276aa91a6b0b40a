import { type DataEntry, isCleared } from "../../src/base/entries/DataEntry.ts";
import { firstValues } from "../../src/base/entries/firstContents.ts";
import { keyOfValue, placesOfValue } from "../../src/base/templates/convertedKeys.ts";
import { NAME, namesOrValues } from "../../src/base/templates/namesOrValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { Condition, Restrictor, TagName } from "../records/records.ts";
import type { JudgedContent } from "./judgedContent.ts";
import { applies } from "./restrictionFor.ts";
import type { SecretKeys } from "./sql.ts";

/** In milliseconds. */
const DAY = 24 * 3600 * 1000;
const MOST_KEPT = 1000;

type Judged = Pick<JudgedContent, "tags" | "data" | "presentKeyOf" | "presentNamesAt" | "readAt">;
/** For whom conditions are judged. */
interface Reader {
  /** Their day, as "2026-03-01". */
  today: string;
  /** The document's tags that their company sees: conditions name them by id or name. */
  tags?: readonly Pick<TagName, "tagId" | "name">[];
  /** A condition that names one is never met, negated or not: it would tell something of the value. */
  secrets?: SecretKeys;
  /** That they are met gives no rights. */
  areWishes?: boolean;
}
/** Missing where two values can't be compared: then neither a condition nor its negation is met. */
type Verdict = boolean | undefined;

/** Whether a document meets all conditions of one of the groups. Without any group, every document does. */
export function meetsConditions(
  form: Judged,
  restrictor: Restrictor | null | undefined,
  { today, tags = [], secrets, areWishes = false }: Reader,
): boolean {
  const groups = restrictor?.segments ?? [];
  if (groups.length === 0) return true;
  const valuesOf = valuesIn(form);
  const hidden = secrets && applies(secrets, form.tags) ? secrets : undefined;
  const isIn = (secrets: readonly string[] = [], key: string) =>
    placesOfValue(key).some((place) => secrets.includes(place));
  const isSecret = (key: string) =>
    isIn(hidden?.fields, key) || (isIn(hidden?.others, key) && valuesOf(key).length > 0);
  const valuesFor = ({ k, symbol = ":", negate = false }: Condition) =>
    symbol === ":" ? choicesAt(k, form, valuesOf, negate || areWishes) : valuesOf(k);
  const meets = (condition: Condition) => {
    const { k, v, symbol = ":", negate = false } = condition;
    if (keysIn(condition).some(isSecret)) return false;
    const isTag = k === "$tag";
    const values = isTag ? tags.flatMap(({ tagId, name }) => [tagId, name]) : valuesFor(condition);
    const test = testFor(valuesOf, symbol, isTag ? v : readAt(form, k, v), today);
    const known = values.length ? values : [null];
    return negate ? known.every((value) => test(value) === false) : known.some((value) => test(value));
  };
  return groups.some(({ data }) => data.every(meets));
}

/** The keys whose values decide about a condition. */
export function keysIn({ k, v }: Condition): string[] {
  const other = otherKey(v);
  const fields = [...(k === "$tag" ? [] : [k]), ...(other ? [other] : [])].map(fieldOf);
  return fields.flatMap((field) => [field, field + NAME]);
}

function fieldOf(key: string): string {
  return key.endsWith(NAME) ? key.slice(0, -NAME.length) : key;
}

type ValuesOf = (key: string) => readonly unknown[];

/**
 * What choices are called: by a value, and by a name beside it, which their list may have had only before, or only since.
 * @param inAnyWay also as they are called by now: if that let documents in, whoever edits a list or template could open some
 */
function choicesAt(
  key: string,
  { presentNamesAt }: Judged,
  valuesOf: ValuesOf,
  inAnyWay: boolean,
): unknown[] {
  const field = fieldOf(key);
  const names = valuesOf(field + NAME);
  if (!inAnyWay) return [...valuesOf(key), ...names];
  const now = presentNamesAt?.(field);
  return [...valuesOf(field), ...names, ...names.flatMap((name) => now?.get(name) ?? [])];
}

/**
 * The different values under a key, of all rows, of all choices, and each entry of a list by itself. Those that a field has left
 * at another place come last.
 */
function valuesIn(form: Judged): ValuesOf {
  const { data, presentKeyOf = keyOfValue } = form;
  const stored = groupBy(data, ({ k }) => presentKeyOf(removeKeyIndices(k)));
  const filledAt = (key: string) => firstValues(stored.get(key) ?? []).filter((entry) => !isCleared(entry));
  // Conditions may be hundreds.
  return memoize((key) => {
    const place = presentKeyOf(key);
    const isLeft = ({ k }: DataEntry) => Number(removeKeyIndices(k) !== place);
    const entries = namesOrValues(place, filledAt).toSorted((one, other) => isLeft(one) - isLeft(other));
    return [...new Set(entries.flatMap(({ v }) => [v].flat()).map((value) => readAt(form, key, value)))];
  }, MOST_KEPT);
}

function readAt(form: Judged, key: string, value: unknown): unknown {
  return form.readAt ? form.readAt(key, value) : value;
}

/** "NOW(7)" is the whole day in a week, "{key}" the value of another field. */
function testFor(
  valuesOf: ValuesOf,
  symbol: string,
  wanted: unknown,
  today: string,
): (value: unknown) => Verdict {
  const text = typeof wanted === "string" ? wanted : "";
  const days = /^NOW\(([+-]?\d+)?\)$/i.exec(text);
  if (days) {
    const day = new Date(Date.parse(today) + Number(days[1] ?? 0) * DAY).toJSON()?.slice(0, 10);
    return (value) => holds(dayOf(value), symbol, day);
  }
  const key = otherKey(wanted);
  if (!key) return (value) => holds(value, symbol, wanted);
  const [other] = valuesOf(key);
  // Of two boxes that aren't ticked, either may never have been.
  return (value) => holds(value, symbol, symbol === ":" && isBlank(other) ? false : other);
}

export function otherKey(wanted: unknown): string | undefined {
  return typeof wanted === "string" ? /^\{(.+)\}$/.exec(wanted)?.[1] : undefined;
}

function holds(value: unknown, symbol: string, wanted: unknown): Verdict {
  if (symbol === ":") return wanted === null ? isBlank(value) : isSame(value, wanted);
  if (isBlank(value) || isBlank(wanted)) return false;
  const order = compare(value, wanted);
  if (Number.isNaN(order)) return undefined;
  if (order === 0) return symbol.endsWith("=");
  return symbol.startsWith("<") ? order < 0 : order > 0;
}

/**
 * A typed 007 arrives as the number 7, and still means the text "007". A box that was never ticked has no value. Conditions
 * are kept without the double quotes in their texts.
 */
export function isSame(value: unknown, wanted: unknown): boolean {
  if (wanted === false && isBlank(value)) return true;
  return typeof wanted === "number" ? numberIn(value) === wanted : bare(value) === bare(wanted);
}

function bare(value: unknown): string {
  return String(value).replaceAll('"', "");
}

/** NaN for what has no order: a number or a date is neither above nor below a mistyped one, like "1,5". */
function compare(one: unknown, other: unknown): number {
  const [first, second] = [one, other].map(numberIn);
  if (!Number.isNaN(first) || !Number.isNaN(second)) return first - second;
  if (Boolean(dayOf(one)) !== Boolean(dayOf(other))) return Number.NaN;
  return String(one).localeCompare(String(other));
}

function numberIn(value: unknown): number {
  return isBlank(value) || typeof value === "boolean" ? Number.NaN : Number(value);
}

function dayOf(value: unknown): string | undefined {
  return /^\d{4}-\d\d-\d\d/.exec(String(value))?.[0];
}

/** What a filter calls tags by. */
export function tagsIn(restrictor?: Restrictor): unknown[] {
  return (
    restrictor?.segments?.flatMap(({ data }) => data.flatMap(({ k, v }) => (k === "$tag" ? [v] : []))) ?? []
  );
}
