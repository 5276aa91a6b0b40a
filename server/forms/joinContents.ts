import type { RowNames } from "../../src/base/entries/rowNames.ts";
import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import { withOwnRows } from "./begunRows.ts";
import { withSameBlocks } from "./blocksOfRows.ts";
import { withSamplesOfAllSizes, withSamplesOfOneSize } from "./chosenSamples.ts";
import { DocumentRows, type RowOrder, RowSchema, type Values } from "./DocumentRows.ts";
import { FieldTexts, fieldsIn } from "./FieldTexts.ts";
import type { FormContent } from "./Form.ts";
import { commonOrder, removedRows, withLeftRows } from "./joinRows.ts";
import { mix } from "./mix.ts";
import { chartSettings, derivedKeys } from "./refreshDerived.ts";
import { storedCounters, withRowNumbers } from "./rowNumbers.ts";

export interface States {
  /** What somebody has made of `before`. */
  own: FormContent;
  before: Values;
  /** What has become of it meanwhile. */
  present: Values & Pick<FormContent, "locationMarkers">;
}

interface Rules {
  /** Whether a row comes back that was removed in `own`, but has changed meanwhile. */
  bringsBack: boolean;
  /** What only others can have changed. */
  isForeign?(key: string): boolean;
}

export interface JoinedStates {
  /** Results and totals are still to follow. */
  content: FormContent;
  /** The fields that come from `present`. */
  taken: string[];
  /** The fields that both have changed to something else, under the keys that they have in `own`. Its values stand. */
  contested: string[];
  /** What the rows of `own` are called from now on, where others have begun some of them, too. */
  ownNames?: RowNames;
}

/**
 * Puts together what two have made of one document. First, each row gets one place in all three states, by its name. Then
 * each field is looked at by itself: what only one side has changed is taken.
 */
export function joinContents(
  given: States,
  template: Template,
  { bringsBack, isForeign = () => false }: Rules,
): JoinedStates {
  const { own, before, present } = withSameBlocks(given, template);
  const schema = new RowSchema(template);
  const endOf = detailEnds(template.keyMap);
  const fieldFor = fieldsIn(endOf);
  const states = [own, before, present].map(
    (values) => new DocumentRows({ ...values, data: withSamplesOfOneSize(values.data) }, schema),
  );
  const apart = bringsBack && withOwnRows(own, states, template);
  if (apart) {
    const joined = joinContents({ own: apart, before, present }, template, { bringsBack, isForeign });
    return { ...joined, ownNames: apart.rowNames };
  }
  const order = commonOrder(states);
  const [mine, old, theirs] = states.map((rows) => rows.valuesIn(order));
  const [ours, former, others] = [mine, old, theirs].map((values) => new FieldTexts(values, endOf));
  const fields = [...new Set([...ours.fields, ...former.fields, ...others.fields])];

  const isDerived = derivedIn(template);
  const removed = removedRows(states, order);
  const removedAround = (field: string) =>
    removed.size ? schema.pathsAround(field).flatMap((path) => removed.get(path) ?? []) : [];
  for (const field of fields) {
    const [row, ...within] = removedAround(field);
    const other = row?.isOwn ? others : ours;
    if (!row || other.textOf(field) === former.textOf(field)) continue;
    // Who adds or removes a size, or something else in the row, has entered nothing for the row.
    if (isDerived(field) || schema.isBlockName(field) || within.some((each) => each.isOwn !== row.isOwn))
      continue;
    for (const each of [row, ...within]) each.stays ||= bringsBack || !row.isOwn;
  }

  const isTaken = new Set<string>();
  const contested = new Set<string>();
  for (const field of fields) {
    const [row] = removedAround(field);
    const [text, formerText, otherText] = [ours, former, others].map((each) => each.textOf(field));
    const isChanged = text !== formerText && !isForeign(field);
    if (row) {
      if (row.isOwn === row.stays) isTaken.add(field);
    } else if (otherText === formerText) {
      // Whoever chooses an item anew gets its present name.
      const isRenamed = others.wholeOf(field) !== former.wholeOf(field);
      if (isRenamed && ours.wholeOf(field) === former.wholeOf(field)) isTaken.add(field);
    } else if (!isChanged) {
      // What is settled doesn't become a choice again.
      if (ours.isOpen(field) || !others.isOpen(field)) isTaken.add(field);
    } else if (text !== otherText && !isDerived(field)) contested.add(field);
  }

  const mixed = mix({ ...own, ...mine }, { ...present, ...theirs }, (key) => isTaken.has(fieldFor(key)));
  const content = withLeftRows(mixed, states, order, removed);
  const data = withRowNumbers(withSamplesOfAllSizes(content.data), storedCounters(template));
  return {
    content: { ...content, data },
    taken: [...isTaken].filter((field) => !isDerived(field)),
    contested: contested.size ? keysOf(contested, states, order, fieldFor) : [],
  };
}

/**
 * Results, totals and the numbers of rows follow from other things. What users set for a size chart as a whole lies beside its
 * rows, too.
 */
function derivedIn(template: Template): (key: string) => boolean {
  const [follows, isSetting] = [derivedKeys(template), chartSettings(template)];
  const counters = storedCounters(template);
  return (key) => {
    const plainKey = removeKeyIndices(key);
    return counters.has(plainKey) || (follows(plainKey) && !isSetting(plainKey));
  };
}

/** What the fields of the common order are called in the first state that has them. */
function keysOf(
  fields: ReadonlySet<string>,
  states: readonly DocumentRows[],
  order: RowOrder,
  fieldFor: (key: string) => string,
): string[] {
  const found = new Map<string, string>();
  for (const rows of states) {
    const { data, files } = rows.values;
    for (const key of [...data.map(({ k }) => k), ...files.map((file) => file.key)]) {
      const field = fieldFor(rows.keyIn(order, key) ?? "");
      if (fields.has(field) && !found.has(field)) found.set(field, fieldFor(key));
    }
  }
  return [...found.values()];
}
