import { roundTo } from "../../../../base/numbers/decimals";
import { formatNumber, parseNumber, plainNumber } from "../../../../base/numbers/numberFormat";
import type { Entity } from "../../../../base/records/Entity";
import { placesOf } from "../../../../base/templates/placesOf";
import "../../../fields/NumberField";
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
  const show = (value: unknown) => {
    if (typeof value !== "number") return value === undefined || value === null ? "" : String(value);
    return format ? formatNumber(value, format) : plainNumber(value);
  };
  return {
    align: "right",
    filter: "number",
    fitsContent: true,
    toText: show,
    isNumeric: true,
    parse: (text) => {
      const number = parseNumber(text);
      return number === undefined
        ? undefined
        : roundTo(number, placesOf({ xtype: "numberfield", ...editor }));
    },
    ...settings,
    editor: editorOf("numberfield", editor && { format, ...editor }),
  };
}
