/*
 * Runs requests against a real server to check what happens when documents are merged into a
 * successor: which sources disappear, and where hidden values, tags, attachments and ownership end
 * up. A typical test builds a template with newTemplate, stores a source with newDocument, merges
 * with replace and compares what valuesOf reads before and after. The merge answers either with a
 * successor the server has already kept or with a draft that must be posted; several tests change
 * something between those two requests. The server, its users and one tag are shared, so tests
 * that alter users, roles or that tag put them back at the end.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { Attachment } from "../records/Form.ts";
import { attach } from "../testing/attach.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

/**
 * Assigned in beforeAll, so it can be read only inside hooks and tests. The tables of test.each
 * are evaluated earlier, while tests are collected; that is why they hold names like "admin" or
 * functions instead of the users themselves.
 */
let examples: Examples;
/**
 * newDocument puts this tag on its documents, so a template created with { tagIds: [tagId] } hides
 * "terms" in them. A test that edits the tag has to restore it.
 */
let tagId: string;

beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  tagId = (await admin.post("tag/", { name: "Confidential" })).json.tagId;
});
afterAll(() => examples.server.end());

/** A template whose field "terms" is hidden from inspectors while the condition holds. */
async function newTemplate(condition: object, relation: object = {}, more: string[] = []): Promise<string> {
  // These two get a text field on the page. Keys passed in `more` enter keyMap only, without an
  // item.
  const keys = ["note", "terms"];
  // The order of the spreads matters. `relation` comes last and can override the defaults, as {
  // action: Const.MERGE_ACTION_COPY } does, whereas `condition` comes first and can't displace the
  // role or the key restrictions. An empty condition leaves the restriction without any tag to
  // depend on.
  const { json } = await examples.admin.post("template/", {
    pages: [{ xtype: "page", items: keys.map((key) => ({ xtype: "textfield", key })) }],
    keyMap: [...keys, ...more].map((key) => ({ key })),
    mergeSettings: { action: Const.MERGE_ACTION_REPLACE, target: 3, mapAllKeys: true, ...relation },
    accessRestriction: {
      ...condition,
      userRoleIds: [examples.inspectorRole.roleId],
      isBlacklist: true,
      keyRestrictions: [{ key: "terms", type: 2 }],
    },
  });
  await examples.admin.post(`template/publish/${json.templateId}`);
  return json.templateId;
}

/** A document of the inspector's, with confidential terms. */
async function newDocument(templateId: string, terms = "Kickback"): Promise<string> {
  // The inspector creates the document, which makes it his, but the admin fills it in below,
  // because "terms" may be hidden from the inspector.
  const created = (await examples.inspector.post("form/", { templateId })).json;
  const data = [{ k: "terms", v: terms }];
  // `created` is spread first so that the tag and the value replace what the server returned for
  // them.
  await examples.admin.put(`form/${created.formId}`, { ...created, tags: [tagId], data });
  return created.formId;
}

/** Returns the id of the new document, which a device sends unless the server has kept it. */
async function replace(formIds: string[], templateId: string, user = examples.inspector): Promise<string> {
  // `forms` is present when the server has stored the successor itself (createRemote: true),
  // otherwise `form` holds a draft. The same user posts the draft, so both ways end with a stored
  // document. Tests that need to act between the two requests can't use this helper and send them
  // separately.
  const { form, forms } = (await user.post("form/merge/", { formIds, templateId })).json;
  return (forms?.[0] ?? (await user.post("form/", form)).json).formId;
}

/** Nothing for a document that is gone. */
async function valuesOf(formId: string, user = examples.admin): Promise<unknown[] | undefined> {
  // Values come without their keys, in the order of the answer. Read as admin, whom the
  // restrictions don't name, they include what is hidden; pass the inspector to see what he is
  // left with. An empty array thus means a document without visible values, undefined one that no
  // longer exists.
  const { status, json } = await user.get(`form/${formId}`);
  return status === 404 ? undefined : json.data.map(({ v }: DataEntry) => v);
}

