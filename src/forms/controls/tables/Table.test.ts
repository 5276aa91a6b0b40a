/*
 * Drives a table as a user would, through its editors, clipboard, selection and buttons, and
 * compares what the document stores with what the cells show. Two orders matter throughout: the
 * source records stand in the order of the document, which gives the keys their row numbers, while
 * the rows of the grid are sorted and filtered. Time stands still until a test advances the clock,
 * and questions are answered with yes unless a test says otherwise.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import type { PageComponent } from "../../../base/templates/PageComponent";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { DateField } from "../../../ui/fields/DateField";
import type { CellSelection } from "../../../ui/grid/selection/CellSelection";
import { UI } from "../../../ui/UI";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { ActionButton } from "../buttons/ActionButton";
import type { Table } from "./Table";

const clock = new ManualClock();
/**
 * The spy is shared by the tests, so its calls and answers are reset before each one. Otherwise
 * the counts of questions would add up.
 */
const confirm = vi.spyOn(UI, "confirmWarning");
beforeEach(() => {
  setClock(clock);
  confirm.mockReset().mockResolvedValue(true);
});
afterEach(() => setClock());

const name = { xtype: "gridcol", key: "name" };
const qty = { xtype: "numbercol", key: "qty", summaryType: "sum" };

interface Given {
  table?: object;
  data?: Record<string, unknown>;
  template?: object;
  others?: PageComponent[];
  mode?: "enabled" | "disabled";
}

/**
 * Opens a form with one table and returns it with short ways to read and change it. Given settings
 * replace the usual ones whole: a test that names columns loses both name and qty unless it lists
 * them again.
 */
function open({ table: settings, data, template, others = [], mode }: Given = {}) {
  const described: PageComponent = { xtype: "table", key: "tbl", columns: [name, qty], ...settings };
  const form = openTestForm([described, ...others], { data, template, mode });
  const table = form.find<Table>("tbl");
  const { grid, source } = table;
  return {
    ...form,
    table,
    grid,
    stored: () => Object.fromEntries(form.document.data.map(({ k, v }) => [k, v])),
    // Read in the order of the document, whatever the grid is sorted by or hides.
    cells: (key: string) => source.records.map((row) => row.get(key)),
    // Read in the order shown, and as text: rows that a filter hides are missing here.
    texts: (key: string) => grid.rows.records.map((row) => column(table, key).textOf(row)),
    // The row number is that of the document, too. The result is false when the table refuses the
    // change.
    edit: (row: number, key: string, value: unknown) =>
      grid.editing.change(source.records[row], column(table, key), value),
  };
}

function column({ grid }: Table, key: string) {
  return grid.columns.find(key)!;
}

/**
 * Gives the first value to row 0 and so on: names("b", "a") makes tbl.0.name "b" and tbl.1.name
 * "a".
 */
const names = (...values: string[]) =>
  Object.fromEntries(values.map((value, row) => [`tbl.${row}.name`, value]));

// The data can ask for more rows than the settings: a value in row 3 makes 4 rows, though 2 are
// set. A table that says nothing begins with one row, but an explicit 0 is kept.
test.each([
  [{ rows: 2 }, { "tbl.3.qty": 4 }, 4],
  [{ rows: 3 }, {}, 3],
  [{ rows: 0 }, {}, 0],
  [{}, {}, 1],
])("with %o and %o it begins with %i rows", (table, data, count) => {
  expect(open({ table, data }).table.rowCount).toBe(count);
});

test("a changed cell is stored under its place in the document, with what its column adds up to", () => {
  const { edit, stored, table, grid } = open({ data: names("b", "a"), table: { rows: 3 } });
  grid.sort(column(table, "name"));
  grid.filters.set(column(table, "name"), "like", "b");
  // The grid is sorted and shows just the row "b", yet the edits go to rows 0 and 2 of the
  // document. The typed "4" is stored as a number, and the sum 3 + 4 = 7 includes the row that the
  // filter hides.
  edit(0, "qty", 3);
  edit(2, "qty", "4");
  expect(stored()).toEqual({ ...names("b", "a"), "tbl.0.qty": 3, "tbl.2.qty": 4, "tbl-qty-sum": 7 });
  // A row beyond the end, an unknown column and the key of another table each give null instead of
  // an error.
  expect(["tbl.0.qty", "tbl.7.qty", "tbl.0.x", "other.0.qty"].map((key) => table.getCellValue(key))).toEqual([
    3,
    null,
    null,
    null,
  ]);
});

