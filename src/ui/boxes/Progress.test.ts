/*
 * Feeds Progress reports without opening its window, and compares the percentage after each one.
 */
import { expect, test } from "vitest";
import { Progress } from "./Progress";

test.each([
  ["++---", [0, 0, 50, 100, 100]],
  ["-", [100]],
  ["+++-", [0, 0, 0, 33]],
])("the reports %s show %j percent", (reports, percents) => {
  const progress = new Progress(undefined);
  // For "++---" done/max runs 0/1, 0/2, 1/2, 2/2, 3/3: a finish beyond those announced raises max
  // too.
  const shown = [...reports].map((report) => progress.update(report as "+" | "-") && progress.percent);
  expect(shown).toEqual(percents);
  progress.cancel();
  expect(progress.update("-")).toBe(false);
});
