import { timestamp } from "../../base/dates/times";
import type { DataEntry } from "../../base/entries/DataEntry";
import type { DataIndex, RowMove } from "../../base/entries/DataIndex";
import { DocumentData } from "../../base/entries/DocumentData";
import { compareDataKeys, rowUnder } from "../../base/entries/dataKeys";
import type { RowNames } from "../../base/entries/rowNames";
import { flag, int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { UserDetails } from "../../base/templates/valueFilledIn";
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
    /** The account that it is held for has said that it is somebody else's work. */
    isOthers: flag(false),
    /**
     * Begun while nobody was signed in: whom its template took for its user, who had been signed in last. Whoever signs in may
     * be asked whether it is their work.
     */
    begunAs: value<UserDetails>(),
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
    /** What was typed into its fields, and was refused or not finished, by data key. It is for the user, and never sent. */
    refusedTexts: value<Readonly<Record<string, string>>>(() => ({})),
    /** Its results follow the formulas of this time. None where values have come past its pages: all results follow anew. */
    resultsAsOf: text(undefined, {
      from: "templateChange",
      read: (raw, { dirty, lastChange }) => (raw && !dirty ? lastChange : raw) as string,
    }),
    /** The day whose results it has, as they can read today's date. None where it hasn't been opened here yet. */
    dayOfResults: text(),
    /** What lay in hidden fields when the document came here, or its design changed, by data key with the names of rows. */
    foundHidden: value<Readonly<Record<string, string>>>(),
    /** When it was last sent, by a clock that never goes back: the server tells by it which attempt is the newer one. */
    sentAt: int(0),
    /** The server's version in which others have changed the same fields. Its user has been told, and submits again. */
    overrules: text(),
  },
  { id: "id" },
  AbstractForm,
) {
  /** What was being typed on pages that are no longer up to date, by data key. The next ones enter it. */
  typedTexts: Readonly<Record<string, string>> = {};
  readonly #content = new DocumentData(this);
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

  /** The server, and tabs of an earlier version, know by another name what its results follow. */
  override toStored(names?: readonly string[]): Record<string, unknown> {
    const { resultsAsOf: templateChange, ...stored } = super.toStored(names);
    return { ...stored, templateChange };
  }

  /** Stores the document soon. Needed after one of its lists was changed in place. */
  save(): void {
    this.#content.forget();
    this.touch("data");
  }

  /** Stores the document as edited: still to be checked and sent. */
  saveOnEdit(): void {
    this.#content.forget();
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

  /** Stores what nobody has entered: there is nothing to be checked, or sent, for it alone. */
  withoutEdit(work: () => void): void {
    const edits = this.#edits;
    const own = { count: 0 };
    this.#edits = own;
    try {
      work();
    } finally {
      this.#edits = edits;
      if (own.count > 0) this.touch("data");
    }
  }

  getValue(key: string, type?: string): unknown {
    return this.#content.getValue(key, type);
  }

  getRecord(key: string, type?: string): DataEntry | undefined {
    return this.#content.getRecord(key, type);
  }

  getRecords(key: string, withSubKeys?: boolean, type?: string, outerRows?: readonly number[]): DataEntry[] {
    return this.#content.getRecords(key, withSubKeys, type, outerRows);
  }

  isCleared(key: string): boolean {
    return this.#content.isCleared(key);
  }

  /** Stores a value, a text without outer blanks, and returns what is stored. */
  setValue(key: string, value: unknown): unknown {
    const next = typeof value === "string" ? value.trim() : value;
    if (this.#enter(key, next)) this.#noteEdit();
    return next;
  }

  /** Notes that its template has given the field its value. */
  noteFilledIn(key: string): void {
    const entry = this.#entries.find(key);
    if (entry) entry.filledIn = true;
  }

  removeRecord(key: string): void {
    this.#entries.remove(key);
    this.#noteEdit();
  }

  /** Makes these the only values under a prefix like "tbl.", in one pass. Returns the keys whose values differ now. */
  replaceValues(prefix: string, values: ReadonlyMap<string, unknown>): string[] {
    const changed = [...values].flatMap(([key, value]) => {
      const next = typeof value === "string" ? value.trim() : value;
      return this.#enter(key, next) ? key : [];
    });
    const gone = removeWhere(this.data, ({ k }) => k.startsWith(prefix) && !values.has(k));
    if (gone.length > 0) this.saveOnEdit();
    else if (changed.length > 0) this.#noteEdit();
    return [...changed, ...gone.map(({ k }) => k)];
  }

  /** Removes the values of a key, of its sub-keys and of all below it; with files also those and attachments' keys. */
  removeRecords(keyOrMatcher: string | Pick<RegExp, "test">, withFiles = false): void {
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
    return getDataNested(this.getRecords(key));
  }

  /** Moves or drops the rows under a prefix like "tbl.", with their values, files, attachments and refused texts. */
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
    const refused = Object.entries(this.refusedTexts).map(([key, text]) => [moved(key), text] as const);
    this.refusedTexts = Object.fromEntries(refused.filter(([key]) => key !== false));
    this.#noteEdit();
  }

  changeRowNames(change: (names: RowNames) => void): void {
    change(this.rowNames);
    this.touch("rowNames");
    this.#noteEdit();
  }

  countData(key: string): number {
    return this.#content.countData(key);
  }

  countAddedRows(key: string): number {
    return this.#content.countAddedRows(key);
  }

  anyData(key: string): boolean {
    return this.#content.anyData(key);
  }

  get #entries(): DataIndex {
    return this.#content.entries;
  }

  /** Returns whether the value is another one than before. */
  #enter(key: string, value: unknown): boolean {
    const entry = this.#entries.find(key);
    if (entry && entry.v === value) return false;
    if (!entry) this.#entries.add({ k: key, v: value });
    else {
      entry.v = value;
      delete entry.filledIn;
    }
    return true;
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