test("new rows come after the selected ones, in the order of the document, and its data makes room", () => {
  const { table, grid, stored, cells } = open({ data: names("b", "a", "c") });
  grid.sort(column(table, "name"));
  grid.selection.select(table.source.records.slice(0, 2));
  table.addRows();
  // Each selected row gets a new one right behind it, so "a" moves from row 1 to 2 and "c" from 2
  // to 4, and their stored keys move with them. The sorting is dropped, as the new rows would
  // otherwise not be seen where they were put.
  expect(cells("name")).toEqual(["b", undefined, "a", undefined, "c"]);
  expect(stored()).toEqual({ "tbl.0.name": "b", "tbl.2.name": "a", "tbl.4.name": "c" });
  expect([grid.rows.sorters, grid.selection.records]).toEqual([
    [],
    [1, 3].map((at) => table.source.records[at]),
  ]);
});

test("rows are removed after a question, wherever they stand, and formulas stay with their own rows", async () => {
  const calculations = [{ formula: "{tbl.qty} * 2", display: "{tbl.twice}" }];
  const columns = [qty, { xtype: "numbercol", key: "twice", readOnly: true }];
  const data = Object.fromEntries([1, 2, 3, 4, 5].map((value, row) => [`tbl.${row}.qty`, value]));
  const { table, grid, stored, cells } = open({ data, table: { columns }, template: { calculations } });
  // Selected from the bottom up, yet the question names the rows in ascending order, counted from
  // 1.
  grid.selection.select([2, 0].map((row) => table.source.records[row]));
  // The first answer is no and must leave the five rows alone; the next call falls back to yes.
  confirm.mockResolvedValueOnce(false);
  await table.removeRows();
  expect(table.rowCount).toBe(5);
  await table.removeRows();
  expect(confirm).toHaveBeenLastCalledWith("Delete Rows?", "1, 3");
  // Without the values 1 and 3 the rest is 2, 4 and 5, which adds up to 11. The calculated cells
  // have to move along with their rows, so that row 1 of the document now holds 4 and its double
  // 8.
  expect([cells("qty"), cells("twice")]).toEqual([
    [2, 4, 5],
    [4, 8, 10],
  ]);
  expect(stored()).toMatchObject({ "tbl.0.qty": 2, "tbl.1.twice": 8, "tbl.2.twice": 10, "tbl-qty-sum": 11 });

  // With nothing selected, the last row goes. The fourth call finds no row and asks nothing, which
  // is why there are 5 questions: one refused, one for the two rows and three for the rest.
  for (const left of [2, 1, 0, 0]) {
    await table.removeRows(); // the last one
    expect(table.rowCount).toBe(left);
  }
  expect([stored(), confirm.mock.calls.length]).toEqual([{ "tbl-qty-sum": 0 }, 5]);
});

test("formulas can read what calculated cells add up to", () => {
  const calculations = [
    { formula: "{tbl-twice-sum} + 1", display: "{total}" },
    { formula: "{tbl.qty} * 2", display: "{tbl.twice}" },
  ];
  const columns = [qty, { ...qty, key: "twice", readOnly: true }];
  const others = [{ xtype: "numberfield", key: "total" }];
  const { edit, stored } = open({ table: { columns, rows: 2 }, others, template: { calculations } });
  edit(0, "qty", 3);
  edit(1, "qty", 4);
  expect(stored()).toMatchObject({ "tbl-twice-sum": 14, total: 15 });
});

test("a cell range stands for its rows", async () => {
  const { table, grid, cells } = open({ data: names("a", "b", "c"), table: { clipboard: true } });
  const [, second, third] = table.source.records;
  const selection = grid.selection as CellSelection;
  // With the clipboard on, the selection holds cells instead of rows. The range covers two cells
  // in each of the last two rows, and both rows are removed whole.
  selection.selectRange({ row: second.key, column: "name" }, { row: third.key, column: "qty" });
  await table.removeRows();
  expect(cells("name")).toEqual(["a"]);
});

test("rows stay where they were filled in while a question names their numbers", async () => {
  const { table, grid, edit, cells } = open({ data: names("a", "b", "c") });
  const [first] = table.source.records;
  grid.sort(column(table, "name"));
  grid.selection.select([first]);
  grid.editing.start(first, column(table, "name"));
  edit(0, "name", "x");
  // The cell is left while the question is still open. By its new name "x" the row belongs at the
  // end, but it has to keep number 1 until the answer, or the number in the question would point
  // to another row. Afterwards it moves to place 3.
  confirm.mockImplementationOnce(async (_title, numbers) => {
    grid.editing.leave();
    await clock.advance(1);
    expect([numbers, grid.rows.numberOf(first)]).toEqual(["1", 1]);
    return false;
  });
  await table.removeRows();
  expect([cells("name"), grid.rows.numberOf(first)]).toEqual([["x", "b", "c"], 3]);
});

