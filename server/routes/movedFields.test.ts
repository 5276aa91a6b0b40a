/*
 * Uploads changed designs of templates and checks that whatever refers to their fields still means
 * the same ones. A field is known by its itemId, while its key may change, move into the repeated
 * box or pass to another field. The tests store something that names fields, read the current
 * lastChange, upload the next design with it and then look at settings, documents, searches or
 * data views. They share one server and the inspector's role, so a test that gives this role a
 * restrictor takes it away at the end.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { Repeater } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { rebuildDataSchema } from "../../src/base/templates/rebuildDataSchema.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

/**
 * The itemId stays with a field from one design to the next, while the key is what documents and
 * settings use. So field("_b", "z") is the former field b under a new key, not a new field.
 */
const field = (itemId: string, key: string) => ({ xtype: "textfield", itemId, key });
/**
 * A field in the box is addressed as box.a in settings and, because the panel repeats, as box.0.a
 * in the data of its first row.
 */
const box = (...items: object[]) => ({ xtype: "dynamicpanel", itemId: "_box", key: "box", items });

/** What a designer uploads. */
function design(...items: object[]) {
  const pages = [{ xtype: "page", itemId: "_page", items }] as PageComponent[];
  return { published: true, pages, ...rebuildDataSchema({ pages }) };
}

async function add(members: object): Promise<string> {
  return (await examples.admin.post("template/", members)).json.templateId;
}

