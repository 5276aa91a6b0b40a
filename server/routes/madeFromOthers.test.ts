/*
 * Tests documents that are made from others through form/merge: what they take over, what stays
 * hidden from whom, what follows later changes, and what becomes of a document that is replaced.
 * The tests share one server and mostly the order template, and write their relations onto it
 * under the same target IDs, so they have to run one after the other. A relation with createRemote
 * has the server store the result and answer with forms; without it the answer is a draft in form,
 * which the client posts itself. Values are read through different clients, since what a reader
 * gets depends on who asks.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { clock } from "../../src/base/dates/clock.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { rebuildDataSchema } from "../../src/base/templates/rebuildDataSchema.ts";
import { attach } from "../testing/attach.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
/**
 * The partner's ID as the admin's company sees it. The link has another one when the partner asks,
 * and partnersOrder reads that one.
 */
let partnerId: string;
let order: string;
let report: string;

/** Of each pair of fields, one lies in a row. */
const everything = {
  lot: 550,
  "items.0.name": "Coat",
  margin: 12,
  "items.0.cost": 30,
  price: 45,
  "items.0.fee": 5,
};
/**
 * The listed fields are the hidden ones. The inspector loses margin and cost, the partner price
 * and fee, so lot and name remain for both. A key such as items.cost covers the field in its rows,
 * for example items.0.cost.
 */
const hidden = {
  inspector: { isBlacklist: true, keyRestrictions: hides("margin", "items.cost") },
  partner: { isBlacklist: true, keyRestrictions: hides("price", "items.fee") },
};

beforeAll(async () => {
  examples = await signInExamples();
  const { admin, inspectorRole } = examples;
  [{ clientId: partnerId }] = (await admin.get("account/link/")).json;
  const field = (key: string) => ({ xtype: "textfield", key });
  const columns = { xtype: "dynamicpanel", key: "items", items: ["name", "cost", "fee"].map(field) };
  const template = {
    published: true,
    pages: [{ xtype: "page", items: [...["lot", "margin", "price"].map(field), columns] }],
    keyMap: ["lot", "margin", "price", "items.name", "items.cost", "items.fee"].map((key) => ({ key })),
    syncSettings: [{ shared: true, published: true }],
  };
  const add = async (more: object) =>
    (await admin.post("template/", { ...template, ...more })).json.templateId;
  // Nothing is hidden in a report.
  report = await add({ name: "Report" });
  // The restriction for the inspector applies by role and stands on the template itself; the
  // partner's belongs to the sharing in syncSettings.
  order = await add({
    name: "Order",
    accessRestriction: { ...hidden.inspector, userRoleIds: [inspectorRole.roleId] },
    syncSettings: [{ shared: true, published: true, accessRestriction: hidden.partner }],
  });
});
afterAll(() => examples.server.end());

function hides(...keys: string[]) {
  return keys.map((key) => ({ key, type: 2 }));
}

/**
 * Returns what this reader gets to see. A hidden field is missing altogether, so the tests look
 * for absent keys and not for empty values.
 */
async function valuesFor(reader: TestClient, formId: string): Promise<Record<string, unknown>> {
  const { data } = (await reader.get(`form/${formId}`)).json;
  return Object.fromEntries(data.map(({ k, v }: DataEntry) => [k, v]));
}

async function newOrder(): Promise<string> {
  const form = { templateId: order, data: entriesOf(everything) };
  return (await examples.admin.post("form/", form)).json.formId;
}

/** A partner begins it; what is hidden from them comes later. */
async function partnersOrder(): Promise<string> {
  const { admin, partner } = examples;
  const { formId } = (await partner.post("form/", { templateId: order })).json;
  const [{ clientId }] = (await partner.get("account/link/")).json;
  await partner.put(`form/${formId}/sync/${clientId}`);
  const taken = (await admin.get(`form/${formId}?applyLock=true`)).json;
  await admin.put(`form/${formId}`, { ...taken, data: entriesOf(everything) });
  return formId;
}

function entriesOf(values: object): DataEntry[] {
  return Object.entries(values).map(([k, v]) => ({ k, v }));
}

/**
 * Takes the document with a lock and sends it back with one value replaced. A key that the
 * document doesn't have isn't added, so callers name fields that are filled already.
 */
