/*
 * Opens small forms from component settings, data and template rules, then types, pastes, filters
 * or calculates and compares what the document holds. The `stored` helper flushes the form's
 * values before it reads the document, so each call also moves pending work on. Tests in which one
 * change causes another call it several times for that reason. Time comes from a manual clock, so
 * delays and midnights pass when a test advances it. Separators and mocks are shared by the tests
 * and put back after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { AppMath } from "../../base/calculation/AppMath";
import { ManualClock, setClock } from "../../base/dates/clock";
import { formatDate } from "../../base/dates/formatDate";
import { separators } from "../../base/numbers/numberFormat";
import { Account } from "../../core/session/Account";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import type { BaseField } from "../../ui/fields/BaseField";
import type { ComboBox } from "../../ui/fields/ComboBox";
import type { Tag } from "../../ui/fields/Tag";
import type { CellSelection } from "../../ui/grid/selection/CellSelection";
import { UI } from "../../ui/UI";
import type { DynamicPages } from "../controls/rows/DynamicPages";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
import type { Table } from "../controls/tables/Table";
import type { TableRow } from "../controls/tables/TableRow";
import { ExitCheck } from "./ExitCheck";
import { openTestForm } from "./testing/openTestForm";

/**
 * One clock serves all tests and keeps the days that earlier ones have advanced. Dates that have
 * to be "today" are therefore taken from clock.now().
 */
const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => {
  setClock();
  vi.restoreAllMocks();
  // Tests change this shared object in place. Without the reset, those that come after a test with
  // a decimal comma would read and write numbers its way.
  Object.assign(separators, { decimal: ".", thousands: "," });
});

function open(...given: Parameters<typeof openTestForm>) {
  const opened = openTestForm(...given);
  const stored = () => {
    opened.form.values.flush();
    // Becomes a plain object from key to value, so the order of the records doesn't matter in
    // comparisons.
    return Object.fromEntries(opened.document.data.map(({ k, v }) => [k, v]));
  };
  return { ...opened, stored };
}

/**
 * The two differ in nothing but upper and lower case, so a search that ignores case finds both.
 */
const units = [{ t: "mW" }, { t: "MW" }];
/**
 * The settings are spread last, so a caller can replace the items as well as add to them.
 */
const panelOf = (key: string, settings = {}) => ({
  xtype: "dynamicpanel",
  key,
  items: [{ xtype: "container", itemId: `_${key}`, items: [{ xtype: "textfield", key: "name" }] }],
  ...settings,
});

test("what fields of other types have left is shown as formulas and totals read it", () => {
  const columns = [
    { xtype: "numbercol", key: "mass", summaryType: "average" },
    { xtype: "checkcol", key: "done" },
  ];
  const components = [
    { xtype: "numberfield", key: "mean" },
    { xtype: "checkbox", key: "passed" },
    { xtype: "datefield", key: "day" },
    { xtype: "timefield", key: "time" },
    { xtype: "textfield", key: "unit" },
    { xtype: "textfield", key: "verdict" },
    { xtype: "table", key: "t", columns },
  ];
  // The values are such as fields of another type could have stored: numbers as text with a comma,
  // "No" for a checkbox, a bare "10" for a date and a time.
  const { find, stored } = open(components, {
    data: {
      ...{ "t.0.mass": "1,5", "t.1.mass": "10", "t.2.mass": 2, "t.0.done": "No" },
      ...{
        passed: "No",
        day: "10",
        time: "10",
        "time-display": "Ten",
        unit: "MG",
        "unit-display": "Milligram",
      },
    },
    template: {
      calculations: [
        { display: "{mean}", formula: "avg({t.mass})" },
        { display: "{verdict}", formula: "{passed} ? 'Pass' : 'Fail'" },
      ],
    },
  });
  const table = find<Table>("t");
  const [row] = table.source.records;
  // "1,5" is read as 1.5 although the decimal separator is a point here. "No" is no value for a
  // check column and gives null, whereas the checkbox below makes false of it.
  expect([table.getCellValue("t.0.mass"), table.columnOf("done")?.read(row)]).toEqual([1.5, null]);
  const values = ["passed", "day", "time"].map((key) => find<BaseField>(key).getValue());
  expect(values).toEqual([false, null, "10:00"]);
  // The average is (1.5 + 10 + 2) / 3 = 4.5, for the formula as for the column's summary. The
  // verdict is "Fail" because "No" counts as false; as a mere text that isn't empty it would count
  // as true.
  expect(stored()).toMatchObject({ mean: 4.5, "t-mass-average": 4.5, verdict: "Fail" });

  // "Milligram" was the text of "MG", so it has to go along with that value.
  find<BaseField>("unit").setValue("Pound");
  expect(stored()).toMatchObject({ unit: "Pound" });
  expect(stored()).not.toHaveProperty("unit-display");
});

