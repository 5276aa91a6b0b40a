/*
 * Checks that the documents a caller finds in lists and searches are the ones whose content the
 * caller may see. Lists come from one SQL condition while opening a document is judged in code by
 * `may("view")`, so the tests hold the two against each other. The tests share one store, where
 * the documents, roles and templates of earlier tests stay. Each test therefore stores its own
 * roles or templates under ids of their own, and creates its `FormAccess` only afterwards, as the
 * constructor looks up the roles once.
 */
import { rm } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { HIDDEN } from "../../src/base/templates/AccessRestriction.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { FormQuery } from "../records/FormQuery.ts";
import type { Role, Tenant, User } from "../records/records.ts";
import { Caller } from "../session/Caller.ts";
import { newId } from "../store/newId.ts";
import { openStore, type Store } from "../store/openStore.ts";
import { startTestServer } from "../testing/TestClient.ts";
import { FormAccess } from "./FormAccess.ts";
import { selectForms } from "./selectForms.ts";

let folder: string;
let store: Store;
let user: User;
let tenant: Tenant;

/** Documents that differ in all that the right to see them depends on. */
beforeAll(async () => {
  // The server is needed only for the data folder it fills. It stops before the store opens that
  // same folder.
  const server = await startTestServer();
  await server.stop();
  folder = server.dataFolder;
  store = await openStore(folder);
  user = store.users.find(({ email }) => email === "inspector@vexo.example")!;
  tenant = store.tenants.get(user.tenantId)!;
  const partnerId = store.tenants.find(({ tenantId }) => tenantId !== user.tenantId)!.tenantId;
  const { userId, tenantId } = user;
  const model = store.forms.first("owner", userId)!;
  const template = store.templates.get(model.content.templateId)!;
  // `content` is merged separately and comes last, so a caller of `add` changes single members of
  // the model's content. The new id makes each call a further document instead of replacing the
  // model.
  const add = (content: Partial<FormContent>, members: Partial<Form> = {}) =>
    store.forms.put({ ...model, ...members, formId: newId(), content: { ...model.content, ...content } });

  await store.transaction(() => {
    store.tags.put({ ...store.tags.all()[0], tagId: "secret", name: "Secret", tenantId });
    store.templates.put({ ...template, templateId: "northern", divs: ["North"] });
    // The divider of a partner's template doesn't count for the caller's company: `dividersOf`
    // gives a document of "theirs" without dividers of its own none at all, not "South".
    store.templates.put({ ...template, templateId: "theirs", divs: ["South"], tenantId: partnerId });
    // Three templates, three sets of dividers, three owners and two companies make 54 documents.
    // Those with `[]` depend on their template's dividers, and a missing owner is what the level
    // "Ownerless" covers.
    for (const templateId of [template.templateId, "northern", "theirs"])
      for (const divs of [[], ["North"], ["South", "West"]])
        for (const [number, ownerId] of [userId, "other", undefined].entries())
          for (const [side, link] of [
            [tenantId, undefined],
            [partnerId, { partnerId: tenantId, holderId: tenantId }],
          ] as const) {
            // The user's own documents (number 0) get lot 0 and no tag; those of "other" and of
            // nobody get lots 1 and 2 and the tag. So `lotAbove0` and `notSecret` pick opposite
            // halves.
            const tags = number ? ["secret"] : [];
            add({ templateId, divs, tags, data: lotOf(number) }, { tenantId: side, link, ownerId });
          }
    for (const [view, endDate] of [
      [true, null],
      [true, "2990-01-01T00:00:00.000Z"],
      [true, "2020-01-01T00:00:00.000Z"],
      [false, null],
    ] as const)
      add({
        ownerId: "other",
        content: { divs: ["South"] },
        grants: [{ userId, view, edit: false, endDate }],
      });
  });
});
afterAll(async () => {
  // The store must let go of its files before the folder is removed.
  await store.close();
  await rm(folder, { recursive: true });
});

const lotOf = (number: number) => [{ k: "lot", v: number }];
const lotAbove0 = { segments: [{ data: [{ k: "lot", v: 0, symbol: ">" }] }] };
/**
 * Conditions give the tag's name, "Secret", while documents hold its id, "secret".
 */
