import { repeatersOfValues, Sources } from "../../src/base/calculation/Sources.ts";
import { totalsOf } from "../../src/base/calculation/Total.ts";
import { closedRows, levelsAround, levelsInto } from "../../src/base/entries/closedRows.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { namesIn } from "../../src/base/entries/rowMarks.ts";
import { sumOf } from "../../src/base/numbers/decimals.ts";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { NOT_DETECTED } from "../../src/base/templates/controlTypes.ts";
import {
  drawingNotes,
  joinMedia,
  type Media,
  partsOf,
  splitNotes,
  withMedia,
} from "../../src/base/templates/fieldMedia.ts";
import { fieldOf } from "../../src/base/templates/fieldOf.ts";
import {
  areOfOneItem,
  type DetailEnds,
  detailEnds,
  type FieldValue,
  joinDetails,
  ownerOf,
  uniqueValues,
  withDetails,
  withEachChoiceOnce,
  withOneValueForEachItem,
} from "../../src/base/templates/fieldValues.ts";
import { findFirstPageComponent } from "../../src/base/templates/findPageComponents.ts";
import { mappedKey, removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { MergeRelation, MergeRule, Template } from "../templates/Template.ts";
import { DocumentRows, type NameList, RowOrder, RowSchema, type Values } from "./DocumentRows.ts";
import type { FileRef, FormContent } from "./FormContent.ts";
import { type GroupNames, groupRows } from "./groupRows.ts";
import { RowNamer } from "./RowNamer.ts";
import { SamplePlaces, type SampleRuns } from "./SamplePlaces.ts";

/** How the keys of several choices in one field end, without row indices. */
const CHOICES = "._";

type PartOf = (key: string) => string | undefined;

/** Gives for a source's data key the one in the target, or nothing when the value isn't taken over. */
export type KeyMapper = (key: string) => string | undefined;

/** Where the values of one field go to. */
interface Route {
  /** Path of the row that they have to lie in. */
  row: string;
  /** The field's key in that row. */
  own: string;
  wanted?: string;
}
/** What a chemical test table holds for one of its samples. */
const RESULT = /\.samples\.\d+\._$/;
const ROW_INDICES = /\.\d+\./g;
/** Types of fields whose values can't stand beside others in one text. */
const UNJOINED: ReadonlySet<string> = new Set(["number", "date", "time", "boolean"]);
/** Users choose the keys that they send. */
const MOST_ROUTES = 10_000;

export interface MergeInput {
  /** As `shownContent` gives them. Nothing stands for one that has been deleted since. */
  sources: (FormContent | undefined)[];
  /** Their template. */
  origin: Partial<Template>;
  relation: MergeRelation;
  target: Template;
  /** Path of the row that the new document is made from, such as "items.3."; none for the whole document. */
  pluck?: string;
  /** Whether the new document goes on as its only source. */
  takesPlace?: boolean;
  /** What rows are called that were made of several before. */
  groups?: GroupNames;
  /** Where samples stood before. Nothing where an earlier server has put those of all documents at the same places. */
  samples?: SampleRuns;
}

interface Merged extends Values {
  groups: GroupNames;
  samples?: SampleRuns;
}

/** The values and files that a new document takes over from others. */
export function mergeForms(input: MergeInput): Merged {
  const { sources, origin, relation, target, pluck, takesPlace } = input;
  const mapKey = keyMapper(relation, target, pluck);
  const partOf = partsIn(target);
  const endInTarget = detailEnds(target.keyMap);
  const endOf = endsInSource(mapKey, endInTarget);
  const noteKeys = drawingNotes(target.keyMap);
  const areNotes = (key: string) => noteKeys.size > 0 && noteKeys.has(removeKeyIndices(mapKey(key) ?? ""));
  /** The samples, sizes or items of all documents: the third of one can be the first of another. */
  const blocks = new Map<string, NameList>();
  const values: FieldValue[] = [];
  /** Which document each value comes from. */
  const documents: number[] = [];
  const media: Media<FileRef>[] = [];
  const marks: DataEntry[] = [];
  const rows = new RowCounts(partOf);
  const [schema, ownSchema] = [origin, target].map((template) => new RowSchema(template));
  for (const [index, source] of sources.entries()) {
    if (!source) continue;
    const data = innermostFirst(source.data, ({ k }) => k, pluck);
    const files = innermostFirst(source.files, ({ key }) => key, pluck);
    const names = new RowNamer(new DocumentRows(source, schema), ownSchema, takesPlace ? undefined : index);
    const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
    const mappedKeys = new Map(keys.map((key) => [key, mapKey(key)]));
    const closed = closedRows([...mappedKeys.values()].flatMap((key) => key ?? []));
    const targetOf = (key: string) => {
      const mapped = mappedKeys.get(key);
      const wanted = mapped && rows.behind(closed(mapped));
      if (wanted) names.note(key, wanted);
      return wanted;
    };
    const { notes, plain } = splitNotes(data, areNotes);
    const ownValues: FieldValue[] = [];
    for (const value of joinDetails(plain, endOf)) {
      const key = targetOf(value.k);
      if (key) ownValues.push({ ...value, k: key });
    }
    const placed = new DocumentRows({ data: ownValues, files: [] }, ownSchema);
    placed.addBlocksTo(blocks);
    const order = new RowOrder(ownSchema, blocks);
    for (const value of ownValues) {
      values.push({ ...value, k: placed.keyIn(order, value.k) ?? value.k });
      documents.push(index);
    }
    const ownFiles = files.flatMap((file) => {
      const key = targetOf(file.key);
      return key ? { ...file, key } : [];
    });
    const ownNotes = notes.flatMap((entry) => {
      const k = targetOf(entry.k);
      return k ? { ...entry, k } : [];
    });
    const ownMedia = joinMedia(ownFiles, ownNotes);
    for (const each of ownMedia) media.push(each);
    rows.add([...ownValues.map(({ k }) => k), ...ownMedia.map(({ key }) => key)]);
    for (const mark of names.marks) marks.push(mark);
  }
  const rules = rulesThere(relation, target, mapKey);
  const rowNames = namesIn(marks, (part) => ownSchema.partOf(part));
  const joined = groupRows(
    { values: withOneValueForEachItem(values), media, rowNames },
    rules,
    ownSchema,
    input.groups,
  );
  const samples = input.samples && new SamplePlaces(input.samples);
  const placed = samples?.apart(joined, documents, ownSchema) ?? joined.values;
  const pictures = withMedia(chosenMedia(joined.media, rules));
  const combined = combine(withEachChoiceOnce(placed, endInTarget), rules);
  return {
    data: [...withDetails(combined), ...pictures.notes],
    files: pictures.files,
    rowNames: joined.rowNames,
    groups: joined.groups,
    samples: samples?.runs,
  };
}

/** A relation's rules, by the keys of the new document. One for an item's text is one for the item. */
function rulesThere({ rules }: MergeRelation, target: Template, mapKey: KeyMapper): MergeRule[] {
  const endOf = detailEnds(target.keyMap);
  const patternFor = (key: string) => removeKeyIndices(mapKey(key) ?? key);
  const there = rules.map((rule) => ({
    ...rule,
    operationKey: rule.operationKey && ownerOf(patternFor(rule.operationKey), endOf),
    primaryKeys: rule.primaryKeys?.map(patternFor),
  }));
  return there.filter(
    ({ operation, operationKey = "" }) =>
      operation !== Const.MERGE_RULES_JOIN || holdsText(target, operationKey),
  );
}

/** Whether a field can show several values as one text. */
function holdsText({ keyMap, pages = [] }: Template, key: string): boolean {
  const type = keyMap.find((row) => row.key === key)?.type ?? "";
  return !UNJOINED.has(type) && findFirstPageComponent(pages, key)?.xtype !== "flextable";
}

/** Tells the keys in the new document whose value is made of all values, not the first: sums, joined texts and the like. */
export function madeOfAll(
  { relation, target }: Pick<MergeInput, "relation" | "target">,
  mapKey: KeyMapper,
): (key: string) => boolean {
  const endOf = detailEnds(target.keyMap);
  const rules = rulesThere(relation, target, mapKey).filter(
    ({ operation }) => operation !== Const.MERGE_RULES_WRITE_CONFLICT,
  );
  return (key) => ruleFor(ownerOf(key, endOf), rules) !== undefined;
}

/**
 * Tells the repeated part whose rows a data key lies in; nothing outside of all. A table that shows the rows of another part
 * can have columns of its own, which belong to these rows.
 */
export function partsIn(template: Partial<Pick<Template, "repeaters" | "keyMap">>): PartOf {
  const sources = new Sources(repeatersOfValues(template));
  return (key) => {
    const [, part] = firstRow(key);
    return part && (sources.sourceOf(part) ?? part);
  };
}

export function keyMapper(relation: MergeRelation, target: Template, pluck = ""): KeyMapper {
  const targetOf = fieldMapper(relation, target);
  // The plucked row and the rows around it, the innermost first: "a.1.b.2." and "a.1.".
  const rows = rowsAround(pluck).reverse();
  const routeOf = (pattern: string): Route => {
    const row = rows.find((path) => pattern.startsWith(removeKeyIndices(path))) ?? "";
    const own = pattern.slice(removeKeyIndices(row).length);
    return { row, own, wanted: targetOf(pattern, own) };
  };
  const routes = memoize(routeOf, MOST_ROUTES);
  // What the row is itself taken into is a part of the same kind: it becomes the first row there.
  const staysInRow = ({ row, wanted }: Route) =>
    row !== "" && Boolean(wanted?.startsWith(removeKeyIndices(row)));
  const ownKeys = relation.map.map((each) => {
    const route = routes(each.sourceKey);
    return { ...each, sourceKey: staysInRow(route) ? each.sourceKey : route.own };
  });
  const levelsOf = levelsInto(ownKeys);

  return (key) => {
    const route = routes(removeKeyIndices(key));
    const { row, own, wanted } = route;
    if (wanted === undefined || !key.startsWith(row)) return undefined;
    // The fields of a plucked row become fields of the document itself.
    const rest = key.slice(row.length);
    const levels = levelsOf(wanted);
    if (wanted === own && levels <= levelsAround(own)) return rest;
    const placed = staysInRow(route) ? row.replace(ROW_INDICES, ".0.") + rest : rest;
    return mappedKey(placed, wanted, levels);
  };
}

/**
 * Tells which field of the target takes one of a source, whose key in its row is given, too. What is mapped to a field wins
 * over the field of the same key, and what is stored beside a value goes with it.
 */
function fieldMapper({ map, mapAllKeys }: MergeRelation, { keyMap }: Template) {
  const known = new Set(keyMap.map(({ key }) => key));
  for (const { key } of totalsOf(keyMap)) known.delete(key); // they follow from the rows
  const there = map.filter(({ targetKey }) => known.has(targetKey));
  const targets = new Map(there.map(({ sourceKey, targetKey }) => [sourceKey, targetKey]));
  const free = new Set(known);
  for (const targetKey of targets.values()) free.delete(targetKey);
  const endOf = detailEnds(keyMap);

  return function targetOf(pattern: string, own: string): string | undefined {
    const mapped = targets.get(pattern);
    if (mapped !== undefined) return mapped;
    const field = fieldOf(pattern, targets);
    const beside = targets.has(field) ? targets.get(field) + pattern.slice(field.length) : "";
    if (free.has(beside)) return beside;
    // Of several choices, only that somebody has emptied them lies under the key of their field.
    if (!known.has(own) && !own.endsWith(CHOICES))
      return targetOf(pattern + CHOICES, own + CHOICES)?.replace(/\._$/, "");
    if (!mapAllKeys || !free.has(own)) return undefined;
    const end = endOf(own)?.length;
    if (!end) return own;
    const owner = own.slice(0, -end);
    return targetOf(pattern.slice(0, -end), owner) === owner ? own : undefined;
  };
}

/** A field of the plucked row and one around it can have the same key in the new document. The first that is filled counts. */
function innermostFirst<T>(items: readonly T[], keyOf: (item: T) => string, pluck = ""): T[] {
  const rows = rowsAround(pluck);
  const byRow = groupBy(items, (item) => rows.findLastIndex((row) => keyOf(item).startsWith(row)));
  return [...byRow].sort(([one], [other]) => other - one).flatMap(([, inRow]) => inRow);
}

/** What goes to another field than its value does is no detail of it. */
function endsInSource(mapKey: (key: string) => string | undefined, endInTarget: DetailEnds): DetailEnds {
  return (key) => {
    const target = mapKey(key);
    const end = target && endInTarget(target);
    return end && key.endsWith(end) && mapKey(key.slice(0, -end.length)) + end === target ? end : undefined;
  };
}

/** How many rows each repeated part has got from the documents so far. */
class RowCounts {
  readonly #counts = new Map<string, number>();

  constructor(readonly partOf: PartOf) {}

  add(keys: readonly string[]): void {
    for (const key of keys) {
      const part = this.partOf(key);
      if (part) this.#counts.set(part, Math.max(this.#counts.get(part) ?? 0, Number(firstRow(key)[2]) + 1));
    }
  }

  /** The key in a row of one more document, whose rows stand behind those that are there. */
  behind(key: string): string {
    const before = this.#counts.size > 0 && this.#counts.get(this.partOf(key) ?? "");
    if (!before) return key;
    const [, table, row, rest] = firstRow(key);
    return `${table}.${Number(row) + before}.${rest}`;
  }
}

/** One value for each key: the first that holds anything, unless a rule adds them up, joins them or lets the user decide. */
function combine(data: FieldValue[], rules: MergeRule[]): FieldValue[] {
  const values: FieldValue[] = [];
  for (const [k, all] of groupBy(data, (value) => value.k))
    for (const value of combined(all, ruleFor(k, rules))) values.push(value);
  return values;
}

function combined(values: FieldValue[], rule: MergeRule | undefined): FieldValue[] {
  const filled = values.filter(({ v }) => !isEmpty(v));
  if (!filled.length) return values.slice(0, 1);
  // Until somebody has chosen one, the first value of a document counts.
  const counting = filled.filter(({ option }, place) => place === 0 || !option);
  const { k } = values[0];
  switch (rule?.operation) {
    case Const.MERGE_RULES_WRITE_CONFLICT:
      return [...groupBy(filled, ({ v }) => v).values()].flatMap(differentItems);
    case Const.MERGE_RULES_SUM:
      return [summed(k, counting)];
    case Const.MERGE_RULES_MAX:
      return counting.sort(byValue).slice(-1);
    case Const.MERGE_RULES_MIN:
      return counting.sort(byValue).slice(0, 1);
    case Const.MERGE_RULES_JOIN:
      return [joined(k, uniqueValues(counting))];
    default:
      return firstOf(filled, ({ option }) => option);
  }
}

/** The first content, with the others of its document between which somebody has still to choose. */
function firstOf<T>(contents: T[], optionOf: (content: T) => number | undefined): T[] {
  const next = contents.findIndex((content, place) => place > 0 && !optionOf(content));
  return next < 0 ? contents : contents.slice(0, next);
}

function differentItems(values: FieldValue[]): FieldValue[] {
  const different: FieldValue[] = [];
  for (const value of values)
    if (!different.some(({ details }) => areOfOneItem(details, value.details))) different.push(value);
  return different;
}

function byValue(one: FieldValue, other: FieldValue): number {
  return compareValues(one.v, other.v);
}

/** Texts and dates have no sum: the first one stays. What a laboratory hasn't detected adds nothing. */
function summed(k: string, values: FieldValue[]): FieldValue {
  const isCounted = (number: number) => !Number.isNaN(number) && !(number === NOT_DETECTED && RESULT.test(k));
  const numbers = values.map(({ v }) => Number(v)).filter(isCounted);
  return numbers.length ? { k, v: sumOf(numbers), details: new Map() } : values[0];
}

function joined(k: string, values: FieldValue[]): FieldValue {
  const ends = new Set(values.flatMap(({ details }) => [...details.keys()]));
  const join = (parts: unknown[]) => parts.filter((part) => !isEmpty(part)).join(", ");
  const details = [...ends].map((end) => [end, join(values.map((value) => value.details.get(end)))] as const);
  return { k, v: join(values.map(({ v }) => v)), details: new Map(details) };
}

/** A picture comes from the first document that has one, with all that lies on it, unless the user decides. */
function chosenMedia(media: Media<FileRef>[], rules: MergeRule[]): Media<FileRef>[] {
  return [...groupBy(media, ({ key }) => key)].flatMap(([key, all]) => {
    if (ruleFor(key, rules)?.operation !== Const.MERGE_RULES_WRITE_CONFLICT)
      return firstOf(all, ({ files }) => files[0]?.option);
    const contents = groupBy(all, (each) => JSON.stringify([...partsOf(each)].sort()));
    return [...contents.values()].map(([first]) => first);
  });
}

/** A write-conflict rule without a key covers every field. */
function ruleFor(key: string, rules: MergeRule[]): MergeRule | undefined {
  if (!rules.length) return undefined;
  const pattern = removeKeyIndices(key);
  return (
    rules.find((rule) => rule.operationKey === pattern) ??
    rules.find((rule) => rule.operation === Const.MERGE_RULES_WRITE_CONFLICT && !rule.operationKey)
  );
}

function firstRow(key: string): string[] {
  return /^([^.]+)\.(\d+)\.(.*)$/.exec(key) ?? [];
}
