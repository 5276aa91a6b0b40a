import { memoize } from "../values/memoize";

const NAME_IN_BRACES = /\{([^{}]*)\}/g;
const MOST_KEPT = 2000;

const findOnce = memoize(
  (text) => [...new Set(Array.from(text.matchAll(NAME_IN_BRACES), ([, name]) => name))],
  MOST_KEPT,
);

/** The names that stand in braces in a formula, a rule, a caption or a text template, each once. */
export function namesIn(text: string): readonly string[] {
  return findOnce(text);
}