const notSecret = { segments: [{ data: [{ k: "$tag", v: "Secret", negate: true }] }] };

/**
 * The second member overrides the user, the rest become roles. A level of the user's own goes
 * before the roles: "Ownerless" with a role for "All" still covers only documents without an
 * owner. Where a role lists templates, its dividers don't decide what it covers.
 */
const cases: [title: string, rights: Partial<User>, ...roles: Partial<Role>[]][] = [
  ["no right", {}],
  ["a level of their own", { view: "Ownerless" }, { view: "All" }],
  ["a divider", { divs: ["North"], view: "All" }],
  ["a divider, and one through a role", { divs: ["North"] }, { view: "All" }, { divs: ["West"] }],
  ["a divider, as a guest from another company", { divs: ["North"], view: "All", tenantId: "elsewhere" }],
  ["a role with a divider", {}, { view: "All", divs: ["North"] }],
  ["a role for a template", {}, { view: "Own", templateIds: ["northern"], divs: ["South"] }],
  ["conditions", {}, { view: "All", restrictor: lotAbove0 }],
  ["conditions on tags, or their own", {}, { view: "All", restrictor: notSecret }, { view: "Own" }],
  ["a divider and conditions", { divs: ["North"] }, { view: "All", restrictor: lotAbove0 }],
  [
    "a divider, and conditions within another",
    { divs: ["South"] },
    { view: "All", divs: ["North"], restrictor: notSecret },
    { view: "Ownerless", templateIds: ["theirs"], restrictor: lotAbove0 },
  ],
];

test.each(cases)("lists hold just what can be opened: %s", async (_title, rights, ...roles) => {
  // New ids for each case keep the roles of earlier cases, which stay in the store, away from this
  // user.
  const roleIds = roles.map(() => newId());
  const { tenantId } = tenant;
  await store.transaction(() => {
    for (const [index, role] of roles.entries())
      store.roles.put({ name: "", divs: [], templateIds: [], ...role, roleId: roleIds[index], tenantId });
  });
  // The user's own level is cleared first, as it would keep the roles from being asked; `rights`
  // comes last so that a case can set it again.
  const bound = { ...user, view: undefined, userRoleIds: roleIds, ...rights };
  const access = new FormAccess(store, Caller.of(store, bound, tenant));
  // Read anew at each call, because the documents change halfway through the test. The order
  // matters too, as the ids are compared in sequence.
  const all = () => store.forms.by("company", tenantId, { descending: true });
  const opened = () => all().filter((form) => access.may("view", form));
  const idsOf = (forms: Iterable<Form>) => Array.from(forms, ({ formId }) => formId);

  expect(await access.select().page()).toEqual({ ids: idsOf(opened()), total: opened().length });
  expect(idsOf(access.select())).toEqual(idsOf(opened()));
  // What was found out about a document is forgotten when it changes.
  await store.transaction(() => {
    for (const form of all()) {
      const { tags, data } = form.content;
      // Each document changes sides under both kinds of conditions: lot 0 without a tag becomes
      // lot 1 with "secret", and lot 2 with the tag becomes lot 0 without. The next case starts
      // from these changed values.
      const changes = { tags: tags.length ? [] : ["secret"], data: lotOf(data[0].v === 0 ? 1 : 0) };
      store.forms.change(form, { content: { ...form.content, ...changes } });
    }
  });
  // The same `access` is asked again, so an answer kept from before the change would show up here.
  expect((await access.select().page()).ids).toEqual(idsOf(opened()));
});

