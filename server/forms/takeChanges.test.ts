/*
 * Checks how changes between two states of a source reach a document made from it, and how a row
 * is found again after others moved. Plain objects stand in for documents: a helper turns them
 * into entries and files, and the merged result is flattened back into one object to compare. The
 * last test runs the same merge on one very wide row.
 */
import { expect, test } from "vitest";
import type { FormContent } from "./Form.ts";
import { partsIn } from "./mergeForms.ts";
import { movedRow, takeChanges } from "./takeChanges.ts";

type Values = Record<string, unknown>;

/**
 * The cast is needed because only data and files are filled; "photo" becomes a file, so a case can
 * pair it with the detail "photo-notes".
 */
const contentOf = ({ photo, ...values }: Values) =>
  ({
    data: Object.entries(values).map(([k, v]) => ({ k, v })),
    files: photo ? [{ key: "photo", fileId: photo }] : [],
  }) as unknown as FormContent;
const endOf = (key: string) => /-(display|notes)$/.exec(key)?.[0];

// Values compare as text, so 1 and "1" count as unchanged in the first case. Rows 1, 2 that become
// 3, 2 still line up, since 3 is new to the table, and the document's own cell stays beside row 0.
// Rows 1, 2 that become 2, 3 don't: 2 was row 1 before, so the whole table is left alone.
test.each<[string, own: Values, before: Values, after: Values, expected: Values]>([
  ["what still is as it came", { a: 1, b: 2 }, { a: "1" }, { a: 3 }, { a: 3, b: 2 }],
  ["not what was changed here", { a: 2 }, { a: 1 }, { a: 3 }, { a: 2 }],
  ["what was empty and what is emptied", { a: "", b: 1 }, { b: 1 }, { a: 2 }, { a: 2 }],
  [
    "an item with its text",
    { a: "L", "a-display": "Lotus" },
    { a: "L", "a-display": "Lotus" },
    { a: "N", "a-display": "Nordic" },
    { a: "N", "a-display": "Nordic" },
  ],
  [
    "a picture with its notes",
    { photo: 1, "photo-notes": "Torn" },
    { photo: 1, "photo-notes": "Torn" },
    { photo: 2 },
    { photo: 2 },
  ],
  [
    "no picture under notes that were written here",
    { photo: 1, "photo-notes": "Torn" },
    { photo: 1 },
    { photo: 2, "photo-notes": "Mended" },
    { photo: 1, "photo-notes": "Torn" },
  ],
  [
    "a table without values of its own",
    { "t.0.a": 1 },
    { "t.0.a": 1 },
    { "t.0.a": 2, "t.1.a": 1 },
    { "t.0.a": 2, "t.1.a": 1 },
  ],
  [
    "a changed row beside values of its own",
    { "t.0.a": 1, "t.0.own": "x", "t.1.a": 2 },
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 3, "t.1.a": 2 },
    { "t.0.a": 3, "t.0.own": "x", "t.1.a": 2 },
  ],
  [
    "no rows that would come to stand beside values of others",
    { "t.0.a": 1, "t.0.own": "x", "t.1.a": 2 },
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 2, "t.1.a": 3 },
    { "t.0.a": 1, "t.0.own": "x", "t.1.a": 2 },
  ],
  [
    "no rows that would come to stand beside what another table adds to them",
    { "t.0.a": 1, "copy.0.own": "x", "t.1.a": 2 },
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 2, "t.1.a": 1 },
    { "t.0.a": 1, "copy.0.own": "x", "t.1.a": 2 },
  ],
  [
    "no rows where some were deleted here",
    { "t.0.a": 2, "t.0.own": "x" },
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 1, "t.1.a": 3 },
    { "t.0.a": 2, "t.0.own": "x" },
  ],
  [
    "no results of samples that have moved",
    { "t.0.samples.0.name": "A", "t.0.samples.1.name": "B", "t.0.samples.1._": 5 },
    { "t.0.samples.0.name": "A", "t.0.samples.1.name": "B" },
    { "t.0.samples.0.name": "B" },
    { "t.0.samples.0.name": "A", "t.0.samples.1.name": "B", "t.0.samples.1._": 5 },
  ],
  [
    "a new sample beside results of others",
    { "t.0.samples.0.name": "A", "t.0.samples.0._": 5 },
    { "t.0.samples.0.name": "A" },
    { "t.0.samples.0.name": "A", "t.0.samples.1.name": "B" },
    { "t.0.samples.0.name": "A", "t.0.samples.0._": 5, "t.0.samples.1.name": "B" },
  ],
])("a document takes over %s", (_, own, before, after, expected) => {
  // Makes "copy.0.own" count as a cell of row 0 of "t". Without it "t" would look untouched and
  // its swapped rows would be taken over.
  const partOf = partsIn({ repeaters: [{ from: "t", to: ["copy"] }] });
  const [mine, old, next] = [own, before, after].map(contentOf);
  // Written without row indices. Sample 0 turning from A to B then blocks the table, while a
  // sample added behind A doesn't.
  const names = new Set(["t.samples.name"]);
  const { data, files } = takeChanges(mine, old, next, endOf, partOf, names).content;
  const values = [...data.map(({ k, v }) => [k, v]), ...files.map(({ key, fileId }) => [key, fileId])];
  expect(Object.fromEntries(values)).toEqual(expected);
});

// The row looked for is always "t.1.", holding 2. In the last case 3 moves up into its place and
// the row count drops, so nothing tells where it went.
test.each<[string, before: Values, after: Values, expected: string | undefined]>([
  [
    "is found where it stands now",
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 3, "t.1.a": 1, "t.2.a": 2 },
    "t.2.",
  ],
  ["stays itself when it changes", { "t.0.a": 1, "t.1.a": 2 }, { "t.0.a": 1, "t.1.a": 3 }, "t.1."],
  [
    "is lost when others take its place",
    { "t.0.a": 1, "t.1.a": 2, "t.2.a": 3 },
    { "t.0.a": 1, "t.1.a": 3 },
    undefined,
  ],
])("a row %s", (_, before, after, expected) => {
  expect(movedRow("t.1.", contentOf(before), contentOf(after))).toBe(expected);
});

test("a row of thousands of cells holds nobody up", () => {
  const [before, after] = [1, 2].map((value) =>
    contentOf(Object.fromEntries(Array.from({ length: 20_000 }, (_, cell) => [`rows.0.c${cell}`, value]))),
  );
  // The document equals the old state, so its table is untouched and each changed cell is taken.
  expect(takeChanges(before, before, after, endOf).taken).toHaveLength(20_000);
});