test.each([
  ["inspector", true],
  ["inspector", false],
  ["admin", true],
  ["admin", false],
] as const)(
  "what a tag hides stays hidden in a successor (%s, kept at once: %s)",
  async (by, createRemote) => {
    const templateId = await newTemplate({ tagIds: [tagId] }, { createRemote });
    const source = await newDocument(templateId);
    const successor = await replace([source], templateId, examples[by]);
    // Hiding depends on the tag here, so the inspector's empty result shows that the successor has
    // taken over the tag as well. The admin's result below shows that the value is there and
    // merely hidden, and that the source is gone.
    expect(await valuesOf(successor, examples.inspector)).toEqual([]);
    expect([await valuesOf(source), await valuesOf(successor)]).toEqual([undefined, ["Kickback"]]);
  },
);

test.each([true, false])(
  "hidden values and places go to the fields that take them, also when they are hidden no longer (kept at once: %s)",
  async (createRemote) => {
    const { admin, inspector } = examples;
    // The mapping is crosswise: "terms" moves to "cost" while "terms" itself is filled from
    // "note". A value moved under its old key, or mapped twice, would show up in the wrong field.
    // "note" is empty, so a single entry, under "cost", must remain.
    const map = [
      { sourceKey: "terms", targetKey: "cost" },
      { sourceKey: "note", targetKey: "terms" },
    ];
    // The mapping belongs to the template of the source, not to the one that the successor gets.
    const source = await newTemplate({}, { createRemote, map });
    const target = await newTemplate({}, {}, ["cost"]);
    const hidden = ["terms", "cost"].map((key) => ({ key, type: 2 }));
    const userRoleIds = [examples.inspectorRole.roleId];
    // newTemplate hides "terms" alone. "cost" has to be hidden in the target too, since a hidden
    // value isn't led into an open field.
    await admin.put(`template/${target}/settings/accessrestrictions`, {
      ...{ userRoleIds, isBlacklist: true, keyRestrictions: hidden },
    });
    const locationMarkers = [{ key: "terms", location: { coordinates: [1, 60] } }];
    const created = (await inspector.post("form/", { templateId: source })).json;
    const { formId } = created;
    const data = [{ k: "terms", v: "Kickback" }];
    await admin.put(`form/${formId}`, { ...created, data, locationMarkers });
    const { form, forms } = (await inspector.post("form/merge/", { formIds: [formId], templateId: target }))
      .json;
    // Only a draft leaves time for this: the restrictions are lifted after the merge and before
    // the post. The value and its marker must still arrive under the mapped key, although nothing
    // is hidden by then. With createRemote the list is empty and the loop does nothing.
    for (const templateId of form ? [source, target] : [])
      await admin.put(`template/${templateId}/settings/accessrestrictions`, null); // hidden no longer
    const successor = forms?.[0] ?? (await inspector.post("form/", form)).json;
    // toMatchObject compares the length of arrays, so a leftover entry or marker under "terms"
    // would fail the test.
    expect((await admin.get(`form/${successor.formId}`)).json).toMatchObject({
      data: [{ k: "cost", v: "Kickback" }],
      locationMarkers: [{ key: "cost" }],
    });
  },
);

test("a tag that a new document has got from the one that it replaces outlasts the edits of its device, which has none", async () => {
  const { admin, inspector } = examples;
  const { json } = await admin.post("tag/", { name: "Secret", authorizeAll: true });
  const templateId = await newTemplate({ tagIds: [json.tagId] }, { createRemote: false });
  const source = (await inspector.post("form/", { templateId })).json.formId;
  await admin.put(`form/${source}/tag/${json.tagId}`);
  const { form } = (await inspector.post("form/merge/", { formIds: [source], templateId })).json;
  // The device's copy knows nothing of the tag, and every edit below repeats its empty list.
  const copy = { ...form, id: "phone", tags: [] };
  const { formId, lastChange } = (await inspector.post("form/", copy)).json;
  const path = `form/${formId}`;
  // Both edits send the same lastChange, that of the first post, so they start from a state that
  // the admin's edit has made outdated by then. Only the note and sentAt differ.
  const edit = async (v: string, sentAt: number) => {
    const sent = { ...copy, lastChange, data: [{ k: "note", v }], sentAt };
    return (await inspector.put(path, sent)).json.tags;
  };
  await admin.put(path, { ...(await admin.get(`${path}?applyLock=true`)).json, id: "office", title: "Seen" });
  expect(await edit("Torn", 1)).toEqual([json.tagId]);
  // A second edit shows that the first one hasn't left the document in a state from which the tag
  // can still be dropped.
  expect(await edit("Torn twice", 2)).toEqual([json.tagId]);
});

