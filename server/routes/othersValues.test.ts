/*
 * Checks, through the HTTP API of a test server, that values hidden from a user or a partner
 * company neither leak nor get lost. An admin sets up templates, documents and tags, and then the
 * inspector or the partner reads, edits or shares them. Most tests compare what the restricted
 * user gets with what the admin still has. All tests share one server, the signed-in users and two
 * tags, so whoever changes the inspector's rights or the settings of a tag that others count on
 * sets them back at the end. Helpers create a new template and document for each case.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { attach } from "../testing/attach.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let partnerId: string;
let inspectorId: string;
let confidential: string;
/** Of the same group as the confidential one, and anybody's to set. */
let seen: string;

beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  [{ clientId: partnerId }] = (await admin.get("account/link/")).json;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  inspectorId = users.find(({ email }) => email === "inspector@vexo.example")?.userId ?? "";
  // With full rights in the profile, whatever the inspector doesn't get below is due to a
  // restriction and not to a missing right.
  await admin.put(`users/${inspectorId}`, { view: "All", edit: "All", delete: "All", permit: "All" });
  // Both tags belong to the group Secrecy, in which a new tag pushes out the one a document has.
  // Several tests depend on that: setting Seen would take off Confidential and so uncover the
  // price.
  const tag = async (sent: object) => (await admin.post("tag/", { group: "Secrecy", ...sent })).json.tagId;
  confidential = await tag({ name: "Confidential" });
  seen = await tag({ name: "Seen", authorizeAll: true });
});
afterAll(() => examples.server.end());

const price = { k: "price", v: 4711 };
/**
 * In these tests a key restriction of type 2 leaves the value out of everything that is read. Keys
 * that aren't listed stay readable unless defaultKeyRestrictionType says otherwise.
 */
const hidesPrice = { isBlacklist: true, keyRestrictions: [{ key: "price", type: 2 }] };

/** A template whose price is hidden from inspectors. */
async function newTemplate(restriction: object = {}, more: object = {}): Promise<string> {
  // The restriction is spread last, so it can replace the inspector's role or the keys. With
  // tagIds the price is hidden only while the document has one of these tags. Members in `more`
  // replace whole parts of the template, even the accessRestriction, as a null there does.
  const { admin, inspectorRole } = examples;
  const userRoleIds = [inspectorRole.roleId];
  const { templateId } = (
    await admin.post("template/", {
      pages: [{ xtype: "page", items: ["note", "price"].map((key) => ({ xtype: "textfield", key })) }],
      keyMap: [{ key: "note" }, { key: "price" }],
      accessRestriction: { ...hidesPrice, userRoleIds, ...restriction },
      syncSettings: [{ categories: [], shared: true }],
      ...more,
    })
  ).json;
  await admin.post(`template/publish/${templateId}`);
  return templateId;
}

/**
 * The document has the price unless `more` brings its own data, because that is spread last.
 */
async function newDocument(templateId: string, more: object = {}): Promise<string> {
  return (await examples.admin.post("form/", { templateId, data: [price], ...more })).json.formId;
}

/**
 * An empty list means that the price was left out for this user. Undefined means that the answer
 * had no data at all, as for a document that a merge has replaced.
 */
const valuesFor = async (client: TestClient, formId: string) =>
  (await client.get(`form/${formId}`)).json.data;

test("where a hidden field lay is hidden with its value, and survives the uploads of those who don't see it", async () => {
  const { admin, inspector, partner } = examples;
  const at = (x: number, key?: string) => ({
    key,
    location: { coordinates: [x, 60] },
    timestamp: "2026-01-01",
  });
  const [hidden, open, onTheWay] = [at(1, "price"), at(2, "note"), at(3)];
  // The same restriction is given twice: here for the partner, and by newTemplate for the
  // inspector's role. Both must therefore miss the marker at 1, while the one at 3, which has no
  // key, is shown to them.
  const syncSettings = [{ categories: [], shared: true, accessRestriction: hidesPrice }];
  const templateId = await newTemplate({}, { syncSettings });
  const formId = await newDocument(templateId, { locationMarkers: [hidden, open, onTheWay] });
  await admin.post(`forms/${formId}/share`, { tenantId: partnerId, locked: true });
  const markersFor = async (client: TestClient, query = "") =>
    (await client.get(`form/${formId}${query}`)).json.locationMarkers;
  expect(await markersFor(partner)).toEqual([open, onTheWay]);
  // The raw text of the list answer is searched, so the coordinates of the hidden marker would be
  // found in whatever member they turned up.
  expect((await inspector.get(`form/?form=${formId}`)).text).not.toContain("[1,60]");

  const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
  expect(taken.locationMarkers).toEqual([open, onTheWay]);
  const added = at(4, "note");
  // The inspector sends the markers 2, 3, 4 and 5. The one at 5 is dropped because it claims the
  // hidden field, and the one at 1, which he never got, is kept, so the admin finds 1, 2, 3 and 4.
  await inspector.put(`form/${formId}`, {
    ...taken,
    locationMarkers: [...taken.locationMarkers, added, at(5, "price")],
  });
  expect(await markersFor(admin)).toEqual([hidden, open, onTheWay, added]);
});

