import { addToGroup } from "../../src/base/values/groupBy.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { ListChange, ListItem } from "../records/List.ts";

interface Place {
  item: ListItem;
  parentId: string;
  index: number;
  /** The one before it in the longest order that ends with it. */
  follows?: Place;
  isUnmoved?: boolean;
}

/** What happened to the items of a list from one upload to the next. */
export function changesBetween(before: ListItem[], after: ListItem[]): ListChange["items"] {
  const [old, now] = differing(before, after).map((items) => placesOf(items));
  markUnmoved(old, now);
  const changed = [...now.values()].flatMap(({ item }) => {
    const place = old.get(item.id);
    if (!place) return [{ action: "Added", newItem: item }];
    const { item: oldItem, isUnmoved } = place;
    const action = [!isSameItem(oldItem, item) && "Updated", !isUnmoved && "Moved"]
      .filter(Boolean)
      .join(", ");
    return action ? [{ action, oldItem, newItem: item }] : [];
  });
  const removed = [...old.values()].filter(({ item }) => !now.has(item.id));
  return [...changed, ...removed.map(({ item }) => ({ action: "Removed", oldItem: item }))];
}

/** Both without what is the same to the letter at the start and at the end: of a long list, that is mostly all but one. */
function differing(...lists: [ListItem[], ListItem[]]): ListItem[][] {
  const isSame = (places: [number, number]) => {
    const [one, other] = lists.map((items, at) => items[places[at]]);
    return one?.id === other?.id && JSON.stringify(one) === JSON.stringify(other);
  };
  const [before, after] = lists.map(({ length }) => length);
  const shorter = Math.min(before, after);
  let start = 0;
  while (start < shorter && isSame([start, start])) start++;
  let end = 0;
  while (end < shorter - start && isSame([before - 1 - end, after - 1 - end])) end++;
  return lists.map((items) => items.slice(start, items.length - end));
}

function placesOf(items: ListItem[], parentId = "", places = new Map<string, Place>()): Map<string, Place> {
  items.forEach((item, index) => {
    places.set(item.id, { item: withoutChildren(item), parentId, index });
    if (item.items) placesOf(item.items, item.id, places);
  });
  return places;
}

/** Most have none, and to copy them all takes long. */
function withoutChildren(item: ListItem): ListItem {
  if (!("items" in item)) return item;
  const { items, ...own } = item;
  return own;
}

/** Editors write empty members that others leave out. */
function isSameItem(one: ListItem, other: ListItem): boolean {
  const isSame = (name: string) =>
    isSameData(one[name], other[name]) || (isBlank(one[name]) && isBlank(other[name]));
  return Object.keys(one).every(isSame) && Object.keys(other).every(isSame);
}

function isBlank(value: unknown): boolean {
  return isEmpty(value) || isSameData(value, {});
}

/** As many places as possible that have kept their parent and their order: the others were dragged past them. */
function markUnmoved(old: Map<string, Place>, now: Map<string, Place>): void {
  const levels = new Map<string, Place[]>();
  for (const { item, parentId } of now.values()) {
    const place = old.get(item.id);
    if (place?.parentId === parentId) addToGroup(levels, parentId, place);
  }
  for (const places of levels.values())
    for (let place = lastInOrder(places); place; place = place.follows) place.isUnmoved = true;
}

/** The end of the longest subsequence whose indexes rise. */
function lastInOrder(places: Place[]): Place | undefined {
  const ends: Place[] = []; // for each length, the lowest place that such a subsequence ends with
  for (const place of places) {
    const length = countBelow(ends, place.index);
    place.follows = ends[length - 1];
    ends[length] = place;
  }
  return ends.at(-1);
}

/** How many of the places, whose indexes rise, come before an index. */
function countBelow(places: Place[], index: number): number {
  let [low, high] = [0, places.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (places[middle].index < index) low = middle + 1;
    else high = middle;
  }
  return low;
}
