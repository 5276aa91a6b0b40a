import type { BegunDocument } from "../templates/formerSettings";
import type { CalculatedDocument } from "../templates/formulaTimes";
import { type DataEntry, isCleared } from "./DataEntry";
import { DataIndex, type Wanted } from "./DataIndex";
import { bySuffix, countKeys, groupSubKeys, keyMatcher, rowUnder } from "./dataKeys";
import { countAdded, namedPath } from "./rowNames";

/** What a document holds, by data key, and what it tells of its template's earlier states. */
export interface DocumentContent extends BegunDocument, CalculatedDocument {
  readonly data: DataEntry[];
  readonly files: readonly { readonly key: string }[];
  readonly attachments?: readonly { readonly keys?: readonly string[]; readonly deletedAt?: string | null }[];
}

/** What a document holds, without all else that is known of it. */
export function contentOf(document: DocumentContent): DocumentContent {
  const { data, files, begunWith, proposedNames, calculated, rowNames } = document;
  const attachments = document.attachments?.map(({ keys, deletedAt }) => ({ keys, deletedAt }));
  return { data, files, attachments, begunWith, proposedNames, calculated, rowNames };
}

/** Reads the values of a document, and the numbers of its files, by their data keys. An emptied field has none. */
export class DocumentData {
  #index: DataIndex | undefined;

  constructor(readonly content: DocumentContent) {}

  /** Finds the values; made anew when the list was changed by others. */
  get entries(): DataIndex {
    const { data } = this.content;
    if (!this.#index?.describes(data)) this.#index = new DataIndex(data);
    return this.#index;
  }

  /** To be called when an entry was changed in place: its key is another one, or the list has others. */
  forget(): void {
    this.#index = undefined;
  }

  getValue(key: string, type?: string): unknown {
    return this.getRecord(key, type)?.v ?? null;
  }

  /**
   * The entry of a key. "colour-" gives all sub-keys of "colour" as one value; the types "file" and
   * "attachment" give their number.
   */
  getRecord(key: string, type?: string): DataEntry | undefined {
    if (key.endsWith("-")) return { k: key, v: bySuffix(this.#findAll(key.slice(0, -1), "subKeys")) };
    const media = this.#keysOfMedia(type);
    if (media) return countKeys(media.filter((other) => other === key))[0];
    const entry = this.entries.find(key);
    return entry && !isCleared(entry) ? entry : undefined;
  }

  /** Whether the field was emptied, so that nothing is to be proposed for it any more. */
  isCleared(key: string): boolean {
    const entry = this.entries.find(key);
    return entry !== undefined && isCleared(entry);
  }

  /**
   * The entries of a key and of all below it; those of every row for a key without a row index.
   * @param outerRows the only outermost rows whose values are needed; files are counted in all
   */
  getRecords(key: string, withSubKeys = false, type?: string, outerRows?: readonly number[]): DataEntry[] {
    if (key.endsWith("-")) return groupSubKeys(this.#findAll(key.slice(0, -1), "subKeys", outerRows));
    const media = this.#keysOfMedia(type);
    const matcher = media && keyMatcher(key, withSubKeys);
    if (matcher) return countKeys(media.filter((other) => matcher.test(other)));
    return this.#findAll(key, withSubKeys ? "all" : "values", outerRows);
  }

  /** How many rows a repeated component has: up to the last one that holds anything. */
  countData(key: string): number {
    const prefix = `${key}.`;
    let count = this.entries.countRows(prefix) ?? 0;
    this.#someFileKey((other) => {
      const row = rowUnder(prefix, other)?.row;
      if (row !== undefined && row >= count) count = row + 1;
      return false;
    });
    return count;
  }

  /** How many it has up to the last one that somebody has added, whatever that holds. */
  countAddedRows(key: string): number {
    const { rowNames = {} } = this.content;
    const part = namedPath(rowNames, `${key}.`).slice(0, -1);
    return Object.hasOwn(rowNames, part) ? countAdded(rowNames[part]) : 0;
  }

  /** Whether anything is stored under a key, or under one that begins so when it ends with a dot. */
  anyData(key: string): boolean {
    if (!key.endsWith("."))
      return this.entries.find(key) !== undefined || this.#someFileKey((other) => other === key);
    return this.entries.countRows(key) !== undefined || this.#someFileKey((other) => other.startsWith(key));
  }

  #findAll(key: string, wanted: Wanted, outerRows?: readonly number[]): DataEntry[] {
    return this.entries.findAll(key, wanted, outerRows).filter((entry) => !isCleared(entry));
  }

  /** The keys of all files, or attachments, that the document has; nothing for values. */
  #keysOfMedia(type: string | undefined): string[] | undefined {
    // Whoever reads a value doesn't follow the files: they aren't looked at.
    if (type === "file") return this.content.files.map(({ key }) => key);
    if (type !== "attachment") return undefined;
    return (this.content.attachments ?? []).flatMap(({ keys = [], deletedAt }) => (deletedAt ? [] : keys));
  }

  /** Tests the keys of files and attachments, deleted ones included: their rows still count. */
  #someFileKey(test: (key: string) => boolean): boolean {
    const { files, attachments = [] } = this.content;
    return files.some(({ key }) => test(key)) || attachments.some(({ keys = [] }) => keys.some(test));
  }
}