test("a value that was hidden when a device got the document survives, also when another device has got it since", async () => {
  const { admin, inspector } = examples;
  const formId = await newDocument(await newTemplate({ tagIds: [confidential] }), { tags: [confidential] });
  // The device is part of the request because what was hidden has to be remembered for each device
  // and not just for the user.
  const take = async (device: string) =>
    (await inspector.get(`form/${formId}?applyLock=true&device=${device}`)).json;
  const phone = await take("phone");
  expect(phone.data).toEqual([]);
  await admin.delete(`form/${formId}/tag/${confidential}`);
  expect((await take("laptop")).data).toEqual([price]);
  // The phone sends back the empty data it got while the tag was on. Measured against what the
  // laptop got later, that would look like a deletion of the price; measured against the phone's
  // own copy, nothing was deleted.
  await inspector.put(`form/${formId}?device=phone`, phone);
  expect((await admin.get(`form/${formId}`)).json).toMatchObject({ data: [price], tags: [] });
});

test("whoever has a document open when a field is closed is told what of it wasn't taken over", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({ tagIds: [confidential] });
  const formId = await newDocument(templateId);
  const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
  await admin.put(`form/${formId}/tag/${confidential}`);
  // The price was visible when the document was taken and is hidden by the time this arrives. The
  // note has to be stored all the same, so one refused value doesn't spoil the whole upload.
  const data = [
    { k: "price", v: "4.90" },
    { k: "note", v: "Late" },
  ];
  await inspector.put(`form/${formId}`, { ...taken, data });
  expect((await admin.get(`form/${formId}`)).json.data).toContainEqual(data[1]);
  const news = (await inspector.get("notification")).json.map(({ text }: { text: string }) => text);
  // The pattern allows no semicolon between the phrase and 4.90 and wants the text to end there,
  // so the price has to be the last thing named.
  expect(news).toContainEqual(expect.stringMatching(/no longer change it: [^;]*4\.90$/));
});

test("a tag that hides values is pushed out neither by another one of its group, nor by an edit", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({ tagIds: [confidential] });
  const formId = await newDocument(templateId, { tags: [confidential] });
  // Seen may be set by anybody, so the refusal comes from what it would push out and not from a
  // missing right to the tag.
  expect((await inspector.put(`form/${formId}/tag/${seen}`)).status).toBe(409);
  const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
  // An edit isn't refused for its tags as the direct request is: it goes through, but Confidential
  // stays and the price remains hidden.
  const sent = (await inspector.put(`form/${formId}`, { ...taken, tags: [seen] })).json;
  expect(sent).toMatchObject({ tags: [confidential], data: [] });
  // With clearOnEdit an edit normally takes the tag off. For somebody from whom the tag hides a
  // value that would uncover it, so the price has to be still missing after the edit.
  await admin.put(`tag/${confidential}`, { clearOnEdit: true });
  await inspector.put(`form/${formId}`, { ...sent, title: "Edited" });
  expect(await valuesFor(inspector, formId)).toEqual([]);
  // Who may not change a page doesn't see it.
  const lockedPage = { xtype: "page", itemId: "_prices", items: [{ xtype: "textfield", key: "price" }] };
  const byPage = { tagIds: [confidential], keys: ["_prices"], keyRestrictions: [] };
  // Here no key is restricted at all: the restriction names only the itemId of the page, and the
  // price is hidden because its field lies on that page.
  const behindPage = await newDocument(await newTemplate(byPage, { pages: [lockedPage] }), {
    tags: [confidential],
  });
  await inspector.put(`form/${behindPage}`, (await inspector.get(`form/${behindPage}?applyLock=true`)).json);
  expect(await valuesFor(inspector, behindPage)).toEqual([]);
  // With type 1 the tag hides nothing from the inspector, so clearOnEdit works as usual and his
  // edit leaves the document without tags.
  const keyRestrictions = [{ key: "price", type: 1 }];
  const locked = await newDocument(await newTemplate({ tagIds: [confidential], keyRestrictions }), {
    tags: [confidential],
  });
  const approved = (await inspector.get(`form/${locked}?applyLock=true`)).json;
  expect((await inspector.put(`form/${locked}`, { ...approved, title: "Edited" })).json.tags).toEqual([]);
  // The tag is shared with the tests that follow, so its setting is put back. The admin, from whom
  // nothing is hidden, may then replace Confidential by Seen.
  await admin.put(`tag/${confidential}`, { clearOnEdit: false });
  expect((await admin.put(`form/${formId}/tag/${seen}`)).json).toMatchObject({ tagIds: [seen] });

  const accessRestriction = { ...hidesPrice, tagIds: [confidential] };
  // This time the tag stands only in the restriction meant for partners, and the sync settings are
  // emptied before the document is made. The inspector still can't replace the tag.
  const sharedId = await newTemplate({}, { syncSettings: [{ shared: true, accessRestriction }] });
  await admin.put(`template/${sharedId}/sync/settings`, []);
  const atPartner = await newDocument(sharedId, { tags: [confidential] });
  expect((await inspector.put(`form/${atPartner}/tag/${seen}`)).status).toBe(409);
});

