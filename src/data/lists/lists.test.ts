/*
 * Checks the way of list items out to a spreadsheet's text and back, and what fields and the tree
 * editor make of them. The copied text goes through `readTabSeparated`, `arrayToChunks` and
 * `buildListTreeStructure`, so the first test covers the whole chain, and later ones single steps
 * of it. The last two look at `translateItems` and `ListItem` alone.
 */
import { expect, test } from "vitest";
import type { StoredItem } from "../../base/templates/StoredItem";
import { translateItems } from "../../base/templates/translateItems";
import { readTabSeparated } from "../../base/text/readTabSeparated";
import { ListItem } from "./ListItem";
import { arrayToChunks, buildListTreeStructure, copyListToClipboard } from "./listText";

const columns = [
  { text: "Items", dataIndex: "t" },
  { text: "Short Value", dataIndex: "v" },
  { text: "German", dataIndex: "tr-de" },
];
const names = columns.map(({ dataIndex }) => dataIndex);

/**
 * Imported items get new ids, and those from rows of several items also an empty `items`. Both are
 * dropped on either side, or equal trees would differ.
 */
function withoutIds(items: readonly Partial<StoredItem>[]): unknown[] {
  return items.map(({ id, items: below, ...item }) =>
    below?.length ? { ...item, items: withoutIds(below) } : item,
  );
}

/**
 * A row of six cells gives two items of three columns each, the second below the first.
 */
const importText = (text: string) =>
  withoutIds(
    buildListTreeStructure(
      readTabSeparated(text).map((row) => arrayToChunks(row, columns.length)),
      names,
    ),
  );

test("a copied list has a row for each last item and survives its import", () => {
  // The tab, the quotes and the line breaks make `writeCell` quote these cells. The pipe stands at
  // the start of both rows, and the import finds it again by its text.
  const items: Partial<StoredItem>[] = [
    {
      t: 'Pipe 1/2"',
      items: [
        { id: "1", t: "a\tb", v: '"x"' },
        { id: "2", t: "two\nlines", "tr-de": "zwei\r\nZeilen" },
      ],
    },
  ];
  const text = copyListToClipboard(items, columns);
  expect(text.split("\n")[0]).toBe("Items\tShort Value\tGerman");
  // The import doesn't tell headers from items: their row has three cells, which is one item at
  // the top.
  expect(importText(text)).toEqual([
    { t: "Items", v: "Short Value", "tr-de": "German" },
    ...withoutIds(items),
  ]);
  // A rate of 0 must be written as "0", not left blank like a missing value.
  const free = { t: "Free", rate: 0 };
  expect(copyListToClipboard([free], [{ text: "Rate", dataIndex: "rate" }])).toBe("Rate\n0");
});

// Quotes count only when they enclose the whole cell; in 5" pipe or "a" b they are part of the
// text. A line break at the end starts no further row, while empty cells after a tab are kept.
test.each([
  ["", []],
  ["a\tb\r\nc\rd\n", [["a", "b"], ["c"], ["d"]]],
  ['5" pipe\t"6 inch', [['5" pipe', '"6 inch']]],
  ['"a" b\t"c"', [['"a" b', "c"]]],
  [
    "a\t\n\t",
    [
      ["a", ""],
      ["", ""],
    ],
  ],
])("%j is read as the cells %j", (text, rows) => {
  expect(readTabSeparated(text)).toEqual(rows);
});

test("rows share the items that they begin with, rows of one item share none", () => {
  // Both rows with A share one item, as they go on below it. A row of a single item is added
  // without a search, so D comes twice.
  const rows = [[["A"], ["B"]], [["A"], ["C"]], [["D"]], [["D"]]];
  expect(withoutIds(buildListTreeStructure(rows, ["t"]))).toEqual([
    { t: "A", items: [{ t: "B" }, { t: "C" }] },
    { t: "D" },
    { t: "D" },
  ]);
  expect(arrayToChunks([1, 2, 3, 4, 5], 2)).toEqual([[1, 2], [3, 4], [5]]);
});

test("fields get the translated text, the value and what parents hand down", () => {
  const items: StoredItem[] = [
    {
      id: "1",
      t: "Red",
      tr: { de: "Rot" },
      cf: { code: 0, note: "x" },
      items: [{ id: "2", t: "Dark", items: [{ id: "3", t: "Wine", cf: { code: 5 } }] }],
    },
    { id: "4", t: "Red" },
    { id: "5", t: "Red", f: "warm" },
  ];
  const customFields = [{ name: "code", type: "number" as const, passToChildren: true }];
  const settings = { valueField: false, customFields, language: "de", unique: true };
  const { items: offered, translated } = translateItems(items, settings);
  expect(translated).toBe(true);
  expect(offered.map(({ t, ot, v }) => [t, ot, v])).toEqual([
    ["Rot", "Red", "Red"],
    ["Red", undefined, "Red"],
  ]);
  // Dark takes over the code 0 from Red, but not the note, which no custom field passes on. Wine
  // keeps its own 5.
  const [dark] = offered[0].items;
  expect([dark.cf, dark.items[0].cf]).toEqual([{ code: 0 }, { code: 5 }]);
  const short = translateItems([{ id: "1", t: "Red", v: "r", items: [{ id: "2", t: "Wine" }] }], {
    ...settings,
    valueField: true,
    language: null,
  });
  // With a value field, Red has its own "r"; Wine has none and gets its text, not the value of its
  // parent.
  expect([short.items[0].v, short.items[0].items[0].v, short.translated]).toEqual(["r", "Wine", false]);
});

test("an item of a tree has an id, texts and a leaf mark", () => {
  const item = new ListItem();
  // A UUID in its usual form has 36 characters.
  expect([item.id.length, item.t, item.leaf]).toEqual([36, "", true]);
  expect(new ListItem({ items: [{ id: "1" }] }).leaf).toBe(false);
});
