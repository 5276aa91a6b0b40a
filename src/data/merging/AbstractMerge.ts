import { present } from "../../base/records/checks";
import { derived, flag, int, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { records } from "../../base/records/records";

const required = { checks: [present("Field value is missing.")] };

/** How documents of one template, the origin, become documents of others, the targets. */
export class AbstractMerge extends record(
  {
    /** A sum of `Const`'s merge actions; 0 or null when the relation is off. */
    action: value<number | null>(0),
    /** 1 for exactly one origin document, 2 for several, 0 for any number. */
    sourceRestrictions: int(0),
    /** From several documents come 1 as many, 2 a single one, or what the user chooses. */
    targetRestrictions: int(0),
    /** The new documents are made on the server, not edited first. */
    createRemote: flag(false),
    /** Every data key goes to the same key of the target. */
    mapAllKeys: flag(false),
    /** All mapped fields follow later changes of the origin. */
    updateAllKeys: flag(false),
    map: records(() => KeyMapping),
    rules: records(() => MergeRule),
    prefillFields: records(() => PrefillField),
    /** The data key of the repeated part whose rows become documents. */
    pluckKey: text(),
    skipDefaultData: flag(false),
    /** The data key whose value names the default data that the new document starts with. */
    defaultDataSetKey: text(),
    /** When the origin template was last changed, as far as the device knows. */
    lastChange: text(),
  },
  { update: "all" },
) {}

interface Mapping {
  sourceKey?: string;
  targetKey?: string;
  update: boolean;
}

/** Which field of a new document gets the value of which field of the one that it is made from. */
export class KeyMapping extends record({
  id: text(undefined, { readOnly: true }),
  sourceKey: text(undefined, required),
  targetKey: text(undefined, required),
  /** Later changes go to the new document, too. */
  update: flag(false),
  isEmpty: derived(({ sourceKey, targetKey, update }: Mapping) => !sourceKey && !targetKey && !update),
}) {}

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

/** A field that the user fills in once for many new documents. */
export class PrefillField extends record({
  id: text(undefined, { readOnly: true }),
  targetKey: text(undefined, required),
  isEmpty: derived(({ targetKey }: { targetKey?: string }) => !targetKey),
}) {}
