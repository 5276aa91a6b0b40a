/*
 * Tests that a document made from another one keeps following the rows of its origin. beforeAll
 * stores the templates Order and Check with the same rows and relates them; the tests then edit
 * documents of both through the server, as users would. The random rounds read both documents back
 * with rowsOf after a step and, where the order was edited, compare the check with what following
 * works out from the earlier states. A value begins with the name of the row it was entered for,
 * so one that lands in a wrong row is noticed.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { type Random, randomFrom } from "../../src/base/testing/randomFrom.ts";
import { attach } from "../testing/attach.ts";
import { type Copy, EditedCopy } from "../testing/EditedCopy.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

/** What stands in the rows of an order, or of the check that is made from it, by the rows' names. */
type Rows = Record<string, Record<string, unknown>>;

const columns = ["name", "qty", "photo", "result"];
let examples: Examples;
let orderId: string;
let relation: object;

beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  const keyMap = columns.map((column) => {
    return { key: `rows.${column}`, type: column === "photo" ? "file" : "string" };
  });
  // Inside the panel a field's key goes without the panel's own: rows.qty becomes qty.
  const items = keyMap.map(({ key, type }) => {
    return { xtype: type === "file" ? "photofield" : "textfield", key: key.slice("rows.".length) };
  });
  // Added only after items was derived from keyMap, so that lot stands on the page and not in the
  // rows.
  keyMap.push({ key: "lot", type: "string" });
  const pages = [
    {
      xtype: "page",
      items: [
        { xtype: "textfield", key: "lot" },
        { xtype: "dynamicpanel", key: "rows", items },
      ],
    },
  ];
  const add = async (name: string) =>
    (await admin.post("template/", { name, pages, keyMap, published: true })).json.templateId;
  orderId = await add("Order");
  // Kept outside the hook because a later test spreads it into a second relation and overrides
  // parts of it.
  relation = {
    templateId: await add("Check"),
    action: 1,
    mapAllKeys: true,
    updateAllKeys: true,
    map: [],
    rules: [],
  };
  await admin.put(`template/${orderId}/merge/templates/1`, { targetId: "1", ...relation });
});
afterAll(() => examples.server.end());

test.each(Array.from({ length: 8 }, (_, round) => round + 1))(
  "a document follows the rows of its origin, each beside what was entered for it (round %i)",
  async (seed) => {
    // The seed comes from the round's number, so a round that fails makes the same choices when it
    // is run again.
    const random = randomFrom(seed * 7919);
    const { admin } = examples;
    // Zero to four rows, so some rounds may start with an empty order.
    const names = ["A", "B", "C", "D"].slice(0, random(5));
    const data = names.flatMap((name, row) => [
      { k: `rows.${row}.name`, v: name },
      { k: `rows.${row}.qty`, v: `${name}:1` },
    ]);
    const order = `form/${(await admin.post("form/", { templateId: orderId, data })).json.formId}`;
    const { form } = (await admin.post("form/merge/", { formIds: [order.slice(5)], targetId: "1" })).json;
    // So do documents look that were made before rows had names.
    if (seed % 2) delete form.rowNames;
    // The merge has only returned the form here; it becomes a document when the test posts it.
    const check = `form/${(await admin.post("form/", form)).json.formId}`;

    const log: string[] = [];
    let ordered = await rowsOf(order);
    let checked = await rowsOf(check);
    expect(checked).toEqual(ordered);
    for (let step = 0; step < 25; step++) {
      const isOrder = random(2) === 0;
      const done = await edit(isOrder ? order : check, random, { unique: `${step}`, isOrder });
      log.push(`${isOrder ? "order" : "check"}: ${done}`);
      const next = await rowsOf(order);
      const present = await rowsOf(check);
      // Only an edit of the order has to show in the check. What was edited in the check itself
      // simply becomes the state from which the next comparison starts.
      if (isOrder) expect(present, log.join("\n")).toEqual(following(checked, ordered, next));
      [ordered, checked] = [next, present];
    }
  },
);

