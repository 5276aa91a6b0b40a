/*
 * Checks over HTTP that settings of templates, accounts, mappings, users, groups and watchlist
 * rules are stored as they should be, and who may read or change them. The tests share one server,
 * its signed-in example users and one template. What a test stores stays there for the next ones,
 * so they depend on their order and on distinct names and values. Most of them change something as
 * one user and then look at it as another.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let templateId: string;
let inspectorId: string;

beforeAll(async () => {
  examples = await signInExamples();
  // Takes the first template on the partner's own list, so it is one that the partner can read. An
  // empty list would make the destructuring fail here.
  [{ templateId }] = (await examples.partner.get("template/status/")).json;
  inspectorId = (await examples.inspector.signIn("inspector@vexo.example")).json.userId;
});
afterAll(() => examples.server.end());

const setting = (path: string) => `template/${templateId}/${path}`;
const templateOf = async (client: TestClient) => (await client.get(`template/${templateId}`)).json;

test("a template's settings come back as they were sent, and reach the devices as a change", async () => {
  const { admin, inspector, partner } = examples;
  const before = await templateOf(partner);
  const values = {
    "settings/chat": { isDisabled: true },
    "settings/eventmappings": [{ id: "e", dateKey: "date", linkFormMode: 1 }],
    "settings/location": { autoIntervalMinutes: 5, saveFromKeys: [] },
    "settings/primarykeystringtemplates": ["{order}|{lot}"],
    "settings/foreignkeysettings": [{ templateId, stringTemplates: ["{order}"] }],
    "settings/syncmatchmode": 2,
    "sync/settings": [
      { categories: [], shared: true, published: false, divsKey: null, accessRestriction: null },
    ],
  };
  // Each value must come back both in the answer to the PUT and in a separate GET. `[null]` is
  // refused on every path, also on those that take lists, so the entries are checked as well. The
  // partner gets 404 for the settings, although the template itself is open to them.
  for (const [path, value] of Object.entries(values)) {
    expect((await admin.put(setting(path), value)).json).toEqual(value);
    expect((await admin.get(setting(path))).json).toEqual(value);
    expect((await admin.put(setting(path), [null])).status).toBe(400);
    expect((await inspector.put(setting(path), value)).status).toBe(403);
    expect((await partner.get(setting(path))).status).toBe(404);
  }
  const after = await templateOf(partner);
  // The partner does learn of the chat setting, but as a member of the template.
  expect(after).toMatchObject({ chatSettings: { isDisabled: true }, readOnly: true });
  expect(after.lastChange > before.lastChange).toBe(true);
  // Uploading the whole template as the administrator has it mustn't reset its settings: the 2
  // from the loop above is still there.
  expect((await admin.put(`template/${templateId}`, await templateOf(admin))).status).toBe(200);
  expect((await admin.get(setting("settings/syncmatchmode"))).text).toBe("2");
});

test("a restriction holds for its roles, or for all others; an empty one is none", async () => {
  const { admin, inspector } = examples;
  const path = setting("settings/accessrestrictions");
  const profiles = (await admin.get("users/profile")).json;
  // These are the roles of the inspector, whom the restrictions below are meant to hit or to
  // spare.
  const { userRoleIds } = profiles.find(({ userId }: { userId: string }) => userId === inspectorId);
  // Stores a restriction, then reads the template as both users. The answer is a pair,
  // administrator first, with true for whoever is restricted.
  const whoIsRestricted = async (restriction: unknown) => {
    expect((await admin.put(path, restriction)).status).toBe(200);
    const templates = await Promise.all([admin, inspector].map(templateOf));
    return templates.map(({ accessRestriction }) => accessRestriction !== null);
  };
  const locksLot = { keys: ["lot"], isBlacklist: true, notTagIds: false, userRoleIds };
  // With `notUserRoleIds` false the named roles are restricted, which gives [false, true]; with
  // true it is everybody else, which turns the pair round.
  expect(await whoIsRestricted({ ...locksLot, notUserRoleIds: false })).toEqual([false, true]);
  expect(await whoIsRestricted({ ...locksLot, notUserRoleIds: true })).toEqual([true, false]);
  expect(await whoIsRestricted({})).toEqual([false, false]);
  // The empty restriction is stored as null and not as `{}`.
  expect((await admin.get(path)).text).toBe("null");
});

test("a template that is being designed keeps its settings", async () => {
  const { admin, server } = examples;
  const designer = await TestClient.signedIn(server.address, "designer@vexo.example");
  await designer.post(`template/lock/${templateId}?lastChange=9999`);
  // While the designer holds the lock, others get 423. The designer is refused too, with a hint at
  // what to do first. The same request passes after unlocking, so it was the lock that stood in
  // the way and not a missing right.
  expect((await admin.put(setting("settings/chat"), {})).status).toBe(423);
  expect((await designer.put(setting("settings/chat"), {})).text).toContain("Upload or unlock it first");
  await designer.delete(`template/lock/${templateId}`);
  expect((await designer.put(setting("settings/chat"), {})).status).toBe(200);
});

test("an account's settings keep their form, are for administrators, and hold no password in the clear", async () => {
  const { admin, inspector, partner, server } = examples;
  // Compares the text and not the parsed value, so that the order of members and the null have to
  // survive as well.
  for (const value of [{ b: 1, a: null }, [1], 7, "quoted"]) {
    await admin.put("tenant/settings", value);
    expect((await admin.get("tenant/settings")).text).toBe(JSON.stringify(value));
  }
  // Text that isn't JSON comes back without quotes, unlike "quoted" above, which was sent as a
  // JSON string.
  await admin.send("PUT", "tenant/settings", Buffer.from("bare"), { "content-type": "text/plain" });
  expect((await admin.get("tenant/settings")).text).toBe("bare");
  // The partner gets an empty object and not the "bare" that the administrator has just stored.
  expect((await partner.get("tenant/settings")).json).toEqual({});
  for (const path of ["tenant/settings", "account/odbcexports", "import/mappings/", "export/mappings/"])
    expect((await inspector.get(path)).status).toBe(403);

  const { json } = await admin.put("account/odbcexports", [
    { connectionString: "Uid=me;Pwd={se;cret};Encrypt=yes", name: "Warehouse" },
  ]);
  expect(json[0].name).toBe("Warehouse");
  // The password has a semicolon within braces. Cutting the string at every semicolon would leave
  // `cret}` behind, and the pattern wouldn't match.
  expect(json[0].connectionString).toMatch(/^Uid=me;Pwd=\w+\*+;Encrypt=yes$/);
  // A client sends back the masked string that it was given, which must come out unchanged.
  expect((await admin.put("account/odbcexports", json)).json).toEqual(json);
  // SQLite writes changes to its write-ahead log first, so a password in the clear would show up
  // there. Latin-1 turns each byte into one character, which makes a binary file searchable.
  expect(await readFile(join(server.dataFolder, "vexo.db-wal"), "latin1")).not.toContain("se;cret");
});

test("an export mapping keeps its XML schemas, and whatever else was written", async () => {
  const { admin } = examples;
  // The schema has 4 times 25,000, that is 100,000 characters, and has to be accepted in one
  // request.
  const mapping = { name: "Orders", sort: 2, map: [], xmlSchemasEncoded: ["PHhz".repeat(25_000)] };
  const { status, json } = await admin.post("export/mappings/", mapping);
  expect([status, json]).toEqual([200, expect.objectContaining(mapping)]);
});

test("an import mapping is an import whose columns have other names", async () => {
  const { admin } = examples;
  const map = [{ sourceKey: "PO", targetKey: "order" }];
  const { importId } = (await admin.post("import/mappings/", { name: "Feed", templateId, map })).json;
  const file = new FormData();
  file.append("file", new Blob(["PO\nFO-77701"]), "feed.csv");
  // Uses `fetch` directly, which sets the multipart content type and its boundary from the form
  // data.
  const url = `${admin.address}/api/import/${importId}/job`;
  const job = await (await fetch(url, { method: "POST", headers: admin.identity, body: file })).json();
  // `json()` gives an unknown type; `Object` makes its members readable. The answer isn't checked,
  // since the search below shows whether the row arrived.
  await admin.get(`import/job/${Object(job).sessionId}`);
  expect((await admin.get("form/?search=FO-77701")).json.total).toBe(1);
});

test("users change their own settings and photo, and nothing else of their record", async () => {
  const { admin, inspector, partner } = examples;
  const path = `user/${inspectorId}/settings`;
  const putPhoto = (client: TestClient, bytes: Uint8Array) =>
    client.send("PUT", `${path}/photo`, bytes, { "content-type": "image/png" });
  // Fetches as the partner, so it also shows that a photo can be seen from another account.
  const fetchPhoto = async (address: string) => (await fetch(address, { headers: partner.identity })).status;
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: "red" } })
    .png()
    .toBuffer();

  const first = (await putPhoto(inspector, picture)).json;
  const photoUrl = (await putPhoto(inspector, picture)).json;
  // The same picture sent twice gets a new address each time, and the earlier address stops
  // working.
  expect([await fetchPhoto(first), await fetchPhoto(photoUrl)]).toEqual([404, 200]);
  // The content type still says PNG, so the refusal must come from the bytes themselves.
  expect((await putPhoto(inspector, Buffer.from("<script>"))).status).toBe(400);
  expect((await putPhoto(admin, picture)).status).toBe(403);
  expect((await admin.get(path)).status).toBe(403);

  const changes = { name: "Trần", decimalSeparator: ",", thousandSeparator: "." };
  // Roles, service level and photo address travel along with the permitted changes. The request
  // succeeds, but they have no effect: the address stays that of the upload, and a new sign-in
  // shows no roles and level 0.
  const sent = { ...changes, roles: ["Admin"], serviceLevel: 1, photoUrl: "data:image/png;base64," };
  expect((await inspector.put(path, sent)).json).toMatchObject({ ...changes, photoUrl });
  const profile = (await inspector.signIn("inspector@vexo.example")).json;
  expect(profile).toMatchObject({ ...changes, roles: [], serviceLevel: 0 });
});

test("a group that an administrator manages is listed for its users, who can't change it or make one", async () => {
  const { admin, inspector } = examples;
  const own = "formGroups/currentUser/manage/";
  const managed = { name: "Managed", isManagedByAdmin: true, userIds: [inspectorId] };
  const { formGroupId } = (await admin.post("formGroups/", managed)).json;
  expect((await inspector.put(own + formGroupId, { name: "Mine" })).status).toBe(403);
  expect((await inspector.delete(own + formGroupId)).status).toBe(403);
  expect((await inspector.get(own)).json).toContainEqual(expect.objectContaining(managed));
  // The inspector sends the very body that the administrator used, and gets a group that is their
  // own, without the other members.
  expect((await inspector.post(own, managed)).json).toMatchObject({ isManagedByAdmin: false, userIds: [] });
  expect((await inspector.post(own, {})).status).toBe(400);
});

test("a user's own group shows on documents, and finds them, for others only once it is public", async () => {
  const { admin, inspector } = examples;
  const own = "formGroups/currentUser/manage/";
  const { formGroupId } = (await inspector.post(own, { name: "Doubtful" })).json;
  const { formId } = (await inspector.post("form/", { templateId, title: "Lot of 1" })).json;
  await inspector.post(`form/${formId}/group/${formGroupId}`);
  // Gives a pair: the groups shown on the document, and how many documents a search by the group
  // finds. The administrator sees the document from the start, but at first neither the group nor
  // a hit.
  const seenBy = async (client: TestClient) => [
    (await client.get(`form/?form=${formId}`)).json.forms[0].formGroupIds,
    (await client.get(`form/?formgroup=${formGroupId}`)).json.total,
  ];
  expect([await seenBy(inspector), await seenBy(admin)]).toEqual([
    [[formGroupId], 1],
    [[], 0],
  ]);
  await inspector.put(own + formGroupId, { isPublic: true });
  expect(await seenBy(admin)).toEqual([[formGroupId], 1]);
});

test("a watchlist rule tells its user of the documents that meet it, and that the user may see", async () => {
  const { admin, inspector, partner } = examples;
  // Met by documents whose `lot` is above 100: 500 and 700 below, but not 50.
  const restrictor = { segments: [{ data: [{ k: "lot", symbol: ">", v: 100 }] }], isValid: true };
  // Rules behind many others are looked at after the answer.
  for (const client of [...Array.from({ length: 20 }, () => partner), admin, admin])
    await client.post("watchlist/rules", { templateId, restrictor });
  expect((await inspector.get("watchlist/rules")).json).toEqual([]);
  expect((await admin.post("watchlist/rules", {})).status).toBe(400);

  for (const lot of [50, 500])
    await inspector.post("form/", { templateId, title: `Lot of ${lot}`, data: [{ k: "lot", v: lot }] });
  // `match` gives null when there is no hit at all, which is what the partner is expected to get.
  const told = async (client: TestClient) => (await client.get("notification/")).text.match(/Lot of \d+/g);
  // Asks repeatedly, as notifications may come after the answer to the POST. The administrator has
  // two equal rules and is still told only once.
  await expect.poll(() => told(admin)).toEqual(["Lot of 500"]);
  // Threads look through long documents.
  const rows = Array.from({ length: 2000 }, (_, row) => ({ k: `rows.${row}.note`, v: row }));
  const data = [{ k: "lot", v: 700 }, ...rows];
  await inspector.post("form/", { templateId, title: "Lot of 700", data });
  await expect.poll(() => told(admin), { timeout: 20_000 }).toEqual(["Lot of 500", "Lot of 700"]);
  // The partner has 20 rules that the documents meet, but isn't told of documents that they may
  // not see.
  expect(await told(partner)).toBeNull();
});
