/*
 * Checks isSameData on pairs of values: the order of names makes no difference, while types,
 * dates, names and list against object do.
 */
import { expect, test } from "vitest";
import { isSameData } from "./isSameData";

test.each([
  [{ a: [1, { b: null }], c: new Date(5) }, { c: new Date(5), a: [1, { b: null }] }, true],
  [[{ a: 1 }], [{ a: "1" }], false],
  [{ a: undefined }, { b: undefined }, false],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [[new Date(5)], [new Date(6)], false],
  [[], {}, false],
  [null, {}, false],
])("%j and %j are the same: %s", (a, b, isSame) => {
  expect(isSameData(a, b)).toBe(isSame);
});
