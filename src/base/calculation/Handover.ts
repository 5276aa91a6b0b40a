import type { DataEntry } from "../entries/DataEntry";
import { rowsAround } from "../entries/dataKeys";
import { firstByKey } from "../entries/firstContents";
import { addedRows, type RowNames } from "../entries/rowNames";
import { plus } from "../numbers/decimals";
import { drawingNotes } from "../templates/fieldMedia";
import { type BegunDocument, pagesOf, templateFilesOf } from "../templates/formerSettings";
import { NAME } from "../templates/namesOrValues";
import type { PageComponent } from "../templates/PageComponent";
import { componentsByKey } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";
import { isBlank } from "../values/isEmpty";
import { isSameData } from "../values/isSameData";
import type { FormTemplate } from "./Derived";
import { type Fields, Proposals, proposalOf } from "./Proposals";
import { repeatedValues } from "./repeatedValues";
import { repeatersOfValues, Sources } from "./Sources";
import { namedButtons, sameAnswer, withPresentAnswers } from "./sameAnswer";

export interface PictureFile {
  readonly key: string;
  property?: string;
  fileId?: string | null;
  option?: number;
}

interface Content<File> extends BegunDocument {
  readonly data: DataEntry[];
  readonly files: File[];
  readonly rowNames?: RowNames;
}

const MEASURED = ".sizes.measurements._";

/**
 * Takes documents over into one of another template, or of a later state of theirs. A template has a say in what its documents
 * show. Where the new one's says something else, that is put into words: as values and files.
 */
export class Handover<File extends PictureFile> {
  readonly #newFields: Fields;
  readonly #newButtons: ReturnType<typeof namedButtons>;
  readonly #newPictures: readonly File[];
  readonly #noteEnds: ReturnType<typeof drawingNotes>;
  readonly #proposals: Proposals;
  readonly #newSources: Sources;

  /** @param mapKey gives a value's data key in the new document, or nothing when it isn't taken over */
  constructor(
    readonly from: FormTemplate<File>,
    to: FormTemplate<File>,
    begun: BegunDocument,
    readonly mapKey: (key: string) => string | undefined,
  ) {
    this.#newFields = componentsByKey(pagesOf(begun, to));
    this.#newButtons = namedButtons(this.#newFields, to);
    this.#newPictures = templateFilesOf(begun, to).filter(isPicture);
    this.#noteEnds = drawingNotes(from.keyMap);
    this.#proposals = new Proposals(from);
    this.#newSources = new Sources(repeatersOfValues(to));
  }

