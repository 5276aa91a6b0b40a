import { observable } from "mobx";
import { memoize } from "../values/memoize";
import { decimalText, roundedText, withoutNoise } from "./decimals";

/** What stands for the number in a format, without a unit: "0,000.00" in "Fr. 0,000.00 / m2". */
const PATTERN = /[.,]?[\d#](?:[\d#\s.,'\u2019]*[\d#])?/;

/** Spreadsheets write prices with it: "755,07 €", "-$5.00". */
const CURRENCY = /^([+-]?)\p{Sc}|\p{Sc}$/u;

/** The marks that the signed-in user reads numbers with. They can change at any time. */
export const separators = observable({ decimal: ".", thousands: "," });

/** The marks of one format. An empty one isn't used. */
export interface NumberMarks {
  decimal: string;
  thousands: string;
}

/**
 * The marks that a format such as "0.000,00 €" is written with. A single one is the decimal separator.
 * A format without marks, or with more than two, leaves both out.
 */
export const marksOf = memoize((format): Readonly<NumberMarks> => {
  const marks = [...new Set(patternOf(format).replace(/[\s\d#]/g, ""))];
  if (marks.length === 1) return { decimal: marks[0], thousands: "" };
  if (marks.length === 2) return { decimal: marks[1], thousands: marks[0] };
  return { decimal: "", thousands: "" };
}, 100);

/**
 * A number as text. "0" is a digit, "#" one that is left out when it says nothing; with a thousands
 * separator in the format, thousands are grouped. Halves are rounded up, as people do on paper.
 */
export function formatNumber(value: number, format: string, marks: NumberMarks = marksOf(format)): string {
  if (!Number.isFinite(value)) return "";
  // A format that doesn't show its own marks is read with the user's.
  const { decimal, thousands } = marks.decimal ? marks : separators;
  const pattern = patternOf(format);
  const places = pattern.split(decimal)[1] ?? "";
  const most = places.replace(/[^\d#]/g, "").length;
  const least = places.replace(/\D/g, "").length;

  const [whole, fraction = ""] = roundedText(value, most).split(".");
  const digits = fraction.replace(/0+$/, "").padEnd(least, "0");
  const grouped = thousands && pattern.includes(thousands) ? group(whole, thousands) : whole;
  return digits ? grouped + decimal + digits : grouped;
}

/**
 * A number as people type it: without groups, with the given decimal separator, never with an exponent, nor with the
 * tail of digits that a formula leaves.
 */
export function plainNumber(value: number, decimal: string = separators.decimal): string {
  return decimalText(withoutNoise(value)).replace(".", decimal);
}

/** A value as text for people, where no format says how to write it. */
export function shownText(value: unknown): string {
  return typeof value === "number" ? plainNumber(value) : String(value ?? "");
}

/**
 * Reads a number that someone typed; undefined when the whole text is none, or one with more digits than can be kept.
 * Thousands separators count only where they stand before three digits: "1.5" never becomes 15. Blanks and apostrophes
 * are some for everybody. After a leading zero, point and comma can only be decimal separators.
 */
export function parseNumber(given: string, marks: NumberMarks = separators): number | undefined {
  // A paste brings thousands, and most are nothing but digits.
  const simple = /^-?\d{1,15}(?:([.,])\d+)?$/.exec(given);
  if (simple && (!simple[1] || simple[1] === marks.decimal)) return Number(given.replace(",", "."));

  const text = withUsualSigns(given.trim()).replace(CURRENCY, "$1").trim();
  const decimal = /^[+-]?0([.,])/.exec(text)?.[1] ?? marks.decimal;
  const thousands = withUsualSigns(marks.thousands);
  const [whole, fraction, ...rest] = decimal ? text.split(decimal) : [text];
  if (rest.length) return undefined;
  const grouping = [thousands, " ", "'"].find((mark) => mark && isGrouped(whole, mark));
  const plain = grouping ? whole.replaceAll(grouping, "") : whole;
  if (plain.includes(".")) return undefined;
  const number = fraction === undefined ? plain : `${plain}.${fraction}`;
  if (!/^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i.test(number)) return undefined;
  return Number.isFinite(Number(number)) && isHeld(number) ? Number(number) : undefined;
}

/** Whether a number can be kept as it is written: of a long code, the last digits would become others. */
export function isHeld(text: string): boolean {
  const [, digits] = /^[+-]?(\d{16,})(?:\.|$)/.exec(text) ?? [];
  return digits === undefined || BigInt(digits) === BigInt(Number(digits));
}

/**
 * Reads a number from a phone's keyboard, which may offer only the point or only the comma, whichever the user writes.
 * Either is the decimal separator there, unless it is a comma that groups the user's thousands.
 */
export function parseKeyedNumber(text: string, marks: NumberMarks = separators): number | undefined {
  const read = (decimal: string) => parseNumber(text, { decimal, thousands: "" });
  return read(".") ?? parseNumber(text, marks) ?? read(",");
}

/** The marks to read a text by where "1.234" could be a thousand, or a little more than one: it is refused. "1.234,5" is clear. */
export function marksInDoubt(text: string, marks: NumberMarks = separators): NumberMarks {
  return /[.,].*[.,]/.test(text) ? marks : { ...marks, thousands: "" };
}

/** The format that shows so many decimal places with the user's separator. */
export function formatWith(places: number): string {
  return places > 0 ? `0${separators.decimal}${"0".repeat(places)}` : "0";
}

function patternOf(format: string): string {
  return PATTERN.exec(format)?.[0] ?? "";
}

/** Spreadsheets and phones write minus signs, spaces and apostrophes of their own. */
function withUsualSigns(text: string): string {
  if (!/[^ -~]/.test(text)) return text;
  return text
    .replace(/\u2212/g, "-")
    .replace(/[\u00a0\u2009\u202f]/g, " ")
    .replace(/\u2019/g, "'");
}

function isGrouped(whole: string, thousands: string): boolean {
  const [first, ...groups] = whole.replace(/^[+-]/, "").split(thousands);
  return (
    groups.length > 0 && /^[1-9]\d{0,2}$/.test(first) && groups.every((digits) => /^\d{3}$/.test(digits))
  );
}

function group(whole: string, thousands: string): string {
  return whole.replace(/\B(?=(?:\d{3})+$)/g, thousands);
}
