import { HIDDEN } from "../../base/templates/AccessRestriction";
import { fieldOf } from "../../base/templates/fieldOf";
import { levelsShown } from "../../base/templates/levelsShown";
import { removeKeyIndices } from "../../base/text/strings";
import type { Template } from "../templates/Template";
import type { AbstractForm } from "./AbstractForm";

/** Tells by its data key what the user may not see in a document, though the device has it: formulas may need it. */
export function hiddenIn(
  { accessRestriction }: Pick<AbstractForm, "accessRestriction">,
  template: Template,
): (dataKey: string) => boolean {
  const restriction = accessRestriction ?? template.accessRestriction;
  if (!restriction) return () => false;
  const levels = levelsShown(template, restriction);
  return (dataKey) => levels.get(fieldOf(removeKeyIndices(dataKey), levels, ["-", "."])) === HIDDEN;
}
