import { present } from "../../base/records/checks";
import { derived, flag, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

interface Mapping {
  sourceKey?: string;
  targetKey?: string;
  update: boolean;
}

const required = { checks: [present("Field value is missing.")] };

/** Which field of a new document gets the value of which field of the one that it is made from. */
export class KeyMapping extends record({
  id: text(undefined, { readOnly: true }),
  sourceKey: text(undefined, required),
  targetKey: text(undefined, required),
  /** Later changes go to the new document, too. */
  update: flag(false),
  isEmpty: derived(({ sourceKey, targetKey, update }: Mapping) => !sourceKey && !targetKey && !update),
}) {}
