/*
 * Checks the template helpers against one sample page and the schema rebuilt from it, with small
 * designs of their own where a case needs them. The page and its key map are made once, when the
 * module loads, and shared, so a test that changed them would disturb the others. A component
 * added to the page shows up in several expected lists at once: the schema rows, the visited paths
 * and the automatic keys.
 */
import { describe, expect, test } from "vitest";
import { fieldName } from "./fieldName";
import { fieldTexts } from "./fieldTexts";
import { findFirstPageComponent, findPageComponents } from "./findPageComponents";
import { emptyContext, generateDataSchema } from "./generateDataSchema";
import { getFaIconUnicode } from "./getFaIconUnicode";
import { keyAfter } from "./keyAfter";
import { measuredLabels } from "./measuredLabels";
import { idsIn, movedKeys } from "./movedKeys";
import { nameDataSets } from "./nameDataSets";
import type { PageComponent } from "./PageComponent";
import { rebuildDataSchema } from "./rebuildDataSchema";
import { resetDataKeys } from "./resetDataKeys";
import { designFault } from "./schemaFault";
import { isValidFormulaVariable, translateFormula, translateKey } from "./translateKeys";
import { getPagesTranslated, getTranslations } from "./translations";
import { walkPages } from "./walkPages";

/**
 * Each component stands for a special case: "b" has rows, "e" is shallow and so adds nothing to
 * the key of "f", "h" is a counter that isn't saved, the outer grid column has no key, and "u" has
 * no name, which leaves the field below it without one.
 */
const page: PageComponent = {
  xtype: "page",
  itemId: "_p",
  caption: "Order",
  items: [
    {
      xtype: "textfield",
      itemId: "_a",
      key: "a",
      keyName: "Customer",
      label: "Customer",
      fieldLabel: "Who?",
    },
    {
      xtype: "dynamicpanel",
      key: "b",
      keyName: "Items",
      items: [
        { xtype: "numberfield", key: "c", keyName: "Qty", label: "Quantity", indexed: true },
        { xtype: "vexo-tagfield", key: "g", keyName: "Tags", label: "Tags" },
      ],
    },
    {
      xtype: "combo",
      itemId: "_d",
      key: "d",
      label: "Country",
      indexed: true,
      autofill: "",
      saveCustomFields: true,
    },
    { xtype: "radiogroup", key: "e", keyName: "Size", shallow: true, items: [{ xtype: "radio", key: "f" }] },
    { xtype: "counter", key: "h" },
    { xtype: "counter", key: "i", saveValue: true },
    {
      xtype: "table",
      itemId: "_t",
      key: "t",
      keyName: "Rows",
      columns: [
        {
          xtype: "gridcolumn",
          columns: [{ xtype: "numbercol", key: "n", keyName: "N", label: "Net", summaryType: "sum" }],
        },
        { xtype: "listcol", itemId: "_l", key: "l", keyName: "L", editor: { saveCustomFields: true } },
      ],
    },
    { xtype: "dynamicpanel", key: "u", items: [{ xtype: "combo", key: "v", keyName: "Lost" }] },
  ],
};

/**
 * Custom fields are looked up by item id, not by key: just the combo "_d" and the list column "_l"
 * have one, which gives the rows "d-code" and "t.l-code" their number type.
 */
const customFieldsOf = (itemId?: string) =>
  itemId === "_d" || itemId === "_l" ? [{ name: "code", type: "number" }] : [];
const { keyMap } = rebuildDataSchema({ pages: [page] }, customFieldsOf);

