import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Collection } from "./Collection";
import { list, text } from "./fields";
import { RestStorage } from "./RestStorage";
import { record } from "./record";

class Tag extends record(
  { tagId: text(undefined, { readOnly: true }), name: text(""), note: text(), ids: list<string>() },
  { id: "tagId" },
) {}

/**
 * Taken from the front, one per request. Once the queue is empty, a request gets status 200 with
 * an empty body.
 */
let answers: [status: number, body: unknown][];
let requests: { address: string; method?: string; body?: unknown }[];

beforeEach(() => {
  answers = [];
  requests = [];
  vi.stubGlobal("fetch", async (url: string, { method, body }: RequestInit) => {
    // Takes out the `_dc` number, which would differ from run to run: "/api/tag/?_dc=12" becomes
    // "/api/tag/?" and then "/api/tag/".
    const address = url.replace(/[?&]_dc=\d+&?/, "?").replace(/\?$/, "");
    requests.push({ address, method, body: body ? JSON.parse(String(body)) : undefined });
    const [status, answer] = answers.shift() ?? [200, ""];
    // A string goes out as it is, so that a test can answer with something that is not JSON.
    return new Response(typeof answer === "string" ? answer : JSON.stringify(answer), { status });
  });
});

afterEach(() => vi.unstubAllGlobals());

test("a record is created, changed and deleted under its address, and takes over the answers", async () => {
  const tags = new Collection(Tag, { storage: new RestStorage<Tag>({ url: "/api/tag/" }) });
  const tag = new Tag({ name: "A" });
  tags.add(tag);
  // The first answer brings the id that the later addresses need. Its slash must arrive as %2F, or
  // it would split the path.
  answers = [
    [200, { tagId: "t/1", name: "A" }],
    [200, { tagId: "t/1", name: "B", note: "N" }],
    [200, { tagId: "t/1" }],
    [200, ""],
  ];
  await tags.save(tag);
  tag.name = "B";
  await tags.save(tag);
  // JSON has no member for undefined, so the body can tell of this change only through
  // `changedFrom`.
  tag.note = undefined;
  await tags.save(tag);
  await tags.erase(tag);
  expect(requests).toEqual([
    { address: "/api/tag/", method: "POST", body: { name: "A", ids: [] } },
    { address: "/api/tag/t%2F1", method: "PUT", body: { name: "B" } },
    { address: "/api/tag/t%2F1", method: "PUT", body: { changedFrom: { note: "N" } } },
    { address: "/api/tag/t%2F1", method: "DELETE" },
  ]);
  expect(tags.records.length).toBe(0);
});

test("of a list, a save says what it was changed from, and what others have ticked meanwhile stays ticked", async () => {
  const tags = new Collection(Tag, { storage: new RestStorage<Tag>({ url: "/api/tag" }) });
  tags.loadData([{ tagId: "1", name: "A", ids: ["a", "b"] }]);
  const [tag] = tags.records;
  answers = [[200, { tagId: "1", name: "Theirs", ids: ["b", "theirs", "mine"] }]];
  tag.ids = ["b", "mine"];
  const saved = tags.save(tag);
  // Changed while the save is under way: the request still carries "b" and "mine". Dropping "b" is
  // then applied to the answered list, which leaves "theirs" and "mine".
  tag.ids = ["mine"];
  await saved;
  expect([tag.name, tag.ids]).toEqual(["Theirs", ["theirs", "mine"]]);
  answers = [[200, { tagId: "1", ids: ["theirs", "mine"] }]];
  await tags.save(tag);
  expect(requests.map(({ body }) => body)).toEqual([
    { ids: ["b", "mine"], changedFrom: { ids: ["a", "b"] } },
    { ids: ["theirs", "mine"], changedFrom: { ids: ["b", "theirs", "mine"] } },
  ]);
  expect(tag.isChanged).toBe(false);
});

test("a read names its page, repeats lists, finds the list and the total, and may reshape the rows", async () => {
  const storage = new RestStorage<Tag>({
    url: "/api/form/",
    root: "found.forms",
    paging: { start: "skip", page: "page", limit: "limit" },
    params: { detailed: true },
    reshape: (rows) => rows.flatMap((row) => [row, { ...row, name: "twin" }]),
  });
  answers = [[200, { found: { forms: [{ tagId: "1" }] }, total: "120" }]];
  const answer = await storage.read({ start: 40, limit: 20, params: { tag: ["a", "b"], end: null } });
  // Page 3 comes from 40 / 20 + 1. A null parameter is sent with an empty value.
  expect(requests[0].address).toBe("/api/form/?detailed=true&skip=40&limit=20&page=3&tag=a&tag=b&end=");
  // The total is the server's 120, read from a string, and not the two rows that `reshape` made of
  // one.
  expect(answer).toEqual({ data: [{ tagId: "1" }, { tagId: "1", name: "twin" }], total: 120 });
});

test("a read by POST sends JSON, to whatever address is set at the time, without an id where none belongs", async () => {
  const storage = new RestStorage<Tag>({ url: "/old", readBy: "POST", idInPath: false });
  storage.url = "/api/dataviews/info";
  answers = [[200, [{ tagId: "1" }]]];
  // The answer names no total, so the number of rows stands in for it.
  expect(await storage.read({ id: "7", params: { templateIds: ["a"] } })).toEqual({
    data: [{ tagId: "1" }],
    total: 1,
  });
  expect(requests).toEqual([
    { address: "/api/dataviews/info", method: "POST", body: { templateIds: ["a"] } },
  ]);
});

test.each([
  ["unreadable", 200, "<html>"],
  ["refused by the server", 200, { success: false, data: [] }],
  ["failed", 500, ""],
])("an answer that is %s is no empty list", async (_, status, body) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  answers = [[status, body]];
  const tags = new Collection(Tag, { storage: new RestStorage<Tag>({ url: "/api/tag/" }) });
  tags.loadData([{ tagId: "1" }]);
  await expect(tags.load()).rejects.toThrow();
  // The row from before the failed load must still be there.
  expect([tags.isLoaded, tags.records.length]).toEqual([false, 1]);
});

test("a record counts as saved only when the server itself has answered", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  answers = [
    [200, "<html>"],
    [200, ""],
    [200, {}],
    [200, { tagId: "1" }],
  ];
  const tags = new Collection(Tag, { storage: new RestStorage<Tag>({ url: "/api/tag/" }) });
  tags.loadData([{ tagId: "1", name: "A" }]);
  const [tag] = tags.records;
  tag.name = "B";
  // Uses up the three answers without an id and leaves the last one for the save that succeeds.
  while (answers.length > 1) await expect(tags.save(tag)).rejects.toThrow();
  expect(tag.isChanged).toBe(true);
  await tags.save(tag);
  expect(tag.isChanged).toBe(false);
});

test("a load after the writes asks when a deletion that is under way has been answered", async () => {
  const tags = new Collection(Tag, { storage: new RestStorage<Tag>({ url: "/api/tag/" }) });
  tags.loadData([{ tagId: "t1" }]);
  answers = [
    [200, ""],
    [200, []],
  ];
  const work = [tags.erase(tags.records[0]), tags.load({ afterWrites: true })];
  // Checked before anything is awaited: only the deletion has been sent, yet the waiting load
  // already counts as loading.
  expect([requests.length, tags.isLoading]).toEqual([1, true]);
  await Promise.all(work);
  expect(requests.map(({ method }) => method)).toEqual(["DELETE", "GET"]);
});
