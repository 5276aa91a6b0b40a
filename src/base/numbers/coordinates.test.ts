/*
 * Checks both directions between decimal degrees and their written form.
 */
import { expect, test } from "vitest";
import { convertStringToReverseDD, DD2DMS } from "./coordinates";

// Rounding comes before splitting: 0.999999 degrees make 36000 tenths of a second, so 1°00'00.0"
// and never 60 seconds.
test.each([
  [47.5, true, `47°30'00.0"N`],
  [-0.999999, false, `1°00'00.0"W`],
  [8.54, false, `8°32'24.0"E`],
  [-33.0001, true, `33°00'00.4"S`],
])("%d degrees in degrees, minutes and seconds", (value, isLatitude, expected) => {
  expect(DD2DMS(value, isLatitude)).toBe(expected);
});

// Latitude is read first but returned second. The empty part after "47.1," must not count as 0.
test.each<[unknown, [number, number] | null]>([
  ["47.1, 8.5", [8.5, 47.1]],
  [" (47.1 -8.5) ", [-8.5, 47.1]],
  [`47°30'00.0"n 8°30'36.0"W`, [-8.51, 47.5]],
  [`47°30'00.0"N 8°30'36.0"E (12m)`, [8.51, 47.5]],
  ["47.1", null],
  ["1 2 3", null],
  ["47.1,", null],
  ["here, there", null],
  [47.1, null],
])("%s read as a position", (text, expected) => {
  const position = convertStringToReverseDD(text);
  expect(position?.map((part) => Number(part.toFixed(6))) ?? null).toEqual(expected);
});