// The second run first uploads a design without any of the fields, then one that has two of them
// again under the same itemIds, and what pointed to them has to survive the time in between. In
// both runs _b ends up with the key z, which _gone had at first, and _a ends up in the box.
test.each([
  ["moved it", []],
  ["cut it, and pasted it after an upload", [box()]],
])("whatever names a field goes on meaning it when a designer has %s", async (_, meanwhile) => {
  const { admin } = examples;
  const targetId = await add({
    name: "Target",
    ...design(field("_a", "a"), field("_b", "b"), field("_c", "c"), field("_gone", "z"), box()),
  });
  const originId = await add({
    name: "Origin",
    ...design(field("_s", "s"), field("_t", "t"), field("_c", "c")),
  });
  const relations = `template/${originId}/merge/templates`;
  const map = [
    { sourceKey: "s", targetKey: "a" },
    { sourceKey: "t", targetKey: "b" },
  ];
  await admin.put(`${relations}/1`, { templateId: targetId, action: 1, createRemote: true, map });
  await admin.put(`template/${targetId}/settings/location`, { saveFromKeys: ["b"] });
  const foreignKeys = (stringTemplates: string[]) => [{ templateId: originId, stringTemplates }];
  await admin.put(`template/${targetId}/settings/foreignkeysettings`, foreignKeys(["{b}|{a}"]));

  // An array becomes one segment with several conditions, a single object a segment with one. So
  // filter([x, y]) gives one segment, while filter(x, y) would give two.
  const filter = (...data: object[]) => ({ segments: data.map((each) => ({ data: [each].flat() })) });
  const condition = (k: string, members = {}) => ({ k, v: "x", ...members });
  const workflow = { targetType: "template", targetId };
  const ofTarget = { templateId: targetId, templateIds: [targetId] };
  // Each entry says where a setting is posted, what its id is called, what is stored and what must
  // be found after the upload. The match is partial, so the last part names only what matters. A
  // suffix as in b-display stays, and in b:a:b only the part before the first colon is a key. Of
  // the e-mail task only toKeys follows the field.
  const settings: [path: string, idName: string, before: object, after: object][] = [
    [
      "import/mappings/",
      "importId",
      { map: [{ sourceKey: "Colour", targetKey: "b" }] },
      { map: [{ sourceKey: "Colour", targetKey: "z" }] },
    ],
    [
      "exports/excel/templates/",
      "fileName",
      { columns: [{ key: "a", text: "A" }] },
      { columns: [{ key: "box.a" }] },
    ],
    [
      "dataviews/",
      "dataViewId",
      {
        name: "View",
        projection: { templateProjections: [{ templateId: targetId, keys: { a: "a", B: "b-display" } }] },
      },
      { projection: { templateProjections: [{ keys: { a: "box.a", B: "z-display" } }] } },
    ],
    [
      "userfilter/",
      "queryId",
      { template: [targetId], fieldValues: ["b:a:b", "c:1"] },
      { fieldValues: ["z:a:b", "c:1"] },
    ],
    [
      "watchlist/rules/",
      "watchlistRuleId",
      { restrictor: filter(condition("b", { v: "{a}" })) },
      { restrictor: filter(condition("z", { v: "{box.a}" })) },
    ],
    [
      "task/translation/",
      "taskId",
      { ...workflow, from: "a", to: "b", target: "de" },
      { from: "box.a", to: "z", target: "de" },
    ],
    [
      "task/email/",
      "taskId",
      { ...workflow, to: ["b"], toKeys: ["b"], subject: "{b}" },
      { to: ["b"], toKeys: ["z"], subject: "{b}" },
    ],
    // Where a field was that leaves documents out, another one can come.
    [
      "account/role/",
      "roleId",
      {
        name: "Role",
        restrictor: filter([condition("a"), condition("b", { negate: true }), condition("c")]),
      },
      {
        restrictor: filter([
          condition("box.a"),
          condition("b", { negate: true }),
          condition("z", { negate: true }),
          condition("c"),
        ]),
      },
    ],
    [
      "account/role/",
      "roleId",
      { name: "Role for more", templateIds: [targetId, originId], restrictor: filter(condition("b")) },
      { restrictor: filter(condition("b")) },
    ],
  ];
  // The members of an entry come after the common ones, so the role for two templates can replace
  // templateIds. Promise.all keeps the order, which lets the loop below pair each result with its
  // setting by index.
  const stored = await Promise.all(
    settings.map(async ([path, , before]) => (await admin.post(path, { ...ofTarget, ...before })).json),
  );

  const path = `template/${targetId}`;
  if (meanwhile.length) {
    const { lastChange } = (await admin.get(path)).json;
    await admin.put(path, { lastChange, ...design(...meanwhile) });
  }
  const { lastChange } = (await admin.get(path)).json;
  // This one design makes both moves. The fields _c and _gone are missing from it, yet what is
  // stored about c is expected to stay as it was.
  const changed = await admin.put(path, { lastChange, ...design(field("_b", "z"), box(field("_a", "a"))) });
  expect(changed.json.locationSettings).toEqual({ saveFromKeys: ["z"] });
  expect((await admin.get(`${path}/settings/foreignkeysettings`)).json).toEqual(foreignKeys(["{z}|{box.a}"]));
  for (const [index, [path, idName, , after]] of settings.entries()) {
    const { json } = await admin.get(path);
    // The lists come either wrapped in children or as a bare array. Two entries share the path of
    // roles, so only the id tells them apart.
    const all: Record<string, unknown>[] = json.children ?? json;
    const found = all.find((each) => each[idName] === stored[index][idName]);
    expect(found, path).toMatchObject(after);
  }

  // A value that its field has taken into a repeated part goes into the first row.
  const data = [
    { k: "s", v: "Silk" },
    { k: "t", v: "Red" },
  ];
  // The relation was stored with s to a and t to b, and the origin has not changed since, so the
  // new places below can only come from the upload of the target.
  const { formId } = (await admin.post("form/", { templateId: originId, data })).json;
  const [made] = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json.forms;
  expect(made.data).toEqual([
    { k: "box.0.a", v: "Silk" },
    { k: "z", v: "Red" },
  ]);
});