test("who can't see a document doesn't replace it, and what is locked in one stays so in its successor", async () => {
  const { admin, inspector } = examples;
  const keyRestrictions = [{ key: "terms", type: 1 }];
  const templateId = await newTemplate({}, { createRemote: false });
  const path = `template/${templateId}/settings/accessrestrictions`;
  // Replaces the restriction made by newTemplate. With type 1 the inspector can read "terms", as
  // the answer below shows, but his own value for it isn't taken: he sends "30 days" and gets "90
  // days" back.
  await admin.put(path, { isBlacklist: true, userRoleIds: [examples.inspectorRole.roleId], keyRestrictions });
  const source = await newDocument(templateId, "90 days");
  const { form } = (await inspector.post("form/merge/", { formIds: [source], templateId })).json;
  const data = [{ k: "terms", v: "30 days" }];
  const successor = (await inspector.post("form/", { ...form, data })).json;
  expect(successor.data).toEqual([{ k: "terms", v: "90 days" }]);

  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const user = `users/${users.find(({ email }) => email === "inspector@vexo.example")?.userId}`;
  const unseen = (await admin.post("form/", { templateId, data })).json.formId;
  // The inspector may now delete all documents but view just his own. If the admin's document
  // survives, it is because he can't see it and not because he lacks the right to delete.
  await admin.put(user, { view: "Own", delete: "All" });
  const sortDate = new Date(Date.now() + 60_000).toISOString();
  // Names the document directly in replaceFormIds, without a merge before it, so the check has to
  // happen when the successor is posted.
  await inspector.post("form/", { templateId, replaceFormIds: [unseen], sortDate });
  expect(await valuesOf(unseen)).toEqual(["30 days"]);
  // Later tests use the same inspector and need his former rights.
  await admin.put(user, { view: null, delete: null });
});

test("a successor belongs to whom its document belonged, and keeps the tags that roles go by", async () => {
  const { admin, inspector } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const path = `users/${users.find(({ email }) => email === "inspector@vexo.example")?.userId}`;
  // With view "Own", this role opens a document only if it belongs to the user and carries the tag
  // named "Confidential". One status thus checks both: 200 needs the owner and the tag to have
  // passed to the successor.
  const restrictor = { segments: [{ data: [{ k: "$tag", v: "Confidential" }] }] };
  const { roleId } = (await admin.post("account/role/", { name: "Reader", view: "Own", restrictor })).json;
  const templateId = await newTemplate({}, { createRemote: true });
  // The source is made under the inspector's usual role, and the admin does the merging, so the
  // successor would be the admin's if ownership followed its maker. The usual role returns before
  // the status is handed back, which lets the function run twice.
  const replaceAsReader = async () => {
    const source = await newDocument(templateId);
    await admin.put(path, { userRoleIds: [roleId] });
    const successor = await replace([source], templateId, admin);
    const { status } = await inspector.get(`form/${successor}`);
    await admin.put(path, { userRoleIds: [examples.inspectorRole.roleId] });
    return status;
  };
  expect(await replaceAsReader()).toBe(200);
  await admin.put(`tag/${tagId}`, { clearOnEdit: true }); // says something of the former document only
  // With clearOnEdit the tag stays behind, so the role no longer opens the successor, although its
  // owner is the same.
  expect(await replaceAsReader()).toBe(404);
  await admin.put(`tag/${tagId}`, { clearOnEdit: false });
  await admin.delete(`account/role/${roleId}`);
});

