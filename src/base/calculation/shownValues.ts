import type { DataEntry } from "../entries/DataEntry";
import type { BegunDocument } from "../templates/formerSettings";
import { onceFor } from "../values/onceFor";
import type { FormTemplate } from "./ClosedForm";
import { presentValues } from "./convertedChoices";
import type { StoredDocument } from "./HidingRules";
import { Proposals, type ProposingTemplate } from "./Proposals";
import { repeatedValues } from "./repeatedValues";
import { withTotals } from "./withTotals";

type Template = ProposingTemplate & FormTemplate;
type Read = (document: StoredDocument & { content: BegunDocument }) => DataEntry[];

/**
 * Reads what documents of a template show: their values as its fields take them, the totals of its tables, what repeats other
 * values, and what it proposes where nobody has entered or emptied anything. What is only proposed is repeated nowhere.
 */
export const shownValues = onceFor((template: Template): Read => {
  const proposals = new Proposals(template);
  const present = presentValues(template.keyMap);
  const read = withTotals(template);
  return (document) => {
    const data = present(read(document));
    const proposed = proposals.of(document.content).flatMap(({ entries }) => entries);
    return [...data, ...repeatedValues(data, template), ...proposed];
  };
});
