/*
 * Drives test forms in which calculations, rules, repeaters and a title depend on one another, and
 * checks that their documents end up the same whichever road a value took. The first tests keep a
 * plain model of what was entered, work out from it what must follow, and compare that with the
 * tables, the document, and the document opened again. The later ones follow values that are
 * cleared when a field is hidden. The tests share a manual clock, so delayed writes happen when a
 * test advances it or has the form flush them.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ClosedForm } from "../../base/calculation/ClosedForm";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { PageComponent } from "../../base/templates/PageComponent";
import { type Random, randomFrom } from "../../base/testing/randomFrom";
import type { Form } from "../../data/documents/Form";
import type { BaseField } from "../../ui/fields/BaseField";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
import type { Table } from "../controls/tables/Table";
import { openTestForm } from "./testing/openTestForm";

type Opened = ReturnType<typeof openTestForm>;
type Values = Record<string, unknown>;

/** What people enter. All else in a document of the template follows from it. */
interface Entered {
  lines: { qty?: number; price?: number }[];
  samples: { limit?: number }[];
  results: { value?: number }[];
  /**
   * The note is stored under "copy", the table that repeats the items, but it is kept here with
   * its item because it has to move and go with it.
   */
  items: { name?: string; note?: string }[];
}

const number = (key: string, settings: object = {}) => ({ xtype: "numbercol", key, ...settings });
const text = (key: string) => ({ xtype: "gridcol", key });
/**
 * A table that starts without rows of its own, so its rows come from data, formulas or the test.
 * Pasting in `changeAtRandom` goes through the grid's clipboard.
 */
const table = (key: string, columns: object[]) =>
  ({ xtype: "table", key, rows: 0, clipboard: true, columns }) as PageComponent;
const result = { readOnly: true };

/** One of everything that depends on something else. */
const components: PageComponent[] = [
  table("lines", [
    number("qty", { summaryType: "count" }),
    number("price"),
    number("cost", { ...result, summaryType: "sum" }),
  ]),
  { xtype: "numberfield", key: "double" },
  table("samples", [number("limit")]),
  table("results", [number("value"), number("max", result), text("verdict")]),
  { xtype: "dynamicpanel", key: "items", rows: 0, items: [{ xtype: "textfield", key: "name" }] },
  table("copy", [text("name"), text("note")]),
  table("names", [text("name")]),
];
/**
 * The formulas form a chain: quantity and price give the cost, the shown costs give the sum, and
 * the sum gives the double, although the double is listed first. `|| null` turns a result of 0
 * into no entry. A line with a quantity above 5 is hidden, which takes it out of the totals but
 * leaves its cost stored.
 */
const template = {
  titleTpl: "{items.name}[, ]",
  calculations: [
    { formula: "{lines-cost-sum} * 2 || null", display: "{double}" },
    { formula: "{lines.qty} * {lines.price} || null", display: "{lines.cost}" },
    { formula: "{samples.limit}", display: "{results.max}" },
    { formula: "{results.value} > {results.max} ? 'FAIL' : null", display: "{results.verdict}" },
  ],
  conditionalStyles: [{ rule: "{lines.qty} > 5", fields: ["lines."], config: { hidden: true } }],
  repeaters: [
    { from: "items", to: ["copy"] },
    { from: "items.name", to: ["copy.name", "names.name"] },
  ],
};

let clock: ManualClock;
// A new clock for each test, so that no timer left over from one can fire in the next.
beforeEach(() => {
  clock = new ManualClock();
  setClock(clock);
});
afterEach(() => setClock());

