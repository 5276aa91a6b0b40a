import { DATE_FORMAT, monthFirstFormats, parseDate, parseTypedDate, readDate } from "../dates/dates";
import { formatDate } from "../dates/formatDate";
import { readTime } from "../dates/readTime";
import { type NumberMarks, parseNumber } from "../numbers/numberFormat";
import { plainMarks } from "../numbers/numberLimits";
import { TableMarks } from "../numbers/TableMarks";
import { readFlag } from "./readFlag";

const TICKED = /^(?:true|on|1)$/i;
const anyMarks = new TableMarks();
/** A text such as "10" would be another day next month: only who types it means this one. */
const completeDates = monthFirstFormats.filter((format) => /[yc]/i.test(format));

/** What tells how a text is meant that can be read in several ways. */
interface Spelling {
  marks?: NumberMarks;
  /** How the field shows its dates. */
  format?: unknown;
}

/**
 * What a stored value says in a field of the type, as the schema names it. Where the field was of another type before, texts
 * are there that it can't hold. "No" ticks no box, and whatever ticks none is nothing. "1,5" can only be one number, "9:30" one
 * time, "1,234" and "03/04/2026" several things.
 */
export function valueOfType(
  stored: unknown,
  type: string | null | undefined,
  { marks, format }: Spelling = {},
): unknown {
  if (typeof stored !== "string") return stored;
  if (type === "boolean") return TICKED.test(stored) || null;
  if (type === "date") return dayIn(stored, format) ?? stored;
  if (type === "time") return readTime(stored) ?? stored;
  return (type === "number" ? numberIn(stored, marks) : undefined) ?? stored;
}

/**
 * What a value is compared by with others of the type, whoever has written it in whatever way: "yes" is a tick, "05 Mar 2026"
 * the day 2026-03-05.
 */
export function comparedAs(value: unknown, type: string | null | undefined, spelling?: Spelling): unknown {
  if (type === "boolean") return readFlag(String(value)) ?? value;
  const read = valueOfType(value, type, spelling);
  const day = type === "date" && typeof read === "string" && parseDate(read, DATE_FORMAT, "j.n.Y");
  return day ? formatDate(day, "Y-m-d") : read;
}

function dayIn(text: string, format: unknown): string | undefined {
  if (readDate(text)) return text;
  const shown = typeof format === "string" && format ? format : DATE_FORMAT;
  const date = parseTypedDate(text, shown, completeDates);
  return date && formatDate(date, "Y-m-d");
}

function numberIn(text: string, marks?: NumberMarks): number | undefined {
  const plain = parseNumber(text, plainMarks);
  if (plain !== undefined) return plain;
  const [number, other] = anyMarks.numbersIn(text);
  return other === undefined ? number : marks && parseNumber(text, marks);
}
