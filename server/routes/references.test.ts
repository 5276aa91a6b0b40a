/*
 * Tests against a running server that whatever refers to a thing by its name, value or id stays
 * right when that thing is renamed, edited, withdrawn or deleted. First come filters that name
 * tags, list items, answers and users, then templates and the fields they hide, and last the ids
 * that remain after a deletion. The examples are signed in once and shared, so what one test
 * stores is there for the tests after it. The last test goes by the server's own list of routes
 * and uses rows already stored as samples.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Restrictor } from "../../src/base/templates/restrictor.ts";
import { idsCalled, type StoredRow, storedRows, valueFor } from "../testing/exampleIds.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";
import type { ListedRoute } from "./helpTests.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

const global = { targetType: "client", targetId: "ALL", triggers: ["edit"] };

/** Keeps a filter at a path, and returns how it reads later. */
async function keepFilter(client: TestClient, path: string, text: string, templateId?: string) {
  // One body fits roles, task notifications and watchlist rules, so the same helper can post to
  // each of these paths.
  const sent = { ...global, templateId, name: text, view: "All", restrictor: Restrictor.serializer(text) };
  const { json } = await client.post(path, sent);
  // Each kind of record calls its id differently; whichever is there is taken.
  const idOf = (each: typeof json) => each.roleId ?? each.taskId ?? each.watchlistRuleId;
  // Asks the server again at each call, so the same filter can be read before and after a change.
  // The converter writes values in quotes, so "$tag:Boards" reads as '$tag:"Boards"'.
  const read = async () => {
    const all: (typeof json)[] = (await client.get(path)).json;
    return Restrictor.converter(all.find((each) => idOf(each) === idOf(json)).restrictor);
  };
  return { id: idOf(json), read };
}

test("filters go on meaning a tag that gets another name, also those of partners and those from an old window", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (
    await admin.post("template/", { published: true, keyMap: [{ key: "a" }], syncSettings })
  ).json;
  // Passes the tag on to the partners that get the template, so the partner's filters can mean it
  // as well.
  const shared = { templateIds: [templateId], syncInject: true };
  // The name ends in a space, yet the filters below, which write it without one, have to be found
  // when the tag is renamed.
  const board = (await admin.post("tag/", { name: "Board ", ...shared })).json;
  // The partner now has a tag of its own with the same name, so "Board" means two tags in its
  // filters.
  await partner.post("tag/", { name: "Board" });
  // The last one names "Boards", which must not change: a tag is found by its whole name, not by
  // how it begins.
  const roles = await Promise.all(
    ["not $tag:Board AND a:1", '$tag:"Board" AND a:1', "$tag:Boards"].map((text) =>
      keepFilter(admin, "account/role/", text),
    ),
  );
  const workflow = await keepFilter(admin, "task/notification/", "$tag:Board");
  const watched = await keepFilter(admin, "watchlist/rules/", "$tag:Board", templateId);
  const theirs = [
    await keepFilter(partner, "account/role/", "not $tag:Board"),
    await keepFilter(partner, "account/role/", "$tag:Board AND a:1"),
  ];
  const read = () => Promise.all([...roles, workflow, watched, ...theirs].map((filter) => filter.read()));

  await admin.put(`tag/${board.tagId}`, { name: "Board Papers" });
  // The tenant's own filters simply get the new name. For the partner, "Board" goes on existing as
  // its own tag, so its filters must name both: a condition with "not" becomes two joined by AND,
  // and one without becomes two alternatives, each of which repeats "a:1".
  expect(await read()).toEqual([
    'not $tag:"Board Papers" AND a:1',
    '$tag:"Board Papers" AND a:1',
    '$tag:"Boards"',
    '$tag:"Board Papers"',
    '$tag:"Board Papers"',
    'not $tag:"Board" AND not $tag:"Board Papers"',
    '$tag:"Board" AND a:1 OR\n$tag:"Board Papers" AND a:1',
  ]);

  // What a window sends that was opened before the renaming: it still has the old name, which must
  // be understood as the same tag.
  const restrictor = Restrictor.serializer("not $tag:Board AND a:2");
  await admin.put(`account/role/${roles[0].id}`, { restrictor });
  expect(await roles[0].read()).toBe('not $tag:"Board Papers" AND a:2');
  const minutes = (await admin.post("tag/", { name: "Minutes" })).json;
  const ofMinutes = await keepFilter(admin, "account/role/", "$tag:Minutes");
  // The name of another tag, and one that would stand for a field's value.
  for (const name of ["Minutes", "{a}"]) {
    await admin.put(`tag/${board.tagId}`, { name });
    // Where a name would be ambiguous or could be misread, the filter shows the tag's id instead.
    expect(await roles[0].read()).toBe(`not $tag:"${board.tagId}" AND a:2`);
  }
  // This filter never changed hands, but while both tags were called "Minutes" its name was
  // ambiguous, too. It keeps the id even after the other tag has moved on to "{a}".
  expect(await ofMinutes.read()).toBe(`$tag:"${minutes.tagId}"`);
});

