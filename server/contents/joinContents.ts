import { withConvertedChoices } from "../../src/base/calculation/convertedChoices.ts";
import { groupsOfButtons } from "../../src/base/calculation/radioChoices.ts";
import { withPresentAnswers } from "../../src/base/calculation/sameAnswer.ts";
import { countedKeys, withRowsCounted } from "../../src/base/calculation/withRowsCounted.ts";
import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { withSameBlocks } from "./blocksOfRows.ts";
import { withSamplesOfAllSizes, withSamplesOfOneSize } from "./chosenSamples.ts";
import { DocumentRows, idOf, type RowOrder, RowSchema, type Values } from "./DocumentRows.ts";
import { type Field, fieldsIn, fieldsOf } from "./Field.ts";
import { type FieldRules, joinField } from "./joinField.ts";
import { commonOrder, leftRows } from "./joinRows.ts";
import { mixedMarkers } from "./locationOf.ts";
import { chartSettings, derivedKeys } from "./refreshDerived.ts";

export interface States {
  own: FormContent;
  before: Values;
  /** What has become of `before` meanwhile. */
  present: Values & Pick<FormContent, "locationMarkers">;
}

interface Rules extends FieldRules {
  /** What each device fills in by itself: nobody has entered it. */
  isStamp?(key: string): boolean;
}

interface Wishes extends Omit<Rules, "isDerived" | "isDefault"> {
  /** Whether a row comes back that was removed in `own`, but has changed meanwhile. */
  bringsBack: boolean;
}

interface JoinedStates {
  /** Results and totals are those of `own`: they are still to follow what has changed. */
  content: FormContent;
  /** The fields that both have changed to something else, by the keys that they have on either side. The values of `own` stand. */
  contested: ReadonlyMap<string, string>;
  /** The paths of rows that `own` has removed, but that stay because the others have entered something there. */
  staying: readonly string[];
}

/**
 * Puts together what two have made of one document. First, each row gets one place in all three states, by its name. Then
 * `joinField` says what becomes of each field. A row that one side has removed is gone, unless the other has entered something
 * in it: then all of it is as the other has it. At last, the rows that are left close up.
 */
export function joinContents(sides: States, template: Template, wishes: Wishes): JoinedStates {
  const schema = new RowSchema(template);
  const endOf = detailEnds(template.keyMap);
  const rules = { ...wishes, isDerived: derivedIn(template), isDefault: sampleDefaultsIn(template) };
  const { own, before, present } = sides;
  const states = comparable([own, before, present], template).map(
    (values) => new DocumentRows(values, schema),
  );
  const order = commonOrder(states);
  const [mine, old, theirs] = states.map((rows) => fieldsOf(rows.valuesIn(order), endOf));
  const keys = [...new Set([...mine.keys, ...old.keys, ...theirs.keys])];

  const rowsEntered = (side: typeof mine, rows: DocumentRows, isIgnored?: (key: string) => boolean) => {
    const entered = keys.filter(
      (key) => !isIgnored?.(key) && !schema.isBlockName(key) && isEntered(side.at(key), old.at(key), rules),
    );
    // Who removes a size, or something else in a row, has entered nothing in it.
    const places = entered
      .map((key) => order.rowsAround(key))
      .filter((around) => around.every(rows.has, rows));
    return new Set(places.flat().map(idOf));
  };
  const { left, deciderOf, isKeptByOthers } = leftRows(states, order, {
    own: rowsEntered(mine, states[0], rules.isForeign),
    others: rules.bringsBack ? rowsEntered(theirs, states[2]) : new Set(),
  });

  const groupOf = groupsOfButtons(template.pages);
  const join = (key: string) => joinField([mine.at(key), old.at(key), theirs.at(key)], rules);
  const taken = new Set<string>();
  const contested = new Map<string, string>();
  const values: Pick<Values, "data" | "files"> = { data: [], files: [] };
  for (const key of keys) {
    const place = order.keyIn(left, key);
    if (place === undefined) continue; // its row is gone
    const [field, other] = [mine.at(key), theirs.at(key)];
    const decider = deciderOf(key);
    const group = groupOf(key);
    // Where an answer stands, so do all buttons of its question.
    const stands = group !== undefined && !join(group);
    const joined = decider ? { own: field, others: other }[decider] : stands ? field : join(key);
    if (!joined) contested.set(order.keyIn(states[0], key) ?? key, order.keyIn(states[2], key) ?? key);
    else if (joined !== field) taken.add(key);
    const { data, files } = (joined ?? field).placedAt(place);
    for (const entry of data) values.data.push(entry);
    for (const file of files) values.files.push(file);
  }

  const fieldFor = fieldsIn(endOf);
  const listed = new Set(states.flatMap(({ values }) => Object.keys(values.rowNames ?? {})));
  const rowNames = Array.from(left.lists, ([part, { names }]) => [part, names] as const);
  const content = {
    ...own,
    ...withBlockNames(values, left),
    rowNames: Object.fromEntries(rowNames.filter(([part]) => listed.has(part))),
    locationMarkers: mixedMarkers(own, present, (key) => taken.has(fieldFor(key))),
  };
  // A sample stands in all rows of its table.
  const staying = new Map([...order.rows].filter(isKeptByOthers).map((row) => [idOf(row), left.pathOf(row)]));
  return {
    content: withCounts(content, template),
    contested,
    staying: [...staying.values()].filter((path) => path !== undefined),
  };
}

