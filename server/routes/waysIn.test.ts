/*
 * Tries over HTTP what partners, colleagues and strangers must not reach, and beside it what has
 * to go on working. Before each test signInExamples provides a server with example data and
 * clients that are signed in; all tests reach them through the shared variable examples. Helpers
 * turn the names of example records into ids, and read the mails that the server leaves in its
 * outbox folder, so that links can be followed as their receivers would. Within a test the order
 * of requests matters, since most refusals depend on what was set up before.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { DEMO_PASSWORD, startTestServer, TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeEach(async () => {
  examples = await signInExamples();
});
// The server is looked up when the test is over, so one that a test has put in place of the first
// is the one that gets ended.
afterEach(() => examples.server.end());

/**
 * The first record of that name wins. If there is none, the lookup throws here, so a renamed
 * example shows up at once and not as a puzzling status later.
 */
async function idOf(client: TestClient, path: string, idName: string, name: string): Promise<string> {
  const all: Record<string, string>[] = (await client.get(path)).json;
  return all.find((each) => each.name === name)![idName];
}

/**
 * The search only yields the id of the first hit. The document is then fetched by itself, since
 * the tests need its files, template and data.
 */
async function documentWith(client: TestClient, search: string) {
  const [{ formId }] = (await client.get(`form/?search=${search}`)).json.forms;
  return (await client.get(`form/${formId}`)).json;
}

async function mailsTo(email: string): Promise<string[]> {
  const outbox = join(examples.server.dataFolder, "outbox");
  // The names come in the order of the folder, which need not be the order in which the mails were
  // sent.
  const names = await readdir(outbox);
  const mails = await Promise.all(names.map((name) => readFile(join(outbox, name), "utf8")));
  return mails.filter((mail) => mail.startsWith(`To: ${email}`));
}

/** What the links say that were mailed to an address. */
async function linksTo(email: string): Promise<Record<string, string>[]> {
  // At most one link is taken from each mail, and a mail without a link drops out through the
  // empty list. The result holds the link's parameters, such as userId and token, ready to be sent
  // back with a password.
  return (await mailsTo(email))
    .flatMap((mail) => /http\S+userId\S+/.exec(mail) ?? [])
    .map((link) => Object.fromEntries(new URL(link).searchParams));
}

test("a partner gets no account in the company, and nothing by naming its ids", async () => {
  const { admin, partner } = examples;
  // The ids are gathered with the administrator's client, so they are real ones: the refusals
  // below can't come from ids that don't exist.
  const { tenantId, tenants } = (await admin.signIn("admin@vexo.example")).json;
  const audit = await documentWith(admin, "tidy factory");
  const [{ fileId }] = audit.files;
  const { listId } = (await admin.post("list/", { name: "Prices" })).json;
  const roleId = await idOf(admin, "account/role/", "roleId", "Quality Manager");
  const stranger = (await admin.post("partner/", { name: "Stranger" })).json.clientId;
  const mergeSettings = { action: 4, target: 3 };
  const { templateId } = (await partner.post("template/", { name: "Own", mergeSettings })).json;
  // Naming the other company's document as a parent isn't refused. The parent is silently left
  // out, which the empty list shows.
  const own = (await partner.post("form/", { templateId, parentIds: [audit.formId] })).json;
  expect(own.parentIds).toEqual([]);

  const users = [{ email: "spy@partner.example", roles: ["Admin"] }];
  const merge = { formIds: [own.formId], templateId };
  // Each row holds path, body and expected status. The company that the partner has no tie with is
  // answered with 404, as if there were none, while ids of the connected company are mostly met
  // with 403.
  const attempts: [string, object, number][] = [
    ["partner/", { existingTenantId: tenantId, users }, 403],
    ["partner/", { existingTenantId: stranger }, 404],
    ["form/", { templateId, files: [{ key: "x", fileId }] }, 403],
    ["template/", { files: [{ key: "x", fileId }] }, 403],
    ["template/", { attachments: [{ attachmentId: "a", fileId }] }, 403],
    ["template/", { lists: [{ key: "x", listId }] }, 403],
    ["form/merge/", { ...merge, syncTo: [stranger] }, 403],
    ["form/merge/", { ...merge, syncTo: [tenants[1].tenantId] }, 403],
    ["form/merge/", { ...merge, templateId: audit.templateId }, 400],
    ["users/", { email: "new@partner.example", userRoleIds: [roleId] }, 403],
    ["tag/", { templateIds: [audit.templateId] }, 403],
  ];
  // Path and body serve as the message, so a failure tells which of the rows went wrong.
  for (const [path, body, status] of attempts)
    expect((await partner.post(path, body)).status, path + JSON.stringify(body)).toBe(status);
  // What is refused when a document is created must be refused for a change, too, so the same
  // files are tried on the partner's own document.
  expect((await partner.put(`form/${own.formId}`, { ...own, files: audit.files })).status).toBe(403);
  // A refused merge leaves nothing of what it had begun.
  expect((await partner.get(`form/?template=${templateId}`)).json.total).toBe(1);
});

