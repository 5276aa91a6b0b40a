import { list, map, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** While the rule is true for one of the fields, it gets this style and these settings. */
export class CondStyle extends record({
  rule: text(),
  /** Null for a property that is expressly none. */
  style: map(),
  config: map(),
  /** Keys or paths of components. */
  fields: list<string>(),
}) {}
