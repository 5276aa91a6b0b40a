/*
 * Checks that long members of an item are read from their rows on demand, and that an item
 * somebody already has keeps its values when these rows change. Lists are put, changed and removed
 * in transactions, some of which fail on purpose, and the store is opened again to see what the
 * file alone gives back. Each test has its own folder, so the same ids can be used throughout.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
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
/**
 * A long member is a getter, whose descriptor has no value. Looking at the descriptor doesn't call
 * it, so the check itself loads nothing.
 */
const isHeld = (item: object | undefined) => Boolean(Object.getOwnPropertyDescriptor(item, "items")?.value);

test("a long list isn't held in memory, and whoever has read it keeps what it was", async () => {
  let store = await openStore(folder);
  await store.transaction(() => store.lists.put(list("1", "red")));
  const before = store.lists.get("1");
  expect([before?.name, isHeld(before)]).toEqual(["Colours", false]);

  // The row is overwritten under the same id. The earlier item still says "red" because its member
  // reads the old value just before that.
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
  expect(isHeld(again)).toBe(false);
  // A rollback has all items read anew, while `again` is a copy from before. Both must share one
  // member, or the removal below would leave `again` without its value.
  const refused = store.transaction(() => {
    store.lists.put(list("2", "white"));
    throw new Error("The disk is full.");
  });
  await expect(refused).rejects.toThrow();
  // Of an unchanged member, nothing is read or written.
  await store.transaction(() => store.lists.change(store.lists.get("1")!, { name: "Shades" }));
  expect([isHeld(store.lists.get("1")), store.lists.get("1")?.items.length]).toEqual([false, 30_000]);
  await store.transaction(() => store.lists.remove("1"));
  expect([again?.items[7].t, store.lists.get("1")]).toEqual(["blue", undefined]);
  await store.close();
});

test("however long its members and their names are, an item holds little", async () => {
  let store = await openStore(folder);
  // Twenty strings make about 100,000 characters, and the last member is long by its name alone.
  // That one goes first, then 17 strings; three stay, with some 15,200 characters in all.
  const members: [string, unknown][] = Array.from({ length: 40 }, (_, at) => [
    `m${at}`,
    at % 2 ? "x".repeat(5000) : [at],
  ]);
  members.push(["n".repeat(30_000), 1]);
  await store.transaction(() =>
    store.lists.put({ ...list("1", ""), ...Object.fromEntries(members), items: [] }),
  );
  const item = store.lists.get("1");
  const held = Object.values(Object.getOwnPropertyDescriptors(item)).map(({ value }) => value);
  expect(JSON.stringify(held).length).toBeLessThan(20_000);
  expect(item).toMatchObject(Object.fromEntries(members));
  await store.close();
  store = await openStore(folder);
  expect(store.lists.get("1")).toMatchObject(Object.fromEntries(members));
  await store.close();
});

test("what an earlier version stored in one piece is held the same way", async () => {
  // Opening the store once creates the tables, so that a row can be written by hand.
  await (await openStore(folder)).close();
  const database = new Sqlite(join(folder, "vexo.db"));
  database.exec("PRAGMA user_version = 3");
  database.prepare("INSERT INTO lists (id, item) VALUES ('1', ?)").run([JSON.stringify(list("1", "red"))]);
  database.close();
  const store = await openStore(folder);
  const item = store.lists.get("1");
  expect([isHeld(item), item?.items[7].t, item?.name]).toEqual([false, "red", "Colours"]);
  await store.close();
});