// Makes a list with one choice take several, which moves its value from a to a.0._ in documents
// and to a._ in settings. The role, the user filter, a data view and searches then have to reach
// the documents under either key.
test("whatever reads a field's value finds it once the field takes several choices", async () => {
  const { admin, inspector, inspectorRole: role } = examples;
  const list = { ...field("_a", "a"), xtype: "combo" };
  const templateId = await add({ name: "Fibres", ...design(list) });
  const segments = [{ data: [{ k: "a", v: "CO", negate: true }] }];
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor: { segments } });
  const filter = { name: "Cotton", template: [templateId], fieldValues: ["a-display:Cotton"] };
  const { queryId } = (await admin.post("userfilter/", filter)).json;
  const chosen = [
    { k: "a", v: "CO" },
    { k: "a-display", v: "Cotton" },
  ];
  const path = `form/${(await admin.post("form/", { templateId, data: chosen })).json.formId}`;

  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  await admin.put(`template/${templateId}`, { lastChange, ...design({ ...list, xtype: "vexo-tagfield" }) });
  const seen = async (k: string, v: string) => {
    const { formId } = (await admin.post("form/", { templateId, data: [{ k, v }] })).json;
    return (await inspector.get(`form/${formId}`)).status === 200;
  };
  // The role leaves out CO and has to do so under the former key as well as the new one. The third
  // document, with WO, shows that the role still opens others.
  const areSeen = [await seen("a", "CO"), await seen("a.0._", "CO"), await seen("a.0._", "WO")];
  expect(areSeen).toEqual([false, false, true]);
  const filters: { queryId: string }[] = (await admin.get("userfilter/")).json.children;
  const found = filters.find((each) => each.queryId === queryId);
  expect(found).toMatchObject({ fieldValues: ["a._-display:Cotton"] });

  const projection = { templateProjections: [{ templateId, keys: { fibre: "a._-display" } }] };
  const { dataViewId } = (await admin.post("dataviews/", { name: "Fibres", projection })).json;
  const rows: object[] = (await admin.post("dataviews/query", { dataViewId })).json.projection.data;
  expect(rows).toContainEqual(expect.objectContaining({ fibre: "Cotton" }));
  const listed = await admin.get(`form/?template=${templateId}&fieldValues=a._-display:Cotton`);
  expect(listed.json.total).toBe(1);
  const byFormerKey = await admin.get(`form/?template=${templateId}&fieldValues=a:WO`);
  expect(byFormerKey.json.total).toBe(1);

  // Only the first a is replaced, so a-display becomes a.0._-display and the a within display
  // stays.
  const data = chosen.map(({ k, v }) => ({ k: k.replace("a", "a.0._"), v }));
  const taken = (await admin.get(`${path}?applyLock=true`)).json;
  await admin.put(path, { ...taken, data: [...data, { k: "b", v: 1 }] });
  const [, change] = (await admin.get(`${path}/history`)).json;
  // The same choice under its new keys must not count as a change, so the history names b alone.
  expect(change.data).toEqual([{ k: "b", v: null }]);
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor: null });
});

// No pairs of keys are stored here, as the relation only says mapAllKeys and both templates begin
// with equal fields. Once the origin's a is x and the target's b is y, the keys no longer agree,
// but x still has to arrive in a, and b in y.
test("a field that is mapped to the one with the same key still is when either of them moves", async () => {
  const { admin } = examples;
  const same = design(field("_a", "a"), field("_b", "b"), box());
  const [originId, targetId] = [await add({ name: "One", ...same }), await add({ name: "Other", ...same })];
  const relation = { templateId: targetId, action: 1, createRemote: true, mapAllKeys: true };
  await admin.put(`template/${originId}/merge/templates/1`, relation);
  const upload = async (templateId: string, ...items: object[]) => {
    const { lastChange } = (await admin.get(`template/${templateId}`)).json;
    await admin.put(`template/${templateId}`, { lastChange, ...design(...items) });
  };
  await upload(originId, field("_a", "x"), field("_b", "b"), box());
  await upload(targetId, field("_a", "a"), field("_b", "y"), box());
  const data = [
    { k: "x", v: 1 },
    { k: "b", v: 2 },
  ];
  const { formId } = (await admin.post("form/", { templateId: originId, data })).json;
  const [made] = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json.forms;
  expect(made.data).toEqual([
    { k: "a", v: 1 },
    { k: "y", v: 2 },
  ]);
});