/** The documents' own entries for what was entered, with all that follows. */
function expected({ lines, samples, results, items }: Entered): Values {
  // A missing factor gives no cost, as `|| null` does in the template.
  const costs = lines.map(({ qty, price }) => (qty && price ? qty * price : undefined));
  // Rows that count in the totals. In `model()` the line with quantity 9 is hidden, so the costs
  // 20, 45, none and 12 add up to 32, the double is 64, and the count of quantities is 3.
  const shown = lines.flatMap(({ qty = 0 }, row) => (qty > 5 ? [] : [row]));
  const cost = shown.reduce((sum, row) => sum + (costs[row] ?? 0), 0);
  // Goes by the rows of the results, not of the samples, because each limit is stored in the
  // result row at the same position. A missing limit counts as 0 below, so a value of 4 without
  // one is a "FAIL".
  const limits = results.map((_, row) => samples[row]?.limit);
  // The names repeated in "copy" and "names" are left out on purpose: the tables show them, but
  // the document holds them under "items" alone. Only the notes are entries of "copy".
  return {
    ...rowsOf("lines", lines),
    ...rowsOf(
      "lines",
      costs.map((each) => ({ cost: each })),
    ),
    ...rowsOf("samples", samples),
    ...rowsOf("results", results),
    ...rowsOf(
      "results",
      limits.map((max, row) => ({
        max,
        verdict: (results[row].value ?? 0) > (max ?? 0) ? "FAIL" : undefined,
      })),
    ),
    ...rowsOf(
      "items",
      items.map(({ name }) => ({ name })),
    ),
    ...rowsOf(
      "copy",
      items.map(({ note }) => ({ note })),
    ),
    ...(cost && { double: cost * 2 }),
    "lines-cost-sum": cost,
    "lines-qty-count": shown.filter((row) => lines[row].qty).length,
  };
}

/**
 * Turns rows into entries by position: `{ qty: 2 }` as the first of "lines" becomes "lines.0.qty":
 * 2. An empty row gives no entry but still takes up its number, so the rows after it keep their
 * positions.
 */
function rowsOf(key: string, rows: readonly object[]): Values {
  const entries = rows.flatMap((row, at) =>
    Object.entries(row).map(([name, v]) => [`${key}.${at}.${name}`, v]),
  );
  return Object.fromEntries(entries.filter(([, v]) => v !== undefined));
}

const valuesOf = ({ data }: Pick<Form, "data">): Values =>
  withoutNothing(Object.fromEntries(data.map(({ k, v }) => [k, v])));

/** What the tables show, which is what the document holds. */
function shownIn({ find }: Opened, { results, items }: Entered) {
  // An empty cell becomes undefined, since that is what the model has where nothing was entered.
  const cells = (key: string, name: string, count: number) =>
    Array.from(
      { length: count },
      (_, row) => find<Table>(key).getCellValue(`${key}.${row}.${name}`) ?? undefined,
    );
  return {
    max: cells("results", "max", results.length),
    copies: cells("copy", "name", items.length),
    notes: cells("copy", "note", items.length),
    names: cells("names", "name", items.length),
  };
}

function toBeShown({ samples, results, items }: Entered) {
  return {
    max: results.map((_, row) => samples[row]?.limit),
    copies: items.map(({ name }) => name),
    notes: items.map(({ note }) => note),
    names: items.map(({ name }) => name),
  };
}

/** Leaves the form, as on "Exit", and opens its document again: nothing may change by that. */
async function checkAfter(what: string, opened: Opened, model: Entered): Promise<void> {
  // The tables are compared while the form is open, and the entries after `beforeExit`, which is
  // part of what is tested.
  const { controller, document } = opened;
  opened.form.takeTyped();
  expect(shownIn(opened, model), what).toEqual(toBeShown(model));
  controller.beforeExit();
  // A copy taken before the release, to hold against the document once it has been opened again.
  const left = valuesOf(document);
  expect(left, what).toEqual(withoutNothing(expected(model)));
  // Items without a name are skipped together with their separator, so Alpha, an unnamed item and
  // Gamma give "Alpha, Gamma".
  expect(document.title, what).toBe(model.items.flatMap(({ name }) => name ?? []).join(", "));
  controller.release();

  // Starts out as not dirty, so that any change made by opening shows up in the flag below.
  const again = openTestForm(components, { document: { ...document.toPlain(), dirty: false }, template });
  // Far longer than the 10 ms that `Values` lets changes wait, so a write caused by opening would
  // have happened by now.
  await clock.advance(1000);
  again.form.takeTyped();
  expect(shownIn(again, model), `${what}, opened again`).toEqual(toBeShown(model));
  expect([valuesOf(again.document), again.document.dirty], `${what}, opened again`).toEqual([left, false]);
  again.controller.release();
}

