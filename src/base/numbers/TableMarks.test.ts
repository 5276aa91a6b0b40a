/*
 * Checks how a table's own evidence settles what 1.234 means: ownSpelling rewrites texts with the
 * user's marks, then parseNumber or readPastedNumber reads them. Both steps use the shared
 * separators, so a case sets these first.
 */
import { afterEach, expect, test } from "vitest";
import { parseNumber, separators } from "./numberFormat";
import { ownSpelling, readPastedNumber } from "./TableMarks";

afterEach(() => Object.assign(separators, { decimal: ".", thousands: "," }));

// Without a clue such as 12.5, texts stay as typed: with a decimal comma, 1.234 and 5.125 are 1234
// and 5125.
test.each([
  [",", ["0.125", "1.234", "12.5", "5.125"], [0.125, 1.234, 12.5, 5.125]],
  [",", ["1.234", "ND", "0.125"], [1.234, undefined, 0.125]],
  [",", ["1.234", "5.125"], [1234, 5125]],
  [",", ["1.234", "12,5"], [1234, 12.5]],
  [".", ["1,234", "12,5"], [1.234, 12.5]],
  [".", ["1,234", "1,234.5"], [1234, 1234.5]],
  [".", ["12,5", "1.250", "10.000", "1.250.000"], [12.5, 1250, 10000, 1250000]],
  [",", ["12.5", "1,250"], [12.5, 1250]],
  [".", ["12,5", "12.5"], [12.5, 12.5]],
  [",", ["21.5", "10.125", "12,5"], [21.5, 10.125, 12.5]],
])("with the decimal mark %s, a table of %j holds %j", (decimal, table, numbers) => {
  Object.assign(separators, { decimal, thousands: decimal === "." ? "," : "." });
  expect(table.map(ownSpelling(table)).map((text) => parseNumber(text))).toEqual(numbers);
});

// An unclear 2.385 takes its smaller reading where three decimals fit, and stays 2385 at two. With
// none, 1,250 is refused, as it could mean 1250; but 1.250,000 proves the comma decimal, so 12,000
// becomes 12.
test.each([
  [3, ["2.385", "-1.250", "ND"], [2.385, -1.25, undefined]],
  [3, ["2.385", "2.000"], [2.385, 2]],
  [12, ["21.125", "2.000"], [21.125, 2]],
  [4, ["7.391", "12,5"], [7391, 12.5]],
  [2, ["2.385", "1.250"], [2385, 1250]],
  [0, ["1.250", "980", "2,6"], [1250, 980, 3]],
  [0, ["1,250", "12,000", "980"], [undefined, undefined, 980]],
  [0, ["1.250,000", "12,000"], [1250, 12]],
])("with a decimal comma, a column of %i decimals reads %j as its own numbers", (places, table, numbers) => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  const spell = ownSpelling(table);
  expect(table.map((text) => readPastedNumber(spell(text, places), places))).toEqual(numbers);
});
