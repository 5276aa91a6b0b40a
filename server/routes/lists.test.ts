/*
 * Tests the list routes through signed-in clients of one example server: syncing to devices,
 * creating, editing, deleting and the history of changes. The server is started once, so what a
 * test stores is still there for the next one, and the tests pick out their lists by ID or name.
 * Several of them send the same upload twice or with an old lastChange, to see what the server
 * makes of lost answers and outdated versions.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { clock, ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

/**
 * No list was changed at this time, so a device that sends it gets the whole list and not the
 * short "unchanged" answer.
 */
const NEVER = "0001-01-01T00:00:00Z";

test("devices get the lists that they name, unless they have them as they are", async () => {
  const { admin, inspector, partner } = examples;
  const all = (await admin.post("list/sync/", { timestamps: {}, limit: false })).json;
  const named = (name: string) => all.find((list: { name: string }) => list.name === name);
  const { listId, lastChange } = named("Defects");

  // With the limit, a device gets just the lists whose IDs are keys of its timestamps; an empty
  // object therefore brings none.
  const sync = (timestamps: object) => inspector.post("list/sync/", { timestamps, limit: true });
  expect((await sync({})).json).toEqual([]);
  // After a restored backup, the device's list can be the newer one.
  for (const time of [NEVER, "2999-01-01T00:00:00Z"])
    expect((await sync({ [listId]: time })).json).toMatchObject([{ name: "Defects", hidden: false }]);
  expect((await sync({ [listId]: lastChange })).json).toEqual([{ listId, unchanged: true, hidden: false }]);
  expect(named("Colleagues").items).toHaveLength((await admin.get("users/")).json.length);
  const refused = await admin.delete(`list/${listId}`);
  expect(refused).toMatchObject({ status: 409, json: { message: expect.stringContaining("Inspection") } });
  // A partner needs the lists of the templates that it was given, but has none of them to manage.
  expect(
    (await partner.post("list/sync/", { timestamps: { [listId]: NEVER }, limit: true })).json,
  ).toMatchObject([{ listId, hidden: true }]);
});

test("readers are shown a partner's list, those who manage their own company's are not", async () => {
  const { admin, inspector, partner } = examples;
  const { listId } = (await partner.post("list/", { name: "Fabrics", visibleToAll: true })).json;
  const syncSettings = [{ categories: [], shared: true, published: true }];
  // The list reaches the other company through this template, which is shared, published and names
  // it.
  await partner.post("template/", { published: true, lists: [{ listId }], syncSettings });
  const timestamps = { [listId]: NEVER };
  const shownTo = async (client: TestClient) => (await client.post("list/sync/", { timestamps })).json;
  expect(await shownTo(inspector)).toMatchObject([{ listId, hidden: false }]);
  // The admin may edit lists, but this one belongs to another tenant, so it comes as hidden. The
  // inspector has no editor's right and gets it for reading.
  expect(await shownTo(admin)).toMatchObject([{ listId, hidden: true }]);
});

test("a changed list keeps what the device doesn't know, and remembers what was changed", async () => {
  const { admin, inspector } = examples;
  const items = [
    { id: "1", t: "One" },
    { id: "2", t: "Two", items: [{ id: "3", t: "Three" }] },
  ];
  expect((await inspector.post("list/", { name: "Mine" })).status).toBe(403);
  const list = (await admin.post("list/", { name: "Numbers", maxLevels: 2, phantom: true, items })).json;
  const changed = [
    { id: "1", t: "Uno" },
    { id: "3", t: "Three" },
    { id: "4", t: "Four" },
  ];
  // Here maxLevels plays the field that the device doesn't know: it is left out of the upload, and
  // the answer must still have the stored 2.
  const { maxLevels, ...sent } = { ...list, items: changed };
  expect((await admin.put(`list/${list.listId}`, sent)).json).toMatchObject({ maxLevels: 2, items: changed });
  // The history begins with the newest change, so the first entry is the edit. Item 1 got another
  // text, 3 moved out from under 2, 4 is new and 2 is gone.
  const [version] = (await admin.get(`lists/${list.listId}/logs/history`)).json;
  const actions = version.items.map((item: { action: string }) => item.action);
  expect(actions).toEqual(["Updated", "Moved", "Added", "Removed"]);
  expect((await admin.delete(`list/${list.listId}`)).status).toBe(200);
});

test("a list of empty items is refused where their number would fill the memory", async () => {
  // Each array stays below the 200,000 items that the schema allows for one, but together they
  // make 300,003 objects. The limit has to count across arrays.
  const items = Array.from({ length: 3 }, () => ({ items: Array.from({ length: 100_000 }, () => ({})) }));
  const { status, json } = await examples.admin.post("list/", { name: "Empty", items });
  expect([status, json.message]).toEqual([400, expect.stringContaining("more than 300000 objects")]);
});

