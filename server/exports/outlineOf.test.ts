/*
 * Checks the blocks that outlineOf makes of a document, mostly for one field at a time. A helper
 * builds a template with two fields around the given values, wraps it as an ExportedForm over a
 * small fake access and returns the outline. The tests then look for a block among the results or
 * take one by its position. They cover what is cut, what empty fields leave on paper, and how
 * values, repeated fields and tables read.
 */
import { afterEach, expect, test } from "vitest";
import { separators } from "../../src/base/numbers/numberFormat.ts";
import type { Repeater } from "../../src/base/templates/KeyMapRow.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { Form } from "../records/Form.ts";
import { ExportedForm } from "./ExportedForm.ts";
import { outlineOf } from "./outlineOf.ts";

afterEach(() => {
  // The separators are one object that all tests share; without this, the decimal comma that a
  // test sets would stay for those after it.
  Object.assign(separators, { decimal: ".", thousands: "," });
});

/** What a document prints that has values in the first of two fields, "a". */
function print(
  xtype: string,
  values: Record<string, unknown>,
  settings = {},
  repeaters: Repeater[] = [],
  rowNames = {},
) {
  const second = { xtype: "textfield", key: "b", fieldLabel: "b" };
  const items = [{ xtype, key: "a", fieldLabel: "a", ...settings }, second];
  const listReference = { type: "user", listId: "points" };
  const choices = [{ key: "a._", listReference }, { key: "a._-display" }];
  // The reference at "a.mp" lets a size chart name its points from the list. Only a tag field gets
  // the rows for several choices, with a "-display" row beside the key.
  const keyMap = [{ key: "a.mp", listReference }, ...(xtype === "vexo-tagfield" ? choices : [])];
  const pages = [{ xtype: "page", items }];
  const template = { name: "T", pages, keyMap, repeaters, files: [], attachments: [] };
  const points = { valueField: true, items: [{ t: "Chest width", v: "ch" }] };
  const content = {
    templateId: "t",
    tags: [],
    files: [],
    data: Object.entries(values).map(([k, v]) => ({ k, v })),
    rowNames,
  };
  // Holds just the members given here, and the cast hides that from the type checker: code that
  // comes to read another one needs it added. Any listId gives the same list, any templateId the
  // same template.
  const access = {
    caller: { tenant: {}, tenantId: "c" },
    store: { templates: { get: () => template }, lists: { get: () => points } },
    forDevice: () => content,
    restrictionOf: () => undefined,
  } as unknown as FormAccess;
  return outlineOf(new ExportedForm(access, { content, attachments: [] } as unknown as Form));
}

const end = { kind: "text", text: "This print ends here: the document is too long for one." };

test("a sheet with one long row and many empty ones is cut, and says where", () => {
  // The only row with cells is the last, far beyond the rows that are printed. The note must still
  // count its 60000 columns, so the width can't be taken from the printed rows alone.
  const rows = [...Array(60_000).fill([]), Array(60_000).fill("x")];
  const [, table, ...notes] = print("flextable", { a: JSON.stringify(rows) });
  expect(table).toMatchObject({ kind: "table" });
  expect(notes).toEqual([
    { kind: "text", text: "Only 100 of 60000 columns are printed." },
    { kind: "text", text: expect.stringMatching(/^Only the first \d{3} rows are printed.$/) },
    end,
  ]);
});

test("an endless text is cut", () => {
  const [value, note] = print("textarea", { a: "word ".repeat(500_000) });
  expect(value).toMatchObject({ label: "a", text: expect.stringMatching(/ … \(cut\)$/) });
  expect(note).toEqual(end);
});

// The matrix table keeps one numbered row because measurementsOf plans for at least one position
// even when nothing is stored: "1" is its place and "" its label.
test.each([
  ["canvas", { kind: "frame", label: "a", width: 380, height: 285 }],
  ["photofield", { kind: "value", label: "a", text: "" }],
  ["flextable", { kind: "table", heads: Array(3).fill(""), rows: Array(2).fill(Array(3).fill("")) }],
  ["matrixtable", { kind: "table", rows: [["1", ""]] }],
])("an empty %s has its place on paper", (xtype, place) => {
  expect(print(xtype, {})).toContainEqual(expect.objectContaining(place));
});

test.each([
  ["dynamicpanel", { items: [{ xtype: "textfield", key: "v", fieldLabel: "v", value: "OK" }] }, 0],
  ["table", { columns: [{ xtype: "gridcol", key: "v", text: "v" }] }, 1],
])("the rows that were added to a %s are on paper, whatever they hold", (xtype, settings, begun) => {
  // Counts rows in either form: a table has them in its block, while each row of a panel shows as
  // a value labelled "v".
  const rowsWith = (a: string[]) =>
    print(xtype, {}, settings, [], { a }).reduce((count, block) => {
      if (block.kind === "table") return count + block.rows.length;
      return count + Number(block.kind === "value" && block.label === "v");
    }, 0);
  // The names that begin with "~" make the difference: with two of them three rows are printed,
  // without them only as many as the case gives in begun.
  const [first, added, ...places] = ["#0", "~n#1", "n#2", "n#3"];
  expect([rowsWith([first, added, added, ...places]), rowsWith([first, ...places])]).toEqual([3, begun]);
});