async function edit(formId: string, key: string, v: number) {
  const taken = (await examples.admin.get(`form/${formId}?applyLock=true`)).json;
  const data = taken.data.map((entry: DataEntry) => (entry.k === key ? { k: key, v } : entry));
  return examples.admin.put(`form/${formId}`, { ...taken, data });
}

const { MERGE_ACTION_CREATE_AS_CHILD: child, MERGE_ACTION_CREATE_AS_PARENT: parent } = Const;
const { MERGE_ACTION_COPY: copy } = Const;

// Each row names who makes the document and how. Since the report hides nothing, a value that its
// maker or its partner may not see must not get into it at all.
test.each<
  [
    string,
    "admin" | "inspector",
    { action: number; count?: number; pluck?: string; isShared?: true; newOrigin?: () => Promise<string> },
  ]
>([
  ["a child of one", "inspector", { action: child }],
  ["a copy of several", "inspector", { action: copy, count: 2 }],
  ["a parent", "inspector", { action: parent }],
  ["one from a row", "inspector", { action: child, pluck: "items.0." }],
  ["one of a partner's", "inspector", { action: child, newOrigin: partnersOrder }],
  ["one for a partner", "admin", { action: child, isShared: true }],
  ["one for a partner, from a row", "admin", { action: child, pluck: "items.0.", isShared: true }],
  ["one for a partner, by somebody else", "inspector", { action: copy, isShared: true }],
])("nobody finds in a new document what is hidden from them in its origin: %s", async (_, by, made) => {
  const { admin, partner } = examples;
  const { action, count = 1, pluck, isShared, newOrigin = newOrder } = made;
  // A document from a row gets its fields through an explicit map; the others rely on mapAllKeys.
  const map = pluck
    ? ["name", "cost", "fee"].map((key) => ({ sourceKey: `items.${key}`, targetKey: `items.${key}` }))
    : [];
  await admin.put(`template/${order}/merge/templates/1`, {
    ...{ targetId: "1", templateId: report, action, createRemote: true, mapAllKeys: true, rules: [] },
    ...{ pluckKey: pluck && "items", map },
  });
  const formIds = await Promise.all(Array.from({ length: count }, newOrigin));
  const syncTo = isShared && [partnerId];
  const answer = await examples[by].post("form/merge/", { formIds, targetId: "1", action, pluck, syncTo });
  const [{ formId }] = answer.json.forms;

  // What must be missing adds up from the maker and the partner. For a copy that the inspector
  // makes for the partner, margin, cost, price and fee are gone, which leaves lot and name.
  const secret = [...(by === "inspector" ? ["margin", "cost"] : []), ...(isShared ? ["price", "fee"] : [])];
  const values = await valuesFor(admin, formId);
  // Cuts each key down to its last part, so items.0.cost becomes cost, and it doesn't matter in
  // which row a value ended up.
  const seen = new Set(Object.keys(values).map((key) => key.replace(/^.*\./, "")));
  const all = ["lot", "name", "margin", "cost", "price", "fee"];
  // Both sides are filtered from the same array and so have the same order. The test fails when
  // too much is missing as well as when too little is.
  expect(all.filter((key) => !seen.has(key))).toEqual(all.filter((key) => secret.includes(key)));
  // The partner reads exactly what the admin does: nothing is in the document that would merely be
  // withheld from them.
  if (isShared) expect(await valuesFor(partner, formId)).toEqual(values);
});

test("what is hidden from a partner in both documents goes along, and follows later changes", async () => {
  const { admin, partner } = examples;
  // Origin and child have the same template, which hides the price from the partner in both. The
  // price may therefore be stored in the child, and the edit to 50 below must arrive there while
  // the partner still doesn't see it.
  const relation = { targetId: "1", templateId: order, action: child, mapAllKeys: true, updateAllKeys: true };
  await admin.put(`template/${order}/merge/templates/1`, { ...relation, rules: [], map: [] });
  const origin = await newOrder();
  const merge = { formIds: [origin], targetId: "1", syncTo: [partnerId] };
  const [{ formId }] = (await admin.post("form/merge/", merge)).json.forms;
  await partner.put(`form/${formId}/sync`); // nothing follows while a partner has it
  await edit(origin, "price", 50);
  expect(await valuesFor(admin, formId)).toEqual({ ...everything, price: 50 });
  expect(await valuesFor(partner, formId)).not.toHaveProperty("price");
});