test("with a decimal comma, a row of all kinds of cells comes back from the clipboard as it was", () => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  const columns = [
    { xtype: "numbercol", key: "mass", decimalPrecision: 3 },
    { xtype: "shortcutcol" },
    { xtype: "datecol", key: "day" },
    { xtype: "timecol", key: "time", format: "g:i A" },
    { xtype: "listcol", key: "unit", editor: { items: units } },
    { xtype: "checkcol", key: "done" },
  ];
  // The keys stand in the order of the columns, which the copied line below relies on. The
  // shortcut column has no value and no place in that line.
  const cells = Object.entries({ mass: 1.234, day: "2026-03-04", time: "14:30", unit: "MW", done: true });
  const rowAt = (row: number) => Object.fromEntries(cells.map(([key, value]) => [`t.${row}.${key}`, value]));
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, rows: 3, columns }], {
    data: rowAt(0),
  });
  const { grid, source } = find<Table>("t");
  const selection = grid.selection as CellSelection<TableRow>;
  const pasteInto = (row: number, text: string) => {
    selection.selectCell(source.records[row], grid.columns.shown[0]);
    grid.clipboard.putCellData(text);
  };
  selection.select(source.records[0]);
  const copy = grid.clipboard.getCellData();
  // Date and time are copied in the form in which they are stored, not as "2:30 PM", which the
  // column shows. The number has the comma.
  expect(copy).toBe("1,234\t2026-03-04\t14:30\tMW\ttrue");
  pasteInto(1, copy);
  // The same values in other spellings give the same row. The line break at the end doesn't count
  // as a further row.
  pasteInto(2, "1,234\t04 Mar 2026\t2:30:00 PM\tMW\tTRUE\r\n");
  expect(stored()).toEqual({ ...rowAt(0), ...rowAt(1), ...rowAt(2) });

  // Read strictly by the separators set above, "1.234" would be 1234, since the point separates
  // thousands. It is expected to stay 1.234.
  pasteInto(2, "1.234\t04.03.2026");
  expect([stored()["t.2.mass"], stored()["t.2.day"]]).toEqual([1.234, "2026-03-04"]);
  // The first text has to clear the date that the row held. JavaScript's own Date would turn 30
  // February into 2 March, so impossible days mustn't simply roll over.
  for (const text of ["2026-02-30", "30 Feb 2026", "foo 1"]) {
    pasteInto(2, `1.234\t${text}`);
    // The key is given in an array because toHaveProperty would split a plain string at its points
    // and look for nested objects.
    expect(stored()).not.toHaveProperty(["t.2.day"]);
  }
});

test("an order that is pasted over itself keeps its amounts: what the sheet leaves empty follows from the rest", () => {
  const columns = ["pieces", "price", "amount"].map((key) => ({
    xtype: "numbercol",
    key,
    decimalPrecision: 2,
  }));
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, rows: 2, columns }], {
    template: { calculations: [{ display: "{t.amount}", formula: "{t.pieces} * {t.price}" }] },
  });
  const { clipboard } = find<Table>("t").grid;
  const amounts = () => [stored()["t.0.amount"], stored()["t.1.amount"]];
  // Each line ends in a tab, so its amount is pasted as empty. The third text changes a price: the
  // second row goes from 3 * 2 = 6 to 3 * 4 = 12, and the first stays at 10 * 5 = 50.
  for (const text of ["10\t5\t\n3\t2\t", "10\t5\t\n3\t2\t", "10\t5\t\n3\t4\t"]) clipboard.putCellData(text);
  expect(amounts()).toEqual([50, 12]);
  // An amount that the sheet does contain wins over the formula: 45 stays although 10 * 5 is 50.
  clipboard.putCellData("10\t5\t45");
  expect(amounts()).toEqual([45, 12]);
});

test("with a decimal comma, a formula's number has one wherever it is shown as text", () => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  const places = [
    { xtype: "combo", key: "size" },
    { xtype: "table", key: "t", columns: [{ xtype: "listcol", key: "size" }] },
    { xtype: "dynamicpages", key: "rooms", items: [{ xtype: "page", caption: "Room {size}", items: [] }] },
  ];
  const { find } = open(places, { data: { size: 1.5, "t.0.size": 1.5 } });
  const table = find<Table>("t");
  const rooms = find<DynamicPages>("rooms");
  // The three places turn the number into text in their own ways: the field's text, the column's
  // toText and the caption of a tab.
  expect([
    find<ComboBox>("size").text,
    table.grid.columns.shown[0].settings.toText?.(1.5, table.source.records[0]),
    rooms.tabTextOf(rooms.children[0]),
  ]).toEqual(["1,5", "1,5", "Room 1,5"]);
});

test("after midnight, all rows of a table and all rules go by the new day once something is entered", async () => {
  const columns = ["due", "left"].map((key) => ({ xtype: "gridcol", key }));
  const calculations = [{ display: "{t.left}", formula: "{t.due} == now() ? 'today' : 'past'" }];
  const until = formatDate(new Date(clock.now()), "Y-m-d");
  // The rule becomes true on the day after the test's first one, so the field is still shown in
  // the first pass of the loop and hidden in the second.
  const conditionalStyles = [{ rule: `now() > '${until}'`, fields: ["result"], config: { hidden: true } }];
  const components = [
    { xtype: "textfield", key: "result" },
    { xtype: "table", key: "t", rows: 2, columns },
  ];
  const { find, stored } = open(components, { template: { calculations, conditionalStyles } });
  for (const row of [0, 1]) {
    find<Table>("t").setCellValue(`t.${row}.due`, formatDate(new Date(clock.now()), "Y-m-d"));
    expect(stored()).toMatchObject({ [`t.${row}.left`]: "today" });
    expect(find("result").hidden).toBe(row === 1);
    await clock.advance(24 * 3_600_000);
  }
  // The entry in row 1 on the second day has turned row 0 to "past". The clock has since moved to
  // a third day, but nothing was entered then, so row 1 still says "today".
  expect(stored()).toMatchObject({ "t.0.left": "past", "t.1.left": "today" });
});

