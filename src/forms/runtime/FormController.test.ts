/*
 * The tests open a form from a small template and its entries, act on its components as a user
 * would, and compare what the document then holds. `open` does this with the controller that all
 * tests of its kind share by way of `controller`, and `find`, `type` and `dataOf` work on that
 * form; other tests get a form with a controller of its own from `openTestForm`. Time stands still
 * unless a test advances the manual clock, so an expectation without a wait before it also checks
 * that the result is there at once. Some tests hand the same entries to a `ClosedForm`, which gets
 * no pages, and expect matching results from it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { ClosedForm } from "../../base/calculation/ClosedForm";
import { ManualClock, setClock } from "../../base/dates/clock";
import { reader } from "../../base/dates/timeZone";
import type { DataEntry } from "../../base/entries/DataEntry";
import type { CalculatedDocument, FormulaTimes } from "../../base/templates/formulaTimes";
import type { PageComponent } from "../../base/templates/PageComponent";
import { Form } from "../../data/documents/Form";
import { FileIO } from "../../data/files/FileIO";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import { Template } from "../../data/templates/Template";
import type { Component } from "../../ui/Component";
import type { BaseField } from "../../ui/fields/BaseField";
import type { Radio } from "../../ui/fields/Checkbox";
import "../controls/types";
import type { DynamicPages } from "../controls/rows/DynamicPages";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
import { ExitCheck } from "./ExitCheck";
import { FormController } from "./FormController";
import { FormPages } from "./FormPages";
import type { FormMode } from "./OpenForm";
import { openTestForm } from "./testing/openTestForm";

/**
 * One clock serves the whole file and isn't set back between tests, so its time depends on the
 * tests that ran before. Tests that need a certain distance in time reckon from `clock.now()`.
 */
const clock = new ManualClock();
let controller: FormController;

// The clock is set first, so that the controller finds the manual one from the beginning.
beforeEach(() => {
  setClock(clock);
  controller = new FormController();
});
// The promise of the reset is kept while the clock moves on, and awaited afterwards. Awaiting it
// first would hang as soon as the reset left something to a timer, since this clock moves only
// when told to. The manual clock is given up last for the same reason.
afterEach(async () => {
  const isFree = controller.reset();
  await clock.advance(300);
  await isFree;
  setClock();
});

/**
 * Later tests spread this field under another key, as in `{ ...qty, key: "net" }`, where they need
 * one more number.
 */
const qty = { xtype: "numberfield", key: "qty", keyName: "Quantity" };
const price = { xtype: "numberfield", key: "price" };
const rowTotal = { xtype: "numberfield", key: "sum", readOnly: true };
/**
 * A value in here has the panel's key, the place of the row counted from 0 and the field's key as
 * its data key, such as `items.1.qty`. The container around the fields adds nothing to it.
 */
const items = {
  xtype: "dynamicpanel",
  key: "items",
  items: [{ xtype: "container", itemId: "_row", items: [qty, price, rowTotal] }],
};

/**
 * Whatever a test leaves out of `resultsAsOf` and `dirty` reaches the document as undefined, while
 * the mode is "enabled" and the rest is empty.
 */
interface Options {
  mode?: FormMode;
  data?: Record<string, unknown>;
  files?: FileRef[];
  resultsAsOf?: string;
  dirty?: boolean;
  template?: object;
}

/** Opens a form of one page. */
function open(
  components: PageComponent[],
  { mode = "enabled", data = {}, files = [], resultsAsOf, dirty, template = {} }: Options = {},
) {
  // The given template is spread last, so a test can add calculations, rules or repeaters, and
  // could even replace the pages.
  const record = new Template({
    pages: [{ xtype: "page", itemId: "_page", items: components }],
    ...template,
  });
  record.updateProperties();
  const entries = Object.entries(data).map(([k, v]) => ({ k, v }));
  const document = new Form({ data: entries, files, resultsAsOf, dirty });
  // The setup isn't awaited, yet its form is used in the next line: `setup` has to provide
  // `current` before it first waits for anything. The pages are built before `start`, so that the
  // components exist when the form begins to work with them.
  void controller.setup(mode, document, record);
  const pages = new FormPages(controller.current, record.pages);
  controller.current?.start();
  return { document, pages, template: record };
}

/**
 * The key is looked up anew on each call. After a row was added at the top, `items.0.qty` gives
 * the field of the new row, while a component that was kept from before has moved on to
 * `items.1.qty`. The type is merely claimed: a key without a component gives undefined and fails
 * where it is used.
 */
function find<C extends Component = BaseField>(key: string): C {
  return controller.current!.fields.getField(key) as C;
}

/** The user fills a field in. */
async function type(key: string, value: unknown): Promise<void> {
  find(key).setValue(value);
  // Gives the form the time to take the value over. Tests that call `setValue` without this wait
  // check what happens to a value that is still on its way.
  await clock.advance(10);
}

/**
 * Keeps keys and values only, and the last entry if a key came twice. Tests that care about marks
 * such as `filledIn` compare `document.data` itself.
 */
function dataOf(document: Form): Record<string, unknown> {
  return Object.fromEntries(document.data.map(({ k, v }) => [k, v]));
}

test("what is filled in is stored, and what is emptied is gone", async () => {
  const { document } = open([{ xtype: "textfield", key: "name" }], { data: { name: "Bolt" } });
  expect(find("name").getValue()).toBe("Bolt");
  await type("name", "Nut");
  expect(document.getValue("name")).toBe("Nut");
  // The entry has to vanish altogether; an entry with an empty text would fail the next
  // expectation.
  await type("name", "");
  expect(document.data).toEqual([]);
});

