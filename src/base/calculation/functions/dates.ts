import { clock } from "../../dates/clock";
import { isoWeek, parseDate } from "../../dates/dates";
import { formatDate } from "../../dates/formatDate";
import { clockTime, momentOf } from "../../dates/timeZone";
import { EvaluationError, toNumber, type Value } from "../values";

const DATE = /^(\d{4})-(\d\d)-(\d\d)$/;
const TIME = /^\d\d:\d\d(?::\d\d)?$/;
const DATE_AND_TIME = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(Z|[+-]\d\d:\d\d)?$/;
/** Finds formulas whose result is another one tomorrow. */
export const READS_TODAY = /\b(?:now\s*\(|(?:day|month|year|week)\s*\(\s*\))/;
const milliseconds: Record<string, number> = {
  s: 1000,
  m: 60_000,
  h: 3_600_000,
  d: 86_400_000,
  w: 604_800_000,
};
/** Each letter takes a thousand times as long as in other texts. */
const LONGEST_FORMAT = 100;
const noDate = new Date(Number.NaN);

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
    return (read(to) - read(from)) / ((typeof unit === "string" && milliseconds[unit]) || 1);
  },
};

function today(): Date {
  return clockTime(clock.now());
}

/** Without an argument, today's field. A text that is no date gives no number. */
function field(read: (date: Date) => number): (date?: Value) => Value {
  return (date) => {
    if (date === undefined) return read(today());
    return typeof date === "string" && date !== "" ? read(parseDate(date, "c") ?? noDate) : null;
  };
}

function move(change: (date: Date, by: number) => void): (...given: Value[]) => Value {
  return (text, by, format) => {
    const steps = by === undefined ? Number.NaN : Math.trunc(toNumber(by));
    const date = typeof text === "string" ? parseDate(text, "c") : undefined;
    if (Number.isNaN(steps) || !date) return null;
    change(date, steps);
    const isInCalendar = !Number.isNaN(date.getTime());
    return isInCalendar ? write(date, format) : null;
  };
}

function write(date: Date, given: Value = null): string {
  const format = typeof given === "string" && given ? given : "Y-m-d";
  if (format.length > LONGEST_FORMAT) throw new EvaluationError("No date is written like that");
  return formatDate(date, format);
}

/** A date alone is the start of that day in UTC, so that days are always as long. */
function instant(text: string): number {
  if (DATE.test(text)) return Date.parse(text);
  const [isMoment, zone] = DATE_AND_TIME.exec(text) ?? [];
  if (!isMoment) return Number.NaN;
  const moment = text.replace(" ", "T");
  return zone ? Date.parse(moment) : momentOf(moment);
}

function timeOfDay(text: string): number {
  return TIME.test(text) ? Date.parse(`1970-01-01T${text}Z`) : Number.NaN;
}
