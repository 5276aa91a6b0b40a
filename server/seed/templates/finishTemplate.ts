import type { CustomField, ListBinding } from "../../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { rebuildDataSchema } from "../../../src/base/templates/rebuildDataSchema.ts";
import { walkPages } from "../../../src/base/templates/walkPages.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/** Gives a draft's components their ids and labels, and the template its data schema. */
export function finishTemplate(draft: TemplateDraft, customFieldsOf: (listId: string) => CustomField[]) {
  const pages = draft.pages.map((page, index) => finishComponent(page, `_page${index}`, ""));
  const lists = Object.entries(draft.lists).map(([key, list]): ListBinding => ({ key, ...list }));
  const schema = rebuildDataSchema({ pages });
  const { keyMap, repeaters } = rebuildDataSchema(
    { pages, repeaters: draft.repeaters, keyMap: withLists(schema.keyMap, pages, lists) },
    (itemId) => customFieldsOf(lists.find((list) => list.key === itemId)?.listId ?? ""),
  );
  return { ...draft, pages, lists, keyMap, repeaters };
}

/** Components with a key are named after it, the others after their place: "_findings-defect", "_findings_0". */
function finishComponent(component: PageComponent, itemId: string, path: string): PageComponent {
  const { key, shallow, items, columns, fieldLabel, boxLabel, text, title } = component;
  const id = component.itemId ?? (key ? `_${path}${key}` : itemId);
  const below = key && !shallow ? `${path}${key}-` : path;
  const finish = (child: PageComponent, index: number) => finishComponent(child, `${id}_${index}`, below);
  return {
    ...(key ? { label: String(fieldLabel ?? boxLabel ?? text ?? title) } : {}),
    ...component,
    itemId: id,
    ...(items ? { items: items.map(finish) } : {}),
    ...(Array.isArray(columns) ? { columns: columns.map(finish) } : {}),
  };
}

/** The schema with the list that each value is chosen from. */
function withLists(
  keyMap: ReturnType<typeof rebuildDataSchema>["keyMap"],
  pages: PageComponent[],
  lists: ListBinding[],
) {
  const bound = walkPages(pages, ({ itemId, key }, keyPath) => {
    const list = lists.find((each) => each.key === itemId);
    return list && ([`${keyPath}${key}`, list] as const);
  });
  const listOfKey = new Map(bound);
  return keyMap.map((row) => ({ ...row, listReference: listOfKey.get(row.key.replace(/\._$/, "")) }));
}
