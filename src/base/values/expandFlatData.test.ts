/*
 * Runs each case through three routes that must agree: expanding flat keys, expanding the same row
 * nested, and splitting it into single rows that each expand to themselves.
 */
import { expect, test } from "vitest";
import { expandFlatData, expandNestedData, nestFlatData, splitFlatData } from "./expandFlatData";

type Row = Record<string, unknown>;

/**
 * Both lists must come through unchanged on every row. `_formTags` holds objects, so the nested
 * route would make rows of it if it weren't exempt by name.
 */
const own = { name: "A", _formIds: ["f1"], _formTags: [{ tagId: "t", name: "Late" }] };
const twoLevels = { "a.0.no": 1, "a.0.b.0.x": "p", "a.0.b.1.x": "q", "a.1.no": 2, "a.1.b.0.x": "r" };

/**
 * Inline names are full paths without numbers: in the last case "b.x" matches nothing, because the
 * field is "a.b.x".
 */
const cases: [string, lists: Row, inline: string[], rows: Row[]][] = [
  ["no lists give the row itself", {}, [], [{}]],
  [
    "each innermost item makes a row",
    { ...twoLevels, "a.2.no": 3 },
    [],
    [{ "a.no": 1, "a.b.x": "p" }, { "a.no": 1, "a.b.x": "q" }, { "a.no": 2, "a.b.x": "r" }, { "a.no": 3 }],
  ],
  ["lists side by side follow each other", { "a.0.x": 1, "b.0.y": 2 }, [], [{ "a.x": 1 }, { "b.y": 2 }]],
  [
    "gaps are skipped, and what has no number is no item",
    { "a.99999999999.x": 3, "a.10.x": 2, "a.9.x": 1, "a.first.x": 0 },
    [],
    [{ "a.x": 1 }, { "a.x": 2 }, { "a.x": 3 }],
  ],
  ["inline values make no rows", { "t.1.x": "q", "t.0.x": "p" }, ["t.x", "t.y"], [{ "t.x": ["p", "q"] }]],
  [
    "inline values two lists down form one list",
    twoLevels,
    ["a.b.x"],
    [1, 2].map((no) => ({ "a.no": no, "a.b.x": ["p", "q", "r"] })),
  ],
  [
    "an inline value counts once, however many rows its item makes",
    twoLevels,
    ["a.no", "b.x"],
    ["p", "q", "r"].map((x) => ({ "a.no": [1, 2], "a.b.x": x })),
  ],
];

test.each(cases)("%s", (_name, lists, inline, rows) => {
  const flat = { ...own, ...lists };
  const expected = rows.map((row) => ({ ...own, ...row }));
  expect(expandFlatData(flat, inline)).toEqual(expected);
  expect(expandNestedData(nestFlatData(flat), inline)).toEqual(expected);
  // Splitting numbers gathered values again, `["p", "q"]` as "t.0.x" and "t.1.x", so expanding
  // gathers them back into one row.
  expect(splitFlatData(flat, inline).map((row) => expandFlatData(row, inline))).toEqual(
    expected.map((row) => [row]),
  );
});
