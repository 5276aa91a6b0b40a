/*
 * Checks, over HTTP, how documents pass between colleagues and partner companies, and what each
 * side may see, edit and be told. The signed-in clients talk to one example server, so grants,
 * links, tags and news that a test leaves behind are still there for the next. Some tests work on
 * the document that beforeAll creates, others make a template and a document of their own. Here
 * admin and inspector belong to one company and partner to another. Asking for a document with
 * applyLock=true takes it for editing, and the lock stays until it is deleted, the document is
 * saved or the right to edit ends.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { type Answer, TestClient } from "../testing/TestClient.ts";

let examples: Examples;
/**
 * The document that several tests hand around in turn. Tests that declare a formId of their own
 * hide this one.
 */
let formId: string;

beforeAll(async () => {
  examples = await signInExamples();
  // Borrows the template of an example document. If the search found nothing, the destructuring
  // would throw and no test would run.
  const [{ templateId }] = (await examples.admin.get("form/?search=FO-10244")).json.forms;
  ({ formId } = (await examples.admin.post("form/", { templateId, title: "Handed on" })).json);
});
afterAll(() => examples.server.end());

/**
 * Gives the texts of the client's news about one document. The default is read at each call, so it
 * is the id that beforeAll has set by then.
 */
async function toldTo(client: TestClient, about = formId): Promise<string[]> {
  const all: { text: string; formIds: string[] }[] = (await client.get("notification/")).json;
  return all.filter(({ formIds }) => formIds.includes(about)).map(({ text }) => text);
}

test("one-time editing allows one edit, and ends for all who had it", async () => {
  const { admin, inspector } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const granted = users.filter(({ email }) => /^(inspector|analyst)@/.test(email));
  // The list is doubled, so each user is granted the same access twice. The second time the stored
  // grant already lets the user see the document, hence the single piece of news expected below.
  for (const { userId } of [...granted, ...granted])
    await admin.put(`form/${formId}/authorizations/${userId}`, { edit: false, endCount: 1 });
  expect(await toldTo(inspector)).toEqual(["Handed on<br>Ingrid Solberg gave you access"]);

  const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
  // Both grants are there before the edit. The inspector's one save must end the analyst's grant
  // as well, so the list is empty afterwards.
  expect(taken.permitted).toHaveLength(2);
  const edited = { ...taken, data: [...taken.data, { k: "remark", v: "Looked at" }] };
  expect((await inspector.put(`form/${formId}`, edited)).json).toMatchObject({
    editable: false,
    permitted: [],
  });
});

test("a document that is handed over twice, and back twice, arrives once", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  await admin.put(`form/${formId}/sync/${clientId}`);
  // The repeated request names the partner that already holds the document. It succeeds again, but
  // the holder doesn't change, so no second news goes out.
  expect((await admin.put(`form/${formId}/sync/${clientId}`)).json).toMatchObject({
    editable: false,
    sync: { clientId },
  });
  expect(await toldTo(partner)).toEqual(["Handed on<br>Shared by Ingrid Solberg, Fjellheim Outdoor"]);
  const handBack = async () => (await partner.put(`form/${formId}/sync/`)).json;
  // The second call starts when the first is answered. By then the partner has lost the document,
  // and the route must recognize the repetition instead of refusing it.
  expect([await handBack(), await handBack()]).toMatchObject([{ editable: false }, { editable: false }]);
  expect(await toldTo(admin)).toEqual(["Handed on<br>Returned by Lan Pham, Lotus Garment Works"]);
});

