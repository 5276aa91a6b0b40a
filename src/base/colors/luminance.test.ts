/*
 * Checks rounded lightness, from 0 for black to 100 for white; colour names and four-digit codes
 * give null.
 */
import { expect, test } from "vitest";
import { luminance } from "./luminance";

test.each([
  ["#FFF", 100],
  ["#000", 0],
  ["#f80", 69],
  ["#ff8800", 69],
  ["#777777", 50],
  ["red", null],
  ["#1234", null],
])("the lightness of %s is %s", (colour, expected) => {
  const lightness = luminance(colour);
  expect(lightness === null ? null : Math.round(lightness)).toBe(expected);
});
