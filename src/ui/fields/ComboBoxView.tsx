/*
 * Draws a combo box as a text input in a field frame, together with the list that opens from it.
 */
import { drawComponents } from "../components/ComponentView";
import { ComboBox } from "./ComboBox";
import { fieldFrame } from "./FieldFrame";
import { listInputProps } from "./lists/listInputProps";
import { lookupClass } from "./lists/lookupClass";
import { openListOf } from "./lists/openListOf";
import { textInput } from "./textInput";

drawComponents(ComboBox, (field) =>
  fieldFrame(field, inputOf(field), {
    picker: openListOf(field),
    className: lookupClass(field),
  }),
);

function inputOf(field: ComboBox) {
  const input = textInput(field, listInputProps(field));
  // A drawn value lies beside the input, hidden from screen readers, which already get the input's
  // own. An empty field draws nothing there.
  if (!field.drawValue) return input;
  return (
    <div className="field-drawn">
      {input}
      <span aria-hidden>{field.isEmpty ? null : field.drawValue(field.value)}</span>
    </div>
  );
}
