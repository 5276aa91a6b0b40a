/*
 * Exercises partner invitations, shared roles, templates and tags, the partner tree and customer
 * service's account routes by sending requests to a running example server. Before each test, new
 * examples are signed in and a separate `service` client is created; the server is ended
 * afterwards. The helpers lean on this shared state: mails are read from the server's outbox
 * folder, and `goTo` moves the one `service` client into another company. A test therefore has to
 * finish what it does as one company before it switches again, and its requests run in sequence
 * because later expectations build on earlier ones.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { withChanges } from "../../src/base/values/applyChange.ts";
import { storedRows } from "../testing/exampleIds.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { DEMO_PASSWORD, TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let service: TestClient;
beforeEach(async () => {
  examples = await signInExamples();
  service = await TestClient.signedIn(examples.server.address, "service@vexo.example");
});
afterEach(() => examples.server.end());

/**
 * Reads the outbox anew at every call, so a test sees the mails written up to that moment, in the
 * order in which the folder lists its files.
 */
const mails = () => {
  const outbox = join(examples.server.dataFolder, "outbox");
  return readdirSync(outbox).map((name) => readFileSync(join(outbox, name), "utf8"));
};

/** Follows the first mail to an address. Returns the status of the answer. */
async function setPassword(email: string): Promise<number> {
  // The address is matched as a prefix of the mail's first line. If several mails went to it, the
  // first one in the folder listing counts, not the latest.
  const mail = mails().find((each) => each.startsWith(`To: ${email}`)) ?? "";
  // The query parameters of the first link in the mail become the fields of the posted answer, so
  // whatever the server put into the link goes back to it unchanged, with the password and the
  // consent added.
  const link = Object.fromEntries(new URL(/http\S+/.exec(mail)?.[0] ?? "").searchParams);
  const answer = { ...link, password: DEMO_PASSWORD, agreeTCs: "on" };
  // A new client is used here, so accepting an invitation leaves the sessions of the test's other
  // clients alone.
  return (await new TestClient(examples.server.address).post("account/setpassword", answer)).status;
}

const factory = { name: "Nam Định Apparel", shortName: "Nam", country: "VIET NAM", category: "factory" };

/**
 * Creates a published template as admin that is shared with the category "factory". Invitations
 * with another category can't include it, which the first test relies on.
 */
async function sharedTemplate(name: string): Promise<string> {
  const syncSettings = [{ categories: ["factory"], shared: true }];
  return (await examples.admin.post("template/", { name, published: true, syncSettings })).json.templateId;
}

/**
 * Returns the shared `service` client itself, not a copy. Results of two calls are the same
 * object, and both act as the company that was switched to last.
 */
async function goTo(tenantId: string): Promise<TestClient> {
  await service.post("account/switch", { tenantId });
  return service;
}

interface Node {
  shortName: string;
  children: Node[];
}
/**
 * Reduces a tree to its short names so that expectations stay readable: a leaf becomes a string
 * and a node with children an object with one key. Lotus with the child Mill becomes { Lotus:
 * ["Mill"] }.
 */
const namesIn = ({ shortName, children }: Node): unknown =>
  children.length ? { [shortName]: children.map(namesIn) } : shortName;
const treeOf = async (client: TestClient) => namesIn((await client.get("partner/tree/")).json.children[0]);

