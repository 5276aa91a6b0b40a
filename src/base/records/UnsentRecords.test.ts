/*
 * Plays a server through a stubbed `fetch` and checks what becomes of changes that it didn't take.
 * `status` decides how writes are answered, `stored` what a load returns, and `writes` collects
 * what was sent. The list of unsent records outlives `reset` and is shared by all tests here, so
 * each test has to end with nothing waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deviceOwner } from "../page/deviceOwner";
import { Collection } from "./Collection";
import { present } from "./checks";
import { text } from "./fields";
import { RestStorage } from "./RestStorage";
import { record } from "./record";
import { isUnsentWaiting, sendUnsent } from "./UnsentRecords";

/**
 * A tag without a name is invalid, and invalid records are passed over when unsent ones are sent
 * again.
 */
class Tag extends record({ id: text(), name: text(undefined, { checks: [present()] }), group: text() }) {}

const tags = new Collection(Tag, {
  id: "UnsentTags",
  storage: new RestStorage<Tag>({ url: "https://api.example/tag" }),
  writesAtOnce: true,
});
/** What the server holds; it answers writes with `status`. */
let stored: { id: string; name: string; group?: string }[];
/**
 * 0 stands for a lost line: `fetch` then throws instead of answering.
 */
let status: number;
let writes: string[];

beforeEach(async () => {
  stored = [
    { id: "1", name: "A" },
    { id: "2", name: "B" },
  ];
  status = 200;
  writes = [];
  // Loads succeed whatever the status is, and a write is noted before it can fail. An id in the
  // body wins over "3", so only a record sent without one gets that id.
  vi.stubGlobal("fetch", async (_: string, { method, body }: RequestInit) => {
    if (method === "GET") return Response.json(stored);
    writes.push(`${method} ${body}`);
    if (!status) throw new TypeError("offline");
    return Response.json({ id: "3", ...JSON.parse(String(body)) }, { status });
  });
  deviceOwner.changeTo("ann");
  tags.reset();
  await tags.load();
});

// The server accepts again before the wait, so that a write still to come can succeed.
afterEach(async () => {
  status = 200;
  tags.noteUnsent()();
  await vi.waitFor(() => expect(isUnsentWaiting()).toBe(false));
  vi.unstubAllGlobals();
});

const settled = () => vi.waitFor(() => expect(tags.isLoading).toBe(false));
const shown = () => tags.records.map(({ name, group }) => [name, group].join(" ").trim());

test.each([0, 401, 503])(
  "a change that met the status %i is sent when line and session are back",
  async (fault) => {
    status = fault;
    tags.records[0].set({ group: "mine" }, "edit");
    tags.add(new Tag({ name: "New" }));
    await vi.waitFor(() => expect(tags.unsent).toHaveLength(2));
    tags.reset(); // as at the end of a session
    await tags.load();
    expect([shown(), isUnsentWaiting()]).toEqual([["A mine", "B", "New"], true]);

    status = 200;
    writes = [];
    // The second call comes while the writes of the first are under way; exactly two writes are
    // expected, so it must add none.
    sendUnsent();
    sendUnsent();
    await vi.waitFor(() => expect(isUnsentWaiting()).toBe(false));
    expect(writes).toEqual(['PUT {"id":"1","group":"mine"}', expect.stringMatching(/^POST .*New/)]);
    expect([shown(), tags.unsent]).toEqual([["A mine", "B", "New"], []]);
  },
);

test("nobody sees or sends what somebody else has left unsent", async () => {
  status = 0;
  tags.records[0].set({ group: "mine" }, "edit");
  await vi.waitFor(() => expect(tags.unsent).toHaveLength(1));
  // Ann's change stays in the list under her name, and is merely left out while somebody else is
  // the present user.
  deviceOwner.changeTo("bo");
  tags.reset();
  await tags.load();
  writes = [];
  sendUnsent();
  expect([shown(), writes]).toEqual([["A", "B"], []]);
  deviceOwner.changeTo("ann");
  tags.reset();
  await tags.load();
  expect(shown()).toEqual(["A mine", "B"]);
});

test("after a refusal the others' changes are loaded, and nothing that was typed is lost", async () => {
  tags.add(new Tag({ group: "typed" }));
  // Record 2 is gone from the server, so its edit disappears with it, while the edit of record 1
  // is made again on the newly loaded name.
  stored = [{ id: "1", name: "Theirs" }];
  status = 409;
  for (const tag of tags.records.slice(0, 2)) tag.set({ group: "mine" }, "edit");
  await vi.waitFor(() => expect(shown()).toEqual(["Theirs mine", "typed"]));
  await settled();
  writes = [];
  sendUnsent();
  // The refused edit still counts as unsent, but is not sent again by itself.
  expect([writes, tags.unsent.length]).toEqual([[], 1]);
  tags.noteUnsent()();
  expect(shown()).toEqual(["Theirs", "typed"]);
});

test("what its user has no right to change is as stored again, and keeps no other change back", async () => {
  status = 403;
  tags.records[0].set({ group: "mine" }, "edit");
  await vi.waitFor(() => expect(shown()).toEqual(["A", "B"]));
  await settled();
  status = 200;
  tags.records[0].set({ name: "C" }, "edit");
  await tags.savedRecords();
  // The body has no group: the forbidden change is no longer part of what the record sends.
  expect(writes.at(-1)).toBe('PUT {"id":"1","name":"C"}');
});
