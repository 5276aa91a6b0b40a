/*
 * Checks the words for an age around the limits between units.
 */
import { expect, test } from "vitest";
import { humanReadableDateDiff } from "./times";

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;

// 365 days are just under one year of 365.25 days, and are raised to 1.
test.each([
  [5 * MINUTE - 1000, "now"],
  [7 * MINUTE, "7 minutes ago"],
  [60 * MINUTE, "1 hour ago"],
  [DAY - 1, "23 hours ago"],
  [364 * DAY, "364 days ago"],
  [365 * DAY, "1 year ago"],
  [731 * DAY, "2 years ago"],
])("%d ms ago in words", (milliseconds, expected) => {
  expect(humanReadableDateDiff(milliseconds)).toBe(expected);
});