test("a partner gets the templates that it is invited to, and their shared roles until they are withdrawn", async () => {
  const { admin, inspector } = examples;
  const [first, second] = [await sharedTemplate("First"), await sharedTemplate("Second")];
  const role = { name: "Checker", view: "All", templateIds: [first], syncInject: true };
  const { roleId } = (await admin.post("account/role/", role)).json;
  const users = [{ email: "an@nam.example", name: "An", roles: [], originTemplatesRoleIds: [roleId] }];
  const invite = (sent: object) => inspector.post("partner/", sent);
  // The role covers the first template, but the invitation names the second, so it is refused. The
  // second template as such is no obstacle: it is accepted further down, in an invitation without
  // users.
  expect((await invite({ ...factory, users, originTemplateIds: [second] })).status).toBe(403);
  // Without users, the category is what stands in the way here: the template is shared with
  // factories, not with suppliers.
  expect((await invite({ ...factory, category: "supplier", originTemplateIds: [first] })).status).toBe(400);
  expect((await invite({ ...factory, users: [{ email: "admin@vexo.example" }] })).status).toBe(409);
  const { clientId } = (await invite({ ...factory, users, originTemplateIds: [first] })).json;
  expect((await inspector.get("partner/list/")).json).toContainEqual({
    clientId,
    name: factory.name,
    category: factory.category,
    isAwaited: true,
  });

  const invited = await goTo(clientId);
  // The invited company gets its own copy of the role with a new id, linked to the original by
  // `syncInjectOriginId`. Its user must hold the copy's id, although the invitation named the
  // original's.
  const [copy] = (await invited.get("account/role/")).json;
  expect(copy).toMatchObject({ name: "Checker", syncInjectOriginId: roleId });
  expect((await invited.get("users/")).json).toMatchObject([{ name: "An", userRoleIds: [copy.roleId] }]);
  expect((await invited.get("template/status/")).json).toMatchObject([{ templateId: first }]);
  // Naming an existing company adds to it instead of creating another: the second template joins
  // the first, which makes two.
  await invite({ existingTenantId: clientId, originTemplateIds: [second] });
  expect((await invited.get("template/status/")).json).toHaveLength(2);

  // Withdrawing the role has to remove the copy and also take its id from the users who held it,
  // or they would point to a role that no longer exists.
  await admin.put(`account/role/${roleId}`, { syncInject: false });
  expect((await invited.get("account/role/")).json).toEqual([]);
  expect((await invited.get("users/")).json).toMatchObject([{ userRoleIds: [] }]);
});

test("an invitation gives away neither other companies' names and addresses, nor templates beyond those named", async () => {
  const { admin, inspector } = examples;
  const invite = (sent: object) => inspector.post("partner/", { ...factory, ...sent });
  const syncSettings = [{ categories: [], shared: true }];
  // This template is not marked as published and its list of categories is empty, so naming it in
  // an invitation is refused.
  const draft = (await admin.post("template/", { name: "Draft", syncSettings })).json.templateId;
  expect((await invite({ originTemplateIds: [draft] })).status).toBe(403);
  // The name differs from that of an existing partner in case and hyphen, which still counts as
  // similar. `ignoreSimilarTenants` doesn't help an ordinary inviter, whereas customer service can
  // use it when registering.
  expect((await invite({ name: "lotus garment-works", ignoreSimilarTenants: true })).status).toBe(409);
  // One unacceptable address refuses the whole invitation. The empty outbox afterwards shows that
  // the first, acceptable address got no mail either.
  expect(
    (await invite({ users: [{ email: "an@nam.example" }, { email: "admin@vexo.example" }] })).status,
  ).toBe(409);
  expect(mails()).toEqual([]);

  await service.post("account/register/", { name: "Secret Mill" });
  // A similar name exists, but at a company to which the inviter has no connection. The invitation
  // goes through, and the exact comparison of the answer makes sure that it carries nothing beyond
  // the id and the name sent.
  const { json } = await invite({ name: "secretmill", users: [{ email: "admin@partner.example" }] });
  expect(json).toEqual({ clientId: expect.any(String), name: "secretmill" });
  expect(mails()).toEqual([
    expect.stringMatching(/Fjellheim Outdoor has invited secretmill.*account already/s),
  ]);
  // The invitee already has an account elsewhere, so the mail says so and the new company's user
  // list stays empty. Its templates are empty too, as the invitation named none.
  const invited = await goTo(json.clientId);
  expect([(await invited.get("users/")).json, (await invited.get("template/status/")).json]).toEqual([
    [],
    [],
  ]);
});

