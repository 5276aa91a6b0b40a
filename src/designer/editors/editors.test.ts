/*
 * Tests the editors of the designer through their controllers and helpers: formulas, rules and
 * styles, the title, default data and translations. Many tests build a template, give it to a
 * controller, act on its grid as a user would, and compare what the template then holds. What is
 * pasted or typed may reach the template later, so some tests await a microtask, poll, or advance
 * a manual clock. Lists, separators and the clock are shared state, which a test that changes it
 * puts back with onTestFinished. A call of template.load plays the part of another tab.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { separators } from "../../base/numbers/numberFormat";
import type { Entity } from "../../base/records/Entity";
import type { PageComponent } from "../../base/templates/PageComponent";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import { Lists } from "../../data/lists/Lists";
import type { GridModel } from "../../ui/grid/GridModel";
import { listenToUser, pageOf, templateOf } from "../testing/openDesigner";
import { CalculationsController } from "./calculations/CalculationsController";
import { DefaultDataController } from "./defaultData/DefaultDataController";
import { nextKeyOf, valueToStore } from "./defaultData/entries";
import { fieldChoices } from "./fieldList";
import { readFormula } from "./formulaDisplay";
import { missingAnswer } from "./missingAnswer";
import { ConditionalStylesController } from "./styles/ConditionalStylesController";
import { RulePropertiesController, type RulePropertiesInputs } from "./styles/RulePropertiesController";
import { targetsOf } from "./styles/ruleColumns";
import { TitleEditorController } from "./title/TitleEditorController";
import { TranslationsController } from "./translations/TranslationsController";

const field = (key: string, keyName?: string) => ({
  xtype: "textfield",
  key,
  keyName,
  fieldLabel: `Label ${key}`,
});

/** Two fields share a name, one is named as another's key, and one has no name. */
function makeTemplate(parts?: object) {
  // Among the targets of rules the button is plain r, without the key of its group, while the path
  // of its translation is g.r.
  const radios = {
    xtype: "radiogroup",
    key: "g",
    shallow: true,
    items: [{ xtype: "radio", key: "r", boxLabel: "Yes" }],
  };
  // The field in here has the key t.s and the name Rows.Size, and t.0.s in its first row. The
  // label has no key, so it is known by its item id.
  const rows = {
    xtype: "dynamicpanel",
    key: "t",
    keyName: "Rows",
    items: [field("s", "Size"), { xtype: "label", text: "123" }],
  };
  return templateOf(
    [pageOf([field("a", "Weight"), field("b", "Weight"), field("c", "a"), field("d"), rows, radios])],
    parts,
  );
}

/**
 * Enters a value in a cell. The row is a position among the rows as shown at that moment, so a
 * change that adds, removes or sorts rows shifts what the next call means.
 */
function change<R extends Entity>(grid: GridModel<R>, row: number, column: string, value: unknown): void {
  grid.editing.change(grid.rows.records[row], grid.columns.find(column)!, value);
}

// In the expected texts, brackets surround what is known and exclamation marks what is wrong.
// Braces and calls within quotes are plain text, and a quote or brace that is not closed is wrong.
// The last case is there because a plain object has an inherited "constructor", which must not
// pass for a function of formulas.
test.each([
  ["sum ({Weight}) + {Wieght}", "sum ([{Weight}]) + !{Wieght}!"],
  ["summe({t.0.s}, atLeastOne({a-}))", "!summe!([{t.0.s}], !atLeastOne!([{a-}]))"],
  [`'{x} no(' + "it's" + '`, `'{x} no(' + "it's" + !'!`],
  ["{a} + {b", "!{a} + {b!"],
  ["{a} * 1,19", "!{a} * 1,19!"],
  ["constructor(1)", "!constructor!(1)"],
])("the formula %s is marked as %s", (formula, marked) => {
  const pieces = readFormula(formula, makeTemplate());
  expect(
    pieces.map(({ text, look }) => (look === "known" ? `[${text}]` : look ? `!${text}!` : text)).join(""),
  ).toBe(marked);
});

