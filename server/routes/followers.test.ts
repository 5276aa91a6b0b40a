/*
 * Checks over HTTP, on one running server, that documents made from others take over what changes
 * later in their origins. The set-up stores an Order and a Report template, and relation 1 between
 * them is put back to its defaults before each test. A test then creates an origin, makes a
 * document from it through that relation, edits either of them and compares the values left in the
 * made one. Tags, access restrictions and further relations outlast the test that set them, so
 * later tests have to reset what would disturb them. The last test stops the shared server and has
 * to stay last.
 */
import { join } from "node:path";
import Sqlite from "libsql";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { type Copy, EditedCopy } from "../testing/EditedCopy.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";

/**
 * Values lie flat: a cell is named by its table, row and column, as in "items.0.name".
 */
type Values = Record<string, unknown>;

let examples: Examples;
let originTemplate: string;
let targetTemplate: string;

const pages = (...keys: string[]) => [
  { xtype: "page", items: keys.map((key) => ({ xtype: "textfield", key })) },
];
/**
 * The key map names a column without its row number, while documents carry the number: "items.qty"
 * here, "items.0.qty" there.
 */
const columns = ["items.name", "items.qty", "items.remark"];
const keyMap = ["lot", "price", "note", "double", ...columns].map((key) => ({ key, type: "string" }));
/**
 * This formula stands three times: here, in worked() and in the check of valuesOf(). They have to
 * change together, or the helpers fail before a test compares anything.
 */
const calculations = [{ display: "{double}", formula: "{lot} * 2" }];
const common = { pages: pages("lot", "price", "note"), keyMap, calculations, published: true };
const entries = (values: Values) => Object.entries(values).map(([k, v]) => ({ k, v }));
/** Values with the result that devices send beside them. */
const worked = (values: Values) => ("lot" in values ? { double: Number(values.lot) * 2, ...values } : values);

beforeAll(async () => {
  examples = await signInExamples();
  const template = { ...common, titleTpl: "Lot {lot}" };
  // Members come last, so a template may replace what it shares with the other one.
  const add = async (members: object) =>
    (await examples.admin.post("template/", { ...template, ...members })).json.templateId;
  // Takes effect at lot 13 only. Tests that don't mean to hide the note have to keep off that
  // number.
  const hidesNote = { rule: "{lot} == 13", fields: ["note"], style: {}, config: { hidden: true } };
  originTemplate = await add({ name: "Order", conditionalStyles: [hidesNote] });
  // The sharing is for the test with the partner, which reads the partner's tenant from this
  // template's sync list.
  targetTemplate = await add({ name: "Report", syncSettings: [{ shared: true }] });
});
afterAll(() => examples.server.end());

/**
 * Writes the complete relation under number 1, so members left out go back to the defaults here
 * and nothing stays from an earlier call. Called after a document was made, it changes the terms
 * on which that document follows.
 */
const relate = (members: object) =>
  examples.admin.put(`template/${originTemplate}/merge/templates/1`, {
    targetId: "1",
    templateId: targetTemplate,
    action: 1,
    createRemote: true,
    mapAllKeys: true,
    updateAllKeys: true,
    map: [],
    rules: [],
    ...members,
  });
beforeEach(() => relate({}));

/**
 * Sends the result "double" along as a device would, but only if there is a lot: create({ lot: 3
 * }) stores lot 3 and double 6.
 */
async function create(values: Values): Promise<string> {
  const sent = { templateId: originTemplate, data: entries(worked(values)) };
  return (await examples.admin.post("form/", sent)).json.formId;
}
/**
 * The answer holds "forms" with the stored documents, or a single unsaved "form" while the
 * relation has createRemote off. Members may replace formIds too, which is how tests make one
 * document of two.
 */
async function makeFrom(formId: string, members = {}) {
  return (await examples.admin.post("form/merge/", { formIds: [formId], targetId: "1", ...members })).json;
}
/** Leaves documents as an earlier server has made them, which kept nothing beside them. */
const forgetGiven = () => inDatabase("DELETE FROM given");
/**
 * Works on the file beside the server, through a connection of its own. It runs synchronously, so
 * callers need no await, and the change is there for the next request.
 */