test("a relationship follows another template's fields also while somebody designs its own", async () => {
  const { admin } = examples;
  const targetId = await add({ name: "Target", ...design(field("_a", "a")) });
  const originId = await add({ name: "Origin", ...design(field("_s", "s")) });
  const path = `template/${originId}`;
  const map = [{ sourceKey: "s", targetKey: "a" }];
  await admin.put(`${path}/merge/templates/1`, { templateId: targetId, action: 1, map });
  // This copy is taken before the target's field moves from a to b. Sending it back later must not
  // undo that move, while the origin's own change from s to r has to reach the same pair.
  const taken = (await admin.get(path)).json;
  await admin.post(`template/lock/${originId}?lastChange=${taken.lastChange}`);

  const { lastChange } = (await admin.get(`template/${targetId}`)).json;
  await admin.put(`template/${targetId}`, { lastChange, ...design(field("_a", "b")) });
  const { status, json } = await admin.put(path, { ...taken, ...design(field("_s", "r")) });
  expect(status).toBe(200);
  expect(json.mergeTemplates[0].map).toEqual([{ sourceKey: "r", targetKey: "b" }]);
});

// The field that the role goes by starts at a, moves into the box and then gets the key b, while
// the other field takes over a. A document with true where the field is at the time must stay
// hidden. In the first two layouts, true in the other field still leaves a document visible.
test("no role covers more documents once a field that it goes by has moved", async () => {
  const { admin, inspector, inspectorRole: role } = examples;
  const templateId = await add({
    name: "Secrets",
    ...design(field("_a", "a"), field("_b", "b"), field("_gone", "z"), box()),
  });
  const path = `account/role/${role.roleId}`;
  const isSeen = async (k: string, v: unknown) => {
    const { formId } = (await admin.post("form/", { templateId, data: [{ k, v }] })).json;
    return (await inspector.get(`form/${formId}`)).status === 200;
  };
  const upload = async (...items: object[]) => {
    const { lastChange } = (await admin.get(`template/${templateId}`)).json;
    await admin.put(`template/${templateId}`, { lastChange, ...design(...items) });
  };
  // Covers a role without template ids and one bound to this template, each with both ways to
  // leave out true. A document that lacks the field is seen in either case, so a missing value
  // also meets the condition that asks for false.
  for (const templateIds of [[], [templateId]])
    for (const condition of [
      { k: "a", v: true, negate: true },
      { k: "a", v: false },
    ]) {
      const restrictor = { segments: [{ data: [condition] }] };
      await admin.put(path, { ...role, templateIds, restrictor });
      const seen = [await isSeen("a", true), await isSeen("b", true)];
      await upload(field("_b", "b"), box(field("_a", "a")));
      seen.push(await isSeen("box.0.a", true), await isSeen("b", true));
      await upload(field("_b", "a"), field("_a", "b"), box());
      seen.push(await isSeen("b", true));
      expect(seen, JSON.stringify([templateIds, condition])).toEqual([false, true, false, true, false]);
      // The first layout is put back so that the next round begins with the same keys. By now the
      // field has been at a, box.a and b, which makes the three conditions counted below.
      await upload(field("_a", "a"), field("_b", "b"), box());
      const present = (await admin.get("account/role/")).json.find(
        ({ roleId }: { roleId: string }) => roleId === role.roleId,
      );
      expect(present.restrictor.segments[0].data).toHaveLength(3); // one for each place
    }
  await admin.put(path, { ...role, restrictor: null });
});