test.each([
  ["Weight / 2", "Put available fields in braces"],
  ["{Wieght} / 2", '"Wieght" is none of the available fields'],
  ["summe({a})", 'no function "summe"'],
])("of the formula %s, its editor says what is wrong", (formula, said) => {
  // Pieces without a fault drop out, so this is the first fault in the order of the formula.
  const [fault] = readFormula(formula, makeTemplate()).flatMap((piece) => piece.fault ?? []);
  expect(fault).toContain(said);
});

// An answer counts by the name of a button, not by its label, and may stand on either side of the
// comparison. The field may be given by name, by key, or as "value", which means the fields in the
// last argument. Comparisons with other fields or with an empty text raise no complaint.
test.each([
  ["{Result} == 'No'", undefined],
  ["'not ok' != {g}", 'No radio button of "Result" has the name "not ok".'],
  ["value === 'Yes'", 'No radio button of "Result" has the name "Yes".'], // a button from before that has no name
  ["{Weight} == 'Yes' || {Result} == ''", undefined],
])("of the rule %s, its editor says: %s", (rule, said) => {
  const buttons = [{ boxLabel: "Yes" }, { boxLabel: "Nope", keyName: "No" }];
  const items = buttons.map((button, at) => ({ xtype: "radio", key: `r${at}`, ...button }));
  const group = { xtype: "radiogroup", key: "g", keyName: "Result", shallow: true, items };
  expect(missingAnswer(rule, templateOf([pageOf([field("a", "Weight"), group])]), ["g"])).toBe(said);
});

// The first variable is taken since a is the key of a field. Rows.Size is merely the name of one,
// whose key is t.s, so a variable may be called that.
test("a variable that would take the key of a field is marked as wrong", () => {
  const display = ["{a}", "{Rows.Size}", "{x}"];
  const calculations = display.map((each) => ({ type: "variable", display: each, formula: "1" }));
  const controller = new CalculationsController({ template: makeTemplate({ calculations }) });
  const rows = controller.grid.source.records;
  expect(rows.map((row) => controller.isTaken(row))).toEqual([true, false, false]);
});

test("no formula moves to another field by being shown and stored", async () => {
  const calculations = [
    { type: null, display: "{d}", formula: "{a} + {b} + {c} + {t.0.s} + {Rows.Size}" },
    { type: "variable", display: "{Rows.Size}", formula: "1" },
  ];
  const template = makeTemplate({ calculations });
  const { grid } = new CalculationsController({ template });
  // A key is shown as a name if that name leads back to it. Weight leads to a, so b keeps its key;
  // c is shown as {a}, its name. The key with a row number stays as it is, and {Rows.Size} is the
  // variable from the second row.
  expect(grid.rows.records[0].formula).toBe("{Weight} + {b} + {a} + {t.0.s} + {Rows.Size}");

  // Watched from here on, so that the single write expected below is that of the paste, although
  // it brings two rows.
  const writes = vi.spyOn(template, "set");
  grid.clipboard.putCellData('Field\t{Weight}\t"1 +\n2"\nVariable\t{x}\t{a}\n');
  await Promise.resolve();
  expect(writes).toHaveBeenCalledOnce();
  // The way back: {Weight} is stored as {a}, and a typed {a} as {c}, because c bears that name.
  // The older rows come out unchanged, though their formulas were shown differently, and the
  // quoted cell keeps its line break.
  expect(template.calculations).toEqual([
    ...calculations,
    { type: null, display: "{a}", formula: "1 +\n2" },
    { type: "variable", display: "{x}", formula: "{c}" },
  ]);
});

test("fields without a name are offered as the form calls them", () => {
  const colours = { xtype: "vexo-tagfield", key: "c", fieldLabel: "Colours" };
  // The tag field stores its value under c._ and offers its display text as a choice of its own.
  // The last field has neither name nor label, so its type has to serve.
  const template = templateOf([pageOf([field("a", "Weight"), colours, { xtype: "textfield", key: "t" }])]);
  expect(fieldChoices(template).map(({ labelled }) => labelled)).toEqual([
    "Weight (a)",
    "Colours (c._)",
    "Colours-display (c._-display)",
    "Text (t)",
  ]);
});