test("a document gives way also when the access of its guest, or of its owner, has run out", async () => {
  const { admin, inspector } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const [guest, owner] = ["analyst", "inspector"].map(
    (name) => users.find(({ email }) => email === `${name}@vexo.example`)?.userId,
  );
  const templateId = await newTemplate({}, { createRemote: true });
  const add = async (user: typeof admin) => {
    const { formId } = (await user.post("form/", { templateId })).json;
    // The end date lies in the past, so the guest is named in the document but has no access
    // through it any more.
    await admin.put(`form/${formId}/authorizations/${guest}`, { endDate: "2020-01-01T00:00:00.000Z" });
    return formId;
  };
  const sources = [await add(admin), await add(admin), await add(inspector)];
  // Done after all three documents exist. The first two belong to the admin and have the expired
  // guest; the third belongs to the inspector, whose own view is narrowed here as well. Neither
  // case may keep a source from being replaced.
  for (const userId of [guest, owner]) await admin.put(`users/${userId}`, { view: "Ownerless" });
  await replace(sources.slice(0, 2), templateId, admin);
  await replace(sources.slice(2), templateId, admin);
  expect(await Promise.all(sources.map((formId) => valuesOf(formId)))).toEqual(sources.map(() => undefined));
  for (const userId of [guest, owner]) await admin.put(`users/${userId}`, { view: null });
});

test("documents of several dividers don't become one, and those that other roles open don't give way to one", async () => {
  const { admin } = examples;
  const templateId = await newTemplate({}, { createRemote: true });
  const add = async (note: string, divs: string[] = []) =>
    (await admin.post("form/", { templateId, divs, data: [{ k: "note", v: note }] })).json.formId;
  const merge = (formIds: string[]) => admin.post("form/merge/", { formIds, templateId });
  // The documents differ in their divider, so the merge is refused as a whole with a message.
  const divided = [await add("", ["North"]), await add("", ["South"])];
  expect((await merge(divided)).json.message).toContain("dividers");

  const [north, south, other] = [await add("North"), await add("South"), await add("North")];
  // This role opens documents by the content of "note". It matches `north` and `other` but not
  // `south`, so a successor of `north` and `south` would change who can see what.
  const restrictor = { segments: [{ data: [{ k: "note", v: "North" }] }] };
  const { roleId } = (await admin.post("account/role/", { name: "North", view: "All", restrictor })).json;
  await merge([north, south]);
  expect([await valuesOf(north), await valuesOf(south)]).toEqual([["North"], ["South"]]);
  // The same call works once the role treats both sources alike. It relies on `north` having
  // outlasted the merge before, which the previous expectation has checked.
  await merge([north, other]);
  expect(await valuesOf(north)).toBeUndefined();
  await admin.delete(`account/role/${roleId}`);
});

test.each([true, false])(
  "attachments go to the field that takes theirs (kept at once: %s)",
  async (createRemote) => {
    const { admin } = examples;
    const map = [{ sourceKey: "note", targetKey: "terms" }];
    const templateId = await newTemplate({}, { createRemote, map });
    const { formId } = (await admin.post("form/", { templateId })).json;
    await attach(admin, `form/${formId}/attach/?key=note`, ["certificate.svg"]);
    const order = { formIds: [formId], templateId };
    const { form, forms } = (await admin.post("form/merge/", order)).json;
    // A draft is still waiting to be posted at this point, so its attachment has to follow the
    // mapping that was in force when the merge was asked for, from "note" to "terms".
    await admin.put(`template/${templateId}/merge/settings`, { map: [] }); // too late for this one
    const successor = (forms?.[0] ?? (await admin.post("form/", form)).json).formId;
    const { attachments } = (await admin.get(`form/${successor}`)).json;
    expect(attachments).toMatchObject([{ name: "certificate.svg", keys: ["terms"] }]);
  },
);