/**
 * A function, not a constant, because `changeAtRandom` alters the model it is given. The rows
 * differ on purpose: one line is hidden, one has no price, one result exceeds its limit, and one
 * has no value.
 */
const model = (): Entered => ({
  lines: [{ qty: 2, price: 10 }, { qty: 9, price: 5 }, { qty: 1 }, { qty: 3, price: 4 }],
  samples: [{ limit: 3 }, { limit: 7 }, { limit: 5 }],
  results: [{ value: 4 }, { value: 4 }, {}],
  items: [{ name: "Alpha", note: "passed" }, { name: "Beta", note: "FAILED" }, { name: "Gamma" }],
});
/**
 * What was entered, without anything that follows from it. The items are taken apart because their
 * names and notes are stored under different keys.
 */
const entered = ({ items, ...tables }: Entered): Values => ({
  ...Object.assign({}, ...Object.entries(tables).map(([key, rows]) => rowsOf(key, rows))),
  ...rowsOf(
    "items",
    items.map(({ name }) => ({ name })),
  ),
  ...rowsOf(
    "copy",
    items.map(({ note }) => ({ note })),
  ),
});

// The second case brings results that are wrong for this template: a sum of 7 where 32 is due, a
// double of 14 for 64, a cost of 1 for 45, a maximum of 9 for 3. All of them have to be replaced.
test.each<[road: string, brought: Values]>([
  ["default data, an import or a merge, without results", {}],
  [
    "another document, with its totals and results",
    { "lines-cost-sum": 7, double: 14, "lines.1.cost": 1, "results.0.max": 9 },
  ],
])("what comes from %s", async (road, others) => {
  const opened = openTestForm(components, { data: { ...entered(model()), ...others }, template });
  await clock.advance(0);
  await checkAfter(road, opened, model());

  // The server works out the same for a document that nobody has open.
  const data = Object.entries({ ...entered(model()), ...others }).map(([k, v]) => ({ k, v }));
  // Begins with the raw entries again, not with the document that the open form has already
  // completed.
  const closed = new ClosedForm({ data, files: [] }, opened.template, "screen", () => true);
  expect(valuesOf(closed)).toEqual(withoutNothing(expected(model())));
});

test("what is typed and pasted, and rows that come, go and move", async () => {
  // The seed is also the number of steps, so the shortest sequences fail first. The same seed
  // repeats the same steps, and the message of a failed check names it.
  for (let seed = 1; seed <= 40; seed += 1) {
    const random = randomFrom(seed * 7919);
    const entry = model();
    const opened = openTestForm(components, { data: entered(entry), template });
    await clock.advance(0);
    for (let step = 0; step < seed; step += 1) {
      changeAtRandom(opened, entry, random);
      // Without the flush, a value still waits under its old data key while the next step may
      // insert, remove or move rows.
      if (random(2)) opened.form.values.flush(); // else the next change comes within a moment
    }
    await checkAfter(`seed ${seed}`, opened, entry);
  }
});

/**
 * The columns that are typed in, not the calculated ones. The first of each must also be the first
 * column of its table, because pasting goes to column 0 and notes the value under that name.
 */
const columns = { lines: ["qty", "price"], samples: ["limit"], results: ["value"] } as const;

/**
 * Makes one change both in the model and in the form. The two must stay in step, or later
 * comparisons fail for a reason that lies in the test.
 */
