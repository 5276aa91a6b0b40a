import type { RowButton } from "../../controls/rows/DynamicPanel";
import { takesButtons } from "../controls";
import { destinationOf } from "../destinationOf";
import type { OpenForm } from "../OpenForm";

/** Hands a button to the repeated part or the table, in the button's own row, whose rows it is for. */
export function registerButton(form: OpenForm, button: RowButton): void {
  const target = destinationOf(form, button);
  if (takesButtons(target)) target.registerButton(button);
}
