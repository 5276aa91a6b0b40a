/*
 * Tests who may see, create, change and delete documents, templates, roles, tags, workflows and
 * users. One server with signed-in example users serves all tests, which call it over HTTP and
 * compare statuses and listings. Many tests change the inspector's rights and put the earlier ones
 * back at the end, so one that fails midway can disturb those after it. Documents, tags and tasks
 * often stay, which is why totals are mostly narrowed to a template or a search word.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { clock, ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

/**
 * Compares with ===, so members must be plain values: an array would never match. The "!" only
 * quiets the type checker. Some tests rely on getting undefined when nothing matches.
 */
async function find(path: string, members: object) {
  const items: Record<string, never>[] = (await examples.admin.get(path)).json;
  return items.find((item) => Object.entries(members).every(([name, value]) => item[name] === value))!;
}

/**
 * A target that several workflow tests spread into their tasks. The name hides Node's own `global`
 * in this file.
 */
const global = { targetType: "client", targetId: "ALL", triggers: ["edit"] };

test("a role's templates and filter decide which documents its holder finds; the own level goes first", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  // The template is borrowed from an existing document. The new document has lot 7 as well, which
  // sets it apart from the others of that template.
  const [{ templateId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const { formId } = (await admin.post("form/", { templateId, data: [{ k: "lot", v: 7 }] })).json;
  const restrictor = { segments: [{ data: [{ k: "lot", v: 7 }] }], isValid: true };
  const sent = { name: "Sevens", view: "All", templateIds: [templateId], restrictor };
  const { roleId } = (await admin.post("account/role/", sent)).json;
  const total = async () => (await inspector.get("form/")).json.total;

  await admin.put(`users/${userId}`, { userRoleIds: [roleId] });
  expect((await inspector.get("form/")).json.forms).toMatchObject([{ formId, editable: false }]);
  // 403 and not 404: the role lets the inspector see the document, but gives no right to delete
  // it.
  expect((await inspector.delete(`form/${formId}`)).status).toBe(403);
  // A filter marked as invalid is refused while it has segments. Without segments the same mark is
  // accepted, and the role then covers more than one document.
  const rest = { restrictor: { ...restrictor, isValid: false } };
  expect((await admin.put(`account/role/${roleId}`, rest)).status).toBe(400);
  await admin.put(`account/role/${roleId}`, { restrictor: { segments: [], isValid: false } });
  expect(await total()).toBeGreaterThan(1);
  // The user's own view goes before the role's "All", so the document that was just visible can't
  // be found.
  await admin.put(`users/${userId}`, { view: "Permit" });
  expect((await inspector.get(`form/${formId}`)).status).toBe(404);
  // An empty view clears the own level, so that the roles count again in the tests that follow.
  await admin.put(`users/${userId}`, { view: "", userRoleIds });
});

test("a filter names fields that a template has; what it leaves out stays so when the field is taken out", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  const pages = [{ xtype: "page", items: [{ xtype: "textfield", itemId: "_dept", key: "dept" }] }];
  const sent = { name: "Offices", published: true, pages, keyMap: [{ key: "dept", name: "Department" }] };
  const { templateId, lastChange } = (await admin.post("template/", sent)).json;
  const { formId } = (await admin.post("form/", { templateId, data: [{ k: "dept", v: "South" }] })).json;
  // Each key becomes a negated condition in the same segment: filter("dept", "order") gives two
  // conditions, both on the value "South".
  const filter = (...keys: string[]) => ({
    restrictor: { segments: [{ data: keys.map((k) => ({ k, v: "South", negate: true })) }] },
  });
  const role = { name: "North", view: "All" };
  // "Department" is the name that keyMap gives to the key "dept", so the message can point to the
  // key. "Departmet" is neither a key nor a name. The valid "dept" is sent along each time and
  // must not hide the wrong one.
  for (const [key, reason] of [
    ["Department", 'Filters need its key, which is "dept"'],
    ["Departmet", 'No template has a field with the key "Departmet"'],
  ]) {
    const { status, text } = await admin.post("account/role/", { ...role, ...filter("dept", key) });
    expect([status, JSON.parse(text).message]).toEqual([400, expect.stringContaining(reason)]);
  }
  const { roleId } = (await admin.post("account/role/", { ...role, ...filter("dept") })).json;
  await admin.put(`users/${userId}`, { userRoleIds: [roleId] });
  // Takes the field out of the template. The document keeps its value "South", and the next line
  // shows that the role's filter still leaves it out instead of lapsing.
  await admin.put(`template/${templateId}`, { ...sent, pages: [], keyMap: [], lastChange });
  expect((await inspector.get(`form/${formId}`)).status).toBe(404);
  // The role can keep "dept" after the field is gone, so changing another part of its filter isn't
  // blocked by it.
  expect((await admin.put(`account/role/${roleId}`, filter("dept", "order"))).status).toBe(200);
  await admin.put(`users/${userId}`, { userRoleIds });
});

