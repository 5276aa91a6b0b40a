import type { NumberMarks } from "../../src/base/numbers/numberFormat.ts";
import type { User } from "../records/records.ts";

/** The marks that a user reads and writes numbers with. */
export function numberMarksOf({ decimalSeparator, thousandSeparator }: User): NumberMarks {
  const decimal = markIn(decimalSeparator) ?? ".";
  return { decimal, thousands: markIn(thousandSeparator) ?? (decimal === "," ? "." : ",") };
}

function markIn(setting: unknown): string | undefined {
  return typeof setting === "string" && setting ? setting : undefined;
}