function inDatabase(change: string) {
  const database = new Sqlite(join(examples.server.dataFolder, "vexo.db"));
  database.exec(change);
  database.close();
}
/** What was entered or taken over. A result beside it fits it. */
async function valuesOf(formId: string, client = examples.admin): Promise<Values> {
  const { data } = (await client.get(`form/${formId}`)).json;
  // Of several entries with the same key only the last survives here. A test about an open choice
  // between two values has to read the list itself.
  const values = Object.fromEntries(data.map(({ k, v }: { k: string; v: unknown }) => [k, v]));
  // A missing result counts as right. Without a lot both sides are NaN, which toBe takes for
  // equal, so documents such as the size chart pass too. A result typed against the formula, like
  // 5 beside lot 3, fails here and has to be read directly.
  const { double = values.lot * 2, ...entered } = values;
  expect(double).toBe(values.lot * 2);
  return entered;
}
const take = async (formId: string, client = examples.admin) =>
  (await client.get(`form/${formId}/?applyLock=true`)).json;
/**
 * Takes the document afresh, so the edit starts from what has followed so far. Tests about stale
 * copies call take() and send() apart.
 */
async function edit(formId: string, values: Values, client?: TestClient) {
  const taken = await take(formId, client);
  return send(taken, values, client);
}
/**
 * Sends the document whole, as it was taken, with the changed entries in place of those with the
 * same key. An old "taken" therefore brings its old values along. Values can't remove a key: for
 * that the caller shortens taken.data first.
 */
function send(taken: { formId: string; data: { k: string }[] }, values: Values, client = examples.admin) {
  // A "double" among the values wins over the calculated one, which lets the last test send wrong
  // results.
  const changed = worked(values);
  const others = taken.data.filter(({ k }) => !(k in changed));
  return client.put(`form/${taken.formId}`, { ...taken, data: [...others, ...entries(changed)] });
}

test("in a size chart made of several, later samples stand beside its own ones, and their number follows", async () => {
  const chart = { xtype: "measurementtable", key: "c", blockSize: 1, blockSizeAdjust: true };
  const keys = ["c.mp", "c.sizes.name", "c.sizes.measurements._"];
  const { templateId } = (
    await examples.admin.post("template/", {
      name: "Chart",
      published: true,
      pages: [{ xtype: "page", items: [chart] }],
      keyMap: [...keys, "c-sampleCount"].map((key) => ({ key })),
    })
  ).json;
  const map = keys.map((key) => ({ sourceKey: key, targetKey: key, update: true }));
  // Both charts call their row "Chest". Under this key they become one row, which holds the
  // samples of both.
  const rules = [{ operation: 0, primaryKeys: ["c.mp"] }];
  // Leads from the template to itself, under number 2, so relation 1 stays untouched.
  const relation = { targetId: "2", templateId, action: 1, createRemote: true, map, rules };
  await examples.admin.put(`template/${templateId}/merge/templates/2`, relation);

  const samples = (...values: unknown[]) =>
    Object.fromEntries(values.map((value, at) => [`c.0.sizes.0.measurements.${at}._`, value]));
  const measure = async (...values: number[]) => {
    const data = entries({ "c.0.mp": "Chest", "c.0.sizes.0.name": "M", ...samples(...values) });
    return (await examples.admin.post("form/", { templateId, data })).json.formId;
  };
  const formIds = [await measure(1), await measure(2, 3)];
  const order = { formIds, targetId: "2" };
  const [{ formId }] = (await examples.admin.post("form/merge/", order)).json.forms;
  const measured = async () => {
    const values = await valuesOf(formId);
    // Reads six places, more than are ever filled, so a sample that slipped too far back would
    // show. Gaps become "-".
    const all = Array.from({ length: 6 }, (_, at) => values[`c.0.sizes.0.measurements.${at}._`]);
    return [values["c-sampleCount"], ...all.map((value) => value || "-")].join(" ");
  };
  expect(await measured()).toBe("3 1 2 3 - - -");
  // The document's own sample 9 takes the fourth place, right behind the 1, 2 and 3 from the
  // origins.
  await edit(formId, { "c-sampleCount": 4, "c.0.sizes.0.measurements.3._": 9 });
  // The origin's third sample, 4, can't take the place behind its 2 and 3, where the 9 stands. It
  // goes to the fifth, and the number rises from 4 to 5.
  await edit(formIds[1], samples(2, 3, 4));
  expect(await measured()).toBe("5 1 2 3 9 4 -");
  const taken = await take(formIds[1]);
  // Drops the origin's second and third sample, the 3 and the 4. Their places in the document
  // become empty, but the 9 doesn't move up: the number is 4 although three samples are left.
  const isLeft = ({ k }: { k: string }) => !/measurements\.[12]/.test(k);
  await send({ ...taken, data: taken.data.filter(isLeft) }, {});
  expect(await measured()).toBe("4 1 2 - 9 - -");
});

