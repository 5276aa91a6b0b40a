/*
 * Checks where stored values end up once a field has changed between holding one value and holding
 * several choices. The same kind of data goes through a whole ClosedForm, through presentValues
 * and through repeatedValues. The first and last tests compare objects built from keys and values,
 * so the order of the entries does not matter there; the second compares a plain list, where it
 * does.
 */
import { expect, test } from "vitest";
import type { KeyMapRow } from "../templates/KeyMapRow";
import { rebuildDataSchema } from "../templates/rebuildDataSchema";
import { ClosedForm } from "./ClosedForm";
import { presentValues } from "./convertedChoices";
import { repeatedValues } from "./repeatedValues";

/**
 * The names are endings of a key: the empty one is for the value itself, the others for what is
 * stored beside it. Wool has no filter, so a missing detail is covered too.
 */
const cotton = { "": "CO", "-display": "Cotton", "-filter": "plants" };
const wool = { "": "WO", "-display": "Wool" };
/**
 * With "a.0._" and wool this gives "a.0._": "WO" and "a.0._-display": "Wool".
 */
const at = (key: string, item: object) =>
  Object.fromEntries(Object.entries(item).map(([end, v]) => [key + end, v]));

test.each([
  ["a single value", "vexo-tagfield", at("a", cotton), at("a.0._", cotton)],
  [
    "one that is chosen beside others",
    "vexo-tagfield",
    { ...at("a", cotton), ...at("a.0._", wool) },
    { ...at("a.0._", wool), ...at("a.1._", cotton) },
  ],
  [
    "one that was chosen again",
    "vexo-tagfield",
    { ...at("a", wool), ...at("a.0._", wool) },
    at("a.0._", wool),
  ],
  [
    "one in each row",
    "vexo-tagfield",
    { ...at("p.0.b", wool), ...at("p.2.b", cotton) },
    { ...at("p.0.b.0._", wool), ...at("p.2.b.0._", cotton) },
  ],
  ["the only choice", "combo", at("a.0._", cotton), at("a", cotton)],
  [
    "the only choice, beside a newer value",
    "combo",
    { ...at("a", wool), ...at("a.0._", cotton) },
    { ...at("a", wool), ...at("a.0._", cotton) },
  ],
  [
    "too many choices",
    "combo",
    { ...at("a.0._", wool), ...at("a.1._", cotton) },
    { ...at("a.0._", wool), ...at("a.1._", cotton) },
  ],
])("a list field that has become another kind finds %s", (_, xtype, stored, expected) => {
  // The field stands both alone and in the rows of a panel, so one form serves the cases with "a"
  // and those with "p.0.b".
  const rows = { xtype: "dynamicpanel", key: "p", items: [{ xtype, key: "b" }] };
  const pages = [{ xtype: "page", items: [{ xtype, key: "a" }, rows] }];
  const data = Object.entries(stored).map(([k, v]) => ({ k, v }));
  const form = new ClosedForm({ data, files: [] }, { pages, ...rebuildDataSchema({ pages }) });
  expect(Object.fromEntries(form.data.map(({ k, v }) => [k, v]))).toEqual(expected);
});

test("what fields of other types have left is read as the screen shows it", () => {
  const keyMap = [
    { key: "t.weight", type: "number" },
    { key: "t.done", type: "boolean" },
  ] as KeyMapRow[];
  // A blank text is passed on unread, and "n/a" stays because it is no number. "No" leaves no
  // entry at all, so five entries become four.
  const stored = [
    { k: "t.0.weight", v: "1,50" },
    { k: "t.1.weight", v: "n/a" },
    { k: "t.2.weight", v: "" },
    { k: "t.0.done", v: "on" },
    { k: "t.1.done", v: "No" },
  ];
  expect(presentValues(keyMap)(stored).map(({ v }) => v)).toEqual([1.5, "n/a", "", true]);
});

test("where a field of several choices repeats a single one, its value is one of them", () => {
  const items = [
    { xtype: "combo", key: "s" },
    { xtype: "vexo-tagfield", key: "m" },
  ];
  const { keyMap } = rebuildDataSchema({ pages: [{ xtype: "page", items }] });
  const data = Object.entries(at("s", wool)).map(([k, v]) => ({ k, v }));
  // The result holds just the repeated entries, already under the first choice's key, and not
  // those of "s".
  const repeated = repeatedValues(data, { keyMap, repeaters: [{ from: "s", to: ["m"] }] });
  expect(Object.fromEntries(repeated.map(({ k, v }) => [k, v]))).toEqual(at("m.0._", wool));
});
