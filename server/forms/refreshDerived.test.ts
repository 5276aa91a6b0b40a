/*
 * Checks which stored values survive refreshDerived when a key changes. Formula results that
 * depend on that key, even through another result, are dropped, whereas table totals are worked
 * out again and stay. The title is remade only if it names something affected.
 */
import { expect, test } from "vitest";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";
import { refreshDerived } from "./refreshDerived.ts";

const template = {
  name: "Report",
  titleTpl: "Lot {lot}",
  keyMap: [{ key: "lines.qty" }, { key: "lines-qty-sum" }],
  calculations: [
    { display: "{grade}", formula: "if({total} > 3, 'A', 'B')" },
    { display: "{total}", formula: "{lines-qty-sum} + {lot}" },
    { display: "{other}", formula: "{note} + 1" },
  ],
} as unknown as Template;
const keys = ["lot", "lot-display", "total", "grade", "other", "lines.0.qty", "lines-qty-sum"];
/**
 * The title says 1 while lot holds 2, so a title of "Lot 2" proves that it was made anew.
 */
const content = { title: "Lot 1", data: keys.map((k) => ({ k, v: 2 })), files: [] } as unknown as FormContent;

// Both changes reach total, and grade through it; other reads only note and stays.
test.each([
  [["lot"], "Lot 2", ["lot", "lot-display", "other", "lines.0.qty", "lines-qty-sum"]],
  [["lines.0.qty"], "Lot 1", ["lot", "lot-display", "other", "lines.0.qty", "lines-qty-sum"]],
])("what follows from %s is never out of date", (changed, title, expected) => {
  const refreshed = refreshDerived(content, changed, template);
  expect([refreshed.title, refreshed.data.map(({ k }) => k)]).toEqual([title, expected]);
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
  // No row contains limit, so only the rule ties it to the sum.
  for (const changed of ["limit", "rooms.0.parts.0.price"]) {
    const refreshed = refreshDerived({ ...content, data }, [changed], rooms).data.map(({ k, v }) => [k, v]);
    // Price 9 exceeds the limit of 5, so the sum drops from 12 to 3, and the total of 24 is gone.
    expect(Object.fromEntries(refreshed)).toEqual({ ...values, "rooms.0.parts-price-sum": 3 });
  }
});
