/*
 * Checks what becomes of values whose fields have been taken out of a template: people from whom
 * they were hidden still mustn't find them, and saving, syncing or merging a document mustn't lose
 * them. A test typically creates a template with `redesign`, fills a document, calls `become` with
 * other pages, and compares what the admin gets with what the inspector or the partner gets. All
 * tests share one server and its users, so each makes its own templates and documents. The last
 * one plays random edits on three devices and checks after every accepted save that hidden values
 * are still in the rows they came from.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Const } from "../../src/base/reference/Const.ts";
import { type Random, randomFrom } from "../../src/base/testing/randomFrom.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { type Copy as Content, EditedCopy } from "../testing/EditedCopy.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const inspector = users.find(({ email }) => email === "inspector@vexo.example");
  // With these rights the inspector may view, edit and delete documents in general, so that what
  // stays hidden in the tests is due to the template's restrictions.
  await admin.put(`users/${inspector?.userId}`, { view: "All", edit: "All", delete: "All" });
});
afterAll(() => examples.server.end());

/**
 * An `itemId` is derived from the key, `a` giving `_a`, while a page takes the one it is given.
 * The restrictions below name pages and boxes by `itemId` but fields and parts by key, so the two
 * must not be mixed up.
 */
const field = (key: string, xtype = "textfield") => ({ xtype, itemId: `_${key}`, key });
const page = (itemId: string, ...items: object[]) => ({ xtype: "page", itemId, items });
/**
 * A repeated part: its values are stored per row, field `a` of the first row of `rows` as
 * `rows.0.a`.
 */
const panel = (key: string, ...items: object[]) => ({ xtype: "dynamicpanel", itemId: `_${key}`, key, items });

/** A template of which a designer has changed the pages since a document was made. */
async function redesign(pages: object[], restriction: object, more: object = {}) {
  const { admin, inspectorRole } = examples;
  // The restriction is bound to the inspector's role, so the admin can serve as the one who sees
  // everything. `restriction` is spread last and can therefore replace the defaults.
  const accessRestriction = { isBlacklist: true, userRoleIds: [inspectorRole.roleId], ...restriction };
  const { templateId } = (
    await admin.post("template/", { ...more, published: true, pages, accessRestriction })
  ).json;
  return {
    templateId,
    async become(pages: object[]) {
      // The template is sent back with nothing but its pages changed, so its restrictions go on
      // naming fields that no longer exist. The status is checked because a refused change would
      // leave the old fields in place, and the tests would then check ordinary hiding.
      const template = (await admin.get(`template/${templateId}`)).json;
      expect((await admin.put(`template/${templateId}`, { ...template, pages })).status).toBe(200);
    },
  };
}

const shown = page("_p", field("a"));
const rows = panel("rows", field("a"));
const byName = (key: string) => ({ keyRestrictions: [{ key, type: 2 }] });
const byPage = { keys: ["_q"] };
const byLock = { keys: ["rows"], ...byName("rows") };
/**
 * Names just `x`, so `rows.s` is hidden through the default, without being mentioned anywhere.
 */
const byDefault = { ...byName("x"), defaultKeyRestrictionType: 2 };