test("a value set while another form lies above is stored, and new rows are filled", async () => {
  const { document } = open([items], { data: { "items.1.qty": 4 } });
  // Both components are taken before the row is added, and this `qty` hides the constant of the
  // same name.
  const [qty, panel] = [find("items.0.qty"), find<DynamicPanel>("items")];
  const above = openTestForm([{ xtype: "numberfield", key: "qty" }]);
  // The 3 is set in row 0 and has not been taken over when a row is put above it. It must
  // therefore end in row 1, and the stored 4 moves from row 1 to row 2. The empty new row stores
  // nothing.
  qty.setValue(3);
  panel.addChild(0);
  await clock.advance(10);
  expect(dataOf(document)).toEqual({ "items.1.qty": 3, "items.2.qty": 4 });
  expect(above.document.data).toEqual([]);
  // The clean-up after each test resets the shared controller, not this one.
  above.controller.release();
});

test("totals follow each row, and rows keep their data when one comes, goes or moves", async () => {
  // Within `items`, the first formula reads the fields of the row that it fills: 2 * 5 = 10 and 1
  // * 7 = 7. The second one takes the whole column, 10 + 7 = 17, and so has to follow the first.
  const calculations = [
    { formula: "{items.qty} * {items.price}", display: "{items.sum}" },
    { formula: "sum({items.sum})", display: "{total}" },
  ];
  const { document } = open([items, { xtype: "numberfield", key: "total" }], {
    template: { calculations },
    data: { "items.0.qty": 2, "items.0.price": 5, "items.1.qty": 1, "items.1.price": 7 },
  });
  expect(dataOf(document)).toMatchObject({ "items.0.sum": 10, "items.1.sum": 7, total: 17 });
  expect(find("total").getValue()).toBe(17);

  const panel = find<DynamicPanel>("items");
  // The new row takes place 0 and gets 3 * 1 = 3, while the sums 10 and 7 move on by one place: 3
  // + 10 + 7 = 20.
  panel.addChild(0);
  await type("items.0.qty", 3);
  await type("items.0.price", 1);
  expect(dataOf(document)).toMatchObject({
    "items.0.sum": 3,
    "items.1.sum": 10,
    "items.2.sum": 7,
    total: 20,
  });

  // The second argument is a distance, not a target: row 2 goes up by two places, which turns the
  // sums 3, 10, 7 into 7, 3, 10. The total stays the same.
  panel.moveChild(2, -2);
  expect(dataOf(document)).toMatchObject({
    "items.0.sum": 7,
    "items.1.sum": 3,
    "items.2.sum": 10,
    total: 20,
  });
  // The row with the sum 3 goes, so 7 and 10 are left. The prices prove that the entries moved
  // along with the sums.
  panel.removeChild(1);
  expect(dataOf(document)).toMatchObject({ "items.0.price": 7, "items.1.price": 5, total: 17 });
  expect(document.countData("items")).toBe(2);
});

test("a total that the template has got since is stored, and is no edit", async () => {
  // The total of a column is stored under the table's key, the column's key and the kind of
  // summary, joined by hyphens: `t-qty-sum`, here 2 + 3 = 5. The entries that are passed in lack
  // it.
  const sum = { ...qty, xtype: "numbercol", summaryType: "sum" };
  const table = { xtype: "table", key: "t", columns: [sum] };
  const { document } = open([table, price], { data: { "t.0.qty": 2, "t.1.qty": 3 }, dirty: false });
  expect([document.getValue("t-qty-sum"), document.dirty]).toEqual([5, false]);
  await type("price", 1);
  expect(document.dirty).toBe(true);
});

test("a change reaches every row that reads it, and no other one", async () => {
  // A key with a row in it, as `items.0.price`, means this one cell for all rows. A key of another
  // panel's column means the row at the same place: `others.1.amount` reads `items.1.qty`.
  const calculations = [
    { formula: "{items.qty} * {items.0.price}", display: "{items.sum}" },
    { formula: "{items.qty} + {extra}", display: "{others.amount}" },
  ];
  const others = {
    ...items,
    key: "others",
    items: [{ xtype: "container", items: [{ ...qty, key: "amount" }] }],
  };
  // The entry for `others.1.amount` gives the second panel its second row; its 0 is replaced by a
  // result.
  const { document } = open([items, others, { ...qty, key: "extra" }], {
    template: { calculations },
    data: { "items.0.qty": 1, "items.0.price": 10, "items.1.qty": 2, "others.1.amount": 0, extra: 5 },
  });
  // The text is written past the fields, as a marker: had row 0 been worked out again after the
  // change in row 1, a number would have taken its place. Row 1 gives 3 * 10 = 30, and
  // `others.1.amount` 3 + 5 = 8.
  document.setValue("items.0.sum", "untouched");
  await type("items.1.qty", 3);
  expect(dataOf(document)).toMatchObject({
    "items.0.sum": "untouched",
    "items.1.sum": 30,
    "others.0.amount": 6,
    "others.1.amount": 8,
  });
  // Both rows read the price of row 0, so now the marker gives way as well: 1 * 100 and 3 * 100.
  // With `extra` at 0, `others.1.amount` falls to 3.
  await type("items.0.price", 100);
  await type("extra", 0);
  expect(dataOf(document)).toMatchObject({ "items.0.sum": 100, "items.1.sum": 300, "others.1.amount": 3 });
});

test("text typed right before a row is added stays in its own row", () => {
  const { document } = open([items], { data: { "items.0.qty": 1, "items.1.qty": 2 } });
  // No time passes between typing and adding. The panel has to let the form take the 20 over under
  // its former key before the entries move, or it would end up in the wrong row or be lost.
  find("items.1.qty").setValue(20);
  find<DynamicPanel>("items").addChild(0);
  expect(dataOf(document)).toEqual({ "items.1.qty": 1, "items.2.qty": 20 });
});

