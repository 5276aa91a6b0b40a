import { Handover } from "../../src/base/calculation/Handover.ts";
import type { Template } from "../templates/Template.ts";
import type { FileRef, Form, FormContent } from "./Form.ts";
import { HidingRules } from "./HidingRules.ts";
import type { KeyMapper } from "./mergeForms.ts";

/**
 * Gives documents as their readers see them, for a new one that is made of them: with all that the new one's template wouldn't
 * say by itself.
 * @param begun the new document
 */
export function shownContent(
  origin: Template,
  target: Template,
  begun: Pick<FormContent, "begunWith">,
  mapKey: KeyMapper,
): (form: Form) => FormContent {
  const handover = new Handover<FileRef>(origin, target, begun, mapKey);
  const rules = new HidingRules(origin);
  return (form) => {
    const { content } = form;
    const isHidden = rules.hiddenIn(form);
    const proposals = handover.proposalsIn(content).filter(({ k }) => !isHidden(k));
    return handover.translate({ ...content, data: [...content.data, ...proposals] });
  };
}