test("a shared role reaches present partners, and covers only the templates of whoever hands it on", async () => {
  const { admin, partner } = examples;
  const own = await sharedTemplate("Ours");
  const theirs = (await partner.post("template/", { name: "Theirs" })).json.templateId;
  // The role spans a template of the partner's own and one that admin shared with it. This mix
  // lets the next steps show which of the two is handed on.
  const role = { name: "Helper", delete: "All", templateIds: [theirs, own], syncInject: true };
  const { roleId } = (await partner.post("account/role/", role)).json;
  const copies = async () =>
    (await admin.get("account/role/")).json.filter(({ name }: { name: string }) => name === "Helper");
  expect(await copies()).toEqual([]);
  // Sharing the template is what brings the role to admin, who is connected already. The copy
  // lists the partner's template alone, since the other one was never the partner's to hand on.
  await partner.put(`template/${theirs}/sync/settings`, [{ shared: true }]);
  expect(await copies()).toMatchObject([{ templateIds: [theirs] }]);
  // With just admin's own template left in the role, the partner has nothing to hand on, so the
  // copy disappears.
  await partner.put(`account/role/${roleId}`, { templateIds: [own] });
  expect(await copies()).toEqual([]);
});

test("a shared tag comes with its templates, is set by those whom its owner allows, and goes when it is withdrawn", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: ["factory"], shared: true, published: true }];
  const { templateId } = (await admin.post("template/", { name: "Open", published: true, syncSettings }))
    .json;
  const share = async (tag: object) =>
    (await admin.post("tag/", { syncInject: true, templateIds: [templateId], ...tag })).json.tagId;
  const [packed, passed] = [
    await share({ name: "Packed", authorizeAll: true }),
    await share({ name: "Passed" }),
  ];
  // Both tags reach the partner, in different forms: the one with `authorizeAll` arrives as a copy
  // linked to its origin, the other under its original id. The partner can't widen its own rights
  // by changing the latter, which answers 404.
  expect((await partner.get("tag/")).json).toMatchObject([{ syncInjectOriginId: packed }, { tagId: passed }]);
  expect((await partner.put(`tag/${passed}`, { authorizeAll: true })).status).toBe(404);

  const { clientId } = (await partner.get("account/")).json;
  const ours = (await admin.post("form/", { templateId })).json.formId;
  // The partner asks for both tags on its new form, but just the one open to everybody is kept.
  // The other is dropped without failing the request, while setting it directly on a form answers
  // 403.
  const theirs = (await partner.post("form/", { templateId, tags: [packed, passed] })).json;
  const { formGroupId } = (await admin.post("formGroups/", { name: "Slow suppliers" })).json;
  await admin.post(`form/${ours}/group/${formGroupId}`);
  await admin.put(`form/${ours}/sync/${clientId}`);
  await partner.put(`form/${ours}/tag/${packed}`);
  expect(theirs.tags).toEqual([packed]);
  expect((await partner.put(`form/${ours}/tag/${passed}`)).status).toBe(403);
  // `toMatchObject` also compares the length of arrays, so this proves that admin finds a single
  // form under the tag: its own, recognisable by its group. The partner's form, tagged alike,
  // isn't listed.
  expect((await admin.get(`form/?tag=${packed}`)).json.forms).toMatchObject([
    { formGroupIds: [formGroupId] },
  ]);

  await admin.put(`tag/${packed}`, { syncInject: false });
  expect((await partner.get("tag/")).json).toMatchObject([{ tagId: passed }]);
  // After the withdrawal the partner's own form no longer carries the tag, while admin's form
  // still does. Its groups must look empty to the partner, because a group's name could tell what
  // admin thinks of its suppliers.
  expect((await partner.get(`form/?tag=${packed}`)).json.forms).toMatchObject([
    { formId: ours, formGroupIds: [] },
  ]);
});

