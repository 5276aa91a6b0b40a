import type { Component } from "../../../ui/Component";
import { takesValue, type ValueControl } from "../controls";
import { keyInRow } from "../keyInRow";
import type { OpenForm } from "../OpenForm";

/** The field that a button fills in, in the button's own row. Nothing when the field is locked. */
export function targetOf(form: OpenForm, button: Component): ValueControl | undefined {
  const destination = button.get("destination");
  if (typeof destination !== "string" || !destination) return;
  const target = form.fields.getField(keyInRow(button.keyPath, destination));
  return takesValue(target) && !target.isReadOnly && !target.isDisabled ? target : undefined;
}
