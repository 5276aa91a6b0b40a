import { isBlank } from "../values/isEmpty";
import { clock } from "./clock";
import { clockTime } from "./timeZone";

/** How dates are shown. */
export const DATE_FORMAT = "d M Y";
/** How dates with a time are shown. */
export const MOMENT_FORMAT = `${DATE_FORMAT}, H:i`;

/** Whether the reader writes the day before the month, where both are figures. The page tells when it starts. */
export const dateOrder = { isDayFirst: false };

/** How dates in figures are read where nobody can tell who wrote them, tried in this order. */
export const monthFirstFormats: readonly string[] =
  "m/d/Y n/j/Y n/j/y m/j/y n/d/y m/j/Y n/d/Y m-d-y m-d-Y m/d m-d md mdy mdY d Y-m-d n-j n/j c".split(" ");
const dayFirstFormats = monthFirstFormats.map((format) => format.replace(/^([mn])(\W?)([dj])/, "$3$2$1"));

const months = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
const ISO_TEXT = /^((\d{4})-(\d\d)-(\d\d))(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:?\d\d)?)?$/;
const DAY = 86_400_000;

interface Parts {
  year?: number;
  month?: number;
  date?: number;
  hours?: number;
  minutes?: number;
  seconds?: number;
  /** Given where the hours are those of a 12-hour clock. */
  isAfternoon?: boolean;
}

/** For each letter of a format, the digits or letters that stand for it and what they say. */
const letters: Record<string, [pattern: string, read: (text: string) => Parts]> = {
  d: ["\\d\\d", (text) => ({ date: Number(text) })],
  j: ["\\d\\d?", (text) => ({ date: Number(text) })],
  m: ["\\d\\d", (text) => ({ month: Number(text) })],
  n: ["\\d\\d?", (text) => ({ month: Number(text) })],
  D: ["[a-z]{3}", () => ({})],
  l: ["[a-z]+day", () => ({})],
  M: ["[a-z]{3}", readMonth],
  F: ["[a-z]+", readMonth],
  Y: ["\\d{4}", (text) => ({ year: Number(text) })],
  y: ["\\d\\d", (text) => ({ year: Number(text) + (Number(text) < 50 ? 2000 : 1900) })],
  H: ["\\d\\d", (text) => ({ hours: Number(text) })],
  G: ["\\d\\d?", (text) => ({ hours: Number(text) })],
  h: ["0[1-9]|1[0-2]", (text) => ({ hours: Number(text) })],
  g: ["0?[1-9]|1[0-2]", (text) => ({ hours: Number(text) })],
  A: ["[ap]m", readHalfOfDay],
  a: ["[ap]m", readHalfOfDay],
  i: ["\\d\\d", (text) => ({ minutes: Number(text) })],
  s: ["\\d\\d", (text) => ({ seconds: Number(text) })],
};

const patterns = new Map<string, { pattern: RegExp; letters: string[] }>();

/**
 * Reads a text in one of the formats, tried in their order; undefined when none fits the whole text or the
 * day doesn't exist. What a format leaves out is today's, except the time, which is then midnight here. The day of a
 * text that is only a time means nothing.
 */
export function parseDate(text: string, ...formats: readonly string[]): Date | undefined {
  for (const format of formats) {
    const date = format === "c" ? readIsoDate(text) : parseWith(text.trim(), format);
    if (date) return date;
  }
  return undefined;
}

/**
 * Reads a date that was typed or pasted where dates are shown in a format. It needs no leading zeros, and no time. Shorter
 * forms have day and month in the order of that format, or else in the reader's.
 */
export function parseTypedDate(
  text: string,
  format: string,
  others = typedFormats(format),
): Date | undefined {
  const short = format.replace("d", "j").replace("m", "n").replace("H", "G");
  const withoutTime = short.replace(/,? [Ghg]:.*/, "");
  return parseDate(text, ...new Set([format, short, withoutTime, ...others]));
}

function typedFormats(shown: string): readonly string[] {
  const isDayFirst = /^[dj]\W[mn]/.test(shown) || (dateOrder.isDayFirst && !/^[mn]\W[dj]/.test(shown));
  return [...(isDayFirst ? dayFirstFormats : monthFirstFormats), "j.n.Y", "j.n.y", "j.n.", "j.n", "Y/n/j"];
}

