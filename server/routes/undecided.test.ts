import readExcelFile from "read-excel-file/node";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
let templateId: string;

const keys = ["lot", "double"];
const undecided = [
  { k: "lot", v: 5 },
  { k: "lot", v: 7 },
  { k: "double", v: 10 },
];

const decided = [
  { k: "lot", v: 1 },
  { k: "double", v: 2 },
];

beforeAll(async () => {
  examples = await signInExamples();
  const template = {
    titleTpl: "Lot {lot}+",
    pages: [{ xtype: "page", items: keys.map((key) => ({ xtype: "numberfield", key })) }],
    keyMap: keys.map((key) => ({ key, type: "number" })),
    calculations: [{ formula: "{lot} * 2", display: "{double}" }],
  };
  ({ templateId } = (await examples.admin.post("template/", template)).json);
  await examples.admin.post(`template/publish/${templateId}`);
});
afterAll(() => examples.server.end());

const create = async (data: DataEntry[]): Promise<string> =>
  (await examples.admin.post("form/", { templateId, data })).json.formId;

/** What becomes of documents by a rule for the field. */
async function merge(formIds: string[], action: number, operation?: number) {
  const rules = operation ? [{ operation, operationKey: "lot" }] : [];
  const relation = {
    targetId: "1",
    templateId,
    action,
    createRemote: true,
    mapAllKeys: true,
    map: [],
    rules,
  };
  await examples.admin.put(`template/${templateId}/merge/templates/1`, relation);
  const { title, data } = (await examples.admin.post("form/merge/", { formIds, targetId: "1" })).json
    .forms[0];
  return [title, ...data.map(({ v }: DataEntry) => v)];
}

test("until somebody has chosen between two values, every reader gets the first", async () => {
  const { admin } = examples;
  const [formId, other] = [await create(undecided), await create(decided)];
  const { MERGE_ACTION_COPY, MERGE_RULES_SUM, MERGE_RULES_WRITE_CONFLICT } = Const;
  expect(await merge([formId, other], MERGE_ACTION_COPY, MERGE_RULES_SUM)).toEqual(["Lot 6", 6, 12]);
  expect(await merge([formId], MERGE_ACTION_COPY)).toEqual(["Lot 5", 5, 10]);
  expect(await merge([formId, other], MERGE_ACTION_COPY, MERGE_RULES_WRITE_CONFLICT)).toEqual([
    "Lot 5",
    5,
    1,
    10,
  ]);

  const order = (await admin.post("export/xls/", { formIds: [formId] })).json;
  const { link } = await vi.waitUntil(async () => {
    const { json } = await admin.put("export/", order);
    return json.ready && json;
  }, 100_000);
  const workbook = Buffer.from(await (await admin.open(link.url, admin.identity)).arrayBuffer());
  const [{ data: lines }] = await readExcelFile(workbook);
  expect(lines[1].slice(-2)).toEqual([5, 10]);

  const projection = { templateProjections: [{ templateId, keys: { Lot: "lot" } }] };
  const { dataViewId } = (
    await admin.post("dataviews/", { name: "Lots", isTql: true, tqlQuery: "SELECT 1", projection })
  ).json;
  const rows = (await admin.post("dataviews/query", { dataViewId, formIds: [formId] })).json;
  expect(rows.projection.data[0].lot).toBe(5);

  const found = async (lot: number) =>
    (await admin.get(`form/?template=${templateId}&fieldValues=lot:${lot}&form=${formId}`)).json.total;
  expect([await found(5), await found(7)]).toEqual([1, 0]);

  const form = (await admin.get(`form/${formId}/?applyLock=true`)).json;
  await admin.put(`form/${formId}`, { ...form, data: [{ k: "lot", v: 7 }, undecided[2]] });
  const changes = (await admin.get(`form/${formId}/history`)).json;
  expect(changes.map(({ data }: { data: DataEntry[] }) => data)).toEqual([
    [],
    [{ k: "lot", v: 5 }],
    [{ k: "lot", v: 7 }, undecided[2]],
  ]);
});

test("a document that takes another's place leaves the choice to its editors", async () => {
  const formId = await create(undecided);
  expect(await merge([formId, await create(decided)], Const.MERGE_ACTION_REPLACE)).toEqual([
    "Lot 5",
    5,
    7,
    10,
  ]);
});
