import { compareStructural } from "mobx";
import { presentValues } from "../../base/calculation/convertedChoices";
import { withPresentAnswers } from "../../base/calculation/sameAnswer";
import { shownContents } from "../../base/calculation/shownContents";
import { totalsOf } from "../../base/calculation/Total";
import { countedKeys, withRowsCounted } from "../../base/calculation/withRowsCounted";
import { closedRows, levelsInto, spacedKey } from "../../base/entries/closedRows";
import type { DataEntry } from "../../base/entries/DataEntry";
import { isCleared } from "../../base/entries/DataEntry";
import { contentOf } from "../../base/entries/DocumentData";
import { firstFiles, firstValues } from "../../base/entries/firstContents";
import { isMark } from "../../base/entries/rowMarks";
import { Const } from "../../base/reference/Const";
import { blocksLike } from "../../base/templates/blocksLike";
import {
  drawingNotes,
  joinMedia,
  type Media,
  partsOf,
  splitNotes,
  withMedia,
} from "../../base/templates/fieldMedia";
import {
  areOfOneItem,
  type DetailEnds,
  detailEnds,
  type FieldValue,
  joinDetails,
  ownerOf,
  withDetails,
} from "../../base/templates/fieldValues";
import { keysFilledIn } from "../../base/templates/valueFilledIn";
import { html } from "../../base/text/html";
import { removeKeyIndices } from "../../base/text/strings";
import { isBlank } from "../../base/values/isEmpty";
import type { ReportProgress } from "../../core/requests/Queue";
import { Account } from "../../core/session/Account";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import type { FileRef } from "../files/FileRef";
import type { MergeRelation } from "../templates/MergeRelation";
import type { Template } from "../templates/Template";
import { Templates } from "../templates/Templates";
import type { Form } from "./Form";
import { closedIn, hiddenIn } from "./hiddenIn";

/** What keeps a document from being copied into another, as markup. */
class Obstacle extends Error {}

/**
 * Copies the values and files of one document into another one on this device, as their templates say. Returns the
 * target; nothing, with the target unchanged, when the user had to be told why it can't be done.
 */
export async function populateForm(
  source: Form,
  target: Form,
  progress?: ReportProgress,
): Promise<Form | undefined> {
  await Account.ensureLogin();
  try {
    target.set({ ...copyContent(source, target), resultsAsOf: "" });
  } catch (error) {
    if (!(error instanceof Obstacle)) throw error;
    UI.ghostMsg(error.message);
    return undefined;
  }
  await FileIO.download(target.files, progress);
  target.saveOnEdit();
  return target;
}

function copyContent(source: Form, target: Form): Pick<Form, "data" | "files"> {
  const from = Templates.findBy("templateId", source.templateId);
  const to = Templates.findBy("templateId", target.templateId);
  if (!from || !to) throw new Obstacle("Template not found.");
  const relation = from.mergeTemplates.find(
    ({ templateId, action = 0 }) => templateId === to.templateId && action & Const.MERGE_ACTION_POPULATE,
  );
  const content = new MixedContent(target, relation ?? {}, from, to);
  const noteKeys = drawingNotes(from.keyMap);
  const staysWithDrawing = (key: string) =>
    noteKeys.has(removeKeyIndices(key)) && content.detailEndOf(key) !== undefined;
  const isHidden = hiddenIn(source, from);
  const { attachments } = source;
  const stored = {
    ...contentOf(source),
    data: firstValues(source.data).filter((entry) => !isMark(entry)),
    files: firstFiles(source.files),
  };
  const making = { origin: from, target: to, mapKey: (key: string) => content.targetKey(key) };
  const [shown] = shownContents([{ content: stored, attachments }], making, target);
  const taken = {
    data: shown.data.filter((entry) => !isCleared(entry) && !isHidden(entry.k)),
    files: shown.files.filter(({ key }) => !isHidden(key)),
  };
  const { plain, notes } = splitNotes(taken.data, staysWithDrawing);
  const values = joinDetails(plain, (key) => content.detailEndOf(key));
  content.expect(values);
  for (const value of values) content.takeValue(value);
  for (const media of joinMedia(taken.files, notes)) content.takeMedia(media);
  const pictures = withMedia(content.media);
  const placed = [...withDetails(content.values), ...pictures.notes];
  const closed = closedRows([...placed.map(({ k }) => k), ...pictures.files.map(({ key }) => key)]);
  const copied = {
    data: placed.map(({ k, v }) => ({ k: closed(k), v })),
    files: pictures.files.map((file) => ({ ...file, key: closed(file.key) })),
  };
  return { ...copied, data: withRowsCounted({ ...copied, begunWith: target.begunWith }, to) };
}