test("a filter that would need endlessly many conditions for a tag's names is refused, and a repeated name is one", async () => {
  const { admin } = examples;
  const names = Array.from({ length: 12 }, (_, number) => `Season ${number}`);
  // Each name goes to two tags in turn: the first gives up "Season 0" for "Early Season 0", which
  // lets the second take it and become "Late Season 0". The former name then means both.
  for (const name of names)
    for (const now of ["Early", "Late"]) {
      const { tagId } = (await admin.post("tag/", { name })).json;
      await admin.put(`tag/${tagId}`, { name: `${now} ${name}` });
    }
  // All wanted tags go into one segment, so they are joined by AND and the alternatives of each
  // multiply.
  const filterOf = (wanted: string[]) => ({
    ...global,
    name: "Seasons",
    restrictor: { segments: [{ data: wanted.map((v) => ({ k: "$tag", v })) }] },
  });
  const [season] = names;
  // Twelve times the same name is one condition with two meanings, so two alternatives come out.
  const { json } = await admin.post("task/notification/", filterOf(Array(12).fill(season)));
  expect(Restrictor.converter(json.restrictor)).toBe(`$tag:"Early ${season}" OR\n$tag:"Late ${season}"`);
  // Twelve different names with two meanings each would make 2 to the power of 12, so 4096
  // alternatives.
  expect(await admin.post("task/notification/", filterOf(names))).toMatchObject({
    status: 400,
    json: { message: expect.stringContaining('"Seasons" would get too long') },
  });
});

/** A published template with a hidden field, which partners may create documents of. */
async function newTemplate(sharing: object[] = [{ categories: [], shared: true, published: true }]) {
  const { admin } = examples;
  const pages = [{ xtype: "page", items: [{ xtype: "textfield", key: "cost" }] }];
  const sent = {
    name: "Passing",
    published: true,
    hidden: false,
    pages,
    keyMap: [{ key: "cost" }],
    syncSettings: sharing,
  };
  return (await admin.post("template/", sent)).json.templateId as string;
}

async function statusOf(client: TestClient, templateId: string) {
  const all: { templateId: string }[] = (await client.get("template/status/")).json;
  // Gives undefined when the client's company doesn't have the template, which the tests use to
  // show that it is gone or never came.
  return all.find((each) => each.templateId === templateId);
}