test("the title takes dropped fields by name, or by key where no name leads to them", () => {
  const template = makeTemplate({ fileTpl: "{b}" });
  const editor = new TitleEditorController({ template });
  // Setting a pattern to what it already shows must not count as a change.
  editor.setPattern("fileTpl", editor.fileTpl);
  expect(template.dirty).toBe(false);
  const rows = editor.availableFields.rows.records;
  for (const key of ["a", "b", "d"])
    editor.addField("titleTpl", rows.find(({ dataKey }) => dataKey === key)!);
  editor.setPattern("fileTpl", "");
  // The title is shown with names and stored with keys: b shares its name with a, and d has none,
  // so both stand there by key. An emptied pattern is stored as null.
  expect([editor.titleTpl, template.titleTpl, template.fileTpl]).toEqual([
    "{Weight}{b}{d}",
    "{a}{b}{d}",
    null,
  ]);
});

test("style and settings go to the rule that they were opened for", async () => {
  const rule = (formula: string) => ({ rule: formula, fields: ["a"], style: {}, config: { hidden: true } });
  const template = makeTemplate({ conditionalStyles: [rule("1"), rule("{a}")] });
  const editor = new ConditionalStylesController({ template });
  // In place of opening a window, the inputs go straight to the controller of the properties,
  // which is then edited as the user would do it.
  vi.spyOn(editor, "open").mockImplementation(async (_alias, ...[inputs]) => {
    const { grid } = new RulePropertiesController(inputs as RulePropertiesInputs);
    // Null takes a setting away, here "hidden", whereas false and 0 are values to be kept. A
    // ticked is_null stores an explicit null, and unticking it again leaves nothing behind.
    change(grid, 0, "value", null);
    change(grid, 4, "value", false);
    change(grid, 7, "value", 0);
    for (const [row, isTicked] of [
      [5, true],
      [6, true],
      [6, false],
    ] as const)
      change(grid, row, "is_null", isTicked);
    return undefined;
  });
  // Both rules are selected, yet the edit has to reach just the one that editProperties was called
  // with.
  editor.grid.selection.select(editor.grid.rows.records);
  await editor.editProperties(editor.grid.rows.records[1], "config");
  expect(template.conditionalStyles).toEqual([
    rule("1"),
    { ...rule("{a}"), config: { readOnly: false, rows: 0, filterValue: null } },
  ]);
  change(editor.grid, 0, "fields", ["Rows.Size", "Rows", "t.", "later"]);
  // Names are stored as keys, Rows.Size as t.s. Entries that lead to no field stay as they were
  // typed.
  expect(template.conditionalStyles[0].fields).toEqual(["t.s", "t", "t.", "later"]);
  expect(
    targetsOf(template)
      .slice(4)
      .map(({ description }) => description),
  ).toEqual(["Label d (d)", "Rows (t)", "Rows.Size (t.s)", "123 (_label)", "Radio Group (g)", "Yes (r)"]);
});

// A text becomes a number or boolean where it reads as one, unless it is to be kept as text. A
// single space gives 0, as it does in Number, and an empty text gives null. "TRUE" stays text
// because of its capitals. The number with 20 digits stays text too, since a JavaScript number
// could not hold it exactly.
test.each([
  ["007", false, 7],
  ["007", true, "007"],
  [" ", false, 0],
  ["", true, null],
  ["TRUE", false, "TRUE"],
  ["true", false, true],
  [true, true, "true"],
  ["0x1F", false, 31],
  ["12345678901234567890", false, "12345678901234567890"],
  ["Infinity", false, "Infinity"],
])("the default value %j (as text: %s) is stored as %j", (v, forceString, stored) => {
  expect(valueToStore({ v, forceString })).toBe(stored);
});

