import { sumOf, withoutNoise } from "../../../base/numbers/numberFormat";
import type { Entity } from "../../../base/records/Entity";

/** Works out a summary from the values of a column. */
type SummaryFunction<R extends Entity = never> = (
  values: readonly unknown[],
  records: readonly R[],
) => unknown;
export type SummaryType<R extends Entity = never> =
  "count" | "min" | "max" | "sum" | "average" | SummaryFunction<R>;

export interface SummarySettings {
  /** The sum leaves out values below zero. */
  ignoreBelowZero?: boolean;
}

/** A summary of a column over some records. Nothing to sum up, or an unknown kind, gives an empty text. */
export function getSummary<R extends Entity>(
  records: readonly R[],
  type: SummaryType<R> | undefined,
  read: (record: R) => unknown,
  { ignoreBelowZero = false }: SummarySettings = {},
): unknown {
  const values = records.map(read);
  if (typeof type === "function") return type(values, records);
  const numbers = values.filter((value): value is number => typeof value === "number");
  switch (type) {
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
  return withoutNoise(sumOf(numbers) / numbers.length);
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