test("a row of a document's own is never taken for one of its origin", async () => {
  const { admin } = examples;
  // Both documents start without rows, so the first row of each is made independently of the
  // other.
  const { formId } = (await admin.post("form/", { templateId: orderId, data: [] })).json;
  const { form } = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json;
  const check = (await admin.post("form/", form)).json.formId;
  const change = async (id: string, work: (copy: EditedCopy<Copy>) => void) => {
    // EditedCopy writes into json itself, which is why json can be sent back as it is.
    const { json } = await admin.get(`form/${id}?applyLock=true`);
    work(new EditedCopy<Copy>(json));
    expect((await admin.put(`form/${id}`, json)).status).toBe(200);
  };
  await change(check, (copy) => copy.set("rows.0.name", "own"));
  await change(formId, (copy) => {
    copy.insertRow("rows.", 0);
    copy.set("rows.0.name", "theirs");
  });
  // The order's new row has come in above the check's own, so row 0 is now "theirs". The later qty
  // of 9 must neither bring that row back nor land in "own", which has moved up to row 0.
  await change(check, (copy) => copy.removeRow("rows.", 0));
  await change(formId, (copy) => copy.set("rows.0.qty", "9"));
  expect((await admin.get(`form/${check}`)).json.data).toEqual([{ k: "rows.0.name", v: "own" }]);
});

test("a document is made from the row that the user has seen, and follows it wherever it goes", async () => {
  const { admin } = examples;
  const targetId = "2";
  await admin.put(`template/${orderId}/merge/templates/2`, {
    ...relation,
    ...{ targetId, pluckKey: "rows", createRemote: true, mapAllKeys: false },
    map: [{ sourceKey: "rows.qty", targetKey: "lot", update: true }],
  });
  const names = ["Coat", "Hat", "Scarf"];
  const data = names.map((v, row) => ({ k: `rows.${row}.qty`, v }));
  const { formId } = (await admin.post("form/", { templateId: orderId, data })).json;
  const edit = async (change: (copy: EditedCopy<Copy>) => void) => {
    const { json } = await admin.get(`form/${formId}?applyLock=true`);
    change(new EditedCopy<Copy>(json));
    expect((await admin.put(`form/${formId}`, json)).status).toBe(200);
  };
  // The position stays at rows.1. in both calls while the row's name varies, so the answers show
  // that the name decides.
  const make = (row: string) =>
    admin.post("form/merge/", { formIds: [formId], targetId, pluck: "rows.1.", row });

  // Without Coat, Hat stands at 0 and Scarf at 1. The name #1 still means Hat, whereas the
  // position sent with it would now give Scarf.
  await edit((copy) => copy.removeRow("rows.", 0));
  const { forms } = (await make("rows.#1.")).json;
  const lot = async () => (await admin.get(`form/${forms[0].formId}`)).json.data;
  expect(await lot()).toEqual([{ k: "lot", v: "Hat" }]);
  // Hat moves from 0 to 1 and is renamed there; the lot made from it has to change to Cap although
  // the row stands elsewhere.
  await edit((copy) => {
    copy.moveRow("rows.", 0, 1);
    copy.set("rows.1.qty", "Cap");
  });
  expect(await lot()).toEqual([{ k: "lot", v: "Cap" }]);
  // #0 was Coat's row, which is gone, so the request is refused instead of taking the row that now
  // stands in its place.
  expect(await make("rows.#0.")).toMatchObject({
    status: 409,
    json: { message: expect.stringContaining("removed") },
  });
});