test("an invitation from a document shares it, also when it comes twice; never another company's", async () => {
  const { admin, partner } = examples;
  const templateId = await sharedTemplate("First");
  const { formId } = (await admin.post("form/", { templateId })).json;
  const sent = { ...factory, originTemplateIds: [templateId], originFormId: formId };
  // The partner can neither invite from admin's document nor pass on admin's template without it.
  // The two answers differ: 404 for the document, 403 for the template.
  expect((await partner.post("partner/", sent)).status).toBe(404);
  expect((await partner.post("partner/", { ...sent, originFormId: null })).status).toBe(403);
  // Both calls carry the same idempotency key, so the second must return the company made by the
  // first instead of inviting another.
  const send = async () =>
    (await admin.send("POST", "partner/", sent, { "idempotency-key": "1" })).json.clientId;
  const clientId = await send();
  expect(await send()).toBe(clientId);
  expect((await (await goTo(clientId)).get(`form/${formId}`)).status).toBe(200);

  const other = (await admin.post("form/", { templateId })).json.formId;
  const targets: { name: string; tenantId: string }[] = (await admin.get(`template/${templateId}/sync/`))
    .json;
  // Invites a company that is already a partner, found by name among the template's sync targets.
  // Its user should hear of the document through a notification.
  const existingTenantId = targets.find(({ name }) => name.startsWith("Lotus"))?.tenantId;
  await admin.post("partner/", { existingTenantId, originFormId: other });
  expect((await partner.get("notification/")).json).toContainEqual(
    expect.objectContaining({ formIds: [other] }),
  );
});

test("an invitation that is corrected after a lost answer makes one company, until somebody has accepted it", async () => {
  const { admin } = examples;
  const user = (name: string) => ({ email: `${name}@nam.example`, name, roles: ["Admin"] });
  const first = { ...factory, name: "Nan", users: [user("an"), user("bihn")] };
  const second = { ...factory, name: "Nam", users: [user("an"), user("binh")] };
  // The key stays the same while the body changes, so the server treats the second request as a
  // correction of the first: the company keeps its id and takes the new name.
  const send = (sent: object) => admin.send("POST", "partner/", sent, { "idempotency-key": "1" });

  const { clientId } = (await send(first)).json;
  expect((await send(withChanges(first, second))).json).toEqual({ clientId, name: "Nam" });
  expect((await admin.get("partner/list/")).json).toEqual([
    expect.objectContaining({ name: "Lotus Garment Works" }),
    { clientId, name: "Nam", category: "factory", isAwaited: true },
  ]);
  // Two invitees at first plus one whose address was corrected make three mails. Writing again to
  // the unchanged invitee would make four.
  expect(mails()).toHaveLength(3);
  const [{ clientId: existingTenantId, name }] = (await admin.get("partner/list/")).json;
  const mistaken = { ...factory, name: "Lotos" };
  const invite = (sent: object) => admin.send("POST", "partner/", sent, { "idempotency-key": "2" });
  await invite(mistaken);
  // Here the correction replaces a new company by an existing partner. The answer names that
  // partner, and the list stays at two, so the company made by mistake is gone.
  expect((await invite(withChanges(mistaken, { name, existingTenantId }))).json.clientId).toBe(
    existingTenantId,
  );
  expect((await admin.get("partner/list/")).json).toHaveLength(2);
  // The order matters: the link to the misspelt address is already void, then the other invitee
  // accepts. From then on the same correction is refused with 409.
  expect([await setPassword("bihn@nam.example"), await setPassword("an@nam.example")]).toEqual([400, 200]);
  expect((await send(withChanges(first, second))).status).toBe(409);
  expect((await (await goTo(clientId)).get("users/")).json).toMatchObject([{ name: "an" }, { name: "binh" }]);
});

