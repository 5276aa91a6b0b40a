import { createContext, Script } from "node:vm";
import { Refusal } from "../base/Refusal.ts";

/** In milliseconds. */
const MOST_TIME = 1000;
const context = createContext({ pairs: [] });
const test = new Script("pairs.map(([pattern, text]) => new RegExp(pattern).test(text))");

/**
 * Whether texts match their patterns, which designers have written. Some patterns take ages over an unlucky text, so
 * there is a limit of time. It costs a thread: many texts should come at once.
 */
export function matchPatterns(pairs: readonly (readonly [pattern: string, text: string])[]): boolean[] {
  if (!pairs.length) return [];
  context.pairs = pairs;
  try {
    return test.runInContext(context, { timeout: MOST_TIME });
  } catch {
    throw new Refusal(400, "The pattern of a field takes too long to check.");
  } finally {
    context.pairs = [];
  }
}