test("a document that is taken back from a partner is free, also when the partner was editing it, whose news of it end", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  // Two ways to share and withdraw: the single link that hands the document over, and an entry in
  // the list of shares.
  const ways: [() => Promise<Answer>, () => Promise<Answer>][] = [
    [() => admin.put(`form/${formId}/sync/${clientId}`), () => admin.delete(`form/${formId}/sync/`)],
    [
      () => admin.post(`forms/${formId}/share`, { tenantId: clientId }),
      () => admin.delete(`forms/${formId}/share/${clientId}`),
    ],
  ];
  for (const [share, withdraw] of ways) {
    await share();
    // The partner takes the lock and doesn't give it back, so that the withdrawal has one to end.
    expect((await partner.get(`form/${formId}?applyLock=true`)).status).toBe(200);
    // Makes sure that there is news to remove. Otherwise the empty list below would prove nothing.
    expect(await toldTo(partner)).not.toEqual([]);
    await withdraw();
    await expect.poll(() => toldTo(partner)).toEqual([]); // where there are many, the last ones go after the answer
    // Would fail if the partner's lock had outlived the withdrawal. The admin's own lock is then
    // released, because a document must be closed before the next round can hand it over.
    expect((await admin.get(`form/${formId}?applyLock=true`)).status).toBe(200);
    await admin.delete(`form/${formId}/lock`);
  }
});

test("whoever may no longer edit a document that they have open doesn't keep it, and is told why it isn't taken", async () => {
  const { admin, partner, inspector } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const { userId } = (await admin.get("users/profile/")).json.find(({ email }: { email: string }) =>
    email.startsWith("inspector@"),
  );
  const allow = (edit: boolean) => admin.put(`form/${formId}/authorizations/${userId}`, { edit });
  const share = (locked: boolean) => admin.post(`forms/${formId}/share`, { tenantId: clientId, locked });
  // Who edits, how the right is given and how it is taken: a share that becomes locked, a grant
  // that is reduced to viewing, and a grant that is deleted.
  const ways: [TestClient, () => Promise<Answer>, () => Promise<Answer>][] = [
    [partner, () => share(false), () => share(true)],
    [inspector, () => allow(true), () => allow(false)],
    [inspector, () => allow(true), () => admin.delete(`form/${formId}/authorizations/${userId}`)],
  ];
  for (const [editor, give, take] of ways) {
    await give();
    const { status, json: taken } = await editor.get(`form/${formId}?applyLock=true`);
    expect(status).toBe(200);
    await take();
    // The lock has to go together with the right, without the editor doing anything.
    expect((await admin.get(`form/${formId}`)).json.lockedBy).toBeUndefined();
    // Saving the copy taken earlier is refused with the reason. Giving up a lock that is already
    // gone still succeeds, so the editor can close the document normally.
    const refused = await editor.put(`form/${formId}`, taken);
    expect([refused.status, refused.text]).toEqual([403, expect.stringContaining("no longer edit")]);
    expect((await editor.delete(`form/${formId}/lock`)).status).toBe(200);
  }
});

test("a copy that comes after its document has gone back is refused with the company that has it", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const { formId } = (await admin.post("form/", { templateId })).json;
  await admin.put(`form/${formId}/sync/${clientId}`);
  // The copy is taken while the partner holds the document and sent only after the partner has
  // unlocked it and handed it back.
  const taken = (await partner.get(`form/${formId}?applyLock=true`)).json;
  await partner.delete(`form/${formId}/lock`);
  await partner.put(`form/${formId}/sync`);
  const { status, text } = await partner.put(`form/${formId}`, { ...taken, title: "Late" });
  // The partner may know the owner, so the refusal names the owner's company as the one that has
  // the document.
  expect([status, text]).toEqual([403, expect.stringContaining("it is with Fjellheim Outdoor now")]);

  // Partners aren't told of each other.
  const spinner = { name: "Spinner", category: "factory", originTemplateIds: [templateId] };
  const otherId = (await admin.post("partner/", spinner)).json.clientId;
  await admin.delete(`form/${formId}/sync`);
  // The locked share lets the partner keep seeing the document while another partner gets it
  // through the link. The old copy is then refused without the other partner's name.
  await admin.post(`forms/${formId}/share`, { tenantId: clientId, locked: true });
  await admin.put(`form/${formId}/sync/${otherId}`);
  const late = await partner.put(`form/${formId}`, { ...taken, title: "Later" });
  expect([late.status, late.text]).toEqual([403, expect.not.stringContaining("Spinner")]);
});

