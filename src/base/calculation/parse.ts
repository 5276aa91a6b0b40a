/*
 * Turns a formula into a tree by recursive descent over its tokens. Each method reads one kind of
 * expression from the shared position on, leaves the position behind it and calls the method for
 * what binds tighter: conditions, then the levels of signs, powers, prefixes, members and single
 * values. Brackets, parentheses and arguments start again at conditions. Syntax errors are thrown
 * from any depth and become null at the outside. Kept trees are shared between callers, which
 * therefore must not change them.
 */
import { memoize } from "../values/memoize";
import { FormulaSyntaxError, type Token, tokenize } from "./tokenize";
import type { Value } from "./values";

export type Expression =
  | { type: "literal"; value: Value }
  /** The value that the expression is evaluated with. */
  | { type: "value" }
  | { type: "placeholder"; name: string }
  | { type: "list"; elements: Expression[] }
  | { type: "call"; name: string; given: Expression[] }
  | { type: "member"; of: Expression; name: string }
  | { type: "element"; of: Expression; position: Expression }
  | { type: "prefix"; sign: string; operand: Expression }
  | { type: "operation"; sign: string; left: Expression; right: Expression }
  | { type: "condition"; test: Expression; whenTrue: Expression; whenFalse: Expression };

/** The signs that bind two sides, from the loosest level to the tightest. */
const levels = [
  ["||"],
  ["&&"],
  ["==", "!=", "===", "!=="],
  ["<", "<=", ">", ">="],
  ["+", "-"],
  ["*", "/", "%"],
];
const prefixes = ["!", "-", "+"];
const MOST_KEPT = 2000;

const parseOnce = memoize(tryToParse, MOST_KEPT);

/** The expression's tree, or null when it can't be read. Trees are kept, formulas run again and again. */
export function parse(formula: string): Expression | null {
  return parseOnce(formula);
}

function tryToParse(formula: string): Expression | null {
  try {
    return new Parser(tokenize(formula)).parse();
  } catch (error) {
    // Besides syntax errors, this covers nesting too deep for the call stack, which V8 reports as
    // a RangeError. Other errors are passed on.
    if (error instanceof FormulaSyntaxError || error instanceof RangeError) return null;
    throw error;
  }
}

class Parser {
  #position = 0;

  constructor(readonly tokens: Token[]) {}

  parse(): Expression {
    const expression = this.#condition();
    // Without this check, "1 2" would be read as 1 and the rest ignored.
    if (this.#token.type !== "end") throw new FormulaSyntaxError("Text after the end");
    return expression;
  }

  #condition(): Expression {
    const test = this.#operation(0);
    if (!this.#take("?")) return test;
    const chosen = this.#condition();
    this.#expect(":");
    // The last branch may be a condition itself, so "a ? b : c ? d : e" needs no parentheses.
    return { type: "condition", test, whenTrue: chosen, whenFalse: this.#condition() };
  }

  #operation(level: number): Expression {
    // Past the last level of the table, powers bind tighter than all signs in it.
    if (level === levels.length) return this.#power();
    let left = this.#operation(level + 1);
    for (let sign = this.#take(...levels[level]); sign; sign = this.#take(...levels[level])) {
      // The right side is read one level tighter, which leaves signs of the same level to the loop
      // and groups them from the left: "8 - 3 - 2" becomes (8 - 3) - 2.
      left = { type: "operation", sign, left, right: this.#operation(level + 1) };
    }
    return left;
  }

  /** Groups from right to left. A prefix directly before its left side would be ambiguous. */
  #power(): Expression {
    // Remembered before it is consumed, to tell "-2 ** 2", which is refused, from "(-2) ** 2",
    // which starts with a parenthesis. "2 ** -1" is fine, as its prefix is on the right.
    const first = this.#token;
    const base = this.#prefixed();
    if (!this.#take("**")) return base;
    if (first.type === "sign" && prefixes.includes(first.sign)) {
      throw new FormulaSyntaxError("A prefix before a power needs parentheses");
    }
    return { type: "operation", sign: "**", left: base, right: this.#power() };
  }

  #prefixed(): Expression {
    const sign = this.#take(...prefixes);
    // Members are read within the operand, so "-a().b" negates the member b.
    return sign ? { type: "prefix", sign, operand: this.#prefixed() } : this.#withMembers();
  }

  #withMembers(): Expression {
    let of = this.#primary();
    for (let sign = this.#take(".", "["); sign; sign = this.#take(".", "[")) {
      if (sign === ".") {
        of = { type: "member", of, name: this.#name() };
      } else {
        of = { type: "element", of, position: this.#condition() };
        this.#expect("]");
      }
    }
    return of;
  }

  #primary(): Expression {
    const token = this.#next();
    if (token.type === "number" || token.type === "text") return { type: "literal", value: token.value };
    if (token.type === "placeholder") return token;
    if (token.type === "name") return this.#named(token.name);
    if (token.type === "sign" && token.sign === "[") return { type: "list", elements: this.#upTo("]") };
    if (token.type === "sign" && token.sign === "(") return this.#inParentheses();
    throw new FormulaSyntaxError("A value is missing");
  }

  #inParentheses(): Expression {
    const inner = this.#condition();
    this.#expect(")");
    return inner;
  }

  #named(name: string): Expression {
    if (name === "value") return { type: "value" };
    if (name === "true") return { type: "literal", value: true };
    if (name === "false") return { type: "literal", value: false };
    if (name === "null") return { type: "literal", value: null };
    // Any other name must be a call. Whether such a function exists isn't checked here.
    this.#expect("(");
    return { type: "call", name, given: this.#upTo(")") };
  }

  #upTo(end: string): Expression[] {
    const expressions: Expression[] = [];
    if (this.#take(end)) return expressions;
    // A comma must be followed by another expression, so "[1, ]" is refused.
    do expressions.push(this.#condition());
    while (this.#take(","));
    this.#expect(end);
    return expressions;
  }

  get #token(): Token {
    return this.tokens[this.#position];
  }

  #next(): Token {
    const token = this.#token;
    // The end is never passed, so the current token stays defined, provided that the list finishes
    // with an "end" token.
    if (token.type !== "end") this.#position += 1;
    return token;
  }

  /** Goes on when one of the signs comes next, and returns that sign. */
  #take(...signs: string[]): string | undefined {
    const token = this.#token;
    if (token.type !== "sign" || !signs.includes(token.sign)) return;
    this.#position += 1;
    return token.sign;
  }

  #expect(sign: string): void {
    if (!this.#take(sign)) throw new FormulaSyntaxError(`"${sign}" is missing`);
  }

  #name(): string {
    const token = this.#next();
    if (token.type !== "name") throw new FormulaSyntaxError("A name is missing");
    return token.name;
  }
}
