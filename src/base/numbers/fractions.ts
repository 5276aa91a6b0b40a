import { decToFrac } from "./numbers";

/** A sign for the whole amount, whole numbers if there are any, one blank, and the fraction. */
const MIXED_FRACTION = /^([+-]?)(?:(\d+)\s)?(\d+)\/(\d+)$/;

/** Reads "3/8", "1 1/2" or "-1 1/2"; undefined for anything else. Blanks around it can't be seen. */
export function readFraction(text: string): number | undefined {
  const [, sign, whole = 0, nominator, denominator] = MIXED_FRACTION.exec(text.trim()) ?? [];
  if (!Number(denominator)) return undefined;
  const amount = Number(whole) + Number(nominator) / Number(denominator);
  return sign === "-" ? -amount : amount;
}

/** Spreadsheets pad fractions with blanks, so that they stand below each other: "17  8/16", "- 3/8". */
export function readPaddedFraction(text: string): number | undefined {
  return readFraction(text.replace(/\s+/g, " ").replace("- ", "-"));
}

/** A number as people read it off a ruler in inches: 1.5 gives "1 1/2". */
export function fractionText(value: number): string {
  const { full, nominator, denominator } = decToFrac(value) ?? {};
  if (full === undefined) return String(value);
  if (!nominator) return String(full);
  if (full) return `${full} ${nominator}/${denominator}`;
  return `${value < 0 ? "-" : ""}${nominator}/${denominator}`;
}
