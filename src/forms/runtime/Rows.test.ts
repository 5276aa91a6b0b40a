/*
 * Runs row operations on open test forms and compares the outcome with what plain arrays of row
 * objects give. Most tests go through a repeated panel and a table with the same keys, so that
 * both must behave alike. Helpers make each change to the array and the control together; entered,
 * derived and toBeShown then work out from the array alone what the document has to store and the
 * controls have to show. The order matters at the end: pending input is taken up first, and only
 * then are stored and shown values read. Later tests cover rows that aren't made yet, and which
 * rows the user may remove.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { namedPath } from "../../base/entries/rowNames";
import type { PageComponent } from "../../base/templates/PageComponent";
import { type Random, randomFrom } from "../../base/testing/randomFrom";
import type { BaseField } from "../../ui/fields/BaseField";
import { UI } from "../../ui/UI";
import type { DynamicPages } from "../controls/rows/DynamicPages";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
import { Table } from "../controls/tables/Table";
import { openTestForm } from "./testing/openTestForm";

type Opened = ReturnType<typeof openTestForm>;

/** What the user has entered. Everything else follows from it. */
interface Model {
  /**
   * The row objects serve as identities too: mustKeepNames looks names up by object, so a move has
   * to carry the same object along and an inserted row has to be a new one.
   */
  rows: { qty?: number; price?: number }[];
  limit: number;
}

let clock: ManualClock;
// Deferred work waits for the manual clock, so a test decides with advance() whether far rows are
// made before or after its own steps.
beforeEach(() => {
  clock = new ManualClock();
  setClock(clock);
});
afterEach(() => setClock());

const names = ["qty", "price", "sum", "net"];
/**
 * The counter has saveValue, which is why derived() expects a "no" entry among the stored values
 * of each row.
 */
const fields = [{ xtype: "counter", key: "no", saveValue: true }, ...names.map((key) => number(key))];
const columns = [{ xtype: "countercol", key: "no", saveValue: true }, ...names.map((key) => column(key))];
const panel = { xtype: "dynamicpanel", key: "rows", rows: 0, items: [{ xtype: "container", items: fields }] };
const table = { xtype: "table", key: "rows", rows: 0, clipboard: true, columns };
const others = [number("limit"), number("total"), { ...table, key: "copy", columns: [column("qty")] }];
/**
 * The formulas form a chain within a row, from sum over the variable less to net. With qty 16,
 * price 2 and limit 30, sum is 32 and net is 2, and sum may not be blank as 32 > 30; with qty 15,
 * sum is 30 and may be. If a factor is missing, sum is null, not 0.
 */
const template = {
  calculations: [
    { formula: "{rows.qty} * {rows.price} || null", display: "{rows.sum}" },
    { formula: "{rows.sum} - {limit}", display: "{rows.less}", type: "variable" },
    { formula: "{rows.less}", display: "{rows.net}" },
    { formula: "sum({rows.sum})", display: "{total}" },
  ],
  conditionalStyles: [
    { rule: "{rows.sum} > {limit}", fields: ["rows.sum"], config: { allowBlank: false } },
    { rule: "{limit} > 20", fields: ["rows.price"], config: { allowBlank: false } },
  ],
  repeaters: [
    { from: "rows", to: ["copy"] },
    { from: "rows.qty", to: ["copy.qty"] },
  ],
};

