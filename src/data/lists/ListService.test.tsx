/*
 * Runs ListService against a server that is played at the level of fetch. Each test sets `answer`,
 * which gets the method, the path and the parsed body of a request and returns what is sent back
 * as JSON. Requests are noted in order, sign-in is stubbed, and Lists is reset after each test
 * because all tests share that collection.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { Templates } from "../templates/Templates";
import { List } from "./List";
import { ListService } from "./ListService";
import { Lists } from "./Lists";

let answer: (method: string, path: string, body: Record<string, unknown>) => unknown;
const requests: string[] = [];

beforeEach(() => {
  requests.length = 0;
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.stubGlobal("fetch", async (url: string, { method = "GET", body }: RequestInit) => {
    const path = new URL(url).pathname.replace("/api/", "");
    requests.push(`${method} ${path}`);
    const answered = answer(method, path, JSON.parse(String(body ?? "{}")));
    // A number stands for a failing status, such as 409 or 404 below.
    const status = typeof answered === "number" ? answered : 200;
    return new Response(JSON.stringify(answered), {
      status,
      headers: { "content-type": "application/json" },
    });
  });
});

afterEach(() => {
  Lists.reset();
  vi.unstubAllGlobals();
});

const list = (listId: string, data: object = {}) => new List({ listId, name: listId, ...data });
const shown = () => Lists.records.map(({ listId, name, hidden }) => [listId, name, hidden]);

test("synchronising takes over the server's lists and leaves alone what was changed here", async () => {
  Lists.add(
    list("same", { maxLevels: 3 }),
    list("old"),
    list("gone"),
    list("mine", { dirty: true }),
    list("mine too", { dirty: true }),
    new List({ name: "new", phantom: true }),
  );
  // "gone" and "mine too" are missing here: the first is removed, the second stays because it is
  // dirty. "new" is a phantom, which sync leaves out of the comparison.
  answer = () => [
    { listId: "same", unchanged: true, hidden: true },
    { listId: "old", name: "Newer", items: null },
    { listId: "mine", name: "Server's" },
    { listId: "more", name: "More", id: "foreign" },
  ];
  await ListService.sync({ fullSync: true });
  expect(shown()).toEqual([
    ["same", "same", true],
    ["old", "Newer", false],
    ["mine", "mine", false],
    ["mine too", "mine too", false],
    [undefined, "new", false],
    ["more", "More", false],
  ]);
  // For an unchanged list only `hidden` is set, so the 3 stays. The null items become an empty
  // list, as valuesOf reads the answer through a List.
  expect([Lists.findBy("listId", "same")?.maxLevels, Lists.findBy("listId", "old")?.items]).toEqual([3, []]);
  expect(Lists.findBy("listId", "more")?.id).not.toBe("foreign");
  expect(Lists.shown.some(({ hidden }) => hidden)).toBe(false);
});

test("the lists that templates use are asked for, with the time of the device's copy", async () => {
  const lists = ["a", "b"].map((listId) => ({ key: "_1", listId, type: "user" as const }));
  // The "default" list must not be asked for; getTimestamps takes those of type "user".
  Templates.loadData([{ id: "1", lists: [...lists, { key: "_2", listId: "countries", type: "default" }] }]);
  Lists.add(list("a", { lastChange: "2026-01-01T00:00:00Z", hidden: true }), list("unused"));
  const asked = vi.fn((_body: object) => []);
  answer = (_method, _path, body) => asked(body);
  await ListService.sync();
  const timestamps = { a: "2026-01-01T00:00:00Z", b: "0001-01-01T00:00:00Z" };
  expect(asked).toHaveBeenCalledWith({ timestamps, limit: true });
  // The empty answer names neither list, and neither is dirty, so both go.
  expect(Lists.records).toEqual([]);
  Templates.reset();
});

test("an answer that is no list of lists empties nothing", async () => {
  Lists.add(list("a"));
  // fetchLists accepts nothing but an array, so sync fails before the batch that removes lists.
  answer = () => ({});
  await expect(ListService.sync()).rejects.toThrow();
  expect(shown()).toHaveLength(1);
});

test("an uploaded list is the server's copy, unless it was edited meanwhile", async () => {
  // maxLevels is not uploaded, so the answer lacks it and the list keeps its own 2.
  const made = new List({ name: " Colours", phantom: true, dirty: true, maxLevels: 2 });
  answer = (_method, _path, body) => ({ ...body, listId: "1", name: "Colours", lastChange: "2026" });
  await ListService.upload(made, vi.fn(), vi.fn());
  expect([made.listId, made.name, made.maxLevels, made.dirty, made.phantom]).toEqual([
    "1",
    "Colours",
    2,
    false,
    false,
  ]);

  made.set({ dirty: true });
  answer = (_method, _path, body) => {
    // An edit while the request is under way: send finds the content differs from what it sent,
    // keeps it and leaves the list dirty.
    made.set({ name: "Typed on" });
    return { ...body, listId: "1", lastChange: "2027" };
  };
  await ListService.upload(made, vi.fn(), vi.fn());
  expect([made.name, made.lastChange, made.dirty]).toEqual(["Typed on", "2027", true]);
  // The first answer gave the list its id and ended its being a phantom, hence PUT.
  expect(requests).toEqual(["POST list/", "PUT list/1"]);
});

test("a list that others have changed goes up with both changes, once the user has said whose stay", async () => {
  const item = (id: string, t: string) => ({ id, t });
  const red = list("1", { name: "Colours", lastChange: "1", items: [item("r", "Red"), item("b", "Blue")] });
  let stored = {
    listId: "1",
    name: "Colors",
    lastChange: "2",
    items: [item("r", "Scarlet"), item("g", "Green"), item("b", "Blue")],
  };
  // Has to precede the edit, since it notes the items as they were; joinChanges gives up without
  // them.
  red.noteChange({ items: red.items });
  red.set({ items: [item("r", "Crimson")] });
  answer = (method, _path, body) => {
    if (method === "POST") return [stored];
    if (body.lastChange !== stored.lastChange) return 409;
    stored = { ...stored, ...body, lastChange: "3" };
    return stored;
  };

  // No choice rejects with undefined rather than the 409, and leaves the list as it was.
  await expect(ListService.upload(red, async () => undefined, vi.fn())).rejects.toBeUndefined();
  expect([red.dirty, red.lastChange, red.items.length]).toEqual([true, "1", 1]);
  const choose = vi.fn(async () => {
    // The list is joined with version "2", but the server is at "2a" by then, so the next PUT gets
    // 409 again and upload goes round once more.
    const again = stored.lastChange === "2"; // a third one, while the user thinks
    if (again) stored = { ...stored, lastChange: "2a", items: [...stored.items, item("w", "White")] };
    return "mine" as const;
  });
  await ListService.upload(red, choose, vi.fn());
  // Asked once only: the second join starts from version "2", where "Scarlet" already stood, so
  // just "Crimson" counts as a change.
  expect(choose.mock.calls).toEqual([[[{ mine: "Crimson", theirs: "Scarlet" }]]]);
  // The name was not noted as changed here, so the server's stays. Blue was deleted here and left
  // alone there, so it goes.
  expect(stored).toMatchObject({ name: "Colors", items: [{ t: "Crimson" }, { t: "Green" }, { t: "White" }] });
  expect(red.getData()).toMatchObject({ ...stored, dirty: false, changedFrom: undefined });
});

test("a changed list that others have deleted is made anew, if its user wants that", async () => {
  const red = list("1", { dirty: true, items: [{ id: "r", t: "Red" }] });
  answer = (method, path, body) => {
    if (method === "PUT") return 404;
    // The empty answer to the sync confirms that the list has gone; otherwise beginAnew would
    // return false and the 404 would be thrown.
    return path === "list/sync/" ? [] : { ...body, listId: "2", lastChange: "2" };
  };
  await expect(ListService.upload(red, vi.fn(), async () => false)).rejects.toBeUndefined();
  expect([red.listId, red.dirty]).toEqual(["1", true]);
  // With consent the list loses its old id and becomes a phantom, so the second attempt is a POST.
  await ListService.upload(red, vi.fn(), async () => true);
  expect(red).toMatchObject({ listId: "2", dirty: false, phantom: false, items: [{ t: "Red" }] });
});

test("a removed list leaves the device once the server has removed it", async () => {
  Lists.add(list("a"));
  answer = () => ({});
  await ListService.remove(Lists.records[0]);
  expect([requests, Lists.records.length]).toEqual([["DELETE list/a"], 0]);
});