test("a role leaves out documents by what they show, also where only their template says it", async () => {
  const { tenantId } = tenant;
  const field = { xtype: "textfield", itemId: "_l", key: "level", value: "Confidential" };
  const isNot = (k: string, v: string) => ({ k, v, negate: true });
  const button = { xtype: "radio", key: "no", keyName: "Refused" };
  const group = { xtype: "radiogroup", key: "result", shallow: true, items: [button] };
  // All three stand in one segment and must hold together; failing one is enough to be left out.
  const conditions = [isNot("level", "Confidential"), isNot("customer", "LOT"), isNot("result", "Refused")];
  const model = store.forms.first("owner", user.userId)!;
  const template = store.templates.get(model.content.templateId)!;
  const documentOf = (values: object): Form => {
    const data = Object.entries({ customer: "Kite", ...values }).map(([k, v]) => ({ k, v }));
    return { ...model, formId: newId(), content: { ...model.content, templateId: "levels", data } };
  };
  // An emptied level stays empty, whereas the document without any level shows the template's
  // "Confidential" and is left out.
  const emptied = documentOf({ level: "" });
  // The level is empty here and below, so that it can't be the reason for leaving the document
  // out. "Lotus" is the list's text for the value "LOT", which the condition names.
  const beforeShortValues = documentOf({ level: "", customer: "Lotus" });
  // The text says "Rejected", but the chosen button "no" is called "Refused" in the template.
  const beforeOtherName = documentOf({ level: "", result: "Rejected", no: true });
  const forms = [documentOf({}), emptied, beforeShortValues, beforeOtherName];
  await store.transaction(() => {
    const pages = [{ xtype: "page", items: [field, group] }];
    const listReference = { key: "_c", listId: "customers", type: "user" as const };
    const row = { ...template.keyMap[0], type: "string" };
    const keyMap = [
      { ...row, key: "level" },
      { ...row, key: "customer", listReference },
      { ...row, key: "result" },
    ];
    const items = [{ id: "1", t: "Lotus", v: "LOT" }];
    store.lists.put({ ...store.lists.all()[0], listId: "customers", valueField: true, items });
    store.templates.put({ ...template, templateId: "levels", pages, keyMap });
    store.roles.put({
      name: "",
      divs: [],
      templateIds: ["levels"],
      view: "All",
      restrictor: { segments: [{ data: conditions }] },
      roleId: "l",
      tenantId,
    });
    for (const form of forms) store.forms.put(form);
  });
  const reader = { ...user, view: undefined, userRoleIds: ["l"] };
  const access = new FormAccess(store, Caller.of(store, reader, tenant));
  expect(forms.filter((form) => access.may("view", form))).toEqual([emptied]);
  // Documents of the other tests don't appear, because the role is for the template "levels" only.
  expect((await access.select().page()).ids).toEqual([emptied.formId]);
});

test("a search passes over what is hidden, however many templates hide something", async () => {
  const { tenantId } = tenant;
  const model = store.forms.first("owner", user.userId)!;
  const template = store.templates.get(model.content.templateId)!;
  const fields = ["note", "lot"].map((key) => ({ xtype: "textfield", key }));
  const hidesNote = { isBlacklist: true, keyRestrictions: [{ key: "note", type: HIDDEN }] };
  const members = { tenantId, keyMap: [], pages: [{ xtype: "page", items: fields }], calculations: [] };
  const idOf = (number: number) => `hiding${number}`;
  await store.transaction(() => {
    for (let number = 0; number < 1500; number++) {
      // Even templates hide the note from everybody, odd ones only in documents tagged "secret".
      const accessRestriction = number % 2 ? { ...hidesNote, tagIds: ["secret"] } : hidesNote;
      store.templates.put({ ...template, ...members, templateId: idOf(number), accessRestriction });
    }
    for (const [number, tags] of [
      [0, []],
      [1, []],
      [1, ["secret"]],
    ] as const)
      for (const k of ["note", "note-display", "lot"]) {
        const content = {
          ...model.content,
          templateId: idOf(number),
          title: `${number}${tags} ${k}`,
          tags: [...tags],
        };
        // The word stands in a single field of each document, so the titles found tell which
        // fields were searched.
        store.forms.put({ ...model, formId: newId(), content: { ...content, data: [{ k, v: "quokka" }] } });
      }
  });
  const access = new FormAccess(store, Caller.of(store, { ...user, view: "All" }, tenant));
  const titlesOf = (query: FormQuery) =>
    Array.from(selectForms(access, query), ({ content }) => content.title).sort();
  // Four of the nine documents are missing: "note" and "note-display" of template 0 and of the
  // tagged documents of template 1. Hiding a key thus hides its "-display" companion as well.
  expect(titlesOf({ search: "quokka" })).toEqual([
    "0 lot",
    "1 lot",
    "1 note",
    "1 note-display",
    "1secret lot",
  ]);
  // Asking for one field matches its exact key, so "1 note-display" is not found here.
  expect(titlesOf({ fieldValues: ["note:quokka"] })).toEqual(["1 note"]);
});