test.each([
  ["repeated panel", panel],
  ["table", table],
])(
  "whatever is done to the rows of a %s, values, formulas and rules are those of a plain list",
  async (_, rows) => {
    // Later seeds make longer runs, from 3 changes up to 36. The seed is in the message of each
    // comparison, so that a failing run can be repeated by itself.
    for (let seed = 1; seed <= 12; seed++) {
      const random = randomFrom(seed * 7919);
      // With price 2 and limit 30, the sums of the first 15 rows stay within the limit and those
      // of the other 15 exceed it, so both outcomes of the rule occur from the start.
      const model = { rows: Array.from({ length: 30 }, (_, at) => ({ qty: at + 1, price: 2 })), limit: 30 };
      const opened = openTestForm([rows, ...others], { data: entered(model), template });
      await clock.advance(0);
      const names = new Map<object, string>();
      // Looking at the rows makes the deferred ones, so that it comes last.
      for (let step = 0; step < seed * 3; step++) {
        changeAtRandom(opened, model, random);
        // This reads the names from the document and not from the controls, so checking after each
        // change doesn't make the deferred rows early.
        mustKeepNames(names, opened, model);
      }
      // Half of the changes aren't flushed, the last one possibly among them, so without this the
      // document could lag behind the model.
      opened.form.takeTyped();

      const stored = Object.fromEntries(opened.document.data.map(({ k, v }) => [k, v]));
      // An emptied value has to leave no entry: the expected side has no key for it, and a stored
      // null would not equal that.
      expect(stored, `seed ${seed}`).toEqual({ ...entered(model), ...derived(model) });
      expect(shownIn(opened), `seed ${seed}`).toEqual(toBeShown(model));
      opened.controller.release();
    }
  },
);

test("far rows are made after the form has opened, as they would have been with it", async () => {
  const model = { rows: Array.from({ length: 50 }, () => ({ qty: 1, price: 2 })), limit: 30 };
  const { find, document, controller } = openTestForm([panel, ...others], { data: entered(model), template });
  const last = find<DynamicPanel>("rows").children[49];
  expect(last.isDeferred).toBe(true);

  // A second form is opened over the first with another quantity at the same key. The far row,
  // made while both are open, must still show 1 from its own document and not 7, and must get the
  // rule for price, as 30 > 20.
  const above = openTestForm([panel], { data: { "rows.49.qty": 7 } });
  await clock.advance(1000);
  above.controller.release();
  expect(last.isDeferred).toBe(false);
  expect(document.getValue("rows.49.no")).toBe("50");
  expect([find("rows.49.qty").get("value"), find("rows.49.price").get("allowBlank")]).toEqual([1, false]);
  controller.release();
});

test("a row that wasn't made yet drops a choice when its filter changes, as the others do", () => {
  const items: object[] = [
    { t: "red", f: "warm" },
    { t: "blue", f: "cold" },
  ];
  const colours = { xtype: "vexo-tagfield", key: "colours", items, forceSelection: true } as PageComponent;
  const { find, form, document, controller } = openTestForm(
    [
      { ...panel, items: [{ xtype: "container", items: [colours] }] },
      { xtype: "textfield", key: "kind" },
    ],
    {
      data: { kind: "warm", "rows.0.colours.0._": "red", "rows.40.colours.0._": "red" },
      template: {
        conditionalStyles: [{ rule: "{kind}", fields: ["rows.colours"], config: { filterValue: null } }],
      },
    },
  );
  // "red" belongs to the filter "warm", so with "cold" it has to go from row 0 and also from row
  // 40, which was not made yet. Only the entry of "kind" may be left.
  find<BaseField>("kind").setValue("cold");
  form.values.flush();
  form.takeTyped();
  expect(document.data).toEqual([{ k: "kind", v: "cold" }]);
  controller.release();
});

