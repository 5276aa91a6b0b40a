/*
 * Checks that long documents are treated like short ones when they are merged or edited by two
 * people. Each case runs twice, first with the MANUAL entry of 150,000 characters and then without
 * it, and the two outcomes are compared. No expected result is written down, so the tests notice a
 * difference between the two ways, not a mistake that both share. What is new in each run, such as
 * IDs, is left out or counted before comparing.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import type { FormContent } from "../records/FormContent.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

type Values = Record<string, unknown>;
type Received = Pick<FormContent, "title" | "data" | "files" | "parentIds" | "tags" | "replaceFormIds">;

/** No template knows the field. Threads put documents together that have it. */
const MANUAL = { k: "manual", v: "turn ".repeat(30_000) };

let examples: Examples;
let fileIds: string[];
beforeAll(async () => {
  examples = await signInExamples();
  // Files go by their place in fileIds: photo(1) means the second upload, and shown writes a file
  // that isn't among them as -1.
  const upload = (text: string) =>
    examples.admin.send("POST", "file/", new TextEncoder().encode(text), { "content-type": "image/png" });
  fileIds = (await Promise.all(["1", "2", "3"].map(upload))).map(({ json }) => json);
});
afterAll(() => examples.server.end());

const entriesOf = (values: Values) => Object.entries(values).map(([k, v]): DataEntry => ({ k, v }));
const photo = (number: number) => ({ key: "photo", property: "image", fileId: fileIds[number] });

/**
 * Makes a new template for each run, so that the long run's documents don't meet those of the
 * short one. Title, calculation and default data make the result depend on several fields.
 */
async function newTemplate(relation: object): Promise<string> {
  const keys = ["lot", "double", "terms", "lines.cost", "lines.name", "lines-cost-sum", "cost", "name"];
  const template = {
    published: true,
    titleTpl: "{lot}: {lines-cost-sum}",
    keyMap: [...keys.map((key) => ({ key })), { key: "photo", type: "file" }],
    calculations: [{ formula: "{lot} * 2", display: "{double}" }],
    defaultData: [{ name: "Set", data: entriesOf({ terms: "Net", "lines.4.cost": 9 }) }],
    syncSettings: [{ shared: true }],
    mergeSettings: { target: 1, mapAllKeys: true, ...relation },
  };
  return (await examples.admin.post("template/", template)).json.templateId;
}

async function create(
  templateId: string,
  others: DataEntry[],
  values: Values,
  file: number,
): Promise<string> {
  const sent = { templateId, data: [...entriesOf(values), ...others], files: [photo(file)] };
  return (await examples.admin.post("form/", sent)).json.formId;
}

/** What doesn't differ each time. */
function shown({ title, data, files, parentIds, replaceFormIds }: Received) {
  // Parents have other IDs in each run, so their number is compared, and of the replaced documents
  // whether there are some.
  return {
    title,
    data: data.filter(({ k }: DataEntry) => k !== MANUAL.k),
    files: files.map(({ key, fileId }) => [key, fileIds.indexOf(fileId ?? "")]),
    parents: parentIds.length,
    isReplacing: Array.isArray(replaceFormIds) && replaceFormIds.length > 0,
  };
}

/**
 * A document that can't be read, for example because it was replaced, is represented by its
 * status.
 */
async function stateOf(formId: string) {
  const { status, json } = await examples.admin.get(`form/${formId}`);
  return status === 200 ? shown(json) : status;
}

const { MERGE_ACTION_CREATE_AS_CHILD: child, MERGE_ACTION_CREATE_AS_PARENT: parent } = Const;
const { MERGE_ACTION_COPY: copy, MERGE_ACTION_REPLACE: replace } = Const;
const conflicts = [{ operation: Const.MERGE_RULES_WRITE_CONFLICT }];
const prefillData = entriesOf({ terms: "Gross", "lines.0.cost": 1 });

