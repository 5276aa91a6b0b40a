import { Entity } from "../../../base/records/Entity";
import { itemDetails } from "../../../base/templates/listOffers";
import { searchable } from "../../../base/text/searchFor";
import { firstWanted } from "../../../base/values/firstWanted";
import { addToGroup, groupBy } from "../../../base/values/groupBy";
import { isObject } from "../../../base/values/isObject";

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

export type ItemTest = (item: ListItem) => boolean;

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

/** The item of exactly this text: "MW" is not "mW". Only where there is none, case doesn't matter, and then accents. */
export function findByText(
  items: readonly ListItem[],
  text: string,
  textOf: (item: ListItem) => string,
): ListItem | undefined {
  const find = (read: (text: string) => string) => {
    const wanted = read(text);
    return items.find((item) => read(textOf(item)) === wanted);
  };
  return find(String) ?? find((one) => one.toLowerCase()) ?? find(plainText);
}

type Kept<Index> = WeakMap<readonly ListItem[], Map<string, Index>>;

const byValue: Kept<ReadonlyMap<unknown, readonly ListItem[]>> = new WeakMap();
const byPlainText: Kept<ReadonlyMap<string, readonly ListItem[]>> = new WeakMap();
const byTranslation: Kept<ReadonlyMap<string, readonly ListItem[]>> = new WeakMap();

/**
 * The item that holds a value, also among children. The parts of a list can number their items anew: of several with the
 * value, it is the first that the wishes leave.
 */
export function findItem(
  items: readonly ListItem[],
  name: string,
  value: unknown,
  wishes: Iterable<ItemTest> = [],
): ListItem | undefined {
  const found =
    items[0] instanceof Entity
      ? allOf(items).filter((item) => Object.is(valueIn(item, name), value))
      : (keptIndex(byValue, items, name, indexByValue).get(value) ?? []);
  return firstWanted(found, wishes);
}

/** Wishes for an item like this one: the same, or one of which documents store the same. */
export function* likenessTo(wanted: ListItem, displayField: string): Generator<ItemTest> {
  yield (item) => item === wanted;
  for (const [end, value] of detailsOf(wanted, displayField))
    yield (item) => detailsOf(item, displayField).get(end) === value;
}

/**
 * The wanted item whose text differs from this one in nothing but case, accents and blanks at the ends; none where that is
 * true of several texts. Of items with one text it is the first, as ever. Where no text is like it, names in other languages
 * count.
 */
export function findSimilar(
  items: readonly ListItem[],
  name: string,
  text: string,
  isWanted: ItemTest = () => true,
  wishes: Iterable<ItemTest> = [],
): ListItem | undefined {
  const plain = plainText(text);
  const findIn = (index: ReadonlyMap<string, readonly ListItem[]>) =>
    index.get(plain)?.filter(isWanted) ?? [];
  const own = findIn(keptIndex(byPlainText, items, name, indexByPlainText));
  const found = own.length ? own : findIn(keptIndex(byTranslation, items, name, indexByTranslation));
  const texts = new Set(found.map((item) => valueIn(item, name)));
  return plain && texts.size === 1 ? firstWanted(found, wishes) : undefined;
}

/** The only wanted item in whose text the given part is found. Case and accents don't matter. */
export function findOnlyWith(
  items: readonly ListItem[],
  name: string,
  part: string,
  isWanted: ItemTest,
  anywhere: boolean,
): ListItem | undefined {
  const plain = plainText(part);
  const fits = (text: string) => (anywhere ? text.includes(plain) : text.startsWith(plain));
  const index = plain ? keptIndex(byPlainText, items, name, indexByPlainText) : [];
  const found = [...index].flatMap(([text, same]) => (fits(text) ? same.filter(isWanted) : []));
  return found.length === 1 ? found[0] : undefined;
}

/** What an item is called in documents: its text before any translation. */
export function nameOf(item: ListItem, displayField: string): unknown {
  return detailsOf(item, displayField).get("-display");
}

/** What documents store beside an item's value. */
export function detailsOf(item: ListItem, displayField: string): ReadonlyMap<string, unknown> {
  const [t, ot, f, cf] = [displayField, "ot", "f", "cf"].map((name) => valueIn(item, name));
  return itemDetails({ t, ot, f, cf }, { text: true, customFields: true });
}

/**
 * Plain items never change, so that a list which a thousand cells share is read once. Records can, and are read each time.
 */
function keptIndex<Index>(
  kept: Kept<Index>,
  items: readonly ListItem[],
  name: string,
  make: (items: readonly ListItem[], name: string) => Index,
): Index {
  if (items[0] instanceof Entity) return make(items, name);
  const known = kept.get(items) ?? new Map<string, Index>();
  kept.set(items, known);
  const index = known.get(name) ?? make(items, name);
  known.set(name, index);
  return index;
}

function indexByValue(items: readonly ListItem[], name: string): ReadonlyMap<unknown, readonly ListItem[]> {
  return groupBy(allOf(items), (item) => valueIn(item, name));
}

function indexByPlainText(
  items: readonly ListItem[],
  name: string,
): ReadonlyMap<string, readonly ListItem[]> {
  return groupBy(allOf(items), (item) => plainText(valueIn(item, name)));
}

/** By their names in all languages. */
function indexByTranslation(items: readonly ListItem[]): ReadonlyMap<string, readonly ListItem[]> {
  const index = new Map<string, ListItem[]>();
  for (const item of allOf(items)) {
    const [original, translations] = ["ot", "tr"].map((name) => valueIn(item, name));
    const names = [original, ...(isObject(translations) ? Object.values(translations) : [])].map(plainText);
    for (const name of new Set(names)) addToGroup(index, name, item);
  }
  return index;
}

function plainText(text: unknown): string {
  return searchable(String(text ?? "")).trim();
}