test.each([
  ["kept at once", true],
  ["finished on a device", false],
])("what hangs on a document goes on with its successor: %s", async (name, createRemote) => {
  const { admin, inspector, partner } = examples;
  // Children are stored at once in both cases; createRemote varies just for the successor.
  const relation = (targetId: string, templateId: string, action: number) =>
    admin.put(`template/${order}/merge/templates/${targetId}`, {
      ...{ targetId, templateId, action, mapAllKeys: true, updateAllKeys: true, rules: [], map: [] },
      createRemote: action === child || createRemote,
    });
  // Target 1 makes a report as a child, 2 an order that takes the place of its origin, and 3 an
  // order as a child.
  await relation("1", report, child);
  await relation("2", order, Const.MERGE_ACTION_REPLACE);
  await relation("3", order, child);
  const make = async (formId: string, targetId: string, taskEventId?: string) =>
    (await admin.post("form/merge/", { formIds: [formId], targetId, taskEventId })).json;

  const [{ id, ...seeded }] = (await admin.get("taskevent")).json;
  // Builds a chain in which old is a child of origin, and follower a child of old. Replacing old
  // later takes out the middle link, which the successor has to fill on both sides.
  const origin = await newOrder();
  const [{ formId: old }] = (await make(origin, "3", id)).forms;
  const [follower] = (await make(old, "1")).forms;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const analyst = users.find(({ email }) => email.startsWith("analyst@"))?.userId;
  const { formGroupId } = (await admin.post("formGroups/", { name: "Summer" })).json;
  const task = (await admin.post("taskevent", { ...seeded, inputFormIds: [old] })).json;
  const invited = { name, originTemplateIds: [order] };
  const { clientId: tenantId } = (await admin.post("partner/", invited)).json;
  // The calls run in this order, each awaited before the next. The partner can give the document
  // back with sync because the line before has passed it to them.
  const replies = [
    await attach(admin, `form/${old}/attach/?passToPartners=true`, ["plan.svg"]),
    await admin.put(`form/${old}/authorizations/${analyst}`, { edit: true }),
    await admin.put(`form/${old}/sync/${partnerId}`),
    await partner.put(`form/${old}/sync`),
    await admin.post(`forms/${old}/share`, { tenantId }),
    await admin.put(`form/${old}/watch`),
    await admin.post(`form/${old}/group/${formGroupId}`),
  ];
  // A failed preparation shows up here, and not as a missing member of the successor further down.
  expect(replies.map(({ status }) => status)).toEqual(replies.map(() => 200));
  const topics = [{ topicId: old, topicType: "form" }];
  const { channel } = (await admin.post("chat/channels/topic", { topics })).json;

  const made = await make(old, "2");
  // A draft becomes a document when it is posted, and by that request it takes the place of the
  // old one. The checks after this line are the same for both ways.
  const successor = createRemote ? made.forms[0] : (await admin.post("form/", made.form)).json;
  expect((await admin.get(`form/${old}`)).status).toBe(404);
  // The old ID still works as a search term and leads to the successor.
  expect((await admin.get(`form/?form=${old}`)).json.forms).toMatchObject([{ formId: successor.formId }]);
  const shown = (await admin.get(`form/${successor.formId}`)).json;
  expect(shown).toMatchObject({
    attachments: [{ name: "plan.svg" }],
    permitted: [analyst],
    sync: { clientId: partnerId },
    partners: [{ tenantId }],
    taskEventId: id,
    watching: true,
    formGroupIds: [formGroupId],
    chatChannels: [channel.channelId],
    parentIds: [origin],
  });
  expect((await admin.get(`taskevent/${task.id}`)).json.inputFormIds).toEqual([successor.formId]);
  expect((await partner.get(`form/${successor.formId}`)).json.attachments).toMatchObject([
    { name: "plan.svg" },
  ]);
  // The successor is an order again, so the template's restrictions go on hiding the price from
  // the partner and the margin from the inspector.
  expect(await valuesFor(partner, successor.formId)).not.toHaveProperty("price");
  expect(await valuesFor(inspector, successor.formId)).not.toHaveProperty("margin");

  expect((await admin.get(`form/${follower.formId}`)).json.parentIds).toEqual([successor.formId]);
  // The change has two steps to go, from origin to successor and from there to follower. The edit
  // to 700 further down starts at the successor and has one.
  await edit(origin, "lot", 600);
  expect(await valuesFor(admin, follower.formId)).toMatchObject({ lot: 600 });
  await edit(successor.formId, "lot", 700);
  expect(await valuesFor(admin, follower.formId)).toMatchObject({ lot: 700 });
  const history: { data: DataEntry[] }[] = (await admin.get(`form/${successor.formId}/history`)).json;
  // The 550 was brought along from the origin, 600 arrived by following it, and 700 is the direct
  // edit.
  expect(history.map(({ data }) => data.find(({ k }) => k === "lot")?.v)).toEqual([
    ...[undefined, undefined], // made, and replaced
    ...[550, 600, 700],
  ]);
});