const list = { items: [..."abcd"].map((t) => ({ t, f: t.toUpperCase() })), forceSelection: true };
const choice = { xtype: "combo", key: "item", ...list };
const choices = { xtype: "listcol", key: "item", editor: list };
test.each([
  ["repeated panel", { ...panel, items: [{ xtype: "container", items: [text("textfield"), choice] }] }],
  ["table", { ...table, columns: [text("gridcol"), choices] }],
])("rows of a %s that come, go and move keep the choices that their own filters allow", (_, described) => {
  const random = randomFrom(11);
  const items = [..."abcdabcdabcdabcdabcdabcd"];
  // Each row's filter allows just its own item: part "A" allows "a" and nothing else. A row that
  // was checked against its neighbour's part for a moment would lose its choice, and the
  // comparison at the end would find it missing.
  const model: object[] = items.map((item) => ({ part: item.toUpperCase(), item }));
  const conditionalStyles = [{ rule: "{rows.part}", fields: ["rows.item"], config: { filterValue: null } }];
  const { find, document, form, controller } = openTestForm([described], {
    data: entriesOf(model),
    template: { conditionalStyles },
  });
  const part = find<Table | DynamicPanel>("rows");
  for (let step = 0; step < 60; step++) {
    const [at, to] = [random(model.length), random(model.length)];
    const change = [insertRow, removeRow, moveRow][random(3)];
    change(part, model, at, to);
    // Without a flush, the next change meets rows whose filters may still be waiting under the
    // positions they had before.
    if (random(2)) form.values.flush();
  }
  form.takeTyped();
  expect(Object.fromEntries(document.data.map(({ k, v }) => [k, v]))).toEqual(entriesOf(model));
  controller.release();
});

test("what far rows fill in by themselves is calculated in its own row, when a row goes before they are made", () => {
  const copy = { xtype: "textfield", key: "price", autofill: "copyindex" };
  const rows = Array.from({ length: 30 }, (_, at) => ({ qty: at + 1 }));
  const { find, form, controller } = openTestForm(
    [{ ...panel, items: [{ xtype: "container", items: [number("qty"), copy, number("sum")] }] }],
    { data: entriesOf(rows), template: { calculations: template.calculations.slice(0, 1) } },
  );
  const part = find<DynamicPanel>("rows");
  part.wasDrawn = true;
  part.removeChild(0);
  form.takeTyped();
  // After the removal, position 20 holds the row that stood at 21, with quantity 22, and position
  // 28 the one with 30. The sums equal the quantities, so the price filled in is 1 in both.
  expect([20, 28].map((at) => find(`rows.${at}.sum`).get("value"))).toEqual([22, 30]);
  controller.release();
});

test("the check at exit finds what is missing in a row that wasn't made yet", () => {
  // The limit of 30 makes every price required, and no sum of 2 exceeds it, so the price of row 40
  // is the one entry missing.
  const rows = Array.from({ length: 50 }, (_, at) => ({ qty: 1, price: at === 40 ? undefined : 2 }));
  const { controller, panel: screen } = openTestForm([panel, ...others], {
    data: entered({ rows, limit: 30 }),
    template,
  });
  expect(controller.beforeExit()).toBe(false);
  expect(screen.highlightComponent.mock.calls[0][0].dataKey).toBe("rows.40.price");
  controller.release();
});

/** Each row has a name that no other one has, nor has had. */
function mustKeepNames(names: Map<object, string>, { document }: Opened, { rows }: Model): void {
  // The empty object stands for the place after the last row: the name waiting there must be
  // unused as well, or the next row to be added would take over one that belonged to another.
  const present = [...rows, {}].map((row, at) => [row, namedPath(document.rowNames, `rows.${at}.`)] as const);
  for (const [row, name] of present) {
    // Names of removed rows stay in the map, so giving one of them to a new row fails here.
    if (!names.has(row)) expect([...names.values()]).not.toContain(name);
    else expect(name).toBe(names.get(row));
  }
  // The place at the end is left out, since its name isn't taken until a row comes in there.
  for (const [row, name] of present.slice(0, -1)) names.set(row, name);
}

