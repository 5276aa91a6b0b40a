/*
 * Checks the way from a request to new documents: which windows open, which options come out, and
 * what is created or told. `withRelation` loads two templates joined by one relation, the mocked
 * `open` answers for the user, and a stubbed `fetch` answers for the server in the tests that
 * create from other documents. The mocks and `Forms` are shared by the whole file, so the tests
 * rely on the cleanup after each one and clear the spies on `UI.confirm` and `UI.messageBox`
 * themselves.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { ResourceService } from "../../data/resources/ResourceService";
import type { MergeTemplateData } from "../../data/templates/MergeRelation";
import { Templates } from "../../data/templates/Templates";
import { Progress } from "../../ui/boxes/Progress";
import { UI } from "../../ui/UI";
import type { NewFormRequest } from "./getNewFormOptions";
import { NewForm } from "./NewForm";

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
const open = vi.fn();
/**
 * `underMask` simply runs the work, so a sync or a merge started under it really happens. Until a
 * test gives `open` an answer it returns undefined, which stands for a window closed without a
 * choice.
 */
const opener = { open, underMask: async <T>(work: () => T | Promise<T>) => work() };
const sync = vi.spyOn(ResourceService, "syncTemplates").mockResolvedValue();
const prefillFields = [{ targetKey: "supplier" }];
const sources = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ formId: `f${index}`, templateId: "from" }));

/**
 * The spread comes last, so a test can replace the default action or add restrictions, keys and
 * fields. Each name in `setNames` becomes a default data set whose field "set" holds that name,
 * which shows later which set was taken.
 */
function withRelation(relation: Partial<MergeTemplateData>, setNames: string[] = []) {
  const defaultData = setNames.map((name) => ({ name, data: [{ k: "set", v: name }] }));
  Templates.loadData([
    {
      id: "from",
      templateId: "from",
      mergeTemplates: [{ targetId: "r", templateId: "to", action: 1, ...relation }],
    },
    { id: "to", templateId: "to", defaultData },
  ]);
}

vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
vi.spyOn(Progress, "open").mockReturnValue({ update() {}, end() {} } as never);

// `open` loses its answers as well as its calls, while `ghost` loses just its calls and stays
// silent. `Forms` is emptied because later tests compare all its records.
afterEach(() => {
  open.mockReset();
  ghost.mockClear();
  Forms.reset();
});

// `windows` holds the aliases expected to open, in that order. Action 5 has two bits set, so 5 & 4
// leaves 4 and the dialog must ask. For three documents, `targetRestrictions` 1 settles on one
// each and 2 on one for all; without it the dialog asks. Prefill fields open the editor for
// batches only. The key "a.1.b.2." ends in an index, so it means one row of the table "a.b" and no
// batch.
test.each<[string, Partial<MergeTemplateData>, NewFormRequest, windows: string[], isBatch: boolean]>([
  ["one document", { prefillFields }, { forms: sources(1) }, [], false],
  ["one document in one of several ways", { action: 5 }, { forms: sources(1) }, ["vexo-newform"], true],
  ["several that can only become one", { targetRestrictions: 2 }, { forms: sources(100) }, [], false],
  ["several that become one each", { targetRestrictions: 1 }, { forms: sources(3) }, [], true],
  [
    "the same with input fields",
    { targetRestrictions: 1, prefillFields },
    { forms: sources(3) },
    ["vexo-mergeeditor"],
    true,
  ],
  [
    "several with both outputs",
    { prefillFields },
    { forms: sources(3) },
    ["vexo-newform", "vexo-mergeeditor"],
    true,
  ],
  [
    "a whole table",
    { pluckKey: "a", prefillFields },
    { forms: sources(1), pluckKey: "a" },
    ["vexo-mergeeditor"],
    true,
  ],
  ["a row of a nested table", { pluckKey: "a.b" }, { forms: sources(1), pluckKey: "a.1.b.2." }, [], false],
  ["a target that the server chooses", { filterKey: "kind" }, { forms: sources(3) }, [], false],
  [
    "the same where each gives one of its own",
    { filterKey: "kind", targetRestrictions: 1 },
    { forms: sources(3) },
    [],
    true,
  ],
  [
    "the same for a whole table",
    { filterKey: "kind", pluckKey: "a" },
    { forms: sources(1), pluckKey: "a" },
    [],
    true,
  ],
])("%s", async (_name, relation, request, windows, isBatchCreate) => {
  withRelation(relation);
  open.mockImplementation(async (alias, { forms, templateMergeTargets }) =>
    alias === "vexo-newform" ? { forms, target: templateMergeTargets()[0], isBatchCreate: true } : [],
  );
  const options = await NewForm.getNewFormOptions(opener, { ...request, taskEventId: "task" });
  expect(open.mock.calls.map(([alias]) => alias)).toEqual(windows);
  expect(options).toMatchObject({
    forms: request.forms,
    isBatchCreate,
    mergeOptions: { taskEventId: "task" },
  });
  // With a `filterKey` the server picks the target, and the options are returned before one is
  // read from a choice.
  expect(options?.mergeOptions.targetId).toBe(relation.filterKey ? undefined : "r");
});