// Each case gives its title, the key of the hidden value, the restriction, and what the second
// page holds before and after the change. `undefined` at the end means that the whole page goes.
test.each([
  ["a column", "rows.0.s", byName("rows.s"), panel("rows", field("a"), field("s")), rows],
  ["a column of a hidden part", "rows.0.s", byName("rows"), panel("rows", field("a"), field("s")), rows],
  ["a column of a locked part", "rows.0.s", byLock, panel("rows", field("a"), field("s")), rows],
  ["a column where the rest is hidden", "rows.0.s", byDefault, panel("rows", field("a"), field("s")), rows],
  [
    "a column's total",
    "t-s-sum",
    byName("t.s"),
    { ...field("t", "table"), columns: [field("s")] },
    field("t", "table"),
  ],
  ["a repeated part", "rows.0.s", byName("rows.s"), panel("rows", field("s")), field("b")],
  ["a field of a hidden page", "s", byPage, field("s"), field("b")],
  ["a hidden page", "s", byPage, field("s"), undefined],
  ["a part of a hidden page", "rows.0.s", byPage, panel("rows", field("s")), undefined],
  ["a box", "s", byName("_box"), { xtype: "panel", itemId: "_box", items: [field("s")] }, field("b")],
  ["a field of several choices", "s.0._", byName("s"), field("s", "vexo-tagfield"), field("b")],
  ["nothing", "s.0._", byName("s"), field("s", "vexo-tagfield"), field("s", "vexo-tagfield")],
])(
  "what was hidden stays hidden, and stored, after %s was taken out",
  async (_, key, restriction, before, after) => {
    const { admin, inspector } = examples;
    const { templateId, become } = await redesign([shown, page("_q", before)], restriction);
    // The template's id makes the secret unique, so a search for it can't hit the document of
    // another case.
    const secret = `secret${templateId}`;
    const value = { k: key, v: secret };
    const { formId } = (await admin.post("form/", { templateId, data: [{ k: "a", v: "b" }, value] })).json;
    await become(after ? [shown, page("_q", after)] : [shown]);

    const readBy = async (client: TestClient) => {
      const filter = `fieldValues=${removeKeyIndices(key)}:${secret}`;
      const paths = [`form/${formId}`, `form/${formId}/history`, `form/?search=${secret}`, `form/?${filter}`];
      const answers = await Promise.all(paths.map((path) => client.get(path)));
      // The two lists give the value away as soon as they find the document, even if they don't
      // show it; the document and its history do so when their text contains it.
      return answers.map(({ text, json }) => (json.forms ? json.total === 1 : text.includes(secret)));
    };
    // The admin's four hits prove that these paths do lead to the value. Without them, the
    // inspector's four misses could come from a wrong path or filter.
    expect([await readBy(inspector), await readBy(admin)]).toEqual([
      Array(4).fill(false),
      Array(4).fill(true),
    ]);
    // The inspector saves exactly what they were given, which lacks the hidden value. The server
    // must add it back from what is stored, not take its absence for a deletion.
    const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
    expect((await inspector.put(`form/${formId}`, taken)).status).toBe(200);
    expect((await admin.get(`form/${formId}`)).json.data).toContainEqual(value);
  },
);

test("nobody is told in which rows a part was filled that was taken out of them", async () => {
  const { admin, inspector } = examples;
  const inner = (...items: object[]) => [page("_p", panel("rows", field("a"), ...items))];
  const { templateId, become } = await redesign(inner(panel("parts", field("s"))), byName("rows.parts"));
  // The two documents differ in the row that holds the secret, `rows.0.parts.2.s` against
  // `rows.1.parts.2.s`; their open values are the same.
  const secrets = [0, 1].map((row) => ({ k: `rows.${row}.parts.2.s`, v: row }));
  const paths: string[] = [];
  for (const secret of secrets) {
    const data = [{ k: "rows.0.a", v: 1 }, { k: "rows.1.a", v: 1 }, secret];
    paths.push(`form/${(await admin.post("form/", { templateId, data })).json.formId}`);
  }
  await become(inner());
  const [one, other] = await Promise.all(paths.map(async (path) => (await inspector.get(path)).json));
  // With `lastChange` evened out, both copies must be the same to the letter. Any difference would
  // tell the inspector which row was filled.
  const told = JSON.stringify(one.data).replace(one.lastChange, other.lastChange);
  expect(told).toBe(JSON.stringify(other.data));
  await inspector.put(paths[0], one);
  expect((await admin.get(paths[0])).json.data).toContainEqual(secrets[0]);
});

test("the names of a part's rows go with it, also where nothing was entered in them; those of others stay", async () => {
  const { admin, inspector } = examples;
  const pages = [panel("rooms", panel("walls", field("s"))), field("lab", "chemicaltesttable")];
  const { templateId, become } = await redesign([page("_p", ...pages)], byName("rooms.walls"));
  // Names of inner rows are filed under the name of the outer row, not its number:
  // `rooms.hall.walls`. No data is entered, so the names alone are at stake.
  const rowNames = { rooms: ["hall"], "rooms.hall.walls": ["north"], lab: ["lead"] };
  const path = `form/${(await admin.post("form/", { templateId, data: [], rowNames })).json.formId}`;
  await become([page("_p", panel("rooms", field("a")), pages[1])]);
  const namesFor = async (client: TestClient) => (await client.get(path)).text.match(/hall|north|lead/g);
  // The admin gets `hall` twice: once as the name of a room and once within the key
  // `rooms.hall.walls`. For the inspector that key has to go together with `north`, while `lead`
  // stays because `lab` is still in the template.
  expect([await namesFor(inspector), await namesFor(admin)]).toEqual([
    ["hall", "lead"],
    ["hall", "hall", "north", "lead"],
  ]);
});