function changeAtRandom({ find }: Opened, entry: Entered, random: Random): void {
  const key = (["lines", "samples", "results", "items"] as const)[random(4)];
  const rows: Record<string, unknown>[] = entry[key];
  // The value runs from 1 to 9: it is never 0, which would count as nothing, and above 5 it hides
  // a line when it becomes its quantity.
  const [at, to, value] = [random(rows.length), random(rows.length), random(9) + 1];
  // Without rows there is nothing to change, remove or move, so a row is inserted.
  const kind = rows.length ? random(4) : 1;
  if (key === "items") {
    const panel = find<DynamicPanel>(key);
    if (kind === 0) {
      rows[at].name = `Item ${value}`;
      find<BaseField>(`items.${at}.name`).setValue(rows[at].name);
    } else if (kind === 1) {
      rows.splice(at, 0, {});
      panel.addChild(at);
    } else if (kind === 2) {
      // The note goes with the item in the model, so the row of "copy" has to go in the form as
      // well.
      rows.splice(at, 1);
      panel.removeChild(at);
    } else {
      // The row is taken out before it is put back, so it ends up at `to`. From 0 to 2 among three
      // items, the first becomes the last, and the panel is told to move it by 2.
      rows.splice(to, 0, ...rows.splice(at, 1));
      panel.moveChild(at, to - at);
    }
    return;
  }
  const part = find<Table>(key);
  const name = columns[key][random(columns[key].length)];
  if (kind === 0) {
    rows[at][name] = value;
    part.source.records[at].set({ [name]: value });
  } else if (kind === 1) {
    rows.splice(at, 0, {});
    part.insertRows(at);
  } else if (kind === 2) {
    rows.splice(at, 1);
    part.deleteRows(at);
  } else {
    // The grid counts only the rows it shows, the source all of them. With the second line hidden,
    // the third is row 1 in the grid and has to be pasted there.
    const row = part.grid.rows.records.indexOf(part.source.records[at]);
    if (row < 0) return; // a rule hides it
    // Comes after the check for a hidden row, so that the model doesn't note a value that was
    // never pasted.
    rows[at][columns[key][0]] = value;
    part.grid.focus.set({ row, column: 0 });
    part.grid.clipboard.putCellData(`${value}`);
  }
  // A result shows its row, where its table has none yet.
  const filled = entry.samples.findLastIndex(({ limit }) => limit) + 1;
  // Limits in rows 0 and 3 need four result rows, even if those between are empty. Rows are added
  // but not taken away when limits go. Without any limit, `findLastIndex` gives -1 and nothing is
  // added.
  while (entry.results.length < filled) entry.results.push({});
}

/** Totals of 0 say nothing: a table that was never filled in has none. */
function withoutNothing(values: Values): Values {
  // Drops the number 0 alone; null and empty text stay and would make a comparison fail.
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== 0));
}

