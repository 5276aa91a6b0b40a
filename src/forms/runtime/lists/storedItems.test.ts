/*
 * Checks what a document keeps for an item chosen from a list: its value under the field's key
 * and, beside it, the name shown, the filter value and custom fields under keys such as
 * "town-display". The sample list repeats values and names, so most cases turn on whether these
 * neighbours still tell one item from another after typing, picking, pasting, renaming or copying.
 * A test opens a form on flat key-value data, drives the field through its own methods or a
 * table's editor and clipboard, then compares the flattened document with what it expects. The
 * manual clock has to be advanced between typed texts, since nothing else moves it.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import "../../../ui/fields/Tag";
import "../../../ui/fields/TreeCombo";
import type { CellSelection } from "../../../ui/grid/selection/CellSelection";
import type { Table } from "../../controls/tables/Table";
import type { TableRow } from "../../controls/tables/TableRow";
import { openTestForm } from "../testing/openTestForm";

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => setClock());

/**
 * Values "1" and "2" each occur twice, so a value alone can't identify an item. The two called
 * "Other" even share value and text and differ only in filter and zone. The order counts as well:
 * Boston comes before Berlin, so a bare "1" means Boston. Tests pick by index, so a new town
 * belongs at the end.
 */
const towns = [
  { t: "Boston", v: "1", f: "US" },
  { t: "Other", v: "2", f: "US", cf: { zone: "west" } },
  { t: "Berlin", v: "1", f: "DE" },
  { t: "Other", v: "2", f: "DE", cf: { zone: "east" } },
  { t: "Paris", v: "3", f: "FR" },
];
/**
 * What the document holds after towns[2] is chosen. The other two constants have the same shape:
 * otherInGermany is towns[3] with its zone, and gone has a value and a name that the list doesn't
 * contain.
 */
const berlin = { town: "1", "town-display": "Berlin", "town-filter": "DE" };
const otherInGermany = { town: "2", "town-display": "Other", "town-filter": "DE", "town-zone": "east" };
const gone = { town: "9", "town-display": "Bonn", "town-filter": "DE", "town-zone": "east" };
/**
 * Spread into combos and column editors alike, so that a form field and a table cell choose from
 * the same items under the same settings.
 */
const list = { store: { records: towns }, valueField: "v", saveFilterValue: true, saveCustomFields: true };

/**
 * The field "town" always comes first and takes its settings over those of the list; others are
 * further components of the same form.
 */
function open(
  data: Record<string, unknown>,
  { settings = {}, others = [] as { xtype: string }[], template = {} } = {},
) {
  const opened = openTestForm([{ xtype: "combo", key: "town", ...list, ...settings }, ...others], {
    data,
    template,
  });
  // Values reach the document in batches, so they are flushed before it is read. Some tests call
  // this for the flush alone and ignore the result.
  const stored = () => {
    opened.form.values.flush();
    return Object.fromEntries(opened.document.data.map(({ k, v }) => [k, v]));
  };
  return { ...opened, stored, town: opened.find<ComboBox>("town") };
}

/**
 * Acts as a user would: enters the field, types each text in full, then leaves with Tab. The clock
 * moves on after each text, so what the field puts off for that long has happened before the next
 * text or the Tab.
 */
async function type(field: ComboBox, ...texts: string[]) {
  field.enter();
  for (const text of texts) {
    field.enterText(text);
    await clock.advance(400);
  }
  field.keyDown({ key: "Tab" } as KeyboardEvent);
  field.leave();
}

// The three cases are an item whose value another shares, one whose name is shared too, and one
// that the list lacks. A field that looked its item up again by value or text would change at
// least one of them.
test.each([berlin, otherInGermany, gone])(
  "a letter too many and its removal, or its own text pasted, leave %o as it is, also where only the list counts",
  async (data) => {
    // With forceSelection a text must belong to an item. Bonn isn't in the list, yet it has to
    // survive there too, because the document already holds it.
    for (const forceSelection of [false, true]) {
      const { town, stored } = open(data, { settings: { forceSelection } });
      const text = data["town-display"];
      expect(town.text).toBe(text);
      // For Berlin the texts are "Berlinx", "Berl" and "Berlin": one that matches nothing, one
      // that is only a beginning, and the stored name again.
      await type(town, `${text}x`, text.slice(0, -2), text);
      town.paste(text);
      expect([town.text, stored()]).toEqual([text, data]);
    }
  },
);

