import { setImmediate } from "node:timers/promises";
import type { Store } from "./openStore.ts";

/** In milliseconds. */
const LONGEST_PORTION = 5;

/** Returns all that the work makes of many items. It is done in short transactions, between which others are served. */
export async function inPortions<T, R>(
  store: Store,
  items: readonly T[],
  work: (item: T) => R[],
): Promise<R[]> {
  const results: R[] = [];
  let next = 0;
  while (next < items.length) {
    await store.transaction(() => {
      const end = performance.now() + LONGEST_PORTION;
      do results.push(...work(items[next++]));
      while (next < items.length && performance.now() < end);
    });
    await setImmediate();
  }
  return results;
}