test("what is removed with hidden fields changes results, rules and title, which may hide more", async () => {
  // Despite its name this doesn't hide the field: it marks it to be cleared once a rule hides it
  // or what contains it.
  const hidden = (key: string) => ({ xtype: "numberfield", key, clearHiddenData: true });
  const fields = [
    { xtype: "textfield", key: "kind" },
    hidden("hours"),
    { xtype: "numberfield", key: "hours-paid" },
    { xtype: "numberfield", key: "cost" },
    hidden("tax"),
    { xtype: "attachmentbutton", key: "proof", clearHiddenData: true },
    { xtype: "numberfield", key: "proofs" },
    table("parts", [number("qty", { clearHiddenData: true }), text("name")]),
    { xtype: "radiogroup", key: "payer", items: [{ ...hidden("buyer"), xtype: "radio", keyName: "buyer" }] },
  ] as PageComponent[];
  // One rule sets off the other. The kind "free" hides the hours, without them there is no cost,
  // and without a cost the tax is hidden and cleared too.
  const rules = [
    { rule: "{kind} != 'paid'", fields: ["hours", "proof", "parts", "payer"], config: { hidden: true } },
    { rule: "!{cost}", fields: ["tax"], config: { hidden: true } },
  ];
  const settings = {
    titleTpl: "{kind} {cost}",
    calculations: [
      { formula: "{hours} * 50 || null", display: "{cost}" },
      { formula: "{proof} || null", display: "{proofs}" },
    ],
    conditionalStyles: rules,
  };
  const part = { "parts.0.qty": 3, "parts.0.name": "Hinge" };
  const data = {
    kind: "free",
    hours: 8,
    "hours-paid": 2,
    cost: 400,
    tax: 80,
    ...part,
    payer: "buyer",
    buyer: true,
  };
  // An empty `foundHidden` lets hidden values be cleared. Without it, as the tests below show,
  // values that came hidden stay.
  const stored = {
    data: Object.entries(data).map(([k, v]) => ({ k, v })),
    attachments: [{ keys: ["proof"] }],
    foundHidden: {},
  };
  const { controller, document } = openTestForm(fields, { document: stored, template: settings });
  controller.beforeExit();
  // The promise is awaited only after the clock has moved, because a wait within it couldn't end
  // while the manual clock stands still.
  const left = controller.reset();
  await clock.advance(1000);
  await left;
  // "hours-paid" stays, although its key begins like that of the cleared hours, and so does the
  // name of the part, as only its quantity is marked for clearing. The title loses its cost but
  // keeps the space before it.
  const stays = { kind: "free", "hours-paid": 2, "parts.0.name": "Hinge" };
  expect([valuesOf(document), document.title, document.valid]).toEqual([stays, "free ", true]);
});

test.each([
  ["begun here", { foundHidden: {} }, ["0", "30 why", "0", "30 why"]],
  ["came with it hidden", {}, ["30 why", "30 why", "30 why", "30 why"]],
])("what an answer hides counts no more while it is hidden, in a document that %s", (_, more, expected) => {
  const hidden = { hidden: true, clearHiddenData: true };
  const fields = [
    { xtype: "textfield", key: "blocked" },
    { xtype: "numberfield", key: "doors", ...hidden },
    { xtype: "textfield", key: "why", ...hidden },
    { xtype: "numberfield", key: "points" },
  ] as PageComponent[];
  // The opposite of the other tests: the fields start hidden and a rule shows them. "why" depends
  // on the doors, so it must disappear when they no longer count.
  const show = (rule: string, field: string) => ({ rule, fields: [field], config: { hidden: false } });
  const { document, find, form } = openTestForm(fields, {
    document: { data: [{ k: "doors", v: 3 }], ...more },
    template: {
      calculations: [{ display: "{points}", formula: "{doors} * 10" }],
      conditionalStyles: [show("{blocked} == 'Yes'", "doors"), show("{doors} > 2", "why")],
    },
  });
  // The second "Yes" gives 30 again, so the 3 doors were left out while hidden but not lost. The 0
  // points are a real entry here, as the formula has no `|| null`.
  const shown = ["No", "Yes", "No", "Yes"].map((answer) => {
    find<BaseField>("blocked").setValue(answer);
    form.takeTyped();
    return `${document.getValue("points")}${find("why").hidden ? "" : " why"}`;
  });
  expect(shown).toEqual(expected);
});

const begunHere = { foundHidden: {} };
/**
 * Would be cleared like any document begun here, but for the restriction on the reason: that value
 * stays, while the unrestricted "former" goes.
 */
const closed = {
  ...begunHere,
  accessRestriction: { isBlacklist: true, keyRestrictions: [{ key: "reason", type: 2 }] },
};

test.each<
  [
    string,
    string,
    typed: string[],
    left: (string | null)[],
    more?: { foundHidden?: object; resultsAsOf?: string; accessRestriction?: object; dirty?: boolean },
  ]