test("documents follow those that they were made from, and lose nothing of their own", async () => {
  const origin = await create({ lot: 1, price: 5, note: "" });
  const [{ formId }] = (await makeFrom(origin)).forms;
  // From here on the price is the document's own, so the origin's 6 must not replace the 9, while
  // lot and note still follow.
  await edit(formId, { price: 9 });
  await edit(origin, { lot: 3, price: 6, note: "Silk" });
  expect(await valuesOf(formId)).toEqual({ lot: 3, price: 9, note: "Silk" });
  expect((await examples.admin.get(`form/${formId}`)).json).toMatchObject({
    title: "Lot 3",
    data: expect.arrayContaining([{ k: "double", v: 6 }]),
  });
  // The lot was 1 until the origin's edit, so the history must still show that value although the
  // document now says 3.
  const [, , change] = (await examples.admin.get(`form/${formId}/history`)).json;
  expect(change).toMatchObject({
    user: "Ingrid Solberg",
    data: expect.arrayContaining([{ k: "lot", v: 1 }]),
  });
});

test("a long document follows its long origin, and what changes while the one is made from the other", async () => {
  // 150,000 characters make the origin long. The key is in no key map, and the values expected
  // below show that it isn't taken over.
  const manual = "turn ".repeat(30_000);
  const origin = await create({ lot: 1, price: 1, manual });
  const taken = await take(origin);
  // The copy is taken beforehand, so only the edit itself races with the making. Lot 2 may arrive
  // with the new document or follow a moment later, hence the poll below.
  const [made] = await Promise.all([makeFrom(origin), send(taken, { lot: 2 })]);
  const [{ formId }] = made.forms;
  await expect.poll(() => valuesOf(formId)).toEqual({ lot: 2, price: 1 });
  await edit(formId, { price: 7 });
  await edit(origin, { lot: 3, price: 2 });
  await expect.poll(() => valuesOf(formId)).toEqual({ lot: 3, price: 7 });
});

test.each([
  [
    "only marked fields",
    { updateAllKeys: false, map: [{ sourceKey: "lot", targetKey: "lot", update: true }] },
    { lot: 2, price: 1 },
  ],
  [
    "nothing that is only copied",
    { updateAllKeys: false, map: [{ sourceKey: "lot", targetKey: "lot" }] },
    { lot: 1, price: 1 },
  ],
  ["nothing while the relation is off", { action: null }, { lot: 1, price: 1 }],
])("they follow %s", async (_, relation, expected) => {
  const origin = await create({ lot: 1, price: 1 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  // The document was made under the defaults, which follow everything. The cases thus show that
  // the relation counts as it is when the origin changes, not as it was at the making.
  await relate(relation);
  await edit(origin, { lot: 2, price: 2 });
  expect(await valuesOf(formId)).toEqual(expected);
});

test("what nobody has changed follows: also a default value, and what the relation didn't follow before", async () => {
  const defaultData = [{ name: "New", data: entries({ note: "open" }) }];
  const check = { ...common, name: "Check", defaultData };
  const { templateId } = (await examples.admin.post("template/", check)).json;
  // Only the lot is followed, but mapAllKeys stays on: the price is still copied once, when the
  // document is made.
  const map = [{ sourceKey: "lot", targetKey: "lot", update: true }];
  await relate({ templateId, updateAllKeys: false, map });
  const origin = await create({ lot: 1, price: 5 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  const [priced] = (await makeFrom(origin, { prefillData: entries({ price: 7 }) })).forms;
  // The price stays 5 in the first document, as the relation doesn't follow it yet. The note is
  // still the template's "open".
  await edit(origin, { lot: 2, price: 9 });
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 5, note: "open" });
  // Now every key follows. The 5 and the "open" were never edited, so 12 and "closed" replace
  // them, although the price missed the 9 in between. The prefilled 7 was given on purpose and
  // stays.
  await relate({ templateId });
  await edit(origin, { price: 12, note: "closed" });
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 12, note: "closed" });
  expect(await valuesOf(priced.formId)).toEqual({ lot: 2, price: 7, note: "closed" });
});

