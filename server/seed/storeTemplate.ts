import type { MergeTemplate, Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/relationOf.ts";
import { templateContent } from "../templates/templateContent.ts";
import { finishTemplate } from "./templates/finishTemplate.ts";
import type { TemplateDraft } from "./templates/TemplateDraft.ts";

/** Stores an example template, which is published from the start. */
export function storeTemplate(
  store: Store,
  tenantId: string,
  draft: TemplateDraft,
  settings: Partial<Template> = {},
): Template {
  const listOf = (listId: string) => store.lists.get(listId) ?? store.dataViews.get(listId);
  return store.templates.put({
    ...templateContent({ ...finishTemplate(draft, listOf), published: true, hidden: false }),
    templateId: newId(),
    tenantId,
    lastChange: "2025-02-03T10:00:00.000Z",
    ...settings,
  });
}

/** How documents of the template with this id are made of others. */
export function relationTo(
  templateId: string,
  name: string,
  action: number,
  settings: Partial<MergeTemplate>,
): MergeTemplate {
  return { ...noRelation, targetId: crypto.randomUUID(), templateId, name, action, ...settings };
}

/** What stands under the same key in both documents. */
export function sameKeys(...keys: string[]): MergeTemplate["map"] {
  return keys.map((key) => ({ sourceKey: key, targetKey: key }));
}