/** A document's content, while that of another comes into it. */
class MixedContent {
  readonly values: FieldValue[] = [];
  readonly media: Media<FileRef>[];
  /** Where the first value of each key stands. */
  readonly #places = new Map<string, number>();
  readonly #levelsOf: (targetKey: string) => number;
  /** Where a block of a measurement table stands here. */
  #blockAt = (key: string) => key;
  readonly #targetPatterns = new Map<string, string | undefined>();
  readonly #endInSource: DetailEnds;
  readonly #targetKeys: ReadonlySet<string>;
  /** What the target works out itself, whatever the source has worked out: results, and what is added up or counted in rows. */
  readonly #derived: ReadonlySet<string>;
  /** A document keeps its own number, day and user, unless they are mapped one by one. */
  readonly #filledIn: ReadonlySet<string>;
  /** The user may not change what is there. */
  readonly #isClosed: (key: string) => boolean;
  /** The fields whose conflicts the user decides; an empty key stands for all. */
  readonly #decided: ReadonlySet<string>;

  constructor(
    target: Form,
    readonly relation: MergeRelation,
    from: Template,
    readonly to: Template,
  ) {
    this.#endInSource = detailEnds(from.keyMap);
    this.#levelsOf = levelsInto(relation.map ?? []);
    this.#targetKeys = new Set(to.keyMap.map(({ key }) => key));
    this.#filledIn = keysFilledIn(to);
    this.#isClosed = closedIn(target, to);
    const formulas = to.calculations.filter(({ formula, type }) => formula?.trim() && type !== "variable");
    const results = formulas.map(({ display = "" }) => display.slice(1, -1));
    this.#derived = new Set([...results, ...totalsOf(to.keyMap).map(({ key }) => key), ...countedKeys(to)]);
    const noteKeys = drawingNotes(to.keyMap);
    const present = withPresentAnswers(to)(presentValues(to.keyMap)(target.data));
    const { plain, notes } = splitNotes(present, (key) => noteKeys.has(removeKeyIndices(key)));
    for (const value of joinDetails(plain, detailEnds(to.keyMap))) this.#add(value);
    this.media = joinMedia(target.files, notes);
    const rules = relation.rules ?? [];
    const conflictRules = rules.filter(({ operation }) => operation === Const.MERGE_RULES_WRITE_CONFLICT);
    // A rule for an item's text is one for the item.
    this.#decided = new Set(
      conflictRules.map(({ operationKey }) => ownerOf(operationKey ?? "", this.#endInSource)),
    );
  }

  /** To be told of all values before they are taken, by the keys that they have in the other document. */
  expect(data: readonly DataEntry[]): void {
    const coming = data.flatMap(({ k, v }) => {
      const key = this.targetKey(k);
      return key === undefined ? [] : { k: key, v };
    });
    this.#blockAt = blocksLike(this.values, coming, this.to.keyMap);
  }

  /** How the key of a detail ends that goes where its value goes. Another field can be made of it, too. */
  detailEndOf(sourceKey: string): string | undefined {
    const end = this.#endInSource(sourceKey);
    const pattern = removeKeyIndices(sourceKey);
    const mapping = this.relation.map?.find((row) => row.sourceKey === pattern);
    if (!end || !mapping) return end;
    return mapping.targetKey === this.#targetOf(pattern.slice(0, -end.length)) + end ? end : undefined;
  }

  takeValue({ k: sourceKey, v, details: all }: FieldValue): void {
    const k = this.targetKey(sourceKey);
    if (k === undefined) return;
    const details = new Map([...all].filter(([end]) => this.#targetKeys.has(removeKeyIndices(k + end))));
    const incoming = { k, v, details };
    if (this.#mayConflict(sourceKey)) {
      if (!this.#places.has(k)) this.#add({ k, v: "", details: new Map() });
      if (this.#isPresent(incoming)) this.#put(incoming);
      else this.#add(incoming);
      return;
    }
    const present = this.#presentAt(k);
    const differ = hasValue(present?.v) && hasValue(v) && !this.#isPresent(incoming);
    if (present && differ && !this.#decided.size) {
      const [one, other] = (isSame(present.v, v) ? [textOf(incoming), textOf(present)] : [v, present.v]).map(
        quote,
      );
      throw new Obstacle(`Conflicting values ${one} and ${other} found for key ${quote(k)}`);
    }
    this.#put(incoming);
  }

  takeMedia({ key: sourceKey, files, notes }: Media<FileRef>): void {
    const key = this.targetKey(sourceKey);
    if (key === undefined) return;
    const incoming = {
      key,
      files: files.filter(nameOf).map(({ url, ...file }) => file),
      notes: this.#targetKeys.has(`${removeKeyIndices(key)}-notes`) ? notes : undefined,
    };
    const parts = partsOf(incoming);
    const present = this.media.filter((media) => media.key === key);
    if (!parts.size || present.some((media) => covers(partsOf(media), parts))) return;
    const covered = present.find((media) => covers(parts, partsOf(media)));
    if (covered) this.media[this.media.indexOf(covered)] = incoming;
    else if (!present.length || this.#mayConflict(sourceKey)) this.media.push(incoming);
    else if (!this.#decided.size) {
      const [one, other] = [parts, partsOf(present[0])].map((all) => quote([...all.values()].join(", ")));
      throw new Obstacle(`Conflicting files ${one} and ${other} found for key ${quote(key)}`);
    }
  }

  /** Where something goes; nothing when it isn't copied. */
  targetKey(sourceKey: string): string | undefined {
    const target = this.#targetOf(removeKeyIndices(sourceKey));
    return target === undefined
      ? undefined
      : this.#blockAt(spacedKey(sourceKey, target, this.#levelsOf(target)));
  }

  #targetOf(pattern: string): string | undefined {
    if (!this.#targetPatterns.has(pattern)) this.#targetPatterns.set(pattern, this.#targetPattern(pattern));
    return this.#targetPatterns.get(pattern);
  }

  #targetPattern(pattern: string): string | undefined {
    const { map = [], mapAllKeys } = this.relation;
    const mapping = map.find(({ sourceKey }) => sourceKey === pattern);
    if (mapping && !mapping.targetKey)
      throw new Obstacle(`Invalid mapping: ${quote(pattern)} found in origin template without target key.`);
    if (!mapping && (!mapAllKeys || map.some(({ targetKey }) => targetKey === pattern))) return undefined;
    const target = mapping?.targetKey ?? pattern;
    if (this.#derived.has(target) || this.#isClosed(target)) return undefined;
    if (!mapping && this.#filledIn.has(target)) return undefined;
    if (this.#targetKeys.has(target)) return target;
    // "All keys" are those that both have: nobody could mend what no mapping says.
    if (!mapping) return undefined;
    throw new Obstacle(`Invalid mapping: ${quote(target)} not found in target template.`);
  }

  /** The user decides later which of two values holds. */
  #mayConflict(sourceKey: string): boolean {
    return this.#decided.has("") || this.#decided.has(removeKeyIndices(sourceKey));
  }

  #presentAt(key: string): FieldValue | undefined {
    const place = this.#places.get(key);
    return place === undefined ? undefined : this.values[place];
  }

  /** Whether a field holds this already. */
  #isPresent({ k, v, details }: FieldValue): boolean {
    const present = this.#presentAt(k);
    return isSame(present?.v, v) && (!present || areOfOneItem(present.details, details));
  }

  #put(value: FieldValue): void {
    const place = this.#places.get(value.k);
    if (place === undefined) {
      this.#add(value);
      return;
    }
    const present = this.values[place];
    const details = this.#isPresent(value) ? new Map([...present.details, ...value.details]) : value.details;
    this.values[place] = { ...value, details };
  }

  #add(value: FieldValue): void {
    if (!this.#places.has(value.k)) this.#places.set(value.k, this.values.length);
    this.values.push(value);
  }
}

function textOf({ v, details }: FieldValue): unknown {
  return details.get("-display") ?? v;
}

function hasValue(value: unknown): boolean {
  return !isBlank(value);
}

/** Whether one has all that the other has. */
function covers(one: ReadonlyMap<string, unknown>, other: ReadonlyMap<string, unknown>): boolean {
  return [...other].every(([part, name]) => one.get(part) === name);
}

/** Nothing for a reference that has no file yet. */
function nameOf({ fileId, storeId }: FileRef): string | null | undefined {
  return fileId || storeId;
}

/** A number equals its text. */
function isSame(one: unknown, other: unknown): boolean {
  if (!hasValue(one) || !hasValue(other)) return hasValue(one) === hasValue(other);
  if (typeof one === "object" || typeof other === "object") return compareStructural(one, other);
  return String(one) === String(other);
}

function quote(value: unknown): string {
  return html`"${typeof value === "object" ? JSON.stringify(value) : String(value)}"`;
}