test("who works with another customer already gets all that waited for the invited company, once the two are connected", async () => {
  const { server, partner } = examples;
  const users = [{ email: "kari@nordic.example", name: "Kari", roles: ["Admin"] }];
  await service.post("account/register/", { name: "Nordic Retail", users });
  await setPassword("kari@nordic.example");
  const customer = await TestClient.signedIn(server.address, "kari@nordic.example");
  const syncSettings = [{ categories: ["factory"], shared: true }];
  const audit = { name: "Audit", published: true, syncSettings };
  const { templateId } = (await customer.post("template/", audit)).json;
  const role = { name: "Auditor", view: "All", templateIds: [templateId], syncInject: true };
  await customer.post("account/role/", role);
  const newForm = async () => (await customer.post("form/", { templateId })).json.formId;
  // Two documents reach the waiting company by different routes, one with the invitation and one
  // through the share route, so that the later merge is tested for both.
  const [handed, shared] = [await newForm(), await newForm()];
  const lotus = { ...factory, name: "Lotus", codeName: "L7", originTemplateIds: [templateId] };
  const invited = { email: "admin@partner.example", name: "Lan", roles: ["Admin"] };
  const colleague = { ...invited, email: "new@partner.example" };
  const sentFirst = { ...lotus, users: [invited, colleague], originFormId: handed };
  const { clientId } = (await customer.post("partner/", sentFirst)).json;
  await customer.post(`forms/${shared}/share`, { tenantId: clientId });
  await customer.post("taskevent/", { title: "Audit", assigneePartnerId: clientId });
  // Searches the stored rows for the waiting company's id, leaving out notifications. It first
  // supplies role ids for the private channel, and at the end proves that nothing else still
  // refers to that id.
  const named = () =>
    storedRows(server.dataFolder).filter(
      ({ table, item }) => table !== "notifications" && item.includes(clientId), // old news bothers nobody
    );
  const memberRoleIds = named().flatMap(({ table, id }) => (table === "roles" ? id : []));
  const { channel } = (await customer.post("chat/channels/private", { memberRoleIds })).json;
  const topics = [{ topicId: handed, topicType: "form" }];
  const { channel: talk } = (await customer.post("chat/channels/topic", { topics })).json;
  expect(talk.tenants).toContainEqual(expect.objectContaining({ tenantId: clientId }));
  const targets = async () => (await customer.get(`template/${templateId}/sync/`)).json;
  expect(await targets()).toMatchObject([{ name: "Lotus", isAwaited: true }]);

  const link = /http\S+createaccount\S+/.exec(mails().join())?.[0] ?? "";
  // The link carries the prepared registration as JSON. For an invitee who already belongs to a
  // company, its `name` holds that company's id.
  const sent = JSON.parse(new URL(link).searchParams.get("createaccount") ?? "");
  const existingTenantId = (await partner.get("account/")).json.clientId;
  expect(sent.name).toBe(existingTenantId);
  // Customer service completes the registration with the existing company in place of the waiting
  // one. What was tied to the waiting id has to move over: documents, chats, roles and partner
  // details.
  expect((await service.post("account/register/", { ...sent, existingTenantId })).status).toBe(200);
  // The company's own name replaces the one that the customer typed, but the customer's code name
  // is kept in the tree.
  expect(await targets()).toMatchObject([{ name: "Lotus Garment Works", isAwaited: false }]);
  expect((await customer.get("partner/tree/")).json.children[0].children).toMatchObject([{ codeName: "L7" }]);
  const { editable, chatChannels } = (await partner.get(`form/${handed}`)).json;
  expect([editable, chatChannels]).toEqual([true, [talk.channelId]]);
  expect((await partner.get(`form/${shared}`)).status).toBe(200);
  expect((await partner.get("notification/")).json).toHaveLength(2);
  const { json: roles } = await partner.get("account/role/");
  const { roleId } = roles.find(({ name }: { name: string }) => name === "Auditor");
  // The private channel was made with role ids of the waiting company. The stored row must now
  // name the matching role in the existing company.
  const stored = storedRows(server.dataFolder).find(({ id }) => id === channel.channelId);
  expect(JSON.parse(stored?.item ?? "").roles).toMatchObject([{ roleId }]);
  expect(mails().join()).toMatch(/To: new@partner.example\nSubject: Your invitation/);
  expect(named()).toEqual([]);
});

