import { quotient, sumOf } from "./decimals";

/** What the values of a column can be added up to. */
export type SummaryKind = "count" | "min" | "max" | "sum" | "average";

export interface SummarySettings {
  /** The sum leaves out values below zero. */
  ignoreBelowZero?: boolean;
}

/** The summary of a column's values. Nothing to sum up, or an unknown kind, gives an empty text. */
export function summarize(
  values: readonly unknown[],
  kind: SummaryKind | undefined,
  { ignoreBelowZero = false }: SummarySettings = {},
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
      return sumOfTexts(values, ignoreBelowZero);
    default:
      return "";
  }
}

function meanOf(numbers: readonly number[]): number {
  return quotient(sumOf(numbers), numbers.length);
}

/** Texts may list several numbers. One piece that is no number makes the whole sum empty. */
function sumOfTexts(values: readonly unknown[], ignoreBelowZero: boolean): number | "" {
  const numbers = values.flatMap(numbersIn);
  if (numbers.some(Number.isNaN)) return "";
  return sumOf(ignoreBelowZero ? numbers.filter((number) => number >= 0) : numbers);
}

function numbersIn(value: unknown): number[] {
  if (typeof value === "number") return [value];
  const pieces = typeof value === "string" ? value.split(/[\s;,]+/) : [];
  return pieces.filter(Boolean).map(Number.parseFloat);
}
