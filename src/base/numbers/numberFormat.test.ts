/*
 * Checks that numbers are written by a format's marks and read by the user's, and that rounding
 * follows the written digits. The separators are shared and changed in place, so they are put back
 * after each test.
 */
import { afterEach, expect, test } from "vitest";
import { roundTo } from "./decimals";
import { formatNumber, formatWith, parseNumber, plainNumber, separators } from "./numberFormat";

afterEach(() => Object.assign(separators, { decimal: ".", thousands: "," }));

// A single mark is the decimal one: "0,00" gives 1234,50 without groups. Of two, the first groups
// thousands.
test.each([
  [1234.5, "0,000.00", "1,234.50"],
  [1234.5, "0.000,00", "1.234,50"],
  [1234567.891, "0 000'000.0", "1'234'567.9"],
  [1234.5, "0,00", "1234,50"],
  [1234.5, "0", "1235"],
  [2.95, "0.0", "3.0"],
  [1.005, "0.00", "1.01"],
  [2.5 * 19.99, "0.00", "49.98"], // 49.974999999999994
  [12345678901234.56, "0.00", "12345678901234.56"],
  [-0.001, "0.00", "0.00"],
  [-1234.5, "0,000.##", "-1,234.5"],
  [0, "0,000.00", "0.00"],
  [1e21, "0,000.##", "1,000,000,000,000,000,000,000"],
  [1234.5, "$0,000.00", "1,234.50"],
  [1234.5, "$0.00", "1234.50"],
  [0.75, "0,00 €", "0,75"],
  [1234.5, "Fr. 0.000,0 / m2", "1.234,5"],
])("%d as %s is %s", (value, format, text) => {
  expect(formatNumber(value, format)).toBe(text);
});

// A comma after a leading zero is decimal, so 0,125 is 0.125, but 012,345 is neither that nor a
// valid group. The code ending in 19 is refused because its last digits would change as a number;
// 1e16 is kept exactly.
test.each([
  ["1,234.5", 1234.5],
  [" -.5 ", -0.5],
  ["1,5", undefined],
  ["0,125", 0.125],
  ["-0,125", -0.125],
  ["012,345", undefined],
  ["0,125.5", undefined],
  ["1'234.5", 1234.5],
  ["1\u202f234 567", 1234567],
  ["1 23", undefined],
  ["1 234,567", undefined],
  ["12 kg", undefined],
  ["1,755.07\u00a0€", 1755.07],
  ["-$5.00", -5],
  ["", undefined],
  ["1.2.3", undefined],
  ["340123450000000019", undefined],
  ["10,000,000,000,000,000", 1e16],
])("%j is read as %s", (text, value) => {
  expect(parseNumber(text)).toBe(value);
});

// Nothing may remember the old marks. 1.5 is now refused, as its point groups thousands but has no
// three digits after it.
test("the user's separators hold from the moment they change", () => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  expect(parseNumber("0.125")).toBe(0.125);
  expect([parseNumber("1.234,5"), parseNumber("1.5"), plainNumber(1.5e-7), plainNumber(1.1 * 1.1)]).toEqual([
    1234.5,
    undefined,
    "0,00000015",
    "1,21",
  ]);
});

test("signs that look alike mean the same", () => {
  expect([parseNumber("\u22123"), parseNumber("1\u00a0234,5", { decimal: ",", thousands: " " })]).toEqual([
    -3, 1234.5,
  ]);
});

test("rounds what is written, not what is stored", () => {
  expect([roundTo(1.005, 2), roundTo(-2.5, 0), roundTo(0.1 + 0.2, 2)]).toEqual([1.01, -3, 0.3]);
  expect([roundTo(12.345, -1), formatWith(-1)]).toEqual([12, "0"]); // as a template may ask for
});
