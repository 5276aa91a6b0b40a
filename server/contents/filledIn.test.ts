/*
 * Gives a document a new number through `withOwnNumber`, then looks at what must follow from it
 * and what must stay.
 */
import { expect, test } from "vitest";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { withOwnNumber } from "./filledIn.ts";

test("documents that are made alike have a number each, and what follows from it", () => {
  const field = (key: string, more = {}) => ({ xtype: "textfield", itemId: `_${key}`, key, ...more });
  const no = field("no", { autofill: "simpleid", autofillPrefix: "R-" });
  const maker = field("maker", { autofill: "userrealname" });
  // Two things depend on `no`: the calculation writes `label`, and `titleTpl` makes the title.
  const template = {
    pages: [{ xtype: "page", itemId: "_page", items: [no, maker, field("label")] }],
    keyMap: ["no", "maker", "label"].map((key) => ({ key })),
    calculations: [{ formula: '"No. " + {no}', display: "{label}" }],
    titleTpl: "{no}",
  } as unknown as Template;
  // "Ann" is filled in too, but `userrealname` gives no number, so it stays.
  const entries = [
    { k: "no", v: "R-1", filledIn: true },
    { k: "maker", v: "Ann", filledIn: true },
    { k: "label", v: "No. R-1" },
  ];
  const content = { data: entries, files: [], title: "R-1" } as unknown as FormContent;
  const { data, title } = withOwnNumber(content, template);
  const values = Object.fromEntries(data.map(({ k, v }) => [k, v]));
  // The lookahead refuses just "R-1", the former number; "R-12" would pass.
  expect(title).toMatch(/^R-(?!1$)/);
  expect(values).toEqual({ no: title, maker: "Ann", label: `No. ${title}` });
  // A number that was copied on purpose stays.
  const copied = { ...content, data: entries.map(({ k, v }) => ({ k, v })) };
  // Without `filledIn` no entry changes, and `toBe` expects the very same object back.
  expect(withOwnNumber(copied, template)).toBe(copied);
});
