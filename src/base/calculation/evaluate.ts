/*
 * Computes a parsed expression by walking down its tree: evaluate picks a helper by the kind of
 * node, and the helpers for calls and operations come back to it for their operands. One scope
 * accompanies the whole walk and supplies the values for names. Its allowance of work shrinks as
 * functions and two-sided signs receive their operands, and running out ends the evaluation with
 * an error.
 */
import { plus, quotient, remainder, times, withoutNoise } from "../numbers/decimals";
import { library } from "./library";
import type { Expression } from "./parse";
import {
  add,
  EvaluationError,
  isAtMost,
  isLess,
  isList,
  isObject,
  looselyEqual,
  notTooLong,
  toNumber,
  toText,
  toTruth,
  toValue,
  type Value,
} from "./values";

/** How many characters and elements the functions and signs of one expression may be given together. */
export const MOST_WORK = 20_000_000;

/**
 * Pass the same object on to nested evaluations: workLeft is lowered in place, so a copy would
 * hand its part of the expression an allowance of its own.
 */
export interface Scope {
  /** What the name "value" stands for. */
  value: Value;
  /** What the placeholders stand for, as stored. One that is missing here makes the result null. */
  bound?: ReadonlyMap<string, unknown>;
  /** How much it may still do: an expression on long texts could take for ever, on any machine. */
  workLeft: number;
}

/** Computes the expression, or throws when anything in it fails. */
export function evaluate(expression: Expression, scope: Scope): Value {
  switch (expression.type) {
    case "literal":
      return expression.value;
    case "value":
      return scope.value;
    case "placeholder":
      return bound(expression.name, scope);
    case "list":
      return expression.elements.map((element) => evaluate(element, scope));
    case "call":
      return notTooLong(call(expression.name, expression.given, scope));
    case "member":
      return member(evaluate(expression.of, scope), expression.name);
    case "element":
      return element(evaluate(expression.of, scope), evaluate(expression.position, scope));
    case "prefix":
      return prefixed(expression.sign, evaluate(expression.operand, scope));
    case "operation":
      return notTooLong(operation(expression.sign, expression.left, expression.right, scope));
    case "condition":
      // The branch that is not chosen is never evaluated, so it can neither fail nor use up work.
      return evaluate(
        toTruth(evaluate(expression.test, scope)) ? expression.whenTrue : expression.whenFalse,
        scope,
      );
  }
}

function bound(name: string, scope: Scope): Value {
  // Asks whether the name is there, not whether its value is filled: a stored null passes, while
  // an absent name or an absent map throws.
  if (!scope.bound?.has(name)) throw new EvaluationError(`"${name}" stands for nothing`);
  return toValue(scope.bound.get(name));
}

function call(name: string, given: Expression[], scope: Scope): Value {
  // An inherited name such as "toString" must not count as a function.
  if (!Object.hasOwn(library, name)) throw new EvaluationError(`There is no function "${name}"`);
  const values = given.map((expression) => evaluate(expression, scope));
  // Arguments are charged before the function runs, so that too large an input stops here. A value
  // handed through nested calls is charged at each of them.
  for (const value of values) work(value, scope);
  return library[name](...values);
}

function work(value: Value, scope: Scope): void {
  if (isList(value)) for (const element of value) work(element, scope);
  // A list costs one besides its elements: ["abc", 5] takes 1 + 3 + 1 = 5. Using up exactly what
  // is left is still allowed.
  scope.workLeft -= typeof value === "string" ? value.length : 1;
  if (scope.workLeft < 0) throw new EvaluationError("This takes too long");
}

function member(value: Value, name: string): Value {
  if (value === null) throw new EvaluationError(`Nothing has no "${name}"`);
  // Just the object's own entries count; a name it lacks gives null rather than an error.
  if (isObject(value)) return Object.hasOwn(value, name) ? value[name] : null;
  return name === "length" && (isList(value) || typeof value === "string") ? value.length : null;
}

function element(value: Value, position: Value): Value {
  if (value === null) throw new EvaluationError("Nothing has no elements");
  if (isObject(value)) return member(value, toText(position));
  if (!isList(value) && typeof value !== "string") return null;
  const digits = toText(position);
  // Positions start at 0, so 1 in "abc" gives "b". A negative or broken position is not all digits
  // and gives null, as does one past the end.
  return /^\d+$/.test(digits) ? (value[Number(digits)] ?? null) : null;
}

function prefixed(sign: string, operand: Value): Value {
  if (sign === "!") return !toTruth(operand);
  return sign === "-" ? -toNumber(operand) : toNumber(operand);
}

function operation(sign: string, leftSide: Expression, rightSide: Expression, scope: Scope): Value {
  const left = evaluate(leftSide, scope);
  // The result is one of the operands, not a truth value. The right side is evaluated only if the
  // left one does not settle the matter, so it may rely on what the left has tested.
  if (sign === "&&") return toTruth(left) ? evaluate(rightSide, scope) : left;
  if (sign === "||") return toTruth(left) ? left : evaluate(rightSide, scope);
  const right = evaluate(rightSide, scope);
  for (const side of [left, right]) work(side, scope);
  return operations[sign](left, right);
}

/**
 * The signs "&&" and "||" are absent because operation returns before it looks here. Those for
 * "greater" swap their sides: 5 > 3 asks isLess(3, 5).
 */
const operations: Record<string, (left: Value, right: Value) => Value> = {
  "+": add,
  "-": (left, right) => plus(toNumber(left), -toNumber(right)),
  "*": (left, right) => times(toNumber(left), toNumber(right)),
  "/": (left, right) => quotient(toNumber(left), toNumber(right)),
  "%": (left, right) => remainder(toNumber(left), toNumber(right)),
  "**": (left, right) => toNumber(left) ** toNumber(right),
  "<": isLess,
  "<=": isAtMost,
  ">": (left, right) => isLess(right, left),
  ">=": (left, right) => isAtMost(right, left),
  "==": looselyEqual,
  "!=": (left, right) => !looselyEqual(left, right),
  "===": (left, right) => withoutNoise(left) === withoutNoise(right),
  "!==": (left, right) => withoutNoise(left) !== withoutNoise(right),
};
