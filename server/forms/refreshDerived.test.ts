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
const content = { title: "Lot 1", data: keys.map((k) => ({ k, v: 2 })), files: [] } as unknown as FormContent;

test.each([
  [["lot"], "Lot 2", ["lot", "lot-display", "other", "lines.0.qty", "lines-qty-sum"]],
  [["lines.0.qty"], "Lot 1", ["lot", "lot-display", "other", "lines.0.qty", "lines-qty-sum"]],
])("what follows from %s is never out of date", (changed, title, expected) => {
  const refreshed = refreshDerived(content, changed, template);
  expect([refreshed.title, refreshed.data.map(({ k }) => k)]).toEqual([title, expected]);
});
