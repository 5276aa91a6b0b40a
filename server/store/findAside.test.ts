import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { findAside, transactAnew } from "./findAside.ts";
import { openStore } from "./openStore.ts";

const twice = new URL("data:text/javascript,export const answer = (_, { number }) => 2 * number");

test("work begins anew with what a thread has found, but not for ever", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-"));
  const store = await openStore(folder);
  onTestFinished(async () => {
    await store.close();
    await rm(folder, { recursive: true });
  });
  const find = (number: number) => transactAnew(store, () => findAside(store, twice, { number }, "company"));
  expect(await find(2)).toBe(4);
  let number = 0;
  const neverTheSame = transactAnew(store, () => findAside(store, twice, { number: number++ }, "company"));
  await expect(neverTheSame).rejects.toMatchObject({ statusCode: 429 });
});
