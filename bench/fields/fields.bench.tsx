/*
 * Compares a page of 1,000 text fields built from components with 1,000 bare React inputs. The
 * first test covers creating them, with and without drawing; the second draws both pages once and
 * then types into one input of each. Both pages take their number of fields from the same list of
 * items.
 */
import { type ReactNode, useState } from "react";
import { test } from "vitest";
import { create } from "../../src/ui/Component";
import { ComponentView } from "../../src/ui/components/ComponentView";
import { draw, typeInto } from "../draw";
import "../../src/ui/components/ContainerView";
import "../../src/ui/fields/views";
import { compare } from "../compare";

const COUNT = 1000;
const items = Array.from({ length: COUNT }, (_, index) => ({
  xtype: "textfield",
  fieldLabel: `Field ${index}`,
  key: `field${index}`,
  value: `Value ${index}`,
}));

/** What any page of inputs needs at the least: a label, and a value in a state. */
function PlainInput({ index }: { index: number }) {
  const [value, setValue] = useState(`Value ${index}`);
  return (
    <div>
      <label htmlFor={`plain${index}`}>Field {index}</label>
      <input id={`plain${index}`} value={value} onChange={(event) => setValue(event.currentTarget.value)} />
    </div>
  );
}

/**
 * Made once for the module, so the baseline's runs mount these elements without making them again,
 * whereas fieldPage creates its components at each call.
 */
const plainPage = (
  <div>
    {items.map(({ key }, index) => (
      <PlainInput key={key} index={index} />
    ))}
  </div>
);

function fieldPage(): ReactNode {
  return <ComponentView component={create("container", { items })} />;
}

function typeCharacter(input: HTMLInputElement): void {
  // Keeps the first eight characters and puts a digit from the clock behind them: "Value 500"
  // becomes "Value 50" and a digit, so the text doesn't grow over many runs.
  typeInto(input, `${input.value.slice(0, 8)}${(performance.now() % 10) | 0}`);
}

test("a page of 1,000 fields", async () => {
  await compare("Create and draw 1,000 fields", {
    "plain inputs": () => draw(plainPage).close(),
    fields: () => draw(fieldPage()).close(),
  });
  await compare("Create 1,000 fields, undrawn", {
    "plain inputs, drawn": () => draw(plainPage).close(),
    fields: () => create("container", { items }),
  });
});

test("one character among 1,000 fields", async () => {
  const plain = draw(plainPage);
  const fields = draw(fieldPage());
  // Looks the input up at each call, so the search through the page is part of both cases alike.
  const inputOf = ({ element }: { element: HTMLElement }) =>
    element.querySelectorAll("input")[500] as HTMLInputElement;
  await compare("Type one character", {
    "plain input": () => typeCharacter(inputOf(plain)),
    field: () => typeCharacter(inputOf(fields)),
  });
  plain.close();
  fields.close();
});