test("what a filter hides is no place for new rows", () => {
  const { table, grid, cells } = open({ data: names("a", "b", "c"), table: { clipboard: true } });
  grid.editing.start(table.source.records[0], column(table, "name"));
  // The filter hides the row whose cell was being edited, so that row can't say where new ones
  // belong. The new row goes to the end of the document instead of behind "a".
  grid.filters.set(column(table, "name"), "like", "b");
  table.addRows();
  expect(cells("name")).toEqual(["a", "b", "c", undefined]);
});

test("required cells must hold something, unless nobody can see them", () => {
  // The last column is required but hidden, so its empty cells are no fault: nobody could fill
  // them.
  const columns = [
    { ...name, allowBlank: false },
    { xtype: "gridcol", key: "why" },
    { xtype: "gridcol", key: "secret", allowBlank: false, hidden: true },
  ];
  const conditionalStyles = [
    { rule: '{tbl.name} == "bad"', fields: ["tbl.why"], config: { allowBlank: false } },
    { rule: '{tbl.name} == "gone"', fields: ["tbl.why"], config: { hidden: true, allowBlank: false } },
  ];
  const data = names("good", "bad", "gone", "");
  const { table, grid, edit } = open({ data, table: { columns, rows: 4 }, template: { conditionalStyles } });
  const errors = (key: string) =>
    table.source.records.map((row) => grid.marks.of(row, column(table, key))?.error);
  expect(table.validate()).toBe(false);
  const missing = "Must be present";
  expect([errors("name"), errors("why")]).toEqual([
    [undefined, undefined, undefined, missing],
    [undefined, missing, undefined, undefined],
  ]);
  // A correction clears the error at once, whether the cell itself was filled or the rule that
  // required it no longer holds.
  edit(3, "name", "good");
  edit(1, "name", "good");
  expect([errors("name")[3], errors("why")[1]]).toEqual([undefined, undefined]);
  edit(1, "name", "bad");
  // The marks are read before validate runs, as an array is filled from left to right. A cell that
  // has just become required is not marked at once, but it makes the next check fail.
  expect([errors("why")[1], table.validate()]).toEqual([undefined, false]);
  edit(1, "why", "torn");
  expect([errors("why")[1], table.validate()]).toEqual([undefined, true]);
});

test("rules style, lock and hide single cells and rows, also in a row of other parts", () => {
  const columns = [name, qty, { xtype: "checkcol", key: "done" }];
  const table = { xtype: "table", key: "tbl", columns, rows: 2 };
  const locked = { readOnly: true };
  // The first rule locks qty and the tick itself, but the tick must stay editable, or the row
  // could never be unlocked. The last rule aims at the whole table and hides it just in the part
  // of the panel where it holds.
  const conditionalStyles = [
    {
      rule: "{p.tbl.done} == true",
      fields: ["p.tbl.qty", "p.tbl.done"],
      style: { width: "12" },
      config: locked,
    },
    { rule: '{p.tbl.name} == "x"', fields: ["p.tbl.name"], config: { hidden: true } },
    { rule: '{p.all} == "no"', fields: ["p.tbl"], config: { hidden: true } },
  ];
  const panel = { xtype: "dynamicpanel", key: "p", items: [{ xtype: "textfield", key: "all" }, table] };
  panel.items = [{ xtype: "container", items: panel.items } as never];
  // The values are spread so that each rule holds in one place: the tick in the second row of the
  // second table, "x" in the row above it, and "no" beside the first table.
  const data = { "p.1.tbl.1.done": true, "p.1.tbl.0.name": "x", "p.0.all": "no" };
  const { find, form } = openTestForm([panel], { data, template: { conditionalStyles } });
  const ruled = find<Table>("p.1.tbl");
  const [first, second] = ruled.source.records;
  const mayEdit = (key: string) => ruled.grid.editing.mayEdit(second, column(ruled, key));
  expect([ruled.hidden, find("p.0.tbl").hidden, ruled.grid.rows.records]).toEqual([false, true, [second]]);
  expect([mayEdit("name"), mayEdit("qty"), mayEdit("done")]).toEqual([true, false, true]);
  // The template gives the width without a unit; the cell gets pixels.
  expect(column(ruled, "qty").settings.cellStyle?.(null, second)).toEqual({ width: "12px" });

  // Clearing the user's filters must not bring back a row that a rule hides. It returns once its
  // name no longer fits the rule.
  ruled.grid.filters.clear();
  expect(ruled.grid.rows.records).toEqual([second]);
  form.values.setValue("p.1.tbl.0.name", "y", true);
  form.values.setValue("p.1.tbl.1.done", null, true);
  expect([ruled.grid.rows.records, mayEdit("qty")]).toEqual([[first, second], true]);
});

