/*
 * These tests drive the template routes over HTTP, as several signed-in users of one example
 * server. They cover locking, refusal of outdated uploads, access restrictions, merge targets,
 * sorting by company, and what documents keep from the template they were begun with. The server
 * and its store are shared by the whole file, so templates made by one test can still be there in
 * the next. Most checks follow one pattern: one client changes something, another sends an older
 * state or reads the result, and the status or the stored value tells who prevailed.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { restrictionLevel } from "../../src/base/templates/AccessRestriction.ts";
import { pagesOf } from "../../src/base/templates/formerSettings.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

/**
 * Set once before the tests and shared by them, so a test that renames or locks an example
 * template changes it for those after it.
 */
let examples: Examples;
let designer: TestClient;
// The order matters: the server must run before a client can have its address, and the login needs
// the id token that the test route hands out. The designer is signed in here, as a further client
// beside those that come with the examples.
beforeAll(async () => {
  examples = await signInExamples();
  designer = new TestClient(examples.server.address);
  const idToken = (await designer.post("test/idtoken", { email: "designer@vexo.example" })).json;
  await designer.post("account/tokenlogin/", { idToken });
  await designer.takeToken();
});
afterAll(() => examples.server.end());

interface Status {
  templateId: string;
  lastChange: string;
  lockedBy?: string;
  published: boolean;
}

/**
 * Gives undefined if the list that this client gets lacks the template, which is how the tests see
 * that it is hidden from somebody.
 */
async function statusOf(client: TestClient, templateId: string): Promise<Status | undefined> {
  const all: Status[] = (await client.get("template/status/")).json;
  return all.find((each) => each.templateId === templateId);
}

// One template goes through its whole life here, so each step relies on the state that the one
// before has left.
test("a template is created, locked, changed and published", async () => {
  const { admin, inspector } = examples;
  expect((await inspector.post("template/", { name: "Mine" })).status).toBe(403);
  // Of two members that the design doesn't need, "dirty" is dropped and the unknown "extra" is
  // stored.
  const created = (await designer.post("template/", { name: "Draft", dirty: true, extra: { kept: 1 } })).json;
  expect(created).toMatchObject({ name: "Draft", extra: { kept: 1 }, published: false });
  expect(created).not.toHaveProperty("dirty");
  const { templateId, lastChange } = created;
  // Not published yet, so the inspector's list doesn't have it.
  expect(await statusOf(inspector, templateId)).toBeUndefined();

  const lock = `template/lock/${templateId}`;
  // A lock is given only for the current state: the time of 2001 is refused with 409, that of the
  // creation is accepted.
  expect((await designer.post(`${lock}/?lastChange=2001-01-01T00:00:00Z`)).status).toBe(409);
  expect((await designer.post(`${lock}/?lastChange=${lastChange}`)).status).toBe(200);
  // The time is right this time, but the designer holds the lock, hence 423 and not 409.
  expect((await admin.post(`${lock}/?lastChange=${lastChange}`)).status).toBe(423);
  expect((await admin.put(`template/${templateId}`, created)).status).toBe(423);
  // Refused by the check of the lock that the merge routes make before they store anything.
  expect((await admin.put(`template/${templateId}/merge/settings`, { target: 1 })).status).toBe(423);
  expect((await admin.get(lock)).json).toContain("Clara Nyberg");
  expect((await inspector.delete(lock)).status).toBe(423);
  for (const path of [lock, `template/${templateId}`, `template/${templateId}/attach/1/`])
    expect((await admin.delete(path)).status).toBe(423);
  // The same request without override has just failed with 423. From here on nobody holds the
  // template.
  expect((await admin.delete(`${lock}?override=true`)).status).toBe(200);

  // Locking and unlocking have left the time of change alone, so the time from the creation is
  // still good for one upload. It is used up by that: the designer's upload with the same time
  // gets 409 in the next step.
  const changed = (await admin.put(`template/${templateId}`, { ...created, name: "Ready" })).json;
  expect((await designer.put(`template/${templateId}`, created)).status).toBe(409);
  // The times are compared as text, which works because they are written in one sortable format.
  expect(changed.lastChange > lastChange).toBe(true);
  await admin.post(`template/publish/${templateId}`);
  // Publishing makes the template visible to the inspector, and its time is still that of the last
  // upload.
  expect(await statusOf(inspector, templateId)).toMatchObject({
    published: true,
    lastChange: changed.lastChange,
  });
  expect((await admin.delete(`template/${templateId}`)).status).toBe(200);
});