test("numbers that rows store of themselves follow their places", async () => {
  const numbered = { xtype: "container", items: [{ xtype: "counter", key: "no", saveValue: true }, qty] };
  const { document } = open([{ ...items, items: [numbered] }], {
    data: { "items.0.qty": 5, "items.1.qty": 6 },
  });
  // The rows with 5 and 6 become empty, 5, 6, and then empty, 6. The remaining 6 is at place 1 and
  // must bear the number 2; the numbers count from 1 and are stored as text.
  const panel = find<DynamicPanel>("items");
  panel.addChild(0);
  await clock.advance(10);
  panel.removeChild(1);
  await clock.advance(10);
  expect(dataOf(document)).toEqual({ "items.0.no": "1", "items.1.no": "2", "items.1.qty": 6 });
});

test("all rules of a field decide together, and a new row gets its looks at once", async () => {
  // In such a formula, `value` is the value of the very field that the rule applies to, while
  // `{kind}` is read by its data key.
  const rule = (formula: string, config: object) => ({
    rule: formula,
    fields: ["items.qty"],
    style: {},
    config,
  });
  const conditionalStyles = [
    rule("{kind} == 'a'", { readOnly: true }),
    rule("value > 5", { readOnly: true }),
  ];
  open([{ xtype: "textfield", key: "kind" }, items], {
    template: { conditionalStyles },
    data: { kind: "a", "items.0.qty": 9 },
  });
  // At first both rules hold. After `kind` has become "b", 9 > 5 still closes the field, and only
  // when the value is 1 does neither rule apply. A rule that no longer holds must not open a field
  // that another one closes.
  expect(find("items.0.qty").readOnly).toBe(true);
  await type("kind", "b");
  expect(find("items.0.qty").readOnly).toBe(true);
  await type("items.0.qty", 1);
  expect(find("items.0.qty").readOnly).toBe(false);

  await type("kind", "a");
  // The clock isn't advanced after this, so the new field must be read-only as soon as `addChild`
  // returns.
  find<DynamicPanel>("items").addChild();
  expect(find("items.1.qty").readOnly).toBe(true);
});

test("a repeater's target shows the source and stores nothing, also when rows come and go", async () => {
  const copy = { ...items, key: "copy", items: [{ xtype: "container", items: [{ ...qty, key: "amount" }] }] };
  // The first repeater ties the rows of the two panels together, the second one the values of a
  // column. The names of the fields may differ.
  const repeaters = [
    { from: "items", to: ["copy"] },
    { from: "items.qty", to: ["copy.amount"] },
  ];
  const { document } = open([items, copy], {
    template: { repeaters },
    data: { "items.0.qty": 1, "items.1.qty": 2 },
  });
  const shown = () =>
    find<DynamicPanel>("copy").children.map((_, row) => find(`copy.${row}.amount`).getValue());
  expect(shown()).toEqual([1, 2]);
  await type("items.1.qty", 5);
  // The empty row in the middle must show up as null in the target, and the 5 behind it must move
  // on. Once row 0 is gone, null and 5 are left, and the document holds a key of the source alone.
  find<DynamicPanel>("items").addChild(1);
  expect(shown()).toEqual([1, null, 5]);
  find<DynamicPanel>("items").removeChild(0);
  expect(shown()).toEqual([null, 5]);
  expect(Object.keys(dataOf(document))).toEqual(["items.1.qty"]);
});

test("the tabs of repeated pages count them, also when one goes or moves", () => {
  const page = {
    xtype: "page",
    caption: "{Counter}: {rooms.name}",
    items: [{ xtype: "textfield", key: "name" }],
  };
  open([{ xtype: "dynamicpages", key: "rooms", items: [page] }], {
    data: { "rooms.0.name": "Hall", "rooms.1.name": "Bath", "rooms.2.name": "Loft" },
  });
  const rooms = find<DynamicPages>("rooms");
  // The texts are asked for anew each time, as both the number and the name in a caption depend on
  // the place of the page: "Bath" goes from 2 to 1 when "Hall" is removed, and back to 2 when
  // "Loft" moves above it.
  const tabs = () => rooms.children.map((each) => rooms.tabTextOf(each));
  expect(tabs()).toEqual(["1: Hall", "2: Bath", "3: Loft"]);
  rooms.removeChild(0);
  expect(tabs()).toEqual(["1: Bath", "2: Loft"]);
  rooms.moveChild(1, -1);
  expect(tabs()).toEqual(["1: Loft", "2: Bath"]);
});

test("a document that is only looked at isn't changed, follows its rules, and shows no empty parts", async () => {
  const { document } = open(
    [
      { xtype: "textfield", key: "name" },
      { xtype: "textfield", key: "note", hideEmpty: true },
      { xtype: "textfield", key: "advice" },
      price,
    ],
    {
      mode: "disabled",
      data: { name: "Bolt" },
      template: {
        titleTpl: "{name}",
        calculations: [
          { formula: "{name}.length", display: "{length}", type: "variable" },
          { formula: "{length} * 2", display: "{price}" },
        ],
        conditionalStyles: [{ rule: "{length} > 3", fields: ["advice"], config: { hidden: true } }],
      },
    },
  );
  // `note` is hidden because it is empty, and `advice` by its rule: "Bolt" has 4 letters, and 4 >
  // 3. The variable must thus be worked out even in this mode.
  expect(["name", "note", "advice"].map((key) => [find(key).readOnly, find(key).hidden])).toEqual([
    [true, false],
    [true, true],
    [true, true],
  ]);
  // The field accepts a value from code although it is read-only, so this would reach the document
  // if the form stored anything in this mode.
  await type("name", "Nut");
  document.set({ title: "Bolts of 2025" });
  const left = controller.reset();
  // A whole second passes while the form closes, so that anything put off would have happened by
  // now. The title that was set must not give way to one made from `titleTpl`, and the price, 4 *
  // 2 = 8, must not be stored.
  await clock.advance(1000);
  await left;
  expect([document.title, dataOf(document), document.dirty]).toEqual([
    "Bolts of 2025",
    { name: "Bolt" },
    false,
  ]);
});