test.each([
  { target: "left", config: { readOnly: true } },
  { target: "left", config: { disabled: true } },
  { target: "_rows", config: { hidden: true } },
  { target: "rows.", config: { hidden: true } },
])(
  "a rule locks or hides $target with $config when it is left, not while somebody types in it",
  async ({ target, config }) => {
    const left = { xtype: "numberfield", key: "left" };
    // Apart from `left` itself, the targets are things around the field in the panel's first row.
    // Hiding them hides that field with them.
    const field = target === "left" ? "left" : "rows.0.left";
    // The first rule filters the grades by the number. At "1" a single item is left for a required
    // list, so another field changes in the middle of the typing.
    const conditionalStyles = [
      { rule: `{${field}}`, fields: ["grade"], config: { filterValue: null } },
      { rule: `{${field}} > 0 && {${field}} < 5`, fields: [target], config },
    ];
    const records = [{ t: "Low", f: "1" }];
    const grade = { xtype: "combo", key: "grade", allowBlank: false, store: { records } }; // changes meanwhile
    const components = [left, grade, { ...panelOf("rows"), items: [{ xtype: "container", items: [left] }] }];
    const template = { conditionalStyles };
    const { find, form, stored } = open([{ xtype: "container", itemId: "_rows", items: components }], {
      template,
    });
    const typed = find<BaseField>(field);
    const isOpen = () => !(typed.isReadOnly || typed.isDisabled || typed.isHidden);
    typed.enter();
    // "1" already fulfils the second rule, as it lies between 0 and 5, and "12" doesn't. Half a
    // second passes after each, so that a delayed check would have had its chance to lock the
    // field.
    for (const text of ["1", "12"]) {
      typed.enterText(text);
      await clock.advance(500);
      expect(isOpen()).toBe(true);
    }
    typed.enterText("1.5");
    typed.leave();
    // 1.5 fulfils the rule again, and now that the field has been left, the rule takes effect.
    expect([stored()[field], isOpen()]).toEqual([1.5, false]);
    // undefined means that nothing was objected to; a refusal gives false.
    expect(new ExitCheck(form).run()).toBeUndefined();
  },
);

test("after midnight, a document is checked by the new day, although nothing was entered", async () => {
  const until = formatDate(new Date(clock.now()), "Y-m-d");
  const conditionalStyles = [
    { rule: `now() > '${until}'`, fields: ["reason"], config: { allowBlank: false } },
  ];
  const { form } = open([{ xtype: "textfield", key: "reason" }], { template: { conditionalStyles } });
  // On the first day now() equals the date in the rule, so the empty field isn't required yet.
  expect(new ExitCheck(form).run({ submits: true })).toBeUndefined();
  await clock.advance(24 * 3_600_000);
  // No value has changed that could have set the rule off. The check itself has to go by the new
  // date.
  expect(new ExitCheck(form).run({ submits: true })).toBe(false);
});

test("a total of texts is the same for everybody, also where others have written them with a decimal comma", () => {
  const columns = [{ xtype: "gridcol", key: "share", summaryType: "sum" }];
  const data = { "t.0.share": "1,5", "t.1.share": "2,25", "t-share-sum": 3.75 };
  const { find, stored } = open([{ xtype: "table", key: "t", columns }], { data });
  // The stored total, 1.5 + 2.25 = 3.75, is confirmed, and the texts with a comma stay as others
  // wrote them.
  expect(stored()).toEqual(data);
  find<Table>("t").setCellValue("t.1.share", "3.5");
  // The text with a comma and the new one with a point add up to 1.5 + 3.5 = 5.
  expect(stored()).toMatchObject({ "t-share-sum": 5 });
});

test("pasted texts that are no values of their columns, or lie beyond limits or the table, are told", () => {
  const ghost = vi.spyOn(UI, "keptMsg");
  const columns = [
    { xtype: "numbercol", key: "mass", maxValue: 100 },
    { xtype: "datecol", key: "day" },
    { xtype: "checkcol", key: "done" },
  ];
  const data = { "t.0.mass": 5, "t.0.done": true };
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, columns }], { data });
  // 500 is above the limit, there is no month 13, "FALSCH" is neither true nor false here, and "x"
  // lies beyond the third column. The lines "1" and "2" lie below the only row, while the one with
  // just a tab is empty and isn't counted.
  find<Table>("t").grid.clipboard.putCellData("500\t04.13.2026\tFALSCH\tx\n1\n2\n\t\n");
  // Texts that are refused leave their cells empty. The 5 and the tick from before are gone, too.
  expect(stored()).toEqual({});
  expect(ghost).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/ 2 rows and 1 column .*500.*04\.13\.2026/),
  );
});

test.each([
  [{ xtype: "gridcol", editor: { regex: "^[A-Z]+$" } }, "ab", "AB"],
  [{ xtype: "gridcol", editor: { vtype: "email" } }, "ann", "ann@vexo.example "],
  [{ xtype: "listcol", editor: { regex: "^[A-Z]+$" } }, "ab", "AB"],
  [{ xtype: "numbercol", minValue: 2 }, "1", "2"],
  [{ xtype: "datecol", editor: { minValue: "2026-01-01" } }, "2025-12-31", "2026-01-01"],
  [{ xtype: "timecol", editor: { maxValue: "17:00" } }, "17:01", "17:00"],
])("what can't be typed into %j can't be pasted either", (column, wrong, right) => {
  const { find, stored } = open([
    { xtype: "table", key: "t", clipboard: true, columns: [{ ...column, key: "a" }] },
  ]);
  const { clipboard } = find<Table>("t").grid;
  clipboard.putCellData(wrong);
  // Each cell starts out empty, so an empty document shows that the wrong text was refused.
  expect(stored()).toEqual({});
  clipboard.putCellData(right);
  // The value is made a string because the number column stores 2, not "2". The e-mail address is
  // pasted with a space behind it, which has to be gone.
  expect(String(stored()["t.0.a"])).toBe(right.trim());
});

