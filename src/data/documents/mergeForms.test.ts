/*
 * Runs mergeForms against a stubbed fetch and checks both sides of it: the request bodies that go
 * out, and the documents that come back or end up in Forms. Each test lines up its answers first,
 * one for each request it expects, and then calls mergeForms. Answers, bodies and Forms are shared
 * by the tests, so bodies and Forms are emptied after each one, while the answers are set anew.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { FileService } from "../files/FileService";
import { ResourceService } from "../resources/ResourceService";
import { Template } from "../templates/Template";
import { Templates } from "../templates/Templates";
import type { Form } from "./Form";
import { Forms } from "./Forms";
import { type MergeRequest, mergeForms } from "./mergeForms";

/**
 * Taken from the front, one per merge request. When none is left, or the entry is undefined, the
 * request fails with status 500.
 */
let answers: (object | undefined)[];
const bodies: object[] = [];

beforeAll(async () => {
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.stubGlobal("fetch", async (url: string, { body }: RequestInit) => {
    // Whatever else is fetched, such as a file that the device lacks, is not found.
    if (!url.includes("/form/merge/")) return new Response("", { status: 404 });
    bodies.push(JSON.parse(String(body)));
    const answer = answers.shift();
    return answer ? Response.json(answer) : new Response("", { status: 500 });
  });
  await Promise.all([Forms.load(), Templates.load()]);
  // Documents of an unknown template would make mergeForms fetch it, so the one that most tests
  // use is there from the start.
  Templates.add(new Template({ templateId: "T" }));
});
afterAll(() => vi.unstubAllGlobals());
afterEach(() => {
  Forms.reset();
  bodies.length = 0;
});

const forms = [{ formId: "1" }, { formId: "2" }];
const plucks = ["t.0.", "t.1.", "t.2."];
const mergeOptions = { templateId: "T" };

// Without isBatchCreate, two documents and three rows give one request, with the first row only.
// In a batch, one document gives a request for each of the three rows, but two documents give one
// each, both for "t.0.".
test.each<[string, Partial<MergeRequest>, object[]]>([
  ["all documents together", { plucks }, [{ formIds: ["1", "2"], pluck: "t.0.", ...mergeOptions }]],
  [
    "one document's rows",
    { forms: forms.slice(0, 1), plucks, isBatchCreate: true },
    plucks.map((pluck) => ({ formIds: ["1"], pluck, ...mergeOptions })),
  ],
  [
    "the same row of several documents",
    { plucks, isBatchCreate: true },
    forms.map(({ formId }) => ({ formIds: [formId], pluck: "t.0.", ...mergeOptions })),
  ],
  [
    "each document, with values to start with",
    { isBatchCreate: true, prefillData: [{ k: "a", v: 1 }] },
    forms.map(({ formId }) => ({ formIds: [formId], ...mergeOptions, prefillData: [{ k: "a", v: 1 }] })),
  ],
])("documents are made from %s", async (_, request, expected) => {
  answers = expected.map(() => ({ form: { templateId: "T" } }));
  const { forms: made } = await mergeForms({ forms, mergeOptions, ...request });
  expect([bodies, made.length]).toEqual([expected, expected.length]);
});

test("once it is cancelled, the rest isn't created, and only what the server keeps is left", async () => {
  const request = { forms, mergeOptions, plucks, isBatchCreate: true, onFailure: vi.fn() };
  // Turns true as soon as the first request has arrived, so the other one is held back, and the
  // answer to the first comes after the cancelling.
  const isCancelled = () => bodies.length > 0;
  answers = [{ form: { templateId: "T" } }];
  // Cancelling rejects without a reason, which tells it from a failure; onFailure isn't called for
  // it either.
  await expect(mergeForms({ ...request, isCancelled })).rejects.toBeUndefined();
  expect([bodies.length, Forms.records]).toEqual([1, []]);

  // Emptying the list also makes isCancelled false again for the second round.
  bodies.length = 0;
  answers = [{ createRemote: true, form: { formId: "made", templateId: "T" } }];
  expect((await mergeForms({ ...request, isCancelled })).forms).toMatchObject([{ formId: "made" }]);
  expect([bodies.length, request.onFailure.mock.calls]).toEqual([1, []]);
});

