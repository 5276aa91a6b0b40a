import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { marksFor, readMarks } from "../../src/base/entries/rowMarks.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";
import { PageFields, partOf, rowsAround } from "./PageFields.ts";

type Values = Pick<FormContent, "data" | "files">;

/**
 * The marks for a device that gets the rows of a version without some of their values. All rows of a part have one, so that
 * none tells whether anything is hidden in its row.
 */
export function marksIn(
  { data, files }: Values,
  isHidden: (key: string) => boolean,
  fields: PageFields,
  version: string,
): DataEntry[] {
  const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
  const innermost = keys.filter(isHidden).flatMap((key) => fields.rowsAround(key).slice(-1));
  const parts = new Set(innermost.map(partOf));
  if (!parts.size) return [];
  const rows = new Set(keys.flatMap(rowsAround).filter((row) => parts.has(partOf(row))));
  return marksFor({ version, parts: [...parts] }, rows);
}

/** Tells by the marks in a document from a device where its rows have stood. */
export class SentRows {
  /** The version that the device got; nothing where it got no marks. */
  readonly #before: Values | undefined;
  /** The repeated parts whose rows got marks. */
  readonly #parts: ReadonlySet<string>;
  /** Where the rows stand now, by where they stood. */
  readonly #places: ReadonlyMap<string, string>;
  /** The rows that aren't new. */
  readonly #known: ReadonlySet<string>;

  constructor(
    readonly template: Partial<Template>,
    sent: readonly DataEntry[],
    versionAt: (version: string) => Values | undefined,
  ) {
    const marks = readMarks(sent);
    this.#before = marks && versionAt(marks.version);
    this.#parts = new Set(this.#before && marks?.parts);
    this.#places = new Map(
      marks?.rows.filter(([from, to]) => removeKeyIndices(from) === removeKeyIndices(to)),
    );
    this.#known = new Set(this.#places.values());
  }

  /** Whether it is known where a stored value belongs now: its row has a mark, or can't be moved. */
  follows(key: string): boolean {
    return this.#rowOf(key) !== undefined || this.#fields.rowsAround(key).length === 0;
  }

  /** Whether a value is the device's, whatever is stored: its row is new, or the device got all of the row. */
  isOwn(key: string): boolean {
    const row = this.#rowOf(key);
    return row === undefined ? this.#fields.isInRows(key) : !this.#known.has(row);
  }

  /** The key that a stored value has now; nothing when its row is gone. */
  moved(key: string): string | undefined {
    const row = this.#rowOf(key);
    if (row === undefined) return key;
    const place = this.#places.get(row);
    return place && place + key.slice(row.length);
  }

  /** What is stored, with the rows that have marks where they stand now. */
  arrange(stored: FormContent): FormContent {
    if (!this.#before) return stored;
    const isMarked = (key: string) => this.#rowOf(key) !== undefined;
    const { data, files } = this.#before;
    return {
      ...stored,
      data: [
        ...stored.data.filter(({ k }) => !isMarked(k)),
        ...data.flatMap((entry) => {
          const k = isMarked(entry.k) && this.moved(entry.k);
          return k ? { ...entry, k } : [];
        }),
      ],
      files: [
        ...stored.files.filter(({ key }) => !isMarked(key)),
        ...files.flatMap((file) => {
          const key = isMarked(file.key) && this.moved(file.key);
          return key ? { ...file, key } : [];
        }),
      ],
    };
  }

  /** Most documents do without. */
  get #fields(): PageFields {
    return PageFields.of(this.template);
  }

  /** The innermost row around a key of those that got marks, or would have if they weren't new. */
  #rowOf(key: string): string | undefined {
    return this.#parts.size ? rowsAround(key).findLast((row) => this.#parts.has(partOf(row))) : undefined;
  }
}