// Accents, case and spaces at the end don't count. "mw" would fit both "mW" and "MW", so none is
// taken, and the "MW" that was there goes as well.
test.each([
  ["delta", { "t.0.unit": "Délta" }],
  ["mw", {}],
  ["kwh ", { "t.0.unit": "kWh" }],
])("%s, pasted into a list, is its only item that reads alike", (text, expected) => {
  const items = [...units, { t: "kWh" }, { t: "Délta" }];
  const columns = [{ xtype: "listcol", key: "unit", editor: { items, forceSelection: true } }];
  const data = { "t.0.unit": "MW" };
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, columns }], { data });
  find<Table>("t").grid.clipboard.putCellData(text);
  expect(stored()).toEqual(expected);
});

test("a list's items that aren't offered can't be pasted: those of another part, or chosen in another row", () => {
  const items = ["Red", "Pink", "Blue"].map((t) => ({ t, f: t === "Blue" ? "cold" : "warm" }));
  // The filter leaves Red and Pink, and filterUnique lets each be chosen in one row only. Blue is
  // thus refused for its part, and a second Red for being taken.
  const editor = { items, forceSelection: true, filterValue: "warm", filterUnique: true };
  const columns = [{ xtype: "listcol", key: "a", editor }];
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, rows: 3, columns }]);
  const { clipboard } = find<Table>("t").grid;
  const pasted = (text: string) => {
    clipboard.putCellData(text);
    return [0, 1, 2].map((row) => stored()[`t.${row}.a`]);
  };
  expect(pasted("Blue\nRed\nRed")).toEqual([undefined, "Red", undefined]);
  expect(pasted("Red\nPink\nPink")).toEqual(["Red", "Pink", undefined]);
  // The rows swap their colours. Each new value was still held by the other row before the paste,
  // so uniqueness has to be judged by what the paste leaves behind.
  expect(pasted("Pink\nRed")).toEqual(["Pink", "Red", undefined]);
});

test("a list that other cells of the row narrow takes what it offers once those are pasted; the rest is told", () => {
  const ghost = vi.spyOn(UI, "keptMsg");
  const listOf = (key: string, ...items: object[]) => ({
    xtype: "listcol",
    key,
    editor: { items, valueField: "v", forceSelection: true },
  });
  // Each list is filtered by the value in the column before it. "Other" exists twice and means "1"
  // under Cutting and "2" under Sewing, so its value is known once the area is.
  const columns = [
    listOf("area", { t: "Cutting", v: "C" }, { t: "Sewing", v: "S" }),
    listOf(
      "task",
      { t: "Knife", v: "K", f: "C" },
      { t: "Other", v: "1", f: "C" },
      { t: "Other", v: "2", f: "S" },
    ),
    listOf("cause", { t: "Blunt", v: "B", f: "K" }, { t: "Thread", v: "T", f: "2" }),
  ];
  const conditionalStyles = [
    { rule: "{t.area}", fields: ["t.task"], config: { filterValue: null } },
    { rule: "{t.task}", fields: ["t.cause"], config: { filterValue: null } },
  ];
  const template = { conditionalStyles };
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, columns }], { template });
  const { clipboard } = find<Table>("t").grid;
  const pasted = (text: string) => {
    ghost.mockClear();
    clipboard.putCellData(text);
    // Cells without a value become empty between the commas: "S,," is an area without task and
    // cause.
    const cells = ["area", "task", "cause"].map((key) => stored()[`t.0.${key}`]).join();
    // The message is HTML, so its quotation marks are escaped. What stands between them is the
    // text that was refused.
    return [cells, ...ghost.mock.calls.map(([message]) => /&quot;(.*)&quot;/.exec(message)?.[1])];
  };
  // Sewing makes "Other" the value "2", and "2" is the filter under which Thread is offered. All
  // three cells have to be settled from left to right.
  expect(pasted("Sewing\tOther\tThread")).toEqual(["S,2,T"]);
  expect(pasted("Cutting\tKnife\tBlunt")).toEqual(["C,K,B"]);
  // Knife belongs to Cutting. With the task refused, the cause left from the paste before goes
  // too, although this text has no third cell.
  expect(pasted("Sewing\tKnife")).toEqual(["S,,", "Knife"]);
  expect(pasted("Sewing\tOther\tBlunt")).toEqual(["S,2,", "Blunt"]);
  expect(pasted("Cutting\tKnife\tThread")).toEqual(["C,K,", "Thread"]);
});

test("a new row comes after the selected cell", () => {
  const columns = [{ xtype: "gridcol", key: "name" }];
  const data = { "t.0.name": "a", "t.1.name": "b" };
  const { find, stored } = open([{ xtype: "table", key: "t", clipboard: true, columns }], { data });
  const table = find<Table>("t");
  table.grid.selection.selectCell?.(table.source.records[0], table.grid.columns.shown[0]);
  table.addRows();
  // The empty row takes position 1 and stores nothing itself; it shows in "b" having moved from
  // row 1 to row 2.
  expect(stored()).toEqual({ "t.0.name": "a", "t.2.name": "b" });
});

// Typing "mw" takes the first item that fits when case is ignored, whereas pasting the same text
// into a list with forceSelection takes none.
test.each([
  ["combo", { store: { records: units } }, "MW", "MW"],
  ["combo", { store: { records: units } }, "mw", "mW"],
  ["timefield", { format: "g:i A" }, "2:30 pm", "14:30"],
  ["timefield", { format: "g:i A" }, "12:07 AM", "00:07"],
  ["vexo-fractionfield", {}, "1 1/2", 1.5],
])("a %s with %o reads %s", (xtype, settings, text, value) => {
  const { find, stored } = open([{ xtype, key: "a", ...settings }]);
  const field = find<BaseField>("a");
  field.enterText(text);
  field.keyDown({ key: "Enter" } as KeyboardEvent);
  field.flush();
  expect(stored()).toEqual({ a: value });
});

