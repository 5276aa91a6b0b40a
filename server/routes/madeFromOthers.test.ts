import { afterAll, beforeAll, expect, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let partnerId: string;
let order: string;
let report: string;

/** Of each pair of fields, one lies in a row. */
const everything = {
  lot: 550,
  "items.0.name": "Coat",
  margin: 12,
  "items.0.cost": 30,
  price: 45,
  "items.0.fee": 5,
};
const hidden = {
  inspector: { isBlacklist: true, keyRestrictions: hides("margin", "items.cost") },
  partner: { isBlacklist: true, keyRestrictions: hides("price", "items.fee") },
};

beforeAll(async () => {
  examples = await signInExamples();
  const { admin, inspectorRole } = examples;
  [{ clientId: partnerId }] = (await admin.get("account/link/")).json;
  const field = (key: string) => ({ xtype: "textfield", key });
  const columns = { xtype: "dynamicpanel", key: "items", items: ["name", "cost", "fee"].map(field) };
  const template = {
    published: true,
    pages: [{ xtype: "page", items: [...["lot", "margin", "price"].map(field), columns] }],
    keyMap: ["lot", "margin", "price", "items.name", "items.cost", "items.fee"].map((key) => ({ key })),
    syncSettings: [{ shared: true, published: true }],
  };
  const add = async (more: object) =>
    (await admin.post("template/", { ...template, ...more })).json.templateId;
  // Nothing is hidden in a report.
  report = await add({ name: "Report" });
  order = await add({
    name: "Order",
    accessRestriction: { ...hidden.inspector, userRoleIds: [inspectorRole.roleId] },
    syncSettings: [{ shared: true, published: true, accessRestriction: hidden.partner }],
  });
});
afterAll(() => examples.server.end());

function hides(...keys: string[]) {
  return keys.map((key) => ({ key, type: 2 }));
}

async function valuesFor(reader: TestClient, formId: string): Promise<Record<string, unknown>> {
  const { data } = (await reader.get(`form/${formId}`)).json;
  return Object.fromEntries(data.map(({ k, v }: DataEntry) => [k, v]));
}

async function newOrder(): Promise<string> {
  const data = Object.entries(everything).map(([k, v]) => ({ k, v }));
  return (await examples.admin.post("form/", { templateId: order, data })).json.formId;
}

const { MERGE_ACTION_CREATE_AS_CHILD: child, MERGE_ACTION_CREATE_AS_PARENT: parent } = Const;
const { MERGE_ACTION_COPY: copy } = Const;

test.each<
  [string, "admin" | "inspector", { action: number; count?: number; pluck?: string; isShared?: true }]
>([
  ["a child of one", "inspector", { action: child }],
  ["a copy of several", "inspector", { action: copy, count: 2 }],
  ["a parent", "inspector", { action: parent }],
  ["one from a row", "inspector", { action: child, pluck: "items.0." }],
  ["one for a partner", "admin", { action: child, isShared: true }],
  ["one for a partner, from a row", "admin", { action: child, pluck: "items.0.", isShared: true }],
  ["one for a partner, by somebody else", "inspector", { action: copy, isShared: true }],
])("nobody finds in a new document what is hidden from them in its origin: %s", async (_, by, made) => {
  const { admin, partner } = examples;
  const { action, count = 1, pluck, isShared } = made;
  const map = pluck
    ? ["name", "cost", "fee"].map((key) => ({ sourceKey: `items.${key}`, targetKey: `items.${key}` }))
    : [];
  await admin.put(`template/${order}/merge/templates/1`, {
    ...{ targetId: "1", templateId: report, action, createRemote: true, mapAllKeys: true, rules: [] },
    ...{ pluckKey: pluck && "items", map },
  });
  const formIds = await Promise.all(Array.from({ length: count }, newOrder));
  const syncTo = isShared && [partnerId];
  const answer = await examples[by].post("form/merge/", { formIds, targetId: "1", action, pluck, syncTo });
  const [{ formId }] = answer.json.forms;

  const secret = [...(by === "inspector" ? ["margin", "cost"] : []), ...(isShared ? ["price", "fee"] : [])];
  const values = await valuesFor(admin, formId);
  const seen = new Set(Object.keys(values).map((key) => key.replace(/^.*\./, "")));
  const all = ["lot", "name", "margin", "cost", "price", "fee"];
  expect(all.filter((key) => !seen.has(key))).toEqual(all.filter((key) => secret.includes(key)));
  if (isShared) expect(await valuesFor(partner, formId)).toEqual(values);
});