test.each([true, false])(
  "attachments go to the rows that take theirs, also where several become one (kept at once: %s)",
  async (createRemote) => {
    const { admin } = examples;
    const columns = ["art", "pieces", "seams.note"];
    // keyMap names columns without row numbers, such as "rows.seams.note", while data and
    // attachments use numbered keys, such as "rows.0.seams.0.note".
    const more = columns.flatMap((key) => [`rows.${key}`, `lines.${key}`]);
    // Rows with the same "rows.art" become one, which forces the attachments of the second
    // document to be renumbered.
    const rules = [{ operation: 2, operationKey: "rows.pieces", primaryKeys: ["rows.art"] }];
    const relation = {
      ...{ createRemote, rules },
      map: columns.map((key) => ({ sourceKey: `rows.${key}`, targetKey: `lines.${key}` })),
    };
    const templateId = await newTemplate({}, relation, more);
    const add = async (...articles: string[]) => {
      // The position of an article becomes its row: add("Hat", "Coat") stores Hat in rows.0 and
      // Coat in rows.1, each with one seam and, below, one file attached to that seam's note.
      const data = articles.flatMap((v, row) => [
        { k: `rows.${row}.art`, v },
        { k: `rows.${row}.seams.0.note`, v: "Loose" },
      ]);
      const { formId } = (await admin.post("form/", { templateId, data })).json;
      for (const [row, name] of articles.entries())
        await attach(admin, `form/${formId}/attach/?key=rows.${row}.seams.0.note`, [`${name}.svg`]);
      return formId;
    };
    const successor = await replace([await add("Hat", "Coat"), await add("Coat", "Vest")], templateId, admin);
    const { attachments } = (await admin.get(`form/${successor}`)).json;
    expect(attachments.map(({ name, keys }: Attachment) => [name, ...keys])).toEqual([
      ["Hat.svg", "lines.0.seams.0.note"],
      ["Coat.svg", "lines.1.seams.0.note"],
      ["Coat.svg", "lines.1.seams.1.note"],
      ["Vest.svg", "lines.2.seams.0.note"],
    ]);
  },
);

test("a successor of the same kind goes on as its document was begun, whatever has become of the template", async () => {
  const { admin } = examples;
  const templateId = await newTemplate({});
  const begunWith = async (formId: string) => (await admin.get(`form/${formId}`)).json.begunWith;
  const source = await newDocument(templateId);
  const before = await begunWith(source);
  // Saves the template as it is, which is enough for new documents to begin with a later state.
  await admin.put(`template/${templateId}`, (await admin.get(`template/${templateId}`)).json);
  // The first comparison proves that begunWith has really moved on for new documents; without it,
  // the unchanged value of the successor would say nothing.
  expect([
    (await begunWith(await newDocument(templateId))) > before,
    await begunWith(await replace([source], templateId)),
  ]).toEqual([true, before]);
});

test("what is no longer hidden while a thread makes the successor isn't lost", async () => {
  const { admin } = examples;
  const templateId = await newTemplate({}, { createRemote: true });
  // 9 characters repeated 300,000 times make 2.7 million, so that the merge takes long enough for
  // another request to get in between.
  const add = () => newDocument(templateId, "Kickback ".repeat(300_000));
  await replace([await add()], templateId); // starts the thread
  const source = await add();
  // Deliberately not awaited: the restriction is lifted while this merge is under way. The request
  // for the tags in between gives the server time to begin with it.
  const successor = replace([source], templateId);
  await admin.get("tag/");
  await admin.put(`template/${templateId}/settings/accessrestrictions`, null);
  // Whether the value counts as hidden or open at the end, it must be in the successor exactly
  // once.
  expect(await valuesOf(await successor)).toHaveLength(1);
});