function changeAtRandom({ find, form }: Opened, model: Model, random: Random): void {
  const part = find<Table | DynamicPanel>("rows");
  const { rows } = model;
  // The value runs from 0 to 8. A 0 stands for clearing the field: undefined in the model and null
  // in the control.
  const [at, to, value] = [random(rows.length), random(rows.length), random(9)];
  const name = random(2) ? "qty" : "price";
  const changes = [
    function type() {
      rows[at][name] = value || undefined;
      if (part instanceof Table) part.source.records[at].set({ [name]: value || null });
      else find<BaseField>(`rows.${at}.${name}`).setValue(value || null);
    },
    function typeOutside() {
      // The limit runs from 0 to 40 in steps of 5, so the rule for price changes between value 4,
      // which gives 20, and value 5, which gives 25.
      model.limit = value * 5;
      find<BaseField>("limit").setValue(model.limit);
    },
    () => insertRow(part, rows, at),
    () => removeRow(part, rows, at),
    function moveOrPaste() {
      if (part instanceof Table) {
        // The pasted text has two lines, but at the last row the slice holds one row only: a paste
        // must not add a row there. Column 1 is qty, after the counter, and the tab leads on to
        // price.
        for (const row of rows.slice(at, at + 2)) Object.assign(row, { qty: value + 1, price: 3 });
        part.grid.focus.set({ row: at, column: 1 });
        part.grid.clipboard.putCellData(`${value + 1}\t3\n${value + 1}\t3`);
      } else moveRow(part, rows, at, to);
    },
  ];
  changes[random(changes.length)]();
  if (random(2)) form.values.flush(); // else the next change comes within a moment
}

function insertRow(part: Table | DynamicPanel, rows: object[], at: number): void {
  rows.splice(at, 0, {});
  if (part instanceof Table) part.insertRows(at);
  else part.addChild(at);
}

function removeRow(part: Table | DynamicPanel, rows: object[], at: number): void {
  rows.splice(at, 1);
  if (part instanceof Table) part.deleteRows(at);
  else part.removeChild(at);
}

function moveRow(part: Table | DynamicPanel, rows: object[], at: number, to: number): void {
  // The row is taken out before it is put back, so "to" is its final index. From 2 to 5 the
  // controls get the offset 3, from 5 to 2 they get -3.
  rows.splice(to, 0, ...rows.splice(at, 1));
  if (part instanceof Table) part.moveRow(at, to - at);
  else part.moveChild(at, to - at);
}

function entered({ rows, limit }: Model): Record<string, unknown> {
  return { limit, ...entriesOf(rows) };
}

function derived(model: Model): Record<string, unknown> {
  // For rows of 2 × 3 and an empty one with limit 5, this gives no "1", sum 6 and net 1, then just
  // no "2", and a total of 6. Without any sums the total is 0 and not missing.
  const rows = toBeShown(model).map(({ sum, net }, at) => ({ no: String(at + 1), sum, net }));
  return { ...entriesOf(rows), total: rows.reduce((total, { sum = 0 }) => total + sum, 0) };
}

function toBeShown({ rows, limit }: Model) {
  return rows.map(({ qty, price }) => {
    const sum = qty && price && qty * price;
    // In the order that shownIn uses: price first, then sum.
    const required = [limit > 20, sum !== undefined && sum > limit];
    return { qty, price, sum, net: sum && sum - limit, copy: qty, required };
  });
}

function shownIn({ find }: Opened) {
  const part = find<Table | DynamicPanel>("rows");
  const copy = find<Table>("copy");
  const shown = (key: string) => (part instanceof Table ? part.getCellValue(key) : find(key).get("value"));
  const allowsBlank = (key: string) => {
    if (!(part instanceof Table)) return find(key).get("allowBlank");
    const cell = part.parseCellKey(key);
    return cell && part.rules.settingOf(cell.row, cell.column, "allowBlank");
  };
  // The rows are counted by the copy, so a repeater that missed an insertion or removal makes the
  // lists differ in length. Null becomes undefined to match the model, and a setting that was
  // never made counts as not required.
  return copy.source.records.map((_, at) => ({
    ...Object.fromEntries(names.map((name) => [name, shown(`rows.${at}.${name}`) ?? undefined])),
    copy: copy.getCellValue(`copy.${at}.qty`) ?? undefined,
    required: ["price", "sum"].map((name) => allowsBlank(`rows.${at}.${name}`) === false),
  }));
}

