/*
 * Builds the settings of a right-aligned column of numbers, in which one `format` serves the
 * filter, the shown text and the editor. What the caller passes replaces these defaults, except
 * for the editor, which is built last and exists only when settings for one are given.
 */
import { readPastedNumber } from "../../../../base/numbers/TableMarks";
import type { Entity } from "../../../../base/records/Entity";
import { placesOf } from "../../../../base/templates/placesOf";
import { textOfType } from "../../../../base/values/textOfType";
import "../../../fields/NumberField";
import { numberFilter } from "../../filters/filterKinds";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

interface NumberColumnSettings<R extends Entity> extends KindSettings<R, "numberfield"> {
  /** How numbers are shown, such as "0,000.00". */
  format?: string;
}

export function numberColumn<R extends Entity>({
  format,
  editor,
  ...settings
}: NumberColumnSettings<R>): ColumnSettings<R> {
  // Spreading an absent editor adds nothing, so a column without one still gets its places, and
  // pasted text is read with the same ones.
  const places = placesOf({ xtype: "numberfield", ...editor });
  return {
    align: "right",
    filter: numberFilter(format),
    fitsContent: true,
    toText: (value) => textOfType(value, "number", format),
    places,
    parse: (text) => readPastedNumber(text, places),
    ...settings,
    editor: editorOf("numberfield", editor && { format, ...editor }),
  };
}
