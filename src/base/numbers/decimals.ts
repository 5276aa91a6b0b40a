const SURE_DIGITS = 15;

/**
 * Adds two numbers as on paper: 0.1 and 0.2 make 0.3. Whoever calculates with what people have entered, or compares it, does so
 * by this file: 10.3 lies within 10 ± 0.3, but `10.3 - 10 <= 0.3` is false.
 */
export function plus(one: number, other: number): number {
  return inLastPlaces(one, other, (a, b) => a + b);
}

/** What is left of a number after taking away another as often as it fits in. */
export function remainder(one: number, other: number): number {
  return inLastPlaces(one, other, (a, b) => a % b);
}

/** Multiplies two numbers as on paper: 2.5 and 19.99 make 49.975. */
export function times(one: number, other: number): number {
  const [places, otherPlaces] = [placesOf(one), placesOf(other)];
  const all = places + otherPlaces;
  if (all === 0 || all === Number.POSITIVE_INFINITY) return one * other;
  // Two numbers of nine digits make one of eighteen, more than a number can count to.
  const digits = BigInt(digitsOf(one, places)) * BigInt(digitsOf(other, otherPlaces));
  return Number(`${digits}e-${all}`);
}

/** Divides two numbers: 0.6 by 0.2 is 3. Where the result is no decimal, such as a third, it has all digits there are. */
export function quotient(one: number, other: number): number {
  const result = one / other;
  const sure = withoutNoise(result);
  return times(sure, other) === one ? sure : result;
}

export function sumOf(values: readonly number[]): number {
  return withoutNoise(values.reduce(plus, 0));
}

/** Rounds to a number of decimal places, none at the least, by the digits as written: 1.005 gives 1.01. */
export function roundTo(value: number, places: number): number {
  return Number.isFinite(value) ? Number(roundedText(value, Math.max(0, places))) : value;
}

/** A number with the digits that it surely keeps. Divisions can make 36.99999999999999 of 37. */
export function withoutNoise(value: number): number;
export function withoutNoise(value: unknown): unknown;
export function withoutNoise(value: unknown): unknown {
  return typeof value !== "number" || Number.isInteger(value)
    ? value
    : Number(value.toPrecision(SURE_DIGITS));
}

/** A rounded number as text, with so many decimal places. */
export function roundedText(value: number, places: number): string {
  // A document can hold 49.974999999999994 for 2.5 * 19.99, and its half counts all the same.
  const sure = withoutNoise(value);
  const exact = placesOf(sure) > places ? sure : value;
  const [whole, fraction = ""] = decimalText(Math.abs(exact)).split(".");
  const kept = whole + fraction.slice(0, places).padEnd(places, "0");
  const digits = fraction[places] >= "5" ? String(BigInt(kept) + 1n).padStart(places + 1, "0") : kept;
  const text = places ? `${digits.slice(0, -places)}.${digits.slice(-places)}` : digits;
  return value < 0 && /[1-9]/.test(text) ? `-${text}` : text;
}

/** All digits of a number, also where the language writes an exponent. */
export function decimalText(value: number): string {
  const text = String(value);
  const [digits, exponent] = text.split("e");
  if (exponent === undefined) return text;
  const sign = digits.startsWith("-") ? "-" : "";
  const [whole, fraction = ""] = digits.replace("-", "").split(".");
  const shift = Number(exponent);
  if (shift < 0) return `${sign}0.${"0".repeat(-shift - 1)}${whole}${fraction}`;
  return sign + whole + fraction.padEnd(shift, "0");
}

/** Works with whole numbers of the last decimal place that one of the two has: computers don't count in tenths. */
function inLastPlaces(one: number, other: number, compute: (a: number, b: number) => number): number {
  const places = Math.max(placesOf(one), placesOf(other));
  const result = compute(digitsOf(one, places), digitsOf(other, places));
  return Number.isSafeInteger(result) ? result / 10 ** places : compute(one, other);
}

/** The number of decimal places; infinite for what is no decimal of up to 15 digits, but the result of a division. */
function placesOf(value: number): number {
  for (let places = 0; Math.abs(value) * 10 ** places < 10 ** SURE_DIGITS; places += 1)
    if (digitsOf(value, places) / 10 ** places === value) return places;
  return Number.POSITIVE_INFINITY;
}

/** All digits of a number with so many decimal places, as a whole number: 12.5 as 125 tenths. */
function digitsOf(value: number, places: number): number {
  return Math.round(value * 10 ** places);
}
