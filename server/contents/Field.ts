import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { NOTES } from "../../src/base/templates/fieldMedia.ts";
import { type DetailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { type DrawingNote, readNotes } from "../../src/base/templates/noteList.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { FileRef, FormContent } from "../records/FormContent.ts";

/** Begins what stands for several values, or for files. No single value is the same. */
const SEVERAL = "\0";
/** Where one of several choices stands: "colours.0._" */
const CHOICE = /\.\d+\._$/;

/** What a field holds in one state of a document, with all that is stored beside its value. */
export class Field {
  constructor(
    readonly key: string,
    readonly entries: readonly DataEntry[],
    readonly files: readonly FileRef[],
    private readonly endOf: DetailEnds,
  ) {}

  /** Whether somebody has still to choose between several values. */
  get isOpen(): boolean {
    const keys = new Set(this.entries.map(({ k }) => k));
    return keys.size < this.entries.length || this.files.some(({ option }) => option);
  }

  /** Whether the field holds only what its template has filled in. */
  get isFilledIn(): boolean {
    return this.entries.length > 0 && this.entries.every(({ k, filledIn }) => filledIn || this.endOf(k));
  }

  /** The same text, but for what was filled in ahead: nobody has entered anything yet. */
  get entered(): string {
    return this.entries.some(({ filledIn }) => filledIn === "ahead") ? "" : this.text;
  }

  /**
   * What it holds, to compare: a number equals its text, and nothing the empty text. Without what follows from the value, such
   * as the name of a chosen item.
   */
  get text(): string {
    if (this.entries.length === 1 && !this.files.length) return textOfValue(this.entries[0].v);
    // A drawing has no value of its own: its notes count.
    const own = this.entries.filter(({ k }) => !this.endOf(k));
    const texts = (own.length ? own : this.entries).map(({ v }) => textOfValue(v)).filter(Boolean);
    if (texts.length < 2 && !this.files.length) return texts[0] ?? "";
    return `${SEVERAL}${JSON.stringify([texts, this.fileIds])}`;
  }

  /** With all that is stored beside the value. */
  get whole(): string {
    // An entry for nothing says that somebody has emptied the field, which the template fills.
    if (this.entries.length < 2) return this.text || (this.entries.length ? SEVERAL : "");
    const texts = this.entries.flatMap(({ k, v }) => (isEmpty(v) ? [] : `${k}:${textOfValue(v)}`));
    return this.text + JSON.stringify(texts.sort());
  }

  /** The notes on a drawing. */
  get notes(): readonly DrawingNote[] {
    const entry = this.entries.find(({ k }) => this.endOf(k) === NOTES);
    return readNotes(tryParseJson(String(entry?.v)));
  }

  /** Each after what it is: "src:" for a picture, "canvasSrc:" for what is drawn on it. */
  get fileIds(): readonly string[] {
    return this.files.map(({ property = "src", fileId }) => `${property}:${fileId}`).sort();
  }

  /** The items of a field of several choices, by their values. Nothing for other fields, and empty ones. */
  get choices(): ReadonlyMap<string, DataEntry[]> | undefined {
    if (!this.entries.some(({ k }) => k !== this.key && CHOICE.test(k))) return undefined;
    const byPlace = groupBy(this.entries, ({ k }) => k.slice(0, k.indexOf("._", this.key.length)));
    return new Map(
      Array.from(byPlace.values(), (item) => {
        return [textOfValue(item.find(({ k }) => k.endsWith("._"))?.v), item] as const;
      }),
    );
  }

  /** The same field and files with other entries. */
  with(entries: readonly DataEntry[]): Field {
    return new Field(this.key, entries, this.files, this.endOf);
  }

  /** What is stored for it when it has another key, as its row stands elsewhere. */
  placedAt(place: string): { data: readonly DataEntry[]; files: readonly FileRef[] } {
    const { key, entries, files } = this;
    if (place === key) return { data: entries, files };
    return {
      data: entries.map((entry) => ({ ...entry, k: place + entry.k.slice(key.length) })),
      files: files.map((file) => ({ ...file, key: place + file.key.slice(key.length) })),
    };
  }
}

/** Tells what a document holds in each field, by the field's key. */
export function fieldsOf(
  { data, files }: Pick<FormContent, "data" | "files">,
  endOf: DetailEnds,
): { keys: Iterable<string>; at(key: string): Field } {
  const fieldFor = fieldsIn(endOf);
  const entries = groupBy(data, ({ k }) => fieldFor(k));
  const filesOf = groupBy(files, ({ key }) => fieldFor(key));
  const fields = new Map<string, Field>();
  return {
    keys: new Set([...entries.keys(), ...filesOf.keys()]),
    at(key) {
      const field = fields.get(key) ?? new Field(key, entries.get(key) ?? [], filesOf.get(key) ?? [], endOf);
      fields.set(key, field);
      return field;
    },
  };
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