test("whoever manages tags doesn't let themselves take off one that hides something from them", async () => {
  const { admin, inspector } = examples;
  await newTemplate({ tagIds: [confidential] });
  const path = `users/${inspectorId}`;
  await admin.put(path, { roles: ["WorkflowAdmin"] });
  const change = async (sent: object, tagId = confidential) =>
    (await inspector.put(`tag/${tagId}`, sent)).status;
  // Each of these changes is refused because the tag hides the price from the inspector. With
  // authorizeAll anybody could set it, and with clearOnEdit a mere edit would take it off. A new
  // colour changes nothing about who sees what and is accepted.
  for (const sent of [{ authorizeAll: true }, { divs: ["Europe"] }, { clearOnEdit: true }])
    expect(await change(sent)).toBe(403);
  expect(await change({ bgColor: "#123456" })).toBe(200);
  // Conditions of roles know a tag by its id.
  expect(await change({ name: confidential }, seen)).toBe(400);
  // A role that names a tag which is still to come would cover what has this one.
  const restrictor = { segments: [{ data: [{ k: "$tag", v: "Released" }] }] };
  const { roleId } = (await admin.post("account/role/", { name: "Readers", restrictor })).json;
  // The first name is the one in the role's condition and is refused. The second differs by one
  // character and is accepted, so the tag keeps that name from here on; later tests use it by its
  // id only.
  expect([await change({ name: "Released" }, seen), await change({ name: "Released?" }, seen)]).toEqual([
    403, 200,
  ]);
  await admin.delete(`account/role/${roleId}`);
  await admin.put(path, { roles: [] });
});

// The restrictions are functions because the table is built when the tests are collected, before
// beforeAll has run: `seen` read directly would still be undefined.
test.each([
  ["nothing is hidden from the partner", () => null, 403],
  ["the same is hidden from the partner", () => hidesPrice, 200],
  ["only some of the partner's people don't see it", () => ({ ...hidesPrice, userRoleIds: ["x"] }), 403],
  ["a tag hides it there that he can take off", () => ({ ...hidesPrice, tagIds: [seen] }), 403],
])("nobody hands a partner what is hidden from himself: %s", async (_, restriction, status) => {
  const { admin, inspector } = examples;
  const syncSettings = [{ categories: [], shared: true, accessRestriction: restriction() }];
  const mergeSettings = { action: Const.MERGE_ACTION_REPLACE, target: 1, mapAllKeys: true };
  const templateId = await newTemplate({}, { syncSettings, mergeSettings });
  const invitation = { existingTenantId: partnerId, originTemplateIds: [templateId] };
  const ways = [
    (formId: string) => inspector.put(`form/${formId}/sync/${partnerId}`),
    (formId: string) => inspector.post(`forms/${formId}/share`, { tenantId: partnerId }),
    (formId: string) => inspector.post("partner/", { ...invitation, originFormId: formId }),
  ];
  // Each way gets a new document, since one that the partner already has may be passed on again,
  // as the end of this test shows. The function's source text serves as the message, so a failure
  // tells which way it was.
  for (const send of ways) {
    const answer = await send(await newDocument(templateId, { tags: [seen] }));
    expect([answer.status, answer.text], String(send)).toEqual([
      status,
      status === 200
        ? expect.anything()
        : expect.stringContaining("Parts of this document are hidden from you"),
    ]);
  }
  // A merge that replaces its source is another way to hand values over. If it is allowed, the new
  // document has the price and the source can't be read any more. If not, the new one lacks the
  // price and the source keeps it, so nothing is lost.
  const source = await newDocument(templateId, { tags: [seen] });
  const order = { formIds: [source], templateId, syncTo: [partnerId] };
  const [made] = (await inspector.post("form/merge/", order)).json.forms;
  const left = [await valuesFor(admin, made.formId), await valuesFor(admin, source)];
  expect(left, "what replaces it").toEqual(status === 200 ? [[price], undefined] : [[], [price]]);

  // Once the admin has handed the document over, the inspector's request succeeds in every row of
  // the table, whatever is hidden from him.
  const handedOver = await newDocument(templateId, { tags: [seen] });
  await admin.put(`form/${handedOver}/sync/${partnerId}`);
  expect((await inspector.put(`form/${handedOver}/sync/${partnerId}`)).status).toBe(200);
});