test("a default with a decimal comma is a number for a number field only", async () => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  onTestFinished(() => void Object.assign(separators, { decimal: ".", thousands: "," }));
  const template = makeTemplate({ defaultData: [{ name: "One", data: [] }] });
  // Turns the field in the rows into a number field, while a stays a text field. The key map is
  // replaced by a copy instead of being changed in place.
  template.set({
    keyMap: template.keyMap.map((row) => (row.key === "t.s" ? { ...row, type: "number" } : row)),
  });
  const editor = new DefaultDataController({ template });
  editor.sets.selection.select(editor.sets.rows.records[0]);
  editor.addItem("t.s");
  editor.entries.clipboard.putCellData("t.0.s\t2,5\nt.1.s\t2.125\na\t2,5");
  // The entries are sorted by key, so a comes first and keeps "2,5" as text. In the number field,
  // "2,5" is 2.5, and the dot in "2.125" separates thousands, which gives 2125.
  await expect.poll(() => template.defaultData[0].data.map(({ v }) => v)).toEqual(["2,5", 2.5, 2125]);
});

// Without a setting, two decimals are kept, so 1.236 becomes 1.24; with a precision of 0, 50.5 is
// rounded up to 51. The fraction field keeps three decimals here, as 1 3/8 is 1.375.
test.each([
  [{ decimalPrecision: 0 }, "50.5", 51],
  [{}, "1.236", 1.24],
  [{}, "7", 7],
  [{ xtype: "vexo-fractionfield" }, "1 3/8", 1.375],
])(
  "of a default value, a number field with %j keeps as much of %s as when it is typed",
  (settings, v, kept) => {
    const number = { xtype: "numberfield", key: "n", ...settings };
    const defaultData = [{ name: "One", data: [{ k: "n", v: null }] }];
    const template = templateOf([pageOf([number])], { defaultData });
    const editor = new DefaultDataController({ template });
    editor.sets.selection.select(editor.sets.rows.records[0]);
    change(editor.entries, 0, "v", v);
    expect(template.defaultData[0].data).toEqual([{ k: "n", v: kept }]);
  },
);

test("default data are added, pasted and copied, but never stored with a key twice", async () => {
  const { notices } = listenToUser();
  const template = makeTemplate({ defaultData: [{ name: "One", data: [{ k: "b", v: "12" }] }] });
  const editor = new DefaultDataController({ template });
  const { sets, entries } = editor;
  sets.selection.select(sets.rows.records[0]);
  // The field lies in a repeated panel, so its entry is made for a row. It then no longer counts
  // as missing, which the check below relies on.
  editor.addItem("t.s");
  editor.insertItem();
  expect(editor.missingFields.map(({ key }) => key)).not.toContain("t.s");
  // The cells are key, value and "Save as Text", so the 2 is stored as "2" and the others as
  // numbers.
  entries.clipboard.putCellData("t.0.s\t1\tfalse\nt.1.s\t2\ttrue\na\t3\tfalse");
  await Promise.resolve();
  const data = [
    { k: "a", v: 3 },
    { k: "b", v: "12" },
    { k: "t.0.s", v: 1 },
    { k: "t.1.s", v: "2" },
  ];
  // The first entry, a, would become a second b. The user is told, and the stored data keep a, as
  // the comparison after copySet shows.
  change(entries, 0, "k", "b");
  expect(notices).toHaveBeenLastCalledWith("Duplicate keys found:<br>b");
  editor.copySet();
  expect(template.defaultData).toEqual([
    { name: "One", data },
    { name: "One - Copy", data },
  ]);
  // The next row is counted for the same field under the same parent. Under t.1.s, rows 0 and 1
  // have a c, so 2 is free; row 5 belongs to t.0.s, and row 7 holds another field, cc.
  expect(nextKeyOf("t.1.s.0.c", ["t.0.s.5.c", "t.1.s.0.c", "t.1.s.1.c", "t.1.s.7.cc"])).toBe("t.1.s.2.c");
});