test("a copy begins with the default values that are hidden from its maker, too", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({}, { action: Const.MERGE_ACTION_COPY });
  const stored = (await admin.get(`template/${templateId}`)).json;
  const defaultData = [{ name: "Usual", data: [{ k: "terms", v: "30 days" }] }];
  await admin.put(`template/${templateId}`, { ...stored, defaultData });
  // The inspector sends no values, so "30 days" can come only from defaultData, in a field that he
  // doesn't see.
  const formId = (await inspector.post("form/", { templateId })).json.formId;
  expect(await valuesOf(await replace([formId], templateId, inspector))).toEqual(["30 days"]);
});

test("a mapping doesn't lead a hidden value into an open field: its document stays", async () => {
  const map = [{ sourceKey: "terms", targetKey: "note" }];
  const templateId = await newTemplate({}, { createRemote: true, map });
  const source = await newDocument(templateId);
  const successor = await replace([source], templateId);
  // "note" is open to the inspector, so moving the value there would show it to him. It isn't
  // moved, and because the successor lacks it, the source must stay or the value would be lost.
  expect([await valuesOf(source), await valuesOf(successor)]).toEqual([["Kickback"], []]);
});

test("a template that the user can unveil with a tag gets no hidden values, and their document stays", async () => {
  const templateId = await newTemplate({}, { createRemote: true });
  const released = (await examples.admin.post("tag/", { name: "Released", authorizeAll: true })).json;
  const source = await newDocument(templateId);
  // With notTagIds the target hides "terms" only as long as the tag is absent. It would hide the
  // value at first, but setting the tag would reveal it, so this doesn't count as hidden.
  const successor = await replace([source], await newTemplate({ notTagIds: [released.tagId] }));
  expect([await valuesOf(source), await valuesOf(successor)]).toEqual([["Kickback"], []]);
});

test("hidden values go on into another template that hides them; documents stay where one can't take them all", async () => {
  const templateId = await newTemplate({});
  const replaced = async (...terms: string[]) => {
    const sources = await Promise.all(terms.map((each) => newDocument(templateId, each)));
    const successor = await replace(sources, await newTemplate({}));
    return Promise.all([...sources, successor].map((formId) => valuesOf(formId)));
  };
  // Equal values fit into one field, so both sources can go. Two different ones, as in the next
  // line, can't share it: then neither is taken, and both sources stay.
  expect(await replaced("Kickback", "Kickback")).toEqual([undefined, undefined, ["Kickback"]]);
  expect(await replaced("Kickback", "Rebate")).toEqual([["Kickback"], ["Rebate"], []]);
});

// Each function returns what is to be laid over the draft before it is posted. The first one
// changes the stored source instead and returns nothing to add.
test.each<[string, (source: string) => object | Promise<object>]>([
  [
    "has changed",
    async (source) => {
      const { admin } = examples;
      await admin.put(`form/${source}`, { ...(await admin.get(`form/${source}`)).json, title: "Changed" });
      return {};
    },
  ],
  ["isn't named", () => ({ replaceFormIds: ["6b334101734634d07faaf1a2"] })],
  ["has another template", async () => ({ templateId: await newTemplate({ tagIds: ["Other"] }) })],
])("what is hidden in a document that %s comes to light in none", async (_, change) => {
  const templateId = await newTemplate({ tagIds: [tagId] });
  const source = await newDocument(templateId);
  const { inspector } = examples;
  const { form } = (await inspector.post("form/merge/", { formIds: [source], templateId })).json;
  // change(source) is awaited while the body is being built, hence after the merge and before the
  // post.
  const { formId } = (await inspector.post("form/", { ...form, ...(await change(source)) })).json;
  // The new document is read as admin, so the empty list means that the value wasn't passed on at
  // all, not just that it is hidden.
  expect([await valuesOf(source), await valuesOf(formId)]).toEqual([["Kickback"], []]);
});

