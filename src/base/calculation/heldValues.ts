import type { DataEntry } from "../entries/DataEntry";
import { ClosedForm } from "./ClosedForm";
import { presentValues } from "./convertedChoices";
import type { FormTemplate } from "./Derived";
import type { StoredDocument } from "./HidingRules";
import { canHide } from "./rules";
import { totalsOf } from "./Total";

/**
 * Reads the values that a template's documents have, as its fields take them now, with what its tables add up now: the designer
 * may have added a total since they were stored, or a rule that hides some of the rows.
 */
export function heldValues(template: FormTemplate): (document: StoredDocument) => DataEntry[] {
  const { keyMap, pages, repeaters, calculations = [], conditionalStyles = [], formerProposals } = template;
  const present = presentValues(keyMap);
  const tables = new Set(totalsOf(keyMap).map(({ column }) => parentOf(column)));
  if (!tables.size) return ({ content }) => present(content.data);
  const hiding = conditionalStyles.filter(
    (style) => canHide(style) && style.fields.some((field) => tables.has(parentOf(field))),
  );
  // Only rules read more than the tables themselves.
  const read = hiding.length > 0 && {
    pages,
    formerProposals,
    calculations: calculations.filter(({ type }) => type === "variable"),
    conditionalStyles: hiding,
  };
  const totalling = { keyMap, repeaters, ...read };
  return ({ content, attachments }) => present(new ClosedForm({ ...content, attachments }, totalling).data);
}

function parentOf(key: string): string {
  return key.slice(0, key.lastIndexOf("."));
}
