/*
 * Signs in the example users once and sends their requests to a single test server, checking what
 * administrators, ordinary users and partners may see and change. The tests share that server and
 * its data: what one of them adds, such as a partner or a role, is still there for later ones, so
 * counts depend on their order. Where work goes on after an answer, the tests poll until the
 * result is there. One test sets the clock back and has to restore it for those that follow.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { clock, ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { idToDate } from "../../src/base/values/ids.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

test("an ordinary collection belongs to its tenant and to the roles that look after it", async () => {
  const { admin, inspector, partner } = examples;
  expect((await inspector.post("tag/", { name: "Mine" })).status).toBe(403);
  // The null list comes back as an empty one, and the three members that a tag doesn't have are
  // dropped without an error. A text in place of the list is refused, as the next request shows.
  const sent = { id: "local", dirty: true, name: "Late", templateIds: null, color: "#000" };
  expect(await admin.post("tag/", { ...sent, templateIds: "abc" })).toMatchObject({
    status: 400,
    json: { message: '"templateIds" must be array.' },
  });
  const tag = (await admin.post("tag/", sent)).json;
  expect(tag).toMatchObject({ name: "Late", templateIds: [] });
  for (const unknown of ["id", "dirty", "color"]) expect(tag).not.toHaveProperty(unknown);
  // Only the name is sent, so spreading the old tag checks that the members left out of a change
  // stay as they were.
  expect((await admin.put(`tag/${tag.tagId}`, { name: "Too Late" })).json).toMatchObject({
    ...tag,
    name: "Too Late",
    lastChange: expect.any(String),
  });
  expect((await partner.get("tag/")).json).toEqual([]);
  // The partner gets 404 instead of 403, so the answer doesn't tell that such a tag exists.
  expect((await partner.put(`tag/${tag.tagId}`, { name: "Ours" })).status).toBe(404);
  expect((await admin.delete(`tag/${tag.tagId}`)).status).toBe(200);
});

test("a deleted tag is on no document at once, and leaves the last of many after the answer", async () => {
  const { admin } = examples;
  const { templateId } = (await admin.post("template/", { name: "Tagged", published: true })).json;
  const { tagId } = (await admin.post("tag/", { name: "Everywhere" })).json;
  // There have to be many documents, so that the tag's removal can still be going on when its
  // deletion is answered.
  for (let count = 0; count < 45; count++) await admin.post("form/", { templateId, tags: [tagId] });
  const tagged = async () => (await admin.get(`form/?tag=${tagId}`)).json.forms.length;
  expect(await tagged()).toBe(45);
  await admin.delete(`tag/${tagId}`);
  // This is asked once, straight after the deletion. Each document was given this one tag, so its
  // list of tags would stand in the answer in exactly this form.
  expect((await admin.get(`form/?template=${templateId}`)).text).not.toContain(`["${tagId}"]`);
  await expect.poll(tagged).toBe(0);
});

test("what a user has open is free for others once the user is deleted for good", async () => {
  const { admin, server } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/")).json;
  const { userId = "" } = users.find(({ email }) => email.startsWith("analyst@")) ?? {};
  // The rights are given before the analyst signs in, and let the analyst open the administrator's
  // documents and lock the template below.
  await admin.put(`users/${userId}`, { view: "All", edit: "All", roles: ["TemplateDesign"] });
  const { templateId, lastChange } = (await admin.post("template/", { name: "Open" })).json;
  await admin.post(`template/publish/${templateId}`);
  const analyst = await TestClient.signedIn(server.address, "analyst@vexo.example");
  for (let count = 0; count < 25; count++) {
    const { formId } = (await admin.post("form/", { templateId })).json;
    expect((await analyst.get(`form/${formId}?applyLock=true`)).status).toBe(200);
  }
  expect((await analyst.post(`template/lock/${templateId}?lastChange=${lastChange}`)).status).toBe(200);
  await admin.delete(`users/${userId}`);
  // Counts how often the user's id occurs anywhere in the answer: 25 occurrences split the text
  // into 26 parts, which gives 25.
  const locked = async () => (await admin.get(`form/?template=${templateId}`)).text.split(userId).length - 1;
  await expect.poll(locked).toBe(0);
  // There is no polling here, so the template's lock has to be gone by the time the last document
  // is free.
  expect((await admin.get(`template/lock/${templateId}`)).json).toBe("");
});

test("a tag with dividers isn't for users of other dividers", async () => {
  const { admin, server } = examples;
  const { userId } = (await admin.get("users/")).json.find(({ email }: { email: string }) =>
    email.startsWith("designer@"),
  );
  await admin.put(`users/${userId}`, { divs: ["Europe"] });
  // The two tags differ in nothing but name and divider, so the divider alone decides which of
  // them the designer gets.
  for (const name of ["Europe", "Asia"]) await admin.post("tag/", { name, divs: [name], authorizeAll: true });
  const designer = await TestClient.signedIn(server.address, "designer@vexo.example");
  const { text } = await designer.get("tag/authorized/");
  expect([text.includes("Europe"), text.includes("Asia")]).toEqual([true, false]);
});

test("whoever manages users can't make administrators, and nobody gives away service rights", async () => {
  const { admin, inspector } = examples;
  const users = (await admin.get("users/")).json;
  const { userId } = users.find((user: { email: string }) => user.email === "inspector@vexo.example");
  // The inspector has been signed in since before this, so the new role must take effect in a
  // running session. The answer isn't checked: that the service level had no effect shows in the
  // 403 for "admin/client/" below.
  await admin.put(`users/${userId}`, { roles: ["UserAdmin"], serviceLevel: 9 });
  expect((await inspector.put(`users/${userId}`, { roles: ["UserAdmin", "Admin"] })).status).toBe(403);
  expect((await inspector.get("admin/client/")).status).toBe(403);
  // This is a conflict despite the capital letter, so addresses that differ only in case count as
  // the same.
  expect((await inspector.post("users/", { email: "Admin@vexo.example", name: "Twin" })).status).toBe(409);

  const added = (await inspector.post("users/", { email: "new@vexo.example", name: "New" })).json;
  // A user marked like this is kept but hidden. One was added and one hidden, so the plain list is
  // as long as at the start, and "incldel" brings the hidden one back.
  await admin.put(`users/${added.userId}`, { del: true });
  expect((await admin.get("users/")).json).toHaveLength(users.length);
  expect((await admin.get("users/?incldel=true")).json).toContainEqual(
    expect.objectContaining({ del: true }),
  );
});

test("a new partner can sign in, and is one from then on", async () => {
  const { admin } = examples;
  const user = { email: "boss@trims.example", name: "Huy Vo", roles: ["Admin"] };
  const sent = {
    name: "Mekong Zip & Trim",
    shortName: "Mekong",
    country: "VN",
    category: "supplier",
    users: [user],
  };
  const { clientId } = (await admin.post("partner/", sent)).json;
  expect((await admin.post("partner/", sent)).status).toBe(409);
  expect((await admin.get("account/link/")).json).toContainEqual({ clientId, shortName: "Mekong" });
  const [own] = (await admin.get("partner/tree/")).json.children;
  // The count includes the partner that was just added. A later test adds another one, so it has
  // to stay behind this test.
  expect(own.children).toHaveLength(2);
});

test("saved filters keep their order and count what they find", async () => {
  const { admin } = examples;
  const { json: filter } = await admin.post("userfilter/", {
    name: "None",
    search: "nowhere",
    formgroup: ["x"],
  });
  // Three filters are there already, at 0 to 2, so a new one goes to the end. Moving it to 0
  // pushes the others down by one.
  expect(filter).toMatchObject({ index: 3, formgroup: ["x"] });
  await admin.get(`userfilter/${filter.queryId}/move/?newIndex=0`);
  const { children } = (await admin.get("userfilter/")).json;
  expect(children.map((each: { name: string }) => each.name)).toEqual([
    "None",
    "Rejected",
    "Inspections",
    "Audits",
  ]);
  expect((await admin.get("userfilter/count/")).json).toMatchObject({
    [filter.queryId]: 0,
    [children[1].queryId]: 1,
  });
  await admin.delete(`userfilter/${filter.queryId}`);
  // Deleting the first filter closes the gap: "Rejected" goes from 1 back to 0.
  expect((await admin.get("userfilter/")).json.children[0]).toMatchObject({ name: "Rejected", index: 0 });
});

test("watchers hear of changes until they dismiss them", async () => {
  const { admin, inspector } = examples;
  const [{ templateId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const form = (await inspector.post("form/", { templateId, title: "Watched" })).json;
  // The administrator watches and the inspector makes the change, so the notice goes to somebody
  // other than its cause.
  await admin.put(`form/${form.formId}/watch/`);
  await inspector.put(`form/${form.formId}`, { ...form, data: [{ k: "lot", v: 500 }] });
  const [notice] = (await admin.get("notification/")).json;
  expect(notice).toMatchObject({
    text: "Watched<br>Changed by Minh Tran",
    status: 0,
    formIds: [form.formId],
  });
  await admin.delete(`notification/${notice.notificationId}`);
  expect((await admin.get("notification/")).json).toEqual([]);
  // A device asks with the time of the last change it knows. A dismissed notice has to come back
  // marked as deleted, or the device would go on showing it.
  const since = (await admin.get(`notification/?timestamp=${notice.lastChange}`)).json;
  expect(since).toMatchObject([{ notificationId: notice.notificationId, deleted: true }]);
});

test("watchers hear what a document was tagged, and that it was deleted", async () => {
  const { admin, inspector } = examples;
  const [{ templateId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const { formId } = (await admin.post("form/", { templateId, title: "Judged" })).json;
  await inspector.put(`form/${formId}/watch/`);
  const { tagId } = (await admin.post("tag/", { name: "Doubtful" })).json;
  await admin.put(`form/${formId}/tag/${tagId}`);
  await admin.delete(`form/${formId}/tag/${tagId}`);
  await admin.delete(`form/${formId}`);
  const told = (await inspector.get("notification/")).json.map(({ text }: { text: string }) => text);
  // Sorting makes the comparison independent of the order in which the notices arrived.
  expect(told.filter((text: string) => text.startsWith("Judged")).sort()).toEqual([
    "Judged<br>Deleted by Ingrid Solberg",
    'Judged<br>Tag "Doubtful" removed by Ingrid Solberg',
    'Judged<br>Tagged "Doubtful" by Ingrid Solberg',
  ]);
});

test("devices hear of what changes after the server's clock was set back", async () => {
  const { admin, inspector } = examples;
  const list = (await admin.post("list/", { name: "Timed" })).json;
  const [{ templateId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const relations = `template/${templateId}/merge/settings`;
  const { lastChange } = (await admin.put(relations, { target: 1 })).json;
  const form = (await inspector.post("form/", { templateId, title: "Timed" })).json;
  await admin.put(`form/${form.formId}/watch/`);
  const edited = (await inspector.put(`form/${form.formId}`, { ...form, data: [{ k: "lot", v: 1 }] })).json;
  const [notice] = (await admin.get("notification/")).json;

  // From here on the clock is an hour behind the times that were stamped above. A change stamped
  // with the bare clock time would look older than what devices already have, and they would miss
  // it.
  setClock(new ManualClock(clock.now() - 3_600_000));
  // This also runs when an expectation fails. The tests of ids below compare with the real time
  // and would otherwise be an hour off.
  onTestFinished(() => setClock());
  expect((await admin.put(`list/${list.listId}`, list)).json.lastChange > list.lastChange).toBe(true);
  expect((await admin.put(relations, { target: 0 })).json.lastChange > lastChange).toBe(true);
  await inspector.put(`form/${form.formId}`, { ...edited, data: [{ k: "lot", v: 2 }] });
  // The one notice is that of the second edit. Dismissing the first then counts as a change too,
  // which makes two.
  expect((await admin.get(`notification/?timestamp=${notice.lastChange}`)).json).toHaveLength(1);
  await admin.delete(`notification/${notice.notificationId}`);
  expect((await admin.get(`notification/?timestamp=${notice.lastChange}`)).json).toHaveLength(2);
});

test.each([
  ["users/", { email: "dated@vexo.example", name: "Dated" }, "userId"],
  ["list/", { name: "Dated" }, "listId"],
  ["partner/", { name: "Dated Ltd", shortName: "Dated", codeName: "D1" }, "clientId"],
])(
  "what is added to %s carries its time in its id, also when it was sent twice",
  async (path, sent, idName) => {
    const add = async () =>
      (await examples.admin.send("POST", path, sent, { "idempotency-key": "dated" })).json[idName];
    const id = await add();
    expect(Math.abs(Date.now() - Number(idToDate(id)))).toBeLessThan(60_000);
    expect(await add()).toBe(id);
  },
);

test.each(["users", "users/profile", "tag", "account/role", "taskeventtype"])(
  "a company can have any number of %s: they are sent in portions",
  async (path) => {
    const { json, headers } = await examples.admin.get(path);
    // The length is checked as well, so that an empty list can't pass for one sent in portions.
    expect([json.length > 0, headers.get("transfer-encoding")]).toEqual([true, "chunked"]);
  },
);