// These zones are 14 hours ahead of UTC and 11 hours behind it. With 25 hours between them they
// never share a date, so the test doesn't depend on the time of day it runs.
test.each(["Pacific/Kiritimati", "Pacific/Pago_Pago"])(
  "what a role's filter calls today is the day of its holder, who is in %s",
  async (timeZone) => {
    const { admin, server } = examples;
    const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
    const { templateId } = (
      await admin.post("template/", { name: "Due", published: true, keyMap: [{ key: "due" }] })
    ).json;
    // The Swedish locale writes dates as year-month-day. The time zone makes it the holder's day
    // and not that of the machine.
    const day = new Date().toLocaleDateString("sv", { timeZone });
    const { formId } = (await admin.post("form/", { templateId, data: [{ k: "due", v: day }] })).json;
    const restrictor = { segments: [{ data: [{ k: "due", v: "NOW()" }] }] };
    const { roleId } = (await admin.post("account/role/", { name: "Due", view: "All", restrictor })).json;
    await admin.put(`users/${userId}`, { userRoleIds: [roleId] });

    // A client of its own, because travelTo changes it and the shared inspector is used by other
    // tests.
    const holder = await TestClient.signedIn(server.address, "inspector@vexo.example");
    // The search and the single document are both asked, since the filter has to give the same
    // answer in each.
    const found = async () => [
      (await holder.get(`form/?template=${templateId}`)).json.total,
      (await holder.get(`form/${formId}`)).status,
    ];
    holder.travelTo(timeZone);
    expect(await found()).toEqual([1, 200]);
    // In the other zone today is another date, so the same document no longer matches NOW().
    holder.travelTo(timeZone === "Pacific/Pago_Pago" ? "Pacific/Kiritimati" : "Pacific/Pago_Pago");
    expect(await found()).toEqual([0, 404]);
    await admin.put(`users/${userId}`, { userRoleIds });
  },
);

test("what a role lets its holder begin today is still taken tomorrow, but can't be begun then", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  const { templateId } = (
    await admin.post("template/", { name: "Daily", published: true, keyMap: [{ key: "due" }] })
  ).json;
  const restrictor = { segments: [{ data: [{ k: "due", v: "NOW()" }] }] };
  const role = { name: "Daily", view: "All", create: "All", edit: "All", restrictor };
  const { roleId } = (await admin.post("account/role/", role)).json;
  await admin.put(`users/${userId}`, { userRoleIds: [roleId] });
  // Taken once, so that the documents' date, the moved clock and the sortDate below all start from
  // the same moment.
  const now = clock.now();
  const sent = { templateId, data: [{ k: "due", v: new Date(now).toLocaleDateString("sv") }] };
  const create = async () => (await admin.post("form/", sent)).json;
  // Made by the administrator, so the inspector's role plays no part yet. All three are due today
  // and match its filter for now.
  const [taken, discarded, left] = [await create(), await create(), await create()];
  // The inspector begins work on two of them by locking them. The third stays unlocked, to show
  // tomorrow that the lock makes the difference.
  for (const { formId } of [taken, discarded]) await inspector.get(`form/${formId}?applyLock=true`);

  // A day later NOW() has moved on, and the role no longer covers documents that are due on the
  // first day.
  setClock(new ManualClock(now + 24 * 3600 * 1000));
  // The sortDate tells that this document was begun while the role still allowed it. `sent` has
  // the same data without it, and is refused.
  const begun = { ...sent, sortDate: new Date(now).toISOString() };
  const copy = { ...taken, id: "taken", sentAt: 1 };
  // The calls are awaited from top to bottom, so the second put of the copy really comes after the
  // first, and must be answered like it.
  const answers = [
    await inspector.post("form/", begun),
    await inspector.put(`form/${taken.formId}`, copy),
    await inspector.put(`form/${taken.formId}`, copy), // the answer got lost
    await inspector.delete(`form/${discarded.formId}/lock`),
    await inspector.post("form/", sent),
    await inspector.put(`form/${left.formId}`, left),
  ];
  // Set back before the comparison, so that a failure there doesn't leave the later tests a day
  // ahead.
  setClock();
  // The document begun yesterday, the locked one, its repetition and the release of a lock are
  // taken. A document begun now gets 403, and the one that was never locked is out of sight with
  // 404.
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200, 200, 403, 404]);
  await admin.put(`users/${userId}`, { userRoleIds });
});

