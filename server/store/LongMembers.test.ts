import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openStore } from "./openStore.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vexo-store-"));
});
afterEach(() => rm(folder, { recursive: true }));

const items = (text: string) => Array.from({ length: 30_000 }, (_, at) => ({ id: `${at}`, t: text }));
const list = (listId: string, text: string) => ({ ...blank, listId, items: items(text) });
const blank = { tenantId: "t", name: "Colours", lastChange: "", divs: [], visibleToAll: false };
const isHeld = (item: object | undefined) => Boolean(Object.getOwnPropertyDescriptor(item, "items")?.value);

test("a long list isn't held in memory, and whoever has read it keeps what it was", async () => {
  let store = await openStore(folder);
  await store.transaction(() => store.lists.put(list("1", "red")));
  const before = store.lists.get("1");
  expect([before?.name, isHeld(before)]).toEqual(["Colours", false]);

  await store.transaction(() => store.lists.put(list("1", "blue")));
  expect([before, store.lists.get("1")].map((each) => each?.items[7].t)).toEqual(["red", "blue"]);
  const failing = store.transaction(() => {
    store.lists.put(list("1", "green"));
    throw new Error("The disk is full.");
  });
  await expect(failing).rejects.toThrow();
  expect(store.lists.get("1")?.items[7].t).toBe("blue");

  await store.close();
  store = await openStore(folder);
  const again = store.lists.get("1");
  expect([isHeld(again), again?.items.length]).toEqual([false, 30_000]);
  await store.transaction(() => store.lists.remove("1"));
  expect([again?.items[7].t, store.lists.get("1")]).toEqual(["blue", undefined]);
  await store.close();
});
