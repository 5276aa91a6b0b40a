import { outerRow } from "../../src/base/calculation/rowsOfKeys.ts";
import { closedRows } from "../../src/base/entries/closedRows.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { sumOf } from "../../src/base/numbers/decimals.ts";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { NOT_DETECTED } from "../../src/base/templates/controlTypes.ts";
import {
  joinMedia,
  type Media,
  NOTES,
  partsOf,
  splitNotes,
  withMedia,
} from "../../src/base/templates/fieldMedia.ts";
import {
  areOfOneItem,
  type DetailEnds,
  type FieldValue,
  joinDetails,
  uniqueValues,
  withDetails,
  withEachChoiceOnce,
  withOneValueForEachItem,
} from "../../src/base/templates/fieldValues.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { FileRef, FormContent } from "../records/FormContent.ts";
import type { MergeRule } from "../records/Template.ts";
import { DocumentRows, RowOrder, RowSchema, type Values } from "./DocumentRows.ts";
import { type GroupNames, groupRows } from "./groupRows.ts";
import type { Making } from "./Making.ts";
import { RowNamer } from "./RowNamer.ts";
import { type SampleRuns, samplesApart } from "./samplesApart.ts";

/** What a chemical test table holds for one of its samples. */
const RESULT = /\.samples\.\d+\._$/;
const OUTER_ROW = /(?<=^[^.]+\.)\d+/;

/** Where rows and samples have got their places before. */
export interface KnownPlaces {
  /** What rows are called that were made of several. */
  groups?: GroupNames;
  /** Nothing where an earlier server has put the samples of all documents at the same places. */
  samples?: SampleRuns;
}

/**
 * The values and files that a new document takes over from others.
 * @param sources as `shownContents` gives them; nothing stands for one that has been deleted since
 */
export function mergeForms(
  sources: readonly (FormContent | undefined)[],
  making: Making,
  known: KnownPlaces = { samples: {} },
): Values & KnownPlaces {
  const { origin, pluck, endOf, schema } = making;
  const endInSource = endsInSource(making);
  const sourceSchema = new RowSchema(origin);
  const isOnly = making.takesPlace && sources.length === 1;
  const values: FieldValue[] = [];
  /** Which document each value comes from. */
  const documents: number[] = [];
  const media: Media<FileRef>[] = [];
  const places = new RowPlaces(making);
  const names = new RowNamer(schema);
  /** The samples, sizes or items of all documents: the third of one can be the first of another. */
  const blocks = new RowOrder(schema);
  for (const [document, source] of sources.entries()) {
    if (!source) continue;
    const data = innermostFirst(source.data, ({ k }) => k, pluck);
    const files = innermostFirst(source.files, ({ key }) => key, pluck);
    const { notes, plain } = splitNotes(data, (key) => endInSource(key) === NOTES);
    const [sourceValues, sourceMedia] = [joinDetails(plain, endInSource), joinMedia(files, notes)];
    const keys = places.add([...sourceValues.map(({ k }) => k), ...sourceMedia.map(({ key }) => key)]);
    const sourceRows = new DocumentRows(source, sourceSchema);
    for (const [key, place] of keys) names.note(place, key, sourceRows, isOnly ? undefined : document);

    const ownValues = sourceValues.flatMap((value) => {
      const k = keys.get(value.k);
      return k ? { ...value, k } : [];
    });
    const rows = new DocumentRows({ data: ownValues, files: [] }, schema);
    rows.addBlocksTo(blocks.lists);
    for (const value of ownValues) {
      values.push({ ...value, k: rows.keyIn(blocks, value.k) ?? value.k });
      documents.push(document);
    }
    for (const each of sourceMedia) {
      const key = keys.get(each.key);
      if (key) media.push({ ...each, key });
    }
  }
  const merged = { values: withOneValueForEachItem(values), media, rowNames: names.rowNames };
  const joined = groupRows(merged, making.rules, schema, known.groups);
  const apart = samplesApart(joined, documents, schema, known.samples);
  const pictures = withMedia(chosenMedia(joined.media, making));
  return {
    data: [...withDetails(combine(withEachChoiceOnce(apart.values, endOf), making)), ...pictures.notes],
    files: pictures.files,
    rowNames: joined.rowNames,
    groups: joined.groups,
    samples: apart.samples,
  };
}

/** A field of the plucked row and one around it can have the same key in the new document. The first that is filled counts. */
function innermostFirst<T>(items: readonly T[], keyOf: (item: T) => string, pluck = ""): readonly T[] {
  const rows = rowsAround(pluck);
  if (!rows.length) return items;
  const byRow = groupBy(items, (item) => rows.findLastIndex((row) => keyOf(item).startsWith(row)));
  return [...byRow].sort(([one], [other]) => other - one).flatMap(([, inRow]) => inRow);
}

/** What goes to another field than its value does is no detail of it. */
function endsInSource({ mapKey, endOf }: Making): DetailEnds {
  return (key) => {
    const target = mapKey(key);
    const end = target && endOf(target);
    return end && key.endsWith(end) && mapKey(key.slice(0, -end.length)) + end === target ? end : undefined;
  };
}

/** Where the rows of several documents stand in a new one. */
class RowPlaces {
  /** How many rows each repeated part has got so far. */
  readonly #counts = new Map<string, number>();

  constructor(readonly making: Making) {}

  /** Gives the values of one more document their keys, by those that they have: its rows stand behind those that are there. */
  add(sourceKeys: readonly string[]): ReadonlyMap<string, string> {
    const keys = new Map<string, string>();
    for (const key of sourceKeys) {
      const wanted = this.making.mapKey(key);
      if (wanted) keys.set(key, wanted);
    }
    const closed = closedRows([...keys.values()]);
    const before = new Map(this.#counts);
    for (const [key, wanted] of keys) {
      const place = closed(wanted);
      const part = outerPart(place, this.making.schema);
      const count = part ? (before.get(part) ?? 0) : 0;
      if (part)
        this.#counts.set(part, Math.max(this.#counts.get(part) ?? 0, count + Number(outerRow(place)) + 1));
      keys.set(key, count ? place.replace(OUTER_ROW, (row) => String(Number(row) + count)) : place);
    }
    return keys;
  }
}

/** The repeated part whose rows a data key lies in; nothing outside of all. */
export function outerPart(key: string, schema: RowSchema): string | undefined {
  return outerRow(key) === undefined ? undefined : schema.partOf(key.slice(0, key.indexOf(".")));
}

/** One value for each key: the first that holds anything, unless a rule adds them up, joins them or lets the user decide. */
function combine(data: FieldValue[], making: Making): FieldValue[] {
  const values: FieldValue[] = [];
  for (const [k, all] of groupBy(data, (value) => value.k))
    for (const value of combined(all, making.ruleFor(k))) values.push(value);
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
function chosenMedia(media: Media<FileRef>[], making: Making): Media<FileRef>[] {
  return [...groupBy(media, ({ key }) => key)].flatMap(([key, all]) => {
    if (making.ruleFor(key)?.operation !== Const.MERGE_RULES_WRITE_CONFLICT)
      return firstOf(all, ({ files }) => files[0]?.option);
    const contents = groupBy(all, (each) => JSON.stringify([...partsOf(each)].sort()));
    return [...contents.values()].map(([first]) => first);
  });
}