  /**
   * What a document shows in fields that nobody has filled or emptied.
   * @param isWanted tells the fields whose proposals count also where the new document makes the same
   */
  proposalsIn(document: Content<File>, isWanted: (key: string) => boolean): DataEntry[] {
    const bare = bareRows(document);
    return this.#proposals.of(document).flatMap(({ place, value, entries }) => {
      const newField = this.#newFieldOf(place);
      const isNeeded = isWanted(place) || bare.has(rowsAround(place).at(-1) ?? "");
      const isProposedAnew = newField && !isNeeded && isSameData(proposalOf(newField), value);
      return isProposedAnew ? [] : entries;
    });
  }

  /**
   * A document whose values, and what is drawn on pictures, mean in the new one what they mean in it. Expects `heldValues`.
   * @param proposals those that go along: no other field repeats them
   */
  translate<C extends Content<File>>(document: C, proposals: DataEntry[]): C {
    const fields = this.#proposals.fieldsIn(document.begunWith ?? "");
    const isTaken = (key: string) => {
      const newKey = this.mapKey(key);
      return newKey !== undefined && !this.#newSources.isTarget(newKey);
    };
    const present = [...document.data, ...proposals];
    const repeated = repeatedValues(document.data, this.from, isTaken);
    const shown = [...present, ...repeated, ...this.#namesApart(present)];
    const data = this.#withSameAnswers(this.#withSameMeasures(shown, fields), fields);
    return { ...document, data, files: [...document.files, ...this.#picturesBelow(document, fields)] };
  }

  /** The names of values that stand for themselves, where a name goes to another field than its value. */
  #namesApart(data: readonly DataEntry[]): DataEntry[] {
    const named = this.from.keyMap.flatMap(({ key }) =>
      key.endsWith(NAME) ? key.slice(0, -NAME.length) : [],
    );
    if (!named.length) return [];
    const fields = new Set(named);
    const stored = new Set(data.map(({ k }) => k));
    return data.flatMap(({ k, v }) => {
      const name = k + NAME;
      if (!fields.has(removeKeyIndices(k)) || isBlank(v) || stored.has(name)) return [];
      const newName = this.mapKey(name);
      return newName === undefined || newName === this.mapKey(k) + NAME ? [] : { k: name, v };
    });
  }

  /** What stands in the new document's radio groups names one of their buttons, whatever either template calls it by now. */
  #withSameAnswers(data: DataEntry[], fields: Fields): DataEntry[] {
    if (!this.#newButtons.size) return data;
    const buttons = namedButtons(fields, this.from);
    return withPresentAnswers(this.from)(data).map((entry) => {
      const newOnes = this.#newButtons.get(removeKeyIndices(this.mapKey(entry.k) ?? ""));
      if (!newOnes || isBlank(entry.v)) return entry;
      return { ...entry, v: sameAnswer(entry.v, buttons.get(removeKeyIndices(entry.k)), newOnes) };
    });
  }

  /** Of two size charts, one can hold what was measured, and the other how far that is off. */
  #withSameMeasures(data: DataEntry[], fields: Fields): DataEntry[] {
    const chartAt = (key: string, among: Fields) => {
      const plainKey = removeKeyIndices(key);
      return plainKey.endsWith(MEASURED) ? among.get(plainKey.slice(0, -MEASURED.length)) : undefined;
    };
    const isMeasured = ({ k, v }: DataEntry) => typeof v === "number" && k.endsWith("._");
    if (!data.some((entry) => isMeasured(entry) && chartAt(entry.k, fields))) return data;
    const values = firstByKey(data);
    return data.map((entry) => {
      const chart = isMeasured(entry) && chartAt(entry.k, fields);
      const other = chart && chartAt(this.mapKey(entry.k) ?? "", this.#newFields);
      if (!other || !chart.absoluteValues === !other.absoluteValues) return entry;
      const spec = values.get(entry.k.replace(/measurements\.\d+\._$/, "spec"));
      if (typeof spec !== "number") return entry;
      return { k: entry.k, v: plus(Number(entry.v), chart.absoluteValues ? -spec : spec) };
    });
  }

  /** The template's pictures that somebody has drawn on. */
  #picturesBelow(document: Content<File>, fields: Fields): File[] {
    const pictures = templateFilesOf(document, this.from).filter(isPicture);
    if (!pictures.length) return [];
    const noteKeys = document.data.flatMap(({ k, v }) => {
      const end = isBlank(v) ? undefined : this.#noteEnds.get(removeKeyIndices(k));
      return end ? [k.slice(0, -end.length)] : [];
    });
    const own = new Set(document.files.filter(isPicture).map(({ key }) => key));
    const drawnOn = new Set([...document.files.map(({ key }) => key), ...noteKeys]);
    return [...drawnOn].flatMap((key) => {
      const pictureOf = (field: PageComponent | undefined, among: readonly File[]) =>
        field && among.find((file) => file.key === field.itemId);
      const picture = pictureOf(fields.get(removeKeyIndices(key)), pictures);
      const other = pictureOf(this.#newFieldOf(key), this.#newPictures);
      return !picture || own.has(key) || picture.fileId === other?.fileId ? [] : [{ ...picture, key }];
    });
  }

  #newFieldOf(key: string): PageComponent | undefined {
    return this.#newFields.get(removeKeyIndices(this.mapKey(key) ?? ""));
  }
}

/** The paths of the rows that somebody has added, and that hold nothing: in the new document, they would be missing. */
function bareRows({ data, files, rowNames = {} }: Content<PictureFile>): ReadonlySet<string> {
  const bare = new Set(addedRows(rowNames));
  if (bare.size)
    for (const key of [...data.map(({ k }) => k), ...files.map((file) => file.key)])
      for (const row of rowsAround(key)) bare.delete(row);
  return bare;
}

function isPicture({ property = "src" }: PictureFile): boolean {
  return property === "src";
}