test("of items with one value, the document gets the one that is picked or typed", async () => {
  const { town, stored } = open({});
  town.pick(towns[2]);
  // Boston has the value "1" too, but only Berlin may count as chosen.
  expect([stored(), town.text, towns.filter((item) => town.isChosen(item))]).toEqual([
    berlin,
    "Berlin",
    [towns[2]],
  ]);
  // The value stays "1" here, so a check for a changed value alone would leave the name Berlin in
  // the document.
  town.pick(towns[0]);
  expect([stored()["town-display"], town.text]).toEqual(["Boston", "Boston"]);
  await type(town, "Berlin");
  expect([stored(), town.text]).toEqual([berlin, "Berlin"]);
  town.paste("Boston");
  expect(stored()["town-filter"]).toBe("US");
  // Moves the field off value "1" and writes that, so that the "1" set next is a real change and
  // not the Boston that the field already holds.
  town.setValue("3");
  stored();
  town.setValue("1"); // as a formula gives it: the first that is offered
  expect(stored()["town-display"]).toBe("Boston");
});

// The suffixes "-display" and "-filter" also begin with a hyphen, so a key such as "home-town"
// must not be cut at its first one.
test("where data keys have hyphens, the name of an item follows the choice, too", async () => {
  const columns = [{ xtype: "listcol", key: "first-town", editor: list }];
  const { find, stored } = open(
    { "home-town": "1", "home-town-display": "Berlin", "my-trips.0.first-town": "1" },
    {
      others: [
        { xtype: "combo", key: "home-town", ...list },
        { xtype: "table", key: "my-trips", columns },
      ] as never,
    },
  );
  find<ComboBox>("home-town").pick(towns[4]);
  const { source, grid } = find<Table>("my-trips");
  // The row starts with a value and no stored name. Completing the edit has to add both the name
  // and the filter value beside it.
  grid.editing.start(source.records[0], grid.columns.shown[0]);
  await type(grid.editing.edit?.field as ComboBox, "Paris");
  grid.editing.complete();
  const paris = (key: string) => ({ [key]: "3", [`${key}-display`]: "Paris", [`${key}-filter`]: "FR" });
  expect(stored()).toEqual({ ...paris("home-town"), ...paris("my-trips.0.first-town") });
});

// The document says "Berlín" for what the list now calls "Berlin", with the same value and filter.
test("an item that its list has renamed keeps its name, until the new one is chosen", async () => {
  const former = { ...berlin, "town-display": "Berlín" };
  for (const settings of [{}, { forceSelection: true }, { xtype: "vexo-treecombo" }]) {
    const { town, stored } = open(former, { settings });
    await type(town, "Berlínx", "Berlín");
    town.paste("Berlín");
    // A new filter value changes which items are offered. It must neither swap in the new name nor
    // make the field dirty.
    town.set({ filterValue: "DE" });
    expect([town.text, town.isDirty, stored()]).toEqual(["Berlín", false, former]);
    town.pick(towns[2]);
    expect([town.text, stored()]).toEqual(["Berlin", berlin]);
  }

  // Here t is the translated text and ot the original one. A stored "Berlin" equals ot and is
  // shown as "Berlino"; a stored "Berlín" equals neither and is shown as it is.
  const translated = { store: { records: [{ ...towns[2], t: "Berlino", ot: "Berlin" }] }, translated: true };
  const column = { xtype: "listcol", key: "town", editor: { ...list, ...translated } };
  const others = [{ xtype: "table", key: "t", columns: [column] }] as never;
  const shown = Object.entries({ Berlin: "Berlino", Berlín: "Berlín" });
  for (const [name, text] of shown) {
    // The same choice stands in a field and in a table row, since a cell finds its text without an
    // open editor.
    const data = { ...berlin, "town-display": name, "t.0.town": "1", "t.0.town-display": name };
    const { town, find } = open(data, { settings: translated, others });
    const { grid, source } = find<Table>("t");
    expect([town.text, grid.columns.shown[0].textOf(source.records[0])]).toEqual([text, text]);
  }
});