test("what is hidden from a partner stays hidden when the template is no longer shared with it", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true, accessRestriction: hidesPrice }];
  const templateId = await newTemplate({}, { syncSettings });
  const formId = await newDocument(templateId);
  await admin.put(`form/${formId}/sync/${partnerId}`);
  // Replaces all sync settings of the template and returns what the partner then reads. Unsharing
  // or emptying them keeps the price hidden; only an entry that shares the template without a
  // restriction opens it.
  const after = async (settings: object[]) => {
    await admin.put(`template/${templateId}/sync/settings`, settings);
    return valuesFor(partner, formId);
  };
  expect(await after([{ ...syncSettings[0], shared: false }])).toEqual([]);
  expect(await after([])).toEqual([]);
  expect(await after([{ shared: true }])).toEqual([price]);

  // From here on the entries are tied to a category. The restriction for factories hides the price
  // also while the partner is a supplier. After the partner has become a factory, an open entry
  // for suppliers gives it nothing. It stays a factory afterwards, which later tests don't notice
  // because their settings name no category.
  expect(await after([{ ...syncSettings[0], categories: ["factory"] }])).toEqual([]);
  const service = await TestClient.signedIn(admin.address, "service@vexo.example");
  const change = (category: string) => service.put(`admin/client/${partnerId}`, { category });
  await change("supplier");
  expect(await valuesFor(partner, formId)).toEqual([]);
  await change("factory");
  await after([{ shared: true, categories: ["supplier"] }]);
  expect(await valuesFor(partner, formId), "what its former category may see is no concern of it").toEqual(
    [],
  );
});

test("what lies where a hidden field was before is hidden with it", async () => {
  const { admin, inspector } = examples;
  // The itemId stays the same while the key changes from price to cost, which marks both as the
  // same field. The null replaces the usual restriction, so at first the inspector can read the
  // value.
  const design = (key: string) => ({
    pages: [{ xtype: "page", items: [{ xtype: "textfield", itemId: "_price", key }] }],
    keyMap: [{ key }],
    accessRestriction: null,
  });
  const templateId = await newTemplate({}, design("price"));
  const formId = await newDocument(templateId);
  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  await admin.put(`template/${templateId}`, { id: "copy", lastChange, ...design("cost") });
  expect(await valuesFor(inspector, formId)).toEqual([price]);
  // The restriction names only the new key, whereas the document still has its value under the old
  // one. It has to be hidden nevertheless, because the field with this itemId once had the key
  // price.
  const restriction = { isBlacklist: true, keyRestrictions: [{ key: "cost", type: 2 }] };
  await admin.put(`template/${templateId}/settings/accessrestrictions`, restriction);
  expect(await valuesFor(inspector, formId)).toEqual([]);
});