test("filters that name an item of a list mean its former and its new value", async () => {
  const { admin } = examples;
  const items = [{ id: "1", t: "Lotus", v: "LOT" }];
  const { json: list } = await admin.post("list/", { name: "Customers", valueField: true, items });
  // Ties the list to the field by the item's id, "_customer", whereas filters use the field's key,
  // "customer".
  const binding = { key: "_customer", listId: list.listId, type: "user" };
  const { json: template } = await admin.post("template/", {
    name: "Orders of customers",
    keyMap: [
      { key: "customer", type: "string", listReference: binding },
      { key: "customer-display" },
      { key: "other" },
    ],
    published: true,
    pages: [{ xtype: "page", items: [{ xtype: "combo", itemId: "_customer", key: "customer" }] }],
    lists: [binding],
    defaultData: ["OAK", "LOT"].map((name) => ({ name, data: [{ k: "terms", v: `As for ${name}` }] })),
  });
  const { templateId } = template;
  const find = { name: "Lotus", template: [templateId], fieldValues: ["customer:LOT"] };
  await admin.post("userfilter/", find);
  // The relation is to apply when the customer is "LOT", and names "customer" as the key for
  // choosing the default data. Both have to survive the change of the item's value.
  const filter = { filterKey: "customer", filterValue: "LOT" };
  const wanted = { action: 4, defaultDataSetKey: "customer" };
  const relation = { targetId: "1", templateId, ...wanted, ...filter };
  await admin.put(`template/${templateId}/merge/templates/1`, relation);
  const role = await keepFilter(admin, "account/role/", "not customer:LOT AND other:LOT");
  const watched = await keepFilter(admin, "watchlist/rules/", "customer:LOT", template.templateId);
  const path = `list/${list.listId}`;
  // The item comes with another id and value, but the same text, "Lotus". That is enough to see
  // "LTS" as the successor of "LOT".
  const next = (await admin.put(path, { ...list, items: [{ id: "2", t: "Lotus", v: "LTS" }] })).json;
  // What a role excludes must stay excluded under both values, hence the AND. "other" isn't bound
  // to the list, so its "LOT" stays alone.
  expect(await role.read()).toBe('not customer:"LOT" AND not customer:"LTS" AND other:"LOT"');
  expect(await watched.read()).toBe('customer:"LOT" OR\ncustomer:"LTS"');
  const { fieldValues } = (await admin.get("userfilter/")).json.children.at(-1);
  expect(fieldValues).toEqual(["customer:LOT", "customer:LTS"]);
  // A document with the old value and one with the new must both be merged with the default data
  // called "LOT", although there is none called "LTS".
  for (const v of ["LOT", "LTS"]) {
    const { formId } = (await admin.post("form/", { templateId, data: [{ k: "customer", v }] })).json;
    const made = (await admin.post("form/merge/", { formIds: [formId] })).json.form;
    expect(made.data).toEqual([{ k: "terms", v: "As for LOT" }]);
  }
  // begun before the list had short values
  await admin.post("form/", { templateId, data: [{ k: "customer", v: "Lotus" }] });
  const totalOf = async (value: string) =>
    (await admin.get(`form/?template=${templateId}&fieldValues=${value}`)).json.total;
  expect([await totalOf("customer:LTS"), await totalOf("customer-display:Lotus")]).toEqual([2, 1]);
  // Two roles that differ in direction: this one grants by the value, the next one excludes by the
  // value and by the text shown for it. Only the second may be widened by an edit of the list.
  const granting = await keepFilter(admin, "account/role/", "customer:LTS");
  const byText = await keepFilter(admin, "account/role/", "not customer:LTS AND not customer-display:Lotus");
  // Now the list gives up its short values and the item's text changes as well, so the answer that
  // was "LTS" will be "Lotus Ltd" from here on.
  await admin.put(`list/${list.listId}`, {
    ...next,
    valueField: false,
    items: [{ id: "3", t: "Lotus Ltd", v: "LTS" }],
  });
  expect(await granting.read()).toBe('customer:"LTS"'); // whoever edits lists gives nobody rights
  // Excluding by value takes in the new text, which now serves as the value, and excluding by text
  // takes in both the former and the new text.
  expect(await byText.read()).toBe(
    'not customer:"LTS" AND not customer:"Lotus Ltd" AND not customer-display:"Lotus" AND not customer-display:"Lotus Ltd"',
  );
});