test("rows of default data close up when one is removed, and a typed number means the row", () => {
  const keys = ["c.0._", "c.1._", "t.0.a", "t.0.s", "t.1.s", "t.2.s"];
  // The values are the positions of the keys, 0 to 5, so that an entry can still be recognised
  // once its key has changed.
  const template = makeTemplate({ defaultData: [{ name: "One", data: keys.map((k, v) => ({ k, v })) }] });
  const editor = new DefaultDataController({ template });
  const { sets, entries } = editor;
  sets.selection.select(sets.rows.records[0]);
  const stored = () => template.defaultData[0].data.map(({ k, v }) => `${k} ${v}`);
  const remove = (key: string) => {
    entries.selection.select(entries.source.records.find(({ k }) => k === key)!);
    editor.removeItem();
    return stored();
  };
  // Row 0 of c is empty now, so the entry with the value 1 moves up from c.1._ to c.0._.
  expect(remove("c.0._")).toEqual(["c.0._ 1", "t.0.a 2", "t.0.s 3", "t.1.s 4", "t.2.s 5"]);
  // Nothing moves here, as t.0.a still holds row 0. With t.1.s gone, row 1 is empty, and t.2.s
  // takes its place.
  expect(remove("t.0.s")).toEqual(["c.0._ 1", "t.0.a 2", "t.1.s 4", "t.2.s 5"]);
  expect(remove("t.1.s")).toEqual(["c.0._ 1", "t.0.a 2", "t.1.s 5"]);
  const row = entries.rows.records.findIndex(({ k }) => k === "t.1.s");
  // A bare number as the key means the same field in that row: t.1.s becomes t.0.s, which was
  // freed above.
  change(entries, row, "k", "0");
  expect(stored()).toEqual(["c.0._ 1", "t.0.a 2", "t.0.s 5"]);
});

test("what a default value brings with it follows the value, unless it was entered itself", async () => {
  // Two items share the value NOR, so that a detail has to tell which of them is meant. The text
  // "7" looks like a number but has to stay text.
  const items = [
    { id: "1", t: "Lotus", v: "LOT", f: "VN", cf: { city: "Da Nang" } },
    { id: "2", t: "7", v: "NOR", cf: { city: "Bergen" } },
    { id: "3", t: "Fjord", v: "NOR", f: "NO", cf: { city: "Oslo" } },
  ];
  Lists.loadData([{ id: "l", listId: "l", valueField: true, customFields: [{ name: "city" }], items }]);
  onTestFinished(() => Lists.reset());
  const combo = { ...field("s"), xtype: "combo", saveCustomFields: true };
  // The display text differs from the "Lotus" of the list, as if the user had entered it.
  const lotus = { s: "LOT", "s-city": "Da Nang", "s-display": "Lotus Ltd.", "s-filter": "VN" };
  const entries = (values: object) => Object.entries(values).map(([k, v]) => ({ k, v }));
  // The key s-note looks like a detail of s, but it is a field of its own and must survive
  // whatever happens to s.
  const template = templateOf([pageOf([combo, field("s-note")])], {
    lists: [{ key: "_s", listId: "l", type: "user" }],
    defaultData: [{ name: "One", data: entries({ ...lotus, "s-note": "Ours" }) }],
  });
  const editor = new DefaultDataController({ template });
  const grid = editor.entries;
  editor.sets.selection.select(editor.sets.rows.records[0]);
  const stored = () => Object.fromEntries(template.defaultData[0].data.map(({ k, v }) => [k, v]));
  const enter = (k: string, v: string) => {
    const row = grid.rows.records.findIndex((each) => each.k === k);
    change(grid, row, "v", v);
    return stored();
  };
  const note = { "s-note": "Ours" };
  // Nothing tells the two items apart yet, so the first one is taken. It has no filter value, so
  // the old one goes.
  expect(enter("s", "NOR")).toEqual({ s: "NOR", "s-city": "Bergen", "s-display": "7", ...note });
  expect(enter("s-display", "Nordvik")).toMatchObject({ s: "NOR", "s-display": "Nordvik" });
  const fjord = { s: "NOR", "s-city": "Oslo", "s-display": "Fjord", "s-filter": "NO" };
  // "Fjord" is the text of the other item with this value, so city and filter value follow it.
  // "Nordvik" before it named no item and was simply kept.
  expect(enter("s-display", "Fjord")).toEqual({ ...fjord, ...note });
  // A value that the list does not have is stored alone, without the details of the one before.
  expect(enter("s", "Unlisted")).toEqual({ s: "Unlisted", ...note });
  expect(enter("s", "NOR")).toHaveProperty("s-display");
  grid.selection.select(grid.rows.records.find(({ k }) => k === "s")!);
  editor.removeItem();
  expect(stored()).toEqual(note);
  // The pasted display text stays, and the city and filter value that were not pasted are filled
  // in from the list.
  grid.clipboard.putCellData("s\tLOT\ns-display\tLotus Ltd.");
  await expect.poll(stored).toEqual({ ...lotus, ...note });
});