test("the values of a hidden field stay hidden when the field is taken out of the template", async () => {
  const { admin, inspector } = examples;
  // The reverse of the usual restriction: every key is hidden by default, and type 0 exempts the
  // note.
  const allButNote = { keyRestrictions: [{ key: "note", type: 0 }], defaultKeyRestrictionType: 2 };
  for (const [value, restriction] of [
    ["Cheap", allButNote],
    ["Dear", {}],
  ] as const) {
    const templateId = await newTemplate(restriction);
    const data = [
      { k: "price", v: value },
      { k: "price-display", v: `${value} shown` },
      { k: "note-display", v: `${value} note` },
    ];
    const formId = await newDocument(templateId, { data });
    const template = (await admin.get(`template/${templateId}`)).json;
    const [{ items, ...page }] = template.pages;
    // Only the first field, the note, is kept, and the key map loses the price as well. Nothing in
    // the current template names the price any more, yet its value and its display text have to
    // stay hidden.
    const pages = [{ ...page, items: items.slice(0, 1) }];
    await admin.put(`template/${templateId}`, { ...template, pages, keyMap: [{ key: "note" }] });
    expect(await valuesFor(inspector, formId)).toEqual(data.slice(2));
    expect(await valuesFor(admin, formId)).toEqual(data);
    // Even a count could give a hidden value away. Each pair below is the total for the admin and
    // for the inspector: both find the note's text, but only the admin finds the price by its
    // display text or its value. The differing values keep the documents of the two rounds apart.
    const queries = [`search=${value} note`, `search=${value} shown`, `fieldValues=price:${value}`];
    const counts = queries.map(async (query) => {
      const answers = [admin, inspector].map((client) => client.get(`form/?${query}`));
      return (await Promise.all(answers)).map(({ json }) => json.total);
    });
    expect(await Promise.all(counts), value).toEqual([
      [1, 1],
      [1, 0],
      [1, 0],
    ]);
  }
});

test("a partner can't read a hidden value by setting up roles with conditions on it", async () => {
  const { admin, partner } = examples;
  const newGuess = async (accessRestriction: object) => {
    const syncSettings = [{ categories: [], shared: true, accessRestriction }];
    const formId = await newDocument(await newTemplate({}, { syncSettings }), { title: "Guess" });
    await admin.put(`form/${formId}/sync/${partnerId}`);
    return formId;
  };
  // Two documents with the same price: the first always hides it from the partner, the second only
  // under a tag that it doesn't have. Results below are given in this order, and the second shows
  // that a condition works where the value may be seen.
  const hiding = await newGuess({ ...hidesPrice, defaultKeyRestrictionType: 2 });
  const open = await newGuess({ ...hidesPrice, tagIds: [confidential] });
  const { roleId } = (await partner.post("account/role/", { name: "Guess", view: "All" })).json;
  const guesser = await colleagueOf(partner, roleId);
  const isSeenIf = async (condition: object) => {
    const restrictor = { segments: [{ data: [condition] }] };
    await partner.put(`account/role/${roleId}`, { restrictor });
    const { forms }: { forms: { formId: string }[] } = (await guesser.get("form/?search=Guess")).json;
    const isFound = [hiding, open].map((id) => forms.some(({ formId }) => formId === id));
    const isRead = [hiding, open].map(async (id) => (await guesser.get(`form/${id}`)).status === 200);
    // The list and the direct request have to agree, or one of them would tell what the other
    // conceals.
    expect(await Promise.all(isRead)).toEqual(isFound);
    return isFound;
  };
  // The price is 4711, so "above 0" and "not 1" are both true, but only the open document may
  // match. Null must not match the hiding one either, or a hidden value would pass for an empty
  // one. The condition with {price} finds neither, and those on a key and a tag that both
  // documents lack find both.
  for (const [condition, isFound] of [
    [{ k: "price", v: 0, symbol: ">" }, [false, true]],
    [{ k: "price", v: 1, negate: true }, [false, true]],
    [{ k: "price", v: null }, [false, false]],
    [{ k: "note", v: "{price}" }, [false, false]],
    [{ k: "order", v: 1, negate: true }, [true, true]],
    [{ k: "$tag", v: "Confidential", negate: true }, [true, true]],
  ] as const)
    expect(await isSeenIf(condition), JSON.stringify(condition)).toEqual(isFound);
});

test("what a partner's template hides from a shared role is hidden from those who have its copy", async () => {
  const { admin, partner } = examples;
  const templateId = await newTemplate();
  const shared = { name: "Worker", view: "All", templateIds: [templateId], syncInject: true };
  const { roleId } = (await admin.post("account/role/", shared)).json;
  // The restriction names the admin's own role. The partner's users have a copy with another id,
  // linked by syncInjectOriginId, so the server has to follow that link to hide the price from the
  // worker.
  const accessRestriction = { ...hidesPrice, userRoleIds: [roleId] };
  await admin.put(`template/${templateId}/sync/settings`, [{ shared: true, accessRestriction }]);
  const formId = await newDocument(templateId);
  await admin.put(`form/${formId}/sync/${partnerId}`);
  const roles: { roleId: string; syncInjectOriginId?: string }[] = (await partner.get("account/role/")).json;
  const copy = roles.find((role) => role.syncInjectOriginId === roleId);
  const worker = await colleagueOf(partner, copy?.roleId);
  expect([await valuesFor(worker, formId), await valuesFor(partner, formId)]).toEqual([[], [price]]);
});

