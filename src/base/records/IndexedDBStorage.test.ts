/*
 * Runs a Collection on an IndexedDBStorage and checks the outcome in the object store underneath.
 * Changes are made through `templates`, `written` brings them to the database, and `stored` or a
 * fresh read shows what became of them. `storage` and `templates` are shared and replaced before
 * each test, while `store` stays the same, so it can be spied on and filled directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Collection } from "./Collection";
import { IndexedDB } from "./database/IndexedDB";
import { int, text } from "./fields";
import { IndexedDBStorage } from "./IndexedDBStorage";
import { record } from "./record";
import { handleStorageFailuresWith } from "./storageFailures";

class Template extends record({ id: text(), name: text(""), index: int(0) }) {}

let storage: IndexedDBStorage<Template>;
let templates: Collection<Template>;
const store = IndexedDB.get("Templates");
const stored = async () => Object.values(await store.getAll()).map((text) => JSON.parse(String(text)).name);
/** Lets what was asked for reach the storage, and the storage write it. */
const written = async () => {
  // A timeout fires only after the pending promise callbacks have run. With a flush right away,
  // the storage might not have been asked yet.
  await new Promise((resolve) => setTimeout(resolve));
  await storage.flush();
};
/**
 * Called again within a test, this acts as a new start: nothing is left in memory, but the
 * database is the same.
 */
const open = () => {
  storage = new IndexedDBStorage({ id: "Templates" });
  templates = new Collection(Template, { storage, writesAtOnce: true });
};

beforeEach(open);

afterEach(async () => {
  // Mocks go first, so that clearing works with the real methods of the store.
  vi.restoreAllMocks();
  await storage.clear();
});

test("changes in quick succession are one write, and a later start finds them", async () => {
  const writes = vi.spyOn(store, "setItem");
  const template = new Template({ name: "A" });
  templates.add(template);
  template.name = "AB";
  template.name = "ABC";
  await written();
  expect([writes.mock.calls.length, await stored(), template.isChanged]).toEqual([1, ["ABC"], false]);
  // From here on the name can only come from the database.
  open();
  await templates.load();
  expect(templates.records.map((each) => [each.id, each.name])).toEqual([[template.id, "ABC"]]);
});

test("a read between a change and its write shows the change", async () => {
  templates.add(new Template({ id: "1", name: "old" }), new Template({ id: "2", name: "gone" }));
  await written();
  templates.records[0].name = "new";
  templates.remove(templates.records[1]);
  templates.add(new Template({ id: "3", name: "added" }));
  // There is no `written` before this load, so the three changes may still be waiting when it
  // reads.
  await templates.load();
  expect(templates.records.map((each) => each.name)).toEqual(["new", "added"]);
  expect((await storage.read({ id: "3" })).data).toMatchObject([{ name: "added" }]);
  await expect(storage.read({ id: "2" })).rejects.toThrow("Unable to load records");
});

test("the latest request for a record wins, also after its removal", async () => {
  const template = new Template({ id: "1", name: "A" });
  templates.add(template);
  await written();
  template.name = "B";
  // The rename and the removal reach the storage together; the removal is the later one, so "B"
  // isn't stored.
  templates.remove(template);
  await written();
  expect(await stored()).toEqual([]);
  templates.add(template);
  templates.remove(template);
  // Add, remove, add ends with an add. The name is "B" because the object kept it, though it was
  // never written before.
  templates.add(template);
  await written();
  expect(await stored()).toEqual(["B"]);
});

test("a refused write is reported once, doesn't stop the others and is tried again", async () => {
  const failed = vi.fn();
  handleStorageFailuresWith(failed);
  // Bound before the spy is set, so that the mock can pass other keys on without calling itself.
  const write = store.setItem.bind(store);
  const full = vi.spyOn(store, "setItem").mockImplementation(async (key, value) => {
    if (key === "1") throw new DOMException("full", "QuotaExceededError");
    return write(key, value);
  });
  templates.add(new Template({ id: "1", name: "A" }), new Template({ id: "2", name: "B" }));
  await written();
  expect([await stored(), failed.mock.calls.length, templates.records.length]).toEqual([["B"], 1, 2]);
  // Now "1" is refused only as long as "2" is stored: the retry succeeds only if the removal is
  // carried out before it.
  full.mockImplementation(async (key, value) => {
    if ((await store.hasKey("2")) && key === "1") throw new DOMException("full", "QuotaExceededError");
    return write(key, value);
  });
  // Nothing changes record "1" here, so its arrival in the store comes from the repeated write.
  templates.remove(templates.records[1]);
  await written();
  expect(await stored()).toEqual(["A"]);
});

test("a read sorts, then counts from the start, then filters up to the limit", async () => {
  templates.add(...[4, 2, 5, 1, 3].map((index) => new Template({ name: `T${index}`, index })));
  // Sorted: 5, 4, 3, 2, 1. Starting at 1 skips 5, the filter drops 3, and the limit of 2 takes 4
  // and 2. With the limit applied before the filter, only 4 would be left.
  const { data, total } = await storage.read({
    sort: [{ by: "index", descending: true }],
    start: 1,
    limit: 2,
    filters: [(row) => row.index !== 3],
  });
  expect([data.map((row) => row.name), total]).toEqual([["T4", "T2"], 2]);
});

test("clearing forgets what is still to be written; an unreadable entry is left out", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  templates.add(new Template({ name: "A" }));
  await storage.clear();
  await store.setItem("x", "{broken");
  await store.setItem("y", "null");
  await templates.load();
  // Both entries are skipped but stay in the store, and "A" isn't among the keys, as its write was
  // dropped.
  expect([templates.records.length, await store.getKeys()]).toEqual([0, ["x", "y"]]);
});
