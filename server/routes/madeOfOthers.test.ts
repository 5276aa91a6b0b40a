/*
 * Creates an order, an inspection made from it, another inspection and a summary of both, then
 * calls the writing routes that name a document, one after another, on this one set. Before a
 * route runs, the documents are tagged and watched, so that an edit leaves a trace. Afterwards the
 * numbers have to agree along the chain, and a document with the same values must have kept its
 * version, tag and notifications. The rounds share the ids in made and ids, which some of them
 * replace, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { attach } from "../testing/attach.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { Answer } from "../testing/TestClient.ts";
import type { ListedRoute } from "./helpTests.ts";

let examples: Examples;
/** Two inspections, of which the first was made from the order, and a summary of both. */
const made = { order: "", inspection: "", other: "", summary: "" };
/** What the parameters of routes stand for. */
const ids: Record<string, string> = {};
/** By their names. The others lock what has them. */
const tags = { "In Review": "", Approved: "", Checked: "", Sealed: "" };

beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  const keyMap = ["number", "faulty", "cost"].map((key) => ({ key, type: "number" }));
  // One faulty piece costs 3. A merge or a correction that changes faulty without calculating
  // again shows, because the test compares the two in every document.
  const calculations = [{ display: "{cost}", formula: "{faulty} * 3" }];
  const add = async (name: string) => {
    const template = { name, keyMap, calculations, published: true, syncSettings: [{ shared: true }] };
    return (await admin.post("template/", template)).json.templateId;
  };
  const [order, inspection, summary] = [await add("Order"), await add("Inspection"), await add("Summary")];
  // The members in more come last and replace the defaults: the two relations that pass an action
  // create no child, and "on a device" also turns createRemote off.
  const relate = (origin: string, targetId: string, templateId: string, more = {}) =>
    admin.put(`template/${origin}/merge/templates/${targetId}`, {
      ...{ targetId, templateId, action: Const.MERGE_ACTION_CREATE_AS_CHILD, createRemote: true },
      ...{ mapAllKeys: true, updateAllKeys: true, ...more },
    });
  const sum = { operation: Const.MERGE_RULES_SUM, operationKey: "faulty" };
  const action = Const.MERGE_ACTION_REPLACE;
  await relate(order, "inspect", inspection);
  // The summary adds up faulty over the inspections it is made from, so two inspections with 1
  // each give 2.
  await relate(inspection, "sum up", summary, { rules: [sum] });
  await relate(inspection, "inspect again", inspection, { action });
  await relate(inspection, "on a device", inspection, { action, createRemote: false });

  for (const name of Object.keys(tags) as (keyof typeof tags)[]) {
    const effect = name === "In Review" ? { clearOnEdit: true } : { lockForm: true };
    tags[name] = (await admin.post("tag/", { name, authorizeAll: true, ...effect })).json.tagId;
  }
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  ids.tagId = tags.Approved;
  ids.tenantId = (await admin.get(`template/${inspection}/sync/`)).json[0].tenantId;
  ids.importId = (await admin.post("import/mappings/", { templateId: inspection, map: [] })).json.importId;
  ids.groupId = (await admin.post("formGroups/", { name: "Spring" })).json.formGroupId;
  ids.userId = users.find(({ email }) => email === "inspector@vexo.example")?.userId ?? "";

  // The entries helper is defined further down, which works because this runs only in the hook,
  // after the whole module has been evaluated. A document starts with number 1, faulty 1 and cost
  // 3.
  const create = async (templateId: string) =>
    (await admin.post("form/", { templateId, data: entries(1) })).json.formId;
  made.order = await create(order);
  made.inspection = (await make("inspect", made.order)).json.forms[0].formId;
  made.other = await create(inspection);
  made.summary = (await make("sum up", made.inspection, made.other)).json.forms[0].formId;
});
afterAll(() => examples.server.end());

const entries = (v: number) =>
  Object.entries({ number: v, faulty: v, cost: v * 3 }).map(([k, v]) => ({ k, v }));
const make = (targetId: string, ...formIds: string[]) =>
  examples.admin.post("form/merge/", { formIds, targetId });
const take = async (formId: string) => (await examples.admin.get(`form/${formId}/?applyLock=true`)).json;

let latest = 1;
/**
 * Sends the order back as it was just taken, but with numbers one higher than the last time.
 * Because latest never repeats, each correction is a real change that the inspection has to
 * receive. The first one writes 2, 2 and 6.
 */
async function correctOrder(): Promise<Answer> {
  latest += 1;
  return examples.admin.put(`form/${made.order}`, { ...(await take(made.order)), data: entries(latest) });
}
/** Locks the inspection, which misses a correction then. */
async function lock(tag: keyof typeof tags): Promise<string> {
  // The tag has to be there before the correction. The other way round the inspection would
  // already have the new number, and lifting the lock would have nothing to bring up to date.
  await examples.admin.put(`form/${made.inspection}/tag/${tags[tag]}`);
  await correctOrder();
  return `tag/${tags[tag]}`;
}

