/*
 * Checks the conversions between stored and shown due dates, and the date formats, in time zones
 * on both sides of UTC.
 */
import { afterAll, expect, test } from "vitest";
import {
  formatDisplayDate,
  formatDisplayDateTime,
  formatUtcDate,
  fromApiEndDate,
  toApiDateTime,
} from "./dates";

const zone = process.env.TZ;
afterAll(() => {
  process.env.TZ = zone;
});

test.each(["America/Los_Angeles", "Europe/Oslo", "Pacific/Auckland"])(
  "due dates are the same in %s",
  (timeZone) => {
    process.env.TZ = timeZone;
    // Midnights move by one day, whatever the clocks do. The first minute counts as midnight:
    // 00:00:30 moves and keeps its seconds, while 00:01:00 is already too late and stays.
    const ends = [
      // shown, stored
      ["2026-03-29T00:00:00Z", "2026-03-30T00:00:00Z"], // the clocks change in Europe,
      ["2026-11-01T00:00:00Z", "2026-11-02T00:00:00Z"], // and in America
      ["2026-12-31T00:00:30Z", "2027-01-01T00:00:30Z"],
      ["2026-05-12T00:01:00Z", "2026-05-12T00:01:00Z"],
    ];
    expect(ends.map(([shown, stored]) => [fromApiEndDate(stored), toApiDateTime(shown)])).toEqual(ends);
    expect(toApiDateTime("2026-05-03", false)).toBe("2026-05-03T00:00:00Z");
    expect(formatUtcDate("2026-05-03T00:00:00Z")).toBe("03 May 2026");
    // Without a zone the text is read in the device's time, so the hour is the same everywhere.
    expect(formatDisplayDateTime("2026-05-03T08:05:00")).toBe("03 May 2026, 08:05");
    expect([toApiDateTime(undefined), fromApiEndDate(""), formatDisplayDate(undefined)]).toEqual([
      undefined,
      undefined,
      "",
    ]);
  },
);
