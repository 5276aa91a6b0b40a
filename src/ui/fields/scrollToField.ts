import { wait } from "../../base/dates/clock";
import type { PickerField } from "./PickerField";

/** On phones, where the keyboard covers half of the page: brings the field to the top and opens its list. */
export async function scrollToField(field: PickerField, open: () => void): Promise<void> {
  if (!field.editable || field.isReadOnly || field.isDisabled) return;
  await wait(300); // until the keyboard is there
  if (!field.hasFocus) return;
  field.element?.scrollIntoView({ block: "start" });
  await wait(100); // an open list would close when the page moves
  if (field.hasFocus) open();
}
