import { computed } from "mobx";
import type { Template } from "./Template";
import { Templates } from "./Templates";

// Kept while nobody observes it, too: lists look up the template of row after row.
const byTemplateId = computed(
  () => new Map([...Templates.records].reverse().map((template) => [template.templateId, template])),
  { keepAlive: true },
);

/** The device's first template with this id of the server. */
export function findTemplate(templateId: string | undefined): Template | undefined {
  return templateId ? byTemplateId.get().get(templateId) : undefined;
}

/** The code point of the icon of a document's template, or of the one that stands in for it. */
export function templateIconOf({ templateId }: { templateId?: string }): string {
  return findTemplate(templateId)?.getFaIconUnicode() || "e404";
}