test("what goes by an answer means it also under the name that its designer gives it, or its list no longer has", async () => {
  const { admin } = examples;
  const items = [{ id: "1", t: "Lotus", v: "LOT" }];
  const { json: list } = await admin.post("list/", { name: "Makers", valueField: true, items });
  // The key stays "no", while its name, by which filters know the answer, is the parameter:
  // "Rejected" at first, "Refused" later.
  const answers = (refused: string) => [
    { xtype: "radio", itemId: "_ok", key: "ok", keyName: "Accepted" },
    { xtype: "radio", itemId: "_no", key: "no", keyName: refused },
  ];
  // `maker` is the kind of field: a "combo" is bound to the list, while a "textfield" has no list
  // at all, so the same function gives the template before and after the change.
  const design = (refused: string, maker: string) => ({
    name: "Verdicts",
    keyMap: [{ key: "result" }, { key: "maker" }],
    pages: [
      {
        xtype: "page",
        items: [
          { xtype: "radiogroup", itemId: "_result", key: "result", shallow: true, items: answers(refused) },
          { xtype: maker, itemId: "_maker", key: "maker" },
        ],
      },
    ],
    lists: maker === "combo" ? [{ key: "_maker", listId: list.listId, type: "user" }] : [],
  });
  const { templateId } = (await admin.post("template/", design("Rejected", "combo"))).json;
  const relation = { templateId, action: 4, filterKey: "result", filterValue: "Rejected" };
  await admin.put(`template/${templateId}/merge/templates/1`, relation);
  // Has the same answer once excluded and once required, to show that the two are treated
  // differently within one filter.
  const role = await keepFilter(
    admin,
    "account/role/",
    "not result:Rejected AND not maker:LOT AND result:Rejected",
  );
  const watched = await keepFilter(admin, "watchlist/rules/", "result:Rejected", templateId);

  const { lastChange } = (await admin.get(`template/${templateId}`)).json;
  const changed = { ...design("Refused", "textfield"), lastChange };
  const { mergeTemplates } = (await admin.put(`template/${templateId}`, changed)).json;
  // The excluded answer gets its new name as well. The excluded maker gets the item's text,
  // "Lotus", since the field no longer has a list to turn it into "LOT". The required answer stays
  // as it was, because another name there would give the role more.
  expect(await role.read()).toBe(
    'not result:"Rejected" AND not result:"Refused" AND not maker:"LOT" AND not maker:"Lotus" AND result:"Rejected"',
  );
  // A watchlist rule gives no rights, so here the condition without "not" is widened, too.
  expect(await watched.read()).toBe('result:"Rejected" OR\nresult:"Refused"');
  // The relation moves on to the new name and remembers the former one, so documents answered
  // before the change can still be matched.
  expect(mergeTemplates).toMatchObject([{ filterValue: "Refused", formerValues: ["Rejected"] }]);
});

test("a filter that leaves out a user by a list that holds the users does so under a new name, too", async () => {
  const { admin } = examples;
  // The server fills this list with the names of the users, so renaming a user changes an item
  // without anybody editing the list.
  const { listId } = (await admin.post("list/", { name: "People", autoPopulate: "usernames" })).json;
  await admin.post("template/", {
    name: "Reviews",
    keyMap: [{ key: "who" }],
    pages: [{ xtype: "page", items: [{ xtype: "combo", itemId: "_who", key: "who" }] }],
    lists: [{ key: "_who", listId, type: "user" }],
  });
  const user = (await admin.get("users/")).json.find(({ userName }: { userName: string }) =>
    /analyst/.test(userName),
  );
  const role = await keepFilter(admin, "account/role/", `not who:"${user.userName}"`);
  expect((await admin.put(`users/${user.userId}`, { userName: "ines" })).status).toBe(200);
  // Both names are excluded, because documents from before the renaming still have the old one.
  expect(await role.read()).toBe(`not who:"${user.userName}" AND not who:"ines"`);
});