// Each case gives the stored entries and the verdict expected in the end. Undefined means that the
// button `good` is chosen, which has no name to store. A name that fits no button gives way to the
// flag: "failed" with `bad` gives "no". In the last case the name "no" fits, and wins over the
// flag of `good`.
test.each([
  ["a button got another name", { "box.0.verdict": "failed", "box.0.bad": true }, "no"],
  ["another button has its former name", { "box.0.verdict": "never", "box.0.bad": true }, "no"],
  ["a button got its first name", { "box.0.bad": true }, "no"],
  ["a button lost its name", { "box.0.verdict": "passed", "box.0.good": true }, undefined],
  ["nothing has changed", { "box.0.verdict": "no", "box.0.good": true }, "no"], // as an import leaves it
])("the choice in an older document stays where %s", (_, data, verdict) => {
  // `_bad` is the item id of the button that is now called "no", and "never" the answer it stood
  // for in the past. Without this, a stored "never" would point to the button `newer`, which bears
  // that name today.
  const template = {
    conditionalStyles: [{ rule: "{box.verdict} != 'no'", fields: ["box.why"], config: { hidden: true } }],
    formerProposals: [{ until: "2", fields: {}, answers: { _bad: "never" } }],
  };
  const buttons = [
    { xtype: "radio", key: "good" },
    { xtype: "radio", key: "bad", keyName: "no", itemId: "_bad" },
    { xtype: "radio", key: "newer", keyName: "never" },
  ];
  const group = { xtype: "radiogroup", key: "verdict", shallow: true, items: buttons };
  const row = { xtype: "container", itemId: "_row", items: [group, { xtype: "textfield", key: "why" }] };
  const pages: PageComponent[] = [{ xtype: "dynamicpanel", key: "box", items: [row] }];

  // Both modes must agree, so a document that is merely looked at shows the same choice as one
  // that is being filled in. The hidden field proves that the rules read the corrected verdict and
  // not the stored one.
  for (const mode of ["disabled", "enabled"] as const) {
    const { form, document, find } = openTestForm(pages, { mode, data, template });
    const isChosen = (key: string) => find<Radio>(`box.0.${key}`).value;
    expect([isChosen("good"), isChosen("bad")]).toEqual([!verdict, Boolean(verdict)]);
    expect(find("box.0.why").get("hidden")).toBe(!verdict);
    expect(document.getValue("box.0.verdict") ?? undefined).toBe(verdict);
    // The same entries without any pages have to lead to the same verdict.
    const closed = new ClosedForm(
      { data: Object.entries(data).map(([k, v]) => ({ k, v })), files: [] },
      form.template,
    );
    expect(closed.document.getValue("box.0.verdict") ?? undefined).toBe(verdict);
    expect(closed.document.getValue("box.0.bad") ?? false).toBe(Boolean(verdict)); // for the next change of names
  }
});

test("only where a document is filled in, an empty time takes the present one from a click", () => {
  // Entering the field and taking its proposal gives a time of day in the first mode and leaves
  // null in the second.
  const times = (["enabled", "design"] as const).map((mode) => {
    const field = openTestForm([{ xtype: "timefield", key: "time" }], { mode }).find<BaseField>("time");
    field.enter();
    field.takeProposal();
    return field.value;
  });
  expect(times).toEqual([expect.stringMatching(/^\d\d:\d\d$/), null]);
});

test.each([
  ["datefield", "24.12.2025", { autofill: "date" }],
  ["timefield", "9.30 h", {}],
  ["numberfield", "Yes", {}],
])(
  "a %s shows a text that an older document holds, and leaves it there until something is entered",
  (xtype, stored, settings) => {
    const { form, document, find } = openTestForm([{ xtype, key: "when", ...settings }], {
      data: { when: stored },
    });
    const field = find<BaseField>("when");
    // The event is fired by hand, as it is what makes a field fill itself in. The date field has
    // `autofill`, and must not put today's date over a text that it can't read.
    field.fire("afterrender");
    field.enter();
    field.leave();
    form.takeTyped();
    // The value is null because the text can't be read as one, but the text itself is both shown
    // and stored. Visiting the field without typing must not cost the entry.
    expect([field.value, field.text, document.getValue("when")]).toEqual([null, stored, stored]);
    field.enter();
    // Emptying the field removes the text, typing the same text stores it again, and emptying
    // works a second time. After leaving, the old text must not come back.
    for (const text of ["", stored, ""]) {
      field.enterText(text);
      form.takeTyped();
      expect(document.getValue("when") ?? "").toBe(text);
    }
    field.leave();
    expect(field.text).toBe("");
  },
);

test("what a template fills in is marked as such until somebody enters something else", () => {
  const { form, document, find } = openTestForm([{ xtype: "textfield", key: "day", autofill: "date" }]);
  const field = find<BaseField>("day");
  field.fire("afterrender");
  form.takeTyped();
  // The mark `filledIn` belongs to the entry and must be gone, not just false, after a person's
  // own value.
  expect(document.data).toEqual([{ k: "day", v: expect.any(String), filledIn: true }]);
  field.setValue("Monday");
  form.takeTyped();
  expect(document.data).toEqual([{ k: "day", v: "Monday" }]);
});

