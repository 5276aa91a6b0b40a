/*
 * Puts collections that write at once in front of a replaced fetch whose first answers go wrong,
 * then compares what the server holds with what the user sees. The server state lives in a closure
 * of each test or of `startServer`, whose returned function reads it. A PUT is merged by
 * `applyChanges` when its body has `changedFrom`, and otherwise overwrites the fields it names.
 * The tests let `savedRecords` settle before they go on, so the failure has already happened when
 * the next step builds on it.
 */
import { afterEach, expect, test, vi } from "vitest";
import { applyChanges } from "../values/applyChange";
import { Collection } from "./Collection";
import { flag, list, text } from "./fields";
import { RestStorage } from "./RestStorage";
import { record } from "./record";
import { sendUnsent } from "./UnsentRecords";

/** A setting that is ticked on and off, and ids that are ticked in a list. */
class Role extends record({ id: text(), isOpen: flag(false), userIds: list<string>() }) {}

type Values = { isOpen?: boolean; userIds?: string[] };
type Fault = "late" | "lost" | "never arrived" | "refused";

const faults: Fault[] = ["late", "lost", "never arrived", "refused"];
/**
 * Each entry lists edits that are made one after the other, and most end where they began. That is
 * the hard case: the record looks unchanged while the server may already hold the step in between.
 */
const changes: [what: string, steps: Values[]][] = [
  ["ticked and unticked", [{ isOpen: true }, { isOpen: false }]],
  ["ticked, unticked and ticked", [{ isOpen: true }, { isOpen: false }, { isOpen: true }]],
  ["a user added and taken out again", [{ userIds: ["ann", "bob"] }, { userIds: ["ann"] }]],
  ["a user taken out and added again", [{ userIds: [] }, { userIds: ["ann"] }]],
  [
    "two users added, one of them taken out",
    [{ userIds: ["ann", "bob", "eve"] }, { userIds: ["ann", "eve"] }],
  ],
  [
    "a user added and taken out again while something else is saved",
    [{ isOpen: true }, { userIds: ["ann", "bob"] }, { userIds: ["ann"] }],
  ],
];

afterEach(() => vi.unstubAllGlobals());

/** A server that does as told with the first saves, while a colleague adds Joe to whatever it holds. */
function startServer(...ordered: Fault[]) {
  // The same values that `load` brings to the client, and the start that `wanted` is computed
  // from.
  let stored: Required<Values> & { id: string } = { id: "1", isOpen: false, userIds: ["ann"] };
  let saves = 0;
  vi.stubGlobal("fetch", async (_: string, { method, body }: RequestInit) => {
    if (method !== "PUT") return Response.json([stored]);
    const fault = ordered[saves];
    // Saves beyond the ordered faults work normally. With one fault, save 0 is faulty and save 1,
    // the second go, succeeds.
    const isFaulty = saves < ordered.length;
    saves += 1;
    const { changedFrom, ...sent } = JSON.parse(String(body));
    // Thrown before `stored` is touched: the server never learns of this save.
    if (isFaulty && fault === "never arrived") throw new TypeError("offline");
    if (isFaulty && fault === "refused") return Response.json({}, { status: 403 });
    stored = changedFrom ? applyChanges(stored, sent, changedFrom) : { ...stored, ...sent };
    // Taken before Joe is added, so the client can't learn of him from this answer. After a save
    // of ann and bob it says just that, while the server goes on with ann, bob and joe.
    const answer = Response.json(stored);
    if (isFaulty) stored = { ...stored, userIds: [...stored.userIds, "joe"] };
    // To the client this looks like "never arrived", but here the change is already stored. A
    // "late" save passes all the checks and gets its answer, which is then out of date.
    if (isFaulty && fault === "lost") throw new TypeError("cut");
    return answer;
  });
  // A function, because each save replaces the object in `stored`.
  return () => stored;
}

// Four faults times six changes make 24 cases.
test.each(faults.flatMap((fault) => changes.map(([what, steps]) => [what, fault, steps] as const)))(
  "%s, and the first answer is %s: the server has what the user sees, and what a colleague has added",
  async (_, fault, steps) => {
    const stored = startServer(fault);
    const storage = new RestStorage<Role>({ url: "https://api.example/role" });
    const roles = new Collection(Role, { storage, writesAtOnce: true });
    await roles.load();
    const [role] = roles.records;
    // Nothing is awaited between the steps, so all of them are made before any answer can be
    // handled.
    for (const step of steps) role.set(step, "edit");
    await vi.waitFor(() => expect(roles.isLoading).toBe(false));
    await roles.savedRecords();
    sendUnsent();
    await roles.savedRecords();

    // Later steps win field by field: adding bob and eve and then taking bob out gives `isOpen:
    // false` and ann, eve.
    const wanted = Object.assign({ isOpen: false, userIds: ["ann"] }, ...steps);
    const { isOpen, userIds } = stored();
    expect({ isOpen, userIds: userIds.filter((id) => id !== "joe") }).toEqual(wanted);
    // Joe is added only by a faulty save that got as far as being stored, which "never arrived"
    // and "refused" don't.
    expect(userIds.includes("joe")).toBe(fault === "late" || fault === "lost");
    expect(role.isChanged).toBe(false);
  },
);