test("buttons elsewhere on the page add and remove rows, as long as these are the table's own and no rule locks it", () => {
  const button = (xtype: string) => ({ xtype, itemId: `_${xtype}`, destination: "tbl", hideEmpty: true });
  const others = [
    button("addbutton"),
    button("removebutton"),
    { xtype: "table", key: "copy", columns: [name] },
  ];
  const press = (given: Given) => {
    const opened = open({ ...given, others });
    const buttons = ["_addbutton", "_removebutton"].map((id) => opened.find<ActionButton>(id));
    // The form is not drawn here, so the event that comes with drawing is fired by hand.
    for (const each of buttons) each.fire("afterrender");
    return { ...opened, add: buttons[0], remove: buttons[1] };
  };
  const { table, add, remove } = press({});
  add.press();
  expect(table.rowCount).toBe(2);
  // Once no row is left, both buttons are idle, as both are set to hide with an empty table.
  table.deleteRows(0, 2);
  expect([add.isIdle, remove.isIdle]).toEqual([true, true]);

  // The rule holds as long as the first name has some text. It locks the table, so a press adds
  // nothing until the name is emptied.
  const conditionalStyles = [{ rule: "{tbl.0.name}", fields: ["tbl"], config: { readOnly: true } }];
  const ruled = press({ template: { conditionalStyles }, data: names("locked") });
  ruled.add.press();
  expect([ruled.add.isIdle, ruled.table.rowCount]).toEqual([true, 1]);
  ruled.form.values.setValue("tbl.0.name", "", true);
  ruled.add.press();
  expect([ruled.add.isIdle, ruled.table.rowCount]).toEqual([false, 2]);

  const repeaters = [
    { from: "copy.name", to: ["tbl.name"] },
    { from: "copy", to: ["tbl"] },
  ];
  // The rows come from the other table. This one shows them but takes no rows or edits of its own.
  const repeated = press({ template: { repeaters }, data: { "copy.0.name": "a" } });
  expect([repeated.table.isRepeated, repeated.cells("name"), repeated.add.isIdle]).toEqual([
    true,
    ["a"],
    true,
  ]);
  expect(repeated.edit(0, "name", "b")).toBe(false);
});

test("a row that a rule hides by what is typed in it goes when its cell is left, and the keyboard goes on with the next", async () => {
  const conditionalStyles = [{ rule: "{tbl.qty} > 5", fields: ["tbl.name"], config: { hidden: true } }];
  const { table, grid, cells } = open({ table: { rows: 3 }, template: { conditionalStyles } });
  const [, second, third] = table.source.records;
  grid.editing.follow(); // as where it is drawn
  grid.editing.start(second, column(table, "qty"));
  grid.editing.edit?.field.enter();
  // Already the first digit makes the rule hold, since 6 is more than 5, and the pause is long
  // enough to store it. The row must stay all the same, or the second digit would have no cell to
  // go to.
  for (const text of ["6", "60"]) {
    grid.editing.edit?.field.enterText(text);
    await clock.advance(500);
  }
  // Watched from here on, so that only the leaving of the cell counts. Going on to the next row
  // may not apply the rules of the whole table again.
  const otherRows = vi.spyOn(table, "resetConditionalProperties");
  grid.editing.startNext(1);
  expect([cells("qty")[1], grid.rows.records.includes(second), grid.editing.edit?.record]).toEqual([
    60,
    false,
    third,
  ]);
  expect(otherRows).not.toHaveBeenCalled(); // there can be thousands
});

test("a list cell stores value and text, and stays as it is when it is only looked at", () => {
  const items = [
    { t: "Good", v: "1" },
    { t: "Poor", v: "2" },
  ];
  const editor = { forceSelection: true, saveCustomFields: true };
  const columns = [{ xtype: "listcol", key: "mark", itemId: "_marks", editor }];
  // The stored value is not among the items and carries a text and a group of its own. Opening and
  // closing the cell must keep all three, though the list accepts nothing but its items.
  const data = { "tbl.0.mark": "9", "tbl.0.mark-display": "Old", "tbl.0.mark-group": "g" };
  const { table, grid, stored, texts, edit } = open({ data, table: { columns, rows: 2 } });
  const list = table.getFieldEditorByKey("tbl.0.mark") as ComboBox;
  list.set({ items, valueField: "v" });
  const [first, second] = table.source.records;
  grid.editing.start(first, column(table, "mark"));
  // The list is shared by the rows of its column. It has the key of a cell just while it edits
  // that cell.
  expect([list.text, list.dataKey]).toEqual(["Old", "tbl.0.mark"]);
  grid.editing.complete();
  expect([stored(), list.dataKey]).toEqual([data, undefined]);

  grid.editing.start(second, column(table, "mark"));
  list.pick(items[1]);
  grid.editing.complete();
  expect(texts("mark")).toEqual(["Old", "Poor"]);
  expect(stored()).toEqual({ ...data, "tbl.1.mark": "2", "tbl.1.mark-display": "Poor" });
  // A value that the list doesn't offer is refused when it is written. An offered one replaces the
  // old value together with its text.
  expect([edit(0, "mark", "7"), edit(0, "mark", "1"), texts("mark")]).toEqual([
    false,
    true,
    ["Good", "Poor"],
  ]);
});

