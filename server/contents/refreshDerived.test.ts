/*
 * Checks which stored results are worked out anew after a change, and which stay, disappear or
 * pass the change on. The tests build small templates and documents as plain objects and cast them
 * where the record types ask for more. Most pass them with the changed data keys to
 * refreshDerived; two give withOwnResults a made document and the one it comes from. Stored
 * results often contradict their formulas, so that a value that was kept can be told from one that
 * was renewed.
 */
import { expect, test } from "vitest";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { refreshDerived, withOwnResults } from "./refreshDerived.ts";

/**
 * The formula of grade reads total, which comes after it, so the order of this list can't be the
 * order of the work. Because age calls year() and colour has a colour-display beside it, both
 * count as results that only an open document can have. A gift hides fee, which is then cleared.
 */
const template = {
  name: "Report",
  titleTpl: "Lot {lot}",
  keyMap: [
    ...["lines.qty", "lines-qty-sum", "colour", "colour-display"].map((key) => ({ key })),
    { key: "photo", type: "file" },
  ],
  pages: [{ xtype: "page", items: [{ xtype: "numberfield", key: "fee", clearHiddenData: true }] }],
  calculations: [
    { display: "{grade}", formula: "{total} > 3 ? 'A' : 'B'" },
    { display: "{total}", formula: "{lines-qty-sum} + {lot}" },
    { display: "{other}", formula: "{note} + 1" },
    { display: "{age}", formula: "{lot} + year()" },
    { display: "{fee}", formula: "{lot} * 2" },
    { display: "{colour}", formula: "{lot} > 3 ? 'red' : 'blue'" },
    { display: "{sum}", formula: "{fee} + {lot} + {photo}" },
  ],
  conditionalStyles: [{ rule: "{kind} == 'gift'", fields: ["fee"], config: { hidden: true } }],
} as unknown as Template;
/**
 * None of these is what its formula gives for the values below, so a former value in the outcome
 * shows that its formula wasn't applied.
 */
const former = { other: 9, grade: "?", total: 9, age: 9, fee: 9, colour: "?", sum: 9 };

// For an order, fee is 3 * 2 = 6 and sum is 6 + 3 + 1 = 10, where the one file under photo counts
// as 1. For a gift, fee is gone and adds nothing, which leaves 3 + 1 = 4.
test.each([
  [
    "what follows from a changed value, but not what only an open document can tell",
    "order",
    { fee: 6, sum: 10 },
  ],
  ["no result that is cleared when hidden, and what follows from that", "gift", { sum: 4 }],
])("the server works out %s", (_, kind, expected) => {
  const values = { kind, lot: 3, "lines.0.qty": 2, "lines-qty-sum": 2 };
  const data = Object.entries({ ...values, ...former }).map(([k, v]) => ({ k, v }));
  const content = { title: "Lot 1", data, files: [{ key: "photo" }] } as unknown as FormContent;
  const refreshed = refreshDerived(content, ["lot", "kind"], template);
  const result = Object.fromEntries(refreshed.data.map(({ k, v }) => [k, v]));
  // As note hasn't changed, other keeps its 9, while total becomes 2 + 3 = 5 and grade follows
  // with A. There is no age or colour here: they follow from lot, but are removed rather than left
  // outdated.
  const all = { ...values, other: 9, total: 5, grade: "A", ...expected };
  expect([refreshed.title, result]).toEqual(["Lot 3", all]);
});

// A title is replaced only if a field that it names depends on the change. The repeater leads from
// again back to lot, and next is 2 + 1 = 3, though neither has an entry of its own. In the last
// case the template asks for a._-display, while the document still holds the text under a-display.
test.each([
  ["a field that repeats the changed one", "Lot {again}", { lot: 2 }, "Lot 2"],
  ["a variable that follows from it", "Lot {next}", { lot: 2 }, "Lot 3"],
  [
    "an item that was chosen before its field took several",
    "{lot} {a._-display}",
    { a: "CO", "a-display": "Cotton", lot: 2 },
    "2 Cotton",
  ],
])("a title says %s", (_, titleTpl, values, title) => {
  const template = {
    titleTpl,
    keyMap: ["lot", "again", "a._", "a._-display"].map((key) => ({ key })),
    repeaters: [{ from: "lot", to: ["again"] }],
    calculations: [{ type: "variable", display: "{next}", formula: "{lot} + 1" }],
  } as unknown as Template;
  const data = Object.entries(values).map(([k, v]) => ({ k, v }));
  const content = { title: "Former", data, files: [] } as unknown as FormContent;
  expect(refreshDerived(content, ["lot"], template).title).toBe(title);
});