test("what was filled in ahead names whoever first enters something, and nobody who only looks", () => {
  const fields = [
    { xtype: "textfield", key: "day", autofill: "date", readOnly: true },
    { xtype: "textfield", key: "note" },
  ];
  // The stored "yesterday" is out of date on purpose: the field shows the present date instead,
  // but the document keeps its entry and isn't dirty until another field is filled in. Then the
  // date as shown is stored, and "ahead" turns into true.
  const made = [{ k: "day", v: "yesterday", filledIn: "ahead" as const }];
  const { form, document, find } = openTestForm(fields, { document: { data: made } });
  form.takeTyped();
  const shown = find<BaseField>("day").getValue();
  expect([shown, document.dirty, document.data]).toEqual([expect.stringMatching(/^20/), false, made]);
  find<BaseField>("note").setValue("Seam open");
  form.takeTyped();
  expect(document.data).toEqual([
    { k: "day", v: shown, filledIn: true },
    { k: "note", v: "Seam open" },
  ]);
});

test("a field is filled in by itself beside an entry whose data key begins with its own", () => {
  const fields = [
    { xtype: "textfield", key: "code", autofill: "simpleid" },
    { xtype: "textfield", key: "code-old" },
  ];
  // Keys with a hyphen can belong to the field before it, as `a-display` does to a combo `a`
  // further below. `code-old` is a field of its own, so `code` still counts as empty.
  const { find, document, form } = openTestForm(fields, { document: { data: [{ k: "code-old", v: "A" }] } });
  find("code").fire("afterrender");
  form.takeTyped();
  expect(document.getValue("code")).toBeTruthy();
});

test("what was proposed and cleared doesn't come back, and counts as nothing", () => {
  const fields = [
    { xtype: "textfield", key: "norm", value: "EN 71" },
    { xtype: "numberfield", key: "shifts", value: 2 },
    { xtype: "checkbox", key: "agreed", checked: true },
    { xtype: "vexo-tagfield", key: "colors", value: "red" },
    { xtype: "textfield", key: "code", autofill: "simpleid" },
  ];
  const result = { xtype: "textfield", key: "filled" };
  const calculations = [{ display: "{filled}", formula: "count({norm}, {shifts}, {agreed}, {code})" }];
  // Opens the fields on the given entries and fires the event for `code`, so that each opening
  // offers everything that could be proposed.
  const openFields = (data: readonly DataEntry[] = []) => {
    const opened = openTestForm([...fields, result], { document: { data }, template: { calculations } });
    opened.find("code").fire("afterrender");
    return { ...opened, shown: fields.map(({ key }) => opened.find<BaseField>(key)) };
  };
  const { form, document, shown } = openFields();
  expect(shown.map(({ isEmpty }) => isEmpty)).toEqual(fields.map(() => false));
  // The document has to remember that these fields were cleared. On the second opening with its
  // entries, a field that looked merely untouched would get its proposal again.
  for (const field of shown) field.setValue(null);
  form.takeTyped();
  expect(openFields(document.data).shown.map(({ isEmpty }) => isEmpty)).toEqual(fields.map(() => true));
  // The count may be missing or 0. What the document keeps in order to remember a cleared field
  // must not be counted as a value.
  expect(document.getValue("filled") ?? 0).toBe(0);
});

test.each([
  [true, ["by", "no"]],
  [false, ["no"]],
])(
  "fields that are closed to the user fill themselves in where the server takes it (new: %s)",
  (phantom, filled) => {
    // Both fields are barred by the restriction and both would fill themselves in. In a new
    // document both do; in an existing one only `no` does, which the title is made from.
    const keys = ["by", "no"];
    const fields = keys.map((key) => ({ xtype: "textfield", key, autofill: "nanoid" }));
    const accessRestriction = { isBlacklist: true, keys };
    const { find, form, document } = openTestForm(fields, {
      document: { phantom, accessRestriction },
      template: { titleTpl: "No. {no}" },
    });
    for (const key of keys) find(key).fire("afterrender");
    form.takeTyped();
    expect(document.data.map(({ k }) => k)).toEqual(filled);
  },
);

test("nobody is asked for what only others may enter", () => {
  const field = { xtype: "textfield", allowBlank: false };
  const accessRestriction = { isBlacklist: true, keys: ["approved"] };
  const { form, document } = openTestForm([{ ...field, key: "approved" }], {
    document: { accessRestriction },
  });
  // Undefined means that the check has nothing to ask for. The required field is empty, but barred
  // for this user, so it counts neither here nor in `valid`.
  expect([new ExitCheck(form).run({ submits: true }), document.valid]).toEqual([undefined, true]);
});

test("a photo that another device has sent comes from the server: the first, where there is a choice", () => {
  // Both files belong to the same key and differ in `option`, 0 and 1. The field must show the
  // address of the one with 0.
  const files = ["f.jpg", "g.jpg"].map((fileId, option) => {
    return { key: "photo", fileId, storeId: "theirs", url: `https://vexo.example/${fileId}`, option };
  });
  open([{ xtype: "photofield", key: "photo" }], { mode: "disabled", files });
  expect(find("photo").get("src")).toBe("https://vexo.example/f.jpg");
});