// A typed value or text that the list knows is stored with the type that the item has: "007" stays
// text, and "12" becomes the number of the data view. An 8 is in no item, so it is converted like
// any other default value and has no details.
test.each([
  ["user", "sizes", "007", { s: "007", "s-display": "Small" }],
  ["user", "sizes", "Small", { s: "007", "s-display": "Small" }],
  ["user", "sizes", "8", { s: 8 }],
  ["default", "aql_pct", "1.0", { s: "1.0" }],
  ["dataview", "parts", "12", { s: 12, "s-display": "Bolt", "s-size": 3 }],
])("a default value for a %s list is stored as its field stores it", (type, listId, typed, stored) => {
  Lists.loadData([
    { id: "l", listId: "sizes", valueField: true, items: [{ id: "1", t: "Small", v: "007" }] },
  ]);
  const fields = [{ name: "size", type: "number" }];
  DataViewLists.loadData([{ dataViewId: "parts", fields, items: [{ no: 12, name: "Bolt", size: 3 }] }]);
  onTestFinished(() => {
    Lists.reset();
    DataViewLists.reset();
  });
  // dataListT and dataListV say which fields of the data view hold the text and the value: Bolt
  // and 12 for its one item.
  const combo = { ...field("s"), xtype: "combo", saveCustomFields: true, dataListT: "name", dataListV: "no" };
  const template = templateOf([pageOf([combo])], {
    lists: [{ key: "_s", listId, type }],
    defaultData: [{ name: "One", data: [{ k: "s", v: null }] }],
  });
  const editor = new DefaultDataController({ template });
  editor.sets.selection.select(editor.sets.rows.records[0]);
  change(editor.entries, 0, "v", typed);
  expect(Object.fromEntries(template.defaultData[0].data.map(({ k, v }) => [k, v]))).toEqual(stored);
});

test("a default value chooses the radio button of its label, whether that has a name or not", () => {
  const items = ["Good", "Bad"].map((boxLabel) => ({ xtype: "radio", key: boxLabel, boxLabel }));
  // The second group has the same labels but other keys, Good2 and Bad2, and the names G and B.
  const named = items.map((button) => ({ ...button, key: `${button.key}2`, keyName: button.key[0] }));
  const groupOf = (key: string, buttons: PageComponent[]) => ({
    xtype: "radiogroup",
    key,
    shallow: true,
    items: buttons,
  });
  const data = [
    { k: "Bad", v: true },
    { k: "g", v: null },
    { k: "h", v: null },
  ];
  const template = templateOf([pageOf([groupOf("g", items), groupOf("h", named)])], {
    defaultData: [{ name: "One", data }],
  });
  const { sets, entries } = new DefaultDataController({ template });
  sets.selection.select(sets.rows.records[0]);
  // Row 2 is changed before row 1, because the choice in g replaces entries and would shift the
  // rows below it.
  for (const row of [2, 1]) change(entries, row, "v", "good");
  // A button without a name is stored as true under its own key, and the other button of its group
  // goes. A named one is stored by its name under the key of the group. The typed "good" finds the
  // label despite its small letter.
  expect(template.defaultData[0].data).toEqual([
    { k: "Good", v: true },
    { k: "h", v: "G" },
  ]);
});