test("a key too many and its removal leave the minutes that a time field doesn't show", () => {
  const { find, stored } = open([{ xtype: "timefield", key: "a", format: "H" }], { data: { a: "14:37" } });
  // The field shows 14:37 as "14". Once the extra colon is gone the text is what it was at first,
  // so it mustn't be read afresh as 14:00.
  for (const text of ["14:", "14"]) find<BaseField>("a").enterText(text);
  find<BaseField>("a").flush();
  expect(stored()).toEqual({ a: "14:37" });
});

// Texts that are numbers are added as numbers, so '1' and '2' give 3 and not "12". The null counts
// as an entry of the average: 6 / 3 = 2. '10' beats '9', which as mere text would be greater, and
// the result stays a text.
test.each([
  ["sum(['1', '2'])", 3],
  ["avg(['1', null, '5'])", 2],
  ["max(['9', '10'])", "10"],
  ["min(['2026-03-04', '2025-12-31'])", "2025-12-31"],
])("%s is %s", (formula, result) => {
  expect(AppMath.eval(formula)).toBe(result);
});

const fromDataView = {
  itemId: "_part",
  key: "part",
  dataListT: "name",
  dataListV: "no",
  forceSelection: true,
};
/**
 * The key is the itemId of the field, which is how the list and the field find each other.
 */
const lists = [{ key: "_part", type: "dataview", listId: "parts" }];

/** Returns what lets the list arrive. */
function holdListBack(): () => Promise<void> {
  let arrive = () => {};
  // A promise runs its executor at once, so `arrive` is the real function before anything can call
  // it. The list stays pending until then.
  const rows = new Promise<{ no: string; name: string }[]>((resolve) => {
    arrive = () => resolve([{ no: "A1", name: "Bolt" }]);
  });
  // The session counts as logged in and the overview of the lists fails, so that the rows come
  // from the promise above and no request is needed.
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  vi.spyOn(DataViewLists, "getAvailableLists").mockRejectedValue(new Error("Not now."));
  vi.spyOn(DataViewLists, "getListItems").mockReturnValue(rows);
  return async () => {
    arrive();
    await clock.advance(10);
  };
}

test.each([
  ["Bolt", true, { part: "A1", "part-display": "Bolt" }],
  ["Anything", false, {}],
])("%s, typed while the list is loading, is checked when it arrives", async (text, isValid, data) => {
  const arrive = holdListBack();
  const { find, stored } = open([{ xtype: "combo", ...fromDataView }], { template: { lists } });
  const field = find<ComboBox>("part");
  field.enter();
  field.enterText(text);
  field.leave();
  // Before the list is there, neither text can be judged. Both leave the field invalid and the
  // document empty.
  expect([field.isValid(), stored()]).toEqual([false, {}]);
  await arrive();
  // "Bolt" turns into the item's value A1, with the name beside it. "Anything" stays visible in
  // the field for the user to correct, but isn't stored.
  expect([field.isValid(), field.text, stored()]).toEqual([isValid, text, data]);
});

test.each([
  ["combo", { part: "Z9", "part-display": "Rivet" }],
  ["vexo-tagfield", { "part.0._": "Z9", "part.0._-display": "Rivet" }],
])("a %s keeps a value that its list no longer holds, with its text", async (xtype, data) => {
  const arrive = holdListBack();
  const { find, stored } = open([{ xtype, ...fromDataView }], { template: { lists }, data });
  find("part").set({ forceSelection: true });
  await arrive();
  // The list that arrives holds nothing but A1, so the name for Z9 can come only from what the
  // document has stored beside it.
  expect([find<ComboBox>("part").textOf("Z9"), stored()]).toEqual(["Rivet", data]);
});

test("tags outside the filter that a form opens with stay, until the user changes the filter", () => {
  const items = [
    { t: "Red", f: "warm" },
    { t: "Blue", f: "cold" },
  ];
  // "Old" is no item at all, and Blue is outside the filter "warm". Opening the form mustn't take
  // either of them away.
  const data = { tone: "warm", "tags.0._": "Old", "tags.1._": "Blue" };
  const conditionalStyles = [{ rule: "{tone}", fields: ["_tags"], config: { filterValue: null } }];
  const tags = {
    xtype: "vexo-tagfield",
    key: "tags",
    itemId: "_tags",
    forceSelection: true,
    store: { records: items },
  };
  const { find, stored } = open([{ xtype: "textfield", key: "tone" }, tags], {
    data,
    template: { conditionalStyles },
  });
  expect(stored()).toEqual(data);
  find<BaseField>("tone").setValue("cold");
  // Under "cold" Blue is offered and stays, moving up to row 0 because "Old" has gone.
  expect(stored()).toEqual({ tone: "cold", "tags.0._": "Blue" });
});

