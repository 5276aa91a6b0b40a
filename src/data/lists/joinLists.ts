import type { StoredItem } from "../../base/templates/StoredItem";
import { applyChange } from "../../base/values/applyChange";
import { addToGroup } from "../../base/values/groupBy";
import { isObject } from "../../base/values/isObject";

/** What the server stores of a list. */
export type ListContent = Readonly<Record<string, unknown>> & { readonly items: readonly StoredItem[] };

/** What two people have made of the same thing. */
export interface Contested {
  mine: string;
  theirs: string;
}

export interface JoinedList {
  content: ListContent;
  contested: Contested[];
}

interface Place {
  parentId: string;
  item: StoredItem;
}

/** By their ids, each item before those below it. */
type Places = ReadonlyMap<string, Place>;

const REMOVED = "removed";

/**
 * A list with the changes of two people who have started from the same state. Nothing when items can't be told apart,
 * because they lack ids.
 */
export function joinLists(
  before: ListContent,
  mine: ListContent,
  theirs: ListContent,
  preferred: keyof Contested,
): JoinedList | undefined {
  const trees = [before, mine, theirs].map(({ items }) => placesOf(items));
  if (!trees.every((places) => places !== undefined)) return undefined;
  const contested = new Map<string, Contested>();
  const choose = choiceOf(preferred);
  const names = Object.keys({ ...theirs, ...mine }).filter((name) => name !== "items");
  const settings = names.map((name) => {
    const [own, other] = [mine[name], theirs[name]];
    const note = () => contested.set(name, { mine: String(own), theirs: String(other) });
    return [name, joinValue([before[name], own, other], choose, note)];
  });
  const items = joinItems(trees as [Places, Places, Places], choose, contested);
  return { content: { ...Object.fromEntries(settings), items }, contested: [...contested.values()] };
}

type Choose = <T>(mine: T, theirs: T) => T;

function choiceOf(preferred: keyof Contested): Choose {
  return (mine, theirs) => (preferred === "mine" ? mine : theirs);
}

function joinItems(
  [before, mine, theirs]: [Places, Places, Places],
  choose: Choose,
  contested: Map<string, Contested>,
): StoredItem[] {
  const note = (id: string) => {
    const [short, long] = [textOf, longTextOf].map((text) => ({
      mine: text(id, mine),
      theirs: text(id, theirs),
    }));
    contested.set(id, short.mine === short.theirs ? long : short);
  };

  const decided = new Map<string, boolean>();
  /** What only one of both has was added there, or was removed by the other, with all that has always been below it. */
  const stays = (id: string, own: Places, other: Places): boolean => {
    const isKept = decided.get(id) ?? decide(id, own, other);
    decided.set(id, isKept);
    return isKept;
  };
  const decide = (id: string, own: Places, other: Places): boolean => {
    const place = own.get(id) as Place;
    const { parentId } = place;
    const old = before.get(id);
    if (parentId && !other.has(parentId) && (!old || old.parentId === parentId))
      return stays(parentId, own, other);
    if (!old) return true;
    if (isAlike(old, place)) return false;
    note(id);
    return choose(mine, theirs) === own;
  };

  const joined = new Map<string, Place>();
  for (const id of new Set([...theirs.keys(), ...mine.keys()])) {
    const [old, own, other] = [before, mine, theirs].map((places) => places.get(id));
    if (own && other) {
      const states = [old, own, other].map((place) => place && { ...place, item: withoutItems(place.item) });
      joined.set(id, joinValue(states, choose, () => note(id)) as Place);
    } else if (own ? stays(id, mine, theirs) : stays(id, theirs, mine))
      joined.set(id, (own ?? other) as Place);
  }
  connect(joined, theirs);

  const orders = [theirs, before, mine].map(idsByParent);
  const present = idsByParent(joined);
  const itemsOf = (parentId: string): StoredItem[] => {
    const ids = new Set(present.get(parentId));
    const [other, old, own] = orders.map((order) => (order.get(parentId) ?? []).filter((id) => ids.has(id)));
    // What only one of both still has counts as added there: it stands where that one has it.
    const [isThere, isOwn] = [new Set(other), new Set(own)];
    const common = old.filter((id) => isThere.has(id) && isOwn.has(id));
    const order = new Set([...(applyChange(other, common, own) as string[]), ...ids]);
    return [...order].map((id) => ({ ...(joined.get(id) as Place).item, id, items: itemsOf(id) }));
  };
  return itemsOf("");
}