test("sets of default data have names, and all differ", async () => {
  const template = makeTemplate({ defaultData: ["", "Silk", "Silk"].map((name) => ({ name, data: [] })) });
  const editor = new DefaultDataController({ template });
  const { sets } = editor;
  // An empty name is replaced by a numbered one, and the second Silk gets a number added.
  expect(sets.rows.records.map(({ name }) => name)).toEqual(["Set 1", "Silk", "Silk (2)"]);
  await editor.addSet();
  expect(sets.editing.edit?.record.name).toBe("Set 4");
  sets.editing.edit?.field.setValue("Silk");
  // A name that is in use is refused and the edit stays open, so the next value goes into the same
  // edit.
  expect(sets.editing.complete()).toBe(false);
  sets.editing.edit?.field.setValue("Wool");
  expect(sets.editing.complete()).toBe(true);
  expect(template.defaultData.map(({ name }) => name)).toEqual(["Set 1", "Silk", "Silk (2)", "Wool"]);
});

test("translations are stored after a pause, and at once when the window closes", async () => {
  const clock = new ManualClock();
  // The clock has to be replaced before the controller starts to measure its pause, or advancing
  // it below would have no effect.
  setClock(clock);
  onTestFinished(() => setClock());
  const { notices } = listenToUser();
  const fr = [
    { k: "b", tr: { fieldLabel: "Poids" } },
    { k: "gone", tr: { text: "Parti" } },
  ];
  const template = makeTemplate({ translations: { fr } });
  const editor = new TranslationsController({ template });
  const { grid } = editor;
  // The text that has a translation comes first. The entry for "gone" belongs to nothing in the
  // template and is not listed.
  expect(grid.rows.records.map(({ path }) => path).join(" ")).toBe(
    "b|fieldLabel a|fieldLabel c|fieldLabel d|fieldLabel t.s|fieldLabel g.r|boxLabel _page|caption",
  );

  editor.selectLanguages({ ...editor.trMenuSelection, de: true });
  // With German switched on, a pasted row holds the path, the original text, the French and the
  // German one. The second row has an unknown path and is reported, while the first is still
  // taken.
  grid.clipboard.putCellData("g.r|boxLabel\tYes\tOui\tJa\nx|title\tNo\tNon\tNein");
  expect(notices).toHaveBeenCalledWith("Some records wasn't parsed");
  // The pause is 300 milliseconds: nothing is stored after 299, and all of it one later.
  await clock.advance(299);
  expect(template.dirty).toBe(false);
  await clock.advance(1);
  expect(template.translations.fr).toEqual([fr[0], { k: "g.r", tr: { boxLabel: "Oui" } }]);

  // Switching French off takes its translations out of what is stored. The clock is not advanced
  // after this, so it is close that has to write the changes.
  editor.selectLanguages({ ...editor.trMenuSelection, fr: false });
  change(grid, 1, "tr-de", "Gewicht");
  await editor.close();
  expect(template.translations).toEqual({
    de: [
      { k: "a", tr: { fieldLabel: "Gewicht" } },
      { k: "g.r", tr: { boxLabel: "Ja" } },
    ],
  });
});

test("what another tab stores while an editor is open stays, and so does what is being typed here", async () => {
  const formula = (display: string) => ({ type: null, display, formula: "1" });
  const rule = (text: string) => ({ rule: text, fields: ["a"], style: {}, config: {} });
  const set = (name: string) => ({ name, data: [] });
  const german = (...keys: string[]) => ({ de: keys.map((k) => ({ k, tr: { fieldLabel: "x" } })) });
  const template = makeTemplate({
    calculations: [formula("{a}")],
    conditionalStyles: [rule("1")],
    defaultData: [set("One")],
    translations: german("a"),
  });
  const { grid: formulas } = new CalculationsController({ template });
  const { grid: rules } = new ConditionalStylesController({ template });
  const { sets } = new DefaultDataController({ template });
  const texts = new TranslationsController({ template });
  // This edit is left open while the other tab stores, so it has to find its row again afterwards.
  formulas.editing.start(formulas.rows.records[0], formulas.columns.find("formula")!);

  // The other tab puts a new entry before each formula, rule and set, so an edit that went by the
  // old position would hit the wrong one.
  template.load({
    calculations: [formula("{b}"), formula("{a}")],
    conditionalStyles: [rule("2"), rule("1")],
    defaultData: [set("Two"), set("One")],
    translations: german("a", "b"),
  });
  formulas.editing.edit?.field.setValue("3");
  formulas.editing.complete();
  change(rules, 1, "rule", "3");
  change(sets, 1, "name", "Three");
  // The third row is c, since a and b both have a German text by now.
  change(texts.grid, 2, "tr-de", "y");
  await texts.close();

  expect(template.calculations).toEqual([formula("{b}"), { ...formula("{a}"), formula: "3" }]);
  expect(template.conditionalStyles).toEqual([rule("2"), rule("3")]);
  expect(template.defaultData).toEqual([set("Two"), set("Three")]);
  expect(template.translations.de).toEqual([...german("a", "b").de, { k: "c", tr: { fieldLabel: "y" } }]);
});