test("a role covers the same documents when a field that it goes by gets another data key", async () => {
  const { admin, inspector, inspectorRole: role } = examples;
  const conditions = [
    { k: "b", v: "Ann" },
    { k: "a", v: "{b}" },
    { k: "b", v: "Bob", negate: true },
    { k: "a", v: "{b}", negate: true },
  ];
  for (const condition of conditions)
    for (const isOnly of [true, false]) {
      // Each round needs a template of its own, because the upload further down renames b.
      const templateId = await add({ name: "Roles", ...design(field("_a", "a"), field("_b", "b")) });
      const restrictor = { segments: [{ data: [condition] }] };
      const templateIds = isOnly ? [templateId] : [];
      await admin.put(`account/role/${role.roleId}`, { ...role, templateIds, restrictor });
      const make = async (key: string, v: string) => {
        const data = [
          { k: "a", v: "Ann" },
          { k: key, v },
        ];
        return (await admin.post("form/", { templateId, data })).json.formId;
      };
      const former = [await make("b", "Ann"), await make("b", "Bob")];
      const { lastChange } = (await admin.get(`template/${templateId}`)).json;
      const renamed = design(field("_a", "a"), field("_b", "writer"));
      await admin.put(`template/${templateId}`, { lastChange, ...renamed });
      const formIds = [...former, await make("writer", "Ann"), await make("writer", "Bob")];
      const seen = await Promise.all(formIds.map((id) => inspector.get(`form/${id}`)));
      // Every document has Ann in a. The first three conditions therefore cover the one whose
      // other field says Ann and not the one with Bob, and only the last, where a must differ from
      // b, turns this round. The pair is expected twice, for documents stored before the rename
      // and after it.
      const [ann, bob] = condition.negate && condition.k === "a" ? [404, 200] : [200, 404];
      expect(seen.map(({ status }) => status)).toEqual([ann, bob, ann, bob]);
    }
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor: null });
});

test("a role that goes by the name of an item opens no document by a value once its list is another text", async () => {
  const { admin, inspector, inspectorRole: role } = examples;
  const templateId = await add({ name: "Yarns", ...design({ ...field("_a", "a"), xtype: "combo" }) });
  // The condition compares the name of the item: Alpaca sorts before CO, so the document is
  // hidden. Its value WO sorts after CO and would open it, if the condition went over to the value
  // when the list becomes a plain text field.
  const restrictor = { segments: [{ data: [{ k: "a-display", v: "CO", symbol: ">=" }] }] };
  await admin.put(`account/role/${role.roleId}`, { ...role, templateIds: [templateId], restrictor });
  const data = [
    { k: "a", v: "WO" },
    { k: "a-display", v: "Alpaca" },
  ];
  const { formId } = (await admin.post("form/", { templateId, data })).json;
  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  await admin.put(`template/${templateId}`, { lastChange, ...design(field("_a", "b")) });
  expect((await inspector.get(`form/${formId}`)).status).toBe(404);
  await admin.put(`account/role/${role.roleId}`, { ...role, restrictor: null });
});

test("searches and data views find what a designer makes documents add up and repeat, but no proposal elsewhere", async () => {
  const { admin } = examples;
  const size = { ...field("_s", "size"), value: "M" };
  const fields = [size, ...["order", "again", "size2"].map((key) => field(`_${key}`, key))];
  // Without arguments this gives the plain design under which the document is stored. The
  // arguments are what the designer adds later, and the repeaters go into the schema as well as
  // the fields.
  const designWith = (summaryType?: string, repeaters: Repeater[] = [], conditionalStyles: object[] = []) => {
    const columns = [field("_a", "article"), { xtype: "numbercol", itemId: "_q", key: "qty", summaryType }];
    const table = { xtype: "table", itemId: "_l", key: "lines", columns };
    const pages = [{ xtype: "page", itemId: "_page", items: [...fields, table] }] as PageComponent[];
    return { published: true, pages, conditionalStyles, ...rebuildDataSchema({ pages, repeaters }) };
  };
  const templateId = await add({ name: "Orders", ...designWith() });
  const stored = { order: "FO-1", "lines.0.qty": 2.5, "lines.1.qty": 4, "lines.1.article": "Scrap" };
  await admin.post("form/", { templateId, data: Object.entries(stored).map(([k, v]) => ({ k, v })) });
  const keys = { again: "again", size2: "size2", total: "lines-qty-sum" };
  const view = { name: "Orders", projection: { templateProjections: [{ templateId, keys }] } };
  const { dataViewId } = (await admin.post("dataviews/", view)).json;

  // The document has a stored order, which again has to repeat. Its size is only the proposal M,
  // which must not travel on to size2.
  const repeaters = [
    { from: "order", to: ["again"] },
    { from: "size", to: ["size2"] },
  ];
  const scrap = { rule: '{lines.article} == "Scrap"', fields: ["lines."], config: { hidden: true } };
  // The rows hold 2.5 and 4, which add up to 6.5. Once the second is hidden for its article Scrap,
  // only 2.5 is left.
  for (const [styles, total] of [
    [[], 6.5],
    [[scrap], 2.5],
  ] as const) {
    const { lastChange } = (await admin.get(`template/${templateId}`)).json;
    await admin.put(`template/${templateId}`, { lastChange, ...designWith("sum", repeaters, [...styles]) });
    const { projection } = (await admin.post("dataviews/query", { dataViewId, format: "flat" })).json;
    expect(projection.data).toEqual([expect.objectContaining({ again: "FO-1", total })]);
    expect(projection.data[0]).not.toHaveProperty("size2");
    // The searches are asked again until they give the new totals, whereas the data view above has
    // to be right at once. Here size:M finds the document by its proposal, and size2:M must find
    // none.
    await vi.waitFor(async () => {
      const conditions = ["again:FO-1", `lines-qty-sum:${total}`, "size:M", "size2:M"];
      const found = conditions.map(async (condition) => {
        return (await admin.get(`form/?template=${templateId}&fieldValues=${condition}`)).json.total;
      });
      expect(await Promise.all(found)).toEqual([1, 1, 1, 0]);
    });
  }
});