// The parts hold what a strict server might drop or tidy: an unknown xtype with a member of its
// own, names and values that are null, empty strings and empty lists.
test("all that the designer writes is kept as it was sent, and what it clears is gone", async () => {
  const parts = {
    pages: [
      { xtype: "page", itemId: "_p", items: [{ xtype: "hologram", itemId: "_h", key: "a", beam: [0] }] },
    ],
    keyMap: [{ key: "a", name: null, type: "string" }],
    repeaters: [{ from: "b", to: ["a"] }],
    lists: [{ key: "_h", property: null, listId: "countries", type: "default" }],
    calculations: [{ type: null, display: "{a}", formula: "" }],
    conditionalStyles: [{ rule: "", fields: [], style: { color: null }, config: { tooltip: null, rows: 0 } }],
    defaultData: [{ name: "", data: [{ k: "a", v: null }] }],
    translations: { de: [{ k: "a", tr: { text: "Größe" } }] },
    titleTpl: "{a}",
    fileTpl: "{a}",
    thumbnailKey: "a",
    nextKey: "c",
  };
  const { templateId } = (await designer.post("template/", parts)).json;
  const stored = (await designer.get(`template/${templateId}`)).json;
  expect(stored).toMatchObject(parts);
  // Two ways to clear a member: an empty string must come back as one, while null may come back as
  // null or be missing, which the ?? null below treats alike.
  const cleared = { ...stored, titleTpl: "", fileTpl: null, thumbnailKey: null, translations: {} };
  const { titleTpl, fileTpl, thumbnailKey, translations } = (
    await designer.put(`template/${templateId}`, cleared)
  ).json;
  expect([titleTpl, fileTpl ?? null, thumbnailKey ?? null, translations]).toEqual(["", null, null, {}]);
  await designer.delete(`template/${templateId}`);
});

// The template starts without a title pattern and gets "Order {order}" when three documents exist
// already.
test("documents that were made before their template had a title get one, also those that come later", async () => {
  const { admin } = examples;
  const keyMap = [{ key: "order" }];
  const design = { name: "Receipt", pages: [{ items: [{ xtype: "textfield", key: "order" }] }], keyMap };
  const template = (await admin.post("template/", design)).json;
  const { templateId } = template;
  const create = async (order: string, title = "") =>
    (await admin.post("form/", { templateId, title, data: [{ k: "order", v: order }] })).json.formId;
  // A1 has no title, A2 has one that somebody gave it, and A3 has merely the name of the template,
  // which counts as no title of its own.
  const early = [await create("A1"), await create("A2", "Signed"), await create("A3", "Receipt")];
  // Taken before the template gets its pattern, so this copy still has the former title when it is
  // sent back below.
  const taken = (await admin.get(`form/${early[0]}?applyLock=true`)).json;
  await admin.put(`template/${templateId}`, { ...template, titleTpl: "Order {order}" });
  const titles = async (formIds: string[]) =>
    Promise.all(formIds.map(async (formId) => (await admin.get(`form/${formId}`)).json.title));
  // A1 and A3 are named by the pattern and A2 stays "Signed". A4, created after the change, is
  // named at once.
  expect(await titles([...early, await create("A4")])).toEqual([
    "Order A1",
    "Signed",
    "Order A3",
    "Order A4",
  ]);
  // The old title in this copy must not win: the title is made anew from the data, so B1 gives
  // "Order B1".
  const { json: corrected } = await admin.put(`form/${early[0]}`, {
    ...taken,
    data: [{ k: "order", v: "B1" }],
  });
  expect(corrected.title).toBe("Order B1");
  const history = (await admin.get(`form/${early[0]}/history`)).json;
  expect(history, "made, corrected, and as it is: to be named is no change").toHaveLength(3);
});