test("each of several choices stands for its item, also after opening the document again", () => {
  // Only the first "town" in a key is replaced, so "town-display" becomes "town.0._-display" for
  // row 0: each choice is a row of its own with its neighbours beside it.
  const rowOf = (row: number, item: object) =>
    Object.fromEntries(Object.entries(item).map(([key, v]) => [key.replace("town", `town.${row}._`), v]));
  const data = { ...rowOf(0, otherInGermany), ...rowOf(1, gone) };
  const { town, stored } = open(data, { settings: { xtype: "vexo-tagfield" } });
  const chosen = () => towns.filter((item) => town.isChosen(item));
  // The field holds two choices, but only one has an item in the list. Bonn still gets its text
  // from what is stored.
  expect([chosen(), town.chosen.map((value) => town.textOf(value))]).toEqual([[towns[3]], ["Other", "Bonn"]]);
  town.pick(towns[2]);
  // This item has the value "2", as the German "Other" in row 0 has, so it takes that one's place
  // in the selection but goes to the end. The rest move up: Bonn to row 0, Berlin to row 1, where
  // Bonn's zone must not stay behind.
  town.pick(towns[1]);
  const otherInAmerica = { town: "2", "town-display": "Other", "town-filter": "US", "town-zone": "west" };
  expect(stored()).toEqual({ ...rowOf(0, gone), ...rowOf(1, berlin), ...rowOf(2, otherInAmerica) });
  expect(chosen()).toEqual([towns[1], towns[2]]);
});

test("among several choices, a renamed item keeps its name, until the new one is chosen", () => {
  const data = { "town.0._": "3", "town.0._-display": "Lutetia", "town.0._-filter": "FR" };
  const { town, stored } = open(data, { settings: { xtype: "vexo-tagfield" } });
  const names = () => town.chosen.map((value) => town.textOf(value));
  town.pick(towns[2]);
  expect([names(), stored()["town.0._-display"]]).toEqual([["Lutetia", "Berlin"], "Lutetia"]);
  // Paris has the value "3", as Lutetia has. Picking it replaces the old name instead of adding a
  // third choice.
  town.pick(towns[4]);
  expect(names()).toEqual(["Berlin", "Paris"]);
  expect(stored()).toMatchObject({ "town.0._-display": "Berlin", "town.1._-display": "Paris" });
  // The bare "1" is already chosen as Berlin and stays so, although Boston comes first in the
  // list. The item brings its own name, which counts even though the list says Paris.
  town.setValue(["1", { ...towns[4], t: "Paname" }]); // as a search gives it
  expect(names()).toEqual(["Berlin", "Paname"]);
  expect(stored()).toMatchObject({ "town.1._": "3", "town.1._-display": "Paname" });
});

test("an item that is half typed is the one that the field holds, where others read alike", async () => {
  // Both sleeves have a child called "Seam open", with the values "L1" and "R1". The document
  // holds the second, so a search by text from the top would end at the wrong one.
  const sleeve = (t: string, v: string) => ({ t, v, items: [{ t: "Seam open", v: `${v}1` }] });
  const records = [sleeve("Left sleeve", "L"), sleeve("Right sleeve", "R")];
  const settings = { xtype: "vexo-treecombo", forceSelection: true, store: { records } };
  const data = { town: "R1", "town-display": "Seam open" };
  const { town, stored } = open(data, { settings });
  // The field is left with an unfinished text and entered again. The item has to outlast that, and
  // the different case of the second text.
  await type(town, "Seam ope");
  await type(town, "seam open");
  expect(stored()).toEqual(data);

  // Without values the text itself is stored, and the zone is all that separates the two items.
  const texts = ["left", "right"].map((zone) => ({ t: "Seam open", cf: { zone } }));
  const ofTexts = { forceSelection: true, store: { records: texts }, valueField: undefined };
  const right = open({ town: "Seam open", "town-zone": "right" }, { settings: ofTexts });
  await type(right.town, "Seam ope");
  expect(right.stored()["town-zone"]).toBe("right");
  right.town.pick(texts[0]);
  expect(right.stored()["town-zone"]).toBe("left");
});

