import { expect, test } from "vitest";
import type { FormContent } from "./Form.ts";
import { movedRow, takeChanges } from "./takeChanges.ts";

type Values = Record<string, unknown>;

const contentOf = (values: Values) =>
  ({ data: Object.entries(values).map(([k, v]) => ({ k, v })), files: [] }) as unknown as FormContent;
const endOf = (key: string) => (key.endsWith("-display") ? "-display" : undefined);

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
    "no rows where some were deleted here",
    { "t.0.a": 2, "t.0.own": "x" },
    { "t.0.a": 1, "t.1.a": 2 },
    { "t.0.a": 1, "t.1.a": 3 },
    { "t.0.a": 2, "t.0.own": "x" },
  ],
])("a document takes over %s", (_, own, before, after, expected) => {
  const { data } = takeChanges(contentOf(own), contentOf(before), contentOf(after), endOf).content;
  expect(Object.fromEntries(data.map(({ k, v }) => [k, v]))).toEqual(expected);
});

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
