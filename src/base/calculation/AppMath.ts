import { type BoundExpression, bindRows, type FormulaData } from "./bindRows";
import { evaluate, MOST_WORK } from "./evaluate";
import { library } from "./library";
import { parse } from "./parse";
import { notTooLong, toValue, type Value } from "./values";

/** The one language of formulas, conditional styles and the summaries of data views. */
export const AppMath = {
  /** The functions that an expression can call, by name. */
  context: library,

  /** The expression's result; null when it can't be read or fails. The name "value" in it stands for `value`. */
  eval(expression: string | BoundExpression, value: unknown = null): Value {
    const { formula, bound } =
      typeof expression === "string" ? { formula: expression, bound: undefined } : expression;
    const tree = parse(formula);
    if (!tree) return null;
    try {
      return notTooLong(evaluate(tree, { value: toValue(value), bound, workLeft: MOST_WORK }));
    } catch {
      return null;
    }
  },

  /** The formula's result for each row of the target, by the row's data key. */
  run(formula: string | null | undefined, data: FormulaData, targetKey: string): Map<string, Value> {
    const results = new Map<string, Value>();
    for (const [key, expression] of AppMath.bind(formula, data, targetKey)) {
      const result = AppMath.eval(expression);
      results.set(key, typeof result === "object" ? null : result);
    }
    return results;
  },

  /** The formula with each row's values put in, to be evaluated later. */
  bind(
    formula: string | null | undefined,
    data: FormulaData,
    targetKey: string,
  ): Map<string, BoundExpression> {
    return bindRows(formula ?? "", data, targetKey);
  },
};
