import { compareValues } from "../../../base/records/compareValues";

export interface Order {
  readonly descending?: boolean;
  readonly compare?: (a: unknown, b: unknown) => number;
}

/** Sorts by the keys, one for each order. Equal ones stay as they stood; empty ones are last in both directions. */
export function sortReadings<T extends { readonly keys: readonly unknown[] }>(
  readings: readonly T[],
  orders: readonly Order[],
): readonly T[] {
  if (!orders.length) return readings;
  return readings.toSorted((a, b) => {
    for (const [level, order] of orders.entries()) {
      const difference = compareBy(order, a.keys[level], b.keys[level]);
      if (difference) return difference;
    }
    return 0;
  });
}

function compareBy({ compare = compareValues, descending }: Order, a: unknown, b: unknown): number {
  const emptyFirst = Number(isEmpty(a)) - Number(isEmpty(b));
  if (emptyFirst) return emptyFirst;
  return descending ? compare(b, a) : compare(a, b);
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === "";
}