test("a template that is withdrawn from a partner stays there, hidden, for its documents, with what was hidden in them", async () => {
  const { admin, partner } = examples;
  const accessRestriction = { isBlacklist: true, keyRestrictions: [{ key: "cost", type: 2 }] };
  const { tagId } = (await admin.post("tag/", { name: "Confidential" })).json;
  // Hides the cost only in documents with this tag, so the tag is part of what the sharing
  // settings need.
  const hiding = { ...accessRestriction, tagIds: [tagId] };
  const sharing = { categories: [], shared: true, published: true, accessRestriction: hiding };
  // The first template gets a document that goes to the partner, the second none. The withdrawal
  // must treat them differently.
  const [templateId, unused] = [await newTemplate([sharing]), await newTemplate([sharing])];
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const data = [{ k: "cost", v: 5 }];
  const { formId } = (await admin.post("form/", { templateId, tags: [tagId], data })).json;
  await admin.put(`form/${formId}/sync/${clientId}`);

  // The order matters: the sharing settings name the tag, so it can't be deleted until they are
  // emptied, which also withdraws the templates.
  expect((await admin.delete(`tag/${tagId}`)).status).toBe(409);
  for (const id of [templateId, unused]) await admin.put(`template/${id}/sync/settings`, []);
  expect((await admin.delete(`tag/${tagId}`)).status).toBe(200);
  // With the tag gone, what is left of the restriction is expected to hide the field without it.
  const kept = { hidden: true, readOnly: true, accessRestriction };
  expect(await statusOf(partner, templateId)).toMatchObject(kept);
  expect((await partner.get(`template/${templateId}`)).json).toMatchObject({ ...kept, name: "Passing" });
  expect((await partner.get(`form/${formId}`)).json.data).toEqual([]);
  // The partner must still be able to hand the document back, after which the owner can edit it
  // again.
  expect((await partner.put(`form/${formId}/sync/`)).status).toBe(200);
  expect((await admin.get(`form/${formId}`)).json.editable).toBe(true);
  expect(await statusOf(partner, unused)).toBeUndefined();
  expect((await partner.get(`template/${unused}`)).status).toBe(404);
  // begun before, and sent only now
  expect((await partner.post("form/", { templateId: unused })).status).toBe(200);
  // The first document of the unused template brings it to the partner after all, in the same
  // state as the one that was kept.
  expect(await statusOf(partner, unused)).toMatchObject(kept);
});

test("a deleted template comes back, hidden, with the first document that was begun before, and hides what it hid", async () => {
  const { admin, inspector, partner } = examples;
  const templateId = await newTemplate();
  const { tagId } = (await admin.post("tag/", { name: "Internal" })).json;
  const hiding = { isBlacklist: true, keyRestrictions: [{ key: "cost", type: 2 }], tagIds: [tagId] };
  await admin.put(`template/${templateId}/settings/accessrestrictions`, hiding);
  // Once the template is deleted, nothing holds the tag any longer, so it can go as well. The
  // restriction must nevertheless hold for the document that arrives below.
  expect((await admin.delete(`template/${templateId}`)).status).toBe(200);
  expect((await admin.delete(`tag/${tagId}`)).status).toBe(200);
  expect(await statusOf(admin, templateId)).toBeUndefined();
  const arrived = await inspector.post("form/", { templateId, data: [{ k: "cost", v: 5 }] });
  // The value was sent, but isn't shown even to the one who sent it, although the document never
  // had the tag.
  expect((await inspector.get(`form/${arrived.json.formId}`)).json.data).toEqual([]);
  expect(await statusOf(inspector, templateId)).toMatchObject({ hidden: true, published: false });
  // The template returns only where the document came in. With that document there, deleting the
  // template again is refused.
  expect(await statusOf(partner, templateId)).toBeUndefined();
  expect((await admin.delete(`template/${templateId}`)).status).toBe(409);
});