test("what a document has filled in by itself stays, whatever its origin has there", async () => {
  const items = ["lot", "note"].map((key) => ({
    xtype: "textfield",
    key,
    autofill: key === "note" && "email",
  }));
  const check = { name: "Check", published: true, pages: [{ xtype: "page", items }], keyMap };
  const { templateId } = (await examples.admin.post("template/", check)).json;
  await relate({ templateId });
  // The origin has no note yet, so the document fills in the mail address of whoever makes it.
  const origin = await create({ lot: 1 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  for (const [lot, note] of [
    "origin@vexo.example",
    "other@vexo.example",
    "",
    "late@vexo.example",
  ].entries()) {
    // Also when later documents take the place of their origins.
    if (lot === 3) await relate({ templateId, action: Const.MERGE_ACTION_REPLACE });
    // The lot counts from 0 to 3 with the rounds. It proves in each that the edit has arrived,
    // while the note stays through other addresses and an empty one.
    await edit(origin, { lot, note });
    expect(await valuesOf(formId)).toEqual({ lot, note: "admin@vexo.example" });
  }
});

test("whoever has the document open can still send it, with the new values beside the own ones", async () => {
  const origin = await create({ lot: 1, price: 1 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  const taken = await take(formId);
  await edit(origin, { lot: 2, price: 2 });
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 2 });
  await take(formId); // on another device, which gets the new values
  // The old copy still says lot 1. As nobody changed that on the device, it must not undo the 2
  // that followed, while the newly entered 7 wins over the price that came.
  expect((await send(taken, { price: 7 })).status).toBe(200);
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 7 });
});

test("a copy that came twice still brings what is entered in it later, whatever has followed and others have changed", async () => {
  const origin = await create({ lot: 1, price: 1 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  // All three sendings start from this one copy and differ in sentAt, as from a device that never
  // fetched the document again.
  const copy = { ...(await take(formId)), id: "phone" };
  await send({ ...copy, sentAt: 1 }, { price: 7 });
  await edit(origin, { lot: 2 });
  // Repeats the first sending. It still says lot 1 and must not take back the 2.
  await send({ ...copy, sentAt: 2 }, { price: 7 });
  await edit(formId, { note: "Seen" });
  // Only the price is news compared with the sending before. The lot 1 in the copy is no edit, and
  // the note that it lacks is no deletion.
  expect((await send({ ...copy, sentAt: 3 }, { price: 8 })).status).toBe(200);
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 8, note: "Seen" });
});

test("a document that is finished on a device arrives with what has changed meanwhile", async () => {
  await relate({ createRemote: false });
  const origin = await create({ lot: 1, price: 1 });
  // With createRemote off the server answers with a form that exists only on the device until it
  // is posted.
  const { form } = await makeFrom(origin);
  await edit(origin, { lot: 2 });
  // The form still says lot 1, but the origin moved to 2 in the meantime: the server brings it up
  // to date on arrival.
  const { formId } = (await examples.admin.post("form/", form)).json;
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 1 });
  await edit(origin, { lot: 3 });
  expect(await valuesOf(formId)).toEqual({ lot: 3, price: 1 });
  // The same form posted again becomes a second document, which follows nothing: it keeps the lot
  // 1 it was sent with, while the origin went on to 3 and 4.
  const copy = (await examples.admin.post("form/", form)).json;
  await edit(origin, { lot: 4 });
  expect(await valuesOf(copy.formId)).toEqual({ lot: 1, price: 1 });
});

test("a document that was made of two follows the one that is left; what was settled in it is no choice again", async () => {
  await relate({ rules: [{ operation: Const.MERGE_RULES_WRITE_CONFLICT, operationKey: "note" }] });
  // Equal notes leave nothing to choose at first. The conflict begins when one of them becomes
  // "b".
  const [one, other] = [await create({ lot: 1, note: "a" }), await create({ lot: 1, note: "a" })];
  const merge = { formIds: [one, other], targetId: "1" };
  const [{ formId }] = (await examples.admin.post("form/merge/", merge)).json.forms;
  // Lists each entry for the note, since an open choice shows as several entries with one key.
  const notes = async () =>
    (await examples.admin.get(`form/${formId}`)).json.data.flatMap(({ k, v }: Values) =>
      k === "note" ? [v] : [],
    );
  await edit(other, { note: "b" });
  expect(await notes()).toEqual(["a", "b"]);
  // Sending one note removes both entries and settles the choice. The later "c" must not open it
  // again.
  await edit(formId, { note: "a" });
  await edit(other, { note: "c" });
  expect(await valuesOf(formId)).toEqual({ lot: 1, note: "a" });
  // Lot and price then come from the origin that is left, but the settled note stays.
  await examples.admin.delete(`form/${one}`);
  await edit(other, { lot: 5, price: 7 });
  expect(await valuesOf(formId)).toEqual({ lot: 5, note: "a", price: 7 });
});