test("a user's dividers keep them out of other dividers, and a filter knows a tag by its name", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  const [{ templateId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const { tagId } = (await admin.post("tag/", { name: "Secret" })).json;
  // One document in North, one in South, and one with the tag but no dividers. The word "divided"
  // lets the searches below count just these.
  for (const members of [{ divs: ["North"] }, { divs: ["South"] }, { tags: [tagId] }])
    await admin.post("form/", { templateId, data: [{ k: "x", v: "divided" }], ...members });
  const total = async () => (await inspector.get("form/?search=divided")).json.total;
  expect(await total()).toBe(3);

  await admin.put(`users/${userId}`, { divs: ["North"] });
  // The document in North and the one without dividers remain: dividers keep out only documents
  // that have other ones.
  expect(await total()).toBe(2);
  expect((await inspector.post("form/", { templateId, divs: ["South"] })).status).toBe(403);
  // The document holds the tag's id, while the filter gives its name, so the server has to match
  // the two. Negated, it takes away the tagged document, and of the two only the one in North is
  // left.
  const restrictor = { segments: [{ data: [{ k: "$tag", v: "Secret", negate: true }] }] };
  const { roleId } = (await admin.post("account/role/", { name: "Open", view: "All", restrictor })).json;
  await admin.put(`users/${userId}`, { userRoleIds: [roleId] });
  expect(await total()).toBe(1);
  await admin.put(`users/${userId}`, { divs: [], userRoleIds });
});

test("a role with dividers covers the documents of the templates in them, unless they have their own", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  const template = (await admin.post("template/", { name: "Northern", pages: [], divs: ["North"] })).json;
  const { templateId } = template;
  // The role's dividers limit both seeing and creating, so the inspector can make a document only
  // where North applies.
  const role = { name: "North", view: "All", create: "All", divs: ["North"] };
  const { roleId } = (await admin.post("account/role/", role)).json;
  await admin.put(`users/${userId}`, { userRoleIds: [roleId] });

  // No dividers are sent, so those of the template decide, and the role covers the new document.
  const made = await inspector.post("form/", { templateId });
  expect(made.status).toBe(200);
  // Its own South goes before the template's North. The role doesn't cover it, so it is missing
  // from the list and can't be opened either.
  const southern = (await admin.post("form/", { templateId, divs: ["South"] })).json;
  const { forms } = (await inspector.get(`form/?template=${templateId}`)).json;
  expect(forms).toMatchObject([{ formId: made.json.formId }]);
  expect((await inspector.get(`form/${southern.formId}`)).status).toBe(404);
  await admin.put(`users/${userId}`, { userRoleIds });
});