test("one document takes the place of several, with what hangs on each; those stay that some partner would read more in", async () => {
  const { admin } = examples;
  const relation = {
    ...{ templateId: order, action: Const.MERGE_ACTION_REPLACE },
    mapAllKeys: true,
    map: [],
  };
  await admin.put(`template/${order}/merge/templates/1`, { ...relation, createRemote: true, rules: [] });
  const formIds = await Promise.all([newOrder(), newOrder(), newOrder(), newOrder()]);
  // Orders with an even index get their attachment at the name, those with an odd one at the fee,
  // both in row 0. Each also gets a report as its child.
  const add = async (formId: string, index: number) => {
    const key = `items.0.${index % 2 ? "fee" : "name"}`;
    await attach(admin, `form/${formId}/attach/?key=${key}`, [`${index}.svg`]);
    const child = { templateId: report, parentIds: [formId] };
    return (await admin.post("form/", child)).json.formId;
  };
  const children = await Promise.all(formIds.map(add));
  const other = (await admin.post("partner/", { name: "Weaver", originTemplateIds: [order] })).json.clientId;
  // The third order goes to one partner and the fourth to another, while the first two stay within
  // the company. The successor would show each partner more than their own order did, so these two
  // are not replaced.
  await admin.put(`form/${formIds[2]}/sync/${partnerId}`);
  await admin.put(`form/${formIds[3]}/sync/${other}`);

  const [{ formId, attachments }] = (await admin.post("form/merge/", { formIds, targetId: "1" })).json.forms;
  // Just the first two orders bring their attachments. The row of the second one becomes row 1 in
  // the joined document, so its key changes from items.0.fee to items.1.fee.
  expect(attachments).toMatchObject([
    { name: "0.svg", keys: ["items.0.name"] },
    { name: "1.svg", keys: ["items.1.fee"] },
  ]);
  const parentsOf = async (id: string) => (await admin.get(`form/${id}`)).json.parentIds;
  // Children move to the successor if their parent was replaced. The last two keep their parents,
  // which still exist.
  expect(await Promise.all(children.map(parentsOf))).toEqual([
    [formId],
    [formId],
    [formIds[2]],
    [formIds[3]],
  ]);
  expect((await examples.partner.get(`form/${formId}`)).status).toBe(404);

  // What was said about one of them before a partner got it stays among colleagues.
  const [early, late] = await Promise.all([newOrder(), newOrder()]);
  await admin.put(`form/${early}/sync/${partnerId}`);
  const topics = [{ topicId: late, topicType: "form" }];
  const { channelId } = (await admin.post("chat/channels/topic", { topics })).json.channel;
  await admin.put(`form/${late}/sync/${partnerId}`);
  for (const id of [early, late]) await examples.partner.put(`form/${id}/sync`);
  const { forms } = (await admin.post("form/merge/", { formIds: [late, early], targetId: "1" })).json;
  const { status, json } = await examples.partner.get(`form/${forms[0].formId}`);
  // The partner can read the successor but finds no channel in it, and late is gone, so it was
  // replaced despite the chat.
  expect([status, json.chatChannels, (await admin.get(`form/${late}`)).status]).toEqual([200, [], 404]);
  expect((await examples.partner.get(`chat/channels/${channelId}`)).status).toBe(404);
});