// Boxes and tables have no row of their own, they only prefix those of their fields. The total
// "t-n-sum" is joined by hyphens because it exists once for the table, while "t.n" exists once for
// each of its rows. "u.v" has no name although its combo is called "Lost": a name needs one at
// every level above.
test("the schema has a row for each value that a document stores", () => {
  expect(keyMap.map(({ key, name, label, type, indexed }) => [key, name, label, type, indexed])).toEqual([
    ["a", "Customer", "Customer", "string", false],
    ["b.c", "Items.Qty", "Quantity", "number", true],
    ["b.g._", "Items.Tags.Value", "Tags", "string", false],
    ["b.g._-display", "Items.Tags.Value-display", "Tags (Valuedisplay)", "string", false],
    ["d", null, "Country", "string", true],
    ["d-code", null, "Country (code)", "number", true],
    ["d-display", null, "Country (display)", "string", true],
    ["d-filter", null, "Country (filter)", "string", false],
    ["e", "Size", undefined, "string", false],
    ["f", null, undefined, "boolean", false],
    ["i", null, undefined, "string", false],
    ["t.n", "Rows.N", "Net", "number", false],
    ["t-n-sum", "Rows-N-sum", "Net (sum)", "number", false],
    ["t.l", "Rows.L", undefined, "string", false],
    ["t.l-code", "Rows.L-code", undefined, "number", false],
    ["t.l-display", "Rows.L-display", undefined, "string", false],
    ["t.l-filter", "Rows.L-filter", undefined, "string", false],
    ["u.v", null, undefined, "string", false],
    ["u.v-display", null, undefined, "string", false],
    ["u.v-filter", null, undefined, "string", false],
  ]);
  // Row 4 is the combo "d". Rows are picked by position here, so a field added before it would
  // move the check to another row.
  expect(keyMap[4].properties).toEqual({});
});

// The title names the second of the two components. A box has no schema row, so an empty one is
// noticed only because designFault adds the boxes and tables that hold values to the key map.
test.each<[string, PageComponent, PageComponent]>([
  ["field", { xtype: "textfield" }, { xtype: "vexo-tagfield" }],
  ["box with rows", { xtype: "textfield" }, { xtype: "dynamicpanel", items: [] }],
  ["box's twin", { xtype: "dynamicpanel", items: [] }, { xtype: "dynamicpanel", items: [] }],
  ["table", { xtype: "numberfield" }, { xtype: "table", columns: [{ xtype: "gridcolumn", key: "c" }] }],
  ["chart", { xtype: "textfield" }, { xtype: "measurementtable" }],
])("no design is taken in which a %s has another one's key", (_, ...twins) => {
  // Gives the two components the keys in turn. With "a" twice, a text field has the row "a" and a
  // tag field "a._"; designFault cuts the "._" off, so both count as "a" and the second is
  // reported as "a (Items.Value)".
  const faultOf = (...keys: string[]) => {
    const pages = twins.map((twin, at) => ({ ...twin, key: keys[at], keyName: "Items" }));
    return designFault({ pages, ...rebuildDataSchema({ pages }) });
  };
  // Both components are called "Items" even here: names may repeat, only keys may not.
  expect(faultOf("a", "b")).toBeUndefined();
  expect(faultOf("a", "a")).toMatch(/There twice: a \(Items.*\)$/);
});

// The bindings start out with saveCustomFields false for "d" and true for "t.l". Both components
// ask for custom fields, the column through its editor, so both must come back true: the binding
// is kept, but this setting is taken from the component.
test("list bindings outlive a new schema and follow their component's settings", () => {
  const bound = keyMap.map((row) =>
    row.key === "d" || row.key === "t.l"
      ? {
          ...row,
          listReference: { key: "_x", listId: "1", type: "user" as const, saveCustomFields: row.key !== "d" },
        }
      : row,
  );
  // The old key map has to be passed in, as the pages alone don't hold the bindings.
  const again = rebuildDataSchema({ pages: [page], keyMap: bound }, customFieldsOf).keyMap;
  const bindings = again.filter((row) => row.listReference);
  expect(bindings.map(({ key, listReference }) => [key, listReference?.saveCustomFields])).toEqual([
    ["d", true],
    ["t.l", true],
  ]);
});

// Targets that no longer exist are dropped, and so is "a" for a source within rows, as it lies
// outside of them. A total like "t-x-max" is accepted as a source although the table has no column
// "x".
test.each([
  [{ from: "a", to: ["b.c", "gone"] }, ["b.c"]],
  [{ from: "b.c", to: ["a", "t.n"] }, ["t.n"]],
  [{ from: "b", to: ["t"] }, ["t"]],
  [{ from: "gone", to: ["a"] }, undefined],
  [{ from: "t-x-max", to: ["a"] }, ["a"]],
  [{ from: "a", to: ["gone"] }, undefined],
])("of the repeater %j the targets %j stay", (repeater, targets) => {
  // A repeater whose source is gone, or which has no target left, is removed as a whole; the
  // optional access then gives undefined.
  expect(rebuildDataSchema({ pages: [page], repeaters: [repeater] }).repeaters[0]?.to).toEqual(targets);
});

