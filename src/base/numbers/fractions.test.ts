/*
 * Checks reading fractions, strictly or with a spreadsheet's padding, and writing them.
 */
import { expect, test } from "vitest";
import { fractionText, readFraction, readPaddedFraction } from "./fractions";

// Just one blank may follow the whole number, and a zero denominator gives undefined, not
// infinity.
test.each([
  ["3/8", 0.375],
  ["1 1/2", 1.5],
  ["-1 1/2", -1.5],
  ["-1/2", -0.5],
  ["+1 1/2", 1.5],
  ["1  1/2", undefined],
  ["1/0", undefined],
  ["1 1/2 ", 1.5],
  ["2.5", undefined],
])("reads %s", (text, expected) => {
  expect(readFraction(text)).toBe(expected);
});

test.each([
  ["17  8/16", 17.5],
  ["17  1/2 ", 17.5],
  ["-   3/8", -0.375],
  ["1 7", undefined],
])("reads %s from a spreadsheet", (text, expected) => {
  expect(readPaddedFraction(text)).toBe(expected);
});

// For -0.25 the whole part is 0 and can't carry the sign, so the text takes it from the value.
test.each([
  [1.5, "1 1/2"],
  [-0.25, "-1/4"],
  [-1.125, "-1 1/8"],
  [2, "2"],
  [0, "0"],
  [Number.NaN, "NaN"],
])("writes %s", (value, expected) => {
  expect(fractionText(value)).toBe(expected);
});
