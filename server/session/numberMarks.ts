import type { NumberMarks } from "../../src/base/numbers/numberFormat.ts";
import type { User } from "../records/records.ts";

/** The marks that a user reads and writes numbers with. */
export function numberMarksOf({ decimalSeparator, thousandSeparator }: User): NumberMarks {
  const decimal = markIn(decimalSeparator) ?? ".";
  return { decimal, thousands: markIn(thousandSeparator) ?? (decimal === "," ? "." : ",") };
}

/** What a new user begins with: of the two ways that the settings offer, the one of the browser's first language. */
export function usualMarks(acceptLanguage = ""): Pick<User, "decimalSeparator" | "thousandSeparator"> {
  const isComma = decimalOf(acceptLanguage.split(/[,;]/)[0].trim()) === ",";
  return isComma
    ? { decimalSeparator: ",", thousandSeparator: "." }
    : { decimalSeparator: ".", thousandSeparator: "," };
}

function decimalOf(language: string): string | undefined {
  try {
    const parts = new Intl.NumberFormat(language || "en").formatToParts(0.5);
    return parts.find(({ type }) => type === "decimal")?.value;
  } catch {
    return undefined; // "*", or no language at all
  }
}

function markIn(setting: unknown): string | undefined {
  return typeof setting === "string" && setting ? setting : undefined;
}