test("a formula's result is the one choice of a field that takes several, in each row by itself", () => {
  const store = {
    records: [
      { t: "Linen", v: "li" },
      { t: "Wool", v: "wo" },
    ],
  };
  const fields = [
    { xtype: "textfield", key: "code" },
    { xtype: "vexo-tagfield", key: "fibers", valueField: "v", store },
  ];
  const components = [
    ...fields,
    { xtype: "dynamicpanel", key: "d", items: [{ xtype: "container", items: fields }] },
  ];
  // Gives one formula for the fields outside the panel and one for those in its rows. The part
  // "._" names the value of a tag.
  const calculations = ["", "d."].map((row) => ({ formula: `{${row}code}`, display: `{${row}fibers._}` }));
  const choice = (row: string, _: string, name: string) => ({
    [`${row}fibers.0._`]: _,
    [`${row}fibers.0._-display`]: name,
  });
  // Row 1 of the panel has a choice but no code. Its formula has nothing to go by, so changes
  // elsewhere have to leave the choice alone.
  const byHand = choice("d.1.", "wo", "Wool");
  const second = { "fibers.1._": "wo", "fibers.1._-display": "Wool" };
  const data = { code: "li", "d.0.code": "wo", ...choice("", "li", "Linen"), ...second, ...byHand };
  const { find, stored } = open(components, { data, template: { calculations } });
  find<BaseField>("code").setValue("wo");
  find<BaseField>("d.0.code").setValue("li");
  // Outside the panel, both former tags give way to the single result, Wool. Row 0 gets Linen from
  // its own code.
  expect(stored()).toEqual({
    ...{ code: "wo", ...choice("", "wo", "Wool"), "d.0.code": "li" },
    ...{ ...choice("d.0.", "li", "Linen"), ...byHand },
  });
  expect(find<Tag>("fibers").rows).toEqual([{ _: "wo", "_-display": "Wool" }]);
  // An empty result is no choice: the last tag goes, and the rows of the panel keep theirs.
  find<BaseField>("code").setValue("");
  expect([stored(), find<Tag>("fibers").rows]).toEqual([
    { "d.0.code": "li", ...choice("d.0.", "li", "Linen"), ...byHand },
    [],
  ]);
});

// The second column is how a formula names the value, the third how the document does. A tag field
// has a row number there, which the formula leaves out.
test.each([
  ["combo", "", ""],
  ["vexo-tagfield", "._", ".0._"],
])(
  "a %s has the item that a formula gives when the document is opened, with its name",
  (xtype, place, choice) => {
    const items = [
      { t: "Linen", v: "li" },
      { t: "Wool", v: "wo" },
    ];
    const fields = [
      { xtype: "textfield", key: "code" },
      { xtype, key: "fiber", valueField: "v", store: { records: items } },
    ];
    const components = [...fields, panelOf("d", { items: [{ xtype: "container", items: fields }] })];
    const calculations = ["", "d."].map((row) => ({
      formula: `{${row}code}`,
      display: `{${row}fiber${place}}`,
    }));
    const dataWith = (value: string, name: string) =>
      Object.fromEntries(
        ["", "d.0."].flatMap((row) => [
          [`${row}code`, "wo"],
          [`${row}fiber${choice}`, value],
          [`${row}fiber${choice}-display`, name],
        ]),
      );
    // The document opens with the code of Wool but the choice and name of Linen. Both have to be
    // put right without any entry, in the panel's row as well.
    const { stored } = open(components, { data: dataWith("li", "Linen"), template: { calculations } });
    expect(stored()).toEqual(dataWith("wo", "Wool"));
  },
);

test("under a new filter, a tag goes whose value means another item there; one that stays gets its details", () => {
  // The values "1" and "9" occur in both countries. "1" means another town in each, while "9" is
  // called "Other" in both.
  const items = [
    { t: "Boston", v: "1", f: "US" },
    { t: "Other", v: "9", f: "US" },
    { t: "Berlin", v: "1", f: "DE" },
    { t: "Other", v: "9", f: "DE" },
  ];
  const conditionalStyles = [{ rule: "{land}", fields: ["towns"], config: { filterValue: null } }];
  const settings = { valueField: "v", forceSelection: true, saveFilterValue: true };
  const tags = { xtype: "vexo-tagfield", key: "towns", store: { records: items }, ...settings };
  const { find, stored } = open([{ xtype: "textfield", key: "land" }, tags], {
    template: { conditionalStyles },
  });
  const choose = (land: string) => {
    find<BaseField>("land").setValue(land);
    stored();
  };
  const tag = (row: number, value: string, text: string, filter: string) => ({
    [`towns.${row}._`]: value,
    [`towns.${row}._-display`]: text,
    [`towns.${row}._-filter`]: filter,
  });
  choose("DE");
  find<ComboBox>("towns").setValue(["1", "9"]);
  const both = { ...tag(0, "1", "Berlin", "DE"), ...tag(1, "9", "Other", "DE") };
  expect(stored()).toEqual({ land: "DE", ...both });
  // Without a country there is no filter that the tags could violate, so they stay, with "DE"
  // still noted beside them.
  choose("");
  expect(stored()).toEqual(both);
  choose("DE");
  expect(stored()).toEqual({ land: "DE", ...both });
  choose("US");
  // Under US the value "1" would be Boston, so Berlin goes. "Other" keeps its value and name, gets
  // the new filter noted and moves to row 0.
  expect(stored()).toEqual({ land: "US", ...tag(0, "9", "Other", "US") });
});

test("a required list takes the only item that its filter leaves, but not over what the document holds", () => {
  const items = [
    { t: "Red", f: "warm" },
    { t: "Blue", f: "cold" },
  ];
  const data = { tone: "warm", color: "Old" };
  const conditionalStyles = [{ rule: "{tone}", fields: ["color"], config: { filterValue: null } }];
  const list = { xtype: "combo", key: "color", allowBlank: false, store: { records: items } };
  const { find, stored } = open([{ xtype: "textfield", key: "tone" }, list], {
    data,
    template: { conditionalStyles },
  });
  // Red is the only item under "warm", but "Old" is already there and isn't replaced on opening.
  expect(stored()).toEqual(data);
  find<BaseField>("tone").setValue("cold");
  // The first flush lets the new filter reach the list. What the list then chooses is a change of
  // its own, which the next flush settles.
  stored();
  expect(stored()).toEqual({ tone: "cold", color: "Blue" });
});