>([
  ["it came hidden", "2025-12-01", [], ["Open seams", "A3"]],
  [
    "a newer design hides it",
    "2026-02-01",
    [],
    ["Open seams", "A3"],
    { ...begunHere, resultsAsOf: "2026-01-01" },
  ],
  [
    "its user has hidden it, after changing it",
    "2026-02-01",
    ["Refused", "Stains", "Accepted"],
    [null, "A3"],
  ],
  [
    "it came hidden, and values came before it was opened",
    "2026-02-01",
    [],
    ["Open seams", "A3"],
    { dirty: true },
  ],
  ["its document was begun here", "2025-12-01", [], [null, null], begunHere],
  ["its user may not see it", "2025-12-01", [], ["Open seams", null], closed],
])("a value that is to be cleared when hidden: %s", async (_, lastChange, typed, left, more = {}) => {
  const fields = [
    { xtype: "textfield", key: "result" },
    { xtype: "textfield", key: "verdict" },
    {
      xtype: "container",
      hidden: true,
      items: [{ xtype: "textfield", key: "former", clearHiddenData: true }],
    },
    { xtype: "textfield", key: "reason", clearHiddenData: true },
    // To open the document changes it: this button had another name.
    { xtype: "radiogroup", key: "payer", items: [{ xtype: "radio", key: "buyer", keyName: "Customer" }] },
  ] as PageComponent[];
  // The rule looks at this result and not at what was entered, so the reason can be hidden only
  // after the calculation has run.
  const calculations = [{ display: "{verdict}", formula: "{result}" }];
  const rule = {
    rule: "{verdict} && {verdict} != 'Refused'",
    fields: ["reason"],
    config: { hidden: true },
  };
  // The verdict is missing here and is calculated on opening. "Rejected" then hides the reason,
  // while "former" is hidden by its container without any rule.
  const held = { result: "Rejected", reason: "Open seams", former: "A3", payer: "Buyer", buyer: true };
  const data = Object.entries(held).map(([k, v]) => ({ k, v }));
  // The document's last change lies between the two that the cases give the template, which makes
  // the design either older or newer than the document.
  const { controller, document, find } = openTestForm(fields, {
    document: { data, lastChange: "2026-01-01", ...more },
    template: { lastChange, calculations, conditionalStyles: [rule] },
  });
  for (const [at, text] of typed.entries()) {
    // The second text goes into the reason, which "Refused" has just made visible; "Accepted"
    // hides it again. The pause after each lets the rule take effect before the next is typed.
    find<BaseField>(at === 1 ? "reason" : "result").setValue(text);
    await clock.advance(1000);
  }
  controller.beforeExit();
  const leaving = controller.reset();
  await clock.advance(1000);
  await leaving;
  expect([document.getValue("reason"), document.getValue("former")]).toEqual(left);
});

