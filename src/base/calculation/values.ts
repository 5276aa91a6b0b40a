import { plus, withoutNoise } from "../numbers/decimals";

/** What an expression works with. A text, a list or an object is never changed. */
export type Value = null | boolean | number | string | readonly Value[] | ValueObject;

export interface ValueObject {
  readonly [name: string]: Value;
}

/** In characters. */
export const LONGEST_RESULT = 1_000_000;

/** Makes the whole expression's result null. */
export class EvaluationError extends Error {}

/** Results feed other formulas, so a few could double a text beyond all limits. */
export function notTooLong(result: Value): Value {
  if (typeof result === "string" && result.length > LONGEST_RESULT)
    throw new EvaluationError("The result is too long");
  return result;
}

export function isList(value: Value | undefined): value is readonly Value[] {
  return Array.isArray(value);
}

export function isObject(value: Value): value is ValueObject {
  return typeof value === "object" && value !== null && !isList(value);
}

/** A value of a document or a component, as expressions see it. Lists and objects are copied. */
export function toValue(stored: unknown): Value {
  if (typeof stored === "string" || typeof stored === "boolean") return stored;
  if (typeof stored === "number") return Number.isFinite(stored) ? stored : null;
  if (stored instanceof Date) return Number.isNaN(stored.getTime()) ? null : stored.toISOString();
  if (Array.isArray(stored)) return stored.map(toValue);
  if (typeof stored !== "object" || stored === null) return null;
  return Object.fromEntries(Object.entries(stored).map(([name, member]) => [name, toValue(member)]));
}

export function toNumber(value: Value): number {
  return Number(toPrimitive(value));
}

export function toText(value: Value): string {
  if (isList(value)) return value.map((element) => (element === null ? "" : toText(element))).join(",");
  return isObject(value) ? "[object Object]" : String(value);
}

export function toTruth(value: Value): boolean {
  return Boolean(value);
}

/** Equal as `==` has it: a number and a text compare as numbers, null equals only null. */
export function looselyEqual(left: Value, right: Value): boolean {
  if (left === null || right === null) return left === right;
  if (typeof left === "object" && typeof right === "object") return left === right;
  return isSame(left, right);
}

export function add(left: Value, right: Value): number | string {
  const one = toPrimitive(left);
  const other = toPrimitive(right);
  if (typeof one === "string" || typeof other === "string") return String(one) + String(other);
  return plus(Number(one), Number(other));
}

export const isLess = comparison((one, other) => one < other);
export const isAtMost = comparison((one, other) => one <= other);
const isSame = comparison((one, other) => one === other);

/** Two texts compare letter by letter, anything else as numbers. */
function comparison(holds: <Kind extends string | number>(one: Kind, other: Kind) => boolean) {
  return (left: Value, right: Value): boolean => {
    const one = toPrimitive(left);
    const other = toPrimitive(right);
    if (typeof one === "string" && typeof other === "string") return holds(one, other);
    return holds(withoutNoise(Number(one)), withoutNoise(Number(other)));
  };
}

function toPrimitive(value: Value): null | boolean | number | string {
  return typeof value === "object" && value !== null ? toText(value) : value;
}