test("nobody changes the sign-in of, or hands out, more than they hold", async () => {
  const { admin, inspector } = examples;
  const pathOf = async (name: string) => `users/${await idOf(admin, "users/", "userId", name)}`;
  const own = await pathOf("Minh Tran");
  // Without this right each attempt of the inspector would be refused for lack of it, and the rows
  // below would prove nothing about the limits they are meant for.
  await admin.put(own, { roles: ["UserAdmin"] });
  const manager = await idOf(admin, "account/role/", "roleId", "Quality Manager");
  const ownRole = await idOf(admin, "account/role/", "roleId", "Inspector");

  const email = "spy@vexo.example";
  // The first three go for somebody else's account, by changing its address or deleting it. The
  // other four raise the inspector's own rights: by an admin role, by a further user role, by a
  // level, and by a level in a role.
  const attempts: [TestClient, string, object][] = [
    [inspector, await pathOf("Ingrid Solberg"), { email }],
    [inspector, await pathOf("Ingrid Solberg"), { del: true }],
    [admin, await pathOf("Vexo Service"), { email }],
    [inspector, own, { roles: ["UserAdmin", "TemplateDesign"] }],
    [inspector, own, { userRoleIds: [manager] }],
    [inspector, own, { edit: "All" }],
    [inspector, `account/role/${ownRole}`, { edit: "All" }],
  ];
  for (const [client, path, body] of attempts)
    expect((await client.put(path, body)).status, JSON.stringify(body)).toBe(403);
  // The same colleague whose address couldn't be changed can be given a title, so it is the kind
  // of change that was refused above and not the person. Handing out a role that the inspector
  // holds is allowed as well.
  expect((await inspector.put(await pathOf("Ingrid Solberg"), { title: "Chief" })).status).toBe(200);
  expect((await inspector.post("users/", { email, userRoleIds: [ownRole] })).status).toBe(200);
});

test("whoever manages users corrects a colleague's address only where that opens nothing that they may not read", async () => {
  const { admin, inspector } = examples;
  const own = `users/${await idOf(admin, "users/", "userId", "Minh Tran")}`;
  const [{ formId }] = (await admin.get("form/?search=FO-10231")).json.forms;
  const { tenantId } = (await admin.signIn("admin@vexo.example")).json;
  const add = async (name: string) =>
    (await admin.post("users/", { email: `${name}@vexo.example`, view: "Permit" })).json.userId;
  // Three accounts that differ in what they would open: one has nothing further, one is granted a
  // single document, and one takes part in a private chat.
  const [plain, given, talking] = [await add("plain"), await add("given"), await add("talking")];
  await admin.put(`form/${formId}/authorizations/${given}`, { view: true });
  await admin.post("chat/channels/private", { members: [{ tenantId, memberId: talking }] });

  // Gives the inspector a level, then tries a new address on all three accounts. The level is part
  // of the address, so the second round really changes it again. Promise.all keeps the order, so
  // the statuses stand for plain, given and talking.
  const correct = async (view: string) => {
    await admin.put(own, { roles: ["UserAdmin"], userRoleIds: [], view });
    const answers = [plain, given, talking].map((userId) =>
      inspector.put(`users/${userId}`, { email: `${userId}${view}@vexo.example` }),
    );
    return (await Promise.all(answers)).map(({ status }) => status);
  };
  // With "Own" the granted document is beyond the inspector, so only the plain account may be
  // corrected. "All" covers that document, but no level opens a private chat, and the last account
  // stays refused.
  expect([await correct("Own"), await correct("All")]).toEqual([
    [200, 403, 403],
    [200, 200, 403],
  ]);
});

