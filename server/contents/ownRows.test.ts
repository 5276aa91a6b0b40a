/*
 * Checks which rows count as newly begun when an editor's content is set against the content
 * before it. Each case passes both contents through `withOwnRows` with the copy id "copy" and no
 * attachments, so the known rows come from `before` alone. The first table expects renamed rows,
 * the second an unchanged content.
 */
import { expect, test } from "vitest";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { withOwnRows } from "./ownRows.ts";

const columns = [{ xtype: "countercol", key: "no", saveValue: true }, { key: "qty" }, { key: "cost" }];
/**
 * `cost` is worked out from its own row, so it doesn't show that somebody has begun the row;
 * `point` takes its value from `t`, so it does.
 */
const template = {
  keyMap: [],
  calculations: [
    { display: "{t.cost}", formula: "2 * {t.qty}" },
    { display: "{checks.point}", formula: "{t.qty}" },
  ],
  pages: [
    { xtype: "page", items: [{ xtype: "table", key: "t", toolbar: true, columns }] },
    { xtype: "page", items: [{ xtype: "table", key: "checks", toolbar: true }] },
    { xtype: "page", items: [{ xtype: "photobutton", destination: "album" }] },
  ],
} as unknown as Template;

function contentWith(values: string[], photos: string[] = [], rowNames = {}): FormContent {
  const data = values.map((k) => ({ k, v: 1 }));
  const files = photos.map((key) => ({ key, fileId: "1" }));
  // Calculated keys hold row names instead of indices, so they must follow a renaming: `t.#1.cost`
  // becomes `t.copy#1.cost`.
  return { data, files, rowNames, calculated: ["t.#0.cost", "t.#1.cost"] } as unknown as FormContent;
}

test.each<[what: string, before: FormContent, own: FormContent, named: Partial<FormContent>]>([
  [
    "behind others",
    contentWith(["t.0.qty"]),
    contentWith(["t.0.qty", "t.1.qty"]),
    { rowNames: { t: ["#0", "copy#1"] }, calculated: ["t.#0.cost", "t.copy#1.cost"] },
  ],
  [
    "where a known row holds nothing but its number and a result",
    contentWith(["t.0.no", "t.0.cost"], [], { t: ["x"] }),
    contentWith(["t.0.no", "t.0.cost", "t.0.qty"], [], { t: ["x"] }),
    { rowNames: { t: ["copyx"] } },
  ],
  [
    "by a button elsewhere on the page",
    contentWith([]),
    contentWith([], ["album.0.picture"]),
    { rowNames: { album: ["copy#0"] } },
  ],
])("a row that an editor has begun gets a name of its own %s", (_, before, own, named) => {
  expect(withOwnRows(own, { before, attachments: [] }, template, "copy")).toMatchObject(named);
});

test.each([
  ["an editor has entered nothing", [], ["t.0.no", "t.0.cost"]],
  [
    "a formula shows another part's",
    ["t.0.qty", "checks.0.point"],
    ["t.0.qty", "checks.0.point", "checks.0.ok"],
  ],
])("a row in which %s is still the one that others know", (_, before, values) => {
  const own = contentWith(values);
  // Compares the whole content, so that even an empty list added to `rowNames` would fail.
  expect(withOwnRows(own, { before: contentWith(before), attachments: [] }, template, "copy")).toEqual(own);
});