test("a drawing shows its own picture, or the template's of the time when its document was begun", async () => {
  // The mocks let the file's id show up in the address of the picture, so "blob:old" tells which
  // file was taken. Each call of the download is counted as well.
  const fetch = vi.spyOn(FileIO, "download").mockImplementation(async ([file]) => {
    file.storeId = file.fileId;
  });
  vi.spyOn(FileService, "getURL").mockImplementation(async (storeId) => `blob:${storeId}`);
  // `former` and `files` are lists of one file each for the item id `_p`. The document was begun
  // with "1", which lies before the "2" of the former proposal, so "old" applies and "new" must
  // not even be fetched.
  const [former, files] = ["old", "new"].map((fileId) => [{ key: "_p", fileId }]);
  const template = { files, formerProposals: [{ until: "2", fields: { _p: { files: former } } }] };
  const drawing = (document: object) =>
    openTestForm([{ xtype: "canvas", itemId: "_p", key: "p" }], {
      document: { begunWith: "1", ...document },
      template,
    }).find("p");
  const begunBefore = drawing({});
  await expect.poll(() => begunBefore.get("src")).toBe("blob:old");
  expect([begunBefore.get("srcLock"), fetch.mock.calls.length]).toEqual([true, 1]);
  // Its own picture lies under the key `p`, not under `_p`. The second download is for this one; a
  // third would mean that the template's picture was fetched for nothing.
  const withOwn = drawing({ files: [{ key: "p", fileId: "own" }] });
  await expect.poll(() => withOwn.get("src")).toBe("blob:own");
  expect(fetch.mock.calls.length).toBe(2);
});

test("a constant is worked out at the start, and empties nothing where it has no result", () => {
  // The first formula reads a variable that is defined after it, so the order in the template must
  // not matter: 1 + 1.5 = 2.5, and 2.5 * 10 = 25. The column and the field with the empty formula
  // keep the 2 and the 1 that were entered.
  const calculations = [
    { formula: "{rate} * 10", display: "{price}" },
    { formula: "1 + 1.5", display: "{rate}", type: "variable" },
    { formula: "7", display: "{items.qty}" },
    { formula: "", display: "{qty}" },
  ];
  const data = { qty: 1, "items.0.qty": 2 };
  const { document } = open([qty, price, items], { data, template: { calculations } });
  expect(["price", "qty", "items.0.qty"].map((key) => document.getValue(key))).toEqual([25, 1, 2]);
});

test("what was entered for a result stays where its formula has nothing to work with", async () => {
  const calculations = [
    { formula: "{qty} * {price} * {rate}", display: "{net}" },
    { formula: "2", display: "{rate}", type: "variable" },
    { formula: "{net} + 1", display: "{total}" },
    { formula: "{items.qty} * {items.price}", display: "{items.sum}" },
  ];
  const fields = [qty, price, items, { ...qty, key: "net" }, { ...qty, key: "total" }];
  // Row 1 has both factors, so 2 * 3 = 6 replaces the 8, while row 0 has none and keeps its 7.
  // `net` has no entry and gets 0, for the constant `rate` alone doesn't count as something to
  // work with. Nor does that 0, so `total` stays at 500 instead of becoming 1.
  const entered = { total: 500, "items.0.sum": 7, "items.1.sum": 8, "items.1.qty": 2, "items.1.price": 3 };
  const { document } = open(fields, { data: entered, template: { calculations } });
  expect(dataOf(document)).toEqual({ ...entered, net: 0, "items.1.sum": 6 });
  await type("qty", 3);
  await type("price", 10);
  // With both factors there, 3 * 10 * 2 = 60 is a real result, and 60 + 1 = 61 now replaces the
  // 500.
  expect(dataOf(document)).toMatchObject({ net: 60, total: 61 });
});

test("what was entered before its field got a formula stays until something changes that the formula reads", async () => {
  const calculations = [
    { formula: "{qty} * {price}", display: "{net}" },
    { formula: "{net} + 1", display: "{total}" },
    { formula: "{items.qty} * 3", display: "{items.sum}" },
  ];
  const later = { since: "2", changed: "2" };
  // The times are kept by data key without a row, so `items.sum` holds for each row of the panel.
  const formulaTimes = { net: later, total: later, "items.sum": later };
  const entered = {
    qty: 3,
    total: 500,
    "items.0.sum": 7,
    "items.0.qty": 5,
    "items.1.sum": 8,
    "items.1.qty": 2,
  };
  const { document, template } = open([qty, price, items, { ...qty, key: "net" }, { ...qty, key: "total" }], {
    data: entered,
    template: { calculations, formulaTimes },
  });
  // Row 0 could be worked out, 5 * 3 = 15, but keeps its 7, because the entry may be older than
  // the formula. `net` had no entry, so nothing stands in the way of its 0.
  expect(dataOf(document)).toEqual({ ...entered, net: 0 });

  // The price leads to 3 * 10 = 30 and from there to 31, although `total` doesn't read the price
  // itself. In the panel only row 1 changes, 4 * 3 = 12; row 0 keeps its 7.
  await type("price", 10);
  await type("items.1.qty", 4);
  const followed = { ...entered, price: 10, net: 30, total: 31, "items.1.qty": 4, "items.1.sum": 12 };
  expect(dataOf(document)).toEqual(followed);

  // What is a result by now, or was typed over one, follows the formula again, wherever its row has gone.
  const renewed = ({ begunWith, rowNames }: CalculatedDocument = {}) => {
    const settings = { keyMap: template.keyMap, formulaTimes };
    // Each formula is doubled, so a value that is worked out again can be told from one that
    // stays: `net` becomes 60, `total` 2 * (60 + 1) = 122 and `items.1.sum` 24.
    const corrected = calculations.map((each) => ({ ...each, formula: `2 * (${each.formula})` }));
    const { data, files, calculated } = document;
    const content = { data, files, calculated, rowNames, begunWith };
    const closed = new ClosedForm(content, { ...settings, calculations: corrected }, "screen", () => true);
    return Object.fromEntries(closed.data.map(({ k, v }) => [k, v]));
  };
  const results = { ...followed, net: 60, total: 122, "items.1.sum": 24 };
  expect(renewed()).toEqual(results);
  // A document begun with "2" is no older than the formulas, so the 7 can't stem from a time
  // without one and gives way to 2 * (5 * 3) = 30.
  expect(renewed({ begunWith: "2" })).toEqual({ ...results, "items.0.sum": 30 });
  // The document knows its results by the names of rows. With the names swapped, the mark of row 1
  // belongs to the row at place 0, which is worked out again, while the 12 at place 1 now counts
  // as entered.
  const swapped = { ...results, "items.0.sum": 30, "items.1.sum": 12 };
  expect(renewed({ rowNames: { items: ["#1", "#0"] } })).toEqual(swapped);
});

