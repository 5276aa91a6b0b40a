import { quotient, sumOf } from "./decimals";
import { type NumberMarks, parseNumber } from "./numberFormat";

/** What the values of a column can be added up to. */
export type SummaryKind = "count" | "min" | "max" | "sum" | "average";

export interface SummarySettings {
  /** The sum leaves out values below zero. */
  ignoreBelowZero?: boolean;
  /** Those that numbers in texts are written with. */
  marks?: NumberMarks;
}

/** In a text, a comma before a digit separates two numbers, or is the decimal mark. */
const COMMA = /\d,\d/;

/**
 * The summary of a column's values. Nothing to sum up, or an unknown kind, gives an empty text; undefined, where only the
 * marks could tell what its texts say.
 */
export function summarize(
  values: readonly unknown[],
  kind: SummaryKind | undefined,
  settings: SummarySettings = {},
): number | "" | undefined {
  if (kind !== "count" && !settings.marks && values.some(isUnclear)) return undefined;
  const numbers = values.filter((value): value is number => typeof value === "number");
  switch (kind) {
    case "count":
      return values.filter((value) => value || value === 0).length;
    case "min":
      return numbers.length ? numbers.reduce((least, value) => Math.min(least, value)) : "";
    case "max":
      return numbers.length ? numbers.reduce((greatest, value) => Math.max(greatest, value)) : "";
    case "average":
      return numbers.length ? meanOf(numbers) : "";
    case "sum":
      return sumOfTexts(values, settings);
    default:
      return "";
  }
}

function isUnclear(value: unknown): boolean {
  return typeof value === "string" && COMMA.test(value);
}

function meanOf(numbers: readonly number[]): number {
  return quotient(sumOf(numbers), numbers.length);
}

/** Texts may list several numbers. One piece that is no number makes the whole sum empty. */
function sumOfTexts(
  values: readonly unknown[],
  { ignoreBelowZero = false, marks }: SummarySettings,
): number | "" {
  const numbers = values.flatMap((value) => numbersIn(value, marks));
  if (numbers.some(Number.isNaN)) return "";
  return sumOf(ignoreBelowZero ? numbers.filter((number) => number >= 0) : numbers);
}

function numbersIn(value: unknown, marks?: NumberMarks): number[] {
  if (typeof value === "number") return [value];
  if (typeof value !== "string") return [];
  if (marks?.decimal !== ",")
    return value
      .split(/[\s;,]+/)
      .filter(Boolean)
      .map(Number.parseFloat);
  const pieces = value.split(/[\s;]+|,(?!\d)/).filter(Boolean);
  return pieces.map((piece) => parseNumber(piece, marks) ?? Number.parseFloat(piece.replace(",", ".")));
}
