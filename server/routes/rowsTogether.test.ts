/*
 * Tests an order and the check that follows it while two people edit each of them. Four devices
 * take copies, change them and send them at random, and files are attached to the stored documents
 * in between. Two maps go along: state holds the cells that each document last had, and edits
 * counts the copies it has accepted. From these, joined foretells what a sending leaves behind or
 * that it is refused, and a second call foretells how the check follows an order. cellsOf keys
 * cells by row id, so rows may move freely.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { countAdded } from "../../src/base/entries/rowNames.ts";
import { type Random, randomFrom } from "../../src/base/testing/randomFrom.ts";
import { attach } from "../testing/attach.ts";
import { type Copy, EditedCopy } from "../testing/EditedCopy.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

/** What stands in a document's rows, by their ids: "A/x". Each value begins with the id of the row that it was entered for. */
type Cells = ReadonlyMap<string, string>;

interface Device {
  client: TestClient;
  path: string;
  /**
   * Unset while the device has no copy; the next step that picks the device then takes one.
   */
  copy?: Copy;
  /**
   * The document's cells when the copy was taken, from which one can tell what either side has
   * changed since.
   */
  before: Cells;
  /** How many edits the document had when the device took it. */
  seen: number;
}

let examples: Examples;
let orderId: string;

beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  // The fields have bare keys because they stand inside the panel; keyMap gives the same ones with
  // rows. in front.
  const items = ["id", "x", "y", "photo"].map((key) => ({
    xtype: key === "photo" ? "photofield" : "textfield",
    key,
  }));
  const keyMap = items.map(({ key, xtype }) => ({
    key: `rows.${key}`,
    type: xtype === "photofield" ? "file" : "string",
  }));
  const pages = [{ xtype: "page", items: [{ xtype: "dynamicpanel", key: "rows", items }] }];
  const add = async (name: string) =>
    (await admin.post("template/", { name, pages, keyMap, published: true })).json.templateId;
  orderId = await add("Order");
  const targets = { targetId: "1", templateId: await add("Check") };
  // With createRemote the merge stores the check by itself, so the test finds its formId in the
  // answer.
  const follows = { createRemote: true, mapAllKeys: true, updateAllKeys: true, map: [], rules: [] };
  await admin.put(`template/${orderId}/merge/templates/1`, { ...targets, ...follows, action: 1 });
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const inspector = users.find(({ email }) => email === "inspector@vexo.example");
  // The inspector has to open and change documents that the admin has made, so the right to view
  // and edit all of them is given first.
  await admin.put(`users/${inspector?.userId}`, { view: "All", edit: "All" });
});
afterAll(() => examples.server.end());

test.each(Array.from({ length: 8 }, (_, round) => round + 1))(
  "two people on an order and two on the check that follows it find each value in its row (round %i)",
  async (seed) => {
    const random = randomFrom(seed * 104729);
    const { admin, inspector } = examples;
    const data = ["A", "B", "C"].flatMap((id, row) => [
      { k: `rows.${row}.id`, v: id },
      { k: `rows.${row}.x`, v: `${id}:0` },
    ]);
    // Long documents are stored in another way.
    if (seed % 2) data.push({ k: "rows.0.y", v: `A:${"x".repeat(21_000)}` });
    const { formId } = (await admin.post("form/", { templateId: orderId, data })).json;
    const made = (await admin.post("form/merge/", { formIds: [formId], targetId: "1" })).json;
    const [order, check] = [formId, made.forms[0].formId].map((id) => `form/${id}`);
    // Advanced only after a sending that was accepted, so it is what the next one is measured
    // against.
    const state = new Map([
      [order, await cellsAt(order)],
      [check, await cellsAt(check)],
    ]);
    const edits = new Map([
      [order, 0],
      [check, 0],
    ]);
    // Devices 0 and 1 are the admin and the inspector on the order, 2 and 3 the same two on the
    // check. The log names them by these numbers.
    const devices = [order, check].flatMap((path) =>
      [admin, inspector].map((client): Device => ({ client, path, before: new Map(), seen: 0 })),
    );
    const log: string[] = [];
    for (let step = 0; step < 30; step++) {
      const at = random(devices.length);
      const device = devices[at];
      const { client, path } = device;
      if (!device.copy) {
        // Removes the lock of whoever took the document before, as several copies have to be out
        // at the same time.
        await admin.delete(`${path}/lock`);
        const { json } = await client.get(`${path}?applyLock=true`);
        const taken = {
          copy: { ...json, id: `${seed}-${step}` },
          before: cellsOf(json),
          seen: edits.get(path),
        };
        Object.assign(device, taken);
      }
      const copy = device.copy!;
      for (let changes = random(3); changes >= 0; changes--)
        log.push(`${at}: ${change(new EditedCopy(copy), random, `${step}_${changes}_${at}`)}`);
      // This goes straight to the stored document, past all copies that are out. It needs no entry
      // in state, because cellsOf checks attachments but doesn't return them.
      if (random(3) === 0) log.push(`attached to ${await attachToRow(path, random)}`);
      if (random(2)) continue;

      const own = cellsOf(copy);
      const present = state.get(path)!;
      // The last argument asks whether a colleague's copy was accepted since this one was taken. A
      // check that has merely followed its order meanwhile has the same count, so it isn't treated
      // as shared.
      const expected = joined(device.before, own, present, edits.get(path) !== device.seen);
      await admin.delete(`${path}/lock`);
      const { status } = await client.put(path, { ...copy, sentAt: step });
      log.push(`${at} sends: ${status}`);
      const told = log.slice(-20).join("\n");
      // No expected state means that two people have entered different things in one cell, which
      // has to be refused.
      expect(status, told).toBe(expected ? 200 : 409);
      const stored = await cellsAt(path);
      // After a refusal the document must be just as it was before.
      expect(sorted(stored), told).toEqual(sorted(expected ?? present));
      // The copy is dropped whether it was accepted or not, so no device goes on with an outdated
      // one.
      device.copy = undefined;
      if (!expected) continue;
      edits.set(path, edits.get(path)! + 1);
      state.set(path, stored);
      // Nothing is expected to flow back from a check to its order, whose state stays as it is.
      if (path === check) continue;
      const followed = await cellsAt(check);
      // The order's old and new cells take the places of before and present, and the check's cells
      // that of own. Without sharing, joined always gives a result, hence the "!".
      expect(sorted(followed), told).toEqual(sorted(joined(present, state.get(check)!, stored, false)!));
      state.set(check, followed);
    }
  },
);

