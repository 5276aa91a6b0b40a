import type { DataEntry } from "../entries/DataEntry";
import { DocumentData } from "../entries/DocumentData";
import { partOf, rowsAround } from "../entries/dataKeys";
import { firstByKey } from "../entries/firstContents";
import { plus } from "../numbers/decimals";
import { controlType } from "../templates/controlTypes";
import { drawingNotes } from "../templates/fieldMedia";
import {
  type BegunDocument,
  type ChangingTemplate,
  pagesOf,
  templateFilesOf,
} from "../templates/formerSettings";
import type { KeyMapRow, Repeater } from "../templates/KeyMapRow";
import type { PageComponent } from "../templates/PageComponent";
import { proposedEntries } from "../templates/proposedEntries";
import { nameOfButton } from "../templates/radioButtons";
import { walkPages } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { isSameData } from "../values/isSameData";
import { memoize } from "../values/memoize";
import { presentValues } from "./convertedChoices";
import { repeatersOfValues, Sources } from "./Sources";

interface PictureFile {
  key: string;
  property?: string;
  fileId?: string | null;
  option?: number;
}

interface Content<File> extends BegunDocument {
  readonly data: DataEntry[];
  readonly files: File[];
}

interface SpeakingTemplate<File extends PictureFile> extends ChangingTemplate<File> {
  readonly keyMap: readonly KeyMapRow[];
  readonly repeaters?: readonly Repeater[];
}

/** By data key without row indices. */
type Fields = ReadonlyMap<string, PageComponent>;

const MEASURED = ".sizes.measurements._";
/** Documents of so many states of their template are read at once. */
const MOST_STATES = 100;

/**
 * Takes documents over into one of another template, or of a later state of theirs. A template has a say in what its documents
 * show. Where the new one's says something else, that is put into words: as values and files.
 */
export class Handover<File extends PictureFile> {
  readonly #fieldsThere: Fields;
  readonly #picturesThere: readonly File[];
  readonly #present: ReturnType<typeof presentValues>;
  readonly #noteEnds: ReturnType<typeof drawingNotes>;
  readonly #sources: Sources;
  readonly #fieldsIn = memoize((begunWith) => fieldsOf({ begunWith }, this.from), MOST_STATES);

  /** @param mapKey gives a value's data key in the new document, or nothing when it isn't taken over */
  constructor(
    readonly from: SpeakingTemplate<File>,
    to: SpeakingTemplate<File>,
    begun: BegunDocument,
    readonly mapKey: (key: string) => string | undefined,
  ) {
    this.#fieldsThere = fieldsOf(begun, to);
    this.#picturesThere = templateFilesOf(begun, to).filter(isPicture);
    this.#present = presentValues(from.keyMap);
    this.#noteEnds = drawingNotes(from.keyMap);
    this.#sources = new Sources(repeatersOfValues(from));
  }

  /**
   * What a document shows in fields that nobody has filled or emptied.
   * @param isWanted tells the fields whose proposals count also where the new document makes the same
   */
  proposalsIn(document: Content<File>, isWanted: (key: string) => boolean = () => false): DataEntry[] {
    const fields = this.#fieldsIn(document.begunWith ?? "");
    const proposing = [...fields].flatMap(([key, field]) => {
      const proposal = proposalOf(field);
      const isShown = !isBlank(proposal) && !field.hidden && !this.#sources.isTarget(key);
      return isShown ? [{ key, field, proposal }] : [];
    });
    if (!proposing.length) return [];
    const stored = new DocumentData(document);
    const keys = [...document.data.map(({ k }) => k), ...document.files.map(({ key }) => key)];
    const rows = groupBy(new Set(keys.flatMap(rowsAround)), partOf);
    return proposing.flatMap(({ key, field, proposal }) => {
      const proposedName = document.proposedNames?.[field.itemId ?? ""];
      return placesOf(key, fields, rows).flatMap((place) => {
        const isFilled = stored.isCleared(place) || stored.getRecords(place, true).length > 0;
        const there = this.#fieldThere(place);
        const isSaidThere = there && !isWanted(place) && isSameData(proposalOf(there), proposal);
        return isFilled || isSaidThere ? [] : proposedEntries({ ...field, proposedName }, place, proposal);
      });
    });
  }

  /** A document whose values, and what is drawn on pictures, mean in the new one what they mean in it. */
  translate<C extends Content<File>>(document: C): C {
    const fields = this.#fieldsIn(document.begunWith ?? "");
    const data = this.#withSameMeasures(this.#present(document.data), fields);
    return { ...document, data, files: [...document.files, ...this.#picturesBelow(document, fields)] };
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
      const other = chart && chartAt(this.mapKey(entry.k) ?? "", this.#fieldsThere);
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
      const other = pictureOf(this.#fieldThere(key), this.#picturesThere);
      return !picture || own.has(key) || picture.fileId === other?.fileId ? [] : [{ ...picture, key }];
    });
  }

  #fieldThere(key: string): PageComponent | undefined {
    return this.#fieldsThere.get(removeKeyIndices(this.mapKey(key) ?? ""));
  }
}

/** What stores values, with all that the template said of it when the document was begun. */
function fieldsOf(document: BegunDocument, template: ChangingTemplate): Fields {
  return new Map(
    walkPages(
      pagesOf(document, template),
      (component, _path, _names, key): [string, PageComponent] | undefined =>
        key ? [key, component] : undefined,
    ),
  );
}

/** What a field shows while nothing is entered. The buttons of a group leave that to the group. */
function proposalOf({ xtype, value, checked, items = [] }: PageComponent): unknown {
  if (xtype === "radio" || !controlType(xtype).proposals) return undefined;
  const button = xtype === "radiogroup" && items.find((each) => each.checked);
  return (value === false ? null : value) ?? (button ? nameOfButton(button) : checked || null);
}

/** Where a field stands: in each row of the repeated part that it lies in, whose paths are given. */
function placesOf(key: string, fields: Fields, rows: ReadonlyMap<string, readonly string[]>): string[] {
  const isRepeated = (part: string) => fields.get(part)?.xtype.startsWith("dynamic");
  let part = key;
  while (part && !isRepeated(part)) part = part.slice(0, Math.max(0, part.lastIndexOf(".")));
  return part ? (rows.get(part) ?? []).map((row) => row + key.slice(part.length + 1)) : [key];
}

function isPicture({ property = "src" }: PictureFile): boolean {
  return property === "src";
}