/** What a user does between taking a document and sending it. Each value says which row it was entered for. */
async function edit(path: string, random: Random, { unique, isOrder }: { unique: string; isOrder: boolean }) {
  const { admin } = examples;
  const { json } = await admin.get(`${path}?applyLock=true`);
  const copy = new EditedCopy<Copy>(json);
  const done: string[] = [];
  // Chosen before the edits, while the rows of the copy still stand as they do in the stored
  // document that gets the attachment. The "|| 1" keeps the range above zero when there are no
  // rows.
  const attached = random(copy.countRows("rows.") || 1);
  const nameOf = (row: number) => copy.content.data.find(({ k }) => k === `rows.${row}.name`)?.v;
  if (!isOrder && nameOf(attached))
    await attach(admin, `${path}/attach/?key=rows.${attached}.result`, [`${nameOf(attached)}.svg`]);
  // One to three edits, as the loop also runs for 0.
  for (let edits = random(3); edits >= 0; edits--) {
    const count = copy.countRows("rows.");
    const [at, to] = [random(count || 1), random(count || 1)];
    const row = `rows.${at}.`;
    const name = nameOf(at);
    // Without rows the only thing to do is to insert one. An order draws from 0 to 4 and so never
    // enters a result, which is left to the check.
    const kind = count ? random(isOrder ? 5 : 6) : 0;
    if (kind === 0) {
      // Step and edit make the name unique, and the letter tells who added the row: o3-1 comes
      // from the order in step 3. following relies on names that never come twice.
      const added = `${isOrder ? "o" : "c"}${unique}-${edits}`;
      copy.insertRow("rows.", at);
      copy.set(`${row}name`, added);
      copy.set(`${row}qty`, `${added}:1`);
    } else if (kind === 1) copy.removeRow("rows.", at);
    else if (kind === 2) copy.moveRow("rows.", at, to);
    else if (kind === 3) copy.set(`${row}qty`, `${name}:${unique}`);
    else if (kind === 4) {
      // The old photo of the row is taken out first, so that a row has one at most.
      const others = copy.content.files.filter(({ key }) => key !== `${row}photo`);
      copy.content.files = [...others, { key: `${row}photo`, fileId: `${name}:${unique}` }];
    } else copy.set(`${row}result`, `${name}:${unique}`);
    done.push(`${kind} ${at} ${to}`);
  }
  expect((await admin.put(path, json)).status).toBe(200);
  return done.join(", ");
}

async function rowsOf(path: string): Promise<Rows> {
  const { data, files, attachments } = (await examples.admin.get(path)).json;
  const cells: [key: string, value: unknown][] = [
    ...data.map(({ k, v }: { k: string; v: unknown }) => [k, v]),
    ...files.map(({ key, fileId }: { key: string; fileId: string }) => [key, fileId]),
  ];
  // Filled by position, so a row without any cell leaves a gap, which is skipped when the rows are
  // named.
  const rows: Rows[string][] = [];
  for (const [key, value] of cells) {
    const [, row, column] = key.split(".");
    rows[Number(row)] = { ...rows[Number(row)], [column]: value };
  }
  // An attachment is called after the row it was made for, so its name has to match the row where
  // its key points now.
  for (const { name, keys } of attachments)
    for (const key of keys.filter(isInRow)) expect(`${rows[key.split(".")[1]]?.name}.svg`, key).toBe(name);
  // Keyed by name, the rows lose their positions: a move alone makes no difference to the
  // comparison, only values that strayed do.
  const named: Rows = Object.fromEntries(rows.flatMap((row) => (row ? [[row.name, row]] : [])));
  // A missing photo or result is stood in for by qty and passes; qty itself has to be there in
  // every named row.
  for (const [name, { qty, photo = qty, result = qty }] of Object.entries(named))
    for (const value of [qty, photo, result]) expect(value).toMatch(new RegExp(`^${name}:`));
  return named;
}

/** What becomes of a check when its order changes: what was changed in the check stays, and so does what was removed. */
function following(check: Rows, before: Rows, after: Rows): Rows {
  const rows: Rows = {};
  // A name that was only in the old order is not visited, as neither side has it any more.
  for (const name of new Set([...Object.keys(check), ...Object.keys(after)])) {
    const [own, old, next] = [check[name], before[name], after[name]];
    if (!own && old) continue; // removed in the check
    if (!own) rows[name] = next;
    else if (!old) rows[name] = own;
    else {
      // A row that the order has dropped goes from the check too, unless something in it was
      // changed there.
      const isOwn = columns.some((column) => own[column] !== old[column]);
      if (!next && !isOwn) continue;
      const cells = columns.map((column) => {
        // With qty A:1 on both sides and a result A:3 entered in the check, an order that changes
        // qty to A:7 gives a row with qty A:7 and result A:3.
        const value = own[column] === old[column] && next ? next[column] : own[column];
        return [column, value];
      });
      rows[name] = Object.fromEntries(cells.filter(([, value]) => value !== undefined));
    }
  }
  return rows;
}