/** What a user does to a copy, with what is new named after the row that it is entered for. */
function change(copy: EditedCopy<Copy>, random: Random, unique: string): string {
  const { content } = copy;
  const count = copy.countRows("rows.");
  const [at, to] = [random(count || 1), random(count || 1)];
  const id = content.data.find(({ k }) => k === `rows.${at}.id`)?.v;
  // No id at this position means that there are no rows, so one is added. Otherwise 3 enters x, 4
  // enters y and 5 replaces the photo.
  const kind = id === undefined ? 0 : random(6);
  if (kind === 0) {
    // A new row gets nothing but its id, which step, change and device make unique: N12_0_3 is
    // from device 3 in step 12.
    copy.insertRow("rows.", at);
    copy.set(`rows.${at}.id`, `N${unique}`);
  } else if (kind === 1) copy.removeRow("rows.", at);
  else if (kind === 2) copy.moveRow("rows.", at, to);
  else if (kind === 5) {
    const key = `rows.${at}.photo`;
    const others = content.files.filter((file) => file.key !== key);
    content.files = [...others, { key, fileId: `${id}:${unique}` }];
  } else copy.set(`rows.${at}.${kind === 3 ? "x" : "y"}`, `${id}:${unique}`);
  return `${["adds", "removes", "moves", "x", "y", "photo"][kind]} ${at} ${to}`;
}

/** Attaches a file to a row of a stored document, and calls it after the row. */
async function attachToRow(path: string, random: Random): Promise<string | undefined> {
  // Read afresh, since a row may stand elsewhere in the stored document than in the copies.
  const { data }: Copy = (await examples.admin.get(path)).json;
  const ids = data.filter(({ k }) => k.endsWith(".id"));
  const id = ids[random(ids.length || 1)];
  if (!id) return undefined;
  // The attachment goes to column y of the row whose id was drawn: rows.2.id becomes rows.2.y.
  await attach(examples.admin, `${path}/attach/?key=${id.k.replace(/id$/, "y")}`, [`${id.v}.svg`]);
  return String(id.v);
}

async function cellsAt(path: string): Promise<Cells> {
  return cellsOf((await examples.admin.get(path)).json);
}

/** Fails where a value or an attachment isn't in the row that it was entered for. */
function cellsOf({ data, files, attachments = [] }: Copy): Cells {
  // Photos count as cells like any other, with the file's id as their value.
  const values = new Map([
    ...data.map(({ k, v }) => [k, String(v)] as const),
    ...files.map(({ key, fileId }) => [key, fileId] as const),
  ]);
  // Replaces the last part of a key: for rows.1.x it looks up rows.1.id. In a row without an id
  // this finds nothing, and the check of its values fails.
  const idAt = (key: string) => values.get(key.replace(/[^.]+$/, "id"));
  for (const [key, value] of values) expect(value.split(":")[0], key).toBe(idAt(key));
  for (const { keys = [], name } of attachments as { keys?: string[]; name?: string }[])
    for (const key of keys.filter(isInRow)) expect(name, key).toBe(`${idAt(key)}.svg`);
  // With B as the id of row 1, rows.1.x becomes B/x.
  return new Map(Array.from(values, ([key, value]) => [`${idAt(key)}/${key.split(".")[2]}`, value]));
}

