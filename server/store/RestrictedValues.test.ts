/*
 * Checks which values a restriction keeps from a reader, and that values held back from a sender
 * survive when the document returns. The tests share one template of three text fields and spread
 * it into variants with a calculation or a repeater.
 */
import { expect, test } from "vitest";
import { HIDDEN, OPEN } from "../../src/base/templates/AccessRestriction.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { RestrictedValues } from "./RestrictedValues.ts";

const LONG = "-".repeat(15_000);
const items = ["price", "price-net", LONG].map((key) => ({ xtype: "textfield", key }));
const template = { keyMap: [], pages: [{ xtype: "page", items }] } as unknown as Template;
const hidesPrice = { isBlacklist: true, keyRestrictions: [{ key: "price", type: HIDDEN }] };

test("what belongs to a hidden field goes with it, and keys as long as the longest field hold nobody up", () => {
  const keys = ["price", "price-display", "price-net", "price-net-display", "prices"];
  // A dash can end a field's key, and these keys hold 15,000 each: work at each dash would add up
  // to 15 million steps.
  const long = Array.from({ length: 1000 }, (_, index) => LONG + index);
  const data = [...keys, ...long].map((k) => ({ k, v: 1 }));
  const content = { data, files: [] } as unknown as FormContent;
  const shown = RestrictedValues.of(template, hidesPrice)
    .conceal(content)
    .data.map(({ k }) => k);
  // `price-net` stays although it starts with `price-`, since it is a field itself; `prices` has
  // no dash after `price`.
  expect(shown).toEqual(["price-net", "price-net-display", "prices", ...long]);
});

test("where all but some fields is hidden, so is what no field shows any more, unless a formula needs it", () => {
  const keyRestrictions = [{ key: "price", type: OPEN }];
  const hidesTheRest = { isBlacklist: true, keyRestrictions, defaultKeyRestrictionType: HIDDEN };
  // No item on the page has the key `sum`; only this calculation accounts for it.
  const calculations = [{ display: "{sum}", value: "{price}" }];
  const values = RestrictedValues.of({ ...template, calculations } as unknown as Template, hidesTheRest);
  const keys = ["price", "price-display", "sum", "old", "old-display", "rows.0.old"];
  expect(keys.filter((key) => values.isOutOfSight(key))).toEqual(keys.slice(3));
});

test("what was hidden from a sender finds its rows again, also when it is hidden no longer", () => {
  const repeated = { ...template, repeaters: [{ from: "rows", to: ["list"] }] } as unknown as Template;
  const documentOf = (...names: string[]) => {
    const data = names.map((name, row) => ({ k: `rows.${row}.name`, v: name }));
    return { data, files: [], rowNames: { rows: names } } as unknown as FormContent;
  };
  const before = documentOf("Hat", "Coat");
  before.data.push({ k: "list.0.note", v: "of the hat" }, { k: "list.1.note", v: "of the coat" });
  // With no restriction, the withheld key alone keeps `protect` from returning early. Coat moves
  // from row 1 to row 0, so its note moves from `list.1.note` to `list.0.note`, and Hat's goes
  // with its row.
  const stored = RestrictedValues.of(repeated, null).protect(documentOf("Coat"), before, ["list.note"]);
  // The first entry is the sender's own `rows.0.name`; what is put back follows it.
  expect(stored.data.slice(1)).toEqual([{ k: "list.0.note", v: "of the coat" }]);
});