// The refund of 40 was typed over a result. The formula gives 10 * 18 = 180, and 181 with one
// attachment, so the number also shows whether the attachment was counted.
test.each<[string, number, since: { days?: number; attached?: number; corrected?: string; opened?: true }]>([
  ["stays when the document is opened again", 40, {}],
  ["stays beside attachments that were there", 40, { attached: -1 }],
  ["gives way where an attachment has come", 181, { attached: 1 }],
  ["stays beside an attachment that its pages have counted", 40, { attached: 1, opened: true }],
  ["gives way on another day, as its formula reads the date", 180, { days: 2 }],
  ["gives way where its formula was corrected", 180, { corrected: "2" }],
])("a result that was typed over %s", (_, expected, { days = 0, attached, corrected, opened }) => {
  // Gives a time relative to the clock. With `attached` at -1 or 1, the attachment comes one
  // millisecond before or after the last change of the document, which is what the cases turn on.
  const timeOf = (offset: number) => new Date(clock.now() + offset).toISOString();
  const lastChange = timeOf(-days * 86_400_000);
  const attachments = attached ? [{ keys: ["proofs"], createdAt: timeOf(attached) }] : [];
  // Set only in the case where the pages were open after the attachment had come; otherwise it is
  // undefined or false.
  const dayOfResults = opened && new Date(clock.now()).toDateString();
  const fields = [qty, { ...qty, key: "refund" }, { xtype: "attachmentbutton", key: "proofs" }];
  // The term `0 * day()` adds nothing to the result, but makes the formula depend on the date.
  // That is why an edit two days old gives way.
  const { document } = openTestForm(fields, {
    data: { qty: 10, refund: 40 },
    document: { lastChange, attachments, resultsAsOf: "1", begunWith: "1", dayOfResults },
    template: {
      calculations: [{ formula: "{qty} * 18 + {proofs} + 0 * day()", display: "{refund}" }],
      formulaTimes: corrected && { refund: { changed: corrected } },
    },
  });
  expect(document.getValue("refund")).toBe(expected);
});

test("a cell that was typed over stays when another row changes, also where its formula reads a variable", async () => {
  // The variable has a value for each row. A change in row 1 must reach `items.1.sum` by way of
  // it, 3 * 5 * 2 = 30, without touching the 7 in row 0.
  const calculations = [
    { formula: "{items.qty} * {items.price}", display: "{items.net}", type: "variable" },
    { formula: "{items.net} * 2", display: "{items.sum}" },
  ];
  const data = { "items.0.qty": 1, "items.0.price": 5, "items.1.qty": 2, "items.1.price": 5 };
  const { document } = open([items], { data, template: { calculations } });
  await type("items.0.sum", 7);
  await type("items.1.qty", 3);
  expect(dataOf(document)).toMatchObject({ "items.0.sum": 7, "items.1.sum": 30 });
});

test.each<[string, string, state: Options, formulaTimes?: FormulaTimes]>([
  ["stays", "2026-03-16", { resultsAsOf: "1" }],
  [
    "gives way to that of a changed formula",
    "2026-03-17",
    { resultsAsOf: "1" },
    { due: { changed: "9999" } },
  ],
  [
    "gives way to that of a formula of which its device hadn't heard",
    "2026-03-17",
    { resultsAsOf: "1", dirty: true },
    { due: { changed: "2" } },
  ],
  ["gives way where values have come past the pages", "2026-03-17", { resultsAsOf: "" }],
])("the day that a moment has given in another time zone %s", async (_, due, state, formulaTimes) => {
  // The time zone is shared by everything that reads dates, so it is put back even if an
  // expectation fails.
  onTestFinished(() => {
    reader.timeZone = undefined;
  });
  reader.timeZone = "Asia/Tokyo";
  const calculations = [{ formula: "addDays({begun}, {qty})", display: "{due}" }];
  const texts = ["begun", "due"].map((key) => ({ xtype: "textfield", key }) as PageComponent);
  // The moment is 1 March in UTC but 5 o'clock on 2 March in Tokyo. The stored 16 March is right
  // for the first, and working it out here gives 17 March, so the day tells whether the formula
  // ran. With 16 days it gives 18 March in any case.
  const data = { begun: "2026-03-01T20:00:00Z", qty: 15, due: "2026-03-16" };
  const template = { calculations, formulaTimes };
  const { document } = open([...texts, qty], { ...state, data, template });
  expect(document.getValue("due")).toBe(due);
  await type("qty", 16);
  expect(document.getValue("due")).toBe("2026-03-18");
});

