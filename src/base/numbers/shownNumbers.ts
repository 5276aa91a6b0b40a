import { roundTo } from "./decimals";
import { formatNumber, formatWith, marksOf, plainNumber, separators } from "./numberFormat";

/** How a template wants the numbers of a field or column to look. */
interface NumberLook {
  /** Such as "0,000.00". */
  format?: string;
  allowDecimals?: boolean;
  decimalPrecision?: number;
}

/** A number with the user's own marks, whatever marks the format is written with: "0,000.0#". */
export function showNumber(value: unknown, format: string): string {
  if (typeof value !== "number") return "";
  const own = { ",": separators.thousands, ".": separators.decimal };
  return formatNumber(
    value,
    format.replace(/[,.]/g, (mark) => own[mark as keyof typeof own]),
    separators,
  );
}

/** A number as its field shows it while nobody types. */
export function numberInField(value: number, look: NumberLook): string {
  const { format, allowDecimals = true, decimalPrecision = 2 } = look;
  const places = allowDecimals ? decimalPrecision : 0;
  const rounded = roundTo(value, places);
  if (!format) return plainNumber(rounded);
  return formatNumber(rounded, places > 0 ? format : withoutDecimals(format), marksOf(format));
}

/** A number as a table shows it: with all decimal places of its column, if the template has no format for it. */
export function numberInCell(value: number, { format, decimalPrecision = 2 }: NumberLook): string {
  return formatNumber(value, format || formatWith(decimalPrecision));
}

function withoutDecimals(format: string): string {
  return format.split(marksOf(format).decimal || separators.decimal)[0];
}
