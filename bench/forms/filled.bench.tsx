/*
 * Measures how long a form takes to open when its 1,000 fields hold values of five kinds. Fields
 * and values are made from the same list of kinds, and the combos draw on one list loaded
 * beforehand. The form is opened once without drawing, against bare observables, and once with its
 * first page, against plain inputs.
 */
import { observable } from "mobx";
import { test } from "vitest";
import { Lists } from "../../src/data/lists/Lists";
import { compare } from "../compare";
import { draw } from "../draw";
import { drawPage, makeTemplate, openForm } from "./openForm";

const upTo = <T,>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, index) => make(index));

/**
 * Each kind comes with a function for its value at an index. Days may run past the month, as Date
 * carries them over: index 32 is 1 February 2026. Combos repeat after 50, so index 53 gives "Item
 * 3", which the list of 50 items contains.
 */
const kinds: readonly (readonly [xtype: string, valueAt: (index: number) => unknown])[] = [
  ["textfield", (index) => `Finding ${index}`],
  ["numberfield", (index) => index / 4],
  ["datefield", (index) => new Date(2026, 0, index).toISOString()],
  ["combo", (index) => `Item ${index % 50}`],
  ["checkbox", () => true],
];
/**
 * Takes the kinds in turn, which makes 200 fields of each and 20 of each on a page.
 */
const fields = upTo(1000, (index) => {
  const [xtype] = kinds[index % kinds.length];
  return { xtype, key: `f${index}`, itemId: `_f${index}`, fieldLabel: `Field ${index}`, width: 400 };
});
const data = Object.fromEntries(fields.map(({ key }, index) => [key, kinds[index % kinds.length][1](index)]));

test("open a filled form of 1,000 fields on 10 pages: texts, numbers, days, items of a list and ticks", async () => {
  Lists.loadData([{ id: "l", listId: "l", items: upTo(50, (at) => ({ id: `${at}`, t: `Item ${at}` })) }]);
  // Lists are tied to a combo by its itemId, such as _f3, and not by its key f3.
  const lists = fields
    .filter(({ xtype }) => xtype === "combo")
    .map(({ itemId }) => ({ key: itemId, type: "user", listId: "l" }));
  const template = makeTemplate(
    upTo(10, (page) => fields.slice(page * 100, page * 100 + 100)),
    { lists },
  );

  await compare("Open a filled form of 1,000 fields, undrawn", {
    "a plain observable for each field": () =>
      fields.map((field) => observable({ ...field, value: data[field.key] })),
    Vexo: () => openForm(template, data).close(),
  });
  await compare("Open a filled form of 1,000 fields, at its first page", {
    "plain React, the page in view": () => draw(<PlainPage />).close(),
    Vexo: () => {
      const form = openForm(template, data);
      drawPage(form.pages.children[0]).close();
      form.close();
    },
  });
});

/**
 * Draws the first 100 fields as uncontrolled inputs, with each value as text: a tick reads "true".
 */
function PlainPage() {
  return fields.slice(0, 100).map(({ key, fieldLabel }) => (
    <div key={key}>
      <label htmlFor={key}>{fieldLabel}</label>
      <input id={key} defaultValue={String(data[key])} />
    </div>
  ));
}