test("where only the list counts, a choice goes when a new filter leaves it out", () => {
  const items = [
    { t: "Oslo", f: "NO" },
    { t: "Paris", f: "FR" },
    { t: "Lyon", f: "FR" },
  ];
  const conditionalStyles = [{ rule: "{land}", fields: ["town", "any"], config: { filterValue: null } }];
  const list = { xtype: "combo", allowBlank: false, store: { records: items } };
  // The lists differ in forceSelection alone, so any difference in the results comes from it.
  const fields = [
    { xtype: "textfield", key: "land" },
    { ...list, key: "town", forceSelection: true },
    { ...list, key: "any" },
  ];
  const data = { land: "FR", town: "Oslo", any: "Oslo" };
  const { find, stored } = open(fields, { data, template: { conditionalStyles } });
  const change = (land: string) => {
    find<BaseField>("land").setValue(land);
    stored();
    return stored();
  };
  expect(change("NO")).toEqual({ land: "NO", town: "Oslo", any: "Oslo" });
  expect(change("")).toEqual({ town: "Oslo", any: "Oslo" });
  // Oslo isn't offered under FR, so the strict list drops it and the other one keeps it. Two towns
  // are left, so the required list has no single item to take instead.
  expect(change("FR")).toEqual({ land: "FR", any: "Oslo" });
});

test("what was chosen by way of a choice goes and comes back with it, but stays while somebody changes that one", () => {
  const list = (key: string, ...records: object[]) => ({
    xtype: "combo",
    key,
    store: { records },
    forceSelection: true,
  });
  const fields = [
    list("area", { t: "Cutting" }, { t: "Sewing" }),
    list("task", { t: "Knife", f: "Cutting" }, { t: "Seam", f: "Sewing" }),
    list("cause", { t: "Blunt", f: "Knife" }, { t: "Thread", f: "Seam" }),
    list("remedy", { t: "Sharpen", f: "Blunt" }),
  ];
  const filter = (from: string, to: string) => ({
    rule: `{${from}}`,
    fields: [to],
    config: { filterValue: null },
  });
  // The rules form a chain from area to remedy, so a change of the area has to pass through three
  // filters.
  const conditionalStyles = [filter("area", "task"), filter("task", "cause"), filter("cause", "remedy")];
  const data = { area: "Cutting", task: "Knife", cause: "Blunt", remedy: "Sharpen" };
  const { find, stored } = open(fields, { data, template: { conditionalStyles } });
  const change = (key: string, value: string) => {
    find<BaseField>(key).setValue(value);
    for (const _ of fields) stored(); // each list follows the one before
    return stored();
  };
  // Seam is the only task left under Sewing, yet the result shows that it isn't chosen by itself.
  expect(change("area", "Sewing")).toEqual({ area: "Sewing" });
  // Going back to the former area brings back the task, and with it the cause and the remedy that
  // depended on it.
  expect(change("area", "Cutting")).toEqual(data);
  // An emptied task is taken for a change in progress, so cause and remedy wait for the next
  // choice. toEqual treats the undefined property as absent.
  expect(change("task", "")).toEqual({ ...data, task: undefined });
  expect(change("task", "Knife")).toEqual(data);
});

test.each([true, false])(
  "a letter too many in what lists are filtered by, and its removal, change no choice (optional: %s)",
  (allowBlank) => {
    // One letter more, "FRx", leads to a single other town, and two more lead to none. That covers
    // both a filter with a tempting replacement and an empty one.
    const records = [
      { t: "Paris", f: "FR" },
      { t: "Lyon", f: "FR" },
      { t: "Bern", f: "FRx" },
    ];
    const list = { store: { records }, forceSelection: true, allowBlank };
    const fields = [
      { xtype: "textfield", key: "land" },
      { ...list, xtype: "combo", key: "town" },
      { ...list, xtype: "vexo-tagfield", key: "towns" },
    ];
    const conditionalStyles = [{ rule: "{land}", fields: ["town", "towns"], config: { filterValue: null } }];
    const data = { land: "FR", town: "Lyon", "towns.0._": "Paris", "towns.1._": "Lyon" };
    const { find, stored } = open(fields, { data, template: { conditionalStyles } });
    const type = (land: string) => {
      find<BaseField>("land").setValue(land);
      stored();
      return stored();
    };
    // A required field takes the only item that there is.
    const only = allowBlank ? {} : { town: "Bern", "towns.0._": "Bern" };
    expect(type("FRx")).toEqual({ land: "FRx", ...only });
    // Bern was taken by the field itself for "FRx" and goes again as soon as the filter no longer
    // offers it.
    expect(type("FRxy")).toEqual({ land: "FRxy" });
    expect(type("FRx")).toEqual({ land: "FRx", ...only });
    expect(type("")).not.toMatchObject({ town: "Lyon" }); // chosen for another land
    // Back at "FR", the user's own choices return in their order, even after the steps through
    // other filters and an empty one.
    expect(type("FR")).toEqual(data);
    for (const key of ["town", "towns"]) find<BaseField>(key).setValue("Paris");
    type("NO");
    // The choice that comes back is the latest one for this land: Paris, not the Lyon that the
    // document began with.
    expect(type("FR")).toEqual({ land: "FR", town: "Paris", "towns.0._": "Paris" });
  },
);