// Each case holds the formulas as "target = formula", the entries, what must be left of them, and
// how many errors are reported. In the first, opening the document would turn 100 into 119, and
// into more each time, if the formula ran; `b` follows from the entered 100. In the pair `a` and
// `b` that agrees, 6 / 2 = 3 and 3 * 2 = 6, so both can be filled.
test.each([
  ["feeds itself", ["a = {a} * 1.19", "b = {a} * 2"], { a: 100 }, { a: 100, b: 200 }, 0],
  ["comes to rest at once", ["a = {a} * {b}"], { a: 100 }, { a: 100 }, 0],
  ["is fed by the one that it feeds", ["a = {b} + 1", "b = {a} + 1"], { a: 7, b: 100 }, { a: 7, b: 100 }, 1],
  ["feeds itself by way of a variable", ["v = {a} * 1.19", "a = {v}"], { a: 100 }, { a: 100 }, 0],
  ["isn't the only one for its field", ["a = {a} * 1.19", "a = {a} + 1"], { a: 100 }, { a: 100 }, 0],
  [
    "stands beside two that agree",
    ["c = {c} + 1", "a = {b} / 2", "b = {a} * 2"],
    { b: 6 },
    { a: 3, b: 6 },
    1,
  ],
  ["fills in what is missing", ["a = {a} || 3", "b = {a} * 2"], { b: 5 }, { a: 3, b: 5 }, 0],
  ["makes nothing of nothing", ["a = {a} * 1.19", "b = {a} + 1"], { b: 500 }, { a: 0, b: 500 }, 0],
  ["counts on from nothing", ["a = {a} + 1", "b = {a} * 10"], { b: 50 }, { b: 50 }, 1],
])("a formula that %s changes nothing that was entered", (_, formulas, entered, left, reports) => {
  // The spy may still be there from the case before, so its calls are cleared to count from zero.
  const report = vi
    .spyOn(console, "error")
    .mockClear()
    .mockImplementation(() => undefined);
  // The text is split at " = " with blanks around it, so a formula must not contain that itself.
  // The target `v` becomes a variable, for which there is no field.
  const calculations = formulas.map((text) => {
    const [target, formula] = text.split(" = ");
    return { formula, display: `{${target}}`, type: target === "v" ? "variable" : null };
  });
  const fields = ["a", "b", "c"].map((key) => ({ ...qty, key }));
  const { document } = open(fields, { data: entered, template: { calculations } });
  expect(dataOf(document)).toEqual(left);
  expect(report).toHaveBeenCalledTimes(reports);
});

test("a chosen item whose formula feeds itself keeps its name", () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  // The stored name differs from the one that the item has now. Running the formula would give
  // "SQx", and choosing the item anew would replace "Former square" with "Square"; neither may
  // happen.
  const items = [{ t: "Square", v: "SQ" }] as object[];
  const shape = { xtype: "combo", key: "a", items, valueField: "v" } as PageComponent;
  const calculations = [{ formula: "{a} + 'x'", display: "{a}" }];
  const data = { a: "SQ", "a-display": "Former square" };
  expect(dataOf(open([shape], { data, template: { calculations } }).document)).toEqual(data);
});

// Each formula fills the column that it reads, be it by a fixed row, by the column's total or by a
// sum. The second, for instance, would turn 5 and 15 into 25 and 75, and the total with them.
test.each(["{items.0.price} * {items.qty}", "{items.price} / {items-price-sum} * 100", "sum({items.price})"])(
  "a column that is %s changes nothing that was entered",
  (formula) => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    const calculations = [{ formula, display: "{items.price}" }];
    const data = { "items.0.price": 5, "items.0.qty": 2, "items.1.price": 15, "items.1.qty": 3 };
    expect(dataOf(open([items], { data, template: { calculations } }).document)).toMatchObject(data);
  },
);

test("of two fields that follow from each other, the one that was filled in stays, in pasted rows, too", async () => {
  const calculations = [
    { formula: "{items.price} / 1.19", display: "{items.qty}" },
    { formula: "{items.qty} * 1.19", display: "{items.price}" },
  ];
  const { document } = open([items], { data: { "items.0.price": 119 }, template: { calculations } });
  expect(dataOf(document)).toEqual({ "items.0.price": 119, "items.0.qty": 100 });
  // 54.11 / 1.19 has no end as a decimal number, so the way back through the other formula could
  // return a slightly different price. The price must stay exactly as typed.
  await type("items.0.price", 54.11);
  expect(document.getValue("items.0.price")).toBe(54.11);
  const { changes, values } = controller.current!;
  // While the changes are held, the value is written past the fields; the release has to lead to
  // 238 / 1.19 = 200 at once, without any time passing.
  changes.hold();
  values.setValue("items.0.price", 238, true);
  changes.release();
  expect(dataOf(document)).toEqual({ "items.0.price": 238, "items.0.qty": 200 });
});

test("of formulas that follow from each other, the template's first one goes first", async () => {
  // After `gross` alone, `net` has a value as well, so both formulas could answer to the new
  // `tare`. The first one must: 10.5 - 0.5 = 10. Had the second gone first, `gross` would have
  // grown beyond the 10.5 that was typed.
  const calculations = [
    { formula: "{gross} != null ? {gross} - {tare} : null", display: "{net}" },
    { formula: "{net} != null ? {net} + {tare} : null", display: "{gross}" },
  ];
  const fields = ["gross", "tare", "net"].map((key) => ({ ...qty, key }));
  const { document } = open(fields, { template: { calculations } });
  await type("gross", 10.5);
  await type("tare", 0.5);
  expect(dataOf(document)).toEqual({ gross: 10.5, tare: 0.5, net: 10 });
});
