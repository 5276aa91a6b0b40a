/*
 * Runs the change of user against the shared collections, with a test server behind them. The
 * tests load something, reset or clear it, and then look at what is left in memory, in the
 * device's storage or among the requests. Two of them hold a load open across the reset, since a
 * late answer could bring the former user's rows back. Collections and connection are common to
 * the tests.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { IndexedDB } from "../base/records/database/IndexedDB";
import "../data/sharedCollections";
import { DataViewLists } from "../data/dataViews/DataViewLists";
import { type DataViewAnswer, DataViewService } from "../data/dataViews/DataViewService";
import { Forms } from "../data/documents/Forms";
import { Roles } from "../data/roles/Roles";
import { Templates } from "../data/templates/Templates";
import { connectToServer } from "../data/testing/connectToServer";
import { clearIdbStores, reloadGlobalStores, resetGlobalStores } from "./userStores";

let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());

test("the roles of the user before are forgotten, also those on their way, and none is deleted", async () => {
  await Roles.load();
  const { length } = Roles.records;
  const underWay = Roles.load();
  resetGlobalStores();
  await underWay;
  expect([Roles.records.length, Roles.isLoaded]).toEqual([0, false]);
  // One GET for each load so far; a reset that deleted records on the server would add a request
  // here.
  expect(server.requests).toEqual(["GET account/role/", "GET account/role/"]);
  await Roles.load();
  expect(Roles.records).toHaveLength(length);
});

test("open windows keep their lists until the same user signs in again, and get new ones then; the next user gets none", async () => {
  await Roles.load();
  const [role] = Roles.records;
  resetGlobalStores({ isSameUser: true });
  expect(Roles.records[0]).toBe(role); // somebody may be typing in its row
  reloadGlobalStores();
  expect(Roles.isLoading).toBe(true);
  await vi.waitFor(() => expect(Roles.isLoading).toBe(false));
  // This reset spares nothing, so `isLoaded` turns false and the reload, which takes only loaded
  // collections, passes Roles over.
  resetGlobalStores();
  reloadGlobalStores();
  expect([Roles.isLoaded, Roles.isLoading]).toEqual([false, false]);
});

test("the rows of a data view are not the next user's, nor are those on their way", async () => {
  await DataViewLists.getAvailableLists();
  const [first, second] = DataViewLists.records.map(({ dataViewId = "" }) => dataViewId);
  await DataViewLists.loadLists([first]);
  let answerLate = (_late: DataViewAnswer) => {};
  // The query stays open until `answerLate` is called, which lets the reset fall between request
  // and answer.
  vi.spyOn(DataViewService, "query").mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  const underWay = DataViewLists.loadListItems(second);
  resetGlobalStores();
  expect(DataViewLists.isListLoaded(first)).toBe(false);
  await DataViewLists.getAvailableLists();
  answerLate({ id: second, projection: { data: [{ name: "theirs" }] } });
  await underWay;
  expect(DataViewLists.isListLoaded(second)).toBe(false);
});

test("what another tab has put on the device outlives a change of user", async () => {
  await Promise.all([Forms.load(), Templates.load()]);
  localStorage.setItem("Forms-other", JSON.stringify({ id: "other" }));
  // Written past the collection after its load, so `Templates.records` doesn't hold it; clearing
  // erases record by record and leaves this key.
  await IndexedDB.get("Templates").setItem("other", JSON.stringify({ id: "other" }));
  await clearIdbStores();
  expect(localStorage.getItem("Forms-other")).not.toBeNull();
  expect(await IndexedDB.get("Templates").getKeys()).toEqual(["other"]);
});
