/*
 * Checks LocalStorage, alone and under a Collection, against the page's real local storage. Time
 * is a ManualClock, so held writes happen only when a test advances it. Several storages with the
 * same name play the part of tabs or later starts, and mocks that throw play a full device.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../dates/clock";
import { Collection } from "./Collection";
import { IndexedDB } from "./database/IndexedDB";
import { text } from "./fields";
import { LocalStorage } from "./LocalStorage";
import { record } from "./record";
import { handleStorageFailuresWith } from "./storageFailures";

class Form extends record({ id: text(), title: text("") }) {}

let clock: ManualClock;
const titles = () => Object.entries(localStorage).map(([key, value]) => [key, JSON.parse(value).title]);
/**
 * Each call has its own records and timers; only the entries in `localStorage` are shared.
 */
const openTab = () =>
  new Collection(Form, { storage: new LocalStorage<Form>("Forms", { hold: 300 }), writesAtOnce: true });

beforeEach(() => {
  localStorage.clear();
  clock = new ManualClock();
  setClock(clock);
});

afterEach(() => {
  setClock();
  vi.restoreAllMocks();
});

test("a record has its own entry, written once after the last of several changes", async () => {
  const forms = openTab();
  const form = new Form({ id: "1", title: "a" });
  forms.add(form);
  expect(titles()).toEqual([["Forms-1", "a"]]);
  for (const title of ["ab", "abc"]) {
    form.title = title;
    // The second change comes at 299 and starts the 300 anew, so at 598 the entry still says "a".
    // One more millisecond completes the hold.
    await clock.advance(299);
  }
  // The record counts as unchanged although "abc" isn't written yet: `update` commits as soon as
  // it has taken the change over.
  expect([titles(), form.isChanged]).toEqual([[["Forms-1", "a"]], false]);
  await clock.advance(1);
  expect(titles()).toEqual([["Forms-1", "abc"]]);
});

test("two tabs keep each other's records, in the order in which they were made", async () => {
  const [one, two] = [openTab(), openTab()];
  // Begins with "Forms" but not with "Forms-", so it must not be read as a record of this storage.
  localStorage.setItem("FormsRemote-1", "{}");
  for (const [tab, title] of [
    [one, "a"],
    [two, "b"],
    [one, "c"],
  ] as const) {
    tab.add(new Form({ title }));
    await clock.advance(1);
  }
  // This tab has never loaded, so its first record is "b", the one it added itself.
  two.remove(two.records[0]);
  const later = openTab();
  await later.load();
  expect(later.records.map((form) => form.title)).toEqual(["a", "c"]);
});

test("what another tab removes while this one reads stays removed", async () => {
  const openBackedUp = () => new LocalStorage<Form>("Removed", { backedUp: true });
  const [one, two] = [openBackedUp(), openBackedUp()];
  const form = new Form({ id: "1" });
  await one.create(form);
  expect((await two.read()).data).toHaveLength(1);
  // Not awaited: `read` first waits for the backup, and the erasure removes the entry in the
  // meantime. The length of 0 shows that the read didn't copy the text back.
  const reading = two.read();
  await one.erase(form);
  expect([(await reading).data, localStorage.length]).toEqual([[], 0]);
});

test("a device without a free byte lets records be deleted, and they don't come back", async () => {
  const open = () => new LocalStorage<Form>("Full", { backedUp: true });
  const storage = open();
  const form = new Form({ id: "1" });
  await storage.create(form);
  await storage.read();
  const refuse = async () => Promise.reject(new DOMException("full", "QuotaExceededError"));
  // Only the object database refuses. The local storage still works, and `erase` has to resolve
  // all the same.
  for (const write of ["setItem", "removeItem"] as const)
    vi.spyOn(IndexedDB.prototype, write).mockImplementation(refuse);
  await storage.erase(form);
  expect((await open().read()).data).toEqual([]);
  vi.restoreAllMocks();
  // The database works again, and none of several starts may bring the record back from it.
  for (const _start of [1, 2, 3]) expect((await open().read()).data).toEqual([]);
  expect(localStorage.length).toBe(0);
});

test("a record that finds no room stays in memory, is reported once and written when another one goes", async () => {
  const failed = vi.fn();
  handleStorageFailuresWith(failed);
  const forms = openTab();
  forms.add(new Form({ id: "0", title: "big" }));
  // Spied on at the prototype, since a property set on `localStorage` itself would become an
  // entry.
  const full = vi.spyOn(Object.getPrototypeOf(localStorage), "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  const form = new Form({ id: "1", title: "a" });
  forms.add(form);
  form.title = "b";
  // The held write of "b" is refused too, but the key is already marked as refused, so there is no
  // second report. The load then takes "b" from memory.
  await clock.advance(300);
  await forms.load();
  expect([forms.records.map(({ title }) => title), failed.mock.calls.length]).toEqual([["big", "b"], 1]);
  full.mockRestore();
  // Erasing flushes when something was refused, so "b" is written without another change to it.
  forms.remove(forms.records[0]);
  await clock.advance(0);
  expect(titles()).toEqual([["Forms-1", "b"]]);
});

test("what found no room doesn't come back over what was stored under its id later", () => {
  handleStorageFailuresWith(() => {});
  const users = new LocalStorage<Form>("User");
  const full = vi.spyOn(Object.getPrototypeOf(localStorage), "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  users.write(new Form({ id: "1", title: "Ann" }));
  expect(users.find("1")?.title).toBe("Ann");
  full.mockRestore();
  // A write that succeeds also forgets the refused record under that key. Otherwise the flush in
  // `find` would write "Ann" over "Bo".
  users.write(new Form({ id: "1", title: "Bo" }));
  expect([users.find("1")?.title, titles()]).toEqual(["Bo", [["User-1", "Bo"]]]);
});
