import { DATE_FORMAT, parseDate } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { plus, withoutNoise } from "../../src/base/numbers/decimals.ts";
import { type NumberMarks, parseNumber } from "../../src/base/numbers/numberFormat.ts";
import { placesOfValue } from "../../src/base/templates/convertedKeys.ts";
import { findFirstPageComponent } from "../../src/base/templates/findPageComponents.ts";
import type { ListBinding } from "../../src/base/templates/KeyMapRow.ts";
import { NAME } from "../../src/base/templates/namesOrValues.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { placesOf } from "../../src/base/templates/placesOf.ts";
import { radioButtons } from "../../src/base/templates/radioButtons.ts";
import { plainText } from "../../src/base/text/plainText.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { addToGroup } from "../../src/base/values/groupBy.ts";
import type { FormQuery } from "../records/FormQuery.ts";
import { itemsOf } from "../records/List.ts";
import type { TagName } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { knownGroups } from "../session/groupsOf.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import type { FormTexts } from "../store/FormTexts.ts";
import type { Store } from "../store/openStore.ts";
import { allOf, anyOf, not, type Sql, sql } from "../store/sql.ts";
import type { FormAccess } from "./FormAccess.ts";
import { FormSearch } from "./FormSearch.ts";
import type { FormSelection } from "./FormSelection.ts";
import { successorOf } from "./handOn.ts";

