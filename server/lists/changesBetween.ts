import { isDeepStrictEqual } from "node:util";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { ListChange, ListItem } from "./List.ts";

interface Place {
  item: ListItem;
  parentId: string;
  index: number;
}

/** What happened to the items of a list from one upload to the next. */
export function changesBetween(before: ListItem[], after: ListItem[]): ListChange["items"] {
  const [old, now] = differing(before, after).map((items) => placesOf(items));
  const unmoved = unmovedIds(old, now);
  const changed = [...now.values()].flatMap(({ item }) => {
    const oldItem = old.get(item.id)?.item;
    if (!oldItem) return [{ action: "Added", newItem: item }];
    // Most are the same to the letter, which is found out far sooner.
    const isUpdated =
      JSON.stringify(oldItem) !== JSON.stringify(item) &&
      !isDeepStrictEqual(contentOf(oldItem), contentOf(item));
    const action = [isUpdated && "Updated", !unmoved.has(item.id) && "Moved"].filter(Boolean).join(", ");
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
  for (const [index, item] of items.entries()) {
    places.set(item.id, { item: withoutChildren(item), parentId, index });
    if (item.items) placesOf(item.items, item.id, places);
  }
  return places;
}

/** Most have none, and to copy them all takes long. */
function withoutChildren(item: ListItem): ListItem {
  if (!("items" in item)) return item;
  const { items, ...own } = item;
  return own;
}

/** Editors write empty members that others leave out. */
function contentOf(item: ListItem): object {
  const isBlank = (value: unknown) => isEmpty(value) || isDeepStrictEqual(value, {});
  return Object.fromEntries(Object.entries(item).filter(([, value]) => !isBlank(value)));
}

/** As many items as possible that have kept their parent and their order: the others were dragged past them. */
function unmovedIds(old: Map<string, Place>, now: Map<string, Place>): Set<string> {
  const levels = new Map<string, Place[]>();
  for (const { item, parentId } of now.values()) {
    const place = old.get(item.id);
    if (place?.parentId !== parentId) continue;
    if (!levels.has(parentId)) levels.set(parentId, []);
    levels.get(parentId)?.push(place);
  }
  return new Set([...levels.values()].flatMap(longestInOrder).map(({ item }) => item.id));
}

/** The longest subsequence whose indexes rise, last place first. */
function longestInOrder(places: Place[]): Place[] {
  const ends: Place[] = []; // for each length, the lowest place that such a subsequence ends with
  const previous = new Map<Place, Place | undefined>();
  for (const place of places) {
    const length = countBelow(ends, place.index);
    previous.set(place, ends[length - 1]);
    ends[length] = place;
  }
  const longest: Place[] = [];
  for (let place = ends.at(-1); place; place = previous.get(place)) longest.push(place);
  return longest;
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
