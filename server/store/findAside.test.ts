/*
 * Tries findAside() within transactAnew() on modules given as data URLs, so the threads need no
 * files of their own. The work reads as if the answer were there at once, yet it runs again after
 * a thread has found something.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { findAside, transactAnew } from "./findAside.ts";
import { openStore, type Store } from "./openStore.ts";

/**
 * The first argument goes unused; the second is the input.
 */
const twice = new URL("data:text/javascript,export const answer = (_, { number }) => 2 * number");
const endless = new URL("data:text/javascript,export const answer = () => { for (;;); }");

async function newStore(): Promise<Store> {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  const store = await openStore(folder);
  onTestFinished(async () => {
    await store.close();
    await rm(folder, { recursive: true });
  });
  return store;
}

test("work begins anew with what a thread has found, but not for ever", async () => {
  const store = await newStore();
  const find = (number: number) => transactAnew(store, () => findAside(store, twice, { number }, "company"));
  expect(await find(2)).toBe(4);
  let number = 0;
  // The number grows with each attempt, so no finding ever fits. The eleventh attempt, which asks
  // about number 10, meets ten findings and is refused with 429.
  const neverTheSame = transactAnew(store, () => findAside(store, twice, { number: number++ }, "company"));
  await expect(neverTheSame).rejects.toMatchObject({ statusCode: 429 });
});

test("a thread that takes too long is ended, and the next question is answered", async () => {
  const store = await newStore();
  const find = (module: URL, mostTime?: number) =>
    transactAnew(store, () => findAside(store, module, { number: 2 }, "company", mostTime));
  await expect(find(endless, 100)).rejects.toThrow("takes too long");
  expect(await find(twice)).toBe(4);
});
