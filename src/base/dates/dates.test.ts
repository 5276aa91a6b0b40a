/*
 * Checks how texts become dates, times and week numbers, across time zones and clock changes. Many
 * results are compared as formatted texts, so formatDate takes part in the checks of the parser.
 * Clock, reader zone and day order are shared module state, which is why they are reset after each
 * test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "./clock";
import {
  addDays,
  DATE_FORMAT,
  dateOrder,
  isoWeek,
  MOMENT_FORMAT,
  parseDate,
  parseTypedDate,
  readDate,
  startOfDay,
} from "./dates";
import { formatDate } from "./formatDate";
import { readTime } from "./readTime";
import { clockTime, momentOf, reader } from "./timeZone";

const zone = process.env.TZ;

// What a format leaves out comes from this day, so "07" read as "d" is 7 May 2024.
beforeEach(() => setClock(new ManualClock(Date.UTC(2024, 4, 15, 12))));
afterEach(() => {
  setClock();
  process.env.TZ = zone;
  reader.timeZone = undefined;
  dateOrder.isDayFirst = false;
});

// 31/02/2024 would roll over to 2 March; the changed month gives it away.
test.each([
  ["05 Mar 2024", "d M Y", "2024-03-05"],
  ["5/3/24", "n/j/y", "2024-05-03"],
  ["0305", "md", "2024-03-05"],
  ["05 Mar 2024 10:00", MOMENT_FORMAT, "2024-03-05"],
  ["7", "d", undefined],
  ["07", "d", "2024-05-07"],
  ["31/02/2024", "d/m/Y", undefined],
  ["05 Mar 2024 x", "d M Y", undefined],
  ["2024-03-05T10:00", "c", "2024-03-05"],
  ["05 Foo 2024", "d M Y", undefined],
])("%s in the format %s is %s", (text, format, day) => {
  const date = parseDate(text, format);
  expect(date && formatDate(date, "Y-m-d")).toBe(day);
});

// The last two columns are for month-first and day-first readers. Dots mean day first for both,
// and a format in figures such as "d/m/Y" outranks the reader's order.
test.each([
  ["05/01/2027", DATE_FORMAT, "2027-05-01", "2027-01-05"],
  ["05-01-27", DATE_FORMAT, "2027-05-01", "2027-01-05"],
  ["0501", DATE_FORMAT, "2024-05-01", "2024-01-05"],
  ["13/01/2027", DATE_FORMAT, undefined, "2027-01-13"],
  ["5.1.2027", DATE_FORMAT, "2027-01-05", "2027-01-05"],
  ["28.12.", DATE_FORMAT, "2024-12-28", "2024-12-28"],
  ["5.1", DATE_FORMAT, "2024-01-05", "2024-01-05"],
  ["2027-01-05", DATE_FORMAT, "2027-01-05", "2027-01-05"],
  ["2027/1/5", DATE_FORMAT, "2027-01-05", "2027-01-05"],
  ["5/1/27", "d/m/Y", "2027-01-05", "2027-01-05"],
  ["5/1/27", "m/d/Y", "2027-05-01", "2027-05-01"],
])("%s typed where dates are shown as %s", (text, format, inAmerica, elsewhere) => {
  const days = [false, true].map((isDayFirst) => {
    dateOrder.isDayFirst = isDayFirst;
    const date = parseTypedDate(text, format);
    return date && formatDate(date, "Y-m-d");
  });
  expect(days).toEqual([inAmerica, elsewhere]);
});

test.each(["g:i A", "h:i a", "D, j M y G:i", "l j F Y H:i:s"])(
  "what is shown as %s can be read",
  (format) => {
    // Midnight and noon are the edge cases of a 12-hour clock: 12 AM must give 0, and 12 PM must
    // stay 12.
    for (const hour of [0, 9, 12, 23]) {
      const date = new Date(2024, 4, 15, hour, 5);
      expect(formatDate(parseDate(formatDate(date, format), format) as Date, "H:i")).toBe(
        formatDate(date, "H:i"),
      );
    }
  },
);

test.each(["America/Los_Angeles", "Pacific/Auckland"])("a date without time is a local day in %s", (name) => {
  // Date.parse would take the bare date as midnight in UTC, which is still 4 March in Los Angeles.
  process.env.TZ = name;
  expect(formatDate(readDate("2024-03-05") as Date, "Y-m-d H:i")).toBe("2024-03-05 00:00");
});

// Zurich skips an hour on 31 March 2024, so adding 24 hours to Saturday 09:00 would give 10:00.
test("a day is a day where the clock changes", () => {
  process.env.TZ = "Europe/Zurich";
  const saturday = new Date(2024, 2, 30, 9);
  expect(formatDate(addDays(saturday, 1), "d H")).toBe("31 09");
  expect(+startOfDay(addDays(saturday, 2)) - +startOfDay(addDays(saturday, 1))).toBe(23 * 3_600_000);
});

test.each(["2026-03-29T02:30", "2026-10-25T02:30", "2026-07-01T00:00:05"])(
  "a server reads and writes %s as a device in that time zone does",
  (wallTime) => {
    // The expected values must be computed while the process itself is in Zurich, before it turns
    // into a server in UTC. The first time is skipped there, the second occurs twice.
    process.env.TZ = "Europe/Zurich";
    const moment = Date.parse(wallTime);
    const written = formatDate(new Date(moment), "c");
    process.env.TZ = "UTC";
    reader.timeZone = "Europe/Zurich";
    expect([momentOf(wallTime), formatDate(clockTime(moment), "c")]).toEqual([moment, written]);
  },
);

test("a time of day is the same on a day when the clock skips it", () => {
  process.env.TZ = "Europe/Zurich";
  setClock(new ManualClock(Date.UTC(2026, 2, 29, 12)));
  expect(readTime("2:30")).toBe("02:30");
  expect(readTime("830")).toBe("08:30");
});

// 1 January 2021 is a Friday whose Thursday is 31 December 2020, hence week 53.
test("weeks belong to the year of their Thursday", () => {
  expect([new Date(2021, 0, 1), new Date(2024, 0, 1), new Date(2024, 11, 30)].map(isoWeek)).toEqual([
    53, 1, 1,
  ]);
});