// Digits come after letters, so "az" is followed by "a0", and "a9" carries over to "ba". The first
// place skips the digits: "z9" becomes "aaa", not "0a", while in "zz9" the middle place may turn
// to 0, giving "z0a".
test("automatic keys begin with a letter and never repeat", () => {
  const after = ["", "a", "z", "az", "a9", "z9", "zz9"].map(keyAfter);
  expect(after).toEqual(["a", "b", "aa", "a0", "ba", "aaa", "z0a"]);
  // Fourteen components have a key and get "a" to "n" in the order of the walk. The grid column
  // without a key gets none, else the next free key would not be "o".
  const { pages, nextKey } = resetDataKeys([page]);
  expect([walkPages(pages, ({ key }) => key).join(""), nextKey]).toEqual(["abcdefghijklmn", "o"]);
});

describe("components", () => {
  test("are visited with the paths of key and name above them", () => {
    // A component without a key gives undefined, and such results are missing from the list:
    // neither the page nor the outer grid column appears.
    const paths = walkPages([page], ({ key }, keys, names) => key && `${keys}${key} ${names}`);
    expect(paths).toEqual([
      "a ",
      "b ",
      "b.c Items.",
      "b.g Items.",
      "d ",
      "e ",
      "f ",
      "h ",
      "i ",
      "t ",
      "t.n Rows.",
      "t.l Rows.",
      "u ",
      "u.v null",
    ]);
  });

  // A sub-key leads to the component that makes it: "d-filter" to the combo, "t-n-sum" to the
  // table rather than the column. "t.l-display" finds nothing, and "f" is found below its shallow
  // group as "e.f", though the walk calls it "f".
  test("are found by key, sub-key or item id, and all of a row by its prefix", () => {
    const paths = ["b.c", "d-filter", "_t", "t-n-sum", "t.l-display", "t.n", "e.f", "none"];
    const found = findPageComponents([page], paths);
    expect(paths.map((path) => (found.get(path) as PageComponent | undefined)?.key)).toEqual([
      "c",
      "d",
      "t",
      "t",
      undefined,
      "n",
      "f",
      undefined,
    ]);
    // By prefix, the components of a row come last one first, which is why the first match below
    // is "g" and not "c".
    expect(findPageComponents(page, "b.").get("b.")).toEqual([
      page.items?.[1].items?.[1],
      page.items?.[1].items?.[0],
    ]);
    expect(findFirstPageComponent([page], "b.")?.key).toBe("g");
  });

  // A refused component is stored as false, which tells it from one that doesn't exist. Refusing
  // "b" doesn't refuse "c": the filter is still asked about it, with the flag set, and decides for
  // itself.
  test("that a filter refuses are known as refused, and so are those above", () => {
    const excluded: string[] = [];
    const filter = (component: PageComponent, _prefix: string, isBelowRefused: boolean) => {
      if (isBelowRefused) excluded.push(component.key ?? "");
      return component.key !== "b";
    };
    const found = findPageComponents([page], ["b", "b.c"], { filter, context: emptyContext });
    expect([found.get("b"), found.get("b.c"), excluded]).toEqual([false, page.items?.[1].items?.[0], ["c"]]);
  });
});

// In the third case "m" has no name and is called by its key. The field named "m" must then be
// called "ab", which in turn takes that word from "c", so all three are written by their keys and
// the formula never changes.
test.each([
  [
    "a name that is another field's key",
    { m: "Heat", ab: "m" },
    "{m} {Heat} {ab}",
    "{ab} {m} {ab}",
    "{m} {Heat} {m}",
  ],
  ["names that are each other's keys", { a: "b", b: "a" }, "{a} {b}", "{b} {a}", "{a} {b}"],
  [
    "the key of a field without a name",
    { m: null, ab: "m", c: "ab" },
    "{m} {ab} {c}",
    "{m} {ab} {c}",
    "{m} {ab} {c}",
  ],
  ["a variable", { ab: "total" }, "{total} {ab}", "{total} {ab}", "{total} {ab}"],
])("formulas go on meaning what was typed: %s", (_, names, typed, stored, shown) => {
  const fields = Object.entries(names).map(([key, name]) => ({ ...keyMap[0], key, name }));
  expect(translateFormula(fields, typed, "key", ["total"])).toBe(stored);
  expect(translateFormula(fields, stored, "name", ["total"])).toBe(shown);
  // What is shown must lead back to what is stored, else opening a formula and saving it untouched
  // would make it refer to other fields.
  expect(translateFormula(fields, shown, "key", ["total"])).toBe(stored);
});

