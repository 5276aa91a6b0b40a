/*
 * Runs scale over rows of arguments and expected sizes, fitting by default and covering where the
 * fifth argument is true.
 */
import { expect, test } from "vitest";
import { scale } from "./scale";

// Fourth row: 500 / 300 exceeds 100 / 100, so height decides and 500 * 100 / 300 rounds to 167.
test.each<[Parameters<typeof scale>, [width: number, height: number]]>([
  [
    [4000, 3000, 1000, 1000],
    [1000, 750],
  ],
  [
    [500, 300, 1000, 1000],
    [500, 300],
  ],
  [
    [3000, 4000, 0, 1000],
    [750, 1000],
  ],
  [
    [500, 300, 100, 100, true],
    [167, 100],
  ],
  [
    [50, 100, 200, 100, true],
    [200, 400],
  ],
])("%j gives %j", (given, [width, height]) => {
  expect(scale(...given)).toEqual({ width, height });
});