/**
 * What becomes of three states, row by row and cell by cell; nothing where somebody has to be asked.
 * @param isShared whether two people have edited one document, not an origin and what follows it
 */
function joined(before: Cells, own: Cells, present: Cells, isShared: boolean): Cells | undefined {
  const rowOf = (cell: string) => cell.slice(0, cell.indexOf("/"));
  const [had, has, others] = [before, own, present].map((cells) => new Set([...cells.keys()].map(rowOf)));
  const result = new Map<string, string>();
  for (const cell of new Set([...before.keys(), ...own.keys(), ...present.keys()])) {
    const row = rowOf(cell);
    const [was, here, there] = [before, own, present].map((cells) => cells.get(cell));
    // A cell that is unchanged here follows the other side. If both have changed it, the value
    // from here stands unless the document is shared: A:0 that became A:1 in the check and A:2 in
    // the order stays A:1.
    let value = here === was ? there : here;
    if (had.has(row) && has.has(row) !== others.has(row)) {
      // One has removed the row: it stays where the other has changed it.
      const left = has.has(row) ? own : present;
      const isChanged = [...left].some(([key, each]) => rowOf(key) === row && before.get(key) !== each);
      // A row that was removed here comes back only if a colleague has changed it in the same
      // document. A check that has dropped a row stays without it, whatever the order does to that
      // row.
      value = isChanged && (has.has(row) || isShared) ? left.get(cell) : undefined;
    } else if (isShared && here !== was && there !== was && here !== there) {
      // Different photos are no reason to refuse. The one being sent wins, and if the sender has
      // none, the colleague's stays.
      if (!cell.endsWith("/photo")) return undefined;
      value = here ?? there; // the last photo counts
    }
    if (value !== undefined) result.set(cell, value);
  }
  return result;
}

/**
 * Sorting makes the comparison independent of the order of rows, and the lines can be read in a
 * failure.
 */
function sorted(cells: Cells): string[] {
  return Array.from(cells, (cell) => cell.join(" = ")).sort();
}

test("rows that only show what their template proposes stay through colleagues' edits, are found, and go on to other documents", async () => {
  const { admin, inspector } = examples;
  const samples = { xtype: "dynamicpanel", key: "samples", toolbar: true };
  const verdict = { xtype: "textfield", key: "verdict", value: "As it should be" };
  const pages = [{ xtype: "page", items: [{ ...samples, items: [verdict] }] }];
  const keyMap = ["lot", "note", "samples.verdict"].map((key) => ({ key, type: "string" }));
  const template = { name: "Samples", pages, keyMap, published: true };
  const { templateId } = (await admin.post("template/", template)).json;
  const copies = { targetId: "2", templateId, createRemote: true, mapAllKeys: true, map: [], rules: [] };
  // The template is its own target, so the new document has the same fields as the one it is made
  // from.
  await admin.put(`template/${templateId}/merge/templates/2`, { ...copies, action: 4 });

  // No cell of samples is sent: its rows are known from rowNames alone, and what they show comes
  // from the template.
  const data = [{ k: "lot", v: "7" }];
  const rowNames = { samples: ["#0", "~a#1", "~a#2", "a#3"] };
  const { formId } = (await admin.post("form/", { templateId, data, rowNames })).json;
  const path = `form/${formId}`;
  const taken = (await admin.get(path)).json;
  // Both edits start from the same answer, so the second is sent without knowledge of the first.
  const edit = (client: TestClient, id: string, key: string, names = taken.rowNames) =>
    client.put(path, { ...taken, id, data: [...data, { k: key, v: "x" }], rowNames: names });
  await edit(inspector, "phone", "note");
  // The office has dropped ~a#1 and added b#1, while the phone has sent the names as they were.
  const fewer = { samples: ["#0", "~a#2", "a#3", "b#1"] };
  await edit(admin, "office", "lot", fewer);
  // Searches for the proposed text, which nobody has entered in the document.
  const shown = async () =>
    (await admin.get(`form/?template=${templateId}&fieldValues=samples.verdict:As it should be`)).json.forms;
  expect(countAdded((await admin.get(path)).json.rowNames.samples)).toBe(2);
  expect(await shown()).toHaveLength(1);

  const made = (await admin.post("form/merge/", { formIds: [formId], targetId: "2" })).json.forms[0];
  // In the document made from it the proposed text is written out as data, once for each of the
  // two rows.
  const verdicts = made.data.filter(({ k }: { k: string }) => k.startsWith("samples"));
  expect(verdicts).toEqual([0, 1].map((row) => ({ k: `samples.${row}.verdict`, v: verdict.value })));
});