test("who still has a document that went into another template learns where to go on", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({});
  const taken = (await inspector.post("form/", { templateId })).json;
  const formId = await replace([taken.formId], await newTemplate({}), admin);
  const { json } = await admin.get(`form/${formId}`);
  // The title is what the refusal quotes to tell the sender which document to go on with.
  await admin.put(`form/${formId}`, { ...json, title: "Lot 7" });
  const send = (user = inspector) =>
    user.put(`form/${taken.formId}`, { ...taken, data: [{ k: "note", v: "Late" }] });
  const { status, json: answer } = await send();
  expect([status, answer.message]).toEqual([409, expect.stringContaining('replaced by "Lot 7"')]);
  await admin.delete(`form/${formId}`);
  // With the successor deleted too, there is nothing left to point to. The inspector, who owned
  // the document, learns that it is gone; the partner gets the same answer as for a document that
  // doesn't exist.
  const isOver = [(await send()).status, (await send(examples.partner)).status];
  expect(isOver, "may make a new one of it, or not").toEqual([410, 404]);
});

test("rows in which all is hidden go on into a successor of several documents", async () => {
  const { admin, inspectorRole } = examples;
  const templateId = await newTemplate({}, {}, ["rows.cost"]);
  const keyRestrictions = [{ key: "rows.cost", type: 2 }];
  const userRoleIds = [inspectorRole.roleId];
  const settings = { userRoleIds, isBlacklist: true, keyRestrictions };
  await admin.put(`template/${templateId}/settings/accessrestrictions`, settings);
  const sources = await Promise.all(["", ""].map((terms) => newDocument(templateId, terms)));
  for (const formId of sources) {
    const stored = (await admin.get(`form/${formId}`)).json;
    // Each document keeps one value in the same place, rows.0.cost, and its own id serves as that
    // value. Both ids must turn up in the successor in the order of the sources, so neither row
    // may overwrite the other.
    await admin.put(`form/${formId}`, { ...stored, data: [{ k: "rows.0.cost", v: formId }] });
  }
  expect(await valuesOf(await replace(sources, templateId))).toEqual(sources);
});

test("thousands of hidden values go on into a successor, and hold nobody up", async () => {
  const { admin } = examples;
  // The keys run from "terms-0" to "terms-9999", each with its index as value. They replace the
  // single value from newDocument.
  const data = Array.from({ length: 10_000 }, (_, index) => ({ k: `terms-${index}`, v: index }));
  const details = data.map(({ k }) => k);
  const templateId = await newTemplate({}, {}, details);
  const formId = await newDocument(templateId);
  await admin.put(`form/${formId}`, { ...(await admin.get(`form/${formId}`)).json, data });
  const successor = await replace([formId], templateId);
  expect(await valuesOf(formId)).toBeUndefined();
  expect(await valuesOf(successor)).toHaveLength(data.length);
});

test("a document that was changed while its successor lay on a device stays, and its user learns why", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({});
  const source = await newDocument(templateId);
  const order = await newDocument(templateId);
  const begun = (await admin.get(`form/${source}`)).json;
  // `stored` is the state after the parent was added, and later edits build on it.
  const stored = (await admin.put(`form/${source}`, { ...begun, parentIds: [order] })).json;
  const merge = async () => (await admin.post("form/merge/", { formIds: [source], templateId })).json.form;
  const form = await merge();
  // The draft is already handed out, so this edit is missing from it. Removing the source now
  // would lose "Later".
  await admin.put(`form/${source}`, { ...stored, title: "Offer", data: [{ k: "note", v: "Later" }] });
  const reasons = [
    `"Offer" couldn't be replaced: somebody has changed it meanwhile. Add what is new there to your document, and delete the former one.`,
    `"Offer" couldn't be replaced: Minh Tran is editing it. Add what is new there to your document then, and delete the former one.`,
  ];
  const successor = (await admin.post("form/", form)).json;
  // The successor is stored all the same and keeps the link to the order; `staying` lists why its
  // source wasn't removed.
  expect(successor).toMatchObject({ staying: [reasons[0]], parentIds: [order] });
  expect(await valuesOf(source)).toEqual(["Later"]);

  const next = await merge();
  // The lock has to come after the merge, which would otherwise be refused with 423. Here it is
  // the post that meets it.
  await inspector.get(`form/${source}/?applyLock=true`); // and has still to send what changes
  expect((await admin.post("form/", next)).json.staying).toEqual([reasons[1]]);
  expect(await valuesOf(source)).toEqual(["Later"]);
  const news: { text: string }[] = (await admin.get("notification/")).json;
  // One notification for each of the two failed attempts, beside the reason in the answer.
  expect(news.filter(({ text }) => reasons.some((reason) => text.endsWith(reason)))).toHaveLength(2);

  await inspector.put(`form/${source}`, { ...stored, data: [] }); // gives it back
  const last = await merge();
  // Also happens between merge and post, but removing a tag leaves the contents as they were, so
  // it doesn't keep the source from being replaced.
  await admin.delete(`form/${source}/tag/${tagId}`); // changes nothing that it holds
  await admin.post("form/", last);
  expect(await valuesOf(source)).toBeUndefined();
});