const buttons = ["Passed", "Failed"].map((boxLabel) => ({
  xtype: "radio",
  key: boxLabel.toLowerCase(),
  keyName: boxLabel,
  boxLabel,
}));
// A field's preset value counts only while nothing is stored: with no entry "EN 71" is printed,
// but a stored empty text stays empty. A chosen item reads by its name in the list, "Chest width"
// for "ch", unless a proposedName is set.
test.each([
  ["radiogroup", { a: "Failed" }, { items: buttons }, "○\u00a0Passed   ●\u00a0Failed"],
  [
    "radiogroup",
    {},
    { items: [{ ...buttons[0], checked: true }, buttons[1]] },
    "●\u00a0Passed   ○\u00a0Failed",
  ],
  ["checkboxgroup", {}, { items: [{ xtype: "checkbox", fieldLabel: "Organic" }] }, "Organic ☐"],
  ["timefield", { a: "9:05" }, {}, "09:05"],
  ["textfield", {}, { value: "EN 71" }, "EN 71"],
  ["textfield", { a: "" }, { value: "EN 71" }, ""],
  ["vexo-tagfield", {}, { value: "ch" }, "Chest width"],
  ["vexo-tagfield", {}, { value: "ch", proposedName: "Chest" }, "Chest"],
  ["displayfield", { a: true }, {}, "true"],
  ["textfield", { a: "Pound", "a-display": "Milligram" }, {}, "Pound"], // a list before
  ["checkbox", { a: "No" }, {}, "☐\u00a0"], // a text before
])("a %s with %j reads as on the screen", (xtype, values, settings, text) => {
  expect(print(xtype, values, settings)).toContainEqual({ kind: "value", label: "a", text });
});

test("a text field repeats several chosen items as one text", () => {
  // The second item has no display name, so its own value "Waist" is what joins "Chest" in the
  // text.
  const chosen = { "a.0._": "ch", "a.0._-display": "Chest", "a.1._": "Waist" };
  const printed = print("vexo-tagfield", chosen, {}, [{ from: "a", to: ["b"] }]);
  expect(printed).toContainEqual({ kind: "value", label: "b", text: "Chest, Waist" });
});

test("a field of several choices repeats a single one by its name", () => {
  // The name must come from "b-display": the list would give "Chest width" for the same value.
  const chosen = { b: "ch", "b-display": "Chest" };
  const printed = print("vexo-tagfield", chosen, {}, [{ from: "b", to: ["a"] }]);
  expect(printed).toContainEqual({ kind: "value", label: "a", text: "Chest" });
});

test("a column of numbers that was one of texts has the totals of the screen", () => {
  const columns = [{ xtype: "numbercol", key: "n", summaryType: "average" }];
  // The comma in "1,5" has to be read as a decimal mark although it separates thousands here: (1.5
  // + 10 + 2) / 3 is 4.50, while 15 in its place would give 9.
  const [table] = print("table", { "a.0.n": "1,5", "a.1.n": "10", "a.2.n": 2 }, { columns });
  expect(table).toMatchObject({ rows: [["1.50"], ["10.00"], ["2.00"]], totals: ["4.50"] });
});

test("the code on paper is the one on the screen, whichever decimal mark its reader uses", () => {
  // A reader with a decimal comma sees 1234.5 written differently, but the code must hold the same
  // text for everyone.
  Object.assign(separators, { decimal: ",", thousands: "." });
  expect(print("vexo-qrcode", { a: 1234.5 })).toContainEqual({ kind: "code", text: "1234.5" });
});

test("a size chart names its points as the screen does, and keeps the place of a piece that wasn't measured", () => {
  // Only the measurement at index 1 is stored. The gap at index 0 prints as a dash, so 0.5 still
  // reads as the second piece.
  const size = { "a.0.sizes.0.name": "M", "a.0.sizes.0.measurements.1._": 0.5 };
  const [, table] = print("measurementtable", { "a.0.mp": "ch", ...size });
  expect(table).toMatchObject({ rows: [["", "Chest width", "", "", "—; 0.5"]] });
});

test("a measure in inches stays in one piece on paper", () => {
  // In sixteenths or finer, 18.5 is 18 1/2 and 18.375 is 18 3/8; spaces that don't break hold the
  // whole number and its fraction together, and only the spec and the measured values are on
  // separate lines.
  const size = { "a.0.sizes.0.name": "M", "a.0.sizes.0.spec": 18.5, "a.0.sizes.0.measurements.0._": 18.375 };
  const [, table] = print("measurementtable", size, { format: "imperial" });
  expect(table).toMatchObject({ rows: [["", "", "", "", "Spec\u00a018\u00a01/2\n18\u00a03/8"]] });
});

test("chemical tests are counted in the order of their methods, as on the screen", () => {
  // "ISO 2" comes before "ISO 10" since numbers within the text are compared as numbers, and the
  // empty method comes last. P0 and P3 share a method and keep their stored order. Places are
  // counted after sorting, so P3 becomes 2.
  const methods = ["ISO 2", "", "ISO 10", "ISO 2"];
  const rows = methods.map((method, row) => [`a.${row}.method`, method]);
  const names = methods.map((_, row) => [`a.${row}.parameter`, `P${row}`]);
  const [, table] = print("chemicaltesttable", Object.fromEntries([...rows, ...names]));
  const cells = table.kind === "table" ? table.rows.map(([place, , parameter]) => place + parameter) : [];
  expect(cells).toEqual(["1P0", "2P3", "3P2", "4P1"]);
});