test("a tag that keeps a document from a role's members is pushed out by none of them", async () => {
  const { admin, inspector } = examples;
  const formId = await newDocument(await newTemplate(), { tags: [confidential] });
  // The template's restriction names no tag here. What ties the tag to who sees the document is
  // this role, which admits only documents without Confidential.
  const restrictor = { segments: [{ data: [{ k: "$tag", v: "Confidential", negate: true }] }] };
  const { roleId } = (await admin.post("account/role/", { name: "Clerk", edit: "All", restrictor })).json;
  await inspector.put(`form/${formId}/tag/${seen}`);
  expect((await admin.get(`form/${formId}`)).json.tags).toEqual([confidential]);
  // Left in place, the role would go on influencing who may change the tag in the tests that
  // follow.
  await admin.delete(`account/role/${roleId}`);
});

test("the partners that are suggested tell nothing of a hidden value", async () => {
  const { admin, inspector } = examples;
  const syncSettings = [{ categories: [], shared: true, syncMatchKeys: ["price"] }];
  const formId = await newDocument(await newTemplate({}, { syncSettings }));
  // The partner is suggested if the value under a match key is among these texts; the number 4711
  // matches "4711". A suggestion would therefore tell the inspector what the price is, so his list
  // has to be empty.
  await admin.put(`partner/${partnerId}`, { defaultTemplateMatches: ["4711"] });
  const suggestedTo = async (client: TestClient) =>
    (await client.post("forms/share/partners", { formIds: [formId] })).json[formId];
  expect(await suggestedTo(admin)).toMatchObject([{ tenantId: partnerId }]);
  expect(await suggestedTo(inspector)).toEqual([]);
});

test("what is pasted into a document that partners have lacks what is hidden from them", async () => {
  const { admin } = examples;
  const templateId = await newTemplate();
  // This lets documents of the source template be copied into those of the other one. The
  // restriction for partners is in the source template's sync settings, not in those of the
  // target.
  const paste = { targetId: "paste", templateId, action: Const.MERGE_ACTION_POPULATE, mapAllKeys: true };
  const syncSettings = [{ categories: [], shared: true, accessRestriction: hidesPrice }];
  const source = await newTemplate({}, { syncSettings, mergeTemplates: [paste] });
  const copied = await newDocument(source, { data: [price, { k: "note", v: "Torn" }] });
  const target = await newDocument(templateId, { data: [] });
  const pasted = async () => (await admin.get(`form/${copied}?copiedInto=${target}`)).json.data;
  expect(await pasted()).toHaveLength(2);
  // Only the target is shared, and the same request by the same admin now lacks the price: what
  // counts is who will see the target, not just who is pasting.
  await admin.put(`form/${target}/sync/${partnerId}`);
  expect(await pasted()).toEqual([{ k: "note", v: "Torn" }]);
});

test("a photo that somebody has pasted is stored, also when its first document is out of sight by then", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate();
  const files = [{ key: "photo", fileId: await upload(admin, "Seam") }];
  const copied = await newDocument(templateId, { files });
  const target = (await inspector.post("form/", { templateId, data: [] })).json.formId;
  // The answer isn't used. The request matters because it names the target, which is how the
  // server can learn that the inspector got the photo while he could still see its document.
  await inspector.get(`form/${copied}?copiedInto=${target}`);
  const taken = (await inspector.get(`form/${target}?applyLock=true`)).json;
  // With "Own" the admin's document is out of the inspector's sight, while the target, which he
  // created himself, remains open to him.
  await admin.put(`users/${inspectorId}`, { view: "Own" });
  expect((await inspector.put(`form/${target}`, { ...taken, files })).status).toBe(200);
  await admin.put(`users/${inspectorId}`, { view: "All" });
});

test("a partner is suggested, too, who was chosen before the field took several choices", async () => {
  const { admin } = examples;
  // The template now has the key with the suffix "._", but the document below has its value under
  // plain "supplier". The match has to bridge the two.
  const keyMap = ["supplier._", "supplier._-display"].map((key) => ({ key }));
  const syncSettings = [{ categories: [], shared: true, syncMatchKeys: ["supplier._"] }];
  const { templateId } = (await admin.post("template/", { keyMap, syncSettings })).json;
  const { formId } = (await admin.post("form/", { templateId, data: [{ k: "supplier", v: "4711" }] })).json;
  await admin.put(`partner/${partnerId}`, { defaultTemplateMatches: ["4711"] });
  const { json } = await admin.post("forms/share/partners", { formIds: [formId] });
  expect(json[formId]).toMatchObject([{ tenantId: partnerId }]);
});

