import { withConvertedChoices } from "../../src/base/calculation/convertedChoices.ts";
import { countedKeys, withRowsCounted } from "../../src/base/calculation/withRowsCounted.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { NOTES } from "../../src/base/templates/fieldMedia.ts";
import { detailEnds } from "../../src/base/templates/fieldValues.ts";
import { readNotes } from "../../src/base/templates/noteList.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { applyChange } from "../../src/base/values/applyChange.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Template } from "../templates/Template.ts";
import { withSameBlocks } from "./blocksOfRows.ts";
import { withSamplesOfAllSizes, withSamplesOfOneSize } from "./chosenSamples.ts";
import { DocumentRows, idOf, type RowOrder, RowSchema, type Values, withKeys } from "./DocumentRows.ts";
import { FieldTexts, fieldsIn } from "./FieldTexts.ts";
import type { FormContent } from "./Form.ts";
import { commonOrder, leftRows } from "./joinRows.ts";
import { mix } from "./mix.ts";
import { chartSettings, derivedKeys } from "./refreshDerived.ts";

export interface States {
  own: FormContent;
  before: Values;
  /** What has become of `before` meanwhile. */
  present: Values & Pick<FormContent, "locationMarkers">;
}

interface Rules {
  /** Whether a row comes back that was removed in `own`, but has changed meanwhile. */
  bringsBack: boolean;
  /** What only others can have changed. */
  isForeign?(key: string): boolean;
  /** What each device fills in by itself: nobody has entered it. */
  isStamp?(key: string): boolean;
  /** Whether a field that both have changed to something else stays as the others have it. */
  isSettled?(key: string, texts: ContestedTexts): boolean;
}

type ContestedTexts = Record<"own" | "before" | "others", string>;

export interface JoinedStates {
  /** Results and totals are those of `own`: they are still to follow what has changed. */
  content: FormContent;
  /** The fields that aren't as in `own`, also because their rows stand elsewhere. */
  changed: string[];
  /** The fields that both have changed to something else, under the keys that they have in `own`. Its values stand. */
  contested: string[];
}

/**
 * Puts together what two have made of one document. First, each row gets one place in all three states, by its name. Then
 * each field is looked at by itself: what only one side has changed is taken. A row that one side has removed is gone, unless
 * the other has entered something in it: then all of it is as the other has it.
 */
