import { clock } from "../../base/clock";
import type { PickerField } from "./PickerField";

/** On phones, where the keyboard covers half of the page: brings the field to the top and opens its list. */
export function scrollToField(field: PickerField): void {
  if (!field.editable || field.isReadOnly || field.isDisabled) return;
  clock.setTimeout(() => {
    if (!field.hasFocus) return;
    field.element?.scrollIntoView({ block: "start" });
    field.expand();
  }, 300);
}