test("whoever sees a document gets its template, lists and tags, whatever their own dividers", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  // Template, list and tag all lie in South, so none of them is open to the inspector while their
  // divider is North.
  const inSouth = { name: "Southern", divs: ["South"], published: true, pages: [] };
  const { listId } = (await admin.post("list/", { ...inSouth, items: [] })).json;
  const { tagId } = (await admin.post("tag/", { ...inSouth, authorizeAll: true })).json;
  const { templateId } = (await admin.post("template/", inSouth)).json;
  // Asks for the three in the way each is served. A list can be in the answer and still be marked
  // hidden, so finding its id there isn't enough.
  const seen = async () => {
    const lists = (await inspector.post("list/sync/", { timestamps: {}, limit: false })).json;
    const tags = (await inspector.get(`tag/authorized/?template=${templateId}`)).json;
    return {
      template: (await inspector.get(`template/${templateId}`)).status === 200,
      list: lists.some((list: { listId: string; hidden: boolean }) => list.listId === listId && !list.hidden),
      tag: tags.some((tag: { tagId: string }) => tag.tagId === tagId),
    };
  };

  await admin.put(`users/${userId}`, { divs: ["North"] });
  expect(await seen()).toEqual({ template: false, list: false, tag: false });
  const { formId } = (await admin.post("form/", { templateId })).json;
  // The right to see one document is enough to get its template. The list and the tag stay out of
  // reach, as the document names neither.
  await admin.put(`form/${formId}/authorizations/${userId}`, { view: true });
  expect(await seen()).toEqual({ template: true, list: false, tag: false });
  await admin.delete(`form/${formId}/authorizations/${userId}`);
  // With the authorization gone, a document in the inspector's own divider opens the template just
  // as well.
  await admin.post("form/", { templateId, divs: ["North"] });
  expect(await seen()).toEqual({ template: true, list: false, tag: false });

  const { roleId } = (await admin.post("account/role/", { name: "South", view: "All", divs: ["South"] }))
    .json;
  // The role is added to the earlier ones, and the user's own divider stays North. The role's
  // South alone now opens all three.
  await admin.put(`users/${userId}`, { userRoleIds: [...userRoleIds, roleId] });
  expect(await seen()).toEqual({ template: true, list: true, tag: true });
  await admin.put(`users/${userId}`, { divs: [], userRoleIds });
});

test("templates of which a user can't create documents are marked as such, for that user only", async () => {
  const { admin, inspector } = examples;
  const { userId, userRoleIds } = await find("users/", { email: "inspector@vexo.example" });
  const northern = { name: "New", published: true, pages: [], divs: ["North"] };
  const { templateId } = (await admin.post("template/", northern)).json;
  // Checks that three answers agree: the mark in the list, the mark on the template itself, and
  // what happens on a real attempt. When creation is allowed, each call leaves a new document
  // behind.
  const offered = async (client: TestClient) => {
    const listed: { templateId: string; readOnly: boolean }[] = (await client.get("template/status/")).json;
    const { readOnly } = listed.find((template) => template.templateId === templateId)!;
    expect((await client.get(`template/${templateId}`)).json.readOnly).toBe(readOnly);
    expect((await client.post("form/", { templateId })).status).toBe(readOnly ? 403 : 200);
    return !readOnly;
  };
  const role = { name: "Creator", view: "All", create: "All" };
  const addRole = async (members: object) =>
    (await admin.post("account/role/", { ...role, ...members })).json.roleId;
  // The template lies in North. A role for South therefore gives nothing, while one for North, or
  // one that names the template, does. The user's own "All" suffices without any role. The roles
  // are created while this array is built, before the first case runs.
  const cases = [
    [{ userRoleIds }, true],
    [{ userRoleIds: [] }, false],
    [{ userRoleIds: [], create: "All" }, true],
    [{ userRoleIds: [await addRole({ divs: ["South"] })] }, false],
    [{ userRoleIds: [await addRole({ divs: ["North"] })] }, true],
    [{ userRoleIds: [await addRole({ templateIds: [templateId] })] }, true],
  ] as const;
  for (const [rights, expected] of cases) {
    // The empty `create` comes first, so that the "All" of the third case doesn't last into the
    // fourth, while a case that has its own value still overrides it.
    await admin.put(`users/${userId}`, { create: "", ...rights });
    expect(await offered(inspector), JSON.stringify(rights)).toBe(expected);
  }
  await admin.put(`users/${userId}`, { create: "", userRoleIds });
  expect(await offered(admin)).toBe(true);
});

