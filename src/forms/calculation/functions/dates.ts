import { clock } from "../../../base/clock";
import { formatDate } from "../../../base/formatDate";
import { toNumber, type Value } from "../values";

const DATE = /^(\d{4})-(\d\d)-(\d\d)$/;
const TIME = /^\d\d:\d\d(?::\d\d)?$/;
const DATE_AND_TIME = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?$/;
const MILLISECONDS: Record<string, number> = {
  s: 1000,
  m: 60_000,
  h: 3_600_000,
  d: 86_400_000,
  w: 604_800_000,
};
const DAY = MILLISECONDS.d;

export const dateFunctions = {
  now: (format?: Value) => write(today(), format),

  day: field((date) => date.getDate()),
  month: field((date) => date.getMonth() + 1),
  year: field((date) => date.getFullYear()),
  week: field(isoWeek),

  addDays: move((date, days) => date.setDate(date.getDate() + days)),
  /** A day past the end of the month runs on into the next one. */
  addMonths: move((date, months) => date.setMonth(date.getMonth() + months)),

  timespan(from: Value, to: Value, unit?: Value): Value {
    if (typeof from !== "string" || typeof to !== "string") return null;
    const areTimes = !from.includes("-") && !to.includes("-");
    const read = areTimes ? timeOfDay : instant;
    return (read(to) - read(from)) / ((typeof unit === "string" && MILLISECONDS[unit]) || 1);
  },
};

function today(): Date {
  return new Date(clock.now());
}

/** Without an argument, today's field. A text that is no date gives no number. */
function field(read: (date: Date) => number): (date?: Value) => Value {
  return (date) => {
    if (date === undefined) return read(today());
    return typeof date === "string" && date !== "" ? read(localDate(date)) : null;
  };
}

function move(change: (date: Date, by: number) => void): (...given: Value[]) => Value {
  return (text, by, format) => {
    const steps = by === undefined ? Number.NaN : Math.trunc(toNumber(by));
    const date = typeof text === "string" ? localDate(text) : new Date(Number.NaN);
    if (Number.isNaN(steps) || Number.isNaN(date.getTime())) return null;
    change(date, steps);
    return write(date, format);
  };
}

function write(date: Date, format: Value = null): string {
  return formatDate(date, typeof format === "string" && format ? format : "Y-m-d");
}

/** A date alone is the start of that day here, in every time zone. */
function localDate(text: string): Date {
  const day = DATE.exec(text);
  if (!day) return new Date(instant(text));
  const [, year, month, date] = day.map(Number);
  return new Date(year, month - 1, date);
}

/** A date alone is the start of that day in UTC, so that days are always as long. */
function instant(text: string): number {
  if (DATE.test(text)) return Date.parse(text);
  return DATE_AND_TIME.test(text) ? Date.parse(text.replace(" ", "T")) : Number.NaN;
}

function timeOfDay(text: string): number {
  return TIME.test(text) ? Date.parse(`1970-01-01T${text}Z`) : Number.NaN;
}

/** The week belongs to the year of its Thursday. */
function isoWeek(date: Date): number {
  const day = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());
  const thursday = new Date(day + (3 - ((date.getDay() + 6) % 7)) * DAY);
  const yearStart = Date.UTC(thursday.getUTCFullYear(), 0, 1);
  return Math.floor((thursday.getTime() - yearStart) / DAY / 7) + 1;
}
