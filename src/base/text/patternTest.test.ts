/*
 * Holds `patternTest` to the built-in RegExp on the same texts, so no expected matches are written
 * by hand, then tries long repeats and an invalid pattern.
 */
import { expect, test } from "vitest";
import { patternTest } from "./patternTest";

const texts = [
  "",
  "a",
  "ab",
  "AB123",
  "a b-c",
  "12,50",
  "2026-12-24",
  "x@y.example",
  "aaab",
  "a\nb",
  "{2}",
  "é ]",
  "foo1",
];

test.each([
  "^[0-9A-Z]{5,8}$",
  "^\\d{4}-(0[1-9]|1[0-2])-\\d\\d$",
  "^(?:a|ab)(?:c|bcd)*$|^$",
  "^(\\w+\\s?)*$",
  "^a{2,}b?$",
  "b{1}|]",
  "\\ba\\b",
  "^[^\\]\\d]+$",
  "^.+$",
  "^(?=.*\\d)(?=.*[a-z])(?!x).{3,}$",
  "(?<=o)\\d|(?<!a)b",
  "^(?<whole>\\d+)(,\\d+?)??$",
  "\\x61\\u0062|\\{2}",
  "^(a|b)?\\1$",
])("%s matches what it does in the browser", (pattern) => {
  // The assertion holds because `patternTest` gives undefined only for an empty or invalid
  // pattern, and each one above compiles.
  const matches = patternTest(pattern)!;
  expect(texts.filter(matches)).toEqual(texts.filter((text) => new RegExp(pattern).test(text)));
});

test("no text takes long", () => {
  // The parentheses fit neither pattern, so both must fail although their nested repeats can split
  // the words in very many ways.
  const text = "Delivery was accepted although cartons were damaged (see photo)";
  expect(["^(\\w+\\s?)*$", "^(\\w|\\s|\\w\\s)*$"].map((pattern) => patternTest(pattern)?.(text))).toEqual([
    false,
    false,
  ]);
});

test("a text that is no pattern gives no test", () => {
  expect(patternTest("(")).toBe(undefined);
});