/** Nobody's item gets lost below one that is gone, or because two people have put two items below each other. */
function connect(joined: Map<string, Place>, theirs: Places): void {
  for (const id of joined.keys()) {
    const path = new Set<string>();
    const isSound = (parentId: string) => !parentId || (joined.has(parentId) && !path.has(parentId));
    let place = id;
    while (place) {
      path.add(place);
      const item = joined.get(place) as Place;
      const parentId = [item.parentId, theirs.get(place)?.parentId ?? ""].find(isSound) ?? "";
      if (parentId !== item.parentId) joined.set(place, { ...item, parentId });
      place = parentId;
    }
  }
}

/** Joins objects member by member, and lists entry by entry; of other values that both have changed, one is chosen. */
function joinValue([before, mine, theirs]: readonly unknown[], choose: Choose, note: () => void): unknown {
  if (isAlike(mine, theirs) || isAlike(before, mine)) return theirs;
  if (isAlike(before, theirs)) return mine;
  if (isObject(mine) && isObject(theirs)) {
    const names = Object.keys({ ...theirs, ...mine });
    const old = Object(before);
    const members = names.map((name) => {
      const value = joinValue([old[name], mine[name], theirs[name]], choose, note);
      return [name, value] as const;
    });
    return Object.fromEntries(members.filter(([, value]) => value !== undefined));
  }
  if (Array.isArray(mine) && Array.isArray(theirs)) return applyChange(theirs, before ?? [], mine);
  note();
  return choose(mine, theirs);
}

/** Nothing when an id is missing, or stands twice. */
function placesOf(items: readonly StoredItem[]): Places | undefined {
  const places = new Map<string, Place>();
  let count = 0;
  const add = (parentId: string) => (item: StoredItem) => {
    count += 1;
    if (item.id) places.set(item.id, { parentId, item });
    item.items?.forEach(add(item.id));
  };
  items.forEach(add(""));
  return places.size === count ? places : undefined;
}

function idsByParent(places: Places): Map<string, string[]> {
  const ids = new Map<string, string[]>();
  for (const [id, { parentId }] of places) addToGroup(ids, parentId, id);
  return ids;
}

function withoutItems({ items, ...item }: StoredItem): StoredItem {
  return item;
}

/** As the list's history names an item. */
function textOf(id: string, places: Places): string {
  const item = places.get(id)?.item;
  return item ? [item.t, item.v, item.f].filter(Boolean).join(", ") : REMOVED;
}

/** With the item around it, its translations and its custom values. */
function longTextOf(id: string, places: Places): string {
  const { parentId = "", item } = places.get(id) ?? {};
  const around = parentId && `${textOf(parentId, places)} / `;
  return around + [textOf(id, places), ...Object.values({ ...item?.tr, ...item?.cf })].join(", ");
}

/** Editors write empty members that others leave out. */
function isAlike(one: unknown, other: unknown): boolean {
  if (one === other || (holdsNothing(one) && holdsNothing(other))) return true;
  if (typeof one !== "object" || typeof other !== "object") return false;
  const [own, others] = [Object(one), Object(other)];
  for (const name in own) if (!isAlike(own[name], others[name])) return false;
  for (const name in others) if (!(name in own) && !holdsNothing(others[name])) return false;
  return true;
}

function holdsNothing(value: unknown): boolean {
  if (typeof value !== "object") return value === undefined || value === "" || value === false;
  for (const _ in value) return false;
  return true;
}
