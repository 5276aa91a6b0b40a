import type { NumberMarks } from "../../src/base/numbers/numberFormat.ts";
import type { User } from "../records/records.ts";

/** The marks that a user reads and writes numbers with. */
export function numberMarksOf({ decimalSeparator, thousandSeparator }: User): NumberMarks {
  const decimal = markIn(decimalSeparator) ?? ".";
  return { decimal, thousands: markIn(thousandSeparator) ?? (decimal === "," ? "." : ",") };
}

/** What a new user begins with: of the two ways that the settings offer, the one of the browser's first language. */
export function usualMarks(acceptLanguage = ""): Pick<User, "decimalSeparator" | "thousandSeparator"> {
  return writesComma(acceptLanguage.split(/[,;]/)[0].trim())
    ? { decimalSeparator: ",", thousandSeparator: "." }
    : { decimalSeparator: ".", thousandSeparator: "," };
}

function writesComma(language: string): boolean {
  try {
    return (0.5).toLocaleString(language || "en").includes(",");
  } catch {
    return false; // "*", or no language at all
  }
}

function markIn(setting: unknown): string | undefined {
  return typeof setting === "string" && setting ? setting : undefined;
}