test("whoever manages users gets no further by their own levels, roles and dividers, nor by those of others", async () => {
  const { admin, inspector, inspectorRole } = examples;
  const own = `users/${await idOf(admin, "users/", "userId", "Minh Tran")}`;
  const role = (members: object) => admin.post("account/role/", { name: "Role", ...members });
  const { roleId: northern } = (await role({ view: "All", divs: ["North"] })).json;
  const { roleId: southern } = (await role({ divs: ["South"] })).json;
  // None of these roles has a level of its own. The approver's is named by a tag and the board's
  // by a private chat, so holding one of them still opens something.
  const [plain, approver, board] = [await role({}), await role({}), await role({})].map(
    ({ json }) => json.roleId,
  );
  await admin.post("tag/", { name: "Final", userRoleIds: [approver] });
  await admin.post("chat/channels/private", { members: [], memberRoleIds: [board] });
  const userRoleIds = [inspectorRole.roleId];
  await admin.post("users/", { email: "colleague@vexo.example", userRoleIds });
  // This user ties the plain role to the divider "North": a change to that role reaches somebody
  // whom the inspector may not be able to match.
  const northerner = { email: "north@vexo.example", view: "All", divs: ["North"], userRoleIds: [plain] };
  await admin.post("users/", northerner);
  const total = async () => (await inspector.get("form/")).json.total;
  // Builds a restriction with a single condition on one field. Fields that are hidden from
  // inspectors must not be usable in it, as the number of hits would give their values away.
  const conditionOn = (k: string) => ({ segments: [{ data: [{ k, v: 1, symbol: ">" }] }] });

  await admin.put(own, { roles: ["UserAdmin"], view: "Own", userRoleIds });
  // The number of documents that the inspector sees with "Own" is the measure: the same request at
  // the end must give the same number.
  const few = await total();
  const email = "second@vexo.example";
  // Each row builds on those before it: the administrator's change touches only the members it
  // names, so {} leaves the rights as they are. The two rows after the divider "North" is set
  // still run with it. Moving or removing a row changes what the later ones test.
  const attempts: { rights: object; refused: [string, string, object] }[] = [
    { rights: { view: "Own" }, refused: ["PUT", own, { view: "" }] },
    { rights: { view: "Own" }, refused: ["POST", "users/", { email, userRoleIds }] },
    { rights: { view: "Own" }, refused: ["PUT", `account/role/${plain}`, { divs: ["South"] }] },
    {
      rights: { view: "", divs: ["North"] },
      refused: ["POST", "account/role/", { name: "New", divs: ["South"] }],
    },
    { rights: {}, refused: ["PUT", own, { userRoleIds: [...userRoleIds, southern] }] },
    { rights: {}, refused: ["PUT", own, { divs: [] }] },
    // A colleague without dividers holds this role, too.
    { rights: { edit: "All" }, refused: ["PUT", `account/role/${inspectorRole.roleId}`, { edit: "All" }] },
    {
      rights: { edit: "", divs: [], userRoleIds: [northern] },
      refused: ["PUT", `account/role/${northern}`, { divs: [] }],
    },
    // What a restriction hides from inspectors.
    { rights: { view: "All", userRoleIds }, refused: ["PUT", own, { userRoleIds: [] }] },
    {
      rights: {},
      refused: ["POST", "account/role/", { name: "Guess", view: "Own", restrictor: conditionOn("terms") }],
    },
    { rights: {}, refused: ["PUT", own, { userRoleIds: [...userRoleIds, approver] }] },
    { rights: {}, refused: ["PUT", own, { userRoleIds: [...userRoleIds, board] }] },
  ];
  for (const { rights, refused } of attempts) {
    // The administrator's change has to succeed first. Otherwise the refusal in the next line
    // would belong to the rights of the row before.
    expect((await admin.put(own, rights)).status).toBe(200);
    expect((await inspector.send(...refused)).status, JSON.stringify(refused)).toBe(403);
  }
  // Differs from the refused restriction on "terms" only in its field, which inspectors can see.
  // So it was the hidden field that was refused above.
  const open = { name: "Guess", view: "Own", restrictor: conditionOn("next") };
  expect((await inspector.post("account/role/", open)).status).toBe(200);
  await admin.put(own, { view: "Own" });
  expect(await total()).toBe(few);
  // The same request without a view was refused in the second row. With "Own", which the inspector
  // holds, it passes.
  expect((await inspector.post("users/", { email, view: "Own", userRoleIds })).status).toBe(200);
  // What the colleague can do already isn't handed out.
  await admin.put(`account/role/${plain}`, { view: "All", divs: ["South"] });
  expect((await inspector.put(`account/role/${plain}`, { view: "Own" })).status).toBe(200);
});