test("what is entered for a row that another tab changes goes to that row", async () => {
  const { notices } = listenToUser();
  const rule = (text: string, config: object) => ({ rule: text, fields: ["a"], style: {}, config });
  const set = (...data: object[]) => ({ name: "One", data });
  const template = makeTemplate({
    conditionalStyles: [rule("1", {})],
    defaultData: [set({ k: "a", v: 1 }, { k: "b", v: 2 })],
  });
  const editor = new ConditionalStylesController({ template });
  const { sets, entries } = new DefaultDataController({ template });
  const { grid } = editor;
  // Kept outside the mock, so that the window can be used after the other tab has changed its
  // rule.
  let window: RulePropertiesController | undefined;
  vi.spyOn(editor, "open").mockImplementation(async (_alias, ...[inputs]) => {
    window = new RulePropertiesController(inputs as RulePropertiesInputs);
    return undefined;
  });
  await editor.editProperties(grid.rows.records[0], "config");
  grid.editing.start(grid.rows.records[0], grid.columns.find("rule")!);
  sets.selection.select(sets.rows.records[0]);
  entries.editing.start(entries.rows.records[0], entries.columns.find("v")!);

  // Changes the very rule and value that are being edited here: the rule's text and settings, and
  // the value of a.
  template.load({
    conditionalStyles: [rule("2", { rows: 2 })],
    defaultData: [set({ k: "a", v: 2 }, { k: "b", v: 2 })],
  });
  grid.editing.edit?.field.setValue("3");
  grid.editing.complete();
  change(window!.grid, 3, "value", "Enter...");
  entries.editing.edit?.field.setValue("3");
  entries.editing.complete();
  expect(window!.grid.rows.records[7].value).toBe(2);
  // What was typed here wins for the text of the rule, and the settings of both sides are joined:
  // two rows from the other tab, the empty text from this window.
  expect(template.conditionalStyles).toEqual([rule("3", { rows: 2, emptyText: "Enter..." })]);
  expect(template.defaultData).toEqual([set({ k: "a", v: 3 }, { k: "b", v: 2 })]);

  template.commit(); // stored on the device
  template.load({ conditionalStyles: [] });
  expect(notices).toHaveBeenLastCalledWith("This rule was deleted in another tab.");
  // With its rule gone, the window has nothing left to edit and has to end by itself.
  await expect.poll(() => window!.ended.aborted).toBe(true);
});

test("a set of default data that another tab changes stays selected, and takes more values", () => {
  const template = makeTemplate({ defaultData: [{ name: "One", data: [] }] });
  const editor = new DefaultDataController({ template });
  editor.sets.selection.select(editor.sets.rows.records[0]);
  // The set arrives as a new object, so the selection must be carried over to it. Otherwise b
  // would be added to the old data, and the value of a would be lost.
  template.load({ defaultData: [{ name: "One", data: [{ k: "a", v: 1 }] }] });
  editor.addItem("b");
  expect(template.defaultData[0].data).toEqual([
    { k: "a", v: 1 },
    { k: "b", v: null },
  ]);
});
