/*
 * Draws the text of a display field in an output element, within a bare field frame.
 */
import type { ReactNode } from "react";
import { drawComponents } from "../components/ComponentView";
import { DisplayField } from "./DisplayField";
import { fieldFrame, inputStyle } from "./FieldFrame";
import { FormattedText } from "./FormattedText";

drawComponents(DisplayField, (field) => displayFrame(field));

/** Draws a shown value; `marks` are attributes by which others find its element. */
export function displayFrame(
  field: DisplayField,
  marks?: Readonly<Record<`data-${string}`, string>>,
): ReactNode {
  // With htmlEncode, React writes the text as it is, so tags in it stay readable; else
  // FormattedText turns them into formatting.
  return fieldFrame(
    field,
    <output id={field.id} className="display-field" style={inputStyle(field)} {...marks}>
      {field.htmlEncode ? field.text : <FormattedText>{field.text}</FormattedText>}
    </output>,
    { bare: true },
  );
}