test("a text stands for no item that the field doesn't offer", async () => {
  // The filter leaves only the German towns on offer. Boston shares its value with Berlin and
  // Paris shares it with none, and neither may be taken by its text.
  const { town, stored } = open(berlin, { settings: { forceSelection: true, filterValue: "DE" } });
  await type(town, "Boston");
  await type(town, "Paris");
  expect([stored(), town.paste("Paris")]).toEqual([berlin, false]);
});

test("what shows a choice elsewhere shows the same item", () => {
  // Only "town" has data. The copy must get the name along with the value, since "1" by itself
  // would read Boston.
  const { town, find } = open(berlin, {
    others: [
      { xtype: "combo", key: "copy", ...list },
      { xtype: "table", key: "t", columns: [{ xtype: "listcol", key: "copy", editor: list }] },
    ] as never,
    template: { repeaters: [{ from: "town", to: ["copy"] }] },
  });
  expect(find<ComboBox>("copy").text).toBe("Berlin");
  town.pick(towns[0]);
  expect(find<ComboBox>("copy").text).toBe("Boston");
});

test("what shows several choices elsewhere shows them from the start, and follows them", () => {
  // Lutetia isn't in the list, so the copy can know the name only from what is stored beside the
  // source's choice.
  const data = { "tags.0._": "3", "tags.0._-display": "Lutetia" };
  const { find } = open(data, {
    others: [
      { xtype: "vexo-tagfield", key: "tags", ...list },
      { xtype: "vexo-tagfield", key: "copy", ...list },
    ] as never,
    template: { repeaters: [{ from: "tags", to: ["copy"] }] },
  });
  const copy = find<ComboBox>("copy");
  const names = () => copy.chosen.map((value) => copy.textOf(value));
  expect(names()).toEqual(["Lutetia"]);
  find<ComboBox>("tags").pick(towns[2]);
  expect(names()).toEqual(["Lutetia", "Berlin"]);
});

test("cells keep their items apart, whichever way they come", async () => {
  const columns = [{ xtype: "listcol", key: "town", editor: list }];
  const cell = (row: number, data: object) =>
    Object.fromEntries(Object.entries(data).map(([key, value]) => [`t.${row}.${key}`, value]));
  const data = { ...cell(0, otherInGermany), ...cell(1, gone) };
  const { find, stored } = open(data, {
    others: [{ xtype: "table", key: "t", clipboard: true, rows: 3, columns }] as never,
  });
  const { grid, source } = find<Table>("t");
  const edit = async (row: number, ...texts: string[]) => {
    grid.editing.start(source.records[row], grid.columns.shown[0]);
    await type(grid.editing.edit?.field as ComboBox, ...texts);
    grid.editing.complete();
  };
  // Row 0 has the ambiguous "Other" and row 1 the unlisted Bonn. Retyping their names must leave
  // both rows untouched.
  await edit(0, "Othe", "Other");
  await edit(1, "Bon", "Bonn");
  expect(stored()).toEqual(data);

  // Both towns have the value "1", so the second edit has to replace name and filter while the
  // value stays. The clipboard repeats this below by another way in.
  await edit(2, "Boston");
  await edit(2, "Berlin");
  expect(stored()).toEqual({ ...data, ...cell(2, berlin) });
  (grid.selection as CellSelection<TableRow>).selectCell?.(source.records[2], grid.columns.shown[0]);
  grid.clipboard.putCellData("Boston");
  expect(stored()).toMatchObject(cell(2, { town: "1", "town-display": "Boston", "town-filter": "US" }));
  grid.clipboard.putCellData("Berlin");
  expect(stored()).toEqual({ ...data, ...cell(2, berlin) });
});