test.each([
  ["made from", child],
  ["put in the place of", Const.MERGE_ACTION_REPLACE],
])(
  "a document brings its photos along when a partner has deleted the one that it was %s",
  async (_, action) => {
    const { admin, partner } = examples;
    // Without createRemote the merge answers with a draft. This leaves time for the partner to
    // delete the origin before the draft is posted.
    const relation = { templateId: order, action, mapAllKeys: true, rules: [], map: [] };
    await admin.put(`template/${order}/merge/templates/1`, relation);
    const photo = new TextEncoder().encode("photo");
    // The partner uploads the photo, so the admin's company knows it through the partner's
    // document alone.
    const { json: fileId } = await partner.send("POST", "file/", photo, { "content-type": "image/jpeg" });
    const files = [{ key: "lot", fileId }];
    const { formId } = (await partner.post("form/", { templateId: order, files })).json;
    const [{ clientId }] = (await partner.get("account/link/")).json;
    await partner.put(`form/${formId}/sync/${clientId}`);
    const { form } = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json;
    // Gives the document back to the partner, who then deletes it while the admin still holds the
    // draft.
    await admin.put(`form/${formId}/sync`);
    expect((await partner.delete(`form/${formId}`)).status).toBe(200);
    // The draft's relationshipId is what ties it to the merge. With another one the post is
    // refused, and with the original one the photo comes along, although the origin is deleted.
    expect((await admin.post("form/", { ...form, relationshipId: "another" })).status).toBe(403);
    expect((await admin.post("form/", form)).json.files).toMatchObject(files);
  },
);

test("a document beside its origin has its own number, day and maker from the start, unless they are mapped", async () => {
  const { admin, inspector } = examples;
  // The autofill of each field, by key. The lot has none, so its 5 is expected to be taken over as
  // it is.
  const kinds = { lot: undefined, id: "nanoid", by: "userrealname", day: "date" };
  const items = Object.entries(kinds).map(([key, autofill]) => {
    return { xtype: key === "day" ? "datefield" : "textfield", key, autofill };
  });
  const row = { xtype: "textfield", key: "no", autofill: "simpleid" };
  const rows = { xtype: "dynamicpanel", key: "parts", items: [row, { xtype: "textfield", key: "name" }] };
  const pages = [{ xtype: "page", items: [...items, rows] }];
  const { templateId } = (await admin.post("template/", { pages, ...rebuildDataSchema({ pages }) })).json;
  await admin.post(`template/publish/${templateId}`);
  // An old value in each field with an autofill, so that one which was wrongly taken over can be
  // told from a new one.
  const former = ["id", "by", "day", "parts.0.no"].map((k) => ({ k, v: "2020-01-01" }));
  const data = [{ k: "lot", v: 5 }, ...former, { k: "parts.0.name", v: "Lid" }];
  const { formId } = (await admin.post("form/", { templateId, data })).json;
  const relation = { templateId, action: copy, mapAllKeys: true, rules: [] };
  const today = new Date(clock.now()).toISOString().slice(0, 10);
  // Four rounds: a draft or a stored document, each without a map and with one for the id.
  for (const createRemote of [false, true])
    for (const map of [[], [{ sourceKey: "id", targetKey: "id" }]]) {
      await admin.put(`template/${templateId}/merge/templates/1`, { ...relation, createRemote, map });
      // A draft comes as form, stored documents as forms. The default puts the draft into an
      // array, so that forms[0] is the new document in both cases.
      const { form, forms = [form] } = (
        await inspector.post("form/merge/", { formIds: [formId], targetId: "1" })
      ).json;
      const values = Object.fromEntries(forms[0].data.map(({ k, v }: DataEntry) => [k, v]));
      // A mapped id keeps its old value, otherwise it is a new one of twelve characters. The map
      // doesn't name the number in the row, so that one is new in each round.
      const id = map.length ? "2020-01-01" : expect.stringMatching(/^\w{12}$/);
      const no = expect.stringMatching(/^[A-Z0-9]{8}$/);
      // The maker is the inspector, who sends the merge, and not the admin, who made the origin.
      expect(values).toEqual({
        lot: 5,
        id,
        by: "Minh Tran",
        day: today,
        "parts.0.no": no,
        "parts.0.name": "Lid",
      });
    }
});

