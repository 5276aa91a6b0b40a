import { keyInRow } from "../../base/calculation/rowsOfKeys";
import type { Component } from "../../ui/Component";
import type { OpenForm } from "./OpenForm";

/** The component that a button names as its destination, in the button's own row. */
export function destinationOf(form: OpenForm, button: Component): Component | undefined {
  const destination = button.get("destination");
  if (typeof destination !== "string" || !destination) return;
  return form.fields.getField(keyInRow(button.keyPath, destination));
}
