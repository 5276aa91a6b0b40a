import { withConvertedChoices } from "../../src/base/calculation/convertedChoices.ts";
import { countedKeys, withRowsCounted } from "../../src/base/calculation/withRowsCounted.ts";
import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { withSameBlocks } from "./blocksOfRows.ts";
import { withSamplesOfAllSizes, withSamplesOfOneSize } from "./chosenSamples.ts";
import { DocumentRows, idOf, type RowOrder, RowSchema, type Values, withKeys } from "./DocumentRows.ts";
import { FieldTexts, fieldsIn } from "./FieldTexts.ts";
import type { FormContent } from "./FormContent.ts";
import { type FieldRules, type JoinedField, joinField } from "./joinField.ts";
import { commonOrder, leftRows } from "./joinRows.ts";
import { mix } from "./mix.ts";
import { chartSettings, derivedKeys } from "./refreshDerived.ts";

export interface States {
  own: FormContent;
  before: Values;
  /** What has become of `before` meanwhile. */
  present: Values & Pick<FormContent, "locationMarkers">;
}

interface Rules extends Omit<FieldRules, "isDerived" | "isDefault"> {
  /** Whether a row comes back that was removed in `own`, but has changed meanwhile. */
  bringsBack: boolean;
  /** What each device fills in by itself: nobody has entered it. */
  isStamp?(key: string): boolean;
}

export interface JoinedStates {
  /** Results and totals are those of `own`: they are still to follow what has changed. */
  content: FormContent;
  /** The fields that aren't as in `own`, also because their rows stand elsewhere. */
  changed: string[];
  /** Those that aren't as in `present`. */
  changedThere(): string[];
  /** The fields that both have changed to something else, by the keys that they have on either side. The values of `own` stand. */
  contested: ReadonlyMap<string, string>;
}

/**
 * Puts together what two have made of one document. First, each row gets one place in all three states, by its name. Then
 * `joinField` says what becomes of each field. A row that one side has removed is gone, unless the other has entered something
 * in it: then all of it is as the other has it. At last, the rows that are left close up.
 */
export function joinContents(sides: States, template: Template, rules: Rules): JoinedStates {
  const schema = new RowSchema(template);
  const endOf = detailEnds(template.keyMap);
  const fieldFor = fieldsIn(endOf);
  const [isDerived, isDefault] = [derivedIn(template), sampleDefaultsIn(template)];
  const { own, before, present } = comparable(sides, template);
  const states = [own, before, present].map((values) => new DocumentRows(values, schema));
  const order = commonOrder(states);
  const [mine, old, theirs] = states.map((rows) => rows.valuesIn(order));
  const [ours, former, others] = [mine, old, theirs].map((values) => new FieldTexts(values, endOf));
  const fields = [...new Set([...ours.fields, ...former.fields, ...others.fields])];

  const rowsEntered = (side: FieldTexts, rows: RowOrder, isIgnored?: (key: string) => boolean) => {
    const isEntered = (field: string) =>
      side.textOf(field) !== former.textOf(field) &&
      ![isDerived, isIgnored, rules.isStamp].some((leavesOut) => leavesOut?.(field)) &&
      !(former.textOf(field) === "" && (side.isFilledIn(field) || isDefault(field, side.textOf(field)))) &&
      !schema.isBlockName(field);
    const places = fields.filter(isEntered).map((field) => order.rowsAround(field));
    // Who removes a size, or something else in a row, has entered nothing in it.
    return new Set(
      places.flatMap((around) => (around.every((row) => rows.has(row)) ? around.map(idOf) : [])),
    );
  };
  const { left, decidedBy } = leftRows(states, order, {
    own: rowsEntered(ours, states[0], rules.isForeign),
    others: rules.bringsBack ? rowsEntered(others, states[2]) : new Set(),
  });

  const fieldRules = { ...rules, isDerived, isDefault };
  const joined = new Map<string, JoinedField>();
  for (const field of fields) {
    const rows = decidedBy.size ? order.rowsAround(field) : [];
    const [side] = rows.flatMap((row) => decidedBy.get(idOf(row)) ?? []);
    joined.set(field, side ? { side } : joinField(field, [ours, former, others], fieldRules));
  }
  const fateOf = (key: string) => joined.get(fieldFor(key));
  const mixed = mix({ ...own, ...mine }, { ...present, ...theirs }, (key) => fateOf(key)?.side === "others");
  const made = [...joined.values()].flatMap(({ values }) => (values ? [values] : []));
  const data = made.length
    ? [...mixed.data.filter(({ k }) => !fateOf(k)?.values), ...made.flat()]
    : mixed.data;
  const placed = withBlockNames(
    withKeys({ ...mixed, data }, (key) => order.keyIn(left, key)),
    left,
  );
  const listed = new Set(states.flatMap(({ values }) => Object.keys(values.rowNames ?? {})));
  const rowNames = Array.from(left.lists, ([part, { names }]) => [part, names] as const);
  const content = withCounts(
    { ...mixed, ...placed, rowNames: Object.fromEntries(rowNames.filter(([part]) => listed.has(part))) },
    template,
  );
  const contested = fields.filter((field) => joined.get(field)?.isContested);
  return {
    content,
    changed: changedFields(sides.own, content, template),
    changedThere: () => changedFields(sides.present, content, template),
    contested: new Map(
      contested.flatMap((field) => {
        const [key, there] = [states[0], states[2]].map((rows) => order.keyIn(rows, field));
        return key === undefined || order.keyIn(left, field) === undefined ? [] : [[key, there ?? key]];
      }),
    ),
  };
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

/** The states with the same fields, blocks and counts of samples, whatever the template was when each was stored. */
function comparable(sides: States, template: Template): States {
  const convert = withConvertedChoices(template.keyMap);
  const converted = <T extends Values>(values: T): T => {
    return { ...values, data: withSamplesOfOneSize(convert(values.data)) };
  };
  const { own, before, present } = sides;
  const states = { own: converted(own), before: converted(before), present: converted(present) };
  return withSameBlocks(states, template);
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

/** Not those whose values are still to follow from others. */
function changedFields(before: Values, after: Values, template: Template): string[] {
  const isDerived = derivedIn(template);
  const counted = countedKeys(template);
  const [had, has] = [before, after].map((values) => new FieldTexts(values, detailEnds(template.keyMap)));
  const isChanged = (field: string) =>
    had.wholeOf(field) !== has.wholeOf(field) && (!isDerived(field) || counted.has(removeKeyIndices(field)));
  const changed = [...new Set([...had.fields, ...has.fields])].filter(isChanged);
  // Formulas and titles name the choices of a field.
  return changed.map((field) => (had.choicesOf(field) || has.choicesOf(field) ? `${field}._` : field));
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
