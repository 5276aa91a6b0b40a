import type { ListChange, ListItem } from "./List.ts";

/** What happened to the items of a list from one upload to the next. Only another parent counts as a move. */
export function changesBetween(before: ListItem[], after: ListItem[]): ListChange["items"] {
  const old = placesOf(before);
  const now = placesOf(after);
  const removed = [...old.values()].filter(({ item }) => !now.has(item.id));
  return [
    ...[...now.values()].flatMap((place) => changeOf(old.get(place.item.id), place)),
    ...removed.map(({ item }) => ({ action: "Removed", oldItem: item })),
  ];
}

interface Place {
  item: ListItem;
  parentId: string;
}

function placesOf(items: ListItem[], parentId = ""): Map<string, Place> {
  return new Map(
    items.flatMap(({ items: children = [], ...item }) => [
      [item.id, { item, parentId }] as const,
      ...placesOf(children, item.id),
    ]),
  );
}

function changeOf(old: Place | undefined, { item, parentId }: Place): ListChange["items"] {
  if (!old) return [{ action: "Added", newItem: item }];
  const isUpdated = JSON.stringify(old.item) !== JSON.stringify(item);
  const action = [isUpdated && "Updated", old.parentId !== parentId && "Moved"].filter(Boolean).join(", ");
  return action ? [{ action, oldItem: old.item, newItem: item }] : [];
}