test("an interrupted connection shares nothing, and a closed company signs in no more and gets nothing", async () => {
  const { admin, partner, server } = examples;
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  // Fetched while the connection still stands, since the partner couldn't find the document
  // afterwards.
  const { formId, files } = await documentWith(partner, "FO-10244");
  const [{ clientId }] = (await admin.get("account/link/")).json;

  // From here on the shared document, its file, the search and the template list must all act as
  // if nothing had ever been shared: 404 and empty answers, not 403.
  await service.put(`partner/${clientId}`, { connectionDisabled: true });
  expect((await partner.get(`form/${formId}`)).status).toBe(404);
  expect((await partner.get(`file/${files[0].fileId}`)).status).toBe(404);
  expect((await partner.get("form/?search=FO-10244")).json.total).toBe(0);
  expect((await partner.get("template/status/")).json).toEqual([]);

  // Closing the company ends the session that is already open, which the 401 shows, as well as any
  // new sign-in.
  await service.delete(`admin/client/${clientId}`);
  expect((await partner.get("form/")).status).toBe(401);
  expect((await partner.signIn("admin@partner.example")).json.message).toContain("closed");
  // The connection is restored first, so that what follows can only come from the closed account.
  await service.put(`partner/${clientId}`, { connectionDisabled: false });
  const { templateId } = (await admin.get(`form/${formId}`)).json;
  const own = (await admin.post("form/", { templateId })).json.formId;
  expect((await admin.put(`form/${own}/sync/${clientId}`)).json.message).toContain("closed");
  const targets: { tenantId: string }[] = (await admin.get(`template/${templateId}/sync/`)).json;
  expect(targets.map(({ tenantId }) => tenantId)).not.toContain(clientId);
});

test("whose company's account was closed can begin elsewhere, and is back once it is open again", async () => {
  const { admin, partner, server } = examples;
  const email = "admin@partner.example";
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  const { userId: former, tenantId } = (await partner.signIn(email)).json;
  const setClosed = (disabled: boolean) => service.put(`admin/client/${tenantId}`, { disabled });
  // While the partner's company is open, its account holds the address. The same request succeeds
  // once that company is closed.
  expect((await admin.post("users/", { email })).status).toBe(409);
  await setClosed(true);
  const { userId } = (await admin.post("users/", { email })).json;

  const [link] = await linksTo(email);
  const setPassword = (password: string) =>
    partner.post("account/setpassword/", { ...link, password, agreeTCs: "on" });
  // Both accounts now have the same password, so it can't tell them apart. Which one a sign-in
  // reaches depends only on whether the former company is closed.
  await setPassword("correct horse"); // the former one
  expect((await partner.signIn(email)).json.userId).toBe(userId);
  await setClosed(false);
  expect((await partner.signIn(email)).json.userId).toBe(former);
});

test("a tag's lock holds for whoever has the document already, and taking one needs the token", async () => {
  const { admin, inspector } = examples;
  const { formId } = await documentWith(inspector, "open seam");
  const take = `form/${formId}/?applyLock=true`;
  // Though it is a GET, this request takes a lock and so changes something. With an emptied token
  // header it must be refused like any other change.
  expect((await inspector.send("GET", take, undefined, { "x-xsrf-token": "" })).status).toBe(403);
  // The inspector holds the document before the tag is set. The 423 after that shows that the
  // tag's lock counts more than having taken the document earlier.
  const taken = (await inspector.get(take)).json;
  await admin.put(`form/${formId}/tag/${await idOf(admin, "tag/", "tagId", "Approved")}`);
  expect((await inspector.put(`form/${formId}`, taken)).status).toBe(423);
});

test("a lock is neither pushed out by another tag, nor shaken off by replacing or deleting the document", async () => {
  const { admin, inspector } = examples;
  const { templateId } = await documentWith(inspector, "open seam");
  const { formId } = (await inspector.post("form/", { templateId })).json;
  const tagPath = async (name: string) => `form/${formId}/tag/${await idOf(admin, "tag/", "tagId", name)}`;
  await admin.put(await tagPath("Approved"));

  // Setting another tag would replace the one that locks, so it is refused with the name of the
  // tag in the way.
  expect(await inspector.put(await tagPath("In Review"))).toMatchObject({
    status: 409,
    json: { message: expect.stringContaining('the document has "Approved"') },
  });
  expect((await inspector.delete(`form/${formId}`)).status).toBe(423);
  // The status of this request isn't looked at. What counts is the next line: the document is
  // still there and still locked.
  await inspector.post("form/", { templateId, replaceFormIds: [formId] });
  expect((await inspector.get(`form/${formId}`)).json.editable).toBe(false);
  // The administrator may do what the inspector couldn't, so the tag and its path were valid, and
  // the refusal was about rights.
  expect((await admin.put(await tagPath("In Review"))).status).toBe(200);
});