/** What is done by routes that need more than an address. */
const ways: Record<string, (path: string) => Promise<Answer>> = {
  "PUT form/:formId": async (path) => examples.admin.put(path, await take(made.inspection)),
  "DELETE form/:formId": () => examples.admin.delete(`form/${made.other}`).then(correctOrder),
  "DELETE form/:formId/lock": (path) => take(made.inspection).then(() => examples.admin.delete(path)),
  "PUT form/:formId/tag/:tagId": (path) => examples.admin.put(path).then(correctOrder),
  "PUT tag/:tagId": async () => examples.admin.put(await lock("Checked"), { lockForm: false }),
  "DELETE tag/:tagId": async () => examples.admin.delete(await lock("Sealed")),
  "PUT form/:formId/sync/:tenantId": (path) => examples.admin.put(path).then(correctOrder),
  "PUT form/:formId/sync": async (path) => {
    await examples.admin.put(`${path}/${ids.tenantId}`);
    await correctOrder();
    return examples.partner.put(path);
  },
  "POST forms/:formId/share": (path) => examples.admin.post(path, { tenantId: ids.tenantId }),
  "PUT form/:formId/authorizations/:userId": (path) => examples.admin.put(path, { view: true }),
  "POST form/:formId/attach": async (path) => {
    const answer = await attach(examples.admin, path, ["plan.svg"]);
    // The routes with :id take the attachment from here, so this one has to be called before them.
    ids.id = answer.json[0].attachmentId;
    return answer;
  },
  "PUT form/:formId/attach/:id": (path) => examples.admin.put(path, { passToChildren: true }),
  "DELETE form/:formId/attach/:id/phantom": async (path) => {
    const [{ fileId }] = (await attach(examples.admin, "form/new/attach/?phantom=true", ["plan.svg"])).json;
    return examples.admin.delete(path.replace(ids.id, fileId));
  },
  "POST import/:importId/job": async (path) => {
    const answer = await attach(examples.admin, path, ["inspections.csv"], {}, "number;faulty\n7;7");
    await examples.admin.get(`import/job/${answer.json.sessionId}`);
    made.other = (await examples.admin.get("form/")).json.forms[0].formId;
    // The former summary does not count the imported document, so a new other needs a new summary,
    // or the sums in the test would not match.
    made.summary = (await make("sum up", made.inspection, made.other)).json.forms[0].formId;
    return answer;
  },
  "POST form/merge": async () => {
    const answer = await make("inspect again", made.inspection);
    made.inspection = answer.json.forms[0].formId;
    return answer;
  },
  "POST form": async () => {
    // This relation has createRemote off, so the answer carries the form itself. The order is
    // corrected before that form is stored, which means it is posted with numbers that are already
    // out of date.
    const { form } = (await make("on a device", made.inspection)).json;
    await correctOrder();
    const answer = await examples.admin.post("form/", form);
    made.inspection = answer.json.formId;
    return answer;
  },
};

interface State {
  values: Record<string, number>;
  isFree: boolean;
  /** What only changes with the values: the version, whether it is in review, and how often its watcher was told. */
  others: unknown[];
}

/** The documents by their ids. One that was deleted counts as it was. */
async function look(before: Map<string, State>): Promise<Map<string, State>> {
  const news: { text: string; formIds: string[] }[] = (await examples.inspector.get("notification/")).json;
  // Starting from a copy of the earlier states keeps the last known values of a deleted document,
  // which the summary goes on counting.
  const states = new Map(before);
  for (const formId of Object.values(made)) {
    const { status, json } = await examples.admin.get(`form/${formId}`);
    if (status !== 200) continue;
    const told = news.filter(({ text, formIds }) => /Changed/.test(text) && formIds.includes(formId));
    states.set(formId, {
      values: Object.fromEntries(json.data.map(({ k, v }: { k: string; v: number }) => [k, v])),
      isFree: json.editable,
      others: [json.lastChange, json.tags.includes(tags["In Review"]), told.length],
    });
  }
  return states;
}

test("whatever stores a document, a summary says what its inspections say, and what nobody has changed stays as it was", async () => {
  const { admin, inspector } = examples;
  const listed: ListedRoute[] = (await admin.get("test/routes")).json;
  const routes = listed.filter(({ method, path }) => method !== "GET" && path.includes("/:formId"));
  const names = routes.map(({ method, path }) => `${method} ${path}`);
  let states = new Map<string, State>();
  for (const name of new Set([...names, ...Object.keys(ways)])) {
    for (const formId of Object.values(made)) {
      // Both steps come before the snapshot in each round, because an earlier round may have
      // cleared the tag or put a new document into made.
      await admin.put(`form/${formId}/tag/${tags["In Review"]}`);
      await inspector.put(`form/${formId}/watch`);
    }
    const before = await look(states);
    ids.formId = made.inspection;
    const [method, path] = name.replace(/:(\w+)/g, (_, parameter) => ids[parameter]).split(" ");
    expect((await (ways[name]?.(path) ?? admin.send(method, path))).status, name).toBe(200);

    const differences = async () => {
      states = await look(before);
      for (const { values } of states.values()) expect(values.cost, name).toBe(values.faulty * 3);
      const [order, inspection, other, summary] = Object.values(made).map((formId) => states.get(formId)!);
      // A locked inspection may lag behind its order, so the gap counts only while it is editable.
      // The second figure is zero when, for example, the inspection has 2, the other 1 and the
      // summary 3.
      const missing = inspection.isFree ? order.values.number - inspection.values.number : 0;
      return [missing, summary.values.faulty - inspection.values.faulty - other.values.faulty];
    };
    // What a tag has locked follows after the answer.
    await expect.poll(differences, { message: name }).toEqual([0, 0]);
    // Documents first made in this round have no earlier state and are left out. For the others, a
    // new version beside equal values means that they were stored without need.
    for (const [formId, { values, others }] of before)
      if (isSameData(states.get(formId)?.values, values))
        expect(states.get(formId)?.others, name).toEqual(others);
  }
});