test("a document has relatives for those whose company has one of them", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const parent = (await admin.post("form/", { templateId })).json.formId;
  const child = (await admin.post("form/", { templateId, parentIds: [parent] })).json.formId;
  // Asks for the documents together and gives hasTree in the order of the ids.
  const shown = async (client: TestClient, ...ids: string[]) =>
    Promise.all(ids.map(async (id) => (await client.get(`form/${id}`)).json.hasTree));
  await admin.put(`form/${child}/sync/${clientId}`);
  // At first the partner's company has the child but not the parent, so to it the child stands
  // alone. The owner sees relatives on both.
  expect([await shown(admin, parent, child), await shown(partner, child)]).toEqual([[true, true], [false]]);
  await admin.put(`form/${parent}/sync/${clientId}`);
  // Once the parent has been handed over too, each of the two has a relative that the partner can
  // see.
  expect(await shown(partner, parent, child)).toEqual([true, true]);
});

test("from an old list, nobody takes a document away from the partner that a colleague has shared it with", async () => {
  const { admin } = examples;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  // A second partner that could receive documents of this template, so the refusals below don't
  // come from a missing partnership.
  const invited = (await admin.post("partner/", { name: "Weaver", originTemplateIds: [templateId] })).json;
  const [{ clientId, shortName }] = (await admin.get("account/link/")).json;
  const shared = (await admin.post("form/", { templateId })).json.formId;
  await admin.put(`form/${shared}/sync/${clientId}`);
  // Three requests that an outdated list could lead to: hand over to the other partner, withdraw
  // from it, or link it through the document. They run one after the other, and each must name the
  // partner that really has the document.
  const refusals = [
    await admin.put(`form/${shared}/sync/${invited.clientId}`),
    await admin.delete(`form/${shared}/sync/?tenantId=${invited.clientId}`),
    await admin.post("partner/", { existingTenantId: invited.clientId, originFormId: shared }),
  ];
  for (const { status, text } of refusals)
    expect([status, text]).toEqual([409, expect.stringContaining(shortName)]);
  // The refused requests have left the link as it was. Withdrawing from the right partner then
  // works.
  expect((await admin.get(`form/${shared}`)).json.sync).toMatchObject({ clientId });
  expect((await admin.delete(`form/${shared}/sync/?tenantId=${clientId}`)).json.sync).toBeNull();
});

test("customer service keeps the document that it is editing for a company, which learns who that is", async () => {
  const { partner, server } = examples;
  const [{ clientId: ownerId }] = (await partner.get("account/link/")).json;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await partner.post("template/", { published: true, syncSettings })).json;
  const made = (await partner.post("form/", { templateId })).json;
  await partner.post(`forms/${made.formId}/share`, { tenantId: ownerId });
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  // From here on, service works inside the company that the new document belongs to.
  await service.post("account/switch", { tenantId: made.clientId });
  expect((await service.get(`form/${made.formId}?applyLock=true`)).status).toBe(200);
  await partner.delete(`forms/${made.formId}/share/${ownerId}`);
  // Withdrawing the share must not end the lock that service holds for the owner. Status 423,
  // Locked, shows that the document is still taken.
  expect((await partner.get(`form/${made.formId}?applyLock=true`)).status).toBe(423);

  const invitation = { name: "Spinner", originTemplateIds: [templateId] };
  const { clientId } = (await partner.post("partner/", invitation)).json;
  // The switch answers with the user id that service has in the invited company. Looking it up
  // there must give a name and address, not an unknown user.
  const { userId } = (await service.post("account/switch", { tenantId: clientId })).json;
  expect((await service.get(`userinfo/${userId}`)).json).toBe("Vexo Service <service@vexo.example>");
});

test("a company's dividers are its own: a partner neither changes them, nor gets them with a copy", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await partner.get("account/link/")).json;
  const syncSettings = [{ categories: [], shared: true, published: true }];
  const mergeSettings = { action: Const.MERGE_ACTION_COPY, target: 1, mapAllKeys: true };
  const { templateId } = (await admin.post("template/", { published: true, syncSettings, mergeSettings }))
    .json;
  // The document belongs to the partner here and goes to the admin's company, so the admin is the
  // one who must leave the dividers alone.
  const made = (await partner.post("form/", { templateId, divs: ["Line 1"] })).json;
  await partner.put(`form/${made.formId}/sync/${clientId}`);
  // The answer has a single form and no list, which is the case where the merge route sends the
  // content back without storing it.
  const copied = await admin.post("form/merge/", { formIds: [made.formId], templateId });
  expect(copied.json.form.divs).toEqual([]);
  const taken = (await admin.get(`form/${made.formId}?applyLock=true`)).json;
  const sent = await admin.put(`form/${made.formId}`, { ...taken, divs: ["Asia"] });
  expect([sent.status, sent.json.divs]).toEqual([200, ["Line 1"]]);
});

