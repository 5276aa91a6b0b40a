import type { Component } from "../../../ui/Component";
import { takesValue, type ValueControl } from "../controls";
import { destinationOf } from "../destinationOf";
import type { OpenForm } from "../OpenForm";

/** The field that a button fills in, in the button's own row. Nothing when the field is locked. */
export function targetOf(form: OpenForm, button: Component): ValueControl | undefined {
  const target = destinationOf(form, button);
  return takesValue(target) && !target.isReadOnly && !target.isDisabled ? target : undefined;
}