// 101 is one above `MOST_SOURCES`. The missing template is checked before the number, so the
// second row hears about the template although its count is too high as well.
test.each([
  [{}, "Select 1-100 documents."],
  [{ action: 16 }, "No matching template available"],
])("101 documents with the relation %o: %s", async (relation, reason) => {
  withRelation(relation);
  expect(await NewForm.create(opener, { forms: sources(101) })).toBeUndefined();
  expect(ghost).toHaveBeenCalledExactlyOnceWith(reason);
});

test("a relationship that the device doesn't know yet is fetched", async () => {
  Templates.loadData([{ id: "from", templateId: "from" }]);
  // The first search finds no relation, the sync loads it, and the second search succeeds. The
  // implementation holds for one call, so a later sync loads nothing again.
  sync.mockImplementationOnce(async () => withRelation({}));
  const options = await NewForm.getNewFormOptions(opener, { forms: sources(1) });
  expect(options?.mergeOptions).toMatchObject({ targetId: "r", templateId: "to" });
});

// The first call stops at the prefill editor, as two documents giving one each are a batch with
// fields to enter. The second has no documents and stops at the dialog. That makes two windows, no
// merge and no record.
test("who closes a window on the way creates nothing", async () => {
  const merge = vi.spyOn(FormService, "getMerge");
  withRelation({ targetRestrictions: 1, prefillFields });
  expect(await NewForm.create(opener, { forms: sources(2) })).toBeUndefined();
  expect(await NewForm.create(opener)).toBeUndefined();
  expect([open.mock.calls.length, merge.mock.calls.length, Forms.records.length]).toEqual([2, 0, 0]);
});

// A single set is used without being named, several are searched by the chosen name, and without a
// set the field is null.
test.each([
  [[], undefined, null],
  [["Only"], undefined, "Only"],
  [["First", "Second"], "Second", "Second"],
])("a blank document of a template with the sets %j", async (setNames, defaultDataSetName, value) => {
  withRelation({}, setNames);
  // Empty `forms` in the answer mean a blank document, so `create` builds it on the device and
  // doesn't ask the server.
  open.mockResolvedValue({ forms: [], target: { templateId: "to" }, defaultDataSetName });
  const result = await NewForm.create(opener, { taskEventId: "task", parentIds: ["p"] });
  expect([result?.isMerge, result?.form.getValue("set"), Forms.records]).toEqual([
    false,
    value,
    [result?.form],
  ]);
  expect(result?.form.getData()).toMatchObject({
    taskEventId: "task",
    parentIds: ["p"],
    phantom: true,
    editCached: true,
  });
});