test("a tag that is cleared when a document comes from elsewhere stays until it comes back", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const { tagId } = (await admin.post("tag/", { name: "At the factory", clearOnSync: true })).json;
  const { formId } = (await admin.post("form/", { templateId, tags: [tagId] })).json;
  const tags = async () => (await admin.get(`form/${formId}`)).json.tags;
  await admin.put(`form/${formId}/sync/${clientId}`);
  // Going away doesn't clear the tag. Being handed back does.
  expect(await tags()).toEqual([tagId]);
  await partner.put(`form/${formId}/sync/`);
  expect(await tags()).toEqual([]);

  await admin.put(`form/${formId}/sync/${clientId}`);
  // The first round has cleared the tag, so it is set again while the document is away.
  // Withdrawing the document must clear it just as handing it back did.
  await admin.put(`form/${formId}/tag/${tagId}`);
  await admin.delete(`form/${formId}/sync/`);
  expect(await tags()).toEqual([]);
});

test("a partner's own tag doesn't make the owner's saved copy an outdated one, and outlasts it", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const { formId } = (await admin.post("form/", { templateId })).json;
  const shared = `form/${formId}`;
  await admin.post(`forms/${formId}/share`, { tenantId: clientId });
  const { tagId } = (await partner.post("tag/", { name: "To Be Billed" })).json;
  await partner.put(`${shared}/tag/${tagId}`);
  // Taken after the partner has tagged the document, so the save happens with a tag in place that
  // belongs to the other company.
  const taken = (await admin.get(`${shared}?applyLock=true`)).json;
  const saved = (await admin.put(shared, { ...taken, title: "Changed" })).json;
  // The time in the answer must equal that of a fresh reading. If the partner's tag made them
  // differ, the owner's copy would look outdated right after saving.
  expect(saved.lastChange).toBe((await admin.get(shared)).json.lastChange);
  expect((await partner.get(shared)).json.tags).toEqual([tagId]);
});

test("what a partner notes with a tag of its own hides the document from nobody else, and is no part of their history", async () => {
  const { admin, inspector, inspectorRole: role, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const { templateId } = (await admin.get(`form/${formId}`)).json;
  const document = (await admin.post("form/", { templateId, title: "Noted" })).json.formId;
  await admin.post(`forms/${document}/share`, { tenantId: clientId });
  // Lets the inspector's role see just those documents that don't have a tag named "Spoilt".
  const restrictor = { segments: [{ data: [{ k: "$tag", v: "Spoilt", negate: true }] }] };
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor });
  // What the inspector gets: the status of the document, the number of search results and the
  // length of the history.
  const seen = async () => [
    (await inspector.get(`form/${document}`)).status,
    (await inspector.get("form/?search=Noted")).json.total,
    (await inspector.get(`form/${document}/history`)).json.length,
  ];
  // Each company makes its own tag with the same name, so the rule of the role could confuse them
  // if it went by the name alone.
  const tagged = async (client: TestClient) => {
    const { tagId } = (await client.post("tag/", { name: "Spoilt", group: "State" })).json;
    await client.put(`form/${document}/tag/${tagId}`);
    return tagId;
  };
  const before = await seen();
  const theirs = await tagged(partner);
  // The partner's tag changes none of the three values for the inspector.
  expect([before, await seen()]).toEqual([
    [200, 1, 2],
    [200, 1, 2],
  ]);
  // The partner's own history has one entry more than the inspector's two.
  expect((await partner.get(`form/${document}/history`)).json).toHaveLength(3);
  // Searching by the partner's tag finds the document for the partner and nothing for the owner.
  const found = [admin, partner].map((client) => client.get(`form/?search=Noted&tag=${theirs}`));
  expect((await Promise.all(found)).map(({ json }) => json.total)).toEqual([0, 1]);
  // It keeps its name to itself, too.
  await partner.put(`tag/${theirs}`, { name: "Broken", changedFrom: { name: "Spoilt" } });
  // The partner has renamed its tag to "Broken". The rule in the other company's role must still
  // say "Spoilt".
  const { json } = await admin.get("account/role/");
  expect(json.find(({ roleId }: { roleId: string }) => roleId === role.roleId).restrictor).toEqual(
    restrictor,
  );

  // The same name on a tag of the owner's company does hide the document. The refused history is
  // no list, so its length is undefined. The role is then reset, because later tests use the
  // inspector again.
  await tagged(admin);
  expect(await seen()).toEqual([404, 0, undefined]);
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor: null });
});