// Each case names a column, its settings and values as a document may hold them, among them values
// that the column would not accept from a user: 12.34567 is over the maximum of 10, and "soon" is
// no date.
test.each<[xtype: string, settings: object, ...values: unknown[]]>([
  ["gridcol", {}, "a<br>b", "a\nb", 12.5],
  ["gridcol", { editor: { vtype: "email" } }, "no address"],
  ["numbercol", { maxValue: 10 }, 12.34567, "12.345", "abc"],
  ["datecol", { editor: { minValue: 0 } }, "1970-01-01", "1970-01-01T10:00:00", "soon"],
  ["datecol", { format: "m/y" }, "1970-01-17"],
  ["timecol", { editor: { minValue: "10:00" } }, "09:05", "9:5", "soon"],
  ["listcol", { editor: { valueField: "v", forceSelection: true, filterValue: "x" } }, "1", 1, "9"],
  ["listcol", { editor: { valueField: "v" } }, "1", 1, "free"],
])(
  "a %s of %j that is looked at, or gets a key too many for a moment, changes nothing",
  async (xtype, settings, ...values) => {
    for (const value of values) {
      const columns = [{ ...settings, xtype, key: "it" }];
      const { table, grid, stored, texts } = open({ data: { "tbl.0.it": value }, table: { columns } });
      if (xtype === "listcol") table.getFieldEditorByKey("tbl.0.it")?.set({ items: [{ t: "Good", v: "1" }] });
      const shown = texts("it");
      // The first round opens the cell and leaves it. The second types a 7 too many, waits long
      // enough for it to be stored, and puts the old text back. Both must end with the stored
      // value exactly as it was, so the number 1 may not turn into the text "1".
      for (const hasSlip of [false, true]) {
        grid.editing.start(table.source.records[0], column(table, "it"));
        const field = grid.editing.edit!.field;
        field.enter();
        const { text } = field;
        for (const typed of hasSlip ? [`${text}7`, text] : []) {
          field.enterText(typed);
          await clock.advance(500);
        }
        field.leave();
        expect([grid.editing.complete(), stored(), texts("it")]).toEqual([
          true,
          { "tbl.0.it": value },
          shown,
        ]);
      }
    }
  },
);

test("a value means the item that is offered in its own row, whoever writes it", () => {
  // The values and texts are ambiguous on purpose: "1" is Boston or Berlin, and "Other" is 2 or 3.
  // Only the name in the same row, which the rule makes the filter, decides which is meant.
  const towns = [
    { t: "Boston", v: "1", f: "US" },
    { t: "Other", v: "2", f: "US" },
    { t: "Berlin", v: "1", f: "DE" },
    { t: "Other", v: "3", f: "DE" },
  ];
  const columns = [name, { xtype: "listcol", key: "town", editor: { valueField: "v" } }];
  const conditionalStyles = [{ rule: "{tbl.name}", fields: ["tbl.town"], config: { filterValue: null } }];
  const { table, grid, form, edit, texts, stored } = open({
    data: { ...names("DE", "US", "DE", "DE"), "tbl.3.town": "1" },
    table: { columns, clipboard: true },
    template: { conditionalStyles },
  });
  const list = table.getFieldEditorByKey("tbl.0.town") as ComboBox;
  list.set({ items: towns });
  // The value arrives by an edit in two rows, through the form in the third and from the document
  // in the fourth. Each way must find the town of its own row.
  edit(0, "town", "1");
  edit(1, "town", "1");
  form.values.setValue("tbl.2.town", "1", true);
  expect(texts("town")).toEqual(["Berlin", "Boston", "Berlin", "Berlin"]);
  const display = (...all: string[]) =>
    Object.fromEntries(all.map((text, row) => [`tbl.${row}.town-display`, text]));
  expect(stored()).toMatchObject(display("Berlin", "Boston", "Berlin"));

  // A row without a name keeps the text it had. In the next row the same value now means another
  // town, so the text changes from Boston to Berlin while the value stays 1.
  edit(0, "name", "");
  edit(1, "name", "DE");
  grid.selection.selectCell?.(table.source.records[2], column(table, "name"));
  // The pasted line changes the name and the town together, so "boston" has to be looked up under
  // US, although the row stood under DE before.
  grid.clipboard.putCellData("US\tboston");
  expect(texts("town")).toEqual(["Berlin", "Berlin", "Boston", "Berlin"]);
  list.set({ translated: true });
  expect(texts("town")).toEqual(["Berlin", "Berlin", "Boston", "Berlin"]);
  expect(stored()).toMatchObject(display("Berlin", "Berlin", "Boston"));
  grid.selection.selectCell?.(table.source.records[1], column(table, "town"));
  // Row 1 is under DE by now, so the text "Other" means 3 here and not 2.
  grid.clipboard.putCellData("Other");
  expect(stored()).toMatchObject({ "tbl.1.town": "3", "tbl.1.town-display": "Other" });
});

