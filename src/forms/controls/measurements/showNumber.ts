import { formatNumber, separators } from "../../../base/numbers/numberFormat";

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
