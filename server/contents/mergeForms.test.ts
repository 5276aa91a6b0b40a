/*
 * Merges small documents by way of a Making, which holds the templates, the relation and the
 * options, and compares the data, files or row names that come out. Most cases use a helper that
 * turns plain objects into contents and the result into pairs; those on files and row names build
 * the Making themselves, since the helper passes no files and returns data alone. Where pairs are
 * compared, their order counts. Where they become an object first, it doesn't, and of a key that
 * came twice only the last value would be seen.
 */
import { expect, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { FileRef, FormContent } from "../records/FormContent.ts";
import type { MergeRelation, Template } from "../records/Template.ts";
import { Making } from "./Making.ts";
import { mergeForms } from "./mergeForms.ts";

/**
 * The cases spread their settings over this, so that they name just what differs. As the map is
 * empty, what arrives without one comes from the field of the same key.
 */
const relation: MergeRelation = {
  action: 1,
  createRemote: false,
  mapAllKeys: true,
  map: [],
  rules: [],
  skipDefaultData: false,
};

/**
 * Entries keep the order in which an object lists them, so a case can also test data that is out
 * of order. With pluck, the path of a row with a dot at its end, that row is taken instead of the
 * whole document.
 */
function merge(
  sources: Record<string, unknown>[],
  settings: Partial<MergeRelation>,
  keys: string[],
  pluck?: string,
  template: Partial<Template> = {},
) {
  const contents = sources.map((values) => ({
    data: Object.entries(values).map(([k, v]): DataEntry => ({ k, v })),
    files: [],
  }));
  // The template is spread last: a keyMap in it replaces the one made of the keys, which has no
  // types.
  const target = { keyMap: keys.map((key) => ({ key })), ...template } as Template;
  const making = new Making({} as Template, target, { ...relation, ...settings }, { pluck });
  const merged = mergeForms(contents as unknown as FormContent[], making);
  return merged.data.map(({ k, v }) => [k, v]);
}

// The row a.1.b.1 is taken, so its name comes from a.1: Sewing. The inner rows of both outer ones
// have a number 1: going by that alone would bring x, and the name of the first row would be
// Cutting.
test("a row within a row takes the values of the row around it, and of no other", () => {
  const source = {
    "a.0.name": "Cutting",
    "a.0.b.1.q": "x",
    "a.1.name": "Sewing",
    "a.1.b.0.q": "y",
    "a.1.b.1.q": "z",
  };
  const map = [
    { sourceKey: "a.name", targetKey: "name" },
    { sourceKey: "a.b.q", targetKey: "q" },
  ];
  expect(merge([source], { map }, ["name", "q"], "a.1.b.1.")).toEqual([
    ["q", "z"],
    ["name", "Sewing"],
  ]);
});

test("rows within rows, and choices in them, each get a place in a part that has no rows within rows", () => {
  const source = {
    "a.0.name": "Cutting",
    "a.0.b.0.q": "x",
    "a.0.b.1.q": "y",
    "a.0.marks.0._": "safe",
    "a.0.marks.1._": "clean",
    "a.1.name": "Sewing",
    "a.1.b.0.q": "z",
    "a.1.b.0.marks.1._": "loud",
  };
  const merged = (...pairs: [sourceKey: string, targetKey: string][]) => {
    const map = pairs.map(([sourceKey, targetKey]) => ({ sourceKey, targetKey }));
    const keys = pairs.map(([, key]) => key);
    return Object.fromEntries(merge([source], { map, mapAllKeys: false }, [...keys, "all._-display"]));
  };
  // The inner rows x and y of a.0 take the places 0 and 1, that of a.1 takes 2. A name stands just
  // at the first place of its row, so there is none at 1. That the target part is called like the
  // source's makes no difference.
  for (const part of ["t", "a"])
    expect(merged(["a.name", `${part}.name`], ["a.b.q", `${part}.q`])).toEqual({
      [`${part}.0.name`]: "Cutting",
      [`${part}.0.q`]: "x",
      [`${part}.1.q`]: "y",
      [`${part}.2.name`]: "Sewing",
      [`${part}.2.q`]: "z",
    });
  // Where the new part has rows within rows, too, they stay together.
  expect(merged(["a.name", "t.name"], ["a.b.q", "t.u.q"])).toEqual({
    "t.0.name": "Cutting",
    "t.0.u.0.q": "x",
    "t.0.u.1.q": "y",
    "t.1.name": "Sewing",
    "t.1.u.0.q": "z",
  });
  // The choices of outer and inner rows end up in one field and are numbered anew: loud had the
  // number 1 in its own row, and gets 2.
  expect(merged(["a.marks._", "all._"], ["a.b.marks._", "all._"])).toEqual({
    "all.0._": "safe",
    "all.1._": "clean",
    "all.2._": "loud",
  });
  // Only a.1.b.0 has marks of its own, so it becomes row 0 of the new part: inner rows without a
  // value for it take up no place. Within its row the choice keeps the number 1. A single field
  // gets the first of the values, x.
  expect(merged(["a.b.marks._", "t.marks._"], ["a.b.q", "first"])).toEqual({
    "t.0.marks.1._": "loud",
    first: "x",
  });
});

// Row 1 becomes row 0, and its inner rows keep their order. The x of the row that wasn't chosen
// must not appear.
test("a row that goes into the same part of a new document is its first, with the rows that lie in it", () => {
  const source = { "a.0.b.0.q": "x", "a.1.name": "Sewing", "a.1.b.0.q": "y", "a.1.b.1.q": "z" };
  const keys = ["a.name", "a.b.q"];
  const map = keys.map((key) => ({ sourceKey: key, targetKey: key }));
  expect(Object.fromEntries(merge([source], { map, mapAllKeys: false }, keys, "a.1."))).toEqual({
    "a.0.name": "Sewing",
    "a.0.b.0.q": "y",
    "a.0.b.1.q": "z",
  });
});

// The target has no field "remark", so the entry of the map has no effect, and the note isn't lost
// with it.
test("what is mapped to a field that is gone goes to the one of its own key", () => {
  const map = [{ sourceKey: "note", targetKey: "remark" }];
  expect(merge([{ note: "x" }], { map }, ["note"])).toEqual([["note", "x"]]);
});

test("only texts are joined: a number, a date or a free table can't hold several", () => {
  const keyMap = [{ key: "qty", type: "number" }, { key: "sheet" }, { key: "note" }];
  const pages = [{ xtype: "page", items: [{ xtype: "flextable", key: "sheet" }] }];
  // Each of the three fields has the rule to join, but the number and the table keep the value of
  // the first document. That the sheet is a table is told by its component in the pages, as its
  // entry in keyMap has no type.
  const rules = keyMap.map(({ key }) => ({ operation: Const.MERGE_RULES_JOIN, operationKey: key }));
  const sources = [1, 2].map((qty) => ({ qty, sheet: `[["${qty}"]]`, note: `n${qty}` }));
  const template = { keyMap, pages } as unknown as Partial<Template>;
  expect(Object.fromEntries(merge(sources, { rules }, [], undefined, template))).toEqual({
    qty: 1,
    sheet: '[["1"]]',
    note: "n1, n2",
  });
});

test("what a table adds to the rows of another part stays beside them", () => {
  const sources = [
    { "items.0.name": "Alpha", "items.1.name": "Beta", "copy.0.note": "passed" },
    { "items.0.name": "Gamma", "copy.0.note": "FAILED" },
    { "items.0.name": "Alpha", "copy.0.by": "Lan" },
  ];
  // Rows of "copy" belong to those of "items" with the same number. Gamma becomes item 2, so its
  // note moves from copy.0 to copy.2. The second Alpha joins item 0, and its "by" lands at copy.0,
  // beside the note of the first document.
  const repeaters = [{ from: "items", to: ["copy"] }];
  const keys = ["items.name", "copy.note", "copy.by"];
  const rules = [{ operation: Const.MERGE_RULES_SUM, primaryKeys: ["items.name"] }];
  expect(Object.fromEntries(merge(sources, { rules }, keys, undefined, { repeaters }))).toEqual({
    "items.0.name": "Alpha",
    "items.1.name": "Beta",
    "items.2.name": "Gamma",
    "copy.0.note": "passed",
    "copy.2.note": "FAILED",
    "copy.0.by": "Lan",
  });
});

// These keys end like those of several choices, where an item counts once and numbers close up.
// Here the second 5 has to stay, and at number 2: moved to 1, it would be the result of another
// sample.
test("measured values stay at their places, also beside equal ones and gaps", () => {
  const measured = {
    "tests.0.samples.0._": 5,
    "tests.0.samples.2._": 5,
    "chart.0.sizes.0.measurements.1._": 10,
    "chart.0.sizes.0.measurements.3._": 10,
  };
  const keys = ["tests.samples._", "chart.sizes.measurements._"];
  expect(Object.fromEntries(merge([measured], {}, keys))).toEqual(measured);
});

test("the garments that one document has measured are others than those of the next, in all rows of a size chart", () => {
  const report = (size: string, ...values: number[]) => ({
    "c.0.pos": "A",
    "c.0.sizes.0.name": size,
    ...Object.fromEntries(values.map((value, sample) => [`c.0.sizes.0.measurements.${sample}._`, value])),
  });
  const reports = [report("M", 1, 2), report("L", 3), report("M", 4)];
  const measured = (settings: Partial<MergeRelation>) =>
    merge(reports, settings, ["c.pos", "c.sizes.name", "c.sizes.measurements._"])
      .filter(([key]) => String(key).endsWith("._"))
      .map(([key, value]) => `${String(key).replace(/\D+/g, " ").trim()}: ${value}`);
  // The numbers are those of the row, the size and the garment. M is size 0 and L is size 1 in
  // whatever row they stand. The first document has measured garments 0 and 1 of size M, so the
  // third one's is number 2, even in a row where 0 and 1 are empty.
  expect(measured({})).toEqual(["0 0 0: 1", "0 0 1: 2", "1 1 0: 3", "2 0 2: 4"]);
  const rules = [{ operation: Const.MERGE_RULES_JOIN, primaryKeys: ["c.pos"] }];
  // With one row for the position the same numbers fit side by side: had the third document's
  // garment started at 0 again, its 4 would meet the 1 of the first.
  expect(measured({ rules })).toEqual(["0 0 0: 1", "0 0 1: 2", "0 1 0: 3", "0 0 2: 4"]);
});

test("results of several reports stay with their samples, also where rows of one substance become one", () => {
  const report = (samples: Record<string, number | undefined>) =>
    Object.fromEntries([
      ["t.0.cas", "50-00-0"],
      ...Object.entries(samples).flatMap(([name, value], place) => [
        [`t.0.samples.${place}.name`, name],
        ...(value === undefined ? [] : [[`t.0.samples.${place}._`, value]]),
      ]),
    ]);
  const rules = [{ operation: Const.MERGE_RULES_JOIN, primaryKeys: ["t.cas"] }];
  // Both reports have a Lining at place 1, the first without a result. It is found by its name and
  // gets the 3. Print stood at place 0, which is Shell's by now, and moves to 2 together with its
  // result.
  const reports = [report({ Shell: 1, Lining: undefined }), report({ Print: 2, Lining: 3 })];
  const merged = merge(reports, { rules }, ["t.cas", "t.samples.name", "t.samples._"]);
  expect(Object.fromEntries(merged)).toEqual({
    "t.0.cas": "50-00-0",
    "t.0.samples.0.name": "Shell",
    "t.0.samples.0._": 1,
    "t.0.samples.1.name": "Lining",
    "t.0.samples.1._": 3,
    "t.0.samples.2.name": "Print",
    "t.0.samples.2._": 2,
  });
});

test("a size chart has rows of its own, beside the plan that gives it its sizes", () => {
  const source = { "plan.0.label": "Red", "chart.0.mp": "Chest", "chart.1.mp": "Waist" };
  // Were the chart tied to the plan as copies are to their items, the second document's rows would
  // start at 1, the number of its plan row, and meet the first one's Waist. They follow at 2 and 3
  // instead.
  const repeaters = [{ from: "plan", to: ["chart"] }];
  const keys = ["plan.label", "chart.mp", "chart.sizes.measurements._"];
  const merged = Object.fromEntries(merge([source, source], {}, keys, undefined, { repeaters }));
  expect(Object.keys(merged).sort()).toEqual([
    ...["chart.0.mp", "chart.1.mp", "chart.2.mp", "chart.3.mp"],
    ...["plan.0.label", "plan.1.label"],
  ]);
});

// An empty text doesn't count as a value: the note comes from the second document, though the name
// is the first one's. The target has no field "secret", so that is left out.
test("rows of several documents follow one another, single values come from the first that has any", () => {
  const sources = [
    { name: "A", note: "", "items.0.qty": 1, "items.1.qty": 2 },
    { name: "B", note: "late", "items.0.qty": 3, secret: "x" },
  ];
  expect(merge(sources, {}, ["name", "note", "items.qty"])).toEqual([
    ["name", "A"],
    ["note", "late"],
    ["items.0.qty", 1],
    ["items.1.qty", 2],
    ["items.2.qty", 3],
  ]);
});

test("a field of several choices takes each item once, also where rows become one", () => {
  // No source has a quantity. The rule is here for its primaryKeys, which make one row of those
  // with the same code.
  const rules = [{ operation: Const.MERGE_RULES_SUM, operationKey: "t.qty", primaryKeys: ["t.code"] }];
  const sources = [
    { "tags.1._": "y", "tags.0._": "x", "t.0.code": "A", "t.0.tags.0._": "a", "t.0.tags.1._": "b" },
    { "tags.0._": "y", "tags.0._-display": "Y", "tags.1._": "z", "t.0.code": "A", "t.0.tags.0._": "c" },
    { "t.0.code": "B", "t.0.tags.0._": "c" },
  ];
  // Choices go by their numbers, not by their order in the data: x comes before y. In row A those
  // numbered 0 in both documents, a and c, precede b, which is number 1. The y of the second
  // document is dropped with its text, as the first has brought y already.
  const keys = ["tags._", "tags._-display", "t.code", "t.tags._", "t.tags._-display"];
  expect(Object.fromEntries(merge(sources, { rules }, keys))).toEqual({
    ...{ "tags.0._": "x", "tags.1._": "y", "tags.2._": "z" },
    ...{ "t.0.code": "A", "t.0.tags.0._": "a", "t.0.tags.1._": "c", "t.0.tags.2._": "b" },
    ...{ "t.1.code": "B", "t.1.tags.0._": "c" },
  });
});

test("rows within rows that become one stand behind one another, or become one in their turn", () => {
  // Gives each wall a room row of its own, even where the room is the same, so that it takes a
  // rule to bring the walls of a kitchen together.
  const walls = (...areas: [room: string, kind: string, area: number][]) =>
    Object.assign(
      {},
      ...areas.map(([room, kind, area], place) => ({
        [`rooms.${place}.room`]: room,
        [`rooms.${place}.walls.0.kind`]: kind,
        [`rooms.${place}.walls.0.area`]: area,
      })),
    );
  const sources = [
    walls(["Kitchen", "brick", 3]),
    walls(["Kitchen", "glass", 7], ["Bath", "tile", 5], ["Kitchen", "brick", 1]),
  ];
  const sums = (...primaryKeys: string[]) => {
    const rules = [{ operation: Const.MERGE_RULES_SUM, operationKey: "rooms.walls.area", primaryKeys }];
    const merged = merge(sources, { rules }, ["rooms.room", "rooms.walls.kind", "rooms.walls.area"]);
    const areas = Object.entries(Object.fromEntries(merged)).filter(([key]) => key.endsWith("area"));
    return areas.map(([key, area]) => `${key.replace(/\D+/g, " ")}${area}`);
  };
  // The numbers are room, wall and area. The three kitchens become room 0 with three walls. Their
  // areas aren't added up, since nothing says that walls of one kind are the same.
  expect(sums("rooms.room")).toEqual([" 0 0 3", " 0 1 7", " 1 0 5", " 0 2 1"]);
  // Now the brick walls of the kitchen are one as well: 3 + 1 = 4.
  expect(sums("rooms.room", "rooms.walls.kind")).toEqual([" 0 0 4", " 0 1 7", " 1 0 5"]);
  // Without a key for the rooms these stay four rows, and walls become one just within a room: the
  // brick areas 3 and 1 remain apart.
  expect(sums("rooms.walls.kind")).toEqual([" 0 0 3", " 1 0 7", " 2 0 5", " 3 0 1"]);
});

test("rules add up, join, and leave conflicts to the user", () => {
  const { MERGE_RULES_JOIN, MERGE_RULES_SUM, MERGE_RULES_WRITE_CONFLICT } = Const;
  const sources = [
    { name: "A", "items.0.code": "x", "items.0.qty": 1, "items.1.code": "y", "items.1.qty": 2 },
    { name: "B", "items.0.code": "x", "items.0.qty": 3 },
  ];
  // The second rule names no field. It leaves both names in the data under one key, for the user
  // to choose from, while the quantities of x follow the rule of their own: 1 + 3 = 4.
  const rules = [
    { operation: MERGE_RULES_SUM, operationKey: "items.qty", primaryKeys: ["items.code"] },
    { operation: MERGE_RULES_WRITE_CONFLICT },
  ];
  expect(merge(sources, { rules }, ["name", "items.code", "items.qty"])).toEqual([
    ["name", "A"],
    ["name", "B"],
    ["items.0.code", "x"],
    ["items.0.qty", 4],
    ["items.1.code", "y"],
    ["items.1.qty", 2],
  ]);
  // The value 1 alone doesn't tell a town: with the filters US and DE it is two of them. The third
  // has no filter, and isn't offered as another choice, though its text differs.
  const item = (text: string, f?: string) => ({ town: "1", "town-display": text, "town-filter": f });
  const towns = [item("Boston", "US"), item("Berlin", "DE"), item("Boston, MA")];
  const texts = merge(towns, { rules }, Object.keys(towns[0])).filter(([key]) => key === "town-display");
  expect(texts.map(([, text]) => text)).toEqual(["Boston", "Berlin"]);
  const map = [{ sourceKey: "items.code", targetKey: "codes" }];
  // The rule names the field of the source, not "codes", where the texts go. The x that both
  // documents have is joined once.
  const join = [{ operation: MERGE_RULES_JOIN, operationKey: "items.code" }];
  expect(merge(sources, { mapAllKeys: false, map, rules: join }, ["codes"])).toEqual([["codes", "x, y"]]);
});

// Numbers are compared as numbers, as 9 would be the greatest among texts, and empty values are
// passed over. Sums are free of rounding noise, 0.1 + 0.2 being exactly 0.3, count "4" as a number
// and skip "n/a". Dates can be compared but not added, so the first one stays.
test.each([
  [Const.MERGE_RULES_MAX, [9, 10, ""], 10],
  [Const.MERGE_RULES_MIN, [9, "", 10], 9],
  [Const.MERGE_RULES_MAX, ["2026-01-31", "2026-02-01"], "2026-02-01"],
  [Const.MERGE_RULES_SUM, [1, "", 2], 3],
  [Const.MERGE_RULES_SUM, [0.1, 0.2], 0.3],
  [Const.MERGE_RULES_SUM, ["n/a", "4", 1], 5],
  [Const.MERGE_RULES_SUM, ["2026-01-31", "2026-02-01"], "2026-01-31"],
])("the rule %i makes of %j %j", (operation, values, result) => {
  const rules = [{ operation, operationKey: "a" }];
  expect(
    merge(
      values.map((a) => ({ a })),
      { rules },
      ["a"],
    ),
  ).toEqual([["a", result]]);
});

// Here -1 says that nothing was detected, and isn't an amount: -1, 5 and -1 make 5, not 3. If no
// report has found anything, the result stays -1 instead of -2.
test.each([
  [[-1, 5, -1], 5],
  [[-1, -1], -1],
])("results of a laboratory add up without those that weren't detected: %j", (results, sum) => {
  const reports = results.map((v) => ({
    "t.0.cas": "50-00-0",
    "t.0.samples.0.name": "Zip",
    "t.0.samples.0._": v,
  }));
  const rules = [{ operation: Const.MERGE_RULES_SUM, operationKey: "t.samples._", primaryKeys: ["t.cas"] }];
  const merged = merge(reports, { rules }, ["t.cas", "t.samples.name", "t.samples._"]);
  expect(merged).toContainEqual(["t.0.samples.0._", sum]);
});

// Value, text and city belong together. In a conflict the supplier without a city gets a null, so
// that its place among the choices isn't taken by another's city. The least one comes without a
// city, too: Bergen is Nordvik's.
test.each([
  [
    "a conflict",
    Const.MERGE_RULES_WRITE_CONFLICT,
    [
      ["supplier", "NOR"],
      ["supplier-display", "Nordvik"],
      ["supplier-city", "Bergen"],
      ["supplier", "LOT"],
      ["supplier-display", "Lotus"],
      ["supplier-city", null],
    ],
  ],
  [
    "the greatest",
    Const.MERGE_RULES_MAX,
    [
      ["supplier", "NOR"],
      ["supplier-display", "Nordvik"],
      ["supplier-city", "Bergen"],
    ],
  ],
  [
    "the least",
    Const.MERGE_RULES_MIN,
    [
      ["supplier", "LOT"],
      ["supplier-display", "Lotus"],
    ],
  ],
  [
    "joined ones",
    Const.MERGE_RULES_JOIN,
    [
      ["supplier", "NOR, LOT"],
      ["supplier-display", "Nordvik, Lotus"],
      ["supplier-city", "Bergen"],
    ],
  ],
])("chosen items keep their texts in %s", (_, operation, expected) => {
  // The second document has the text before the value. What comes out still starts with the value.
  const sources = [
    { supplier: "NOR", "supplier-display": "Nordvik", "supplier-city": "Bergen" },
    { "supplier-display": "Lotus", supplier: "LOT" },
  ];
  const keys = ["supplier", "supplier-city", "supplier-display", "supplier-filter"];
  // A rule may name the value or its text, with the same outcome.
  for (const operationKey of ["supplier", "supplier-display"])
    expect(merge(sources, { rules: [{ operation, operationKey }] }, keys)).toEqual(expected);
});

// The text "Note" described N, so it goes when R takes the place of N. "remark-by" isn't stored
// beside the remark but is a field of its own in the target, and keeps its key. The hyphen in
// "home-town" likewise belongs to the key, and its text follows it.
test("what is mapped to a field wins over the field of the same key, with all that is stored beside it", () => {
  const map = [
    { sourceKey: "remark", targetKey: "note" },
    { sourceKey: "home-town", targetKey: "home-town" },
  ];
  const source = {
    ...{ note: "N", "note-display": "Note", remark: "R", "remark-by": "Lan" },
    ...{ "home-town": 1, "home-town-display": "Hue" },
  };
  const keys = ["note", "note-display", "remark-by", "home-town", "home-town-display"];
  expect(merge([source], { map }, keys)).toEqual([
    ["note", "R"],
    ["remark-by", "Lan"],
    ["home-town", 1],
    ["home-town-display", "Hue"],
  ]);
});

test("a chosen row becomes the document's own fields", () => {
  const source = {
    name: "A",
    article: "of the document",
    "items.0.code": "x",
    "items.1.code": "y",
    "items.1.parts.0.no": 7,
    "items.1.code-display": "Y",
  };
  const map = [{ sourceKey: "items.code", targetKey: "article" }];
  // The document has a "code" itself, but that of the chosen row wins once "items.1." is cut off.
  const same = { code: "of the document", ...source };
  expect(merge([same], {}, ["code", "code-display"], "items.1.")).toEqual([
    ["code", "y"],
    ["code-display", "Y"],
  ]);
  // The map still names the field by its full key in the document. Rows within the chosen row
  // become rows of the new document, and what the row lacks, here the name, comes from the
  // document around it.
  expect(merge([source], { map }, ["name", "article", "article-display", "parts.no"], "items.1.")).toEqual([
    ["article", "y"],
    ["article-display", "Y"],
    ["parts.0.no", 7],
    ["name", "A"],
  ]);
});

test("pictures go with their rows, and with what is drawn on them", () => {
  const source = (fileId: string, property: FileRef["property"], code: string) => ({
    data: [{ k: "items.0.code", v: code }],
    files: [{ key: "items.0.photo", fileId, property }],
  });
  // The first and the third become one row, which has a picture already. The third's drawing is
  // left out: it was made for another picture than the one that stays.
  const sources = [source("1", "src", "x"), source("2", "src", "y"), source("3", "canvasSrc", "x")];
  const keyMap = [{ key: "items.code" }, { key: "items.photo" }];
  const rules = [
    { operation: Const.MERGE_RULES_SUM, operationKey: "items.qty", primaryKeys: ["items.code"] },
  ];
  const making = new Making({} as Template, { keyMap } as Template, { ...relation, rules });
  const merged = mergeForms(sources as unknown as FormContent[], making);
  expect(merged.files.map(({ key, fileId }) => [key, fileId])).toEqual([
    ["items.0.photo", "1"],
    ["items.1.photo", "2"],
  ]);
});

// The row's picture moves to the key "photo". Keeping the drawing of the document's own there
// would lay it over a picture that it wasn't made on.
test("the picture of a chosen row gets nothing that was drawn on the document's own", () => {
  const file = (key: string, property: string, fileId: string) => ({ key, property, fileId });
  const files = [
    file("photo", "src", "whole"),
    file("photo", "canvasSrc", "drawn"),
    file("items.1.photo", "src", "row"),
  ];
  const target = { keyMap: [{ key: "photo", type: "file" }] } as Template;
  const making = new Making({} as Template, target, relation, { pluck: "items.1." });
  const merged = mergeForms([{ data: [], files } as unknown as FormContent], making);
  expect(merged.files).toEqual([file("photo", "src", "row")]);
});

test.each([
  ["comes from the first document that has one", [], ["photo", "notes"]],
  [
    "is chosen as a whole",
    [{ operation: Const.MERGE_RULES_WRITE_CONFLICT, operationKey: "sketch-notes" }],
    ["photo:0", "layer:1", "layer:2", "other photo:2", "notes", null, null],
  ],
])("a drawing %s", (_, rules, expected) => {
  const drawing = (files: Record<string, string>, notes?: string) => ({
    data: notes ? [{ k: "sketch-notes", v: notes }] : [],
    files: Object.entries(files).map(([property, fileId]) => ({ key: "sketch", property, fileId })),
  });
  // Without a rule the second document's photo and notes are taken, and no layer of a later one is
  // added. In a conflict the options are numbered without the empty first document: 0 is the photo
  // with notes, 1 the layer, 2 the layer on another photo. The last document equals option 0 and
  // adds none. Notes have an entry per option, null where there are none, although the rule names
  // just their key.
  const sources = [
    drawing({}),
    drawing({ src: "photo" }, "notes"),
    drawing({ canvasSrc: "layer" }),
    drawing({ canvasSrc: "layer", src: "other photo" }),
    drawing({ src: "photo" }, "notes"),
  ];
  const keyMap = [
    { key: "sketch", type: "file" },
    { key: "sketch-notes", type: "string" },
  ];
  const making = new Making({} as Template, { keyMap } as Template, { ...relation, rules });
  const { data, files } = mergeForms(sources as unknown as FormContent[], making);
  const names = files.map(({ fileId, option }) => (option === undefined ? fileId : `${fileId}:${option}`));
  expect([...names, ...data.map(({ v }) => v)]).toEqual(expected);
});

// The source has no names for its rows, so the name is made from the row's number, 1. The wall and
// the room that has to be there around it share it. The list of walls is filed under the room's
// name, not its number, and so doesn't depend on where the room stands.
test("a row is called after the one that it comes from, and so are further rows around it", () => {
  const source = { data: [{ k: "items.1.code", v: "x" }], files: [] } as unknown as FormContent;
  const target = { keyMap: [{ key: "rooms.walls.kind" }] } as Template;
  const map = [{ sourceKey: "items.code", targetKey: "rooms.walls.kind" }];
  const { rowNames } = mergeForms([source], new Making({} as Template, target, { ...relation, map }));
  expect(rowNames).toEqual({ rooms: ["#0", "0:#1"], "rooms.0:#1.walls": ["0:#1"] });
});

test("rows of one material become one, also where its list has got short values since, or a cell was emptied", () => {
  const sources = [
    { "lines.0.material": "Cotton", "lines.0.colour": "", "lines.0.pieces": 5 },
    { "lines.0.material": "10", "lines.0.material-display": "Cotton", "lines.0.pieces": 7 },
  ];
  // The first document holds the material's name as the value, the second a short value with the
  // name as its text: the texts are what has to match. An emptied colour equals a missing one. The
  // row takes the short value together with its text, and 5 + 7 pieces.
  const primaryKeys = ["lines.material", "lines.colour"];
  const rules = [{ operation: Const.MERGE_RULES_SUM, operationKey: "lines.pieces", primaryKeys }];
  const keys = ["material", "material-display", "colour", "pieces"].map((key) => `lines.${key}`);
  expect(Object.fromEntries(merge(sources, { rules }, keys))).toEqual({
    "lines.0.material": "10",
    "lines.0.material-display": "Cotton",
    "lines.0.colour": "",
    "lines.0.pieces": 12,
  });
});

// An emptied field has its entry under the plain key, "shades", whereas the map and the target
// know just "shades._" and "colours._". Both ways have to find it, with the map and without.
test("that the choices of a field were emptied goes where they go, though it lies under another key", () => {
  const keys = ["colours._", "colours._-display"];
  const map = [{ sourceKey: "shades._", targetKey: "colours._" }];
  expect(merge([{ shades: "" }], { map }, keys)).toEqual([["colours", ""]]);
  expect(merge([{ colours: "" }], {}, keys)).toEqual([["colours", ""]]);
});

test("where each document is made from the one before, the names of rows stay short and different", () => {
  const target = { keyMap: [{ key: "items.code" }] } as Template;
  const data = ["x", "y"].map((v, row) => ({ k: `items.${row}.code`, v }));
  let made = { data, files: [], rowNames: { items: ["first", "second"] } } as unknown as FormContent;
  // Each round takes the names that the last one has made. Two more characters a round would come
  // to over 200 in the end, far beyond the limit below. Cutting names short mustn't make the two
  // equal either.
  for (let day = 0; day < 100; day += 1)
    made = { ...made, ...mergeForms([made], new Making(target, target, relation)) };
  const names = made.rowNames?.items ?? [];
  expect(new Set(names).size).toBe(2);
  expect(Math.max(...names.map((name) => name.length))).toBeLessThan(60);
});

test("thousands of long keys hold nobody up", () => {
  // What is stored beside a field has a key with a hyphen and an ending, so each of these has 980
  // places where an ending could begin. No time is measured: a merge that tries them all against
  // the other keys would run into the time limit of the test.
  const keys = Array.from({ length: 4000 }, (_, number) => "-".repeat(980) + number);
  expect(merge([Object.fromEntries(keys.map((key) => [key, 1]))], {}, keys)).toHaveLength(keys.length);
});