test("under a new filter, a cell loses what its list doesn't offer there, if only the list counts", () => {
  const items = [
    { t: "Oslo", f: "NO" },
    { t: "Other", f: "NO" },
    { t: "Other", f: "FR" },
  ];
  const conditionalStyles = [
    { rule: "{tbl.name}", fields: ["tbl.town", "tbl.towns", "tbl.any"], config: { filterValue: null } },
  ];
  const list = (key: string, editor: object) => ({ xtype: "listcol", key, editor: { items, ...editor } });
  const columns = [
    name,
    list("town", { forceSelection: true }),
    list("towns", { forceSelection: true, xtype: "vexo-tagfield" }),
    list("any", {}),
  ];
  const both = { "tbl.0.towns.0._": "Oslo", "tbl.0.towns.1._": "Other" };
  // The document opens with Oslo under FR, which doesn't offer it. Opening may not clean that up.
  const data = { "tbl.0.name": "FR", "tbl.0.town": "Oslo", ...both, "tbl.0.any": "Oslo" };
  const { edit, stored } = open({ data, table: { columns }, template: { conditionalStyles } });
  edit(0, "name", "NO");
  // Under NO both towns are offered, so nothing is lost. That Oslo is still there also shows that
  // the opening left it alone.
  expect(stored()).toEqual({ ...data, "tbl.0.name": "NO" });
  edit(0, "name", "FR");
  // Back under FR, the single cell loses Oslo. The cell of several values keeps "Other", which
  // moves up to place 0. The third list takes free text, so its Oslo stays.
  expect(stored()).toEqual({ "tbl.0.name": "FR", "tbl.0.towns.0._": "Other", "tbl.0.any": "Oslo" });
});

test("after a pick, Tab goes on to the next cell, as long as the keyboard is still there", () => {
  const columns = [{ xtype: "datecol", key: "due" }, name];
  const { table, grid } = open({ table: { columns } });
  const date = table.getFieldEditorByKey("tbl.0.due") as DateField;
  const pick = () => {
    grid.editing.start(table.source.records[0], column(table, "due"));
    date.pick(new Date(2026, 4, 31));
  };
  pick();
  expect(grid.editing.edit).toBeUndefined();
  // The pick has closed the editor, but the grid still knows where it stood and goes on from
  // there. Once that stop is forgotten, there is nothing to go on from.
  expect([grid.editing.startNext(1), grid.editing.edit?.column]).toEqual([true, column(table, "name")]);
  pick();
  grid.editing.forgetStop();
  expect(grid.editing.startNext(1)).toBe(false);
});

test("Tab stops at a box, which has no editor, and goes on from there", () => {
  const columns = [name, { xtype: "checkcol", key: "done" }, { xtype: "gridcol", key: "note" }];
  const { table, grid } = open({ table: { columns } });
  grid.editing.start(table.source.records[0], column(table, "name"));
  const place = (step: 1 | -1) => {
    grid.editing.startNext(step);
    // Both are needed to tell the cases apart: at the box there is a focused cell but no edit, at
    // a text cell the two name the same column.
    return [grid.editing.edit?.column.id, grid.focus.column?.id];
  };
  expect([place(1), place(1), place(-1), place(-1)]).toEqual([
    [undefined, "done"],
    ["note", "note"],
    [undefined, "done"],
    ["name", "name"],
  ]);
});

