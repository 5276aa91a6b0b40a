/*
 * Checks which templates are offered as targets, first without documents and then for documents of
 * one source template. A single source is shared by the tests: each sets its relations and
 * settings, and the collection is filled anew every time. Besides it there is one usable, one
 * hidden and one read-only template, so the ids that come back show which rule let a target
 * through.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { Const } from "../../base/reference/Const";
import { getMergeTemplates, lacksRights, type MergeTemplatesRequest } from "./getMergeTemplates";
import type { MergeSettingsData, MergeTemplateData } from "./MergeRelation";
import { Template } from "./Template";
import { Templates } from "./Templates";

const { MERGE_ACTION_COPY: copy, MERGE_ACTION_POPULATE: populate, MERGE_ACTION_REPLACE: replace } = Const;
const source = new Template({ templateId: "s", name: "Source" });

beforeEach(() => {
  // The source outlives the tests, so the relations and settings of the one before must be
  // cleared.
  source.set({ mergeTemplates: [], mergeSettings: {} });
  Templates.add(
    source,
    new Template({
      templateId: "a",
      name: "Audit",
      group: "Factories",
      defaultData: [
        { name: "1", data: [] },
        { name: "2", data: [] },
      ],
    }),
    new Template({ templateId: "h", name: "Hidden", hidden: true }),
    new Template({ templateId: "r", name: "Read only", readOnly: true }),
  );
});
afterEach(() => Templates.reset());

const relation = (settings: Partial<MergeTemplateData>) => ({
  targetId: "1",
  templateId: "a",
  action: copy,
  ...settings,
});
const idsOf = (request?: MergeTemplatesRequest) =>
  getMergeTemplates(request)?.map(({ templateId }) => templateId);

test("without documents, every template for new ones is offered, or those that are asked for", () => {
  // The hidden and the read-only template are left out, and "Audit" comes before "Source" by name.
  expect(idsOf()).toEqual(["a", "s"]);
  expect(getMergeTemplates({ outputTemplateIds: ["a"] })).toEqual([
    { templateId: "a", name: "Audit", groupName: "Factories" },
  ]);
  // One id is unknown and the other is read-only. With nothing left the answer is `undefined`, not
  // an empty list.
  expect(idsOf({ outputTemplateIds: ["none", "r"] })).toBeUndefined();
});

test("who may use none of the templates offered lacks rights; what a partner only shares isn't offered", () => {
  Templates.reset();
  // The templates add up from call to call: a hidden one doesn't count, a visible read-only one
  // means that rights are lacking, and one usable template beside them is enough to end that.
  const lackingWith = (settings: Partial<Template>) => {
    Templates.add(new Template({ templateId: crypto.randomUUID(), ...settings }));
    return lacksRights();
  };
  expect(lackingWith({ readOnly: true, hidden: true })).toBe(false);
  expect(lackingWith({ readOnly: true })).toBe(true);
  expect(lackingWith({})).toBe(false);
});

test("templates of the same name say which partner they come from", () => {
  const from = (shortName: string, name: string) => ({ clientId: name, name, shortName, codeName: "" });
  const shared = (templateId: string, name: string, syncFrom: ReturnType<typeof from>) =>
    new Template({ templateId, name, syncFrom });
  Templates.add(
    shared("b", "Audit", from("Nordlys", "Nordlys Retail")),
    shared("c", "Audit", from("", "Alpina Sport")),
    shared("d", "Packing List", from("", "Alpina Sport")),
  );
  const names = getMergeTemplates()?.map(({ name }) => name);
  // The user's own "Audit" stays bare. The short name goes before the full one, which steps in
  // where the short one is empty. "Packing List" is there once and needs no partner.
  expect(names?.sort()).toEqual([
    "Audit",
    "Audit (Alpina Sport)",
    "Audit (Nordlys)",
    "Packing List",
    "Source",
  ]);
});

const one = [{ templateId: "s" }];
const two = [...one, ...one];
const toOthers = { action: copy, target: 2 };

// Each row gives relations, settings, request and expected ids. `undefined` means that there is no
// target; an empty list means that targets exist but the documents' values decide on them. With
// two documents, the relation to "h" for one source falls away and only the one with a `filterKey`
// is left, which gives `[]`. With one document and no such restriction "h" is certain, so both are
// offered. In the settings, target 1 is the own template, 2 the others, and 3 both, hidden ones
// included but not the read-only "r".
test.each<
  [string, Partial<MergeTemplateData>[], MergeSettingsData, MergeTemplatesRequest, string[] | undefined]
>([
  ["a relation that fits is offered", [{}], toOthers, { forms: one }, ["a"]],
  [
    "populating makes no new document: the settings decide",
    [{ action: populate }],
    toOthers,
    { forms: one },
    ["a", "h"],
  ],
  ["one source only", [{ sourceRestrictions: 1 }], {}, { forms: two }, undefined],
  ["several sources only", [{ sourceRestrictions: 2 }], {}, { forms: one }, undefined],
  [
    "a task's document is not replaced",
    [{ action: replace }],
    {},
    { forms: one, taskEventId: "t" },
    undefined,
  ],
  ["rows of a table have relations of their own", [{ pluckKey: "t" }], {}, { forms: one }, undefined],
  ["rows of that table", [{ pluckKey: "t" }], {}, { forms: one, pluckKey: "t" }, ["a"]],
  ["only what a task allows", [{}], {}, { forms: one, outputTemplateIds: ["h"] }, undefined],
  ["the documents' values decide", [{ filterKey: "k" }], {}, { forms: one }, []],
  [
    "the values decide of what is made of several",
    [{ filterKey: "k" }, { templateId: "h", sourceRestrictions: 1 }],
    {},
    { forms: two },
    [],
  ],
  [
    "the values decide of some only",
    [{ filterKey: "k" }, { templateId: "h" }],
    {},
    { forms: one },
    ["a", "h"],
  ],
  [
    "one of several actions must be chosen",
    [{ filterKey: "k", action: copy | replace }],
    {},
    { forms: one },
    ["a"],
  ],
  ["nothing that the user can't create", [{ templateId: "r" }], {}, { forms: one }, undefined],
  ["its own template", [], { action: copy, target: 1 }, { forms: one }, ["s"]],
  ["both", [], { action: copy, target: 3 }, { forms: one }, ["a", "h", "s"]],
  ["switched off", [], { action: 0, target: 3 }, { forms: one }, undefined],
  ["an unknown source", [{}], {}, { forms: [{ templateId: "unknown" }] }, undefined],
])("%s", (_, relations, mergeSettings, request, expected) => {
  source.set({ mergeTemplates: relations.map(relation), mergeSettings });
  expect(idsOf(request)).toEqual(expected);
});

test("a target says what becomes of the source", () => {
  const map = [{ sourceKey: "x", targetKey: "y" }];
  source.set({
    mergeTemplates: [relation({ map, name: "Audit Again", prefillFields: [{ targetKey: "y" }] })],
  });
  // The relation's own name wins over the template's, while the group still comes from the
  // template. The pairs of `map` become one object from source key to target key.
  expect(getMergeTemplates({ forms: one })).toEqual([
    {
      targetId: "1",
      templateId: "a",
      name: "Audit Again",
      groupName: "Factories",
      mergeAction: copy,
      sourceRestrictions: undefined,
      targetRestrictions: undefined,
      prefillFields: [{ targetKey: "y" }],
      fieldMappings: { x: "y" },
      skipDefaultDataSelection: false,
    },
  ]);
  // Without relations the target comes from the settings, and so does its restriction.
  source.set({ mergeTemplates: [], mergeSettings: { action: copy, target: 1, targetRestrictions: 1 } });
  expect(getMergeTemplates({ forms: one })).toMatchObject([{ templateId: "s", targetRestrictions: 1 }]);
});
