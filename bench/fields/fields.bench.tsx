import { type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import { create } from "../../src/ui/Component";
import { ComponentView } from "../../src/ui/components/ComponentView";
import "../../src/ui/components/ContainerView";
import "../../src/ui/fields/views";
import { compare } from "../compare";

const count = 1000;
const items = Array.from({ length: count }, (_, index) => ({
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

/** Draws a page until it is laid out. Answers its element and what takes it away again. */
function draw(page: ReactNode): { element: HTMLElement; remove: () => void } {
  const element = document.body.appendChild(document.createElement("div"));
  const root = createRoot(element);
  flushSync(() => root.render(page));
  element.getBoundingClientRect();
  const remove = () => {
    root.unmount();
    element.remove();
  };
  return { element, remove };
}

/** Types a character as the browser reports it. */
function typeInto(input: HTMLInputElement): void {
  const setter = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  flushSync(() => {
    setter?.call(input, `${input.value.slice(0, 8)}${(performance.now() % 10) | 0}`);
    input.dispatchEvent(new Event("input", { bubbles: true }));
  });
  input.getBoundingClientRect();
}

test("a page of 1,000 fields", async () => {
  await compare("Create and draw 1,000 fields", {
    "plain inputs": () => draw(plainPage).remove(),
    fields: () => draw(fieldPage()).remove(),
  });
  await compare("Create 1,000 fields, undrawn", {
    "plain inputs, drawn": () => draw(plainPage).remove(),
    fields: () => create("container", { items }),
  });
});

test("one character among 1,000 fields", async () => {
  const plain = draw(plainPage);
  const fields = draw(fieldPage());
  const inputOf = ({ element }: { element: HTMLElement }) =>
    element.querySelectorAll("input")[500] as HTMLInputElement;
  await compare("Type one character", {
    "plain input": () => typeInto(inputOf(plain)),
    field: () => typeInto(inputOf(fields)),
  });
  plain.remove();
  fields.remove();
});