// Keys are looked up without indices: "b.3.c" is found as "b.c", and the 3 is put back into
// "Items.Qty". A field without a name keeps its key, and an unknown one loses no more than its
// index.
test("keys and formulas change between keys and names, row indices in place", () => {
  expect(translateKey(keyMap, "b.3.c", "key", "name", true)).toBe("Items.3.Qty");
  expect(translateKey(keyMap, "b.3.c", "key", "name", false)).toBe("Items.Qty");
  expect(translateKey(keyMap, "u.3.v", "key", "name", true)).toBe("u.3.v");
  expect(translateKey(keyMap, "x.3.y", "key", "name", false)).toBe("x.y");
  expect(translateFormula(keyMap, "{b.0.c} + {x}*{a}", "name")).toBe("{Items.0.Qty} + {x}*{Customer}");
  expect(translateFormula(keyMap, "{Items.0.Qty} + {x}", "key")).toBe("{b.0.c} + {x}");
});

test.each([
  ["b.0.c", true],
  ["Items.Qty", true],
  ["d-", true],
  ["total", true],
  ["b.0.c.d", false],
  ["x", false],
])("the variable %s counts as known: %s", (variable, isKnown) => {
  // Only an entry of the type "variable" defines one. The second has no type, so its "{x}" stays
  // unknown.
  const calculations = [{ type: "variable", display: "{total}" }, { display: "{x}" }];
  expect(isValidFormulaVariable(keyMap, calculations, variable)).toBe(isKnown);
});

// The page has no key and is found by its item id "_p"; the field "a" has both, and its key is
// used. "toString" is a member of every object, so a plain lookup would find a function instead of
// a missing language.
test("translated pages are a copy; missing translations are completed with the texts", () => {
  const translations = { de: [{ k: "a", tr: { fieldLabel: "Wer?" } }] };
  const [german] = getPagesTranslated([page], translations, "de");
  expect([german.items?.[0].fieldLabel, page.items?.[0].fieldLabel]).toEqual(["Wer?", "Who?"]);
  expect(getPagesTranslated([page], translations, "toString")).toEqual([page]);
  expect(getTranslations([page], translations)).toEqual({
    de: [...translations.de, { k: "_p", tr: { caption: "Order" } }],
    new: [
      { k: "_p", tr: { caption: "Order" } },
      { k: "a", tr: { fieldLabel: "Who?" } },
    ],
  });
});

test("the glyph of a group is its code point", () => {
  expect(["1|f275|Factories", "f275|Factories", "Factories", undefined].map(getFaIconUnicode)).toEqual([
    "f275",
    "f275",
    undefined,
    undefined,
  ]);
});

// Looked up in a plain object, "constructor" would yield an inherited function instead of nothing.
test("a type that nobody knows stores a text, one named like a member of objects too", () => {
  expect(generateDataSchema({ xtype: "constructor", key: "a" })[0].type).toBe("string");
});

// A name is also checked against those further down: the second "A" can't become "A (2)", as the
// third set has that name already, and becomes "A (3)". An automatic name gives way to a typed one
// in the same manner.
test.each([
  [
    ["A", "B"],
    ["A", "B"],
  ],
  [
    ["", undefined],
    ["Set 1", "Set 2"],
  ],
  [
    ["A", "A", "A (2)", "A"],
    ["A", "A (3)", "A (2)", "A (4)"],
  ],
  [
    ["", "Set 1"],
    ["Set 1 (2)", "Set 1"],
  ],
])("sets named %j are called %j", (names, expected) => {
  expect(nameDataSets(names.map((name) => ({ name }))).map(({ name }) => name)).toEqual(expected);
});

// The average 3.958 / 3 is 1.31933..., cut to the column's three places as "1.319". The count is
// handed back as the number 3, since "3.000" would make no sense for it.
test("a total reads like the numbers above it, a count like a count", () => {
  const column = (key: string, summaryType: string) => ({
    xtype: "numbercol",
    key,
    summaryType,
    decimalPrecision: 3,
  });
  const columns = [column("net", "average"), column("gross", "count")];
  const textOf = fieldTexts([
    { xtype: "dynamicpanel", key: "lots", items: [{ xtype: "table", key: "t", columns }] },
  ]);
  expect([textOf("lots.1.t-net-average", 3.958 / 3), textOf("lots.1.t-gross-count", 3)]).toEqual([
    "1.319",
    3,
  ]);
});

