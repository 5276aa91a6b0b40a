import { flag, int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { records } from "../../base/records/records";
import { KeyMapping } from "./KeyMapping";
import { MergeRule } from "./MergeRule";
import { PrefillField } from "./PrefillField";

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
