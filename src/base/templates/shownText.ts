import { DATE_FORMAT, parseDate, readDate } from "../dates/dates";
import { formatDate } from "../dates/formatDate";
import { readTime, STORED_TIME } from "../dates/readTime";
import { fractionText } from "../numbers/fractions";
import { plainNumber } from "../numbers/numberFormat";
import { numberInCell, numberInField } from "../numbers/shownNumbers";
import { isBlank } from "../values/isEmpty";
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
    return date ? formatDate(date, format ?? DATE_FORMAT) : value;
  }
  if (xtype === "timefield" || xtype === "timecol") {
    const time = parseDate(readTime(value) ?? "", STORED_TIME);
    return time ? formatDate(time, format ?? STORED_TIME) : value;
  }
  return value;
}

function numberText(value: number, field: PageComponent & { format?: string }): string {
  const { xtype, showDecimal, allowDecimals, decimalPrecision } = field;
  const places = typeof decimalPrecision === "number" ? decimalPrecision : undefined;
  const look = { format: field.format, allowDecimals: allowDecimals !== false, decimalPrecision: places };
  if (xtype === "numbercol") return numberInCell(value, look);
  if (xtype === "numberfield") return numberInField(value, look);
  if (xtype !== "vexo-fractionfield") return plainNumber(value);
  return value && !showDecimal
    ? fractionText(value)
    : numberInField(value, { ...look, decimalPrecision: places ?? 12 });
}
