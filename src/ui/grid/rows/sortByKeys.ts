import { compareValues } from "../../../base/records/compareValues";
import { isEmpty } from "../../../base/values/isEmpty";

export interface Order {
  readonly descending?: boolean;
  readonly compare?: (a: unknown, b: unknown) => number;
}

type Keys = readonly unknown[];

/**
 * The places of the items in the order of their keys, one list of them for each order.
 * Equal ones stay as they stood; empty ones are last in both directions.
 */
export function sortByKeys(count: number, keys: readonly Keys[], orders: readonly Order[]): number[] {
  const places = Array.from({ length: count }, (_, place) => place);
  // A stable sort by the last order first leaves each earlier one the last word.
  return orders.reduceRight((sorted, order, level) => sortBy(sorted, keys[level], order), places);
}

function sortBy(places: number[], keys: Keys, { compare = compareValues, descending }: Order): number[] {
  const filled = places.filter((place) => !isEmpty(keys[place]));
  const empty = filled.length < places.length ? places.filter((place) => isEmpty(keys[place])) : [];
  filled.sort((a, b) => (descending ? compare(keys[b], keys[a]) : compare(keys[a], keys[b])));
  return empty.length ? [...filled, ...empty] : filled;
}
