/*
 * Checks when `DataViewLists` asks the server and when it makes do with what it has. A stubbed
 * `fetch` plays the server: `available` says which lists exist, `refused` whose items fail, and
 * `requests` notes what was asked for. The collection is shared by the module, so it is reset
 * after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { DataViewLists } from "./DataViewLists";

const row = (name: string) => ({ name, _formIds: ["f"] });
let available: string[];
let refused: string[];
let requests: string[];

beforeEach(() => {
  available = ["a", "b"];
  refused = [];
  requests = [];
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.stubGlobal("fetch", async (url: string, { body }: RequestInit) => {
    const { dataViewId } = JSON.parse(String(body ?? "{}"));
    // A query is noted by its data view's id. The request for the lists names none and is noted by
    // its path.
    requests.push(dataViewId ?? new URL(url).pathname.replace("/api/", ""));
    if (refused.includes(dataViewId)) return new Response("", { status: 500 });
    const answer = dataViewId
      ? { id: dataViewId, projection: { data: [row(`item of ${dataViewId}`)] } }
      : available.map((id) => ({ dataViewId: id, fields: [{ name: "name" }, { name: "parts.no" }] }));
    return new Response(JSON.stringify(answer), { headers: { "content-type": "application/json" } });
  });
});
afterEach(() => {
  DataViewLists.reset();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("items are fetched once, however many fields ask for them at the same time", async () => {
  const [items] = await Promise.all([DataViewLists.getListItems("a"), DataViewLists.getListItems("a")]);
  // `_formIds` is gone: rows are stored without the documents that they come from.
  expect(items).toEqual([{ name: "item of a" }]);
  // `parts.no` is left out, since the value of a nested list can't be stored with an item.
  expect(DataViewLists.find("a")?.customFields).toEqual([{ name: "name" }]);
  await DataViewLists.loadLists(["a"]);
  // Without ids nothing is asked for, and the line before finds its items already there.
  await DataViewLists.loadLists();
  expect(requests).toEqual(["dataviews/lists/", "a"]);
  // Forcing repeats the query alone: the list itself is known, so the third request is for its
  // items.
  await DataViewLists.loadLists(["a"], true);
  expect(requests).toHaveLength(3);
});

test("a missing list is left out, but it is a failure when none exists", async () => {
  await DataViewLists.loadLists(["b", "x"]);
  expect([DataViewLists.isListLoaded("b"), DataViewLists.isListLoaded("x")]).toEqual([true, false]);
  await expect(DataViewLists.loadLists(["x", "y"])).rejects.toThrow("Can't load data view list: x,y");
});

test("a list that is new on the server comes with those that were loaded before", async () => {
  await DataViewLists.loadLists(["a"]);
  available.push("c");
  // Only "c" is unknown, but fetching the lists anew drops the items of "a". Both must therefore
  // be queried after that, or "a" would end up without rows.
  await DataViewLists.loadLists(["a", "c"]);
  expect(["a", "c"].map((id) => DataViewLists.isListLoaded(id))).toEqual([true, true]);
});

test("a list whose items didn't come is asked for again", async () => {
  refused = ["a"];
  await expect(DataViewLists.getListItems("a")).rejects.toThrow("500");
  expect(DataViewLists.isListLoaded("a")).toBe(false);
  refused = [];
  // The failed query no longer counts as running, so this call starts a new one.
  expect(await DataViewLists.getListItems("a")).toHaveLength(1);
});

test("who doesn't sign in gets no lists, and can try again", async () => {
  // Applies to the first call only; the second attempt gets the sign-in that `beforeEach` has set
  // up.
  vi.spyOn(Account, "ensureLogin").mockRejectedValueOnce(undefined);
  await expect(DataViewLists.getListItems("a")).rejects.toBeUndefined();
  expect(await DataViewLists.getListItems("a")).toHaveLength(1);
});
