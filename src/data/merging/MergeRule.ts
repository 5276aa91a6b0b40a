import { derived, int, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

interface Rule {
  primaryKeys: string[];
  operationKey?: string;
  operation: number;
}

/** How the values of several documents become one. */
export class MergeRule extends record({
  id: text(undefined, { readOnly: true }),
  /** The rows of repeated parts are grouped by the values under these data keys. */
  primaryKeys: list<string>(),
  /** The data key whose values are joined. For a write conflict, none stands for every key. */
  operationKey: text(),
  /** One of `Const`'s merge rules. */
  operation: int(0),
  isEmpty: derived(
    ({ primaryKeys, operationKey, operation }: Rule) => !primaryKeys.length && !operationKey && !operation,
  ),
}) {}
