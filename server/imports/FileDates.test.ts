/*
 * Checks how dates in a file become stored days, and which hint settles the order of day and
 * month: the file's other dates come first, then the field's format, then the user's habit.
 */
import { expect, test } from "vitest";
import { reader } from "../../src/base/dates/timeZone.ts";
import { FileDates } from "./FileDates.ts";

const unclear = "03/04/2026";
/**
 * Each call starts with a fresh `FileDates`, so nothing learned from one case reaches the next.
 */
const read = (text: string, others: string[] = [], isDayFirst?: boolean, format?: string) => {
  const dates = new FileDates(isDayFirst);
  dates.learn([...others, text]);
  return dates.dayIn(text, format);
};

test.each([
  "2026-12-31 14:30",
  "2026-12-31T00:00:00Z",
  "2026-12-31T00:00:00.000+02:00",
  "2026/12/31",
  "31.12.2026 14:30",
  "31.12.26",
  "31/12/2026",
  "12/31/2026 2:30 PM",
  "31 Dec 2026",
  "31-Dec-26",
])("%s is a clear date", (text) => {
  expect(read(text)).toBe("2026-12-31");
});

test("a moment is the day on which its user had it", () => {
  reader.timeZone = "Europe/Berlin";
  // Berlin is an hour ahead of UTC in winter, so 23:00 on the 30th is midnight of the 31st there.
  expect(read("2026-12-30T23:00:00Z")).toBe("2026-12-31");
  reader.timeZone = undefined;
});

// No month is 13, so 13/04 proves day first and 04/13 month first. The second case shows that this
// outweighs both the user's habit and the field's format.
test.each([
  ["the file shows the order", ["13/04/2026"], false, undefined, "2026-04-03"],
  ["the file shows the other one", ["04/13/2026"], true, "d/m/Y", "2026-03-04"],
  ["the field has one", [], false, "d/m/Y", "2026-04-03"],
  ["only its user writes so", [], true, undefined, "2026-04-03"],
  ["its user writes the month first", [], false, undefined, "2026-03-04"],
])(`what ${unclear} means when %s`, (_case, others, isDayFirst, format, day) => {
  expect(read(unclear, others, isDayFirst, format)).toBe(day);
});

test("where nothing tells what a date means, it is refused", () => {
  expect(() => read(unclear)).toThrow("can mean 03 Apr 2026 or 04 Mar 2026");
  // 4/4 is the same day in either order, so nothing is unclear; 30/02 is no day in either.
  expect([read("4/4/2026"), read("30/02/2026"), read("10")]).toEqual(["2026-04-04", undefined, undefined]);
});