test("a partner neither changes nor adds to the owner's tags, lock and grants, nor learns of other partners", async () => {
  const { admin, partner } = examples;
  const { templateId } = await documentWith(admin, "open seam");
  const rejected = await idOf(admin, "tag/", "tagId", "Rejected");
  const { formId } = (await admin.post("form/", { templateId, tags: [rejected] })).json;
  const path = `form/${formId}`;
  const grant = `${path}/authorizations/${await idOf(admin, "users/", "userId", "Minh Tran")}`;
  const [{ tenantId }] = (await admin.get(`template/${templateId}/sync/`)).json;
  // Grant, share and connection are set up by the owner first, so that there is something which
  // the partner could see or change.
  await admin.put(grant, { edit: true });
  await admin.post(`forms/${formId}/share`, { tenantId });
  await admin.put(`${path}/sync/${tenantId}`);

  expect((await partner.get(`template/${templateId}/sync/`)).json).toMatchObject([
    { name: "Fjellheim Outdoor" },
  ]);
  // The owner did share the document, yet the partner gets an empty list for it, and no grants in
  // the next request. Deleting a grant by its exact path meets a 404.
  expect((await partner.post("forms/share/partners", { formIds: [formId] })).json[formId]).toEqual([]);
  expect((await partner.get(`${path}/authorizations`)).json).toEqual([]);
  expect((await partner.delete(grant)).status).toBe(404);
  const { tagId } = (await partner.post("tag/", { group: "Decision", lockForm: true })).json;
  // The partner's own tag would lock the document. Its answer isn't checked: the owner's copy is
  // read at the end, and must be editable with only the owner's tag on it.
  await partner.put(`${path}/tag/${tagId}`);
  await admin.delete(`${path}/sync`);
  expect((await admin.get(path)).json).toMatchObject({ editable: true, tags: [rejected] });
});

test("the id of a deleted document opens no way into its chat", async () => {
  const { admin, partner } = examples;
  const { formId } = await documentWith(admin, "tidy factory");
  const topics = [{ topicId: formId, topicType: "form" }];
  // The chat hangs on the document's id, and it outlives the document. That makes the id worth
  // trying once it is free.
  const { channelId } = (await admin.post("chat/channels/topic", { topics })).json.channel;
  expect((await admin.delete(`form/${formId}`)).status).toBe(200);
  const { templateId } = (await partner.post("template/", { name: "Own" })).json;
  // Using the id of the deleted document again is allowed and gives the partner a document of
  // their own. The old chat must nevertheless stay out of reach.
  expect((await partner.post("form/", { templateId, formId })).status).toBe(200);
  expect((await partner.get(`chat/channels/${channelId}/messages`)).status).toBe(404);
});

test("no family of documents, no title and no key holds the server up", async () => {
  const { partner } = examples;
  const mergeSettings = { action: 4, target: 1 };
  const titleTpl = "{a.b}{a.c}{a.d}{a.e}{a.f}";
  const { templateId } = (await partner.post("template/", { titleTpl, mergeSettings })).json;
  const parentIds: string[] = [];
  // Each document names all earlier ones as parents. With 30 of them there are 2^28 paths from the
  // first to the last, some 268 million, so the tree can only be answered if no document is walked
  // through again and again.
  while (parentIds.length < 30)
    parentIds.push((await partner.post("form/", { templateId, parentIds })).json.formId);
  expect((await partner.get(`form/${parentIds[0]}/tree`)).status).toBe(200);

  // Five columns with 100 rows each give 500 values. Combining every row for the five places of
  // the title would make 100^5 titles. The expected "11111" takes the first row of each column,
  // where v is 1.
  const prefillData = [..."bcdef"].flatMap((name) =>
    Array.from({ length: 100 }, (_, row) => ({ k: `a.${row}.${name}`, v: row + 1 })),
  );
  const merge = { formIds: [parentIds[0]], templateId, prefillData };
  expect((await partner.post("form/merge/", merge)).json.form.title).toBe("11111");
  // The key is 40,000 characters long and has to be turned away as a bad request.
  expect((await partner.post("form/", { templateId, data: [{ k: "a-".repeat(20_000) }] })).status).toBe(400);
});