test("the documents of a user who is deleted for good have no owner any more, but still say who made them", async () => {
  const { admin, inspector, server } = examples;
  const analyst = await TestClient.signedIn(server.address, "analyst@vexo.example");
  const { templateId } = (await admin.post("template/", { name: "Left", pages: [] })).json;
  // With the one made next there are 26 documents, the number that has to lose its owner below.
  for (let count = 0; count < 25; count++) await analyst.post("form/", { templateId });
  const { formId } = (await analyst.post("form/", { templateId })).json;
  const { userId } = await find("users/", { email: "inspector@vexo.example" });
  // This view finds only documents without an owner. The count is 0 while the analyst exists, so
  // the later 26 come from the deletion alone.
  await admin.put(`users/${userId}`, { view: "Ownerless" });
  const found = async () => (await inspector.get(`form/?template=${templateId}`)).json.total;
  expect(await found()).toBe(0);
  const { userId: analystId, email } = await find("users/", { email: "analyst@vexo.example" });
  await admin.delete(`users/${analystId}`);
  // The search is repeated until the number fits, as the documents needn't all have lost their
  // owner when the deletion is answered.
  await expect.poll(found).toBe(26);
  expect((await admin.get(`form/${formId}/history`)).text).toContain("Katrin Böhm");
  // Devices offer her unsent work to whoever has her address, not to whoever enters it as their own.
  const { userId: adminId } = await find("users/", { email: "admin@vexo.example" });
  expect((await admin.put(`users/${adminId}`, { email })).status).toBe(200);
  // A new client signs in, so that the shared administrator's session stays as it is. The empty
  // formerIds show that the address alone doesn't link this user to the deleted one.
  const profile = (await new TestClient(admin.address).signIn(email)).json;
  expect([profile.email, profile.formerIds]).toEqual([email, []]);
  // The address must be free again before the next line makes a new user with it. That user gets a
  // new id in spite of the same address.
  await admin.put(`users/${adminId}`, { email: "admin@vexo.example" });
  expect((await admin.post("users/", { email })).json.userId).not.toBe(analystId);
  await admin.put(`users/${userId}`, { view: "" });
});

test("what is deleted leaves everything that names it", async () => {
  const { admin } = examples;
  // Builds a chain: the user names the role, the tag names both, and the task names the tag.
  // Deleting in the same order leaves at each step something that still has to let go of the
  // deleted id.
  const { roleId } = (await admin.post("account/role/", { name: "Going" })).json;
  const { userId } = (
    await admin.post("users/", { email: "go@vexo.example", name: "Go", userRoleIds: [roleId] })
  ).json;
  const { tagId } = (
    await admin.post("tag/", { name: "Going", userRoleIds: [roleId], authorizations: [userId] })
  ).json;
  const { taskId } = (await admin.post("task/tag/", { ...global, tagIds: [tagId] })).json;
  // This task has the tag as its target, while the one above only lists it. When the tag goes,
  // this one disappears and the other stays with an empty tagIds.
  await admin.post("task/watchlist/", { targetType: "tag", targetId: tagId, triggers: ["tag"] });

  await admin.delete(`account/role/${roleId}`);
  expect(await find("users/", { userId })).toMatchObject({ userRoleIds: [] });
  await admin.delete(`users/${userId}`);
  expect(await find("users/?incldel=true", { userId })).toBeUndefined();
  expect(await find("tag/", { tagId })).toMatchObject({ userRoleIds: [], authorizations: [] });
  await admin.delete(`tag/${tagId}`);
  expect(await find("task/tag/", { taskId })).toMatchObject({ tagIds: [] });
  expect((await admin.get("task/watchlist/?targetType=tag")).json).toEqual([]);
});

test("a user signs in with the corrected address, can be marked and recovered, and can't delete themselves or stop being an administrator", async () => {
  const { admin } = examples;
  const { userId } = await find("users/", { email: "designer@vexo.example" });
  // Corrects the address and marks the user as deleted in one request. The sign-in further down
  // shows that the new address outlived the mark.
  await admin.put(`users/${userId}`, { email: "clara@vexo.example", del: true });
  // The profiles leave out a user who is marked, until `del` is taken back.
  expect(await find("users/profile/", { userId })).toBeUndefined();
  await admin.put(`users/${userId}`, { del: false });
  await TestClient.signedIn(examples.server.address, "clara@vexo.example");
  expect((await admin.put(`users/${userId}`, { email: "clara" })).status).toBe(400);
  const own = await find("users/", { email: "admin@vexo.example" });
  expect((await admin.delete(`users/${own.userId}`)).status).toBe(403);
  // The new roles would replace the present ones and hold no administrator role, so the
  // administrator can't demote themselves.
  expect((await admin.put(`users/${own.userId}`, { roles: ["UserAdmin"] })).status).toBe(403);
});