test("who makes a document for a partner gives away nothing that they don't see in it themselves", async () => {
  const relation = { templateId: order, action: copy, mapAllKeys: true, rules: [], map: [] };
  await examples.admin.put(`template/${order}/merge/templates/1`, relation);
  const merge = { formIds: [await newOrder()], targetId: "1", syncTo: [partnerId] };
  const [{ formId }] = (await examples.inspector.post("form/merge/", merge)).json.forms;
  // Margin and cost are missing because the inspector doesn't see them. Price and fee stay,
  // although the partner may not see them either, since the new document is an order too and its
  // template hides them there.
  const { margin, "items.0.cost": cost, ...seen } = everything;
  expect(await valuesFor(examples.admin, formId)).toEqual(seen);
});

// The targets are functions because the table is built while the tests are being collected, before
// beforeAll has set the IDs of order and report.
test.each([
  ["in another template", false, () => ({ templateId: report, mapAllKeys: true, map: [] })],
  [
    "under another key",
    false,
    () => ({ templateId: order, map: [{ sourceKey: "price", targetKey: "lot" }] }),
  ],
  ["were it not left behind", true, () => ({ templateId: report, mapAllKeys: true, map: [] })],
])("documents stay whose partner would see more in their successor: %s", async (_, isForPartner, target) => {
  const { admin, partner } = examples;
  const relation = { ...target(), action: Const.MERGE_ACTION_REPLACE, createRemote: true, rules: [] };
  await admin.put(`template/${order}/merge/templates/1`, relation);
  const { formId: shared } = (await admin.post("form/", { templateId: order })).json;
  // In the first two cases the partner has this empty order already. In the third they get nothing
  // but the new document, through syncTo.
  if (!isForPartner) await admin.put(`form/${shared}/sync/${partnerId}`);
  const formIds = [shared, await newOrder()];
  // A successor in the report template would show the partner the price, and so would one that has
  // it under lot. In these cases the origins must not be given up for it.
  const merge = { formIds, targetId: "1", syncTo: isForPartner ? [partnerId] : [] };
  const [{ formId }] = (await admin.post("form/merge/", merge)).json.forms;
  expect((await partner.get(`form/${formId}`)).status).toBe(isForPartner ? 200 : 404);
  // The relation says replace, yet both origins are still there, also the one that no partner has.
  for (const id of formIds) expect((await admin.get(`form/${id}`)).status).toBe(200);
});

