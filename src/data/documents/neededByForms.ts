import { Lists } from "../lists/Lists";
import { Templates } from "../templates/Templates";
import { Forms } from "./Forms";

/** What documents can't be opened without: their templates, and the lists that these offer. */
export function neededByForms(
  forms: readonly { templateId?: unknown }[] = Forms.records,
): ReadonlySet<unknown> {
  const used = new Set<unknown>(forms.map(({ templateId }) => templateId));
  const templates = Templates.records.filter(({ templateId }) => used.has(templateId));
  const listIds = new Set<string | undefined>(
    templates.flatMap(({ lists }) => lists.map(({ listId }) => listId)),
  );
  const lists = Lists.records.filter(({ listId }) => listIds.has(listId));
  return new Set([...templates, ...lists]);
}