test("what was found by a search can be pasted into other rows, also on another day", () => {
  const columns = [{ xtype: "listcol", key: "by", editor: { isLookup: true, valueField: "v" } }];
  const data = { "tbl.1.by": "s1", "tbl.1.by-display": "Lotus" };
  const { grid, stored } = open({ data, table: { columns } });
  // This list has no items of its own. "Lotus" can be matched because another row stores that text
  // along with its value. "Lily" is known nowhere, so the cell is emptied instead of keeping the
  // earlier value.
  grid.clipboard.putCellData("Lotus");
  expect(stored()).toEqual({ "tbl.0.by": "s1", "tbl.0.by-display": "Lotus", ...data });
  grid.clipboard.putCellData("Lily");
  expect(stored()).toEqual(data);
});

test("a cell can hold several values, each with a place of its own in the document", () => {
  const editor = { xtype: "vexo-tagfield" };
  const columns = [{ xtype: "listcol", key: "tags", itemId: "_tags", editor }];
  // One key for each value, numbered within the cell. A text is stored beside a value where it has
  // one; "b" has none and is shown as it is.
  const data = { "tbl.1.tags.0._": "a", "tbl.1.tags.0._-display": "Anna", "tbl.1.tags.1._": "b" };
  const { table, grid, stored, texts } = open({ data, table: { columns } });
  expect(texts("tags")).toEqual(["", "Anna, b"]);
  // The filter offers the single values of the cells and not their combinations, and one entry for
  // empty cells.
  const options = grid.filters.optionsOf(column(table, "tags"));
  expect(options.map(({ v, t }) => [v, t])).toEqual([
    ["(blank)", "(blank)"],
    ["a", "Anna"],
    ["b", "b"],
  ]);
  const list = table.getFieldEditorByKey("tbl.1.tags") as ComboBox;
  const choose = () => {
    grid.editing.start(table.source.records[1], column(table, "tags"));
    list.setValue(["b", "c"]);
  };
  choose();
  grid.editing.cancel();
  expect([stored(), texts("tags")[1]]).toEqual([data, "Anna, b"]);
  choose();
  // The flush writes the unfinished choice to the document, so the cancel that follows has to
  // restore the stored keys and not just close the editor.
  table.flush();
  grid.editing.cancel();
  expect([stored(), texts("tags")[1]]).toEqual([data, "Anna, b"]);
  choose();
  grid.editing.complete();
  // The new values take over the places 0 and 1. The text "Anna" must go with its value, or it
  // would stand beside "b".
  expect([stored(), texts("tags")[1]]).toEqual([{ "tbl.1.tags.0._": "b", "tbl.1.tags.1._": "c" }, "b, c"]);
});

test("where only the list counts, a cell of several values takes its items, also pasted, and keeps older ones", () => {
  // The values are the places in this list as text: "0", "1" and "2". One item has a comma in its
  // text, the same sign that separates the values of a cell.
  const items = ["Anna", "Bo, junior", "Cleo"].map((t, v) => ({ t, v: `${v}` }));
  const editor = { xtype: "vexo-tagfield", forceSelection: true, valueField: "v" };
  const data = { "tbl.0.tags.0._": "9", "tbl.0.tags.0._-display": "Old" };
  const columns = [{ xtype: "listcol", key: "tags", editor }];
  const { table, grid, stored, texts } = open({ data, table: { columns, rows: 2, clipboard: true } });
  const list = table.getFieldEditorByKey("tbl.0.tags") as ComboBox;
  list.set({ items });
  const [first, second] = table.source.records;
  grid.editing.start(first, column(table, "tags"));
  list.pick(items[1]);
  list.pick(items[2]);
  // The old value is not among the items and stays in front of the two that were picked.
  expect([grid.editing.complete(), texts("tags")]).toEqual([true, ["Old, Bo, junior, Cleo", ""]]);

  grid.selection.selectCell?.(second, column(table, "tags"));
  // Splitting at each comma would give "Bo" and "junior", which are no items. The text has to be
  // read as item 1 followed by item 0.
  grid.clipboard.putCellData("Bo, junior, Anna");
  const pasted = { "tbl.1.tags.0._": "1", "tbl.1.tags.0._-display": "Bo, junior", "tbl.1.tags.1._": "0" };
  expect([stored(), texts("tags")[1]]).toEqual([expect.objectContaining(pasted), "Bo, junior, Anna"]);
  // One unknown name is enough to refuse the whole text, and the cell is emptied, not filled with
  // Anna alone.
  grid.clipboard.putCellData("Anna, Nobody");
  expect(Object.keys(stored()).filter((key) => key.startsWith("tbl.1"))).toEqual([]);
});

