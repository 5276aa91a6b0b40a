/*
 * Draws a date field as a text input in its frame, with a calendar only while the field is
 * expanded.
 */
import { drawComponents } from "../components/ComponentView";
import { DateField } from "./DateField";
import { DatePicker } from "./dates/DatePicker";
import { fieldFrame } from "./FieldFrame";
import { textInput } from "./textInput";

drawComponents(DateField, (field) =>
  fieldFrame(field, textInput(field), {
    picker: field.isExpanded && field.calendar && <DatePicker field={field} calendar={field.calendar} />,
  }),
);