// Each row has a name, the settings of the relation, and what the merge request adds. The last one
// asks for an action that the relation doesn't have, so the refusals are compared.
test.each<[string, object, object?]>([
  ["a child", { action: child }],
  ["a parent", { action: parent }],
  ["a copy that is kept at once", { action: copy, createRemote: true }],
  ["a successor", { action: replace }],
  ["a successor that is kept at once", { action: replace, createRemote: true }],
  ["a document with conflicts", { action: copy, rules: conflicts }],
  ["a prefilled one", { action: copy, map: [{ sourceKey: "name", targetKey: "terms" }] }, { prefillData }],
  ["one of default data only", { action: copy, mapAllKeys: false }, { defaultDataSetName: "Set" }],
  ["one from a row", { action: copy }, { pluck: "lines.1." }],
  ["one for a partner", { action: child }, { syncTo: true }],
  ["one that isn't allowed", { action: copy }, { action: replace }],
])("long documents become the same as short ones: %s", async (_, relation, order = {}) => {
  const { admin } = examples;
  const make = async (...others: DataEntry[]) => {
    const templateId = await newTemplate(relation);
    const partners = (await admin.get(`template/${templateId}/sync/`)).json;
    // The true in the table just marks the case, as the partner's ID is known once the template
    // exists. The request names syncTo after the spread order, so this value replaces the mark.
    const syncTo = "syncTo" in order ? [partners[0].clientId] : undefined;
    const first = { lot: 8, name: "A", "lines.0.cost": 10, "lines.1.cost": 5, "lines.1.name": "B" };
    // Created one after the other to keep their order. They differ in lot and in the cost of row
    // 0; a merge from a row has the first document as its one source.
    const formIds = [
      await create(templateId, others, first, 0),
      ...("pluck" in order ? [] : [await create(templateId, others, { lot: 9, "lines.0.cost": 7 }, 1)]),
    ];
    const { status, json } = await admin.post("form/merge/", { formIds, templateId, ...order, syncTo });
    if (status !== 200) return [status, json];
    // Documents that the server has kept come as forms, one that a device is to finish comes as
    // form.
    const made = json.forms ?? [json.form];
    // Read after the merge, to see also what became of the documents that it was made from.
    const sources = await Promise.all(formIds.map(stateOf));
    return [json.createRemote, json.createAsParent, made.map(shown), sources];
  };
  expect(await make(MANUAL)).toEqual(await make());
});

test.each<[string, Values, Values, object?]>([
  ["different fields", { lot: 3 }, { name: "B", "lines.2.cost": 1 }],
  ["photos", { photo: 0 }, { photo: 1 }],
  ["the same field", { lot: 3 }, { lot: 4 }],
  ["the same row", { "lines.0.cost": 3 }, { "lines.0.cost": 4 }],
  ["an undated one", { lot: 3 }, { name: "B" }, { sortDate: undefined }],
])(
  "two people's edits of long documents are joined like those of short ones: %s",
  async (_, mine, theirs, members) => {
    const { admin } = examples;
    const join = async (...others: DataEntry[]) => {
      const templateId = await newTemplate({ action: copy });
      const formId = await create(templateId, others, { lot: 8, name: "A", "lines.0.cost": 10 }, 2);
      const path = `form/${formId}`;
      // Both devices take the document before either saves, so the phone's upload is based on a
      // version that the office has changed by then.
      const taken = (await admin.get(`${path}/?applyLock=true&device=phone`)).json;
      const takenByOther = (await admin.get(`${path}/?applyLock=true&device=office`)).json;
      // Entries with the keys of values are replaced and the rest stays, the long one included.
      // Without a photo, the files remain as they were taken.
      const edit = (form: Received, { photo: number, ...values }: Values) => ({
        ...form,
        files: number === undefined ? form.files : [photo(Number(number))],
        data: [...form.data.filter(({ k }) => !(k in values)), ...entriesOf(values)],
      });
      const first = await admin.put(`${path}?device=office`, { ...edit(takenByOther, theirs), id: "office" });
      const second = await admin.put(`${path}?device=phone`, {
        ...edit(taken, mine),
        id: "phone",
        ...members,
      });
      // The same upload again, as after a lost answer. Its status and the state at the end must
      // agree between the runs as well.
      const again = await admin.put(`${path}?device=phone`, {
        ...edit(taken, mine),
        id: "phone",
        ...members,
      });
      return [first.status, second.status, second.json.message, again.status, await stateOf(formId)];
    };
    expect(await join(MANUAL)).toEqual(await join());
  },
);