test("what was typed into a cell is stored after a pause, and when the page is hidden; Escape still takes it back", async () => {
  const data = { "tbl.0.name": "Ann", "tbl.0.list": "9", "tbl.0.list-display": "Gone" };
  const editor = { items: [{ t: "Bo", v: "1" }], valueField: "v" };
  const columns = [
    { xtype: "gridcol", key: "name" },
    { xtype: "listcol", key: "list", editor },
  ];
  const { table, grid, stored } = open({ data, table: { columns } });
  const pause = () => clock.advance(310);
  // The pause stores the text by itself, a flush stores it at once. The list cell is flushed as
  // well, because it also has a text beside its value to bring back.
  for (const [key, store] of [
    ["name", pause],
    ["name", () => table.flush()],
    ["list", () => table.flush()],
  ] as const) {
    grid.editing.start(table.source.records[0], column(table, key));
    grid.editing.edit?.field.enterText("Bo");
    await store();
    // Without this check the test would also pass if nothing had been stored before the cancel.
    expect(stored()).not.toEqual(data);
    grid.editing.cancel();
    expect(stored()).toEqual(data);
  }
});

test("what is typed in a sorted or filtered table is stored after a pause, too; its row stays until the cell is left", async () => {
  const data = { "tbl.0.name": "Ann", "tbl.1.name": "Bo", "tbl.2.name": "Cy" };
  const { table, grid, stored } = open({ data });
  grid.sort(column(table, "name"));
  // Stands for a filter of the user: names of four letters or more are hidden.
  grid.rows.filters.set("short", (row) => String(row.get("name")).length < 4);
  const [first] = table.source.records;
  // "Di" passes the filter but belongs at the end, "Diana" has five letters and is hidden. In both
  // rounds the row keeps its place while it is typed in and is sorted or hidden only after the
  // cell is left.
  for (const [text, after] of [
    ["Di", ["Bo", "Cy", "Di"]],
    ["Diana", ["Bo", "Cy"]],
  ] as const) {
    grid.editing.start(first, column(table, "name"));
    grid.editing.edit?.field.enterText(text);
    const place = grid.rows.records.indexOf(first);
    await clock.advance(310);
    expect([stored()["tbl.0.name"], grid.rows.records.indexOf(first)]).toEqual([text, place]);
    grid.editing.leave();
    await clock.advance(1);
    expect(grid.rows.records.map((row) => row.get("name"))).toEqual(after);
  }
});

test("a document that is only read can't be changed, and what was typed last isn't lost", () => {
  const { edit, table } = open({ mode: "disabled", table: { toolbar: true } });
  // The template asks for a toolbar, but a document that can't be changed has no use for one.
  expect([edit(0, "name", "x"), table.toolbar]).toEqual([false, false]);
  const { controller, grid, stored, table: filled } = open();
  grid.editing.start(filled.source.records[0], column(filled, "name"));
  grid.editing.edit?.field.enterText("typed");
  // Neither a pause nor the leaving of the cell came before this, so the exit itself has to store
  // the text.
  controller.beforeExit();
  expect(stored()).toEqual({ "tbl.0.name": "typed" });
});

test("what was typed into a cell and refused is there again after the page was turned", () => {
  const { table, grid, stored } = open({ table: { columns: [{ ...qty, maxValue: 5 }] } });
  // Following the grid gives back the function that ends it. Calling that and following again
  // stands for turning the page away and back.
  const leavePage = grid.follow();
  grid.editing.start(table.source.records[0], column(table, "qty"));
  grid.editing.edit?.field.enterText("12");
  leavePage();
  grid.follow();
  // The refused 12 is over the maximum of 5. It must come back as typed and still count as a fault
  // that can be shown, or the user would lose it unnoticed.
  expect([grid.editing.edit?.field.text, table.validate(), table.revealFault()]).toEqual(["12", false, true]);
  grid.editing.edit?.field.enterText("3");
  expect([table.validate(), stored()]).toMatchObject([true, { "tbl.0.qty": 3 }]);
});

test("Escape leaves a refused text in its cell where it stood there before", () => {
  const { table, grid } = open({ table: { columns: [{ ...qty, maxValue: 5 }], rows: 2 } });
  const [first, second] = table.source.records;
  const [cell] = grid.columns.shown.filter(({ settings }) => settings.editor);
  grid.editing.start(first, cell);
  grid.editing.edit?.field.enterText("12");
  // Going to another row leaves the refused text behind as a mark on the first cell. The return
  // opens the cell with that text.
  grid.editing.start(second, cell);
  grid.editing.start(first, cell);
  // The refused text that the edit began with is handed to the cancel, so the cell goes back to
  // "12" and its fault, not to the last accepted value.
  grid.editing.cancel(grid.editing.edit?.refused);
  expect([grid.marks.of(first, cell)?.refused?.text, table.validate()]).toEqual(["12", false]);
  grid.editing.start(first, cell);
  grid.editing.edit?.field.enterText("3");
  expect(table.validate()).toBe(true);
});
