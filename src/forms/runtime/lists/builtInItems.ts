import { Data } from "../../../base/reference/Data";
import type { ListItem } from "../../../ui/fields/lists/items";

const lists = new Map<string, readonly ListItem[]>();

/** The items of a built-in list. The first one is empty, to choose nothing. */
export function builtInItems(listId: string): readonly ListItem[] {
  const known = lists.get(listId);
  if (known) return known;
  const items = Object.hasOwn(Data, listId) ? [{ t: "" }, ...(Data[listId] as readonly ListItem[])] : [];
  lists.set(listId, items);
  return items;
}