const MOST_WORDS = 20;
/** A day as it is shown is one word, and so is what stands in quotes, which phones make curly: 16 May 2026, "Day Pack". */
const wordPattern = /["“„][^"“”„]+["“”](?!\S)|\d\d \p{L}{3} \d{4}(?!\S)|\S+/gu;
/** The types of fields that have ranges. */
const ordered = ["number", "date", "time"];

/** The documents that a caller finds with a query. */
export function selectForms(access: FormAccess, query: FormQuery): FormSelection {
  const { forms } = access.store;
  const { start, end, search = "" } = query;
  const typed = search.match(wordPattern)?.map((word) => word.replace(/^["“„](.+)["“”]$/su, "$1"));
  const words = [...new Set(typed)].filter(saysAnything).slice(0, MOST_WORDS);
  const values = new FormSearch(access);
  const marks = numberMarksOf(access.caller.user);
  const isTagged = (tagIds: string[]) => hasTagOn(access.store, access.caller.tenantId, tagIds);
  return access.select(
    // Links and notifications still name documents that were replaced.
    given(query.form, (ids) => forms.is(ids.map((id) => successorOf(access.store, id)))),
    given(query.template, (ids) => forms.has("template", ids)),
    given(query.owner, (ids) => forms.has("owner", ids)),
    given(query.sync, (ids) => isExchangedWith(access, ids)),
    given(query.tag, isTagged),
    given(query.ntag, (ids) => not(isTagged(ids))),
    given(query.formgroup, (ids) => forms.has("group", knownGroups(access.store, access.caller, ids))),
    query.locked ? forms.has("editor", forms.marksOf("editor")) : undefined,
    start ? sql`found.sort >= ${Date.parse(start)}` : undefined,
    end ? sql`found.sort < ${Date.parse(end)}` : undefined,
    ...words.map((word) => {
      const stored = storedNumber(word, marks);
      // A whole one has to be all of a value: the 12 of "12.00" stands in many texts.
      const asStored = stored?.includes(".") ? `*${stored}*` : stored;
      const day = parseDate(word, DATE_FORMAT);
      const patterns = [
        `*${word}*`,
        ...(asStored ? [asStored] : []),
        ...(day ? [`*${formatDate(day, "Y-m-d")}*`] : []),
      ];
      return anyOf([forms.is([word]), ...patterns.map((pattern) => values.holds(pattern))]);
    }),
    ...fieldConditions(access, values, query),
  );
}

/** Between other words, "*" may stand for any: "Lotus * Works". */
function saysAnything(word: string): boolean {
  return /[^*]/.test(word);
}

/** A number as documents store it, where that is another text: 7654.5 for "7,654.50", or for "7.654,50". */
function storedNumber(text: string, marks: NumberMarks): string | undefined {
  const hasMarks = text.includes(marks.decimal) || text.includes(marks.thousands);
  const number = hasMarks ? parseNumber(text, marks) : undefined;
  return number === undefined || String(number) === text ? undefined : String(number);
}

/** A company's own documents are found by whom they are shared with, all others only by whom they come from. */
function isExchangedWith({ store: { forms }, caller }: FormAccess, companyIds: string[]): Sql {
  const isOwn = forms.has("tenant", [caller.tenantId]);
  return anyOf([
    allOf([isOwn, forms.has("partner", companyIds)]),
    allOf([not(isOwn), forms.has("tenant", companyIds)]),
  ]);
}

/** A condition: a company sees one of these tags on the document. */
function hasTagOn({ forms, tags, templates }: Store, readerId: string, tagIds: string[]): Sql {
  const isOn = ({ tagId, tenantId, syncInject }: TagName) => {
    const isTagged = forms.has("tag", [tagId]);
    if (tenantId === readerId) return isTagged;
    const designed = templates
      .where((each) => each.tenantId === tenantId)
      .map(({ templateId }) => templateId);
    const isShared = [forms.has("tenant", [readerId]), forms.has("template", designed)];
    return allOf([isTagged, anyOf([forms.has("tenant", [tenantId]), ...(syncInject ? isShared : [])])]);
  };
  return anyOf(tagIds.flatMap((tagId) => tags.get(tagId) ?? []).map(isOn));
}

function given(ids: string[] | undefined, conditionOf: (ids: string[]) => Sql): Sql | undefined {
  return ids?.length ? conditionOf(ids) : undefined;
}

/** Every field must fit. Several conditions on one field, or on its value and its shown text, are alternatives. */
function fieldConditions({ store, caller }: FormAccess, values: FormSearch, query: FormQuery): Sql[] {
  const { texts } = store.forms;
  const templates = (query.template ?? []).flatMap((templateId) => store.templates.get(templateId) ?? []);
  const marks = numberMarksOf(caller.user);
  const wantedByKey = new Map<string, string[]>();
  for (const condition of query.fieldValues ?? []) {
    const [, key, wanted] = /^([^:]+):(.*)$/s.exec(condition) ?? [];
    if (key === undefined) return [sql`FALSE`];
    addToGroup(wantedByKey, key, wanted);
  }
  const byField = new Map<string, Sql[]>();
  for (const [key, all] of wantedByKey) {
    const field = fieldAt(key, templates);
    const owner = key.endsWith(NAME) ? key.slice(0, -NAME.length) : key;
    const holdsOne = (wanted: readonly string[]) => {
      const names =
        key === owner
          ? wanted.flatMap((value) => formerNames(store, field, value))
          : wanted.map((text) => patternOf(field, text));
      const hasNoName = not(texts.hasValue(owner + NAME, "*"));
      return anyOf([
        ...placesOfValue(key).map((place) =>
          values.onField(place, hasFieldValue(texts, { ...field, key: place }, wanted, marks)),
        ),
        ...wanted
          .flatMap((label) => placesOfChoice(field, label))
          .map((place) => values.onField(place.key, texts.hasValue(place.key, place.value))),
        ...(names.length ? [values.onField(owner, allOf([texts.hasOneOf(owner, names), hasNoName]))] : []),
      ]);
    };
    const wanted = all.filter(Boolean);
    if (wanted.length) addToGroup(byField, owner, holdsOne(wanted));
    if (wanted.length < all.length) addToGroup(byField, owner, not(holdsOne(["*"])));
  }
  return [...byField.values()].map((alternatives) => anyOf(alternatives));
}

interface Field {
  key: string;
  type?: string;
  component?: PageComponent;
  list?: ListBinding;
}

/** A field as the first of the templates has it that knows its key. */
function fieldAt(key: string, templates: readonly Template[]): Field {
  for (const { keyMap, pages = [] } of templates) {
    const row = keyMap.find((each) => each.key === key);
    if (row)
      return { key, type: row.type, component: findFirstPageComponent(pages, key), list: row.listReference };
  }
  return { key };
}

/** What documents store of an item from before its list had short values: its text, and no name beside it. */
function formerNames({ lists }: Store, { list }: Field, value: string): string[] {
  const items = list?.type === "user" ? lists.get(list.listId)?.items : undefined;
  const named = items && Array.from(itemsOf(items)).filter(({ v, t }) => v === value && t !== value);
  return named?.map(({ t }) => t) ?? [];
}

/** A text was typed, and can be part of the value; what a list or a group of buttons offers is all of it. */
function patternOf({ type, list, component }: Field, text: string): string {
  const isTyped = type === "string" && !list && component?.xtype !== "radiogroup";
  return isTyped && !text.includes("*") ? `*${text}*` : text;
}

/** What documents store when the button with this label, or else one that has it in its label, was chosen in a radio group. */
function placesOfChoice({ key, component }: Field, text: string): { key: string; value: string }[] {
  const buttons = (component && radioButtons(component)) ?? [];
  const labelled = (fits: (label: string) => boolean) =>
    buttons.filter(({ label }) => fits(searchable(plainText(label))));
  const wanted = searchable(text);
  const meant = labelled((label) => label === wanted);
  const chosen = meant.length ? meant : labelled((label) => label.includes(wanted));
  return chosen.flatMap(({ key: button, name }) => [
    ...(name ? [{ key, value: String(name) }] : []),
    // Older documents may know the button by another name.
    ...(button ? [{ key: key.slice(0, key.lastIndexOf(".") + 1) + button, value: "true" }] : []),
  ]);
}

/** Compares as the field's type requires. In a text, "--" is no range. */
function hasFieldValue(texts: FormTexts, field: Field, wanted: readonly string[], marks: NumberMarks): Sql {
  const { key, type, component } = field;
  const isRange = (value: string) =>
    !value.includes("*") && (type ? ordered.includes(type) : value.includes("--"));
  const ranges = wanted.filter(isRange).map((value) => {
    const [from, to = from] = value.split("--");
    return { from, to };
  });
  const whole = wanted.filter((value) => !isRange(value));
  const patterns = whole.map((text) => patternOf(field, text));
  // A text can be the result of a formula, which shows its number with the reader's marks.
  const stored = whole.flatMap((text) => storedNumber(text, marks) ?? []);
  const places = component && placesOf(component);
  const isWithin =
    type === "number"
      ? texts.hasNumberWithin(
          key,
          ranges.map((range) => heldWithin(range, places)),
        )
      : anyOf(ranges.map(({ from, to }) => texts.hasValueBetween(key, from, to)));
  return anyOf([texts.hasOneOf(key, [...patterns, ...stored]), isWithin]);
}

/** A result has more decimals than its field shows, and is found by what one reads there: halves lead away from zero. */
function heldWithin(
  { from, to }: { from: string; to: string },
  places: number | undefined,
): [number, number] {
  const least = from ? withoutNoise(Number(from)) : -Number.MAX_VALUE;
  const most = to ? withoutNoise(Number(to)) : Number.MAX_VALUE;
  if (places === undefined) return [least, most];
  const [half, lessThanHalf] = [0.5, 0.499999].map((part) => part * 10 ** -places);
  return [plus(least, least > 0 ? -half : -lessThanHalf), plus(most, most < 0 ? half : lessThanHalf)];
}
