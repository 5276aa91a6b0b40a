/*
 * Tests how form/merge/ makes new documents out of existing ones, and how form/primarykey/ finds
 * documents by their values. One example server is started for the whole file, so templates,
 * settings and documents that a test stores are still there for the tests after it. A typical test
 * stores a template with its relations or merge settings, adds source documents, merges them and
 * compares the data. The answer holds a single form when the new document isn't stored yet, and a
 * list of forms when it is.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

test("a re-inspection takes over what its template says, and stays on the device until it is sent", async () => {
  const { admin } = examples;
  const [source] = (await admin.get("form/?search=open seam")).json.forms;
  const template = (await admin.get(`template/${source.templateId}`)).json;
  // The relation comes from the source's own template: it names the template of the new document,
  // and its targetId is what the request refers to.
  const [{ targetId, templateId }] = template.mergeTemplates;
  const body = { formIds: [source.formId], targetId, templateId, prefillData: [{ k: "lot", v: 300 }] };

  const { json } = await admin.post("form/merge/", body);
  expect(json).toMatchObject({ createRemote: false, createAsParent: false });
  expect(json.form).toMatchObject({ parentIds: [source.formId], title: "FO-10231 Lotus Garment Works" });
  // Compares keys first, since the values of mapped fields depend on the example data. The
  // prefilled lot is checked with its value, while the spot in the first finding has to stay
  // behind.
  const keys = json.form.data.map((entry: { k: string }) => entry.k);
  expect(keys).toEqual(expect.arrayContaining(["order", "supplier-display", "lot"]));
  expect(keys).not.toContain("findings.0.spot");
  expect(json.form.data).toContainEqual({ k: "lot", v: 300 });

  expect((await admin.post("form/merge/", { ...body, action: 8 })).status).toBe(400);
  // Leaving out the target is fine where a relation's filterValue can choose it, as in a later
  // test, but here it is refused.
  expect((await admin.post("form/merge/", { formIds: [source.formId] })).status).toBe(400);
});

test("settings of the template can keep the new document, and make it the parent", async () => {
  const { admin } = examples;
  const [source] = (await admin.get("form/?search=open seam")).json.forms;
  const path = `template/${source.templateId}/merge`;
  // The settings hold 2 and 4 as a sum, and the request below picks 2 out of it. The answer then
  // has createRemote set, unlike the first test, where the document wasn't stored.
  const settings = { action: 2 + 4, target: 1, mapAllKeys: true, rules: [], map: [] };
  const saved = (await admin.put(`${path}/settings`, settings)).json;
  // Dates written with the year first sort as text in the order of time, so comparing strings is
  // enough.
  expect(saved.lastChange > "2025-02-03").toBe(true);

  const merge = { formIds: [source.formId], templateId: source.templateId, action: 2 };
  // Has to be loaded before the merge: this copy knows nothing of the new parent, and sending it
  // back at the end shows that storing it doesn't lose the link.
  const open = (await admin.get(`form/${source.formId}/?applyLock=true`)).json;
  // Both calls carry the same key, so the second one must answer with the document that the first
  // one made instead of making another parent.
  const send = () => admin.send("POST", "form/merge/", merge, { "Idempotency-Key": "once" });
  const { json } = await send();
  expect((await send()).json).toMatchObject({
    createAsParent: true,
    forms: [{ formId: json.forms[0].formId }],
  });
  expect(json).toMatchObject({ createRemote: true, createAsParent: true });
  const [parent] = json.forms;
  expect(parent.files).toContainEqual(expect.objectContaining({ key: "overview" }));
  // Comparing the counts shows that the source's files came along and that the merge added none of
  // its own.
  expect(parent.files).toHaveLength((await admin.get(`form/${source.formId}`)).json.files.length);
  // Whoever had it open doesn't know the parent.
  expect((await admin.put(`form/${source.formId}`, open)).json.parentIds).toContain(parent.formId);
});

test("each document's value chooses its target, and those of different targets don't become one", async () => {
  const { admin } = examples;
  // The restrictions are spread last so that they can also replace a default, as the "unticked"
  // relation does with its filterKey.
  const target = (name: string, filterValue: string, restrictions: object = {}) => ({
    ...{ targetId: name, action: 4, mapAllKeys: true, filterKey: "kind", filterValue },
    ...restrictions,
  });
  const [audit, repeat] = await Promise.all(
    ["Audit", "Repeat"].map(async (name) => (await admin.post("template/", { name })).json.templateId),
  );
  // This template belongs to the partner's company and is shared. Its relation matches "a" and
  // stands before the usable ones, so the test fails if it is chosen.
  const sharing = { published: true, syncSettings: [{ shared: true }] };
  const readOnly = (await examples.partner.post("template/", sharing)).json.templateId;
  // The order matters. For "a", the first relation has no action and the second leads to the
  // partner's template, so "single" is the first that can be used, and it takes just one source.
  // For "b", "audit" comes earlier but knows it as a former value, while "repeat" has it as the
  // present one.
  const mergeTemplates = [
    { ...target("off", "a"), action: null, templateId: repeat },
    { ...target("read-only", "a"), templateId: readOnly },
    { ...target("single", "a", { sourceRestrictions: 1 }), templateId: repeat },
    { ...target("audit", "a"), formerValues: ["b"], templateId: audit },
    { ...target("repeat", "b", { targetRestrictions: 1 }), templateId: repeat },
    { ...target("unticked", "false", { filterKey: "done" }), templateId: audit },
  ];
  const listCalled = (key: string) => ({ keyMap: [{ key }, { key: `${key}-display` }] });
  const { templateId } = (await admin.post("template/", { ...listCalled("kind"), mergeTemplates })).json;
  const add = async (v: string) => {
    const form = { templateId, phantom: true, id: crypto.randomUUID(), data: [{ k: "kind", v }] };
    return (await admin.post("form/", form)).json.formId;
  };
  const [a, a2, b, b2, other] = await Promise.all(["a", "a", "b", "b", ""].map(add));
  const merge = async (...formIds: string[]) => {
    const { status, json } = await admin.post("form/merge/", { formIds });
    return json?.form?.templateId ?? status;
  };
  // One "a" goes to "single" and so to the Repeat template. Two of them are too many for it and
  // fall through to Audit. A "b" goes to Repeat, as a present value beats a former one.
  expect([await merge(a), await merge(a, a2), await merge(b)]).toEqual([repeat, audit, repeat]);
  // This document has an empty kind and no entry for "done" at all. It still matches "unticked",
  // so a missing value counts as "false".
  expect(await merge(other)).toBe(audit);
  // The two failures differ: "a" and "b" lead to different targets, which gives 400, whereas two
  // of "b" agree on "repeat", whose targetRestrictions then give 422.
  expect([await merge(a, b), await merge(b, b2)]).toEqual([400, 422]);
  // Only designers have templates that aren't published.
  expect((await examples.inspector.post("form/merge/", { formIds: [b] })).text).toContain(
    "No matching template",
  );

  const path = `template/${templateId}`;
  // Only the template's keys change to "kind._"; the documents still store their value under
  // "kind". The same choices as before show that the old key is still matched.
  await admin.put(path, { ...(await admin.get(path)).json, ...listCalled("kind._") });
  expect([await merge(a), await merge(a, a2), await merge(b)]).toEqual([repeat, audit, repeat]);

  // Here the request names the template, so the documents' values choose nothing. The restriction
  // in the settings alone lets one document through and refuses two.
  const settings = { action: 4, target: 1, targetRestrictions: 1 };
  await admin.put(`template/${templateId}/merge/settings`, settings);
  const mergeAlike = async (...formIds: string[]) =>
    (await admin.post("form/merge/", { formIds, templateId })).status;
  expect([await mergeAlike(a), await mergeAlike(a, b)]).toEqual([200, 400]);
});

test("a value that its template proposes chooses a document's target, too, and finds it by what others call it", async () => {
  const { admin } = examples;
  const { templateId: target } = (await admin.post("template/", { name: "Release" })).json;
  // The value "pass" stands in the template's field and nowhere else, since the document below is
  // created without any data. Both the filter and the primary key have to find it there.
  const result = { xtype: "textfield", itemId: "_result", key: "result", value: "pass" };
  const template = {
    pages: [{ xtype: "page", items: [result] }],
    keyMap: [{ key: "result" }],
    mergeTemplates: [
      { templateId: target, targetId: "release", action: 4, filterKey: "result", filterValue: "pass" },
    ],
    primaryKeyStringTemplates: ["{result}"],
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const { formId } = (await admin.post("form/", { templateId })).json;
  expect((await admin.post("form/merge/", { formIds: [formId] })).json.form?.templateId).toBe(target);
  const found = await admin.post("form/primarykey/", [{ templateId, values: ["pass"] }]);
  expect(found.json).toMatchObject([{ formId }]);
});

test("documents that together would be too long for anybody to edit don't become one", async () => {
  const { admin } = examples;
  const mergeSettings = { action: 4, target: 1, mapAllKeys: true };
  const keyMap = [{ key: "items.photo", type: "file" }];
  const { templateId } = (await admin.post("template/", { keyMap, mergeSettings })).json;
  const picture = new TextEncoder().encode("picture");
  const fileId = (await admin.send("POST", "file/", picture, { "content-type": "image/png" })).json;
  // All rows refer to the one uploaded picture, so the document gets long by its number of entries
  // and not by what is stored for them.
  const files = Array.from({ length: 6000 }, (_, row) => ({
    key: `items.${row}.photo`,
    property: "src",
    fileId,
  }));
  const add = async () => (await admin.post("form/", { templateId, files })).json.formId;
  const formIds = [await add(), await add()];
  const merge = async (ids: string[]) =>
    (await admin.post("form/merge/", { formIds: ids, templateId })).status;
  // One document with 6000 entries can be merged, so the refusal of both is due to the 12000
  // entries they would have together, not to the template or its settings.
  expect([await merge(formIds.slice(1)), await merge(formIds)]).toEqual([200, 400]);
});

test("documents are found by what others call them", async () => {
  const { admin } = examples;
  const templates = (await admin.get("template/status/")).json;
  const [{ templateId }] = templates.filter((each: { group: string }) => each.group.endsWith("Suppliers"));
  const find = async (...values: string[]) =>
    (await admin.post("form/primarykey/", [{ templateId, values }])).json;
  expect(await find("LOT")).toMatchObject([
    { title: expect.stringMatching(/^Audit Lotus Garment Works 20/) },
  ]);
  // Several values in one query are alternatives: each of the two finds its own document.
  expect(await find("LOT", "NOR")).toHaveLength(2);
  // Case counts, so "lot" doesn't find what "LOT" does, and an empty value finds nothing rather
  // than the documents that lack one.
  expect(await find("lot", "")).toEqual([]);

  // In floating point this product is 0.06999999999999999, yet the document must be found by
  // "0.07", the number as people read it.
  const data = [{ k: "supplier", v: 0.1 * 0.7 }];
  await admin.post("form/", { templateId, title: "New", phantom: true, id: crypto.randomUUID(), data });
  expect(await find("0.07")).toHaveLength(1);

  const template = (await admin.get(`template/${templateId}`)).json;
  // The lookahead renames "supplier" and what continues with a hyphen, so that "supplier-display"
  // becomes "supplier._-display", and leaves longer words that begin alike. Documents keep their
  // old keys and must still be found.
  const keyMap = template.keyMap.map((row: { key: string }) => ({
    ...row,
    key: row.key.replace(/^supplier(?=$|-)/, "supplier._"),
  }));
  await admin.put(`template/${templateId}`, { ...template, keyMap });
  expect(await find("LOT")).toHaveLength(1);
});

test("a row becomes a document for each chosen partner, and for no other company", async () => {
  const { admin, partner } = examples;
  const [book] = (await admin.get("form/?search=Orders Summer")).json.forms;
  const { targetId, templateId } = (await admin.get(`template/${book.templateId}`)).json.mergeTemplates[1];
  // The partner's id is taken from the sync settings of the target's template, as those are the
  // partners a row can be sent to.
  const [{ clientId }] = (await admin.get(`template/${templateId}/sync/`)).json;
  // The pluck names the second row, as rows count from 0. Its trailing dot keeps it from also
  // fitting rows 10 to 19.
  const merge = (...syncTo: string[]) =>
    admin.post("form/merge/", { formIds: [book.formId], targetId, pluck: "orders.1.", syncTo });
  const made = async () => (await admin.get("form/?search=FO-20301")).json.forms;

  // One of the two receivers is valid. The whole request has to fail all the same, and the next
  // line checks that nothing was made for the valid one either.
  expect((await merge(clientId, "0123456789abcdef01234567")).status).toBe(403);
  // The search can also find documents of other templates that mention this order, so the target's
  // template narrows it down.
  expect((await made()).filter((form: { templateId: string }) => form.templateId === templateId)).toEqual([]);
  const [{ formId }] = (await merge(clientId)).json.forms;
  expect((await partner.get(`form/${formId}`)).json.data).toContainEqual({ k: "lot", v: 550 });
  // The list has to match in length, too, so there is one notification: the refused attempt sent
  // none.
  expect((await partner.get("notification/")).json).toMatchObject([{ formIds: [formId] }]);
});

test("neither another company's template nor its relations can be used", async () => {
  const { admin, partner } = examples;
  const [shared] = (await partner.get("form/")).json.forms;
  // The relation is read by the admin, whose company's template it is. The partner can open the
  // shared document but must not use its relation, even when sending the right targetId.
  const { targetId } = (await admin.get(`template/${shared.templateId}`)).json.mergeTemplates[0];
  expect((await partner.post("form/merge/", { formIds: [shared.formId], targetId })).status).toBe(400);

  const { templateId } = (await partner.post("template/", { name: "Secret" })).json;
  // Settings are stored first, so that the refusal below comes from the partner's template and not
  // from the lack of a way to merge.
  await admin.put(`template/${shared.templateId}/merge/settings`, { action: 4, target: 2 });
  expect((await admin.post("form/merge/", { formIds: [shared.formId], templateId })).status).toBe(400);
});

test("a new document starts with the chosen set, but for the rows and texts that others take the place of", async () => {
  const { admin } = examples;
  const [{ formId, templateId }] = (await admin.get("form/?search=open seam")).json.forms;
  const template = (await admin.get(`template/${templateId}`)).json;
  const checks = [
    { k: "findings.0.defect", v: "Fire exit" },
    { k: "findings.1.note", v: "3" },
  ];
  // Both sets are called "Silk" on purpose. The request asks for "Silk (2)", and the place
  // "second" in the result tells that the later one was taken.
  const set = (place: string) => ({ name: "Silk", data: [{ k: "place", v: place }, ...checks] });
  await admin.put(`template/${templateId}`, { ...template, defaultData: [set("first"), set("second")] });
  const map = [{ sourceKey: "supplier", targetKey: "supplier" }];
  await admin.put(`template/${templateId}/merge/settings`, { action: 4, target: 1, map, rules: [] });
  const make = async (...prefillData: object[]) => {
    const merge = { formIds: [formId], templateId, action: 4, defaultDataSetName: "Silk (2)", prefillData };
    return (await admin.post("form/merge/", merge)).json.form.data;
  };
  const place = { k: "place", v: "second" };
  // Without prefilled values the supplier is taken over together with its display text.
  expect(await make()).toContainEqual({ k: "supplier-display", v: "Lotus Garment Works" });
  const results = ["critical", "major", "minor"].map((k) => ({ k, v: 0 }));
  const supplier = { k: "supplier", v: "NOR" };
  const numbers = ["1.", "2."].map((v, row) => ({ k: `findings.${row}.no`, v }));
  const filledIn = ["date", "inspector"].map((k) => ({ k, v: expect.any(String), filledIn: "ahead" }));
  // The comparison is exact, so it also shows what is gone: "NOR" replaces the merged supplier,
  // and the display text "Lotus Garment Works" must not stay beside it. The two rows of the set
  // are numbered "1." and "2.".
  expect(await make(supplier)).toEqual([place, ...checks, ...filledIn, supplier, ...numbers, ...results]);

  // The settings now take over findings as well. The set's rows have to give way as a whole: the
  // note of its second row is gone, though the source brings no note for that row.
  map.push({ sourceKey: "findings.defect", targetKey: "findings.defect" });
  await admin.put(`template/${templateId}/merge/settings`, { action: 4, target: 1, map, rules: [] });
  const rows = (await make()).filter(({ k }: { k: string }) => k.startsWith("findings"));
  expect(rows.map(({ k, v }: { k: string; v: unknown }) => [k, v])).toEqual([
    ["findings.0.defect", "S1"],
    ["findings.0.defect-display", "Open seam"],
    ["findings.1.defect", "T2"],
    ["findings.1.defect-display", "Missing label"],
    ...numbers.map(({ k, v }) => [k, v]),
  ]);
});

// The source stores "items.1.kind" without a display text. In the second run the relation names a
// column that the data lacks, and the set has to be found all the same.
test.each(["items.kind", "items.kind-display"])(
  "a column can name the set that the document of a row starts with: %s",
  async (defaultDataSetKey) => {
    const { admin } = examples;
    const defaultData = ["Silk", "Wool"].map((name) => ({ name, data: [{ k: "care", v: name }] }));
    const { json: target } = await admin.post("template/", { keyMap: [{ key: "care" }], defaultData });
    const { templateId } = target;
    const relation = { templateId, action: 1, pluckKey: "items", defaultDataSetKey };
    const order = { keyMap: [{ key: "items.kind" }], mergeTemplates: [{ targetId: "1", ...relation }] };
    const data = ["Silk", "Wool"].map((v, row) => ({ k: `items.${row}.kind`, v }));
    const source = { templateId: (await admin.post("template/", order)).json.templateId, data };
    const { formId } = (await admin.post("form/", source)).json;
    const merge = { formIds: [formId], targetId: "1", pluck: "items.1." };
    const make = async () => (await admin.post("form/merge/", merge)).json.form.data;
    expect(await make()).toEqual([{ k: "care", v: "Wool" }]);
    // The set is now called "As for Wool" while the row still says "Wool". The second merge must
    // start with the same set as the first.
    const renamed = defaultData.map((set) => ({ ...set, name: `As for ${set.name}` }));
    await admin.put(`template/${templateId}`, { ...target, defaultData: renamed });
    expect(await make()).toEqual([{ k: "care", v: "Wool" }]);
  },
);

test("new documents begin with what choosing the proposed items would store now", async () => {
  const { admin } = examples;
  // The item as the list has it now. The proposals below were stored with an older text, filter
  // and code, so the result tells which of the two was used.
  const items = [{ id: "1", t: "Crimson", v: "R", f: "warm", cf: { code: "new" } }];
  const customFields = [{ name: "code", type: "string" }];
  const list = { name: "Colors", valueField: true, customFields, items };
  const { listId } = (await admin.post("list/", list)).json;
  const keyMap = ["color", "paint"].flatMap((key) => [
    { key, listReference: { key: `_${key}`, listId, type: "user", saveCustomFields: true } },
    ...["-code", "-display", "-filter"].map((end) => ({ key: key + end })),
  ]);
  const entries = (values: object) => Object.entries(values).map(([k, v]) => ({ k, v }));
  const former = { color: "R", "color-display": "Red", "color-filter": "cold", "color-code": "old" };
  // The list had no short values when this was proposed.
  const data = entries({ ...former, paint: "Crimson" });
  // The list has a translation of this item, but the proposal is stored with the original text. It
  // is expected back unchanged, so a translation must not slip in.
  const translated = [{ id: "1", t: "Leinen", tr: { en: "Linen" } }];
  const fibers = (await admin.post("list/", { name: "Fibers", items: translated })).json;
  const fiberList = { key: "_fiber", listId: fibers.listId, type: "user", saveCustomFields: false };
  keyMap.push({ key: "fiber", listReference: fiberList }, { key: "fiber-display" });
  const fiber = entries({ fiber: "Leinen", "fiber-display": "Leinen" });
  data.push(...fiber);
  const template = { keyMap, defaultData: [{ name: "Set", data }] };
  const { templateId } = (await admin.post("template/", template)).json;
  await admin.put(`template/${templateId}/merge/settings`, { action: 4, target: 1, mapAllKeys: true });
  const create = async (values: object[]) => (await admin.post("form/", { templateId, data: values })).json;
  const merge = async (values: object[]) => {
    const { formId } = await create(values);
    return (await admin.post("form/merge/", { formIds: [formId], templateId, action: 4 })).json.form.data;
  };
  // What choosing the item would store today: the short value, and its text, filter and custom
  // field each under a key of its own.
  const present = (key: string) => ({
    ...{ [key]: "R", [`${key}-display`]: "Crimson", [`${key}-filter`]: "warm", [`${key}-code`]: "new" },
  });
  // The source is empty, so the default set fills the new document and is brought up to date on
  // the way: "Red" becomes "Crimson", and paint, which held the text "Crimson", now holds "R".
  expect(await merge([])).toEqual([...entries({ ...present("color"), ...present("paint") }), ...fiber]);
  // The same old values come from the source document this time. They are what somebody stored, so
  // they are taken over as they are and not renewed.
  expect(await merge(data)).toEqual(data);
});

test("choices that are entered for a new document take the place of merged and default ones", async () => {
  const { admin } = examples;
  const keyMap = [{ key: "colors._" }, { key: "items.name" }, { key: "copy.note" }];
  // Rows of "copy" follow those of "items", so whatever replaces the items has to clear the
  // default rows of both.
  const repeaters = [{ from: "items", to: ["copy"] }];
  const { templateId } = (await admin.post("template/", { keyMap, repeaters })).json;
  const defaults = { "colors.0._": "Red", "items.0.name": "Fire exit", "copy.0.note": "locked" };
  const source = { "colors.0._": "Blue", "colors.1._": "Green", "items.0.name": "Loose cable" };
  const [defaultData, data] = [defaults, source].map((values) =>
    Object.entries(values).map(([k, v]) => ({ k, v })),
  );
  await admin.put(`template/${templateId}`, {
    ...(await admin.get(`template/${templateId}`)).json,
    defaultData: [{ name: "Set", data: defaultData }],
  });
  await admin.put(`template/${templateId}/merge/settings`, {
    action: 4,
    target: 1,
    mapAllKeys: true,
    rules: [],
  });
  const { formId } = (await admin.post("form/", { templateId, phantom: true, id: crypto.randomUUID(), data }))
    .json;
  const merge = async (...prefillData: object[]) =>
    (await admin.post("form/merge/", { formIds: [formId], templateId, action: 4, prefillData })).json.form
      .data;
  // Nothing of the default set is left. That includes the note in "copy", for which the source has
  // no row: it belonged to the default item that was replaced.
  expect(await merge()).toEqual(data);
  const white = { k: "colors.0._", v: "White" };
  // A prefilled choice replaces the whole list and not just its first row, so "Green" goes along
  // with "Blue". The item, at index 2 of the data, isn't touched.
  expect(await merge(white)).toEqual([data[2], white]);
});

test.each([
  ["short ones", ""],
  ["long ones, which a thread does", "turn ".repeat(30_000)],
])(
  "a document that is merged from several has the totals of its own rows, and no result of one of them alone: %s",
  async (_, manual) => {
    const { admin } = examples;
    const draft = {
      titleTpl: "{lot}: {cost}",
      keyMap: ["lot", "lines.cost", "lines-cost-sum", "cost", "half"].map((key) => ({ key })),
      calculations: [
        { formula: "{lines-cost-sum}", display: "{cost}" },
        { formula: "{lot} / 2", display: "{half}" },
      ],
      mergeSettings: { action: 4, target: 1, mapAllKeys: true },
    };
    const { templateId } = (await admin.post("template/", draft)).json;
    const add = async (cost: number) => {
      const values = { lot: 8, half: 4, "lines.0.cost": cost, "lines-cost-sum": cost, cost, manual };
      const data = Object.entries(values).map(([k, v]) => ({ k, v }));
      return (await admin.post("form/", { templateId, phantom: true, id: crypto.randomUUID(), data })).json
        .formId;
    };
    const merge = async (...formIds: string[]) => {
      const { title, data } = (await admin.post("form/merge/", { formIds, templateId, action: 4 })).json.form;
      return [title, Object.fromEntries(data.map(({ k, v }: { k: string; v: unknown }) => [k, v]))];
    };
    const [one, other] = await Promise.all([10, 7].map(add));
    const first = { lot: 8, half: 4, "lines.0.cost": 10 };
    expect(await merge(one)).toEqual(["8: 10", { ...first, "lines-cost-sum": 10, cost: 10 }]);
    // The rows are put one after the other, and the sum is worked out anew: 10 + 7 = 17, which
    // cost and then the title follow. Keeping the first document's 10 would look plausible but be
    // wrong. Lot and half are equal in both and stay.
    expect(await merge(one, other)).toEqual([
      "8: 17",
      { ...first, cost: 17, "lines.1.cost": 7, "lines-cost-sum": 17 },
    ]);
  },
);

test.each([
  ["a correction", 8],
  ["a copy", 4],
])(
  "%s has the results that somebody has typed over, as long as nothing changes that they follow from",
  async (_, action) => {
    const { admin } = examples;
    const taken = "load area minimum strength verdict lines.cost cost net mass level".split(" ");
    const formulas = {
      strength: "{load} / {area}",
      verdict: "{strength} < {minimum} ? 'Fail' : 'Pass'",
      cost: "{lines-cost-sum} * 2",
      net: "{area} - {tare}",
      mass: "{area} + {parts-mass-sum}",
      level: "{lot} > 500 ? 'II' : 'I'",
    };
    const calculations = Object.entries(formulas).map(([k, formula]) => ({ formula, display: `{${k}}` }));
    // These keys are in the template but not in the map, so their values stay behind. Formulas
    // that use them have to cope with that in the new document.
    const left = ["tare", "lot", "parts.mass", "parts-mass-sum", "lines-cost-sum", "level-display"];
    const keyMap = [...taken, ...left].map((key) => ({ key }));
    const map = taken.map((key) => ({ sourceKey: key, targetKey: key }));
    const { templateId } = (await admin.post("template/", { keyMap, calculations })).json;
    const relation = { targetId: "1", templateId, action, map, rules: [] };
    await admin.put(`template/${templateId}/merge/templates/1`, relation);

    const values = { load: 8650, area: 10, minimum: 900, "lines.0.cost": 5, mass: 10 };
    // Strength and cost are typed over: the formulas would give 8650 / 10 = 865 and 5 * 2 = 10.
    // The verdict fits the typed 905, as 865 would be below the minimum of 900.
    const typed = { strength: 905, verdict: "Pass", "lines-cost-sum": 5, cost: 11, net: 10, level: "II" };
    const entries = (all: object) => Object.entries(all).map(([k, v]) => ({ k, v }));
    const parts = { "parts.0.mass": 4, "parts-mass-sum": 4, mass: 14 };
    // The later entries win, so the source has a net of 8 and a mass of 14, which fit its tare and
    // parts. The 10 in the objects above is what the new document should get, where neither is
    // taken over.
    const data = entries({ ...values, ...typed, tare: 2, net: 8, lot: 900, ...parts });
    const { formId, lastChange } = (await admin.post("form/", { templateId, data })).json;
    const merge = async (prefilled = {}) => {
      const order = { formIds: [formId], targetId: "1", prefillData: entries(prefilled) };
      const { form } = (await admin.post("form/merge/", order)).json;
      // The new document records which version of the source its results come from, for a
      // correction and a copy alike.
      expect(form.resultsAsOf).toBe(lastChange);
      return Object.fromEntries(form.data.map(({ k, v }: { k: string; v: unknown }) => [k, v]));
    };
    // Strength and cost keep their typed values, while net and mass become 10 without tare and
    // parts. Level stays "II" although lot, the one value in its formula, wasn't taken over.
    expect(await merge()).toEqual({ ...values, ...typed });
    // A new load reaches what follows from it: 8000 / 10 = 800, which is below 900 and so fails.
    // The typed cost of 11 doesn't depend on the load and stays.
    const weaker = { load: 8000, strength: 800, verdict: "Fail" };
    expect(await merge({ load: 8000 })).toEqual({ ...values, ...typed, ...weaker });
    // Changing the formula counts as a change, too. With the old load, strength is now 8650 / 10 +
    // 1 = 866 instead of the typed 905, and the verdict follows it to "Fail".
    calculations[0].formula = "{load} / {area} + 1";
    const template = (await admin.get(`template/${templateId}`)).json;
    await admin.put(`template/${templateId}`, { ...template, calculations });
    expect(await merge()).toEqual({ ...values, ...typed, strength: 866, verdict: "Fail" });
  },
);