test("as long as nobody has come, others can be invited in place of the first", async () => {
  const { admin, partner } = examples;
  const user = (email: string) => ({ email, name: email, roles: ["Admin"] });
  const { clientId } = (await admin.post("partner/", { ...factory, users: [user("ann@nam.example")] })).json;
  // Every call replaces the invitees rather than adding to them. After the lists [ann], [an, binh]
  // and [an], only the last link still works, and once it has been used, further replacement is
  // refused with 403.
  const again = (...emails: string[]) =>
    admin.post("partner/", { existingTenantId: clientId, users: emails.map(user) });
  expect((await again("an@nam.example", "binh@nam.example")).status).toBe(200);
  expect((await again("an@nam.example")).status).toBe(200);
  expect([await setPassword("ann@nam.example"), await setPassword("binh@nam.example")]).toEqual([400, 400]);
  expect(await setPassword("an@nam.example")).toBe(200);
  expect((await again("ann@nam.example")).status).toBe(403);

  // One that works with others, too, and one that has only been connected.
  const originTenantId = (await admin.get("account/")).json.clientId;
  const { json: mill } = await partner.post("partner/", { name: "Mill" });
  const { json: customer } = await service.post("account/register/", { name: "Customer" });
  // Nobody has accepted an invitation in these two companies either, yet admin may not name users
  // for them: being connected is not enough to bring in people.
  for (const existingTenantId of [mill.clientId, customer.clientId]) {
    await service.post("account/register/", { existingTenantId, originTenantId });
    const spy = await admin.post("partner/", { existingTenantId, users: [user("spy@nam.example")] });
    expect(spy.status).toBe(403);
  }
});

test("the tree shows suppliers' suppliers, never their other customers or a customer's other suppliers", async () => {
  const { admin, partner } = examples;
  await admin.post("partner/", factory);
  const { clientId } = (await partner.post("partner/", { name: "Mill", shortName: "Mill", codeName: "M1" }))
    .json;
  expect(await treeOf(admin)).toEqual({ Fjellheim: [{ Lotus: ["Mill"] }, "Nam"] });
  expect(await treeOf(partner)).toEqual({ Lotus: ["Fjellheim", "Fjellheim Asia", "Mill"] });

  // Labels and short name are admin's private notes on a supplier's supplier. A second change
  // keeps the labels set by the first, the code name given by the partner stays hidden, and the
  // partner's tree keeps the old short name.
  await admin.put(`partner/${clientId}`, { labels: ["FABRIC"] });
  const { json: noted } = await admin.put(`partner/${clientId}`, { shortName: "Weavers" });
  expect([noted.labels, noted.codeName]).toEqual([["FABRIC"], undefined]);
  expect(await treeOf(partner)).toEqual({ Lotus: ["Fjellheim", "Fjellheim Asia", "Mill"] });
  // Seeing a company further down the tree doesn't let admin invite it as a partner of its own.
  expect((await admin.post("partner/", { existingTenantId: clientId })).status).toBe(404);

  const [own] = (await admin.get("partner/tree/?detailed=true")).json.children;
  expect([own.country, typeof own.firstUploadAt]).toEqual(["NORWAY", "string"]);
  expect((await service.get("partners/csv")).text).toContain(
    "Mill,Weavers,,FABRIC,,,,Lotus Garment Works,Yes",
  );
  const billed = async () => (await service.get("partner/billing/transactions")).text;
  expect(await billed()).toMatch(/2024-02-12,\w+,Lotus Garment Works,Connected/);
  // Dates in the export follow the client's time zone, so the same connection now falls one day
  // earlier.
  service.travelTo("Pacific/Honolulu"); // it was evening there
  expect(await billed()).toMatch(/2024-02-11,\w+,Lotus Garment Works,Connected/);
  const { templateId } = (await partner.post("template/", {})).json;
  const { formId } = (await partner.post("form/", { templateId })).json;
  // Deleting the form must not undo the first upload in the billing list.
  await partner.delete(`form/${formId}`);
  expect(await billed(), "what has happened stays").toMatch(/,Lotus Garment Works,First upload/);
});