/** Whether somebody has entered something in a field, and not what it gets by itself. */
function isEntered(field: Field, before: Field, { isDerived, isStamp, isDefault }: Rules): boolean {
  const { key, text } = field;
  if (text === before.text || isDerived(key) || isStamp?.(key)) return false;
  return before.entered !== "" || !(field.isFilledIn || isDefault(key, text));
}

/** Tells the values that a chemical table gives to the samples that come into it, until somebody enters their results. */
function sampleDefaultsIn({ pages = [] }: Template): FieldRules["isDefault"] {
  const defaults = new Map(
    walkPages(pages, ({ blockDefaultValue }, _path, _names, key): [string, string] | undefined =>
      key && typeof blockDefaultValue === "number"
        ? [`${key}.samples._`, String(blockDefaultValue)]
        : undefined,
    ),
  );
  return (key, text) => defaults.size > 0 && defaults.get(removeKeyIndices(key)) === text;
}

/** States with the same fields, answers, blocks and counts of samples, whatever the template was when each was stored. */
function comparable(states: readonly Values[], template: Template): Values[] {
  const convert = withConvertedChoices(template.keyMap);
  const rename = withPresentAnswers(template);
  const converted = states.map((values) => {
    return { ...values, data: withSamplesOfOneSize(rename(convert(values.data))) };
  });
  return withSameBlocks(converted, template);
}

/** What one side has entered in a sample, size or item keeps its name where the other has taken that out of the row. */
function withBlockNames<T extends Pick<Values, "data">>(values: T, order: RowOrder): T {
  const { schema } = order;
  const named = new Set(
    values.data.flatMap(({ k }) => (schema.isBlockName(k) ? k.slice(0, -"name".length) : [])),
  );
  if (!named.size) return values;
  const names = values.data.flatMap(({ k }) => {
    const path = schema.pathsAround(k).at(-1) ?? "";
    if (!schema.isBlock(path) || named.has(path)) return [];
    named.add(path);
    return { k: `${path}name`, v: order.rowAround(k)?.row.name };
  });
  return names.length ? { ...values, data: [...values.data, ...names] } : values;
}

/** With the numbers of rows and samples, which pages count otherwise. */
function withCounts(content: FormContent, template: Template): FormContent {
  const whole = { ...content, data: withSamplesOfAllSizes(content.data) };
  return { ...whole, data: withRowsCounted(whole, template) };
}

/** The fields that differ, also because their rows stand elsewhere, but for those that are still to follow from others. */
export function changedFields(before: Values, after: Values, template: Template): string[] {
  const isDerived = derivedIn(template);
  const counted = countedKeys(template);
  const [had, has] = [before, after].map((values) => fieldsOf(values, detailEnds(template.keyMap)));
  return [...new Set([...had.keys, ...has.keys])].flatMap((key) => {
    const [field, former] = [has.at(key), had.at(key)];
    if (field.whole === former.whole || (isDerived(key) && !counted.has(removeKeyIndices(key)))) return [];
    // Formulas and titles name the choices of a field.
    return field.choices || former.choices ? `${key}._` : key;
  });
}

/**
 * Results, totals and the numbers of rows follow from other things. What users set for a size chart as a whole lies beside its
 * rows, too.
 */
export function derivedIn(template: Template): (key: string) => boolean {
  const [follows, isSetting] = [derivedKeys(template), chartSettings(template)];
  const counted = countedKeys(template);
  return (key) => {
    const plainKey = removeKeyIndices(key);
    return counted.has(plainKey) || (follows(plainKey) && !isSetting(plainKey));
  };
}
