import { setImmediate } from "node:timers/promises";
import { Turns } from "../../src/base/transfer/Turns.ts";
import type { Store } from "./openStore.ts";

/** In milliseconds. */
const LONGEST_PORTION = 5;
/** One for all: between any two portions, whoever has little to ask gets an answer. */
const turns = new Turns(1);

/** Yields what the work makes of many items, portion by portion: short transactions, between which others are served. */
export async function* inPortions<T, R>(
  store: Store,
  items: readonly T[],
  work: (item: T) => R[],
): AsyncGenerator<R[]> {
  let next = 0;
  const portion = () => {
    const end = performance.now() + LONGEST_PORTION;
    const made: R[] = [];
    do made.push(...work(items[next++]));
    while (next < items.length && performance.now() < end);
    return made;
  };
  while (next < items.length)
    yield await turns.take(async () => {
      await setImmediate();
      return store.transaction(portion);
    });
}