export function joinContents(
  sides: States,
  template: Template,
  { bringsBack, isForeign = () => false, isStamp = () => false, isSettled = () => false }: Rules,
): JoinedStates {
  const convert = withConvertedChoices(template.keyMap);
  const converted = <T extends Values>(values: T): T => ({ ...values, data: convert(values.data) });
  const { own, before, present } = withSameBlocks(
    { own: converted(sides.own), before: converted(sides.before), present: converted(sides.present) },
    template,
  );
  const schema = new RowSchema(template);
  const endOf = detailEnds(template.keyMap);
  const fieldFor = fieldsIn(endOf);
  const isDerived = derivedIn(template);
  const rowsOf = (values: Values) =>
    new DocumentRows({ ...values, data: withSamplesOfOneSize(values.data) }, schema);
  const states = [own, before, present].map(rowsOf);
  const order = commonOrder(states);
  const [mine, old, theirs] = states.map((rows) => rows.valuesIn(order));
  const [ours, former, others] = [mine, old, theirs].map((values) => new FieldTexts(values, endOf));
  const fields = [...new Set([...ours.fields, ...former.fields, ...others.fields])];

  const enteredBy = (side: FieldTexts, rows: RowOrder) => {
    const isEntered = (field: string) =>
      side.textOf(field) !== former.textOf(field) &&
      !isDerived(field) &&
      !isStamp(field) &&
      !(side === ours && isForeign(field)) &&
      !schema.isBlockName(field);
    const places = fields.filter(isEntered).map((field) => order.rowsAround(field));
    // Who removes a size, or something else in a row, has entered nothing in it.
    return new Set(
      places.flatMap((around) => (around.every((row) => rows.has(row)) ? around.map(idOf) : [])),
    );
  };
  const { left, decidedBy } = leftRows(states, order, {
    own: enteredBy(ours, states[0]),
    others: bringsBack ? enteredBy(others, states[2]) : new Set(),
  });

  const isTaken = new Set<string>();
  const joinedValues: DataEntry[] = [];
  const joinedFields = new Set<string>();
  const contested = new Set<string>();
  for (const field of fields) {
    const [side] = decidedBy.size
      ? order.rowsAround(field).flatMap((row) => decidedBy.get(idOf(row)) ?? [])
      : [];
    const [text, formerText, otherText] = [ours, former, others].map((each) => each.textOf(field));
    const isChanged = text !== formerText && !isForeign(field);
    if (side) {
      if (side === "others") isTaken.add(field);
    } else if (otherText === formerText) {
      // Whoever chooses an item anew gets its present name.
      const isRenamed = others.wholeOf(field) !== former.wholeOf(field);
      if (isRenamed && ours.wholeOf(field) === former.wholeOf(field)) isTaken.add(field);
    } else if (!isChanged) {
      // What is settled doesn't become a choice again.
      const stays =
        (former.isOpen(field) && !ours.isOpen(field) && others.isOpen(field)) || (text && isDerived(field));
      if (!stays) isTaken.add(field);
    } else if (text !== otherText && !isDerived(field)) {
      const sides: Sides = [ours, former, others];
      const items = joinChoices(field, sides) ?? joinNotes(field, sides);
      if (items) {
        joinedValues.push(...items);
        joinedFields.add(field);
        if (isSameData(ours.filesOf(field), former.filesOf(field))) isTaken.add(field); // they may have drawn there
      } else if (isSettled(field, { own: text, before: formerText, others: otherText })) isTaken.add(field);
      else contested.add(field);
    }
  }

  const mixed = mix({ ...own, ...mine }, { ...present, ...theirs }, (key) => isTaken.has(fieldFor(key)));
  const settled = joinedFields.size
    ? mixed.data.filter(({ k }) => !joinedFields.has(fieldFor(k)))
    : mixed.data;
  const { data, files } = withKeys({ ...mixed, data: [...settled, ...joinedValues] }, (key) =>
    order.keyIn(left, key),
  );
  const listed = new Set(states.flatMap(({ values }) => Object.keys(values.rowNames ?? {})));
  const rowNames = Array.from(left.lists, ([part, { names }]) => [part, names] as const);
  const joined = {
    ...mixed,
    data: withSamplesOfAllSizes(data),
    files,
    rowNames: Object.fromEntries(rowNames.filter(([part]) => listed.has(part))),
  };
  const content = { ...joined, data: withRowsCounted(joined, template) };
  const counted = countedKeys(template);
  const [had, has] = [sides.own, content].map((values) => new FieldTexts(values, endOf));
  return {
    content,
    changed: [...new Set([...had.fields, ...has.fields])]
      .filter(
        (field) =>
          had.wholeOf(field) !== has.wholeOf(field) &&
          (!isDerived(field) || counted.has(removeKeyIndices(field))),
      )
      // Formulas and titles name the choices of a field.
      .map((field) => (had.choicesOf(field) || has.choicesOf(field) ? `${field}._` : field)),
    contested: [...contested].flatMap((field) =>
      order.keyIn(left, field) === undefined ? [] : (order.keyIn(states[0], field) ?? []),
    ),
  };
}

type Sides = [own: FieldTexts, before: FieldTexts, others: FieldTexts];

/** Of several choices in one field, those that either side has added, without those that either has taken away. */
function joinChoices(field: string, sides: Sides): DataEntry[] | undefined {
  const [mine, old = new Map(), theirs] = sides.map((side) => side.choicesOf(field));
  if (!mine || !theirs) return undefined;
  const left = [...theirs].filter(([value]) => mine.has(value) || !old.has(value));
  const added = [...mine].filter(([value]) => !old.has(value) && !theirs.has(value));
  return [...left, ...added].flatMap(([, item], place) =>
    item.map(({ k, v }) => ({ k: `${field}.${place}${k.slice(k.indexOf("._", field.length))}`, v })),
  );
}

/** What both have pinned to one picture. On different ones, the notes of one would say something of the other. */
function joinNotes(field: string, sides: Sides): DataEntry[] | undefined {
  const [mine, old, theirs] = sides.map((side) => side.notesOn(field));
  if (!mine.length && !theirs.length) return undefined;
  const [own, former, others] = sides.map((side) => side.filesOf(field));
  const [picture, ...pictures] = [own, former, others].map((files) =>
    files.filter((file) => file.startsWith("src:")),
  );
  if (!pictures.every((other) => isSameData(picture, other))) return undefined;
  if (!isSameData(own, former) && !isSameData(others, former)) return undefined; // both have drawn on it
  // The others' come first, and keep their numbers.
  const notes = readNotes(applyChange(mine, old, theirs));
  return [{ k: field + NOTES, v: JSON.stringify(notes) }];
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