test("what a partner has shared can't be changed, and no workflow names what is another company's", async () => {
  const { admin, partner } = examples;
  // Both are in the administrator's lists, so the refusals below are about changing and naming
  // them, not about finding them.
  const { tagId } = await find("tag/", { name: "Ready To Ship" });
  const { roleId } = await find("account/role/", { name: "Lotus Line Auditor" });
  // The first request also tries to clear the member syncInjectOriginId, and is refused all the
  // same. In the last two the partner names these ids in workflows of its own. They can run at
  // once, as none may change anything.
  const answers = await Promise.all([
    admin.put(`tag/${tagId}`, { name: "Ours", syncInjectOriginId: null }),
    admin.put(`account/role/${roleId}`, { view: "All" }),
    partner.post("task/email/", { targetType: "tag", targetId: tagId }),
    partner.post("task/email/", { ...global, userRoleIds: [roleId] }),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
});

test("a workflow's secrets come back masked, and a mask means the stored one wherever it stands", async () => {
  const { admin } = examples;
  // The second credential ends in a star itself, so a real value can look partly like a mask.
  const secrets = { headers: ["Authorization: hush", "Key: hush"], credentials: ["hush", "hush*"] };
  const { json } = await admin.post("task/http/", { ...global, url: "https://erp.example", ...secrets });
  expect(JSON.stringify(json)).not.toMatch(/hush|secrets/);
  // The second header's mask moves to the first place and must still mean the stored second
  // header. The first header isn't sent and goes, and "New: hush" is stored and comes back masked.
  const changes = { headers: [json.headers[1], "New: hush"], credentials: ["*****", "*"] };
  expect((await admin.put(`task/http/${json.taskId}`, changes)).json).toMatchObject({
    headers: [json.headers[1], expect.stringMatching(/^\w+\*{5}$/)],
    credentials: json.credentials,
  });
  // One character more or less makes it no mask the server knows. It is refused, or the damaged
  // mask would be stored in place of the secret.
  for (const changed of [`${json.headers[1]}x`, json.headers[1].slice(0, -1)])
    expect((await admin.put(`task/http/${json.taskId}`, { headers: [changed] })).status).toBe(400);
  const many = Array(51).fill("Key: hush");
  expect((await admin.put(`task/http/${json.taskId}`, { headers: many })).status).toBe(400);
  // changedFrom tells which list the client started from. Stored are Key and New. The client went
  // from Key to Key and Again, so only Again is added and New stays, which makes three. Sending
  // the same once more still gives three.
  const added = { headers: [json.headers[1], "Again: hush"], changedFrom: { headers: [json.headers[1]] } };
  for (const _attempt of ["whose answer was lost", "after it"])
    expect((await admin.put(`task/http/${json.taskId}`, added)).json.headers).toHaveLength(3);
  expect((await admin.get("task/http/?targetType=client")).json).toHaveLength(1);
  expect((await admin.get("task/http/?targetType=template")).json).toEqual([]);
});

test("colleagues are told who works for the company, also for a second one, and who has rights of their own", async () => {
  const { server } = examples;
  // Signs in anew, since the switch of company below would otherwise move the administrator that
  // the other tests share.
  const admin = await TestClient.signedIn(server.address);
  const profileOf = async (email: string) =>
    (await admin.get("users/profile")).json.find((profile: { email?: string }) => profile.email === email);
  const { userId, canView } = await profileOf("inspector@vexo.example");
  await admin.put(`users/${userId}`, { view: "All" });
  const rights = await profileOf("inspector@vexo.example");
  // canView is false at first although the inspector has roles, and turns true with a view of
  // their own. canEdit stays false, as only `view` was set.
  expect([canView, rights.canView, rights.canEdit]).toEqual([false, true, false]);

  const { tenantId, tenants } = (await admin.signIn("admin@vexo.example")).json;
  // Picks the company the administrator isn't signed in to, whatever the order of the list.
  const second = tenants.find((tenant: { tenantId: string }) => tenant.tenantId !== tenantId);
  await admin.post("account/switch", { tenantId: second.tenantId });
  expect(await profileOf("admin@vexo.example")).toMatchObject({ tenantId: second.tenantId });
});

test("only service staff export the users, and no name runs as a formula", async () => {
  const { admin, server } = examples;
  // A spreadsheet would show this name as 2.
  await admin.post("users/", { email: "sum@vexo.example", name: "=1+1" });
  // An administrator's rights don't suffice for the export.
  expect((await admin.get("users/csv")).status).toBe(403);
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  // The apostrophe in front makes a spreadsheet take the cell as text. The commas show that it is
  // part of the name's own cell.
  expect((await service.get("users/csv")).text).toContain("sum@vexo.example,'=1+1,");
});
