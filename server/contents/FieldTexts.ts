import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { NOTES } from "../../src/base/templates/fieldMedia.ts";
import { type DetailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { type DrawingNote, readNotes } from "../../src/base/templates/noteList.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { FileRef, FormContent } from "./FormContent.ts";

/** Begins what stands for several values, or for files. No single value is the same. */
const SEVERAL = "\0";
/** Where one of several choices stands: "colours.0._" */
const CHOICE = /\.\d+\._$/;

/** What each field of a document holds, as texts to compare. A number equals its text, and nothing the empty text. */
export class FieldTexts {
  readonly #entries: ReadonlyMap<string, DataEntry[]>;
  readonly #files: ReadonlyMap<string, FileRef[]>;

  constructor(
    { data, files }: Pick<FormContent, "data" | "files">,
    readonly endOf: DetailEnds,
  ) {
    const fieldFor = fieldsIn(endOf);
    this.#entries = groupBy(data, ({ k }) => fieldFor(k));
    this.#files = groupBy(files, ({ key }) => fieldFor(key));
  }

  get fields(): Iterable<string> {
    return new Set([...this.#entries.keys(), ...this.#files.keys()]);
  }

  /** Whether somebody has still to choose between several values. */
  isOpen(field: string): boolean {
    const keys = this.#entries.get(field)?.map(({ k }) => k) ?? [];
    return new Set(keys).size < keys.length || (this.#files.get(field) ?? []).some(({ option }) => option);
  }

  /** Whether the field holds only what its template has filled in. */
  isFilledIn(field: string): boolean {
    const entries = this.#entries.get(field) ?? [];
    return entries.length > 0 && entries.every(({ k, filledIn }) => filledIn || this.endOf(k));
  }

  /** Without what follows from the value, such as the name of a chosen item. */
  textOf(field: string): string {
    const entries = this.#entries.get(field) ?? [];
    const files = this.#files.get(field) ?? [];
    if (entries.length === 1 && !files.length) return textOfValue(entries[0].v);
    // A drawing has no value of its own: its notes count.
    const own = entries.filter(({ k }) => !this.endOf(k));
    const texts = (own.length ? own : entries).map(({ v }) => textOfValue(v)).filter(Boolean);
    if (texts.length < 2 && !files.length) return texts[0] ?? "";
    return `${SEVERAL}${JSON.stringify([texts, this.filesOf(field)])}`;
  }

  /** The notes on a drawing. */
  notesOn(field: string): readonly DrawingNote[] {
    const entry = this.#entries.get(field)?.find(({ k }) => this.endOf(k) === NOTES);
    return readNotes(tryParseJson(String(entry?.v)));
  }

  /** Each after what it is: "src:" for a picture, "canvasSrc:" for what is drawn on it. */
  filesOf(field: string): readonly string[] {
    const files = this.#files.get(field) ?? [];
    return files.map(({ property = "src", fileId }) => `${property}:${fileId}`).sort();
  }

  /** The items of a field of several choices, by their values. Nothing for other fields, and empty ones. */
  choicesOf(field: string): ReadonlyMap<string, DataEntry[]> | undefined {
    const entries = this.#entries.get(field) ?? [];
    if (!entries.some(({ k }) => k !== field && CHOICE.test(k))) return undefined;
    const byPlace = groupBy(entries, ({ k }) => k.slice(0, k.indexOf("._", field.length)));
    return new Map(
      Array.from(byPlace.values(), (item) => {
        return [textOfValue(item.find(({ k }) => k.endsWith("._"))?.v), item] as const;
      }),
    );
  }

  /** With all that is stored beside the value. */
  wholeOf(field: string): string {
    const entries = this.#entries.get(field) ?? [];
    // An entry for nothing says that somebody has emptied the field, which the template fills.
    if (entries.length < 2) return this.textOf(field) || (entries.length ? SEVERAL : "");
    const texts = entries.flatMap(({ k, v }) => (isEmpty(v) ? [] : `${k}:${textOfValue(v)}`));
    return this.textOf(field) + JSON.stringify(texts.sort());
  }
}

/** Tells the field that a data key belongs to: the details of a value are the value's, and several choices are one field's. */
export function fieldsIn(endOf: DetailEnds): (key: string) => string {
  return (key) => {
    const owner = ownerOf(key, endOf);
    return owner.endsWith("._") && endOf(`${owner}-display`) ? owner.replace(CHOICE, "") : owner;
  };
}

function textOfValue(value: unknown): string {
  if (isEmpty(value)) return "";
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}