test("what a restriction hides is neither read, found nor overwritten", async () => {
  const { admin, inspector } = examples;
  const { templateId } = await documentWith(admin, "tidy factory");
  const terms = [
    { k: "rate", v: 0.0731 },
    { k: "terms", v: "Kickback" },
  ];
  const next = { k: "next", v: "2030-01-01" };
  const created = (await inspector.post("form/", { templateId })).json;
  const path = `form/${created.formId}`;
  // The administrator writes hidden and visible fields together, so each later read by the
  // inspector has something that it must leave out.
  await admin.put(path, { ...created, data: [...terms, next] });

  const [{ timestamp }] = (await admin.get(`${path}/history`)).json.slice(-1);
  // The whole text of the answer is searched, not single members, so a hidden value would be
  // noticed wherever it stood: in the document, its history or the version of a given time.
  for (const read of [path, `${path}/history`, `${path}?versionTimestamp=${timestamp}`])
    expect((await inspector.get(read)).text, read).not.toMatch(/0\.0731|Kickback/);
  for (const query of ["search=kickback", "fieldValues=rate:0.07*"]) {
    // The administrator's hit proves that the query does match. Only then does the inspector's
    // zero mean that the field is hidden from the search.
    expect((await admin.get(`form/?${query}`)).json.total, query).toBe(1);
    expect((await inspector.get(`form/?${query}`)).json.total, query).toBe(0);
  }

  const taken = (await inspector.get(`${path}/?applyLock=true`)).json;
  expect(taken.data).toEqual([next]);
  // A formula writes the date, so it is the device's to send.
  const later = { k: "next", v: "2031-01-01" };
  // The inspector sends a value for a field that they can't see. The date is taken over, but the
  // hidden rate keeps its stored value and isn't set to 9.
  await inspector.put(path, { ...taken, data: [later, { k: "rate", v: 9 }] });
  expect((await admin.get(path)).json.data).toEqual([later, ...terms]);

  // A copy without the terms doesn't erase them when the restriction has ended meanwhile.
  const again = (await inspector.get(`${path}/?applyLock=true`)).json;
  await admin.put(`users/${await idOf(admin, "users/", "userId", "Minh Tran")}`, {
    userRoleIds: [],
    view: "All",
    edit: "All",
  });
  // The copy was read under the restriction and is sent after it has ended. Fields that were
  // missing from that copy must not be taken as deleted.
  expect((await inspector.put(path, again)).json.data).toEqual([later, ...terms]);
});

test("strangers' guesses meet a limit, which neither other accounts nor the owner's own devices feel", async () => {
  const { admin, server } = examples;
  const stranger = new TestClient(server.address);
  // Twelve attempts at once are two more than the limit lets through. Without a password the
  // client uses the one that the example users have.
  const signIns = (userName: string, password?: string) =>
    Promise.all(Array.from({ length: 12 }, async () => (await stranger.signIn(userName, password)).status));
  // Right passwords don't use up the limit, or all devices of a busy account would soon be locked
  // out.
  expect(await signIns("inspector@vexo.example")).toEqual(Array(12).fill(200));

  // Sorted, because requests sent together may be handled in any order: ten are judged as wrong,
  // and two aren't judged at all.
  expect((await signIns("admin@vexo.example", "guess")).sort()).toEqual([...Array(10).fill(401), 429, 429]);
  // Blanks and capitals don't make it another account. The password is the right one this time,
  // and still the limit answers.
  const refused = await stranger.signIn(" ADMIN@vexo.example");
  expect(refused).toMatchObject({ status: 429, json: { message: expect.stringContaining("in 15 min") } });
  expect((await new TestClient(server.address).signIn("designer@vexo.example")).status).toBe(200);
  // This client has signed in as the administrator before, so the limit that strangers have used
  // up doesn't hold for it.
  expect((await admin.signIn("admin@vexo.example")).status).toBe(200);
});

test("adding users tells only so often which addresses have an account elsewhere", async () => {
  const { partner } = examples;
  const add = async (email: string) => (await partner.post("users/", { email })).status;
  const taken = [];
  // One after the other, so that the count is exact: 20 is what MOST_TAKEN allows. After that even
  // a free address gets 429, and the answer no longer tells which are taken.
  for (let count = 0; count < 20; count++) taken.push(await add("admin@vexo.example"));
  expect(taken).toEqual(Array(20).fill(409));
  expect([await add("admin@vexo.example"), await add("free@partner.example")]).toEqual([429, 429]);
});