test("results that are cleared when hidden are the same when the document is left and opened again", async () => {
  const cleared = { clearHiddenData: true };
  const fields = [
    { xtype: "textfield", key: "kind" },
    { xtype: "numberfield", key: "price" },
    { xtype: "numberfield", key: "fee", ...cleared },
    { xtype: "numberfield", key: "total" },
    { xtype: "textfield", key: "verdict", ...cleared },
    { ...table("lines", [number("qty"), number("cost", { ...cleared, summaryType: "sum" })]), rows: 1 },
    { ...table("hours", [number("count"), number("pay", { summaryType: "sum" })]), ...cleared, rows: 1 },
    {
      xtype: "dynamicpanel",
      key: "rooms",
      rows: 2,
      items: [
        { xtype: "numberfield", key: "width" },
        { xtype: "container", itemId: "_more", items: [{ xtype: "numberfield", key: "area", ...cleared }] },
      ],
    },
  ] as PageComponent[];
  const hide = (rule: string, field: string) => ({ rule, fields: [field], config: { hidden: true } });
  // The total is listed before the results it adds up, so the order of the list must not matter. A
  // fee, hours or area that is hidden must drop out of it.
  const settings = {
    calculations: [
      { formula: "{fee} + {price} + {hours-pay-sum} + {rooms.area}", display: "{total}" },
      { formula: "{price} / 10 || null", display: "{fee}" },
      { formula: "{price} > 50 ? 'OK' : 'high'", display: "{verdict}" },
      { formula: "{lines.qty} * {price} || null", display: "{lines.cost}" },
      { formula: "{hours.count} * 20 || null", display: "{hours.pay}" },
      { formula: "{rooms.width} * 3 || null", display: "{rooms.area}" },
    ],
    conditionalStyles: [
      hide("{kind} == 'gift'", "fee"),
      hide("{kind} == 'gift'", "hours"),
      hide("{verdict} == 'OK'", "verdict"), // stays, as it is the reason
      hide("{rooms.width} > 5", "rooms._more"),
    ],
  };
  const open = async (document: object) => {
    const opened = openTestForm(fields, { document, template: settings });
    await clock.advance(1000);
    opened.form.takeTyped();
    return opened;
  };
  // Leaves the form completely and returns what would be stored, marked as unchanged, so that the
  // next opening shows whether it alters anything.
  const leave = async ({ controller, document }: Opened) => {
    controller.beforeExit();
    const left = controller.reset();
    await clock.advance(1000);
    await left;
    return { ...document.toPlain(), dirty: false };
  };

  const first = await open({ data: Object.entries({ kind: "gift", price: 60 }).map(([k, v]) => ({ k, v })) });
  // A fee of 6 would follow from the price, but a gift hides it, so the total is 60 and not 66. As
  // an order the document has both the fee and the 66.
  expect(valuesOf(first.document)).toEqual({ kind: "gift", price: 60, total: 60, verdict: "OK" });
  first.find<BaseField>("kind").setValue("order");
  first.find<Table>("lines").source.records[0].set({ qty: 2 });
  await clock.advance(1000);
  const ordered = { kind: "order", price: 60, fee: 6, total: 66, verdict: "OK" };
  const lines = { "lines.0.qty": 2, "lines.0.cost": 120, "lines-cost-sum": 120 };
  expect(valuesOf(first.document)).toEqual({ ...ordered, ...lines });

  // What a user may not see or change has the same results for all.
  const keyRestrictions = [
    { key: "fee", type: 1 },
    { key: "rooms", type: 2 },
  ];
  const accessRestriction = { isBlacklist: true, keyRestrictions };
  // Passed on from seed to seed: each begins with the document that the one before has left, so a
  // failing seed can't be repeated without those before it.
  let stored: object = await leave(first);
  for (let seed = 1; seed <= 40; seed += 1) {
    const random = randomFrom(seed * 7919);
    const opened = await open(stored);
    for (let step = 0; step < 4; step += 1) {
      const value = random(9) * 10;
      // Functions, so that only the one picked below runs. Prices above 50 turn the verdict to
      // "OK", and widths above 5 hide the area of that room.
      const changes = [
        () => opened.find<BaseField>("kind").setValue(["gift", "order"][random(2)]),
        () => opened.find<BaseField>("price").setValue(value),
        () => opened.find<Table>("lines").source.records[0].set({ qty: value }),
        () => opened.find<Table>("hours").source.records[0].set({ count: value }),
        () => opened.find<BaseField>(`rooms.${random(2)}.width`).setValue(random(9)),
      ];
      changes[random(changes.length)]();
      // Longer than the 10 ms that changes wait, so each is written before the next one.
      await clock.advance(20);
    }
    stored = await leave(opened);
    // Every second seed opens the document with restrictions, and its entries must still be the
    // same as without them.
    const again = await open(seed % 2 ? stored : { ...stored, accessRestriction });
    const { document } = again;
    expect([valuesOf(document), document.dirty], `seed ${seed}`).toEqual([valuesOf(opened.document), false]);
    again.controller.release();
  }
});
