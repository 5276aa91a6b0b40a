/*
 * Measures forms of 1,000 text fields on 10 pages: opening them, typing into a field with rules
 * and formulas, and changing a number that 100 results depend on. Templates and values come from
 * the same pages and data that the plain React baselines use. The typing tests open and draw once,
 * then type a new text in each run. Where the consequences count too, takeOver brings them about
 * at once instead of waiting for a pause.
 */
import { memo, useState } from "react";
import { flushSync } from "react-dom";
import { test } from "vitest";
import { compare } from "../compare";
import { draw, typeInto } from "../draw";
import { drawComponent, makeTemplate, openForm } from "./openForm";

const FIELDS = 100;
const numbers = Array.from({ length: FIELDS }, (_, index) => index);

/**
 * Keys hold page and place, as in p3f7 for the eighth field of the fourth page. The rules,
 * formulas and baselines below rely on this pattern.
 */
const pages = Array.from({ length: 10 }, (_, page) =>
  numbers.map((index) => ({
    xtype: "textfield",
    key: `p${page}f${index}`,
    fieldLabel: `Field ${index}`,
    width: 400,
  })),
);
const data = Object.fromEntries(pages.flat().map(({ key }) => [key, `Value of ${key}`]));

test("open a form of 1,000 fields on 10 pages", async () => {
  const template = makeTemplate(pages);
  // Opens the form with all ten pages but draws the first, then takes the view away before it
  // closes the form.
  const open = () => {
    const form = openForm(template, data);
    drawComponent(form.pages.children[0]).close();
    form.close();
  };
  await compare("Open 1,000 fields on 10 pages", {
    "plain React, the page in view": () => draw(<PlainPage fields={pages[0]} />).close(),
    Vexo: open,
    "Vexo, undrawn": () => openForm(template, data).close(),
  });
  // The same Vexo case against a baseline that draws all 1,000 inputs, where the one above draws
  // 100.
  await compare("Open 1,000 fields on 10 pages", {
    "plain React, all pages": () =>
      draw(pages.map((fields) => <PlainPage key={fields[0].key} fields={fields} />)).close(),
    Vexo: open,
  });
});

test("type a character, with 100 rules and 100 formulas", async () => {
  const results = numbers.map((index) => ({ xtype: "textfield", key: `r${index}`, readOnly: true }));
  // Formula 50 joins p0f50 and p1f50 into r50, which is on the added eleventh page. Rule 50 looks
  // at p0f50 and would style it and p2f50. The typed texts are never "x", so the rules are checked
  // but don't come to hold.
  const template = makeTemplate([...pages, results], {
    calculations: numbers.map((index) => ({
      formula: `{p0f${index}} + " " + {p1f${index}}`,
      display: `{r${index}}`,
    })),
    conditionalStyles: numbers.map((index) => ({
      rule: `{p0f${index}} == "x"`,
      fields: [`p0f${index}`, `p2f${index}`],
      style: { color: "red" },
      config: { readOnly: true },
    })),
  });
  const form = openForm(template, data);
  const page = drawComponent(form.pages.children[0]);
  const plain = draw(<PlainPage fields={pages[0]} />);

  // Shared by the three cases, so each text typed is new. React ignores an input event that leaves
  // the value as it was.
  let turn = 0;
  await compare("Type a character, with 100 rules and 100 formulas", {
    "plain React": () => typeInto(plain.inputs[50], `Typed ${++turn}`),
    Vexo: () => typeInto(page.inputs[50], `Typed ${++turn}`),
    "Vexo, with all that follows when typing pauses": () => {
      // Types as the case above does, then flushes the same field. The key has to be that of input
      // 50, and the layout is read once more because the flush can change the page after typeInto
      // has measured it.
      typeInto(page.inputs[50], `Typed ${++turn}`);
      flushSync(() => takeOver(form, "p0f50"));
      document.body.getBoundingClientRect();
    },
  });
  plain.close();
  page.close();
  form.close();
});

test("change a number on which 100 fields depend", async () => {
  const results = numbers.map((index) => ({
    xtype: "numberfield",
    key: `r${index}`,
    fieldLabel: `${index}`,
  }));
  // The number and its results take the place of the first page; the other nine remain, so the
  // form keeps its size. Formula 0 multiplies by 1 and formula 99 by 100.
  const template = makeTemplate([[{ xtype: "numberfield", key: "number" }, ...results], ...pages.slice(1)], {
    calculations: numbers.map((index) => ({ formula: `{number} * ${index + 1}`, display: `{r${index}}` })),
  });
  const form = openForm(template, { ...data, number: 1 });
  const page = drawComponent(form.pages.children[0]);
  const plain = draw(<PlainResults />);

  // Starts at 1, the value the form was opened with, so that the first text typed is already a
  // change.
  let turn = 1;
  await compare("Change a number on which 100 fields depend", {
    "plain React": () => typeInto(plain.inputs[0], String(++turn)),
    Vexo: () => {
      typeInto(page.inputs[0], String(++turn));
      flushSync(() => takeOver(form, "number"));
      document.body.getBoundingClientRect();
    },
  });
  // Input 0 is the number, so input 100 is r99, the number times 100: after a turn of 7 it has to
  // show "700". Both cases advance the turn, so this counts on Vexo having had the last one.
  if (page.inputs[100].value !== String(turn * 100)) throw new Error("The fields didn't follow.");
  plain.close();
  page.close();
  form.close();
});

/** What happens by itself a moment after the last key. */
function takeOver({ find, form }: ReturnType<typeof openForm>, key: string): void {
  // Expects the key of the field just typed into. Callers wrap this in flushSync, so that React
  // has drawn the results when it returns.
  find(key).flush();
  form.values.flush();
}

function PlainPage({ fields }: { fields: (typeof pages)[number] }) {
  return (
    <div style={{ display: "flex", flexDirection: "column", alignItems: "flex-start" }}>
      {fields.map(({ key, fieldLabel }) => (
        <PlainInput key={key} id={key} label={fieldLabel} />
      ))}
    </div>
  );
}

/** What any page of inputs needs at the least: a label, and a value in a state. */
function PlainInput({ id, label }: { id: string; label: string }) {
  // The id is also the key into data, so a field without an entry there would start uncontrolled.
  const [value, setValue] = useState(data[id]);
  return (
    <div style={{ width: 400 }}>
      <label htmlFor={id}>{label}</label>
      <input id={id} value={value} onChange={({ currentTarget }) => setValue(currentTarget.value)} />
    </div>
  );
}

/**
 * Keeps the number as text, as the input needs it, and converts it for each result while
 * rendering.
 */
function PlainResults() {
  const [number, setNumber] = useState("1");
  return (
    <div>
      <input value={number} onChange={({ currentTarget }) => setNumber(currentTarget.value)} />
      {numbers.map((index) => (
        <PlainResult key={index} label={String(index)} value={Number(number) * (index + 1)} />
      ))}
    </div>
  );
}

/**
 * A new number changes all 100 values, so memo spares no result then. The empty onChange keeps
 * React from warning about a value without a handler.
 */
const PlainResult = memo(function PlainResult({ label, value }: { label: string; value: number }) {
  return (
    <div>
      <label htmlFor={`result${label}`}>{label}</label>
      <input id={`result${label}`} value={value} onChange={() => {}} />
    </div>
  );
});
