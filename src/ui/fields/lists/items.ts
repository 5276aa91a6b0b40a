import { Entity } from "../../../base/records/Entity";
import { searchable } from "../../../base/text/searchFor";
import { groupBy } from "../../../base/values/groupBy";

/** What a list field offers: plain data, or a record. */
export type ListItem = Readonly<Record<string, unknown>> | Entity;

/** A live source of items, such as a collection. */
export interface ItemStore {
  readonly records: readonly ListItem[];
  /** Its records in an order of its own, in which they are offered. */
  readonly shown?: readonly ListItem[];
  readonly isLoading?: boolean;
}

const noItems: readonly ListItem[] = [];

export function valueIn(item: ListItem, name: string): unknown {
  return item instanceof Entity ? item.get(name) : item[name];
}

export function childrenOf(item: ListItem): readonly ListItem[] {
  const children = item instanceof Entity ? item.get("items") : item.items;
  return Array.isArray(children) ? children : noItems;
}

/** All items of a tree, each before its children. */
export function allOf(items: readonly ListItem[]): ListItem[] {
  return items.flatMap((item) => [item, ...allOf(childrenOf(item))]);
}

/** The item of exactly this text: "MW" is not "mW". Only where there is none, case doesn't matter. */
export function findByText(
  items: readonly ListItem[],
  text: string,
  textOf: (item: ListItem) => string,
): ListItem | undefined {
  const lower = text.toLowerCase();
  return (
    items.find((item) => textOf(item) === text) ?? items.find((item) => textOf(item).toLowerCase() === lower)
  );
}

const indexes = new WeakMap<readonly ListItem[], Map<string, Map<unknown, ListItem>>>();

/**
 * The first item that holds a value, also among children. Plain items never change, so that a list which
 * a thousand cells share is searched once; records can, and are read each time.
 */
export function findItem(items: readonly ListItem[], name: string, value: unknown): ListItem | undefined {
  if (items[0] instanceof Entity) return allOf(items).find((item) => Object.is(valueIn(item, name), value));
  const known = indexes.get(items) ?? new Map<string, Map<unknown, ListItem>>();
  indexes.set(items, known);
  const index = known.get(name) ?? indexBy(items, name);
  known.set(name, index);
  return index.get(value);
}

function indexBy(items: readonly ListItem[], name: string): Map<unknown, ListItem> {
  const index = new Map<unknown, ListItem>();
  for (const item of allOf(items)) {
    const value = valueIn(item, name);
    if (!index.has(value)) index.set(value, item);
  }
  return index;
}

const similar = new WeakMap<readonly ListItem[], Map<string, ReadonlyMap<string, ListItem[]>>>();

/**
 * The wanted item whose text differs from this one in nothing but case, accents and blanks at the ends; none where that is
 * true of several texts. Of items with one text it is the first, as ever.
 */
export function findSimilar(
  items: readonly ListItem[],
  name: string,
  text: string,
  isWanted: (item: ListItem) => boolean = () => true,
): ListItem | undefined {
  const plain = plainText(text);
  const known = similar.get(items) ?? new Map<string, ReadonlyMap<string, ListItem[]>>();
  const index = known.get(name) ?? groupBy(allOf(items), (item) => plainText(valueIn(item, name)));
  if (!(items[0] instanceof Entity)) similar.set(items, known.set(name, index));
  const found = index.get(plain)?.filter(isWanted) ?? [];
  const texts = new Set(found.map((item) => valueIn(item, name)));
  return plain && texts.size === 1 ? found[0] : undefined;
}

function plainText(text: unknown): string {
  return searchable(String(text ?? "")).trim();
}