function entriesOf(rows: readonly object[]): Record<string, unknown> {
  // An empty row gives no entries but keeps its position: [{}, { qty: 1 }] becomes just
  // "rows.1.qty".
  const entries = rows.flatMap((row, at) =>
    Object.entries(row).map(([name, v]) => [`rows.${at}.${name}`, v]),
  );
  return Object.fromEntries(entries.filter(([, v]) => v !== undefined));
}

function text(xtype: string) {
  return { xtype, key: "part" };
}

function number(key: string) {
  return { xtype: "numberfield", key };
}

function column(key: string) {
  return { xtype: "numbercol", key };
}

test.each([
  ["repeated panel", panel],
  ["table", table],
])("a row that was added to a %s is there, whatever it holds, and gone when it was removed", (_, rows) => {
  const { document, find } = openTestForm([{ ...rows, rows: undefined }]);
  const part = find<DynamicPanel | Table>("rows");
  const add = () => (part instanceof Table ? part.insertRows(part.rowCount) : part.addChild());
  const remove = () => (part instanceof Table ? part.deleteRows(0) : part.removeChild(0));
  // Clearing the flag here means that the true expected at the end can only come from the changes
  // to the rows.
  document.set({ data: [], dirty: false });
  // The row that is there from the start is counted along with the first one added, hence 2 after
  // one addition and 0 after three removals. As the data is emptied each time, the count can't
  // rest on entries.
  const counts = [add, add, remove, remove, remove].map((change) => {
    change();
    document.set({ data: [] }); // its number says nothing
    return document.countAddedRows("rows");
  });
  expect([counts, document.dirty]).toEqual([[2, 3, 2, 1, 0], true]);
});

test.each([
  ["table", table, (part: Table) => part.removeRows()],
  [
    "repeated page",
    { ...panel, xtype: "dynamicpages", items: [{ xtype: "page", items: fields }] },
    (part: DynamicPages) => part.confirmRemoveChild(),
  ],
])(
  "a row of a %s goes with what its user may enter and what follows, but not with a price that is locked",
  async (_, rows, remove) => {
    vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
    const accessRestriction = { isBlacklist: true, keys: ["rows.no", "rows.price", "rows.sum"] };
    const data = entriesOf([{ price: 2 }, { qty: 1, no: "2", sum: 3 }]);
    const { find, document } = openTestForm([rows], { data, document: { accessRestriction }, template });
    const part = find<Table & DynamicPages>("rows");
    part.set({ activePage: part.children?.[1] });
    // The row with the quantity goes first, since its locked number and sum are filled in or
    // calculated. The second removal is refused because of the locked price, so one row is left
    // both times.
    for (const left of [1, 1]) {
      await remove(part);
      expect(document.countData("rows")).toBe(left);
    }
  },
);

test.each([
  ["enabled", [], true],
  ["enabled", ["rows.photo"], false],
  ["design", ["rows.photo"], true],
] as const)(
  "photos make new rows unless they are locked for the user (%s, %j)",
  (mode, keys, takesPhotos) => {
    const photos = { ...panel, rows: 1, items: [{ xtype: "photofield", key: "photo" }] };
    const accessRestriction = { isBlacklist: true, keys };
    const { find } = openTestForm([photos], { mode, document: { accessRestriction } });
    expect(find<DynamicPanel>("rows").takesPhotos).toBe(takesPhotos);
  },
);

test("a row stays when another table that shows it has an entry beside it that is locked", async () => {
  vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  const copy = { ...table, key: "copy", columns: [column("qty"), column("checked")] };
  const { find, document } = openTestForm([table, copy], {
    data: { "rows.0.qty": 1, "rows.1.qty": 2, "copy.0.checked": 1 },
    document: { accessRestriction: { isBlacklist: true, keys: ["copy.checked"] } },
    template,
  });
  // Row 0 is shown at "copy.0", where the locked "checked" stands beside it. Row 1 has nothing of
  // the kind and goes; the second attempt has to leave row 0 in place.
  for (const left of [1, 1]) {
    await find<Table>("rows").removeRows();
    expect(document.countData("rows")).toBe(left);
  }
});
