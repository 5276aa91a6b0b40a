import { timestamp } from "../../base/dates/times";
import type { DataEntry } from "../../base/entries/DataEntry";
import { DataIndex, type RowMove } from "../../base/entries/DataIndex";
import {
  bySuffix,
  compareDataKeys,
  countKeys,
  groupSubKeys,
  keyMatcher,
  rowUnder,
} from "../../base/entries/dataKeys";
import { flag, int, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { getKeyRegexNested } from "../../base/text/strings";
import { autoId } from "../../base/values/ids";
import { removeWhere } from "../../base/values/removeWhere";
import { Info } from "../../core/settings/Info";
import { releaseFiles } from "../files/releaseFiles";
import { heldFor } from "../heldFor";
import { AbstractForm } from "./AbstractForm";
import { getDataNested, type NestedRows } from "./getDataNested";

/** A document on this device: the only kind that can be filled in. */
export class Form extends record(
  {
    /** The name of its entry in the device's storage. */
    id: text(),
    heldFor,
    /** Passed its checks when it was last left, and not edited since. */
    valid: flag(true),
    /** Made here; the server has never had it. */
    phantom: flag(false),
    /** Changed since it came to the device. */
    dirty: flag(false),
    /** Open for editing, also after the page was closed. */
    editCached: flag(false),
    /** The user is notified when the document changes on the server. */
    watching: flag(),
    /** When it was last sent, by a clock that never goes back: the server tells by it which attempt is the newer one. */
    sentAt: int(0),
  },
  { id: "id" },
  AbstractForm,
) {
  #index: DataIndex | undefined;
  /** Set while several edits are made as one. */
  #edits: { count: number } | undefined;

  constructor(data: FormData = {}) {
    const id = autoId();
    super({
      ...data,
      formId: data.formId ?? id,
      creatorUUID: data.creatorUUID ?? `${id}_${Info.getSystemUUID()}`,
      lastChange: data.lastChange ?? timestamp(),
    });
  }

  /** Takes from plain data what belongs to one document only, so that a new one can be made of it. */
  static reset<D extends object>(data: D): D {
    for (const name of ["id", "formId", "creatorUUID", "lastChange", "editCached"])
      Reflect.deleteProperty(data, name);
    return data;
  }

  static sortByKeyFn(a: DataEntry, b: DataEntry): number {
    return compareDataKeys(a.k, b.k);
  }

  /** Stores the document soon. Needed after one of its lists was changed in place. */
  save(): void {
    this.#index = undefined;
    this.touch("data");
  }

  /** Stores the document as edited: still to be checked and sent. */
  saveOnEdit(): void {
    this.#index = undefined;
    this.#noteEdit();
  }

  /** Does work whose edits, however many, are reported once, at its end. */
  inOneEdit<T>(work: () => T): T {
    if (this.#edits) return work();
    const edits = { count: 0 };
    this.#edits = edits;
    try {
      return work();
    } finally {
      this.#edits = undefined;
      if (edits.count > 0) this.#noteEdit();
    }
  }

  getValue(key: string, type?: string): unknown {
    return this.getRecord(key, type)?.v ?? null;
  }

  /**
   * The entry of a key. "colour-" gives all sub-keys of "colour" as one value; the types "file" and
   * "attachment" give their number.
   */
  getRecord(key: string, type?: string): DataEntry | undefined {
    if (key.endsWith("-")) return { k: key, v: bySuffix(this.#entries.findAll(key.slice(0, -1), "subKeys")) };
    if (type === "file") return this.getFileCountRecord(key);
    if (type === "attachment") return this.getAttachmentCountRecord(key);
    return this.#entries.find(key);
  }

  /**
   * The entries of a key and of all below it; those of every row for a key without a row index.
   * @param outerRows the only outermost rows whose values are needed; files are counted in all
   */
  getRecords(key: string, withSubKeys = false, type?: string, outerRows?: readonly number[]): DataEntry[] {
    if (key.endsWith("-")) return groupSubKeys(this.#entries.findAll(key.slice(0, -1), "subKeys", outerRows));
    if (type === "file") return this.getFileCountRecords(keyMatcher(key, withSubKeys));
    if (type === "attachment") return this.getAttachmentCountRecords(keyMatcher(key, withSubKeys));
    return this.#entries.findAll(key, withSubKeys ? "all" : "values", outerRows);
  }

  getFileCountRecord(key: string): DataEntry | undefined {
    return countKeys(this.#fileKeys.filter((other) => other === key))[0];
  }

  getAttachmentCountRecord(key: string): DataEntry | undefined {
    return countKeys(this.#presentAttachmentKeys.filter((other) => other === key))[0];
  }

  /** The number of files under each key that matches. */
  getFileCountRecords(matcher: RegExp): DataEntry[] {
    return countKeys(this.#fileKeys.filter((key) => matcher.test(key)));
  }

  getAttachmentCountRecords(matcher: RegExp): DataEntry[] {
    return countKeys(this.#presentAttachmentKeys.filter((key) => matcher.test(key)));
  }

  /** Stores a value, a text without outer blanks, and returns what is stored. */
  setValue(key: string, value: unknown): unknown {
    const next = typeof value === "string" ? value.trim() : value;
    const entry = this.#entries.find(key);
    if (entry && entry.v === next) return next;
    if (entry) entry.v = next;
    else this.#entries.add({ k: key, v: next });
    this.#noteEdit();
    return next;
  }

  removeRecord(key: string): void {
    this.#entries.remove(key);
    this.#noteEdit();
  }

  /** Makes these the only values under a prefix like "tbl.", in one pass. Returns the keys whose values differ now. */
  replaceValues(prefix: string, values: ReadonlyMap<string, unknown>): string[] {
    const changed: string[] = [];
    for (const [key, value] of values) {
      const next = typeof value === "string" ? value.trim() : value;
      const entry = this.#entries.find(key);
      if (entry?.v === next) continue;
      if (entry) entry.v = next;
      else this.#entries.add({ k: key, v: next });
      changed.push(key);
    }
    const gone = removeWhere(this.data, ({ k }) => k.startsWith(prefix) && !values.has(k));
    if (gone.length > 0) this.saveOnEdit();
    else if (changed.length > 0) this.#noteEdit();
    return [...changed, ...gone.map(({ k }) => k)];
  }

  /** Removes the values of a key, of its sub-keys and of all below it; with files also those and attachments' keys. */
  removeRecords(keyOrMatcher: string | RegExp, withFiles = false): void {
    const matcher = typeof keyOrMatcher === "string" ? getKeyRegexNested(keyOrMatcher) : keyOrMatcher;
    const values = removeWhere(this.data, ({ k }) => matcher.test(k));
    const files = withFiles ? removeWhere(this.files, ({ key }) => matcher.test(key)) : [];
    const links = withFiles
      ? this.attachments.flatMap(({ keys = [] }) => removeWhere(keys, (key) => matcher.test(key)))
      : [];
    releaseFiles(files);
    if (values.length + files.length + links.length > 0) this.saveOnEdit();
  }

  /** The rows of a repeated component, each with its values by name. */
  getDataNested(key: string): NestedRows {
    return getDataNested(this.#entries.findAll(key, "values"));
  }

  /** Moves or drops the rows under a prefix like "tbl.", with their values, files and attachments. */
  keyOperation(prefix: string, move: RowMove): void {
    const moved = (key: string): string | false => {
      const place = rowUnder(prefix, key);
      const row = place && move(place.row);
      if (!place || row === undefined) return key;
      return row !== false && `${prefix}${row}${place.rest}`;
    };
    this.#entries.moveRows(prefix, move);
    const dropped = removeWhere(this.files, (file) => {
      const key = moved(file.key);
      if (key !== false) file.key = key;
      return key === false;
    });
    releaseFiles(dropped);
    for (const attachment of this.attachments)
      attachment.keys = attachment.keys?.map(moved).filter((key) => key !== false);
    this.#noteEdit();
  }

  /** How many rows a repeated component has: up to the last one that holds anything. */
  countData(key: string): number {
    const prefix = `${key}.`;
    let count = this.#entries.countRows(prefix) ?? 0;
    this.#someFileKey((other) => {
      const row = rowUnder(prefix, other)?.row;
      if (row !== undefined && row >= count) count = row + 1;
      return false;
    });
    return count;
  }

  /** Whether anything is stored under a key, or under one that begins so when it ends with a dot. */
  anyData(key: string): boolean {
    if (!key.endsWith("."))
      return this.#entries.find(key) !== undefined || this.#someFileKey((other) => other === key);
    return this.#entries.countRows(key) !== undefined || this.#someFileKey((other) => other.startsWith(key));
  }

  get #entries(): DataIndex {
    if (!this.#index?.describes(this.data)) this.#index = new DataIndex(this.data);
    return this.#index;
  }

  get #fileKeys(): string[] {
    return this.files.map(({ key }) => key);
  }

  get #presentAttachmentKeys(): string[] {
    return this.attachments.flatMap(({ keys = [], deletedAt }) => (deletedAt ? [] : keys));
  }

  /** Tests the keys of files and attachments, deleted ones included: their rows still count. */
  #someFileKey(test: (key: string) => boolean): boolean {
    return (
      this.files.some(({ key }) => test(key)) || this.attachments.some(({ keys = [] }) => keys.some(test))
    );
  }

  #noteEdit(): void {
    if (this.#edits) {
      this.#edits.count += 1;
      return;
    }
    this.touch("data");
    this.set({ dirty: true, valid: false });
  }
}

type FormData = NonNullable<ConstructorParameters<typeof AbstractForm>[0]>;