test("a cell that was filled in before its column got a formula stays when another row changes", () => {
  const lines = {
    keyMap: [{ key: "lines.qty" }, { key: "lines.cost" }],
    calculations: [{ display: "{lines.cost}", formula: "{lines.qty} * 3 + {fee}" }],
    formulaTimes: { "lines.cost": { since: "2", changed: "2" } },
  } as unknown as Template;
  const values = {
    "lines.0.qty": 2,
    "lines.0.cost": 3,
    "lines.1.qty": 5,
    "lines.1.cost": 77,
    "lines.2.cost": 9,
  };
  const data = Object.entries(values).map(([k, v]) => ({ k, v }));
  const costsAfter = (...changed: string[]) => {
    const refreshed = refreshDerived({ data, files: [] } as unknown as FormContent, changed, lines);
    return Object.fromEntries(refreshed.data.filter(({ k }) => k.endsWith("cost")).map(({ k, v }) => [k, v]));
  };
  // Only rows 0 and 2 are worked out: 2 * 3 = 6, where the missing fee adds nothing, and no cost
  // at all without a qty. Row 1 keeps 77, although its formula would give 15.
  expect(costsAfter("lines.0.qty", "lines.2.qty")).toEqual({ "lines.0.cost": 6, "lines.1.cost": 77 }); // the latter was emptied
  // A value outside the table reaches all its rows, so here 77 does give way to 5 * 3 = 15.
  expect(costsAfter("fee")).toEqual({ "lines.0.cost": 6, "lines.1.cost": 15 });
});

test("what was entered for a result stays when something else changes beside it", () => {
  const bill = {
    keyMap: ["lines.text", "lines.qty", "lines-qty-sum", "lines.cost"].map((key) => ({ key })),
    calculations: [
      { display: "{lines.cost}", formula: "{lines.qty} * 3" },
      { display: "{total}", formula: "{lines-qty-sum} * 3" },
      { display: "{net}", formula: "{gross} - {tare}" },
      { display: "{gross}", formula: "{net} + {tare}" },
    ],
  } as unknown as Template;
  // By their formulas, lines.0.cost would be 6 and total 18, so 5 and 15 stand for what somebody
  // has typed over them. The same goes for net below, which would be 10.
  const values = { "lines.0.qty": 2, "lines.0.cost": 5, "lines.1.qty": 4, "lines-qty-sum": 6, total: 15 };
  const weights = { gross: 10.5, tare: 0.5, net: 9 };
  const changedBy = (...changed: string[]) => {
    const data = Object.entries({ ...values, ...weights }).map(([k, v]) => ({ k, v }));
    const refreshed = refreshDerived({ data, files: [] } as unknown as FormContent, changed, bill);
    return Object.fromEntries(refreshed.data.map(({ k, v }) => [k, v]));
  };
  // No formula reads the text, so a change in the same row must not touch the cost beside it.
  expect(changedBy("lines.0.text")).toEqual({ ...values, ...weights });
  // The changed row gets 4 * 3 = 12 and total becomes 6 * 3 = 18, but the 5 in row 0 stays.
  expect(changedBy("lines.1.qty")).toEqual({ ...values, ...weights, "lines.1.cost": 12, total: 18 });
  // Both net and gross read tare, and each other. The outcome is net = 10.5 - 0.5 = 10 with gross
  // unchanged; starting from the old net would have made gross 9.5.
  expect(changedBy("tare")).toEqual({ ...values, ...weights, net: 10 });
});

test("weights that follow from each other stay in a document that is made of another, though the tare stays behind", () => {
  const calculations = [
    { display: "{net}", formula: "{gross} - {tare}" },
    { display: "{gross}", formula: "{net} + {tare}" },
  ];
  const of = (values: object) => ({ data: Object.entries(values).map(([k, v]) => ({ k, v })), files: [] });
  const template = { keyMap: [], calculations } as unknown as Template;
  // The missing tare counts as a difference from which both weights follow. They are exempt from
  // removal because their formulas are circular: without gross, nothing would be left to work
  // either of them out from.
  const { data } = withOwnResults(of({ gross: 10.5 }), of({ gross: 10.5, tare: 0.5 }), template);
  expect(data).toContainEqual({ k: "gross", v: 10.5 });
});

test("what follows from a result does so also where that is up to date already", () => {
  const calculations = [
    { display: "{double}", formula: "{qty} != null ? {qty} * 2 : null" },
    { display: "{sum}", formula: "{double} + 10" },
  ];
  // Here double already equals 5 * 2, so working it out changes nothing. The outdated sum must
  // still become 10 + 10 = 20, which it wouldn't if only altered results were passed on.
  const data = Object.entries({ qty: 5, double: 10, sum: 10 }).map(([k, v]) => ({ k, v }));
  const content = { data, files: [] } as unknown as FormContent;
  const refreshed = refreshDerived(content, ["qty"], { keyMap: [], calculations } as unknown as Template);
  expect(refreshed.data).toContainEqual({ k: "sum", v: 20 });
});

