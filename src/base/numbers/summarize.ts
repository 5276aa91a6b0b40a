import { quotient, sumOf } from "./decimals";
import { parseNumber } from "./numberFormat";
import { plainMarks } from "./numberLimits";

/** What the values of a column can be added up to. */
export type SummaryKind = "count" | "min" | "max" | "sum" | "average";

export interface SummarySettings {
  /** The sum leaves out values below zero. */
  ignoreBelowZero?: boolean;
}

/** A single comma in a number, as in "1,5" and "1.234,5kg", is its decimal mark. Several separate numbers: "1,2,3". */
const DECIMAL_COMMA = /^(\D?(?:\d*|\d{1,3}(?:\.\d{3})+)),(\d[^.,]*)$/;

/** The summary of a column's values. Nothing to sum up, or an unknown kind, gives an empty text. */
export function summarize(
  values: readonly unknown[],
  kind: SummaryKind | undefined,
  settings: SummarySettings = {},
): number | "" {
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

function meanOf(numbers: readonly number[]): number {
  return quotient(sumOf(numbers), numbers.length);
}

/** One piece of a text that is no number makes the whole sum empty. */
function sumOfTexts(values: readonly unknown[], { ignoreBelowZero = false }: SummarySettings): number | "" {
  const numbers = values.flatMap(numbersIn);
  if (numbers.some(Number.isNaN)) return "";
  return sumOf(ignoreBelowZero ? numbers.filter((number) => number >= 0) : numbers);
}

/** Texts may list several numbers. They say the same to everybody, whatever marks somebody's own numbers have. */
function numbersIn(value: unknown): number[] {
  if (typeof value === "number") return [value];
  if (typeof value !== "string") return [];
  return value
    .split(/[\s;]+|,(?!\d)/)
    .flatMap((piece) => withDecimalPoint(piece).split(","))
    .filter(Boolean)
    .map((number) => parseNumber(number, plainMarks) ?? Number.parseFloat(number));
}

function withDecimalPoint(piece: string): string {
  return piece.replace(
    DECIMAL_COMMA,
    (_, whole: string, rest: string) => `${whole.replaceAll(".", "")}.${rest}`,
  );
}
