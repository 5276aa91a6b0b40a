import type { RowButton } from "../../controls/rows/DynamicPanel";
import { takesButtons } from "../controls";
import { keyInRow } from "../keyInRow";
import type { OpenForm } from "../OpenForm";

/** Hands a button to the repeated part or the table, in the button's own row, whose rows it is for. */
export function registerButton(form: OpenForm, button: RowButton): void {
  const destination = button.get("destination");
  if (typeof destination !== "string" || !destination) return;
  const target = form.fields.getField(keyInRow(button.keyPath, destination));
  if (takesButtons(target)) target.registerButton(button);
}