test("totals of tables in repeated parts follow, also where a rule hides rows, and results that read them", () => {
  const rooms = {
    keyMap: [{ key: "rooms.parts.price" }, { key: "rooms.parts-price-sum" }, { key: "rooms.total" }],
    calculations: [{ display: "{rooms.total}", formula: "{rooms.parts-price-sum} * 2" }],
    conditionalStyles: [
      { rule: "{rooms.parts.price} > {limit}", fields: ["rooms.parts."], config: { hidden: true } },
    ],
  } as unknown as Template;
  const values = {
    limit: 5,
    "rooms.0.parts.0.price": 3,
    "rooms.0.parts.1.price": 9,
    "rooms.0.parts-price-sum": 12,
  };
  const data = Object.entries({ ...values, "rooms.0.total": 24 }).map(([k, v]) => ({ k, v }));
  // Either change leads to the same outcome: the price of 9 exceeds the limit of 5, so its row is
  // hidden and the sum is 3 instead of 12, and the room's total 3 * 2 = 6. The hidden price itself
  // stays stored, as nothing asks to clear it.
  for (const changed of ["limit", "rooms.0.parts.0.price"]) {
    const content = { data, files: [] } as unknown as FormContent;
    const refreshed = refreshDerived(content, [changed], rooms).data.map(({ k, v }) => [k, v]);
    const expected = { ...values, "rooms.0.parts-price-sum": 3, "rooms.0.total": 6 };
    expect(Object.fromEntries(refreshed)).toEqual(expected);
  }
});

test("a total stays where only its user knows what a text says that a column of numbers has kept", () => {
  const totalOf = (type: string, ...shares: string[]) => {
    const template = { keyMap: [{ key: "t.share", type }, { key: "t-share-sum" }] } as unknown as Template;
    const rows = shares.map((v, row) => ({ k: `t.${row}.share`, v }));
    const content = { data: [{ k: "t-share-sum", v: 1236 }, ...rows], files: [] } as unknown as FormContent;
    return refreshDerived(content, ["t.0.share"], template).data.find(({ k }) => k === "t-share-sum")?.v;
  };
  // In a number column, "1,234" may be read in two ways, so the stored 1236 stays. There "1,5" can
  // only be 1.5, which gives 3.5, and in a string column "1,234" is read as 1.234, which gives
  // 3.234.
  const totals = [
    totalOf("number", "1,234", "2"),
    totalOf("number", "1,5", "2"),
    totalOf("string", "1,234", "2"),
  ];
  expect(totals).toEqual([1236, 3.5, 3.234]);
});

test("what is counted in the rows of a document that is made of others counts for its results, too", () => {
  const template = {
    keyMap: ["chart.uppTol", "chart-defectiveCount", "chart-sampleCount"].map((key) => ({ key })),
    pages: [{ xtype: "page", items: [{ xtype: "measurementtable", key: "chart" }] }],
    calculations: [{ display: "{result}", formula: "{chart-defectiveCount} > 0 ? 'Rejected' : 'Accepted'" }],
  } as unknown as Template;
  const rows = {
    "chart.0.uppTol": 1,
    "chart.0.sizes.0.name": "S",
    "chart.0.sizes.0.measurements.0._": 2,
  };
  const data = Object.entries({ ...rows, result: "Accepted" }).map(([k, v]) => ({ k, v }));
  // Both arguments are the same document, so the only differences are the counts that are added to
  // the made one. The 2 measured against an uppTol of 1 brings the defective count above 0, and
  // the stored result has to follow.
  const { data: results } = withOwnResults({ data, files: [] }, { data, files: [] }, template);
  expect(results.find(({ k }) => k === "result")?.v).toBe("Rejected");
});

test("a formula that names a value's text reads the value where the field, no list any more, stores no text", () => {
  const template = {
    keyMap: ["colour", "lines.size", "says", "lines.says"].map((key) => ({ key, type: "string" })),
    calculations: [
      { display: "{says}", formula: "{colour-display}" },
      { display: "{lines.says}", formula: 'join([{colour-display}, {lines.size-display}], " ")' },
    ],
  } as unknown as Template;
  const data = Object.entries({ colour: "red", "lines.0.size": "S", "lines.1.size": "M" }).map(([k, v]) => ({
    k,
    v,
  }));
  const refreshed = refreshDerived(
    { data, files: [] } as unknown as FormContent,
    ["colour", "lines.0.size"],
    template,
  );
  const results = refreshed.data.filter(({ k }) => k.endsWith("says")).map(({ v }) => v);
  // Although only the size of row 0 is named as changed, row 1 gets its text too, because colour
  // lies outside the rows and is read in each of them.
  expect(results).toEqual(["red", "red S", "red M"]);
});