test("a customer whom a supplier has invited, and its suppliers, are shown to neither the supplier's others nor the supplier", async () => {
  const { admin, partner } = examples;
  const invite = async (client: TestClient, shortName: string, category: string) =>
    (await client.post("partner/", { name: shortName, shortName, category })).json.clientId;
  // `alpin` and `agent` are the same client, so the first company's supplier must be invited
  // before the switch to the second.
  const alpin = await goTo(await invite(partner, "Alpin", "sourcing"));
  await invite(alpin, "Tirol Zip", "supplier");
  const agent = await goTo(await invite(admin, "Agent", "sourcing"));
  await invite(agent, "Mill", "supplier");
  // The direction of the invitation decides what is seen. The agent invited by admin shows its
  // supplier below it, while the customer invited by the partner appears there without its
  // supplier, and not at all in admin's tree.
  expect(await treeOf(admin)).toEqual({ Fjellheim: ["Lotus", { Agent: ["Mill"] }] });
  expect(await treeOf(partner)).toEqual({ Lotus: ["Fjellheim", "Fjellheim Asia", "Alpin"] });
});

test("customer service registers and bills accounts, is warned of namesakes, and adds no user to one that exists", async () => {
  const originTenantId = (await service.get("account/")).json.clientId;
  const namesake = { ...factory, name: "lotus garment-works", originTenantId };
  expect((await service.post("account/register/", namesake)).status).toBe(409);
  // For customer service the 409 is a warning that it can override, unlike in an ordinary partner
  // invitation.
  const { clientId } = (await service.post("account/register/", { ...namesake, ignoreSimilarTenants: true }))
    .json;
  expect(await treeOf(service)).toEqual({ Fjellheim: ["Lotus", "Nam"] });
  const users = [{ email: "spy@vexo.example", roles: ["Admin"] }];
  expect((await service.post("account/register/", { existingTenantId: clientId, users })).status).toBe(403);

  const change = (sent: object) => service.put(`admin/client/${clientId}`, sent);
  const billed = await change({ billingStart: "2024-01-31T00:00:00Z", billingPeriodMonths: 3 });
  expect(billed.json.unbilled).toBe(false);
  expect((await change({ billingPeriodMonths: 0 })).status).toBe(400);
  // Clearing the start makes the account unbilled but keeps the period of 3 months, which also
  // shows that the refused 0 was not stored.
  await change({ billingStart: null });
  expect((await service.get("admin/client/?detailed=true")).json.at(-1)).toMatchObject({
    country: "VIET NAM",
    billingPeriodMonths: 3,
    readWriteUserCount: 0,
    unbilled: true,
  });
  // The same country reads as a name in the administration list and as a two-letter code in the
  // account. The switch comes last because `service` acts as the new company from here on.
  expect((await (await goTo(clientId)).get("account/")).json.country).toBe("VN");
});

test("features, connections and exports are customer service's", async () => {
  const { admin } = examples;
  const [{ clientId }] = (await admin.get("partner/list/")).json;
  const refused = [
    await admin.put("account/", { enableKryl: true }),
    await admin.put(`partner/${clientId}`, { connectionDisabled: true }),
    await admin.get("partners/csv"),
    await admin.get("partner/billing/transactions"),
    await admin.post("account/register/", factory),
  ];
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403]);
  // Sending the feature flag as false along with a new name doesn't get the request refused: the
  // new name shows up at the next sign-in.
  await admin.put("account/", { name: "Fjellheim AS", enableKryl: false });
  await service.put("account/", { enableKryl: true });
  const { json: profile } = await admin.signIn("admin@vexo.example");
  expect(profile).toMatchObject({ tenantName: "Fjellheim AS", country: "NO", features: { kryl: true } });
});

test("a new company has insights from its first report on", async () => {
  const tenantId = (await service.post("account/register/", factory)).json.clientId;
  const hasInsights = async () => (await service.post("account/switch", { tenantId })).json.features.insights;
  // Besides checking the flag, this first call moves `service` into the new company, so the upload
  // below is made on that company's behalf.
  expect(await hasInsights()).toBe(false);
  const body = new FormData();
  body.append("files", new File(["report"], "Sales.pbix"));
  const address = `${examples.server.address}/api/ebi/file/`;
  // No content type is set by hand, because `fetch` adds the multipart boundary for a `FormData`
  // body itself.
  await fetch(address, { method: "POST", body, headers: service.identity });
  expect(await hasInsights()).toBe(true);
});