// The admin reads and writes this template without seeing a restriction, while the inspector is
// bound by one. The designs are fetched before the renaming, as the example is found by its former
// name.
test("an access restriction reaches only those whom it is for, and outlives the work of others", async () => {
  const { admin, inspector, partner } = examples;
  const all: Status[] = (await admin.get("template/status/")).json;
  const templates = await Promise.all(
    all.map(async (each) => (await admin.get(`template/${each.templateId}`)).json),
  );
  const audit = templates.find((template) => template.name === "Supplier Audit");
  expect(audit.accessRestriction).toBeNull();
  // This upload says that there is no restriction, as the admin was told. It changes the name and
  // must leave the stored restriction as it is.
  await admin.put(`template/${audit.templateId}`, { ...audit, name: "Audit" });
  const seen = (await inspector.get(`template/${audit.templateId}`)).json;
  expect(seen.accessRestriction.keyRestrictions).toContainEqual({ key: "rate", type: 2 });
  // To the partner the template doesn't exist: 404 instead of a refusal that would confirm it.
  expect((await partner.get(`template/${audit.templateId}`)).status).toBe(404);
  // A copy sent by somebody who can't see the restriction has to take it over from the template it
  // was copied from, or copying would open the hidden fields.
  const { templateId, ...copy } = { ...audit, id: undefined, copiedFrom: audit.templateId };
  const copied = (await admin.post("template/", copy)).json;
  expect((await inspector.get(`template/${copied.templateId}`)).json.accessRestriction).toEqual(
    seen.accessRestriction,
  );

  const inspection = templates.find((template) => template.name === "Final Inspection");
  // The partner does get this one, but can't write it, is told where it comes from, and sees no
  // merge targets.
  expect((await partner.get(`template/${inspection.templateId}`)).json).toMatchObject({
    readOnly: true,
    syncFrom: { shortName: "Fjellheim" },
    mergeTemplates: [],
  });
});

// Each row has a text that the refusal must contain and the component that causes it: a number
// column in a panel, a label that is an object instead of text, and a label inside a checkbox
// group. The cast lets the wrong type past the compiler, as a device could send it.
test.each<[string, PageComponent]>([
  [
    "Pieces in Findings",
    { xtype: "dynamicpanel", key: "d", title: "Findings", items: [{ xtype: "numbercol", key: "Pieces" }] },
  ],
  ["fieldLabel", { xtype: "textfield", fieldLabel: { en: "Colours" } as unknown as string }],
  ["label in Colours", { xtype: "checkboxgroup", fieldLabel: "Colours", items: [{ xtype: "label" }] }],
])("a template whose documents couldn't show all is refused: %s", async (reason, component) => {
  const sent = { name: "Broken", pages: [{ xtype: "page", items: [component] }] };
  const { status, text } = await designer.post("template/", sent);
  // Status and text are compared together, so a failure shows what the server answered.
  expect([status, text]).toEqual([400, expect.stringContaining(reason)]);
});