// Value "3" is Paris in the list but Lutetia in the document. Any step that looked the name up
// again by value would turn it into Paris.
test("copied or cut into another row, a renamed item stays what it is; so it does when an edit is cancelled", async () => {
  for (const forceSelection of [false, true]) {
    const settings = { ...list, forceSelection };
    const columns = [
      { xtype: "listcol", key: "town", editor: settings },
      { xtype: "listcol", key: "tags", editor: { ...settings, xtype: "vexo-tagfield" } },
    ];
    const item = { _: "3", "_-display": "Lutetia", "_-filter": "FR" };
    const cells = (row: number) => ({
      [`t.${row}.town`]: "3",
      [`t.${row}.town-display`]: "Lutetia",
      [`t.${row}.town-filter`]: "FR",
    });
    const tags = Object.fromEntries(Object.entries(item).map(([name, v]) => [`t.0.tags.0.${name}`, v]));
    const { find, stored } = open(
      { ...cells(0), ...tags },
      { others: [{ xtype: "table", key: "t", clipboard: true, rows: 3, columns }] as never },
    );
    const { grid, source } = find<Table>("t");
    const [town, several] = grid.columns.shown;
    const select = (row: number) =>
      (grid.selection as CellSelection<TableRow>).selectCell?.(source.records[row], town);
    // Copies the cell, or cuts it if erase is true, through the grid's clipboard. The text is read
    // before the selection moves to the target.
    const move = (from: number, to: number, erase: boolean) => {
      select(from);
      const text = grid.clipboard.getCellData("raw", erase);
      select(to);
      grid.clipboard.putCellData(text);
    };
    move(0, 1, false);
    expect(stored()).toEqual({ ...cells(0), ...cells(1), ...tags });
    // A cut has to clear the name and the filter value together with the value, or row 1 would
    // keep leftovers.
    move(1, 2, true);
    expect(stored()).toEqual({ ...cells(0), ...cells(2), ...tags });

    select(2);
    const text = grid.clipboard.getCellData("raw", true);
    grid.editing.start(source.records[1], town);
    await type(grid.editing.edit?.field as ComboBox, text); // pasted into the open editor
    grid.editing.complete();
    expect(stored()).toEqual({ ...cells(0), ...cells(1), ...tags });

    // A pick in an open editor reaches the document before the edit is completed. Cancelling
    // therefore has to bring back the old name too, although the value was "3" throughout.
    grid.editing.start(source.records[0], several);
    (grid.editing.edit?.field as ComboBox | undefined)?.pick(towns[4]);
    expect(stored()["t.0.tags.0._-display"]).toBe("Paris");
    grid.editing.cancel();
    expect(stored()).toEqual({ ...cells(0), ...cells(1), ...tags });
  }
});

// The items are the document's own parts, named by parts.name and valued by parts.code, so
// renaming a part must reach the places where its code is chosen.
test("where a document's own row is chosen by its value, it is called there what it is called now", () => {
  const own = { dataListT: "parts.name", dataListV: "parts.code" };
  const fields = ["name", "code"].map((key) => ({ xtype: "textfield", key }));
  const chosen = (name: string) => ({
    part: "1",
    "part-display": name,
    "t.0.part": "1",
    "t.0.part-display": name,
  });
  const others = [
    { xtype: "dynamicpanel", key: "parts", items: [{ xtype: "container", items: fields }] },
    { xtype: "combo", key: "part", ...own },
    { xtype: "combo", key: "copy", ...own },
    { xtype: "table", key: "t", columns: [{ xtype: "listcol", key: "part", editor: own }] },
  ] as never;
  // The name of the first part is left out because it is what changes; the rest must come through
  // unaltered.
  const rows = { "parts.0.code": "1", "parts.1.name": "Hood", "parts.1.code": "2" };
  const template = { repeaters: [{ from: "part", to: ["copy"] }] };
  const data = { "parts.0.name": "Colar", ...rows, ...chosen("Colar") };
  const { find, stored } = open(data, { others, template });
  // The code beside this name is "1", and no other part has it. So the names stored for "part" and
  // "t.0.part", which both hold "1", are rewritten, and the copy follows its source.
  find<ComboBox>("parts.0.name").setValue("Collar");
  expect(stored()).toEqual({ "parts.0.name": "Collar", ...rows, ...chosen("Collar") });
  const { grid, source } = find<Table>("t");
  const texts = [find<ComboBox>("part").text, find<ComboBox>("copy").text];
  expect([...texts, grid.columns.shown[0].textOf(source.records[0])]).toEqual(Array(3).fill("Collar"));

  // Now two parts have the code "1". It is flushed before the name changes, so the document
  // already shows the duplicate when the new name arrives.
  find<ComboBox>("parts.1.code").setValue("1");
  stored();
  find<ComboBox>("parts.1.name").setValue("Cuff");
  expect(stored()["part-display"]).toBe("Collar"); // nobody can tell any more which row was meant
});