test("what a partner's template hid by a role or tag stays hidden when its giver withdraws that; sharing settings that need it forbid that", async () => {
  const { admin, partner } = examples;
  const templateId = await newTemplate();
  const given = { templateIds: [templateId], syncInject: true };
  const { roleId } = (await admin.post("account/role/", { name: "Traders", ...given })).json;
  const { tagId } = (await admin.post("tag/", { name: "Negotiated", ...given })).json;
  const roles: { roleId: string; syncInjectOriginId?: string }[] = (await partner.get("account/role/")).json;
  // The partner's copy of a role has an id of its own and refers to the original by
  // `syncInjectOriginId`. The tag, in contrast, goes by the same id on both sides.
  const copy = roles.find((role) => role.syncInjectOriginId === roleId)!;
  const hiding = { isBlacklist: true, keyRestrictions: [{ key: "cost", type: 2 }] };

  // Runs the same steps once for the role and once for the tag; each pair holds the path of the
  // giver's record and how the partner's template refers to it.
  for (const [path, named] of [
    [`account/role/${roleId}`, { userRoleIds: [copy.roleId] }],
    [`tag/${tagId}`, { tagIds: [tagId] }],
  ] as const) {
    const accessRestriction = { ...hiding, ...named };
    const theirs = (await partner.post("template/", { published: true, accessRestriction })).json;
    const settings = `template/${templateId}/sync/settings`;
    const needed = { userRoleIds: [roleId], tagIds: [tagId] };
    // The giver's sharing settings now need both, so neither can be withdrawn until the settings
    // are put back without them.
    await admin.put(settings, [{ shared: true, accessRestriction: { ...hiding, ...needed } }]);
    expect((await admin.put(path, { syncInject: false })).status).toBe(409);
    await admin.put(settings, [{ shared: true }]);
    // Read before the withdrawal, as the comparison depends on it: while the restriction hangs on
    // the role or tag, it reads as null for this partner, and afterwards it applies without that
    // condition.
    expect(await statusOf(partner, theirs.templateId)).toMatchObject({ accessRestriction: null });
    expect((await admin.put(path, { syncInject: false })).status).toBe(200);
    expect(await statusOf(partner, theirs.templateId)).toMatchObject({ accessRestriction: hiding });
  }
});

/** What other names mean than those of ids, such as "userIds". */
const meanings: Record<string, string | string[]> = {
  listId: ["listId", "dataViewId"],
  authorizations: "userId",
  owner: "userId",
  tag: "tagId",
  ntag: "tagId",
  template: "templateId",
  formgroup: "formGroupId",
};

/** What still names a deleted thing, and may: saved filters find nothing then, and windows show the id. */
const staysNamed = {
  formGroups: ["savedFilters.formgroup"],
  exportMappings: ["workflows.exportMappingId"],
  taskEventTypes: ["workflows.taskEventTypeId"],
  tags: ["savedFilters.ntag", "savedFilters.tag"],
  users: ["savedFilters.owner"],
  // Documents of a deleted template can still come, and a list of templates without any means all of them.
  templates: expect.arrayContaining(["roles.templateIds", "tags.templateIds", "formGroups.templateIds"]),
};

/** What the server itself remembers of deleted things. */
const remembering = ["deletedForms", "deletedTemplates", "formerUsers"];