// What a field proposes may change with each upload of the template. Documents begun earlier must
// go on showing the former proposal, although the template that a device has is the new one.
test("a document goes on saying what its template proposed when it was begun", async () => {
  // Makes a one-page design from settings by data key: "norm" becomes an item with the id "_norm".
  // The order of the keys is that of the items, on which the expected lists below rely.
  const templateWith = (settings: Record<string, object>) => {
    const items = Object.entries(settings).map(([key, each]) => ({ itemId: `_${key}`, key, ...each }));
    return { pages: [{ xtype: "page", items }], keyMap: items.map(({ key }) => ({ key })) };
  };
  const [box, field, notice] = ["checkbox", "textfield", "displayfield"].map((xtype) => ({ xtype }));
  const first = (
    await designer.post("template/", templateWith({ agreed: box, norm: { ...field, value: "EN 71" } }))
  ).json;
  const { templateId, lastChange } = first;
  const create = async (more = {}) =>
    (await designer.post("form/", { templateId, data: [], ...more })).json.formId;
  // Begun while "agreed" was unticked, "norm" proposed "EN 71", and the other two fields didn't
  // exist.
  const earlier = await create();
  let template = first;
  // Two uploads, so that the former value has to outlast more than the latest change: "EN 72" must
  // not turn up anywhere below. Each upload needs the time from the answer to the one before.
  for (const value of ["EN 72", "EN 73"]) {
    const settings = {
      agreed: { ...box, checked: true },
      norm: { ...field, value },
      added: { ...field, value: "new" },
      notice: { ...notice, value: "Sign here" },
    };
    template = (await designer.put(`template/${templateId}`, { ...template, ...templateWith(settings) }))
      .json;
  }
  const stored = (await designer.get(`form/${earlier}`)).json;
  // A device with the newer template sends its time along with an edit. That must not move the
  // beginning of a document that is stored already.
  await designer.put(`form/${earlier}`, { ...stored, begunWith: template.lastChange, title: "Edited" });

  // Reads the document and works out its pages with the code that src/base has for this. A field
  // gives its value, or else whether it is ticked.
  const proposed = async (formId: string) => {
    const [page] = pagesOf((await designer.get(`form/${formId}`)).json, template);
    return page.items?.map(({ value, checked }) => value ?? checked);
  };
  // In the order of the items: not ticked, the first value, nothing for the field that was added
  // later, and the notice. The text of a notice is shown even though it is newer than the
  // document.
  const before = [undefined, "EN 71", undefined, "Sign here"];
  expect(await proposed(earlier)).toEqual(before);
  expect(await proposed(await create({ begunWith: lastChange }))).toEqual(before); // begun on a device, and sent now
  // Without a time the document counts as begun with the current template, so it gets the latest
  // proposals.
  expect(await proposed(await create())).toEqual([true, "EN 73", "new", "Sign here"]);
});