test("a partner who gets a document for the second time can still send the copy from before", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  const syncSettings = [{ shared: true, accessRestriction: { ...byName("rows.s"), isBlacklist: true } }];
  const pages = [page("_p", panel("rows", field("a"), field("s")))];
  const { templateId, become } = await redesign(pages, {}, { syncSettings });
  const data = ["a", "s"].map((key) => ({ k: `rows.0.${key}`, v: "before" }));
  const path = `form/${(await admin.post("form/", { templateId, data })).json.formId}`;
  await become([page("_p", rows)]);
  // The partner gets the document after the column was taken out, so the hidden value concerns a
  // field that the template no longer has.
  await admin.put(`${path}/sync/${clientId}`);
  const copy = (await partner.get(`${path}?applyLock=true`)).json;
  // Sharing ends, the document changes and sharing begins again, so the partner's copy is now
  // older than the document it belongs to.
  await admin.delete(`${path}/sync`);
  await admin.put(path, { ...(await admin.get(path)).json, title: "Changed" });
  await admin.put(`${path}/sync/${clientId}`);
  // Entries can come without a `v`; these go back untouched. Had the partner been given the hidden
  // value, it would be sent as `after` too.
  const sent = copy.data.map((entry: object) =>
    "v" in entry && entry.v === "before" ? { ...entry, v: "after" } : entry,
  );
  expect((await partner.put(path, { ...copy, data: sent })).status).toBe(200);
  // Just the visible column has changed. The hidden one keeps `before`, though the copy that was
  // sent didn't contain it.
  expect((await admin.get(path)).json.data).toEqual([{ ...data[0], v: "after" }, data[1]]);
});

test("a document stays when somebody replaces it who can't see what its rows still hold", async () => {
  const { admin, inspector } = examples;
  const mergeSettings = { action: Const.MERGE_ACTION_REPLACE, target: 3, mapAllKeys: true };
  const pages = [page("_p", panel("rows", field("a"), field("s")))];
  const { templateId, become } = await redesign(pages, byName("rows.s"), { mergeSettings });
  // Merges a new document into a form on the inspector's behalf and saves that form. Returns true
  // if the original is gone afterwards, which the admin sees as a 404.
  const replaced = async (data: object[]) => {
    const { formId } = (await admin.post("form/", { templateId, data })).json;
    const { form } = (await inspector.post("form/merge/", { formIds: [formId], templateId })).json;
    expect((await inspector.post("form/", form)).status).toBe(200);
    return (await admin.get(`form/${formId}`)).status === 404;
  };
  await become([page("_p", rows)]);
  const open = { k: "rows.0.a", v: 1 };
  const hidden = { k: "rows.0.s", v: 1 };
  // The first document shows that replacing works at all. The second differs just in a value the
  // inspector can't see, and must stay, as its content would otherwise be lost unnoticed.
  expect([await replaced([open]), await replaced([open, hidden])]).toEqual([true, false]);
  // Now the whole part is gone from the template, not just its column; the document must stay all
  // the same.
  await become([shown]);
  expect(await replaced([open, hidden])).toBe(false);
});

test.each(Array.from({ length: 8 }, (_, round) => round + 1))(
  "hidden values of columns that were taken out stay in their rows, whoever changes these (round %i)",
  async (seed) => {
    // The round's number is the seed, so a failing round can be run again with the same choices.
    const random = randomFrom(seed);
    const { admin, inspector } = examples;
    const partsWith = (...keys: string[]) => panel("parts", ...keys.map((key) => field(key)));
    const secrets = [field("secret"), field("photo", "photofield")];
    const { templateId, become } = await redesign(
      [page("_p", panel("rows", field("name"), field("note"), ...secrets, partsWith("name", "secret")))],
      {
        keyRestrictions: ["secret", "photo", "parts.secret"].map((key) => ({ key: `rows.${key}`, type: 2 })),
      },
    );
    const content: Content = { data: [], files: [], rowNames: {} };
    for (const row of [0, 1, 2, 3]) {
      // Every row is named after its first place, and its secret is that name with a `!`:
      // `rows.2.parts.1.` holds `rows.2.parts.1.!`. Wherever a row is moved, name and secret still
      // show whether they belong together. Four rows with two inner ones each make 12 names and 12
      // secrets, plus four photos.
      for (const path of [`rows.${row}.`, `rows.${row}.parts.0.`, `rows.${row}.parts.1.`]) {
        content.data.push({ k: `${path}name`, v: path }, { k: `${path}secret`, v: `${path}!` });
      }
      content.files.push({ key: `rows.${row}.photo`, fileId: `rows.${row}.!` });
    }
    const path = `form/${(await admin.post("form/", { templateId, ...content })).json.formId}`;

    // Phone and laptop share the inspector's account, and the office is the admin, who sees the
    // secrets. A device without a copy fetches one at its next turn.
    const devices = ["phone", "laptop", "office"].map((name) => ({
      name,
      client: name === "office" ? admin : inspector,
      copy: undefined as (Content & { lastChange: string }) | undefined,
    }));
    const log: string[] = [];
    let sent = 0;
    const changedAt = seed % 2 ? 0 : 8; // some devices have got all of the document by then
    for (let step = 0; step < 25; step++) {
      if (step === changedAt)
        await become([page("_p", panel("rows", field("name"), field("note"), partsWith("name")))]);
      const device = devices[random(3)];
      const { client, name } = device;
      if (!device.copy) {
        // Another device may have left its lock on the document when it took its own copy.
        await admin.delete(`${path}/lock`);
        const { status, json, text } = await client.get(`${path}?applyLock=true&device=${name}`);
        expect(status).toBe(200);
        // Secrets and photo ids end in `!`, and nothing else the test writes contains one, so a
        // single character is enough to look for.
        if (client === inspector && step >= changedAt) expect(text).not.toContain("!");
        // The id stays with the copy through repeated sends and is new with each fetch.
        device.copy = { ...json, id: `${seed}-${step}` };
        log.push(`${name} takes ${json.lastChange}`);
      }
      const copy = device.copy!;
      // Makes one to three edits, as the loop also runs at 0. `change` alters the copy in place
      // and returns the line for the log.
      for (let edits = random(3); edits >= 0; edits--)
        log.push(`${name} ${change(copy, random, `${step}-${edits}`)}`);
      const answer = await client.put(`${path}?device=${name}`, { ...copy, sentAt: step });
      log.push(`${name} sends: ${answer.status}`);
      // A conflict is a proper answer: the device drops its copy and its edits and fetches anew.
      // Any other refusal fails the test.
      if (answer.status === 409) device.copy = undefined;
      else {
        expect(answer.status).toBe(200);
        sent += 1;
        misplaced((await admin.get(path)).json, log);
        const after = random(3);
        if (after === 0) device.copy = undefined; // else its answer was lost, or it was edited meanwhile
        // With 1 the device carries on from the new state. With 2 nothing happens here, so its
        // next send still names the old `lastChange`, although the server has already taken these
        // edits.
        if (after === 1) copy.lastChange = answer.json.lastChange;
      }
    }
    // If nearly all sends ended in conflicts, the round would pass without having tested much;
    // more than 10 of the 25 must be accepted.
    expect(sent).toBeGreaterThan(10);
  },
);