// The photo field and its box have no key name, so label and title step in, the label without its
// markup. Row index 3 reads as 4, while the index of a single tag is left out: "c.1._" is just
// "Colours".
test("people are told of fields by their names, else as the form shows them, and of rows from 1", () => {
  const photo = { xtype: "photofield", key: "p", fieldLabel: "Photo <b>No. 1</b>" };
  const items = [
    { xtype: "vexo-tagfield", key: "c", keyName: "Colours" },
    { xtype: "dynamicpanel", key: "d", title: "Departments", items: [photo] },
    {
      xtype: "dynamicpanel",
      key: "r",
      keyName: "Rooms",
      items: [{ xtype: "textfield", key: "n", keyName: "Name" }],
    },
  ];
  const pages = [{ xtype: "page", items }];
  const template = { pages, ...rebuildDataSchema({ pages }) };
  const keys = ["c.1._", "d.3.p", "r.0.n", "gone.0.x"];
  expect(keys.map((key) => fieldName(template, key))).toEqual([
    "Colours",
    "Departments.4.Photo No. 1",
    "Rooms.1.Name",
    "gone.1.x",
  ]);
});

test("what was measured is called as people find it: by its point, size and piece", () => {
  const chart = { xtype: "measurementtable", key: "c", keyName: "SizeChart", title: "Deviations" };
  const items = [chart, { xtype: "dynamicpanel", key: "r", keyName: "Lots", items: [chart] }];
  const pages = [{ xtype: "page", items }];
  const labelsOf = measuredLabels({ pages, ...rebuildDataSchema({ pages }) });
  const texts = new Map([
    ["c.~a#1.mp", "Sleeve"],
    ["c.~a#1.sizes.0+2.name", "Red | M"],
  ]);
  // The place is the same value's path with ids instead of positions, and the texts for point and
  // size are found by it. Without a place, as for the third key, rows are counted from 1: indices
  // 1, 2 and 0 read as 2, 3 and 1.
  const called = (key: string, place?: string) => labelsOf(key, (at) => texts.get(at), place)?.join(", ");
  expect([
    called("c.2.sizes.1.measurements.1._", "c.~a#1.sizes.0+2.measurements.1._"),
    called("c.2.uppTol", "c.~a#1.uppTol"),
    called("r.1.c.2.sizes.0.spec"),
    called("c-sampleCount"),
  ]).toEqual([
    "Deviations, Sleeve, Red M 2",
    "Deviations, Sleeve, UpperTolerance",
    "Lots 2, Deviations, 3, 1, Spec",
    undefined,
  ]);
});

// Moves are followed if the old key is free or went to a field that was there before. When a new
// field takes "x", a reference to "x" could mean either one, so there is no result at all.
test.each([
  ["two fields change places", { a: "x", b: "y" }, { a: "y", b: "x" }, { x: "y", y: "x" }],
  ["each takes the next one's key", { a: "x", b: "y" }, { a: "y", b: "z" }, { x: "y", y: "z" }],
  ["a new field takes the key", { a: "x" }, { a: "y", b: "x" }, undefined],
  ["a field takes the key of one that is gone", { a: "x", b: "y" }, { a: "y" }, { x: "y" }],
  [
    "the last of several takes such a key",
    { a: "x", b: "y", c: "z" },
    { a: "y", b: "z" },
    { x: "y", y: "z" },
  ],
  ["another one stays", { a: "x", b: "y" }, { a: "z", b: "y" }, { x: "z" }],
])("what names a field means the same one when %s", (_, before, after, expected) => {
  // The item id is what makes a field the same one before and after; its key may differ.
  const pagesOf = (keys: object) => [
    {
      xtype: "page",
      items: Object.entries(keys).map(([itemId, key]) => ({ xtype: "textfield", itemId, key })),
    },
  ];
  const moved = movedKeys(idsIn(pagesOf(before)), idsIn(pagesOf(after)));
  // Pairs that map a key to itself are left out, so each case lists real moves only.
  expect(moved && Object.fromEntries([...moved].filter(([from, to]) => from !== to))).toEqual(expected);
});
