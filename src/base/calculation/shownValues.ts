import type { DataEntry } from "../entries/DataEntry";
import { onceFor } from "../values/onceFor";
import type { FormTemplate } from "./Derived";
import type { StoredDocument } from "./HidingRules";
import { heldValues } from "./heldValues";
import { Proposals } from "./Proposals";
import { repeatedValues } from "./repeatedValues";

/**
 * Reads what documents of a template show: the values that they hold, what repeats these, and what it proposes where nobody has
 * entered or emptied anything. What is only proposed is repeated nowhere.
 *
 * Searches keep an index of this. Whatever decides about it in a template is also compared in `readsOtherwise`
 * (`server/templates/followFields.ts`), which has the index renewed: a new total, for example.
 */
export const shownValues = onceFor((template: FormTemplate): ((document: StoredDocument) => DataEntry[]) => {
  const proposals = new Proposals(template);
  const held = heldValues(template);
  return (document) => {
    const data = held(document);
    const proposed = proposals.of(document.content).flatMap(({ entries }) => entries);
    return [...data, ...repeatedValues(data, template), ...proposed];
  };
});