// The template proposes "CO", which the list calls "Cotton" at first. The name is kept with the
// document under the item's id "_u", so renaming the entry doesn't alter what was chosen.
test("a document keeps what the item was called that its template proposed, and so does its successor", async () => {
  const { admin } = examples;
  const items = [{ id: "1", t: "Cotton", v: "CO" }];
  const list = (await admin.post("list/", { name: "Fibres", valueField: true, items })).json;
  const field = { xtype: "combo", itemId: "_u", key: "fibre", value: "CO" };
  const template = {
    pages: [{ xtype: "page", items: [field] }],
    lists: [{ key: "_u", listId: list.listId, type: "user" }],
    mergeSettings: { action: Const.MERGE_ACTION_REPLACE, target: 3 },
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const create = async () => (await admin.post("form/", { templateId, data: [] })).json;
  const { formId, ...earlier } = await create();
  // The value stays "CO" and just the name changes.
  await admin.put(`list/${list.listId}`, { ...list, items: [{ ...items[0], t: "Cotton, recycled" }] });
  // An edit that sends no names must not erase the one that is stored.
  await admin.put(`form/${formId}`, { ...earlier, proposedNames: {}, title: "Edited" });
  const changed = (await admin.get(`form/${formId}`)).json;
  const { form } = (await admin.post("form/merge/", { formIds: [formId], templateId })).json;
  const successor = (await admin.post("form/", form)).json;
  // In turn the edited document, the draft that the merge returns, the document stored from it,
  // and one begun after the renaming. The first three keep "Cotton", the last has the new name.
  const names = [changed, form, successor, await create()].map(({ proposedNames }) => proposedNames._u);
  expect(names).toEqual(["Cotton", "Cotton", "Cotton", "Cotton, recycled"]);
});

// Both uploads start from the same state. The first makes it outdated, so the second gets 409 and
// the name from the first one stays.
test("a template that is older than the stored one is refused", async () => {
  const { admin } = examples;
  const created = (await designer.post("template/", { name: "Draft" })).json;
  const path = `template/${created.templateId}`;
  expect((await designer.put(path, { ...created, name: "Clara's" })).status).toBe(200);
  expect((await admin.put(path, { ...created, name: "Ingrid's" })).status).toBe(409);
  expect((await admin.get(path)).json.name).toBe("Clara's");
});

test("a template whose targets have too many rows gets no more of them, and can lose some", async () => {
  const { admin } = examples;
  // A row takes about 133 characters of JSON, so 10,000 of them make some 1.33 million for each
  // target. Two targets come to about 2.66 million and exceed the limit of the merge route, which
  // the creation of the template doesn't apply.
  const map = Array.from({ length: 10_000 }, () => ({ sourceKey: "a", targetKey: "b".repeat(100) }));
  const mergeTemplates = ["1", "2"].map((targetId) => ({ targetId, templateId: "gone", map }));
  const { templateId } = (await admin.post("template/", { mergeTemplates })).json;
  const put = async (targetId: string) =>
    (await admin.put(`template/${templateId}/merge/templates/${targetId}`, { templateId, map: [] })).status;
  // The calls run one after the other. A third target would add to a list that is too long
  // already: 400. Emptying the first makes the list shorter, which is allowed and leaves about
  // 1.33 million. Then the third fits.
  expect([await put("3"), await put("1"), await put("3")]).toEqual([400, 200, 200]);
});

// The same id in a repeated request marks it as the same upload, sent again because the answer
// didn't arrive.
test("a copy whose answers are lost makes one template, until a colleague changes that", async () => {
  const copy = { id: "copy", name: "Draft" };
  const created = (await designer.post("template/", copy)).json;
  expect((await designer.post("template/", copy)).json.templateId).toBe(created.templateId);
  const path = `template/${created.templateId}`;
  // Still the time of the creation, but the id shows that it is the sender's own upload. What the
  // server remembers for this, lastUpload, isn't part of the answer.
  const { status, json } = await designer.put(path, { ...created, ...copy });
  expect([status, json.lastUpload]).toEqual([200, undefined]);
  await examples.admin.put(path, { ...json, name: "Ingrid's" });
  // The same request as before, but now it would overwrite a colleague's change, so the id no
  // longer helps.
  expect((await designer.put(path, { ...created, ...copy })).status).toBe(409);

  // An id that all devices of a user have in common doesn't tell a repetition from a colleague's change.
  const { lastChange } = (await designer.get(path)).json;
  const shared = { lastChange, id: `${created.templateId},designer` };
  // Sent in turn. The first makes the time outdated, and the second is refused like any other old
  // state.
  const statuses = [await designer.put(path, shared), await designer.put(path, shared)];
  expect(statuses.map((answer) => answer.status)).toEqual([200, 409]);
});

test("each company keeps its own order of the templates, without changing their designs", async () => {
  const { admin, inspector, partner } = examples;
  // A template that the partner shares with the other company, so both can sort it.
  const [{ templateId, lastChange }] = (await partner.get("template/status/")).json;
  const { templateId: unshared } = (await admin.post("template/", { name: "Own", group: "Kept" })).json;
  // The index starts at 7, so the second id of a list gets 8.
  const sort = (client: TestClient, group: string, ids: string[]) =>
    client.put(
      "template/sort/",
      ids.map((id, index) => ({ templateId: id, group, index: index + 7 })),
    );

  expect((await sort(inspector, "Mine", [templateId])).status).toBe(403);
  // An id that doesn't exist is passed over and the rest is sorted.
  expect((await sort(admin, "Ours", [templateId, "gone"])).status).toBe(200);
  // The partner has no access to the first of these templates. That isn't refused, but has no
  // effect, as the last check shows.
  expect((await sort(partner, "Theirs", [unshared, templateId])).status).toBe(200);
  // The partner's sorting came later and hasn't changed this company's group and index. The time
  // of change is as before too, so no open design becomes outdated.
  expect(await statusOf(designer, templateId)).toMatchObject({ group: "Ours", index: 7, lastChange });
  expect(await statusOf(partner, templateId)).toMatchObject({ group: "Theirs", index: 8 });
  expect(await statusOf(designer, unshared)).toMatchObject({ group: "Kept" });
});

// Before the move, "a" has an entry of type 2, "b" is listed as open, and "c" isn't listed.
// Restrictions go by data key but must follow the field, which is recognized by its item id.
test("a field that gets another data key stays as restricted as it was, and opens nothing", async () => {
  const { admin, inspector } = examples;
  const field = (itemId: string, key: string) => ({ xtype: "textfield", itemId, key });
  const page = (...items: object[]) => [{ xtype: "page", itemId: "p", items }];
  const pages = page(field("_cost", "a"), field("_note", "b"), field("_code", "c"));
  const accessRestriction = { keys: ["a", "b"], keyRestrictions: [{ key: "a", type: 2 }] };
  const sent = { name: "Moving", published: true, pages, accessRestriction };
  const { templateId } = (await admin.post("template/", sent)).json;
  // The panel has a key of its own, so the data key of the field inside becomes "r.a".
  const box = { xtype: "dynamicpanel", itemId: "_box", key: "r", items: [field("_cost", "a")] };
  // The note takes over the key "a" that the cost had, and the code goes from "c" to "d".
  const moved = page(box, field("_note", "a"), field("_code", "d"));
  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  // The copy is posted while the original is still unmoved, so the server has to compare the sent
  // pages with those of the template it was copied from.
  const copied = await admin.post("template/", { ...sent, pages: moved, copiedFrom: templateId });
  const upload = { id: "copy", lastChange, pages: moved, accessRestriction };
  await admin.put(`template/${templateId}`, upload);
  // The move must not be applied twice, though the restriction is sent with the former keys again.
  await admin.put(`template/${templateId}`, upload); // as after a lost answer
  for (const id of [templateId, copied.json.templateId]) {
    const restriction = (await inspector.get(`template/${id}`)).json.accessRestriction;
    const levels = ["r.a", "a", "b", "c", "d"].map((key) => restrictionLevel(restriction, key));
    // "r.a" is as restricted as "a" was. "a" keeps its 2 although the note has it now, because
    // older documents have the cost there. "b" stays open, and "c" and "d" are at 1, as neither is
    // listed.
    expect(levels).toEqual([2, 2, 0, 1, 1]);
  }
});

// Here the list names what is closed, and it names a page by its item id instead of the fields on
// it. Moving "price" to the open page would free it unless the server gives it an entry of its
// own.
test("a field that leaves a hidden page stays hidden", async () => {
  const { admin, inspector } = examples;
  const field = (key: string) => ({ xtype: "textfield", itemId: `_${key}`, key });
  const page = (itemId: string, ...items: object[]) => ({ xtype: "page", itemId, items });
  const pages = [page("_1", field("a")), page("_2", field("price"), field("rate"))];
  const accessRestriction = { isBlacklist: true, keys: ["_2"] };
  const made = await admin.post("template/", { name: "Pages", published: true, pages, accessRestriction });
  const { templateId, lastChange } = made.json;
  const moved = [page("_1", field("a"), field("price")), page("_2", field("rate"))];
  // No restriction is sent along, so the result comes from the stored one and the two sets of
  // pages.
  await admin.put(`template/${templateId}`, { id: "copy", lastChange, pages: moved });
  const restriction = (await inspector.get(`template/${templateId}`)).json.accessRestriction;
  expect(["a", "price"].map((key) => restrictionLevel(restriction, key))).toEqual([0, 2]);
});

// The first half shows that an upload doesn't undo what others have set since the design was
// opened. The second shows that changes made under a lock are announced when it is released.
test("a design leaves what others have set meanwhile, and what was changed while it was open reaches all devices", async () => {
  const { admin } = examples;
  const made = (await designer.post("template/", { name: "Shared work", group: "Old" })).json;
  const { templateId } = made;
  const path = `template/${templateId}`;
  await designer.post(`template/lock/${templateId}/?lastChange=${made.lastChange}`);
  // Sorting is possible while somebody else has the lock.
  await admin.put("template/sort", [{ templateId, group: "New", index: 7 }]);
  const accessRestriction = { isBlacklist: true, keyRestrictions: [{ key: "rate", type: 2 }] };
  // The restriction can't be written while the template is locked, hence the unlocking before it.
  // Writing it gives the template a later time, so the next lock needs a fresh one.
  await designer.delete(`template/lock/${templateId}`);
  await admin.put(`${path}/settings/accessrestrictions`, accessRestriction);
  const { lastChange } = (await designer.get(path)).json;
  await designer.post(`template/lock/${templateId}/?lastChange=${lastChange}`);
  const relation = await designer.put(`${path}/merge/settings`, { target: 1 });
  // While the template is locked its time stands still, so the holder's open design isn't outdated
  // by a change to the relations.
  expect(relation.json.lastChange).toBe(lastChange);
  await admin.post(`template/publish/${templateId}`);
  // The members are those from the creation, with the former group and no restriction, but the
  // time is current. So it isn't refused as outdated, and the server has to tell old members from
  // intended changes.
  const sent = { ...made, lastChange, name: "Design", accessRestriction: null };
  const uploaded = (await designer.put(path, sent)).json;
  const kept = { name: "Design", group: "New", index: 7, accessRestriction, mergeSettings: { target: 1 } };
  expect(uploaded).toMatchObject(kept);
  // With changedFrom the sender shows that it knew the group "New" and replaces it on purpose, so
  // "Mine" is accepted.
  const regrouped = {
    ...sent,
    lastChange: uploaded.lastChange,
    group: "Mine",
    changedFrom: { group: "New" },
  };
  const next = (await designer.put(path, regrouped)).json;
  expect(next.group).toBe("Mine");

  await designer.post(`template/lock/${templateId}/?lastChange=${next.lastChange}`);
  await designer.put(`${path}/merge/settings`, { target: 2 });
  await designer.delete(`template/lock/${templateId}`);
  const status = await statusOf(designer, templateId);
  // The time that stood still under the lock has moved on with its release. Otherwise devices that
  // compare times would miss the new merge settings.
  expect(status!.lastChange > next.lastChange).toBe(true);
});

// The design was begun while the list existed, so the conflict can be noticed only when it
// arrives.
test("a field can't get a list that was deleted while it was designed", async () => {
  const { listId } = (await designer.post("list/", { name: "Ports" })).json;
  const port = { xtype: "combo", itemId: "_port", key: "port", keyName: "Port" };
  const design = {
    name: "Ship",
    pages: [{ xtype: "page", items: [port] }],
    lists: [{ key: "_port", listId, type: "user" }],
  };
  expect((await examples.admin.delete(`list/${listId}`)).status).toBe(200);
  // The message names the field by its keyName "Port", which its designer can recognize, and not
  // by the key "port".
  expect(await designer.post("template/", design)).toMatchObject({
    status: 409,
    json: { message: expect.stringContaining('"Port"') },
  });
});