test("an address that others have invited belongs to the account that its owner sets a password for", async () => {
  const { inspector, partner, server } = examples;
  const email = "new.colleague@partner.example";
  const invented = { name: "Invented", users: [{ email, roles: ["Admin"] }] };
  expect((await inspector.post("partner/", invented)).status).toBe(200);
  const { userId } = (await partner.post("users/", { email: "new.colege@partner.example", name: "An" })).json;
  // The account was added with a misspelt address. Correcting it sends an invitation to the right
  // one, where the link of the invented company is waiting already.
  expect((await partner.put(`users/${userId}`, { email })).status).toBe(200);
  const links = await linksTo(email);
  // Both links went to the same address, so only the user id tells which account each belongs to.
  const own = links.find((link) => link.userId === userId)!;
  const foreign = links.find((link) => link !== own)!;

  const colleague = new TestClient(server.address);
  const setPassword = (link: object) =>
    colleague.post("account/setpassword/", { ...link, password: "long enough", agreeTCs: "on" });
  // The order matters: the account whose password is set first gets the address, and the other
  // link is refused from then on.
  expect((await setPassword(own)).status).toBe(200);
  expect((await setPassword(foreign)).json.message).toContain("another account already");
  const followed = await colleague.get(`account/setpassword/?${new URLSearchParams(foreign)}`);
  expect(followed.json.message).toContain("connect your company with Fjellheim Outdoor");
  expect((await mailsTo(email)).join()).toContain("createaccount");
  expect((await colleague.signIn(email, "long enough")).json.userId).toBe(userId);
  // Once the address belongs to an account in use, another invitation brings no further password
  // link. The number stays at two.
  await inspector.post("partner/", { ...invented, name: "Invented Again" });
  expect(await linksTo(email)).toHaveLength(2);

  // Deleting the account frees the address for other companies, but not in its own, where the
  // answer points to the deleted user. The link that was refused before now works, and from then
  // on the first company can't take the address back.
  await partner.put(`users/${userId}`, { del: true });
  expect((await partner.post("users/", { email })).json.message).toContain("Show Deleted Users");
  // Whom one company has deleted can begin at another, and isn't taken back from there.
  expect((await setPassword(foreign)).status).toBe(200);
  expect((await colleague.signIn(email, "long enough")).json.userId).toBe(foreign.userId);
  expect((await partner.put(`users/${userId}`, { del: false })).status).toBe(409);
});

test("an address entered for an account in use keeps nobody from their own, and everybody goes on with theirs", async () => {
  const { admin, partner, server } = examples;
  const client = () => new TestClient(server.address);
  const setPassword = (link: object, password: string) =>
    client().post("account/setpassword/", { ...link, password, agreeTCs: "on" });
  // Signs in with an identity token in place of a password, as the account with usesAD has to.
  const enter = async (email: string) => {
    const idToken = (await client().post("test/idtoken", { email })).json;
    return (await client().post("account/tokenlogin/", { idToken })).json.userId;
  };
  const [one, two, three] = ["one", "two", "three"].map((name) => `${name}@vexo.example`);

  // Three ways in which the partner's account comes to bear an address of the other company:
  // corrected later, given as sign-in name from the start, and corrected for an account that signs
  // in by token.
  for (const { name, first, later, usesAD } of [
    { name: one, first: { email: "1@partner.example" }, later: { email: one } }, // corrected, or taken: nobody can tell
    { name: two, first: { email: "2@partner.example", userName: two }, later: {} },
    { name: three, first: { email: "3@partner.example" }, later: { email: three }, usesAD: true },
  ]) {
    const foreign = (await partner.post("users/", { ...first, usesAD })).json.userId;
    // The account has to be in use before its address changes, by a token or by a password of its
    // own.
    if (usesAD) expect(await enter(first.email)).toBe(foreign);
    else expect((await setPassword((await linksTo(first.email))[0], "the partner's")).status).toBe(200);
    await partner.put(`users/${foreign}`, later);

    const added = await admin.post("users/", { email: name, usesAD });
    expect(added.status).toBe(200);
    const { userId } = added.json;
    await client().get(`account/reset/?userName=${name}`);
    const links = (await linksTo(name)).filter((link) => link.userId === userId);
    // One link is from the invitation and one from the reset that was asked for. Accounts with
    // usesAD have no password to set and get neither.
    expect(links).toHaveLength(usesAD ? 0 : 2);
    if (!usesAD) {
      expect((await setPassword(links[0], "the company's")).status).toBe(200);
      // One name leads to two accounts, and the password decides between them. Neither company's
      // entry shuts out the other's user.
      expect((await client().signIn(name, "the partner's")).json.userId).toBe(foreign);
      expect((await client().signIn(name, "the company's")).json.userId).toBe(userId);
    }
    // A token carries no password that could decide, and it leads to the account of the company
    // that was added last.
    expect(await enter(name)).toBe(userId);
    for (const [owner, id] of [
      [admin, userId],
      [partner, foreign],
    ])
      await owner.delete(`users/${id}`);
  }
});