test("a partner's history of a document begins with the state that was shared", async () => {
  const { admin, partner } = examples;
  const templateId = await newTemplate();
  const [secret, first] = [await upload(admin, "Margin"), await upload(admin, "Seam")];
  const formId = await newDocument(templateId, { files: [{ key: "photo", fileId: secret }] });
  const path = `form/${formId}`;
  const write = async (data: object[], fileId: string) =>
    admin.put(path, { ...(await admin.get(path)).json, data, files: [{ key: "photo", fileId }] });
  const note = (v: string) => [{ k: "note", v }];
  await write(note("Shared"), first);
  await admin.put(`${path}/sync/${partnerId}`);
  await partner.put(path, { ...(await partner.get(path)).json, data: note("Answered") });

  const all = (await admin.get(`${path}/history`)).json;
  // The first entry dates from before the sharing and is missing at the partner. The partner's
  // first entry has the time of the admin's second, but comes without data and files so that it
  // doesn't tell what was there before.
  const [{ timestamp }, shared] = all;
  const known = (await partner.get(`${path}/history`)).json;
  expect([all.length, known.length]).toEqual([4, 3]);
  expect(known).toMatchObject([
    { timestamp: shared.timestamp, data: [], files: [] },
    { data: note("Shared") },
    { data: note("Answered") },
  ]);
  expect((await partner.get(`${path}?versionTimestamp=${timestamp}`)).status).toBe(404);
  expect((await partner.get(`${path}?versionTimestamp=${shared.timestamp}`)).json.data).toEqual(
    note("Shared"),
  );
  // The photo that was replaced before the sharing can't be fetched by its id either, while the
  // one that was shared can.
  expect((await partner.get(`file/${secret}`)).status).toBe(404);
  expect((await partner.get(`file/${first}`)).text).toBe("Seam");
});

test("an import reads no list that its template names, but its company doesn't get", async () => {
  const { admin, partner } = examples;
  const prices = { name: "Prices", valueField: true, items: [{ id: "1", t: "Cup", v: "4711" }] };
  const valuesIn = async (client: TestClient, listId: string) => {
    const keyMap = [{ key: "price", name: "Price", type: "string", listReference: { type: "user", listId } }];
    const { templateId } = (await client.post("template/", { keyMap })).json;
    const { importId } = (await client.post("import/mappings/", { name: "Guess", templateId })).json;
    const body = new FormData();
    body.append("file", new Blob(["Price\nCup"]), "guess.csv");
    // The upload goes through fetch directly, which sends the form data as multipart with a
    // matching boundary.
    const path = `${client.address}/api/import/${importId}/job/`;
    const job = await (await fetch(path, { method: "POST", headers: client.identity, body })).json();
    expect((await client.get(`import/job/${job.sessionId}`)).json.msg).toBe("1 document created.");
    const [{ formId }] = (await client.get(`form/?templateId=${templateId}`)).json.forms;
    return (await valuesFor(client, formId))[0].v;
  };
  const { listId } = (await admin.post("list/", prices)).json;
  // The imported text is "Cup". For the admin, whose company has the list, it becomes the item's
  // value 4711. The partner's template names the same listId, but the text stays as it was, so
  // nothing of the list shows.
  expect([await valuesIn(admin, listId), await valuesIn(partner, listId)]).toEqual(["4711", "Cup"]);
});

test("an attachment of a hidden column stays hidden when its row is gone", async () => {
  const { admin, inspector } = examples;
  // Values in this panel have the row in their key, as in items.0.price, while the restriction
  // names the column without it: items.price.
  const items = { xtype: "dynamicpanel", key: "items", items: [{ xtype: "textfield", key: "price" }] };
  const keyRestrictions = [{ key: "items.price", type: 2 }];
  const pages = [{ xtype: "page", items: [items] }];
  const templateId = await newTemplate({ keyRestrictions }, { pages, keyMap: [{ key: "items.price" }] });
  const formId = await newDocument(templateId, { data: [{ k: "items.0.price", v: 5 }] });
  await attach(admin, `form/${formId}/attach/?key=items.0.price`, ["Offer"]);
  const taken = (await admin.get(`form/${formId}?applyLock=true`)).json;
  // The upload removes the row's value and also the attachment's keys, so nothing in what is sent
  // ties the attachment to the hidden column any more. The inspector's list must still be empty.
  const attachments = [{ ...taken.attachments[0], keys: [] }];
  await admin.put(`form/${formId}`, { ...taken, data: [], attachments });
  const lists = await Promise.all([admin, inspector].map((user) => user.get(`form/${formId}/attach/`)));
  expect(lists.map(({ json }) => json.length)).toEqual([1, 0]);
});