test("a row that was entered again alike is no news, but still reaches the documents that follow", async () => {
  const { admin } = examples;
  const origin = await create({ lot: 1, "items.0.name": "hat", "items.1.name": "vest" });
  const [{ formId }] = (await makeFrom(origin)).forms;
  const { tagId } = (await admin.post("tag/", { name: "Approved", clearOnEdit: true })).json;
  await admin.put(`form/${formId}/tag/${tagId}`);
  // The tag goes away on an edit and the history grows with one, so both staying the same proves
  // that the document wasn't touched.
  const seen = async () => [
    (await admin.get(`form/${formId}`)).json.tags,
    (await admin.get(`form/${formId}/history`)).json.length,
  ];
  const before = await seen();
  const taken = await take(origin);
  // Works on the taken document itself, which is why "taken" can be sent afterwards without
  // further values.
  const copy = new EditedCopy<Copy>(taken);
  copy.removeRow("items.", 1);
  copy.insertRow("items.", 1);
  copy.set("items.1.name", "vest");
  await send(taken, {});
  expect([before[0], await seen()]).toEqual([[tagId], before]);
  // The row was replaced by a new one with the same content. The document has to know the new row
  // as its origin, or "coat" would not arrive.
  await edit(origin, { "items.1.name": "coat" });
  expect(await valuesOf(formId)).toMatchObject({ "items.0.name": "hat", "items.1.name": "coat" });
});

test("what a rule hides stays in the origin, but documents of an earlier server, which took it along, go on doing so", async () => {
  const origin = await create({ lot: 1, note: "one" });
  const [{ formId }] = (await makeFrom(origin)).forms;
  await edit(origin, { lot: 13, note: "two" });
  // The note "one" that came with the making is gone as well, not just the "two" held back.
  expect(await valuesOf(formId)).toEqual({ lot: 13 });
  await edit(origin, { lot: 1 });
  // Without the record of what was given, the document counts as made by an earlier server, and
  // the hidden "three" comes through.
  forgetGiven();
  await edit(origin, { lot: 13, note: "three" });
  expect(await valuesOf(formId)).toEqual({ lot: 13, note: "three" });
});

test("what an earlier server has made from a row follows it only as long as both say the same", async () => {
  const map = [
    { sourceKey: "items.name", targetKey: "note", update: true },
    { sourceKey: "items.qty", targetKey: "lot", update: true },
  ];
  // Row values go to plain fields here: the name to the note, the quantity to the lot. With
  // mapAllKeys off the origin's own lot 1 stays out, so the documents start with lot 5.
  await relate({ mapAllKeys: false, updateAllKeys: false, pluckKey: "items", map });
  const origin = await create({ lot: 1, "items.0.name": "coat", "items.0.qty": 5 });
  const madeOfRow = async () => (await makeFrom(origin, { pluck: "items.0." })).forms[0].formId;
  const [same, other] = [await madeOfRow(), await madeOfRow()];
  // Now this document says "hat" where the row says "coat". With the record gone, such a
  // difference is all that tells it from the other one, so the new quantity 6 reaches only the
  // document that still agrees.
  await edit(other, { note: "hat" });
  forgetGiven();
  await edit(origin, { "items.0.qty": 6 });
  expect([await valuesOf(same), await valuesOf(other)]).toEqual([
    { lot: 6, note: "coat" },
    { lot: 5, note: "hat" },
  ]);
});