test("who has chosen a template that is gone by then is told", async () => {
  withRelation({});
  open.mockResolvedValue({ forms: [], target: { templateId: "gone" } });
  expect(await NewForm.create(opener)).toBeUndefined();
  expect(ghost).toHaveBeenCalledExactlyOnceWith("Template not available.");
});

test("a batch names the rows that failed, and tries them again with the same values, under the same keys", async () => {
  const sent: Record<string, unknown[]> = { "rows.0.": [], "rows.3.": [], "rows.4.": [] };
  vi.spyOn(UI, "confirm").mockClear().mockResolvedValue(true);
  const box = vi.spyOn(UI, "messageBox").mockClear().mockResolvedValue({ button: "yes", text: "" });
  // The attempt is recorded before the check, so rows 3 and 4 fail at lengths 1 and 2 and succeed
  // at 3. Row 0 succeeds at once and must not be sent again.
  vi.stubGlobal("fetch", async (_url: string, { body, headers }: RequestInit) => {
    const { pluck, prefillData } = JSON.parse(String(body));
    sent[pluck].push([new Headers(headers).get("Idempotency-Key"), prefillData]);
    if (pluck !== "rows.0." && sent[pluck].length < 3) throw new TypeError("Failed to fetch");
    return Response.json({ createRemote: true, form: { formId: pluck } });
  });
  const rows = Object.keys(sent);
  const batch = { forms: sources(1), plucks: rows, mergeOptions: {}, isBatchCreate: true };
  const made = await NewForm.createFromOptions(opener, { ...batch, prefillData: [{ k: "a", v: 1 }] });
  expect(made?.forms.map(({ formId }) => formId)).toEqual(rows);
  // The keys count from 0 and the message from 1: "rows.3." is told as Row 4.
  expect(box.mock.calls[0][0].message).toMatch(/^1 document created and uploaded.*<br>Row 4<br>Row 5$/);
  expect(sent["rows.3."]).toEqual(Array(3).fill([expect.any(String), [{ k: "a", v: 1 }]]));
  // As text, an attempt is its key followed by "[object Object]", so a set of size 1 proves that
  // the key stayed the same. The values are compared in the check above.
  expect(rows.map((row) => new Set(sent[row].map(String)).size)).toEqual([1, 1, 1]);
  expect(box).toHaveBeenCalledTimes(2);
});

// One document with two rows gives 2 × 1 without partners, as an empty list counts as 1, and 2 × 3
// = 6 with three.
test.each([
  [[], "Create 2 new documents?"],
  [["agent", "factory", "lab"], "Create 6 new documents?"],
])("a batch for the partners %j asks first", async (syncTo, question) => {
  const confirm = vi.spyOn(UI, "confirm").mockClear().mockResolvedValue(false);
  const batch = { forms: sources(1), plucks: ["rows.0.", "rows.1."], isBatchCreate: true };
  expect(await NewForm.createFromOptions(opener, { ...batch, mergeOptions: { syncTo } })).toBeUndefined();
  expect(confirm).toHaveBeenCalledExactlyOnceWith("Please Confirm", question);
});

test("where the server chooses a target for single documents, each gives one of its own after a question", async () => {
  const confirm = vi.spyOn(UI, "confirm").mockClear().mockResolvedValue(true);
  vi.stubGlobal("fetch", async (_url: string, { body }: RequestInit) => {
    const { formIds } = JSON.parse(String(body));
    // The request for both documents gets 422, which `createOne` takes as a sign to start over as
    // a batch. Only then comes the question, and f0 and f1 are sent separately.
    if (formIds.length > 1) return new Response("", { status: 422 });
    return Response.json({ createRemote: true, form: { formId: `of ${formIds}` } });
  });
  const made = await NewForm.createFromOptions(opener, { forms: sources(2), mergeOptions: {} });
  expect(confirm).toHaveBeenCalledExactlyOnceWith("Please Confirm", "Create 2 new documents?");
  expect(made).toMatchObject({ isBatchCreate: true, forms: [{ formId: "of f0" }, { formId: "of f1" }] });
});
