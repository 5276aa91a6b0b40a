/*
 * Draws date fields with their calendar as the picker, which is there only while the field is
 * open, and number fields with a copy handler of their own.
 */
import type { ClipboardEvent } from "react";
import { drawComponents } from "../components/ComponentView";
import { DateField } from "./DateField";
import { DatePicker } from "./dates/DatePicker";
import { fieldFrame } from "./FieldFrame";
import { NumberField } from "./NumberField";
import { textInput } from "./textInput";

drawComponents(DateField, (field) =>
  fieldFrame(field, textInput(field), {
    picker: field.isExpanded && field.calendar && <DatePicker field={field} calendar={field.calendar} />,
  }),
);

drawComponents(NumberField, (field) =>
  fieldFrame(field, textInput(field, { onCopy: (event) => copyPlain(field, event) })),
);

/** A number that can't be edited is copied as it would be typed, not as it is shown. */
function copyPlain(field: NumberField, event: ClipboardEvent): void {
  // An editable field is left to the browser's own copying.
  if (!field.isReadOnly && !field.isDisabled) return;
  const { value, selectionStart, selectionEnd } = event.currentTarget as HTMLInputElement;
  const selected = value.slice(selectionStart ?? 0, selectionEnd ?? value.length);
  event.clipboardData.setData("text/plain", field.copyOf(selected));
  // Without this the browser ignores the data set above and copies the selected text as it is
  // shown.
  event.preventDefault();
}
