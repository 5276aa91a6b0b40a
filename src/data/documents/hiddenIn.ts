import { isInRow } from "../../base/entries/dataKeys";
import { HIDDEN, OPEN } from "../../base/templates/AccessRestriction";
import { fieldOf } from "../../base/templates/fieldOf";
import { levelsShown } from "../../base/templates/levelsShown";
import { PageFields } from "../../base/templates/PageFields";
import { removeKeyIndices } from "../../base/text/strings";
import type { Template } from "../templates/Template";
import type { AbstractForm } from "./AbstractForm";
import type { Form } from "./Form";

type Restricted = Pick<AbstractForm, "accessRestriction">;

/** Tells by its data key what the user may not see in a document, though the device has it: formulas may need it. */
export function hiddenIn(form: Restricted, template: Template): (dataKey: string) => boolean {
  const levelOf = levelsIn(form, template);
  return (dataKey) => levelOf(dataKey) === HIDDEN;
}

/** Tells by its data key what the user may not change in a document. */
export function closedIn(form: Restricted, template: Template): (dataKey: string) => boolean {
  const levelOf = levelsIn(form, template);
  return (dataKey) => levelOf(dataKey) !== OPEN;
}

/**
 * Tells by its data key whether the server takes a value that the user can't have entered: a new document keeps all that it
 * brings.
 */
export function takenIn(
  form: Restricted & Pick<Form, "phantom">,
  template: Template,
): (dataKey: string) => boolean {
  const restriction = form.accessRestriction ?? template.accessRestriction;
  if (!restriction) return () => true;
  const levels = new PageFields(template).withNeededOpen(levelsShown(template, restriction));
  return (dataKey) =>
    form.phantom || isInRow(dataKey) || (levels.get(fieldOf(dataKey, levels)) ?? OPEN) === OPEN;
}

function levelsIn({ accessRestriction }: Restricted, template: Template): (dataKey: string) => number {
  const restriction = accessRestriction ?? template.accessRestriction;
  if (!restriction) return () => OPEN;
  const levels = levelsShown(template, restriction);
  return (dataKey) => levels.get(fieldOf(removeKeyIndices(dataKey), levels, ["-", "."])) ?? OPEN;
}
