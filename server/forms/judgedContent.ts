import { shownValues } from "../../src/base/calculation/shownValues.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";

/** A document as the conditions of roles judge it: by what it shows, which can be more than is stored. */
export function judgedContent(
  templates: { get(templateId: string): Template | undefined },
  content: FormContent,
): FormContent {
  const template = templates.get(content.templateId);
  return template ? { ...content, data: shownValues(template)(content) } : content;
}