/** Whoever made a row has given it a name, which tells what belongs to it. */
function misplaced({ data, files }: Content, log: string[]): void {
  const values = new Map([
    ...data.map(({ k, v }) => [k, v] as const),
    ...files.map(({ key, fileId }) => [key, fileId] as const),
  ]);
  const told = log.slice(-25).join("\n") + JSON.stringify([...values]);
  // Cuts each key after its last dot: `rows.2.parts.1.name` gives `rows.2.parts.1.`. A row that
  // holds nothing but a left-over secret is thus checked too, and fails for lack of a name.
  const rows = new Set([...values.keys()].map((key) => key.slice(0, key.lastIndexOf(".") + 1)));
  for (const row of rows) {
    const name = String(values.get(`${row}name`));
    // Rows added during the test have names like `5-1`, and must hold no secret. One turning up
    // there has slipped in from another row.
    const isOld = name.startsWith("rows.");
    expect(values.get(`${row}secret`), told).toBe(isOld ? `${name}!` : undefined);
    // Photos were given to outer rows alone, so the name `rows.2.` calls for one and
    // `rows.2.parts.1.` for none.
    expect(values.get(`${row}photo`), told).toBe(/^rows\.\d\.$/.test(name) ? `${name}!` : undefined);
  }
}

/** What a device does with rows. */
function change(content: Content, random: Random, name: string): string {
  const copy = new EditedCopy(content);
  const isInner = random(3) === 0;
  const outer = copy.countRows("rows.");
  // About one change in three concerns inner rows, provided there is an outer row to hold them.
  const path = isInner && outer ? `rows.${random(outer)}.parts.` : "rows.";
  const count = copy.countRows(path);
  // `|| 1` keeps the range from being empty; without rows both positions are 0, and the next step
  // adds a row there.
  const [from, to] = [random(count || 1), random(count || 1)];
  const kind = random(8);
  if (kind === 0 || !count) {
    copy.insertRow(path, from);
    // The name must not begin with `rows.`, or `misplaced` would take the row for an old one and
    // expect a secret in it.
    copy.set(`${path}${from}.name`, name);
    return `adds ${path}${from}`;
  }
  if (kind === 1) {
    copy.removeRow(path, from);
    return `removes ${path}${from}`;
  }
  // Of the eight kinds, three move a row and three write a note, so rows change places more often
  // than they come or go.
  if (kind < 5) {
    copy.moveRow(path, from, to);
    return `moves ${path}${from} to ${to}`;
  }
  // Inner rows have no note field, so nothing is done and the log gets an entry without an action.
  if (isInner) return "";
  copy.set(`rows.${from}.note`, name);
  return `notes ${path}${from}`;
}
