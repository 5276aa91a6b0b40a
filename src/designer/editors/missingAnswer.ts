import { radioButtons } from "../../base/templates/radioButtons";
import { componentsByKey } from "../../base/templates/walkPages";
import { removeKeyIndices } from "../../base/text/strings";
import type { Template } from "../../data/templates/Template";
import { COMPARED } from "../page/followAnswers";

/**
 * Says why a formula never holds that asks a radio group for an answer which none of its buttons gives.
 * @param ownKeys the fields that the formula calls "value"
 */
export function missingAnswer(
  formula: string | null | undefined,
  template: Template,
  ownKeys: readonly string[] = [],
): string | undefined {
  const groups = componentsByKey(template.pages, radioButtons);
  const inKeys = template.translateFormulaNameToKey(formula ?? "");
  for (const [, leftField, , rightText, text = rightText, , field = leftField] of inKeys.matchAll(COMPARED)) {
    const answer = text.slice(1, -1).replace(/\\(.)/g, "$1");
    for (const key of field === "value" ? ownKeys : [removeKeyIndices(field.slice(1, -1))]) {
      const buttons = answer && groups.has(key) && radioButtons(groups.get(key)!);
      if (buttons && !buttons.some(({ name }) => String(name) === answer))
        return `No radio button of "${template.nameOfField(key)}" has the name "${answer}".`;
    }
  }
  return undefined;
}
