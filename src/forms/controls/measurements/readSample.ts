import { parseNumber } from "../../../base/numbers/numberFormat";

/** Stands for a value below what the method can detect. */
export const notDetected = -1;

/**
 * What was found in a sample, from what was typed or pasted: a number, "ND", or nothing. What follows the number, such
 * as a unit, is left out; nothing is found in a negative amount.
 */
export function readSample(value: unknown): number | null {
  const found = typeof value === "string" ? readText(value.trim()) : value;
  return typeof found === "number" && (found >= 0 || found === notDetected) ? found : null;
}

function readText(text: string): number | undefined {
  if (text.toUpperCase() === "ND") return notDetected;
  return parseNumber(text) ?? parseNumber(/^[+-]?[\d.,'\s]*/.exec(text)?.[0] ?? "");
}