test.each<[what: string, change: (copy: EditedCopy<Copy>) => void, rows: string[]]>([
  ["lacks it", (copy) => copy.removeRow("items.", 0), ["hat 1", "vest 3 ordered"]],
  [
    "lacks it, also where an earlier server has made it",
    (copy) => {
      // Runs after both documents were merged and the remark was noted, so the server has to find
      // out from the values alone which row came from where.
      forgetGiven();
      copy.removeRow("items.", 0);
    },
    ["hat 1", "vest 3 ordered"],
  ],
  ["has another one", (copy) => copy.set("items.0.name", "coat"), ["coat 5", "hat 1", "vest 3 ordered"]],
])(
  "a row of two documents stays one, with what was noted there, when the first %s",
  async (_, change, rows) => {
    // Rows with the same name become one and their quantities add up: vest 5 and vest 3 make one
    // row with 8. Once the first document has no vest any more, 3 is left.
    const sum = { operation: Const.MERGE_RULES_SUM, operationKey: "items.qty", primaryKeys: ["items.name"] };
    await relate({ rules: [sum] });
    const order = (qty: number, others = {}) =>
      create({ lot: 1, "items.0.name": "vest", "items.0.qty": qty, ...others });
    const [one, other] = [await order(5, { "items.1.name": "hat", "items.1.qty": 1 }), await order(3)];
    const [{ formId }] = (await makeFrom(one, { formIds: [one, other] })).forms;
    await edit(formId, { "items.0.remark": "ordered" });
    const rowsNow = async () => {
      const values = await valuesOf(formId);
      const cells = (row: number) => ["name", "qty", "remark"].map((key) => values[`items.${row}.${key}`]);
      // Empty cells and rows drop out and the rest is sorted, so the test doesn't depend on where
      // a row stands.
      const present = [0, 1, 2].map((row) => cells(row).filter(Boolean).join(" "));
      return present.filter(Boolean).sort();
    };
    const taken = await take(one);
    change(new EditedCopy<Copy>(taken));
    await send(taken, {});
    expect(await rowsNow()).toEqual(rows);
    // The remaining vest still belongs to the second document: a new name there changes this row
    // and keeps its remark.
    await edit(other, { "items.0.name": "waistcoat" });
    expect(await rowsNow()).toEqual(rows.map((row) => row.replace("vest", "waistcoat")));
  },
);

test("a document's rows go on by the rules that put them together", async () => {
  const sum = { operation: Const.MERGE_RULES_SUM, operationKey: "items.qty", primaryKeys: ["items.name"] };
  await relate({ rules: [sum] });
  const [one, other] = [
    await create({ lot: 1, "items.0.name": "coat", "items.0.qty": 1 }),
    await create({ lot: 1, "items.0.name": "coat", "items.0.qty": 10 }),
  ];
  const [{ formId }] = (await makeFrom(one, { formIds: [one, other] })).forms;
  // Takes the rule away after the making. The rows must still add up by the one they were made
  // with: 1 + 10 at first, then 4 + 10, then 5 + 10 = 15.
  await relate({ rules: [] });
  await edit(one, { "items.0.qty": 4 });
  await edit(one, { "items.0.qty": 5 });
  expect(await valuesOf(formId)).toEqual({ lot: 1, "items.0.name": "coat", "items.0.qty": 15 });
});

test("what was made from one of several documents that became one stays as it is", async () => {
  const { admin } = examples;
  const [one, other] = [await create({ lot: 1 }), await create({ lot: 2 })];
  const [{ formId }] = (await makeFrom(one)).forms;
  const replacing = {
    targetId: "2",
    templateId: originTemplate,
    action: 8,
    createRemote: true,
    mapAllKeys: true,
  };
  // Relation 2 makes one Order of several and removes those it was made from, as the 404 below
  // shows. It stays on the template, but makeFrom() goes through relation 1 unless told otherwise.
  await admin.put(`template/${originTemplate}/merge/templates/2`, replacing);
  const merged = (await admin.post("form/merge/", { formIds: [one, other], targetId: "2" })).json;
  expect((await admin.get(`form/${one}`)).status).toBe(404);
  await edit(merged.forms[0].formId, { lot: 9 });
  expect(await valuesOf(formId)).toEqual({ lot: 1 });
});

