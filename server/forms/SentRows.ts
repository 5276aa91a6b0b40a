import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { isInRow, partOf, rowsAround } from "../../src/base/entries/dataKeys.ts";
import { marksFor, readMarks } from "../../src/base/entries/rowMarks.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { FormContent } from "./Form.ts";

type Values = Pick<FormContent, "data" | "files">;

/**
 * The marks for a device that gets the rows of a version without some of their values. All rows of a part have one, so that
 * none tells whether anything is hidden in its row. Parts that the device knows nothing of have none: their rows would tell.
 */
export function marksIn(
  { data, files }: Values,
  { isHidden, isShownPart }: Record<"isHidden" | "isShownPart", (key: string) => boolean>,
  version: string,
): DataEntry[] {
  const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
  /** One for each field, by its plain key. */
  const withheld = new Map<string, string>();
  for (const key of keys) if (isHidden(key) && isInRow(key)) withheld.set(removeKeyIndices(key), key);
  if (!withheld.size) return [];
  const given = new Set(Array.from(rowsIn(keys.filter((key) => !isHidden(key))), partOf));
  const isKnown = (part: string) => given.has(part) || isShownPart(part);
  const parts = new Set(
    [...withheld.values()].flatMap((key) => rowsAround(key).map(partOf).findLast(isKnown) ?? []),
  );
  const rows = [...rowsIn(keys)].filter((row) => parts.has(partOf(row)));
  return marksFor({ version, parts: [...parts], keys: [...withheld.keys()] }, rows);
}

function rowsIn(keys: readonly string[]): ReadonlySet<string> {
  const rows = new Set<string>();
  for (const key of keys) for (const row of rowsAround(key)) rows.add(row);
  return rows;
}

/** Finds the values that a device didn't get in the rows that it has sent. All others in rows are the device's. */
export class SentRows {
  /** The version that the device got; nothing where nothing was kept back. */
  readonly #before: Values | undefined;
  readonly #parts: ReadonlySet<string>;
  readonly #withheld: ReadonlySet<string>;
  /** Where the rows stand now, by where they stood. */
  readonly #places: ReadonlyMap<string, string>;
  /** The rows that aren't new. */
  readonly #known: ReadonlySet<string>;

  constructor(sent: readonly DataEntry[], versionAt: (version: string) => Values | undefined) {
    const { version, parts, keys, rows = [] } = readMarks(sent) ?? {};
    this.#before = version === undefined ? undefined : versionAt(version);
    this.#parts = new Set(parts);
    this.#withheld = new Set(keys);
    this.#places = new Map(rows.filter(([from, to]) => removeKeyIndices(from) === removeKeyIndices(to)));
    this.#known = new Set(this.#places.values());
  }

  /** Whether the device got all that lies in rows. */
  get areWhole(): boolean {
    return !this.#before;
  }

  /** Whether a value in a row was kept back from the device. New rows have none. */
  isWithheld(key: string): boolean {
    if (!this.#before || !this.#withheld.has(removeKeyIndices(key))) return false;
    const row = this.#rowOf(key);
    return row === undefined || this.#known.has(row);
  }

  /** What is stored, with the values that were kept back where their rows stand now. Those in other rows are left out. */
  arrange(stored: FormContent): FormContent {
    const { data, files } = this.#before ?? { data: [], files: [] };
    return {
      ...stored,
      data: [
        ...stored.data.filter(({ k }) => !isInRow(k)),
        ...data.flatMap((entry) => this.#moved(entry.k).map((k) => ({ ...entry, k }))),
      ],
      files: [
        ...stored.files.filter(({ key }) => !isInRow(key)),
        ...files.flatMap((file) => this.#moved(file.key).map((key) => ({ ...file, key }))),
      ],
    };
  }

  /** The key that a value has now which was kept back; none when its row is gone. */
  #moved(key: string): string[] {
    if (!this.#withheld.has(removeKeyIndices(key))) return [];
    const row = this.#rowOf(key) ?? "";
    const place = row && this.#places.get(row);
    return place === undefined ? [] : [place + key.slice(row.length)];
  }

  /** The innermost row around a key that has a mark, or would have if it weren't new. The device can't move any other. */
  #rowOf(key: string): string | undefined {
    return rowsAround(key).findLast((row) => this.#parts.has(partOf(row)));
  }
}