test("attachments of a hidden field are neither listed nor read", async () => {
  const { admin, inspector, partner } = examples;
  const formId = await newDocument(await newTemplate());
  const add = async (name: string, key: string) => {
    const path = `form/${formId}/attach/?passToPartners=true&passToChildren=true&key=${key}`;
    return (await attach(admin, path, [name])).json[0].attachmentId;
  };
  const [hidden, open, loose] = [
    await add("Offer", "price"),
    await add("Photo", "note"),
    await add("Letter", ""),
  ];
  // The attachments are passed on to children, so the child document has to hide the same one as
  // its parent.
  const child = (await admin.post("form/", { templateId: await newTemplate(), parentIds: [formId] })).json;
  const idsFor = async (client: TestClient, id: string) =>
    (await client.get(`form/${id}/attach`)).json.map((each: { attachmentId: string }) => each.attachmentId);
  for (const id of [formId, child.formId]) {
    expect(await idsFor(inspector, id)).toEqual([open, loose]);
    expect(await idsFor(admin, id)).toEqual([hidden, open, loose]);
  }
  expect((await inspector.get(`form/${formId}/attach/${hidden}/url`)).status).toBe(404);
  const form = (await admin.get(`form/${formId}`)).json;
  // Without data, the attachment of the price is what is still hidden from the inspector. That
  // alone has to stop him from handing the document over.
  await admin.put(`form/${formId}`, { ...form, data: [] });
  expect((await inspector.put(`form/${formId}/sync/${partnerId}`)).status).toBe(403);
  expect((await partner.get(`form/${formId}`)).status).toBe(404);
});

test("who watches a document hears of it as long as it can be seen, at a partner, too", async () => {
  const { admin, inspector, partner } = examples;
  const formId = await newDocument(await newTemplate(), { title: "Watched" });
  const path = `form/${formId}`;
  const rename = async (title: string) => admin.put(path, { ...(await admin.get(path)).json, title });
  const heardBy = async (client: TestClient) => {
    const all: { text: string; formIds: string[] }[] = (await client.get("notification/")).json;
    // Earlier tests leave notifications behind, so only those about this document count. The part
    // before the first line break is what is compared.
    return all
      .filter((each) => each.formIds.includes(formId))
      .map(({ text }) => text.split("<br>")[0])
      .sort();
  };
  await admin.post(`forms/${formId}/share`, { tenantId: partnerId });
  await inspector.put(`${path}/watch`);
  await partner.put(`${path}/watch`);
  await rename("A");
  await admin.delete(`forms/${formId}/share/${partnerId}`);
  const users: { userId: string; email: string }[] = (await admin.get("users/")).json;
  const { userId } = users.find(({ email }) => email === "inspector@vexo.example")!;
  await admin.put(`users/${userId}`, { view: "Own" });
  await rename("B");
  // The right is given back before the news is read. If the notification about B had been made and
  // merely filtered out, it would show up now. The partner, whose share is gone, doesn't even find
  // A.
  await admin.put(`users/${userId}`, { view: "All" });
  expect([await heardBy(inspector), await heardBy(partner)]).toEqual([["A"], []]);
});

/** A new user with one role, signed in. */
async function colleagueOf(admin: TestClient, roleId?: string): Promise<TestClient> {
  // The address is derived from the role, so each role can have one such colleague. The sign-in
  // takes two steps: a test route issues an ID token for the address, and the token login accepts
  // it for the new client.
  const email = `${roleId}@partner.example`;
  await admin.post("users/", { email, userRoleIds: [roleId], usesAD: true });
  const colleague = new TestClient(admin.address);
  const idToken = (await colleague.post("test/idtoken", { email })).json;
  await colleague.post("account/tokenlogin/", { idToken });
  return colleague;
}

async function upload(client: TestClient, text: string): Promise<string> {
  const type = { "content-type": "text/plain" };
  // The JSON of the answer is the file's id itself, not an object around it.
  return (await client.send("POST", "file/", new TextEncoder().encode(text), type)).json;
}