test("partners of one document don't learn of each other, and find it by the company that it comes from", async () => {
  const { admin, partner, server } = examples;
  const service = await TestClient.signedIn(server.address, "service@vexo.example");
  const syncSettings = [{ categories: [], shared: true, published: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const invitation = { name: "Mill", originTemplateIds: [templateId] };
  const { clientId: millId } = (await admin.post("partner/", invitation)).json;
  // This tag comes along with the template, so both partners know it and may set it.
  const tag = { name: "Seen", syncInject: true, authorizeAll: true, templateIds: [templateId] };
  const { tagId } = (await admin.post("tag/", tag)).json;
  const shared = (await admin.post("form/", { templateId })).json.formId;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  for (const tenantId of [clientId, millId]) await admin.post(`forms/${shared}/share`, { tenantId });
  // Service stands in for the second partner from here on.
  await service.post("account/switch", { tenantId: millId });
  await partner.put(`form/${shared}/tag/${tagId}`);
  const tagger = async (client: TestClient) =>
    (await client.get(`userinfo/form/${shared}/tag/${tagId}`)).json;
  const lan = "Lan Pham <admin@partner.example>";
  // The owner learns who has set the tag. The other partner learns that somebody has, but not who.
  expect([await tagger(admin), await tagger(service)]).toEqual([lan, "Unknown user"]);
  const changers = async (client: TestClient) =>
    (await client.get(`form/${shared}/history`)).json.map(({ user }: { user: string }) => user);
  expect(await changers(admin)).toEqual(["Ingrid Solberg", "Lan Pham", "Lan Pham"]);
  // The history has the same three entries for the second partner, with the names of the first
  // partner's people replaced.
  expect(await changers(service)).toEqual(["Ingrid Solberg", "Unknown user", "Unknown user"]);
  const take = async (client: TestClient) => (await client.get(`form/${shared}?applyLock=true`)).text;
  await take(partner);
  // The message says that the document is taken, without telling by whom.
  expect(await take(service)).toContain("This document is being edited by somebody else.");
  await partner.delete(`form/${shared}/lock`);
  const topics = [{ topicId: shared, topicType: "form" }];
  const { channel } = (await admin.post("chat/channels/topic", { topics })).json;
  const hears = async (client: TestClient) =>
    (await client.get(`chat/channels/${channel.channelId}/messages`)).status === 200;
  // Not even when they are partners of each other.
  await service.post("admin/client/", { name: "Mill", existingTenantId: millId, originTenantId: clientId });
  // The first partner can read the chat about the document, the second can't.
  expect([await hears(partner), await hears(service)]).toEqual([true, false]);
  const ofMill = { email: "mill@vexo.example", view: "All" };
  const { userId } = (await service.post("users/", ofMill)).json;
  const members = `chat/channels/${channel.channelId}/members`;
  // The owner may still bring somebody from the second partner into the channel by hand.
  expect((await admin.post(members, { tenantId: millId, userId })).status).toBe(200);
  const foundBy = async (client: TestClient, companyId: string) => {
    const { forms } = (await client.get(`form/?template=${templateId}&sync=${companyId}`)).json;
    return forms.length;
  };
  const [{ clientId: ownerId }] = (await partner.get("account/link/")).json;
  // The owner finds the document by a partner it is shared with, and a partner finds it by the
  // owner. A search by the other partner must give 0, or it would reveal that the two have the
  // document in common.
  expect([await foundBy(admin, millId), await foundBy(partner, ownerId)]).toEqual([1, 1]);
  expect(await foundBy(partner, millId)).toBe(0);

  // A tag that comes with the template is for all who have that.
  const made = (await service.post("form/", { templateId })).json.formId;
  await service.post(`forms/${made}/share`, { tenantId: clientId });
  expect((await partner.put(`form/${made}/tag/${tagId}`)).json.tagIds).toEqual([tagId]);

  await service.post("account/switch", { tenantId: ownerId });
  const interrupt = async (connectionDisabled: boolean) =>
    expect((await service.put(`partner/${clientId}`, { connectionDisabled })).status).toBe(200);
  await interrupt(true);
  // While the connection is interrupted, the owner can still see who set the tag. It is restored
  // afterwards.
  expect(await tagger(admin)).toBe(lan);
  await interrupt(false);
});

test("a partner sends what it has made of a shared template to the template's owner, and to nobody else", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true, published: true }];
  const accessRestriction = { keyRestrictions: [{ key: "margin", type: 2 }] };
  const shared = { ...syncSettings[0], accessRestriction };
  const template = { published: true, syncSettings: [shared], keyMap: [{ key: "margin" }] };
  const { templateId } = (await admin.post("template/", template)).json;
  // Another partner with the same template. It must not turn up among the targets below.
  await admin.post("partner/", { name: "Spinner", originTemplateIds: [templateId] });
  const data = [{ k: "margin", v: "a default" }];
  const made = (await partner.post("form/", { templateId, data })).json.formId;
  const targets = (await partner.get(`template/${templateId}/sync/`)).json;
  // An array has to match in length too, so the owner is the sole target.
  expect(targets).toMatchObject([{ name: "Fjellheim Outdoor" }]);
  await partner.put(`form/${made}/sync/${targets[0].tenantId}`);
  // The document also carries a value for the restricted key, and it still reaches the owner, who
  // can edit it.
  expect((await admin.get(`form/${made}`)).json).toMatchObject({ editable: true });
});