test("a document at a partner, or locked by a tag, follows when it is free again", async () => {
  const { admin, partner } = examples;
  const origin = await create({ lot: 1, price: 1 });
  const [{ tenantId }] = (await admin.get(`template/${targetTemplate}/sync/`)).json;
  // The new document goes to the partner at once. Until it is handed back, the origin's changes
  // wait.
  const [{ formId }] = (await makeFrom(origin, { syncTo: [tenantId] })).forms;
  await edit(origin, { lot: 2, price: 2 });
  expect(await valuesOf(formId)).toEqual({ lot: 1, price: 1 });
  await edit(formId, { price: 8 }, partner);
  expect(await valuesOf(formId)).toEqual({ lot: 1, price: 8 });
  // The partner hands the document back. The waiting lot 2 arrives, but the price 8 that the
  // partner entered stays.
  await partner.put(`form/${formId}/sync/`);
  expect(await valuesOf(formId)).toEqual({ lot: 2, price: 8 });

  const { tagId } = (await admin.post("tag/", { name: "Approved", lockForm: true, authorizeAll: true })).json;
  // Three ways to free a locked document: take the tag off, let the tag no longer lock, or delete
  // the tag.
  const ends = [
    () => admin.delete(`form/${formId}/tag/${tagId}`),
    () => admin.put(`tag/${tagId}`, { lockForm: false }),
    () => admin.delete(`tag/${tagId}`),
  ];
  for (const [index, end] of ends.entries()) {
    // An earlier round may have switched the lock off, so it is set anew. In the first round the
    // origin goes to lot 3, the document stays at 2, and it gets the 3 once the lock has ended.
    await admin.put(`tag/${tagId}`, { lockForm: true });
    await admin.put(`form/${formId}/tag/${tagId}`);
    await edit(origin, { lot: 3 + index });
    expect(await valuesOf(formId)).toEqual({ lot: 2 + index, price: 8 });
    await end();
    await expect.poll(() => valuesOf(formId)).toEqual({ lot: 3 + index, price: 8 });
  }

  const checked = (await admin.post("tag/", { name: "Checked", clearOnEdit: true })).json;
  // This tag doesn't lock but falls off on an edit, and a value that follows counts as one.
  await admin.put(`form/${formId}/tag/${checked.tagId}`);
  await edit(origin, { lot: 6 });
  expect((await admin.get(`form/${formId}`)).json.tags, "nobody has checked the new value").toEqual([]);
});

test("what somebody can't see in the origin doesn't reach them through the document", async () => {
  const { admin, inspector, inspectorRole } = examples;
  const userRoleIds = [inspectorRole.roleId];
  const hidesPrice = { isBlacklist: true, keyRestrictions: [{ key: "price", type: 2 }], userRoleIds };
  const restrict = (templateId: string, tagIds: string[] = []) =>
    admin.put(`template/${templateId}/settings/accessrestrictions`, { ...hidesPrice, tagIds });
  const draft = (await admin.post("tag/", { name: "Draft", authorizeAll: true })).json.tagId;
  // Gives what the admin and then the inspector see in the new document, after the origin's price
  // went from empty to 5.
  const follow = async () => {
    const origin = await create({ lot: 1, price: "" });
    const [{ formId }] = (await makeFrom(origin)).forms;
    // Each document carries the tag, so a restriction bound to it applies from the start.
    await admin.put(`form/${formId}/tag/${draft}`);
    await edit(origin, { lot: 2, price: 5 });
    expect(await valuesOf(origin, inspector)).toEqual({ lot: 2 });
    return [await valuesOf(formId), await valuesOf(formId, inspector)];
  };

  // Only the origin hides the price. The inspector could read it in the new document, so it is
  // held back there for everybody, the admin included, while the lot follows.
  await restrict(originTemplate);
  expect(await follow()).toEqual([
    { lot: 2, price: "" },
    { lot: 2, price: "" },
  ]);
  // With the price hidden in the target too, the 5 may come: the admin sees it and the inspector
  // doesn't.
  await restrict(targetTemplate);
  expect(await follow()).toEqual([{ lot: 2, price: 5 }, { lot: 2 }]);
  await restrict(targetTemplate, [draft]);
  expect(await follow(), "they can take the tag off").toEqual([{ lot: 2, price: "" }, { lot: 2 }]);

  // The price counts in the formula but adds nothing, so the result is still twice the lot and
  // passes the check in valuesOf().
  const calculations = [{ display: "{double}", formula: "{lot} * 2 + {price} * 0" }];
  const calculating = { pages: pages("lot", "price"), keyMap, published: true, calculations };
  const { templateId } = (await admin.post("template/", calculating)).json;
  await restrict(templateId);
  await relate({ templateId });
  expect((await follow())[0], "their device would work with it").toEqual({ lot: 2, price: "" });
});

test("what was held back comes as soon as its readers may see it, and what has come meanwhile follows on", async () => {
  const { admin, inspectorRole } = examples;
  const restrict = (templateId: string, keyRestrictions: object[]) => {
    const userRoleIds = [inspectorRole.roleId];
    const sent = { isBlacklist: true, keyRestrictions, userRoleIds, tagIds: [] };
    return admin.put(`template/${templateId}/settings/accessrestrictions`, sent);
  };
  await restrict(originTemplate, [{ key: "price", type: 2 }]);
  // Clears the restriction that the test before has left on this template. With it the price would
  // not be held back.
  await restrict(targetTemplate, []);
  const origin = await create({ lot: 1, price: 4 });
  const [{ formId }] = (await makeFrom(origin)).forms;
  // The lot returns to 1, its first value, in the second round. It has to follow each time, while
  // the price stays at the 4 from the making.
  for (const lot of [2, 1, 3]) {
    await edit(origin, { lot, price: 5 });
    expect(await valuesOf(formId)).toEqual({ lot, price: 4 });
  }
  await restrict(originTemplate, []);
  const { tagId } = (await admin.post("tag/", { name: "Checked" })).json;
  // The test touches the document once after the restriction is gone, and the price 5 has to be
  // there afterwards. The note then shows that later changes come on top of it.
  await admin.put(`form/${formId}/tag/${tagId}`);
  expect(await valuesOf(formId)).toEqual({ lot: 3, price: 5 });
  await edit(origin, { note: "Silk" });
  expect(await valuesOf(formId)).toEqual({ lot: 3, price: 5, note: "Silk" });
});