test("whatever is deleted stays named only where nobody is misled by it", async () => {
  const { dataFolder } = examples.server;
  const service = await TestClient.signedIn(examples.server.address, "service@vexo.example");
  const routes: ListedRoute[] = (await service.get("test/routes")).json;
  // Orders of files and mails run out by themselves.
  const naming = routes.filter(
    ({ method, path, body }) => method === "POST" && body && !/^export\/(?!mappings)/.test(path),
  );
  // A Map keeps the last row set for a table, so after `reverse` that is the first one stored in
  // the list: one sample per table.
  const samples = [
    ...new Map(
      storedRows(dataFolder)
        .reverse()
        .map((row) => [row.table, row]),
    ).values(),
  ];
  // Turns a member's name into an id among the given rows. A name with several meanings tries them
  // in order, so "listId" takes a list before a data view. The result is undefined when no row
  // fits.
  const idIn = (rows: StoredRow[]) => (name: string) =>
    [meanings[name] ?? name].flat().flatMap((meaning) => idsCalled(meaning, rows))[0];
  // Gives every body an email address of its own, so that none is turned down as a duplicate.
  let count = 0;
  /** With what most things can't be made without. */
  const bodyFor = ({ body = {} }: ListedRoute, idCalled: ReturnType<typeof idIn>, withIds: boolean) => ({
    name: "Doomed",
    email: `doomed${++count}@vexo.example`,
    ...{ targetType: "client", targetId: "ALL", templateId: idCalled("templateId") },
    ...Object(valueFor(body, "", idCalled, withIds)),
  });

  const named: Record<string, string[]> = {};
  /** What can't be deleted as long as a template offers it, or hides something by it. */
  const needed: string[] = [];
  // Takes only paths whose single parameter is at the end, such as "tag/:tagId", since these
  // delete one whole thing.
  for (const { path } of routes.filter(
    (each) => each.method === "DELETE" && /^[^:]+\/:\w+$/.test(each.path),
  )) {
    // The partner of "tag/:tagId" is the POST to "tag". Things without such a route are not made
    // and drop out below.
    const making = routes.find((each) => each.method === "POST" && each.path === path.replace(/\/:\w+$/, ""));
    const known = new Set(storedRows(dataFolder).map(({ id }) => id));
    const made = making && (await service.post(making.path, bodyFor(making, idIn(samples), false)));
    // The row must be new and its id must be in the answer, so rows that the server stored on the
    // side aren't mistaken for the thing itself.
    const doomed = storedRows(dataFolder).find(({ id }) => !known.has(id) && made?.text.includes(id));
    if (!doomed) continue;
    // Prefers the doomed thing wherever its kind is asked for, and fills the other members from
    // the samples so that the body has a chance to be accepted.
    const idCalled = (name: string) => idIn([doomed])(name) ?? idIn(samples)(name);
    for (const route of naming) {
      const body = bodyFor(route, idCalled, true);
      // The answer isn't looked at: a refused body just leaves no row behind that could name the
      // thing. Bodies that don't contain its id are skipped.
      if (JSON.stringify(body).includes(doomed.id)) await service.post(route.path, body);
    }
    // Reads the stored rows at each call, because it is needed both before and after templates are
    // deleted.
    const left = () =>
      storedRows(dataFolder).filter(
        ({ table, id, item }) => id !== doomed.id && !remembering.includes(table) && item.includes(doomed.id),
      );
    const deletion = path.replace(/:\w+$/, doomed.id);
    // A refusal must come from templates that name the thing. Once these are deleted the same
    // request has to succeed, so any other obstacle fails the test.
    if ((await service.delete(deletion)).status === 409) {
      needed.push(doomed.table);
      for (const { id } of left().filter(({ table }) => table === "templates"))
        await service.delete(`template/${id}`);
      expect((await service.delete(deletion)).status).toBe(200);
    }
    // The same member can hold the id in several rows; the Set names it once.
    const members = new Set(left().flatMap((row) => namesOf(row, doomed.id)));
    if (members.size) named[doomed.table] = [...members].sort();
  }
  // Compares exactly, apart from the templates: a new member that keeps the id of a deleted thing
  // fails here, and so does a listed one that no longer does.
  expect(named).toEqual(staysNamed);
  expect(needed.sort()).toEqual(["dataViews", "lists", "roles", "tags"]);
}, 240_000);

/** The members of a record that hold an id. */
function namesOf({ table, item }: StoredRow, id: string): string[] {
  // Searches the JSON of each value, so an id deep inside is found as well, but it is reported
  // under the outermost member, such as "workflows.exportMappingId".
  const members = Object.entries(JSON.parse(item)).filter(([, value]) => JSON.stringify(value).includes(id));
  return members.map(([member]) => `${table}.${member}`);
}
