/*
 * Stores, reads and removes values through views of one test database, against a real IndexedDB
 * interface. The views come from a shared table and are not released here, so a later call for the
 * same id gives the same view. Each test ends by deleting the database, so the next one begins
 * with no object stores.
 */
import { afterEach, expect, test } from "vitest";
import { Database } from "./Database";
import { IndexedDB } from "./IndexedDB";

const NAME = "test";
const view = (id: string) => IndexedDB.get({ id, database: NAME });

afterEach(async () => {
  await view("Templates").deleteDb();
});

test("values are kept by key, and what is missing is told", async () => {
  const store = view("Templates");
  expect(view("Templates")).toBe(store);
  await store.setItem("b", "1");
  await store.setItem("b", "2");
  await store.setItem(7, "3");
  // The number 7 became the text "7", which sorts before "b".
  expect(await store.getAll()).toEqual({ 7: "3", b: "2" });
  expect(await store.getKeys()).toEqual(["7", "b"]);
  expect(await store.getRange(["b", "x", "b"])).toEqual({ b: "2" });
  expect([await store.getItem("b"), await store.getItem("x"), await store.hasKey(7)]).toEqual([
    "2",
    null,
    true,
  ]);
  await store.removeItem("b");
  expect(await store.count()).toBe(1);
  await store.clear();
  expect(await store.getAll()).toEqual({});
  await expect(store.getItem("")).rejects.toThrow("Can't get item without key");
  await expect(store.setItem(null, "v")).rejects.toThrow("Can't save item without key: v");
  // A function can't be cloned, so put throws before there is a request, and setItem passes that
  // error on unchanged.
  await expect(store.setItem("f", () => 1)).rejects.toThrow("could not be cloned");
  expect(await store.count()).toBe(0);
});

test("object stores asked for at once are all added, and what the others hold stays", async () => {
  await Promise.all(["Templates", "Lists", "More"].map((id) => view(id).setItem("a", id)));
  await view("Lists").clear(true);
  // Asking for "Lists" creates it again, empty, hence null.
  expect(await Promise.all(["Templates", "Lists", "More"].map((id) => view(id).getItem("a")))).toEqual([
    "Templates",
    null,
    "More",
  ]);
});

test("another window may add its object store while this one is open", async () => {
  await view("Templates").setItem("a", "here");
  const otherWindow = new Database(NAME);
  // Adding a store raises the version, which makes the view's connection close; the next read
  // opens a new one.
  const transaction = await otherWindow.begin("Lists", "readwrite");
  transaction.objectStore("Lists").put("there", "a");
  expect(await view("Templates").getItem("a")).toBe("here");
  expect(await view("Lists").getItem("a")).toBe("there");
  otherWindow.close();
});
