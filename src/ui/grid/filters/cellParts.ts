import { isEmpty } from "../../../base/values/isEmpty";
import { isObject } from "../../../base/values/isObject";

/** What filters call an empty cell: it can be looked for like any other. */
export const BLANK = "(blank)";

/** A cell with several values counts as each of them: a list of one for each. */
export function partsOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) && value.length > 1 ? value.map((one) => [one]) : [value];
}

/** What a part is compared by: an element of a list can have its text beside its value. */
export function comparedIn(part: unknown): unknown {
  const one = Array.isArray(part) ? part[0] : part;
  const value = isObject(one) && "_" in one ? one._ : one;
  return isEmpty(value) ? BLANK : value;
}