/** Reads what documents hold: a date, an ISO 8601 text, or a text as dates are shown. */
export function readDate(value: unknown): Date | undefined {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? undefined : value;
  return typeof value === "string" ? parseDate(value, "c", DATE_FORMAT) : undefined;
}

/** The day that a field's limit stands for: a date, a text that reads as one, or a number of days from today. */
export function readDayLimit(limit: unknown, today: Date): Date | undefined {
  if (isBlank(limit)) return undefined;
  const days = limit instanceof Date ? Number.NaN : Number(limit);
  return Number.isNaN(days) ? readDate(limit) : addDays(today, days);
}

export function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

/** The last second of a day: what ends then lasts the whole day. */
export function endOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate(), 23, 59, 59);
}

/** The same time of day, so many days later: also where a day has 23 or 25 hours. */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

export function isSameDay(one: Date | undefined, other: Date | undefined): boolean {
  return one !== undefined && other !== undefined && +startOfDay(one) === +startOfDay(other);
}

/** The ISO 8601 week: it belongs to the year of its Thursday. */
export function isoWeek(date: Date): number {
  const midnight = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());
  const thursday = new Date(midnight + (3 - ((date.getDay() + 6) % 7)) * DAY);
  return Math.floor((thursday.getTime() - Date.UTC(thursday.getUTCFullYear(), 0, 1)) / DAY / 7) + 1;
}

/** A date without time is the start of that day here, whatever the time zone. */
function readIsoDate(text: string): Date | undefined {
  const [, day, year, month, date, time, zone] = ISO_TEXT.exec(text.trim()) ?? [];
  if (!day) return undefined;
  const midnight = toDate({ year: Number(year), month: Number(month), date: Number(date) });
  if (!midnight || !time) return midnight;
  const moment = new Date(`${day}T${time}${zone ?? ""}`);
  if (Number.isNaN(moment.getTime())) return undefined;
  return zone ? clockTime(moment) : moment;
}

function parseWith(text: string, format: string): Date | undefined {
  const { pattern, letters: order } = patternOf(format);
  const found = pattern.exec(text.replace(/[\u00a0\u202f]/g, " ")); // as systems write it before "PM"
  if (!found) return undefined;
  return toDate(Object.assign({}, ...order.map((letter, index) => letters[letter][1](found[index + 1]))));
}

function toDate(given: Parts): Date | undefined {
  const isTime = [given.year, given.month, given.date].every((part) => part === undefined);
  // Today could be a day when the clock skips half past two.
  const today = isTime ? new Date(2000, 0, 1) : clockTime(clock.now());
  const { year = today.getFullYear(), hours: hour = 0, minutes = 0, seconds = 0, isAfternoon } = given;
  const hours = isAfternoon === undefined || hour > 12 ? hour : (hour % 12) + (isAfternoon ? 12 : 0);
  const month = given.month ?? (given.year === undefined ? today.getMonth() + 1 : 1);
  const date = given.date ?? (given.month === undefined && given.year === undefined ? today.getDate() : 1);
  const read = new Date(year, month - 1, date, hours, minutes, seconds);
  const exists = read.getMonth() === month - 1 && read.getDate() === date && hours < 24 && minutes < 60;
  return exists && seconds < 60 ? read : undefined;
}

function patternOf(format: string): { pattern: RegExp; letters: string[] } {
  const known = patterns.get(format);
  if (known) return known;
  const source = Array.from(format, (letter) => {
    if (letter === ",") return ",?"; // often left out by those who type
    return letter in letters ? `(${letters[letter][0]})` : letter.replace(/[^\w\s]/g, "\\$&");
  });
  const made = {
    pattern: new RegExp(`^${source.join("")}$`, "i"),
    letters: Array.from(format).filter((letter) => letter in letters),
  };
  patterns.set(format, made);
  return made;
}

function readMonth(text: string): Parts {
  return { month: months.indexOf(text.slice(0, 3).toLowerCase()) + 1 };
}

function readHalfOfDay(text: string): Parts {
  return { isAfternoon: text.toLowerCase() === "pm" };
}
