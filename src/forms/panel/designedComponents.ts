import type { Component } from "../../ui/Component";
import { componentAt } from "../../ui/components/componentAt";
import { Table } from "../controls/tables/Table";

/** The item id under which the designer knows a component. Further rows of a repeated box have that of the first. */
export function designedId(component: Component): string | undefined {
  return (component.get("initialItemId") as string | undefined) ?? component.itemId;
}

/** The innermost component at a point of the screen; over the header of a table, the column. */
export function designedAt(
  pages: Component,
  { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY">,
): Component | undefined {
  const element = document.elementFromPoint(clientX, clientY);
  const component = componentAt(pages, element);
  const header = element?.closest("[data-header]");
  const column =
    component && header && columnsOf(component).find((each) => headerOf(component, each) === header);
  return column || component;
}

/** The elements that show some of a page's components, by their item ids. A column is shown by its header. */
export function elementsOf(page: Component, itemIds: ReadonlySet<string | undefined>): HTMLElement[] {
  return page
    .all()
    .flatMap((component) => [
      itemIds.has(designedId(component)) && component.element,
      ...columnsOf(component).map((column) => itemIds.has(column.itemId) && headerOf(component, column)),
    ])
    .filter((element) => element instanceof HTMLElement);
}

/** The columns of a table, and the groups that they stand in. */
function columnsOf(component: Component): Component[] {
  if (!(component instanceof Table)) return [];
  const withGroups = component.leafColumns.flatMap((column) => [column, column.owner ?? component]);
  return [...new Set(withGroups)].filter((each) => each !== component);
}

function headerOf(table: Component, { key, id }: Component): Element | null | undefined {
  return table.element?.querySelector(`[data-header="${CSS.escape(key ?? id)}"]`);
}
