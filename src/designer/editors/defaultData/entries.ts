import type { DataEntry } from "../../../base/entries/DataEntry";
import { readPaddedFraction } from "../../../base/numbers/fractions";
import { parseNumber } from "../../../base/numbers/numberFormat";
import { flag, text, value } from "../../../base/records/fields";
import { record } from "../../../base/records/record";

/** A value of a set of default data, as it was typed. */
export class EntryRow extends record({
  k: text(""),
  v: value<unknown>(null),
  /** The value stays a text, whatever it reads like. */
  forceString: flag(false),
}) {}

export function rowOf({ k, v }: DataEntry, isNumberField: boolean): EntryRow {
  const looksLikeOther =
    typeof v === "string" && (v === "true" || v === "false" || !Number.isNaN(numberIn(v, isNumberField)));
  return new EntryRow({ k, v, forceString: looksLikeOther });
}

/** What a document gets for a row. A text becomes a number only when no digit of it is lost. */
export function valueToStore(
  { v, forceString }: Pick<EntryRow, "v" | "forceString">,
  isNumberField = false,
): unknown {
  if (v === "" || v === null || v === undefined) return null;
  if (forceString) return String(v);
  if (typeof v !== "string") return v;
  if (v === "true" || v === "false") return v === "true";
  const number = numberIn(v, isNumberField);
  const isExact = Number.isInteger(number) ? Number.isSafeInteger(number) : Number.isFinite(number);
  return isExact ? number : v;
}

/** The user's separators count only for a number field, as when it is typed there: elsewhere "2,5" may be a list. */
function numberIn(text: string, isNumberField: boolean): number {
  return isNumberField ? (readPaddedFraction(text) ?? parseNumber(text) ?? Number.NaN) : Number(text);
}

/** The key of a field in the first row of everything that repeats it: "t.s.c" gives "t.0.s.0.c". */
export function firstKeyOf(schemaKey: string): string {
  return schemaKey.replaceAll(".", ".0.");
}

/** The key of the same field in one more row of its innermost list, within the same outer rows. */
export function nextKeyOf(key: string, keys: readonly string[]): string {
  const [, list = "", field = ""] = /^(.*?)(?:\.\d+)?(\.[^.]*)$/s.exec(key) ?? [];
  const rows = keys
    .filter((other) => other.startsWith(`${list}.`) && other.endsWith(field))
    .map((other) => other.slice(list.length + 1, -field.length))
    .filter((row) => /^\d+$/.test(row));
  return `${list}.${Math.max(-1, ...rows.map(Number)) + 1}${field}`;
}

/** A number that is typed in place of a key means the same field in the row of this number, as the grid shows it. */
export function keyInRow(typed: string, key: string): string {
  return /^\d+$/.test(typed) ? key.replace(/[^.]+(?=\.[^.]*$)/, String(Number(typed))) : typed;
}

/** The paths of the rows that a key lies in. One of several choices has a row, too: "colours.0." */
export function rowsOf(key: string): string[] {
  return Array.from(key.matchAll(/\.\d+\./g), ({ index, 0: row }) => key.slice(0, index + row.length));
}