test("what the server made comes as new documents of this device, and those whose files are missing are named", async () => {
  // This file is on the device already, so its download has nothing to fetch; "gone" ends in the
  // 404 of the stub.
  const storeId = await FileService.save(null, new Blob(["x"]));
  const document = { formId: "old", creatorUUID: "old", templateId: "T", data: [{ k: "a", v: 1 }] };
  // One answer for each row: the first is complete, the second lacks its file, and the third has
  // two values for "a", which makes it invalid.
  answers = [
    { createAsParent: true, form: { ...document, files: [{ key: "p", fileId: "1", storeId }] } },
    { form: { ...document, files: [{ key: "p", fileId: "gone" }] } },
    { form: { ...document, data: [...document.data, { k: "a", v: 2 }] } },
  ];
  const onFailure = vi.fn();
  const batch = { forms: forms.slice(0, 1), plucks, mergeOptions, isBatchCreate: true };
  const result = await mergeForms({ ...batch, onFailure });
  expect(onFailure.mock.calls).toMatchObject([[{ formIds: ["1"], pluck: "t.1." }]]);
  // Two of three documents were kept, and the last of them is the one to show.
  expect(result).toMatchObject({ createAsParent: true, createRemote: false, form: Forms.records[1] });
  const state = ({ formId, phantom, valid }: Form) => [formId === "old", phantom, valid];
  expect(Forms.records.map(state)).toEqual([
    [false, true, true],
    [false, true, false],
  ]);
});

test("a document that goes on with the results of another leaves them as they were on that day", async () => {
  const resultsAsOf = "2026-03-01T12:00:00.000Z";
  answers = [{ form: { templateId: "T", lastChange: "2026-03-02T12:00:00.000Z", resultsAsOf } }];
  const { form } = await mergeForms({ forms, mergeOptions });
  // The day before the last change must survive the reset that turns the server's document into a
  // new one.
  expect(form).toMatchObject({ resultsAsOf, dayOfResults: resultsAsOf });
});

test("a template that the device doesn't have yet comes along", async () => {
  const fetchTemplates = vi.spyOn(ResourceService, "syncTemplates").mockResolvedValue(undefined as never);
  answers = [{ form: { templateId: "new" } }];
  await mergeForms({ forms, mergeOptions });
  expect(fetchTemplates).toHaveBeenCalledOnce();
});

test("what the server keeps itself is only shown", async () => {
  answers = [{ createRemote: true, forms: [{ formId: "a" }, { formId: "b" }] }];
  const { form, forms: made, createRemote } = await mergeForms({ forms, mergeOptions });
  expect([createRemote, form.formId, made.length, Forms.records]).toEqual([true, "a", 2, []]);
});

test("of a batch, the server may keep some, and this device the others", async () => {
  answers = [{ form: { templateId: "T" } }, { createRemote: true, form: { formId: "a" } }];
  const result = await mergeForms({ forms, mergeOptions, isBatchCreate: true });
  expect(result).toMatchObject({ createRemote: false, form: Forms.records[0], forms: { length: 2 } });
  // Those that the server keeps are put first, though their answer came second. The one to show is
  // still the document of this device.
  expect(result.forms.map(({ phantom }) => phantom)).toEqual([false, true]);
});

test("nothing made is a failure, and what was begun is counted as ended", async () => {
  answers = [];
  const reports: unknown[] = [];
  const progress = (report: unknown) => reports.push(report);
  await expect(mergeForms({ forms, mergeOptions, progress })).rejects.toThrow(
    "Error during form merge operation",
  );
  // The outer pair is the whole merge and the inner one its single request. A "-" missing after a
  // failure would leave the progress display running.
  expect(reports).toEqual(["+", "+", "-", "-"]);
});