test("a new document shows and counts the attachments that come along or are passed down, not those that stay", async () => {
  const { admin } = examples;
  const keyMap = [
    { key: "docs", type: "attachment" },
    { key: "state", type: "string" },
  ];
  const items = [
    { xtype: "attachmentbutton", key: "docs" },
    { xtype: "textfield", key: "state" },
  ];
  // The state is worked out from the number of attachments: none gives "missing", and two give "2
  // there".
  const template = {
    ...{ name: "Papers", published: true, keyMap, pages: [{ xtype: "page", items }] },
    calculations: [{ display: "{state}", formula: "{docs} > 0 ? {docs} + ' there' : 'missing'" }],
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const makeOf = async (formId: string, action: number, createRemote: boolean) => {
    const relation = { targetId: "1", templateId, action, createRemote, mapAllKeys: true };
    await admin.put(`template/${templateId}/merge/templates/1`, relation);
    const made = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json;
    return made.form ?? made.forms[0];
  };
  // A copy takes no attachments, a child the one that is passed down, and a successor both. The
  // state has to count those that came along, not those of the origin.
  for (const [action, createRemote, state, found] of [
    [copy, true, "missing", []],
    [child, true, "1 there", ["b.txt"]],
    [child, false, "1 there", ["b.txt"]],
    [Const.MERGE_ACTION_REPLACE, true, "2 there", ["a.txt", "b.txt"]],
    [Const.MERGE_ACTION_REPLACE, false, "2 there", ["a.txt", "b.txt"]],
  ] as const) {
    // Starts with the state that fits the two attachments added next. A copy or child that took it
    // over unchanged would be wrong, which the expected states reveal.
    const { formId } = (await admin.post("form/", { templateId, data: entriesOf({ state: "2 there" }) }))
      .json;
    await attach(admin, `form/${formId}/attach/?key=docs`, ["a.txt"]);
    await attach(admin, `form/${formId}/attach/?key=docs&passToChildren=true`, ["b.txt"]);
    const made = await makeOf(formId, action, createRemote);
    // The draft is posted without its data, so the server has to work out the state by itself when
    // it stores the document.
    const stored = createRemote ? made : (await admin.post("form/", { ...made, data: [] })).json;
    for (const { data, attachments } of [made, stored]) {
      expect(Object.fromEntries(data.map(({ k, v }: DataEntry) => [k, v]))).toEqual({ state });
      expect(attachments.map(({ name }: { name: string }) => name)).toEqual(found);
    }
    if (action !== child) continue;
    // With its own c.txt beside the b.txt that was passed down, the child has two attachments. The
    // upload still says "1 there", so the "2 there" must come from the server's calculation on
    // saving.
    await attach(admin, `form/${stored.formId}/attach/?key=docs`, ["c.txt"]);
    await admin.put(`form/${stored.formId}`, { ...stored, id: "edited" });
    expect(await valuesFor(admin, stored.formId)).toEqual({ state: "2 there" });
  }
});

test("the server works out results by the clock of the user's device", async () => {
  const { admin } = examples;
  const template = {
    ...{ name: "Cubes", published: true, keyMap: ["cast", "day", "hours"].map((key) => ({ key })) },
    pages: [{ xtype: "page", items: [{ xtype: "textfield", key: "cast" }] }],
    calculations: [
      { display: "{day}", formula: "day({cast})" },
      { display: "{hours}", formula: "timespan({cast}, '2026-03-02T12:00', 'h')" },
    ],
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const relation = { targetId: "1", templateId, action: copy, createRemote: true, mapAllKeys: true };
  await admin.put(`template/${templateId}/merge/templates/1`, relation);
  const data = entriesOf({ cast: "2026-03-01T23:00:00.000Z" }); // Monday, 7:00 in Shanghai
  const { formId } = (await admin.post("form/", { templateId, data })).json;
  // The client is in Shanghai just for the merge, in which the server works out the results, and
  // then goes to Oslo for the reading.
  admin.travelTo("Asia/Shanghai");
  const [made] = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json.forms;
  admin.travelTo("Europe/Oslo");
  // From 7:00 to 12:00 makes 5 hours. In Oslo it would be midnight and 12 hours, and in UTC still
  // the day before, so the two results together rule out both other clocks.
  expect(await valuesFor(admin, made.formId)).toMatchObject({ day: 2, hours: 5 });
});

test("a new document has no result of rows that stay behind", async () => {
  const { admin } = examples;
  const table = { xtype: "table", itemId: "t", key: "items", columns: [{ xtype: "gridcol", key: "qty" }] };
  const template = {
    published: true,
    pages: [{ xtype: "page", items: [table, { xtype: "numberfield", itemId: "s", key: "total" }] }],
    keyMap: ["items.qty", "total"].map((key) => ({ key, type: "number" })),
    calculations: [{ display: "{total}", formula: "sum({items.qty})" }],
  };
  const add = async (more: object) =>
    (await admin.post("template/", { ...template, ...more })).json.templateId as string;
  const templateId = await add({ name: "Counted" });
  // Hides rows with a quantity below 5, in the origin's template alone. Hidden rows don't go into
  // the copy, whose own template would show them.
  const rule = { rule: "{items.qty} < 5", fields: ["items."], config: { hidden: true } };
  const origin = await add({ name: "Hiding", conditionalStyles: [rule] });
  const relation = { targetId: "1", templateId, action: copy, createRemote: true, mapAllKeys: true };
  await admin.put(`template/${origin}/merge/templates/1`, relation);
  // With 3 and 4 both rows stay behind, and the total is 0, not the 7 of the origin. With 3 and 6
  // the second row moves up to row 0, and the total is 6 instead of 9.
  for (const [values, expected] of [
    [{ "items.0.qty": 3, "items.1.qty": 4, total: 7 }, { total: 0 }],
    [
      { "items.0.qty": 3, "items.1.qty": 6, total: 9 },
      { "items.0.qty": 6, total: 6 },
    ],
  ]) {
    const { formId } = (await admin.post("form/", { templateId: origin, data: entriesOf(values) })).json;
    const [made] = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json.forms;
    expect(await valuesFor(admin, made.formId)).toEqual(expected);
  }
});