test("what is taken back after a lost answer stays so when the list is loaded before it can be sent", async () => {
  // The server keeps ann, bob and joe from the first save, as the second one, without bob, doesn't
  // reach it.
  const stored = startServer("lost", "never arrived");
  const storage = new RestStorage<Role>({ url: "https://api.example/role" });
  const roles = new Collection(Role, { storage, writesAtOnce: true });
  await roles.load();
  const [role] = roles.records;
  for (const userIds of [["ann", "bob"], ["ann"]]) {
    role.set({ userIds }, "edit");
    // Waiting inside the loop makes the second edit start after the first answer is lost, unlike
    // in the table of cases above.
    await roles.savedRecords();
  }
  await roles.load();
  // The loaded list still has bob. His removal here must outlast it, and Joe, who is new, must
  // come in.
  expect(role.userIds).toEqual(["ann", "joe"]);
  sendUnsent();
  await roles.savedRecords();
  expect(stored().userIds).toEqual(["ann", "joe"]);
});

test("a new record whose answer was lost, and that is then removed, stays nowhere", async () => {
  const stored = new Map<string, object>();
  vi.stubGlobal("fetch", async (url: string, { method, headers }: RequestInit) => {
    // A request without the key is recognised by the last part of its URL.
    const id = new Headers(headers).get("idempotency-key") ?? decodeURIComponent(url.split("/").at(-1) ?? "");
    if (method === "DELETE") stored.delete(id);
    else if (!stored.has(id)) {
      // Stored first and then cut off: the id exists on the server although the client sees a
      // failure. A repeat with the same id would skip this branch and be answered.
      stored.set(id, {});
      throw new TypeError("cut");
    }
    return Response.json({ id });
  });
  const storage = new RestStorage<Role>({ url: "https://api.example/role" });
  const roles = new Collection(Role, { storage, writesAtOnce: true });
  const role = new Role();
  roles.add(role);
  await roles.savedRecords();
  expect(stored.size).toBe(1);
  roles.remove(role, "edit");
  await vi.waitFor(() => expect(stored.size).toBe(0));
});

test("what is given up after a lost answer is taken back on the server", async () => {
  const stored = startServer("lost");
  const storage = new RestStorage<Role>({ url: "https://api.example/role" });
  const roles = new Collection(Role, { storage, writesAtOnce: true });
  await roles.load();
  roles.records[0].set({ isOpen: true, userIds: ["ann", "bob"] }, "edit");
  await roles.savedRecords();
  expect(stored()).toMatchObject({ isOpen: true, userIds: ["ann", "bob", "joe"] });
  // The first call returns a function, and the second one runs it.
  roles.noteUnsent()();
  await roles.savedRecords();
  // Only the user's own changes are undone: bob goes, while Joe stays.
  expect(stored()).toMatchObject({ isOpen: false, userIds: ["ann", "joe"] });
});

test("a list that was asked for during a deletion doesn't bring the record back", async () => {
  // Does nothing until a request for the list puts the resolver of its promise here, which lets
  // the test choose when that answer comes.
  let read = (_: Response): void => undefined;
  vi.stubGlobal("fetch", async (_: string, { method }: RequestInit) =>
    method === "DELETE" ? Response.json({}) : new Promise<Response>((answer) => (read = answer)),
  );
  const storage = new RestStorage<Role>({ url: "https://api.example/role" });
  const roles = new Collection(Role, { storage, writesAtOnce: true });
  roles.loadData([{ id: "1" }]);
  roles.remove(roles.records[0], "edit");
  // Not awaited, since the answer must stay open until the deletion is through. It then still
  // names the deleted record.
  const loading = roles.load();
  await vi.waitFor(() => expect(roles.records).toHaveLength(0));
  await roles.savedRecords();
  await vi.waitFor(() => read(Response.json([{ id: "1" }])));
  await loading;
  expect(roles.records).toHaveLength(0);
});