test("nobody invites hundreds of people in an hour", async () => {
  const { inspector, partner } = examples;
  // The name becomes part of each address, so every call brings 100 people who weren't invited
  // before.
  const invite = (name: string) =>
    inspector.post("partner/", {
      name,
      users: Array.from({ length: 100 }, (_, index) => ({ email: `${name}${index}@spam.example` })),
    });
  // The calls run one after the other. Both hundreds are let through and the next is refused,
  // while the other company can still invite.
  expect([(await invite("a")).status, (await invite("b")).status]).toEqual([200, 200]);
  expect(await invite("c")).toMatchObject({
    status: 429,
    json: { message: expect.stringContaining("Go on in 60 min") },
  });
  expect((await partner.post("users/", { email: "free@partner.example" })).status).toBe(200);
});

test("a new password through the mailed link ends the limit, and makes the device one of the owner's", async () => {
  const { server } = examples;
  const stranger = new TestClient(server.address);
  const guess = async () => {
    // Goes on as long as the password is judged wrong, and stops when the limit answers instead.
    // If there were no limit, this would never end.
    while ((await stranger.signIn("admin@vexo.example", "guess")).status === 401);
  };
  await guess();
  const owner = new TestClient(server.address);
  await owner.get("account/reset/?userName=admin@vexo.example");
  const [link] = await linksTo("admin@vexo.example");
  await owner.post("account/setpassword/", { ...link, password: "long enough", agreeTCs: "on" });

  // A device that has never signed in gets through, so it is the new password that has ended the
  // limit, not the device.
  expect((await new TestClient(server.address).signIn("admin@vexo.example", "long enough")).status).toBe(200);
  // The limit is used up once more. The owner's client still gets in, because it set the password
  // through the mailed link and counts as known since then.
  await guess();
  expect((await owner.signIn("admin@vexo.example", "long enough")).status).toBe(200);
});

test("the example users' password, set again by a new start, opens no account that was added to theirs", async () => {
  const email = "colleague@vexo.example";
  await examples.admin.post("users/", { email });
  const [link] = await linksTo(email);
  const answer = { ...link, password: "long enough", agreeTCs: "on" };
  await examples.admin.post("account/setpassword/", answer);
  await examples.server.stop();
  // The new server starts on the same data folder, so it finds the added account among the example
  // users. It is put into examples, since the helpers and the end of the test look there.
  examples.server = await startTestServer(examples.server.dataFolder);

  const signIn = async (userName: string, password: string) =>
    (await new TestClient(examples.server.address).signIn(userName, password)).status;
  // The demo password must not open the added account, which keeps its own. The last line shows
  // that the example users did get theirs.
  expect(await signIn(email, DEMO_PASSWORD)).toBe(401);
  expect(await signIn(email, "long enough")).toBe(200);
  expect(await signIn("inspector@vexo.example", DEMO_PASSWORD)).toBe(200);
});

test("a new user begins with the number marks of the browser's language, and keeps those of later", async () => {
  const { admin, server } = examples;
  const newcomer = new TestClient(server.address);
  const used = new Set<string | undefined>();
  const setPassword = async (email: string, language: string) => {
    // Each address gets two links in this test, the invitation and a later reset. The tokens
    // already used are remembered, so that the second round picks the new one.
    const link = (await linksTo(email)).find(({ token }) => !used.has(token));
    used.add(link?.token);
    const body = { ...link, password: "long enough", agreeTCs: "on" };
    const answer = await newcomer.send("POST", "account/setpassword/", body, { "accept-language": language });
    expect(answer.status).toBe(200);
    const { decimalSeparator, thousandSeparator } = (await newcomer.signIn(email, "long enough")).json;
    return decimalSeparator + thousandSeparator;
  };
  // German marks are a decimal comma and a thousands point, hence ",.". In the second row English
  // wins, as German has only the weight 0.5. A "*" names no language and leaves ".,".
  for (const [name, language, marks] of [
    ["anna", "de-DE,de;q=0.9,en;q=0.8", ",."],
    ["ben", "en-GB,de;q=0.5", ".,"],
    ["cleo", "*", ".,"],
  ]) {
    const email = `${name}@vexo.example`;
    // The administrator always enters the English marks, yet the first account ends up with the
    // German ones: the browser's language counts when the first password is set.
    await admin.post("users/", { email, decimalSeparator: ".", thousandSeparator: "," });
    expect(await setPassword(email, language)).toBe(marks);
    await newcomer.get(`account/reset/?userName=${email}`);
    // The second password is set with a French browser, and the marks must stay what they were.
    expect(await setPassword(email, "fr")).toBe(marks);
  }
});