test("an upload can go on after a lost answer, and counts once; one from an older version is refused", async () => {
  const { admin } = examples;
  const items = [..."abcd"].map((id) => ({ id, t: id }));
  const sendOnce = (method: string, path: string, key: string, sent: object) =>
    admin.send(method, path, { name: "Letters", ...sent }, { "idempotency-key": key });
  // Called twice with the same key, as after a lost answer. The second call must come back with
  // the first one's list.
  const create = () => sendOnce("POST", "list/", "draft", { items });
  const { listId } = (await create()).json;
  const list = (await create()).json;
  expect(list.listId).toBe(listId);

  const upload = async (key: string, changed: object[]) =>
    (await sendOnce("PUT", `list/${listId}`, key, { ...list, items: changed })).status;
  // Item a goes to the end, and the items gain empty tr and cf. The history below shows a single
  // "Moved", so empty objects don't count as changes.
  const dragged = [...items.slice(1), items[0]].map((item) => ({ ...item, tr: {}, cf: {} }));
  expect([await upload("1", dragged), await upload("1", dragged)]).toEqual([200, 200]);
  // Key "1" made the last change, so it may go on from the old lastChange, now without b. Key "2"
  // starts from the same old version and is refused.
  expect([await upload("1", dragged.slice(1)), await upload("2", [])]).toEqual([200, 409]);
  expect((await create()).status).toBe(409);
  // Three entries, newest first: neither the repeated creation nor the repeated move has left one
  // of its own.
  expect((await admin.get(`lists/${listId}/logs/history`)).json).toMatchObject([
    { items: [{ action: "Removed", oldItem: { id: "b" } }] },
    { items: [{ action: "Moved", newItem: { id: "a" } }] },
    { items: items.map(() => ({ action: "Added" })) },
  ]);
});

test("a list of the users keeps the filter values that its editors add", async () => {
  const { admin } = examples;
  const list = (await admin.post("list/", { name: "People", autoPopulate: "usernames" })).json;
  const [first] = list.items;
  // Sends a single item with a changed name. The name goes back to the user's own, f is kept, and
  // the users that were left out return.
  const { json } = await admin.put(`list/${list.listId}`, { items: [{ ...first, t: "Renamed", f: "Lab" }] });
  expect(json.items).toEqual([{ ...first, f: "Lab" }, ...list.items.slice(1)]);
});

test("a list that was filled with users for a while gets its own items back, and then the users what was added to them", async () => {
  const { admin } = examples;
  const items = [{ id: "north", t: "North", items: [{ id: "oslo", t: "Oslo" }] }];
  const { listId } = (await admin.post("list/", { name: "Factories", items })).json;
  const fill = async (autoPopulate: string, shown: object[]) =>
    (await admin.put(`list/${listId}`, { autoPopulate, items: shown })).json.items;
  const users = await fill("usernames", items);
  const [first] = users;
  const changed = [{ ...first, f: "Lab" }, ...users.slice(1)];
  expect(await fill("usernames", changed)).toEqual(changed);
  // The upload still holds the users, yet the list's own items come back. The next call shows that
  // the users' filter value was kept meanwhile, too.
  expect(await fill("manual", changed)).toEqual(items);
  expect(await fill("usernames", items)).toEqual(changed);
});

test.each(["put", "delete"] as const)(
  "devices hear that a user has left a list of the users, also after the clock was set back (%s)",
  async (way) => {
    const { admin } = examples;
    const { userId } = (await admin.post("users/", { email: `${way}@vexo.example` })).json;
    const { listId, ...list } = (await admin.post("list/", { name: "People", autoPopulate: "users" })).json;
    const idsIn = ({ items }: { items: { id: string }[] }) => items.map(({ id }) => id);
    expect(idsIn(list)).toContain(userId);
    // One hour back, so a change stamped by the clock alone would seem older than the lastChange
    // that the device already has.
    setClock(new ManualClock(clock.now() - 3_600_000));
    onTestFinished(() => setClock());
    await admin[way](`users/${userId}`, { del: true });
    // If the user's leaving didn't alter lastChange, the answer would be "unchanged" and hold no
    // items to compare.
    const [update] = (await admin.post("list/sync", { timestamps: { [listId]: list.lastChange } })).json;
    expect(idsIn(update)).toEqual(idsIn(list).filter((id) => id !== userId));
  },
);

test("documents are found by what their items are called in another language, also where that is added later", async () => {
  const { admin } = examples;
  const all = (await admin.post("list/sync/", { timestamps: {}, limit: false })).json;
  const { items, ...defects } = all.find(({ name }: { name: string }) => name === "Defects");
  const found = async (term: string) => (await admin.get(`form/?search=${term}`)).json.forms.length;
  expect([await found("åpen søm"), await found("offene naht")]).toEqual([1, 0]);
  const translated = items.map((item: { t: string; tr?: object }) =>
    item.t === "Open seam" ? { ...item, tr: { ...item.tr, de: "Offene Naht" } } : item,
  );
  expect((await admin.put(`list/${defects.listId}`, { ...defects, items: translated })).status).toBe(200);
  // Polled, because the renewed search texts may come a while after the upload has been answered.
  await expect.poll(() => found("offene naht")).toBe(1);
});
