/*
 * Checks fractions and short forms of numbers, comparing decToFrac with a slow search that is
 * simple enough to serve as the measure.
 */
import { expect, test } from "vitest";
import { decToFrac, shortNum } from "./numbers";

// The sign sits on the whole part, so -0.5 yields a plain 0 and loses it; callers must look at the
// value itself.
test.each<[number, [full: number, nominator: number, denominator: number]]>([
  [2.5, [2, 1, 2]],
  [0.75, [0, 3, 4]],
  [-3.125, [-3, 1, 8]],
  [-0.5, [0, 1, 2]],
  [3, [3, 0, 1]],
  [0, [0, 0, 1]],
  [0.3333333333333333, [0, 1, 3]],
  [1234.5625, [1234, 9, 16]],
  [0.0000001, [0, 1, 10_000_000]],
])("%d as a fraction", (value, [full, nominator, denominator]) => {
  expect(decToFrac(value)).toEqual({ full, nominator, denominator });
});

test("a fraction is the one that single steps find", () => {
  for (const value of [Math.PI / 10, Math.SQRT1_2, 0.123456789, 0.9999, 0.00012345, 1 / 7 + 1e-9]) {
    const { nominator, denominator } = decToFrac(value)!;
    expect([nominator, denominator], String(value)).toEqual(stepByStep(value));
  }
  expect(decToFrac(Number.NaN)).toBeNull();
});

/**
 * Narrows the bounds a/b and c/d around a value between 0 and 1 by their mediant: 0.75 passes 1/2
 * and 2/3, then meets 3/4.
 */
function stepByStep(value: number): [number, number] {
  const limit = 10_000_000;
  let [a, b, c, d] = [0, 1, 1, 1];
  while (b <= limit && d <= limit) {
    const mediant = (a + c) / (b + d);
    if (value === mediant) {
      if (b + d <= limit) return [a + c, b + d];
      return d > b ? [c, d] : [a, b];
    }
    if (value > mediant) [a, b] = [a + c, b + d];
    else [c, d] = [a + c, b + d];
  }
  // The bound whose denominator outgrew the limit is dropped for the other.
  return b > limit ? [c, d] : [a, b];
}

// Rounding can change the length or the unit: 9950 is 10K, not 10.0K, and 999,500 is 1M, not
// 1000K.
test.each<[unknown, unknown]>([
  [999, 999],
  [1234, "1.2K"],
  [9949, "9.9K"],
  [9950, "10K"],
  [999_499, "999K"],
  [999_500, "1M"],
  [9_950_000, "10M"],
  ["12 or more", "12 or more"],
])("%s in short is %s", (value, expected) => {
  expect(shortNum(value)).toBe(expected);
});
