import { quotient, sumOf, times, withoutNoise } from "../../numbers/decimals";
import { isLess, isList, toNumber, type Value } from "../values";

export const numberFunctions = {
  isNumber: (value: Value) => typeof value === "number",

  toNumber(value: Value): Value {
    if (isList(value)) return value.map((element) => orElse(toNumber(element), element));
    return value === null ? null : orElse(toNumber(value), null);
  },

  sum: (list: Value) => (isFilledList(list) ? total(list) : 0),
  avg: (list: Value) => (isFilledList(list) ? quotient(total(list), list.length) : null),
  min: (...given: Value[]) => best(given, isSmaller),
  max: (...given: Value[]) => best(given, (candidate, highest) => isSmaller(highest, candidate)),

  sqrt: onNumbers(Math.sqrt),
  floor: onNumbers(Math.floor),
  ceil: onNumbers(Math.ceil),
  abs: onNumbers(Math.abs),

  /** Halves are rounded up. Negative digits round to tens, hundreds and so on. */
  round(value: Value, digits?: Value): Value {
    if (typeof value !== "number") return null;
    const factor = typeof digits === "number" ? 10 ** digits : 1;
    return quotient(Math.round(times(withoutNoise(value), factor)), factor);
  },
};

export function isFilledList(value: Value): value is readonly Value[] {
  return isList(value) && value.length > 0;
}

/** Lists store their values as texts: those that are numbers count as numbers. */
function total(list: readonly Value[]): number {
  return sumOf(list.map(toNumber));
}

/** "9" is smaller than "10"; other texts, such as dates, compare letter by letter. */
function isSmaller(one: Value, other: Value): boolean {
  const difference = toNumber(one) - toNumber(other);
  return Number.isNaN(difference) ? isLess(one, other) : difference < 0;
}

function orElse(number: number, other: Value): Value {
  return Number.isNaN(number) ? other : number;
}

function onNumbers(compute: (value: number) => number): (value: Value) => Value {
  return (value) => (typeof value === "number" ? compute(value) : null);
}

/** The candidates are the arguments, or the elements of the first one when it is a list. */
function best(given: Value[], isBetter: (candidate: Value, best: Value) => boolean): Value {
  const [first] = given;
  const candidates = isList(first) ? first : given;
  if (candidates.length === 0) return null;
  return candidates.reduce((chosen, candidate) =>
    chosen === null || (candidate !== null && isBetter(candidate, chosen)) ? candidate : chosen,
  );
}