test("a successor that is asked for again, as the answer was lost, has what was hidden in its document since", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({});
  const source = await newDocument(templateId);
  const order = { formIds: [source], templateId };
  // Both calls carry the same key, as a device repeats a request whose answer it never got. The
  // first answer is dropped here.
  const merge = () => inspector.send("POST", "form/merge/", order, { "Idempotency-Key": "once" });
  await merge();
  const stored = (await admin.get(`form/${source}`)).json;
  await admin.put(`form/${source}`, { ...stored, data: [{ k: "terms", v: "Rebate" }] });
  // The source has changed between the two calls. The draft of the repeated one must stand for the
  // later state, so the source can go and "Rebate", not "Kickback", arrives.
  const { formId } = (await inspector.post("form/", (await merge()).json.form)).json;
  expect([await valuesOf(source), await valuesOf(formId)]).toEqual([undefined, ["Rebate"]]);
});

test("a document that somebody is editing isn't replaced, not even by its editor", async () => {
  const { admin, inspector } = examples;
  const templateId = await newTemplate({}, { createRemote: true });
  const source = await newDocument(templateId);
  await inspector.get(`form/${source}/?applyLock=true`);
  for (const user of [admin, inspector])
    expect((await user.post("form/merge/", { formIds: [source], templateId })).status).toBe(423);
});

test.each([true, false])(
  "what is on a device of a document that was replaced meanwhile comes into its successor (kept at once: %s)",
  async (createRemote) => {
    const { admin, inspector } = examples;
    const templateId = await newTemplate({}, { createRemote }, ["place", "lot"]);
    // creatorUUID differs between the two runs, so the second doesn't hit upon the document of the
    // first.
    const begun = { id: "begun", creatorUUID: `begun-${createRemote}`, templateId };
    const copy = { ...begun, lastChange: "2026-03-01T08:00:00.000Z", data: [{ k: "note", v: "Torn" }] };
    const taken = (await inspector.post("form/", copy)).json;
    // Replaced twice in a row, so what the device sends for the first document has to be led on
    // over two steps.
    const successor = await replace([await replace([taken.formId], templateId, admin)], templateId, admin);
    // An empty path posts the copy as if it were new; otherwise it is sent to the id of the
    // replaced document. Either way the answer must name the last successor.
    const send = async (path: string, sent: typeof copy, ...more: DataEntry[]) => {
      const body = { ...sent, data: [...copy.data, ...more] };
      expect(
        (await (path ? inspector.put(`form/${path}`, body) : inspector.post("form/", body))).json.formId,
      ).toBe(successor);
      return valuesOf(successor);
    };
    // Sending the same data again mustn't add "Torn" a second time.
    expect(await send("", copy)).toEqual(["Torn"]); // the answer got lost
    expect(await send("", copy, { k: "place", v: "Oslo" })).toEqual(["Torn", "Oslo"]);
    const edited = { ...taken, id: "edited" };
    // This copy goes back to the first answer, before "place" was filled in. That it lacks "Oslo"
    // isn't a deletion, so the value stays and 7 joins it.
    expect(await send(taken.formId, edited, { k: "lot", v: 7 })).toEqual(["Torn", 7, "Oslo"]);
  },
);
