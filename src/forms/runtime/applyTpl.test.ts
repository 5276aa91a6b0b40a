/*
 * Checks how applyTpl turns a text with names in braces into a title or a key, for a whole
 * document or for one row. A single set of values serves all cases; expand builds a fresh document
 * and template from it on each call, so no case can change what another one sees.
 */
import { expect, test } from "vitest";
import { applyTpl } from "../../base/calculation/applyTpl";
import { Form } from "../../data/documents/Form";
import { Template } from "../../data/templates/Template";
import { OpenForm } from "./OpenForm";

/**
 * Row 1 stands before row 0, so the result "A, B" shows that values follow the row numbers. The
 * sum is 0.30000000000000004 in floating point, which the expected "0.3" has to hide.
 */
const data = {
  name: "{total} [a]",
  total: 3,
  sum: 0.1 + 0.2,
  cost: 59.55355,
  "rows-price-sum": 59.55355,
  "rows.1.no": "B",
  "rows.0.no": "A",
  "rows.1.parts.0.size": 10,
  "rows.1.parts.1.size": 20,
  "rows.2.only": "here",
  colour: "Red",
  "rows.0.part": "1",
  "rows.0.part-display": "Sole",
  "rows.1.part": "Heel",
};

function expand(text: string, rowPath?: string, requireAll = true): string | false {
  const document = new Form({ data: Object.entries(data).map(([k, v]) => ({ k, v })) });
  // The column states three decimals and the cost field states none: the same 59.55355 comes out
  // as 59.554 in one and 59.55 in the other.
  const price = { xtype: "numbercol", key: "price", decimalPrecision: 3, summaryType: "sum" };
  const fields = [
    { xtype: "numberfield", key: "cost" },
    { xtype: "table", key: "rows", columns: [price] },
  ];
  const template = new Template({ pages: [{ xtype: "page", items: fields }] });
  template.updateProperties();
  return applyTpl(new OpenForm("enabled", document, template), text, { requireAll, rowPath });
}

test.each([
  ["a value that looks like a placeholder stays as it is", "{name}: {total}", undefined, "{total} [a]: 3"],
  ["all values, or the first and a count", "{rows.no}[, ] {rows.no}+", undefined, "A, B A(+1)"],
  ["a sum without a tail of digits", "{sum}", undefined, "0.3"],
  ["numbers as their fields and columns show them", "{cost} {rows-price-sum}", undefined, "59.55 59.554"],
  [
    "an item without a name of its own",
    "{colour-display}: {rows.part-display}[, ]",
    undefined,
    "Red: Sole, Heel",
  ],
  ["a row has its own values", "{rows.no}", "rows.1.", "B"],
  ["a row doesn't take the only value of another one", "{rows.only}", "rows.1.", false],
  [
    "an inner row sees the values of the row around it",
    "{rows.no}{rows.parts.size}",
    "rows.1.parts.1.",
    "B20",
  ],
  ["an inner row doesn't see another outer one", "{rows.only}", "rows.1.parts.1.", false],
  ["a missing value makes a key useless", "{total}{missing}", undefined, false],
])("%s", (_, text, rowPath, expected) => {
  expect(expand(text, rowPath)).toBe(expected);
});

// The space before the missing name stays, as nothing trims the result.
test("a title leaves out what is missing", () => {
  expect(expand("{total} {missing}", undefined, false)).toBe("3 ");
});