test("who may no longer see a document isn't told what has followed since, however often they send it", async () => {
  const { admin, inspector } = examples;
  await relate({ createRemote: false });
  const origin = await create({ lot: 1, price: 1 });
  const { form } = (await inspector.post("form/merge/", { formIds: [origin], targetId: "1" })).json;
  // The fixed id and sentAt make the second posting an exact repetition of the first.
  const sent = { ...form, id: crypto.randomUUID(), sentAt: 1 };
  const { formId } = (await inspector.post("form/", sent)).json;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const path = `users/${users.find(({ email }) => email === "inspector@vexo.example")?.userId}`;
  // Without the role the inspector may no longer see the document, which then gets the price 4711.
  await admin.put(path, { create: "All", userRoleIds: [] });
  await edit(origin, { price: 4711 });
  expect((await valuesOf(formId)).price).toBe(4711);
  const { status, json } = await inspector.post("form/", sent);
  // The repetition succeeds but is answered with the data that was sent, so the 4711 doesn't get
  // out.
  expect([status, json.data]).toEqual([200, form.data]);
  // Gives the inspector the role back, as the examples are shared with the tests that come after.
  await admin.put(path, { create: null, userRoleIds: [examples.inspectorRole.roleId] });
});

test("once the server runs again, whoever has waited follows; a result that an earlier one has taken back comes right, and a typed one stays", async () => {
  const [wrong] = (await makeFrom(await create({ lot: 1 }))).forms;
  const [typed] = (await makeFrom(await create({ lot: 1 }))).forms;
  // 2 is the result for the former lot 1, so it counts as taken back and has to become right. The
  // 5 below fits neither lot and counts as typed.
  await edit(wrong.formId, { lot: 3, double: 2 });
  await edit(typed.formId, { lot: 3, double: 5 });
  const { templateId } = (
    await examples.admin.post("template/", {
      ...common,
      name: "Graded",
      keyMap: [...keyMap, ...["grade", "grade-display"].map((key) => ({ key, type: "string" }))],
      calculations: [...calculations, { display: "{grade}", formula: "{lot} > 9 ? 'A' : 'B'" }],
    })
  ).json;
  await relate({ templateId });
  const [graded] = (await makeFrom(await create({ lot: 1, grade: "B" }))).forms;
  await edit(graded.formId, { lot: 3, grade: "B" });
  await relate({});
  const origin = await create({ lot: 1 });
  // With thirty documents some may still be waiting when the server stops right after the edit.
  // Those have to get lot 2 from the next start.
  const made = await Promise.all(Array.from({ length: 30 }, () => makeFrom(origin)));
  const followers = made.map(({ forms: [{ formId }] }) => formId);
  await edit(origin, { lot: 2 });
  await examples.server.stop();
  // Marks the data as left by an earlier server. This happens between stop and start, while no
  // server has the file in use.
  inDatabase("PRAGMA user_version = 8");

  const server = await startTestServer(examples.server.dataFolder);
  onTestFinished(() => server.stop());
  // The examples' clients belong to the stopped server, so the reads below need a client for the
  // new address.
  const admin = await TestClient.signedIn(server.address);
  const lots = () => Promise.all(followers.map(async (formId) => (await valuesOf(formId, admin)).lot));
  await expect.poll(lots).toEqual(followers.map(() => 2));
  expect(await valuesOf(wrong.formId, admin)).toEqual({ lot: 3 });
  // Only an open page could choose it anew.
  expect(await valuesOf(graded.formId, admin)).toEqual({ lot: 3, grade: "B" });
  // valuesOf() would refuse the 5 beside lot 3, as it expects 6.
  expect((await admin.get(`form/${typed.formId}`)).json.data).toContainEqual({ k: "double", v: 5 });
});
