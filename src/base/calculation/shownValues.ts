import type { DataEntry } from "../entries/DataEntry";
import type { BegunDocument } from "../templates/formerSettings";
import { onceFor } from "../values/onceFor";
import type { FormTemplate } from "./ClosedForm";
import type { StoredDocument } from "./HidingRules";
import { heldValues } from "./heldValues";
import { Proposals, type ProposingTemplate } from "./Proposals";
import { repeatedValues } from "./repeatedValues";

type Template = ProposingTemplate & FormTemplate;
type Read = (document: StoredDocument & { content: BegunDocument }) => DataEntry[];

/**
 * Reads what documents of a template show: the values that they hold, what repeats these, and what it proposes where nobody has
 * entered or emptied anything. What is only proposed is repeated nowhere.
 */
export const shownValues = onceFor((template: Template): Read => {
  const proposals = new Proposals(template);
  const held = heldValues(template);
  return (document) => {
    const data = held(document);
    const proposed = proposals.of(document.content).flatMap(({ entries }) => entries);
    return [...data, ...repeatedValues(data, template), ...proposed];
  };
});
