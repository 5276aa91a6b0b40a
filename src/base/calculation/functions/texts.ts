/*
 * Text functions for formulas, plus the substring test that the searches share with them. What is
 * no text gives null, or false where a part is looked for, instead of being converted.
 */
import { EvaluationError, LONGEST_RESULT, toNumber, toText, type Value } from "../values";

export const textFunctions = {
  like: (text: Value, part: Value) => hasPart(text, part, true),
  contains: (text: Value, part: Value) => hasPart(text, part, false),

  substr(text: Value, start: Value = null, length?: Value): Value {
    if (typeof text !== "string") return null;
    const from = wholeNumber(start);
    // A negative start counts from the end, but stops at the beginning: with "abcdef", -4 and 2,
    // begin is 2 and end is 4, which gives "cd".
    const begin = from < 0 ? Math.max(0, text.length + from) : from;
    const end = length === undefined ? text.length : begin + Math.max(0, wholeNumber(length));
    return text.slice(begin, end);
  },

  /** The character of a code. */
  stringCode: (code: Value = null) => (code === null ? null : String.fromCharCode(toNumber(code))),

  repeat(text: Value, times: Value = null): Value {
    if (typeof text !== "string") return null;
    const count = wholeNumber(times);
    // Checked before the text is built, so that a huge count can't fill the memory.
    if (count < 0 || count * text.length > LONGEST_RESULT) throw new EvaluationError("Can't repeat so often");
    return text.repeat(count);
  },

  split(text: Value, separator?: Value): Value {
    if (typeof text !== "string") return null;
    return separator === undefined ? [text] : text.split(toText(separator));
  },
};

export function hasPart(text: Value, part: Value, ignoreCase: boolean): boolean {
  // A number never matches, while an empty part is in every text.
  if (typeof text !== "string" || typeof part !== "string") return false;
  return ignoreCase ? text.toLowerCase().includes(part.toLowerCase()) : text.includes(part);
}

/** Truncated; what is no number counts as 0. */
function wholeNumber(value: Value): number {
  return Math.trunc(toNumber(value)) || 0;
}
