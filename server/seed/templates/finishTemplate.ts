import { builtInLists } from "../../../src/base/templates/builtInLists.ts";
import type { CustomField, ListBinding } from "../../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { rebuildDataSchema } from "../../../src/base/templates/rebuildDataSchema.ts";
import { walkPages } from "../../../src/base/templates/walkPages.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/** A company's list or a data view, as far as a template takes something over from it. */
type ListOf = (listId: string) => { name?: string; customFields?: readonly unknown[] } | undefined;

/** Gives a draft's components their ids, labels, names and the names of their lists, and the template its data schema. */
export function finishTemplate(draft: TemplateDraft, listOf: ListOf) {
  const pages = draft.pages.map((page, index) => finishComponent(page, `_page${index}`, ""));
  const { repeaters = [] } = draft;
  const lists = Object.entries(draft.lists ?? {}).map(([key, list]): ListBinding => ({ key, ...list }));
  const listIdOf = (itemId = "") => draft.lists?.[itemId]?.listId ?? "";
  walkPages(pages, (component) => {
    const listId = listIdOf(component.itemId);
    if (listId) component.list = builtInLists[listId] ?? listOf(listId)?.name;
  });
  const customFieldsOf = (itemId?: string) => (listOf(listIdOf(itemId))?.customFields ?? []) as CustomField[];
  return {
    ...draft,
    pages,
    lists,
    ...rebuildDataSchema({ pages, lists, repeaters }, customFieldsOf),
  };
}

/** Components with a key are named after it, the others after their place: "_findings-defect", "_findings_0". */
function finishComponent(component: PageComponent, itemId: string, path: string): PageComponent {
  const { key, shallow, items, columns, fieldLabel, boxLabel, text, title } = component;
  const id = component.itemId ?? (key ? `_${path}${key}` : itemId);
  const label = String(component.label ?? fieldLabel ?? boxLabel ?? text ?? title ?? "");
  const below = key && !shallow ? `${path}${key}-` : path;
  const finish = (child: PageComponent, index: number) => finishComponent(child, `${id}_${index}`, below);
  return {
    ...(key && label ? { label, keyName: label.replace(/\W/g, "") || undefined } : {}),
    ...component,
    itemId: id,
    ...(items ? { items: items.map(finish) } : {}),
    ...(Array.isArray(columns) ? { columns: columns.map(finish) } : {}),
  };
}