test("searches and data views go by what documents show: proposals, and what another type makes of a text", async () => {
  const { admin } = examples;
  const usual = { ...field("_c", "colour"), value: "Blue" };
  const before = design(field("_w", "weight"), field("_b", "whole"), usual);
  const templateId = await add({ name: "Weights", ...before });
  const weigh = (weight: unknown, whole: unknown, begunWith?: string) => {
    const data = Object.entries({ weight, whole }).map(([k, v]) => ({ k, v }));
    return admin.post("form/", { templateId, data, begunWith });
  };
  for (const [weight, whole] of [
    ["12", "No"],
    ["1,5", "true"],
    ["100", "1"],
  ])
    await weigh(weight, whole);
  const keys = { weight: "weight", whole: "whole", colour: "colour" };
  const view = { name: "Weights", projection: { templateProjections: [{ templateId, keys }] }, isTql: true };
  const { dataViewId } = (await admin.post("dataviews/", view)).json;
  const items = [
    { ...field("_w", "weight"), xtype: "numberfield" },
    { ...field("_b", "whole"), xtype: "checkbox" },
    { ...usual, value: "Red" },
  ];
  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  const next = (await admin.put(`template/${templateId}`, { lastChange, ...design(...items) })).json;
  // This document is begun with the new design and so shows Red, while the three before it go on
  // showing Blue, the proposal of their time.
  await weigh(50, true, next.lastChange);

  const sorting = [{ field: "weight", order: "ascending" }];
  const { projection } = (await admin.post("dataviews/query", { dataViewId, format: "flat", sorting })).json;
  // The text 1,5 is read as 1.5, and the order is that of numbers. Sorted as texts, 100 would come
  // before 12.
  expect(projection.data).toMatchObject([
    { weight: 1.5, whole: true, colour: "Blue" },
    { weight: 12 },
    { weight: 50, colour: "Red" },
    { weight: 100 },
  ]);
  await vi.waitFor(async () => {
    // A number has to match as a whole, so weight:1 finds nothing, and the range takes in 50 and
    // 100. For whole:true the texts true and 1 count like the real true, but No does not. Blue is
    // found for the three earlier documents, though none of them has it stored.
    const found = ["weight:1.5", "weight:1", "weight:40--200", "whole:true", "colour:Blue"].map(
      async (condition) => {
        return (await admin.get(`form/?template=${templateId}&fieldValues=${condition}`)).json.total;
      },
    );
    expect(await Promise.all(found)).toEqual([1, 0, 2, 3, 3]);
  });
});
