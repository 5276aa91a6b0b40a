/*
 * Turns stored values and template captions into text for people. A value is told apart by its
 * field's type and its own, from blank through number, boolean and object to date, time and plain
 * string. Captions take another path, which strips their markup.
 */
import { DATE_FORMAT, parseDate, readDate } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { STORED_TIME } from "../../src/base/dates/readTime.ts";
import { asNumber } from "../../src/base/numbers/asNumber.ts";
import { fractionText } from "../../src/base/numbers/fractions.ts";
import { plainNumber } from "../../src/base/numbers/numberFormat.ts";
import { numberInCell, numberInField } from "../../src/base/numbers/shownNumbers.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";

/** A value as its field or column shows it to whoever reads the document. */
export function shownText(stored: unknown, field: PageComponent): string {
  if (isBlank(stored)) return "";
  const { xtype, dataType } = field;
  // An empty format counts as none, because the `??` further down would let it through.
  const format = typeof field.format === "string" && field.format ? field.format : undefined;
  const isNumber = xtype === "numberfield" || xtype === "numbercol" || xtype === "vexo-fractionfield";
  // Only number fields convert what is stored; a result that isn't a number still passes through
  // the checks below.
  const value = isNumber ? asNumber(stored) : stored;
  if (typeof value === "number") return numberText(value, { ...field, format });
  if (typeof value === "boolean") return value ? CHECKED : UNCHECKED;
  if (typeof value !== "string") return JSON.stringify(value);
  if (xtype === "datefield" || xtype === "datecol" || dataType === "date") {
    const date = readDate(value);
    // Text that can't be read as a date appears as it is stored.
    return date ? formatDate(date, format ?? DATE_FORMAT) : value;
  }
  if (xtype === "timefield" || xtype === "timecol") {
    const time = parseDate(value, STORED_TIME);
    return time ? formatDate(time, format ?? STORED_TIME) : value;
  }
  return value;
}

/** Some fields show markup as such, and whoever can't type a line break into a cell writes "<br>". */
export function withoutMarkup(value: unknown, { xtype, htmlEncode }: PageComponent): unknown {
  if (typeof value !== "string") return value;
  if (xtype === "displayfield" && !htmlEncode) return plainText(value);
  return xtype === "gridcol" ? value.replace(/<br\s*\/?>/gi, "\n") : value;
}

const CHECKED = "☑";
const UNCHECKED = "☐";

/** A box with its label: "☑ Organic". */
export function checkText(isChecked: unknown, { xtype, boxLabel }: PageComponent): string {
  const [on, off] = xtype === "radio" ? ["●", "○"] : [CHECKED, UNCHECKED];
  return `${isChecked ? on : off}\u00a0${plainText(boxLabel)}`;
}

/**
 * Each name in the last pattern of `plainText` needs an entry here, or the word "undefined" would
 * be written in its place.
 */
const entities: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  "#39": "'",
  nbsp: "\u00a0",
};

/** Texts of templates may hold markup. */
export function plainText(text: unknown): string {
  if (typeof text === "number") return String(text);
  if (typeof text !== "string") return "";
  // The order matters: block tags become line breaks before other tags vanish, and entities are
  // decoded last, so that an escaped "&lt;b&gt;" survives as the text "<b>". "<p>Name</p><p>A
  // &amp; B</p>" ends as "Name" and "A & B" on two lines, without blank ones.
  return text
    .replace(/<(?:br|\/?(?:p|div|h\d|li|tr|table|ul|ol|hr))\b[^<>]*>/gi, "\n")
    .replace(/<\/?[a-z][^<>]*>/gi, "")
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_, name: string) => entities[name])
    .replace(/\s*\n\s*/g, "\n")
    .trim();
}

function numberText(value: number, field: PageComponent & { format?: string }): string {
  const { xtype, showDecimal, allowDecimals, decimalPrecision } = field;
  const places = typeof decimalPrecision === "number" ? decimalPrecision : undefined;
  const look = { format: field.format, allowDecimals: allowDecimals !== false, decimalPrecision: places };
  if (xtype === "numbercol") return numberInCell(value, look);
  if (xtype === "numberfield") return numberInField(value, look);
  if (xtype !== "vexo-fractionfield") return plainNumber(value);
  // Zero is written as a decimal, like the values of fields with `showDecimal`. Without a
  // precision of its own the field gets 12 places; a precision of 0 is kept.
  return value && !showDecimal
    ? fractionText(value)
    : numberInField(value, { ...look, decimalPrecision: places ?? 12 });
}
