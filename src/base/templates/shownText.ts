/*
 * Turns one stored value into the text a reader sees, judging by the value's own type first and by
 * the control second. Numbers go to numberText, which picks plain, cell, fraction or field
 * notation; dates and times are parsed and written again in the field's format or the usual one.
 */
import { DATE_FORMAT, parseDate, readDate } from "../dates/dates";
import { formatDate } from "../dates/formatDate";
import { readTime, STORED_TIME } from "../dates/readTime";
import { fractionText } from "../numbers/fractions";
import { plainNumber } from "../numbers/numberFormat";
import { numberInCell, numberInField } from "../numbers/shownNumbers";
import { isBlank } from "../values/isEmpty";
import { controlType } from "./controlTypes";
import type { PageComponent } from "./PageComponent";

/** A value as its field or column shows it to whoever reads the document. */
export function shownText(value: unknown, field: PageComponent): string {
  if (isBlank(value)) return "";
  const { xtype, dataType } = field;
  const format = typeof field.format === "string" && field.format ? field.format : undefined;
  if (typeof value === "number") return numberText(value, { ...field, format });
  if (typeof value !== "string") return JSON.stringify(value);
  if (xtype === "datefield" || xtype === "datecol" || dataType === "date") {
    const date = readDate(value);
    // A text that can't be read as a date is shown as it was stored rather than left out.
    return date ? formatDate(date, format ?? DATE_FORMAT) : value;
  }
  if (xtype === "timefield" || xtype === "timecol") {
    const time = parseDate(readTime(value) ?? "", STORED_TIME);
    return time ? formatDate(time, format ?? STORED_TIME) : value;
  }
  return value;
}

function numberText(value: number, field: PageComponent & { format?: string }): string {
  const { xtype, format, showDecimal, allowDecimals, decimalPrecision } = field;
  const usual = controlType(xtype).numbers?.decimalPrecision;
  // A control without number settings has no usual precision, so a format set on it has no effect
  // here.
  if (usual === undefined) return plainNumber(value);
  // Tested by type, since a precision of 0 is a setting too and must not give way to the usual
  // one.
  const places = typeof decimalPrecision === "number" ? decimalPrecision : usual;
  const look = { format, allowDecimals: allowDecimals !== false, decimalPrecision: places };
  if (xtype === "numbercol") return numberInCell(value, look);
  const isFraction = xtype === "vexo-fractionfield" && value !== 0 && !showDecimal;
  return isFraction ? fractionText(value) : numberInField(value, look);
}