test("that a document has come back is told to who has made it, given it away or watches it; to all once none of them is left", async () => {
  const { admin, partner, inspector } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const author = users.find(({ email }) => email === "inspector@vexo.example");
  await admin.put(`users/${author?.userId}`, { permit: "All" });
  const { templateId } = (await admin.get(`form/${formId}`)).json;
  const own = (await inspector.post("form/", { templateId })).json.formId;
  const countNews = async (client: TestClient, about: string) =>
    (await toldTo(client, about)).filter((text) => text.includes("Returned by")).length;
  // Sends a document to the partner and back, then counts the news of returns for admin and
  // inspector, in that order.
  const returned = async (giver: TestClient, about: string) => {
    await giver.put(`form/${about}/sync/${clientId}`);
    await partner.put(`form/${about}/sync/`);
    return [await countNews(admin, about), await countNews(inspector, about)];
  };
  // The inspector has made the document and given it away, so the admin hears nothing. When the
  // admin gives it away next, both are told: one as the giver, the other as the maker, whose count
  // rises to 2.
  expect(await returned(inspector, own)).toEqual([0, 1]);
  expect(await returned(admin, own)).toEqual([1, 2]);
  // Given away now, because the inspector is deleted before the document comes back.
  await inspector.put(`form/${own}/sync/${clientId}`);
  // Earlier tests have already returned this document, so the counts are compared with those from
  // before the inspector watches it.
  const [ofAdmin, ofInspector] = await returned(admin, formId);
  await inspector.put(`form/${formId}/watch`);
  expect(await returned(admin, formId)).toEqual([ofAdmin + 1, ofInspector + 1]);
  await admin.delete(`users/${author?.userId}`);
  await partner.put(`form/${own}/sync/`);
  // With its maker and giver deleted, nobody in particular is left to tell. The news goes to
  // everybody, and the admin's count rises from 1 to 2.
  expect(await countNews(admin, own)).toBe(2);
});