test("what is stored beside a value follows it into another part of the list", () => {
  const items = [
    { t: "Other", f: "seams", cf: { grade: "minor" } },
    { t: "Other", f: "prints", cf: { grade: "major" } },
  ];
  const conditionalStyles = [{ rule: "{part}", fields: ["defect"], config: { filterValue: null } }];
  const list = { xtype: "combo", key: "defect", saveCustomFields: true, store: { records: items } };
  const { find, stored } = open([{ xtype: "textfield", key: "part" }, list], {
    data: { part: "prints" },
    template: { conditionalStyles },
  });
  // The record itself is picked, because the text "Other" fits both items and wouldn't say which
  // grade is meant.
  find<ComboBox>("defect").pick(items[1]);
  const gradeFor = (part: string) => {
    find<BaseField>("part").setValue(part);
    stored();
    return stored()["defect-grade"];
  };
  expect(stored()).toEqual({ part: "prints", defect: "Other", "defect-grade": "major" });
  // The seventh entry of the list is the sixth change: returning to "prints" finds that part's own
  // "Other" again and turns the grade from minor back to major.
  expect(["", "paint", "", "seams", "paint", "prints"].map(gradeFor)).toEqual([
    ...["major", "major", "major"], // a part without the item gives no other one
    ...["minor", "minor", "major"],
  ]);
});

test("a choice clears its list's own fields, not a field whose key begins like them", () => {
  // Blue has no fields of its own, so choosing it has nothing to write over "colour-code". The old
  // value has to be removed.
  const items = [{ t: "Red", cf: { code: "R" } }, { t: "Blue" }];
  const fields = [
    { xtype: "combo", key: "colour", saveCustomFields: true, store: { records: items } },
    { xtype: "textfield", key: "colour-note" },
  ];
  const { find, stored } = open(fields, {
    data: { colour: "Red", "colour-code": "R", "colour-note": "Faded" },
  });
  find<ComboBox>("colour").setValue("Blue");
  expect(stored()).toEqual({ colour: "Blue", "colour-note": "Faded" });
});

test("a choice leaves no text behind that was stored for the former one", () => {
  // "R" isn't in the list below, so its name and filter are known from the document alone and
  // would wrongly describe the next choice.
  const data = { colour: "R", "colour-display": "Red", "colour-filter": "warm" };
  const list = { xtype: "combo", key: "colour", store: { records: [{ t: "Blue" }] } };
  const { find, stored } = open([list], { data });
  find<ComboBox>("colour").setValue("Blue");
  expect(stored()).toEqual({ colour: "Blue" });
});

test("a repeater's target has one row when its source has lost its only one", () => {
  const { find } = open([panelOf("from"), panelOf("to")], {
    template: { repeaters: [{ from: "from", to: ["to"] }] },
  });
  // The source has a single row here, so this takes away its last one.
  find<DynamicPanel>("from").removeChild(0);
  expect(find("to").children).toHaveLength(1);
});

test("a box has one row again when the rule on its rows has ended", () => {
  // The null in the config stands for the value of the rule, so a count of 3 makes three rows.
  const conditionalStyles = [{ rule: "{count}", fields: ["rows"], config: { rows: null } }];
  const { find, stored } = open([{ xtype: "numberfield", key: "count" }, panelOf("rows")], {
    data: { count: 3 },
    template: { conditionalStyles },
  });
  expect(find("rows").children).toHaveLength(3);
  find<BaseField>("count").setValue(null);
  // An empty count ends the rule. The panel goes back to one row, not to none, and not one of the
  // former three leaves anything stored.
  expect([stored(), find("rows").children.length]).toEqual([{}, 1]);
});

test("a lock on a box doesn't reach the fields in it", () => {
  const fields = ["open", "closed"].map((key) => ({ xtype: "textfield", key }));
  // The fields `open` and `rows.name` are listed and `closed` isn't. The box around the first two
  // isn't listed either, and the panel is locked by its own setting.
  const accessRestriction = { keys: ["_page", "open", "rows", "rows.name"] };
  const { find } = open(
    [{ xtype: "panel", itemId: "_box", items: fields }, panelOf("rows", { readOnly: true })],
    {
      template: { accessRestriction },
    },
  );
  const locked = ["open", "closed", "rows", "rows.0.name"].filter((key) => find(key).isReadOnly);
  // `closed` is locked for itself and `rows` by readOnly. The field in the locked panel and the
  // one in the unlisted box stay open.
  expect(locked).toEqual(["closed", "rows"]);
});

test("the check at exit shows the tab that a fault lies on", () => {
  const page = { xtype: "page", items: [{ xtype: "textfield", key: "name", allowBlank: false }] };
  // The first page has its required name and the second hasn't, so the fault lies on a tab other
  // than the first.
  const { find, controller } = open([{ xtype: "dynamicpages", key: "rooms", rows: 2, items: [page] }], {
    data: { "rooms.0.name": "Hall" },
  });
  controller.beforeExit();
  expect(find<DynamicPages>("rooms").activePage).toBe(find("rooms.1."));
});

test("a refused Submit leads into the field that is wrong, a refused Exit only to it", () => {
  const { find, controller, panel } = open([{ xtype: "timefield", key: "time" }]);
  // There is no such time, so the text is refused and gives the check something to object to.
  find<BaseField>("time").enterText("25:99");
  controller.beforeExit();
  expect(panel.highlightComponent).toHaveBeenLastCalledWith(find("time"), { takesFocus: false });
  // The same fault is met twice. Just the second call submits, so takesFocus has to follow from
  // that and not from the fault.
  controller.beforeExit({ submits: true });
  expect(panel.highlightComponent).toHaveBeenLastCalledWith(find("time"), { takesFocus: true });
});
