import { setImmediate } from "node:timers/promises";
import { FairTurns } from "./FairTurns.ts";
import type { Store } from "./openStore.ts";

/** In milliseconds. */
const LONGEST_PORTION = 5;
/** One for all: between any two portions, whoever has little to ask gets an answer. */
const turns = new FairTurns(1);

/** Yields what the work makes of many items, portion by portion: short transactions, between which others are served. */
export async function* inPortions<T, R>(
  store: Store,
  items: Iterable<T>,
  work: (item: T) => R[],
): AsyncGenerator<R[]> {
  const rest = items[Symbol.iterator]();
  let isDone = false;
  const portion = () => {
    const end = performance.now() + LONGEST_PORTION;
    const made: R[] = [];
    do {
      const next = rest.next(); // may read the store, so it happens within the transaction
      if (next.done) isDone = true;
      else made.push(...work(next.value));
    } while (!isDone && performance.now() < end);
    return made;
  };
  while (!isDone)
    yield await turns.take(async () => {
      await setImmediate();
      return store.transaction(portion, { confirms: false });
    });
}

/** The same for work that makes nothing. */
export async function doInPortions<T>(
  store: Store,
  items: Iterable<T>,
  work: (item: T) => void,
): Promise<void> {
  const portions = inPortions(store, items, (item) => {
    work(item);
    return [];
  });
  while (!(await portions.next()).done);
}

/** Does the first of many things at once, and the others in portions, once the present transaction is on the disk. */
export function beginWith<T>(
  store: Store,
  items: Iterator<T> & Iterable<T>,
  work: (item: T) => void,
  mostAtOnce = 20,
): void {
  for (let count = 0; count < mostAtOnce; count++) {
    const { value, done } = items.next();
    if (done) return;
    work(value);
  }
  store.afterCommit(() => doInPortions(store, items, work));
}
