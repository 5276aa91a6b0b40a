/*
 * Wraps each value of a case in a record of its own, has getSummary read it back, and compares the
 * summary with the expected one.
 */
import { expect, test } from "vitest";
import type { SummarySettings } from "../../../base/numbers/summarize";
import { value } from "../../../base/records/fields";
import { record } from "../../../base/records/record";
import { getSummary, type SummaryType } from "./getSummary";

class Cell extends record({ value: value<unknown>() }) {}

/**
 * A sum takes several numbers from one text: "1.234,5; 1" and 2 give 1234.5 + 1 + 2 = 1237.5. An
 * average passes over the text "9": (1 + 4) / 2 = 2.5.
 */
const cases: [SummaryType<Cell>, unknown[], unknown, SummarySettings?][] = [
  ["sum", [3, "4;5", -2], 10],
  ["sum", [3, "4;5", -2], 12, { ignoreBelowZero: true }],
  ["sum", [3, "4;5", -2, "x"], ""],
  ["sum", ["1, 2 3"], 6],
  ["sum", ["1,2,3", "1.5,2.5"], 10],
  ["sum", ["1,5", "2.25"], 3.75],
  ["sum", ["1.234,5; 1", 2], 1237.5],
  ["sum", ["-1,5kg"], -1.5],
  ["sum", ["1,5", "x"], ""],
  ["sum", [0.1, 0.2], 0.3],
  ["sum", ["1.005;0.1", -0.3], 0.805],
  ["sum", [0.1 * 0.7, 0.2 * 0.7], 0.21],
  ["count", [0, null, "", 5], 2],
  ["min", ["a", "b"], ""],
  ["max", [1, "9", 4], 4],
  ["average", [1, "9", 4], 2.5],
  ["average", [0.1, 0.2, 0.3], 0.2],
  [(values) => values.length, [1, 2], 2],
];
test.each(cases)("%s of %j is %j", (type, values, expected, settings) => {
  const cells = values.map((each) => new Cell({ value: each }));
  // toBe has no tolerance: 0.1 + 0.2 added plainly is 0.30000000000000004 and would fail against
  // 0.3.
  expect(getSummary(cells, type, (cell) => cell.value, settings)).toBe(expected);
});
