/*
 * Lets three devices edit one document at random and compares what the server makes of it with a
 * small model of merging. A device takes a copy, edits it, sends it, and may then lose the answer
 * or go on editing. `together` works out what the server must hold afterwards, and `mustBeRefused`
 * says when it has to answer 409 instead. The steps are drawn from a seed, so that a failing round
 * can be repeated. A second test plays through two people who begin the same row.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Random, randomFrom } from "../../src/base/testing/randomFrom.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

/** A document as its users see it. Rows are known by their names, which nobody changes. */
interface Content {
  fields: Record<string, string>;
  rows: Row[];
  tags: string[];
}
type Row = Record<"name" | "grade" | "note", string>;

/** A copy on a device. What the server has of it already is no change any more, whether or not the answer came. */
interface Copy {
  /**
   * The document as the server gave it, which is sent back with the edited members laid over it.
   */
  sent: Record<string, unknown>;
  /**
   * The base for comparisons: a difference between this and `now` is a change made on the device.
   */
  before: Content;
  now: Content;
}

let examples: Examples;
let templateId: string;
let tags: string[];
beforeAll(async () => {
  examples = await signInExamples();
  const { admin } = examples;
  const columns = ["name", "grade", "note"];
  const fields = (keys: string[]) => keys.map((key) => ({ xtype: "textfield", key }));
  const rows = { xtype: "dynamicpanel", key: "rows", items: fields(columns) };
  const keys = ["size", "place", "remark", "double", ...columns.map((key) => `rows.${key}`)];
  const template = {
    name: "Visit",
    published: true,
    pages: [{ xtype: "page", items: [...fields(["size", "place", "remark", "double"]), rows] }],
    keyMap: keys.map((key) => ({ key, type: "string" })),
    calculations: [{ display: "{double}", formula: "{size} * 2" }],
  };
  templateId = (await admin.post("template/", template)).json.templateId;
  const names = ["Urgent", "Seen"];
  const made = names.map((name) => admin.post("tag/", { name: `${name}!`, authorizeAll: true }));
  // `Promise.all` keeps the order of the names, so a tag's index here can stand for it in the log.
  tags = (await Promise.all(made)).map(({ json }) => json.tagId);
});
afterAll(() => examples.server.end());

test.each(Array.from({ length: 12 }, (_, round) => round + 1))(
  "nobody loses, misplaces or undoes a change without a word (round %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const { admin, inspector } = examples;
    // Starts with 0 to 4 rows. Rounds 11 and 12 also carry a field of 150,000 characters, which
    // nobody edits.
    const start: Content = {
      // Threads put long documents together.
      fields: { size: "1", place: "p", remark: "r", ...(seed > 10 && { manual: "turn ".repeat(30_000) }) },
      rows: ["A", "B", "C", "D"].slice(0, random(5)).map((name) => ({ name, grade: "minor", note: "" })),
      tags: [],
    };
    const created = await inspector.post("form/", { templateId, ...bodyOf(start) });
    const path = `form/${created.json.formId}`;
    // What the server holds, as far as the test knows. It is replaced and never changed in place,
    // because copies keep it as their `before`.
    let present = structuredClone(start);
    // Phone and laptop belong to the same user, the office to another.
    const devices = [
      { client: inspector, name: "phone" },
      { client: inspector, name: "laptop" },
      { client: admin, name: "office" },
    ].map((device) => ({ ...device, copy: undefined as Copy | undefined }));
    const log: string[] = [];
    let unique = 0;
    for (let step = 0; step < 40; step++) {
      const device = devices[random(3)];
      const { client, name } = device;
      if (!device.copy) {
        // Half of the time the lock is taken away, so that several devices get to hold copies at
        // once. Otherwise a device may meet 423 and tries again in a later step.
        if (random(2)) await admin.delete(`${path}/lock`);
        const { status, json } = await client.get(`${path}/?applyLock=true&device=${name}`);
        if (status === 423) continue;
        expect(status).toBe(200);
        log.push(`${name} takes`);
        expect(contentOf(json), log.join("\n")).toEqual(present);
        // The id is unique to this copy and stays the same however often it is sent. `now` is
        // cloned, since `edit` changes it in place.
        device.copy = {
          sent: { ...json, id: `${seed}-${step}` },
          before: present,
          now: structuredClone(present),
        };
      }
      const { copy } = device;
      // In one of eight steps a tag is set or removed directly, past all copies, which they learn
      // of only through merging.
      if (random(8) === 0) {
        const [tagId, isOn] = [tags[random(2)], random(2)];
        await (isOn ? admin.put(`${path}/tag/${tagId}`) : admin.delete(`${path}/tag/${tagId}`));
        present = {
          ...present,
          tags: [...present.tags.filter((id) => id !== tagId), ...(isOn ? [tagId] : [])].sort(),
        };
        log.push(`tag ${tagId} ${isOn}`);
      }
      // Makes one to three edits, as the loop runs down to and including 0.
      for (let edits = random(3); edits >= 0; edits--) {
        const what = edit(copy.now, random, () => `${name}${++unique}`, copy.before);
        log.push(`${name}: ${what}`);
      }
      // In a third of the steps nothing is sent, so edits pile up while others change the
      // document.
      if (random(3) === 0) continue;
      const body = { ...copy.sent, ...bodyOf(copy.now), sentAt: step };
      const { status, json } = await client.put(`${path}?device=${name}`, body);
      log.push(`${name} sends: ${status} ${json?.message ?? ""}`);
      const told = [...log, ...[copy.before, copy.now, present].map(short)].slice(-14).join("\n");
      // Nothing was stored. The device either gives up its edits or keeps the copy and sends it
      // again later.
      if (status === 423) {
        if (random(2)) device.copy = undefined;
        continue;
      }
      // A refusal is right only where the model sees a conflict as well. The device then drops its
      // copy, edits included.
      if (status === 409) {
        expect(mustBeRefused(copy, present), told).toBe(true);
        device.copy = undefined;
        continue;
      }
      expect([status, mustBeRefused(copy, present)], told).toEqual([200, false]);
      const expected = together(copy, present, told);
      const stored = (await admin.get(path)).json;
      const got = contentOf(stored);
      // The model collects rows by name and knows nothing of their order, so the order is left out
      // here.
      expect(withoutOrder(got), told).toEqual(withoutOrder(expected));
      const double = stored.data.find(({ k }: { k: string }) => k === "double")?.v;
      // The calculated field has to follow the merged size, whoever changed it: a size of 7 needs
      // 14.
      if (double !== undefined) expect(Number(double), told).toBe(2 * Number(got.fields.size));
      // Goes on from what the server has and not from `expected`, since only the former has the
      // rows in their stored order.
      present = got;
      const after = random(3);
      if (after === 0) device.copy = undefined;
      else {
        // 1: its answer was lost; 2: it was edited while it was on its way
        log.push(after === 1 ? "answer lost" : "edited meanwhile");
        // Only the time stamp is taken over and not what others have changed. After a lost answer
        // even that stays old, and the server has to recognise what it already has.
        if (after === 2) copy.sent = { ...copy.sent, lastChange: json.lastChange };
        copy.before = structuredClone(copy.now);
      }
    }
  },
);

test("two people begin the same empty row: each goes on in their own, also when an answer was lost", async () => {
  const { admin, inspector } = examples;
  const items = [
    { xtype: "textfield", key: "name" },
    { xtype: "datefield", key: "day", autofill: "date" },
  ];
  const panel = { xtype: "dynamicpanel", key: "rows", toolbar: true, items };
  const pages = [{ xtype: "page", items: [panel] }];
  const keyMap = ["name", "note", "day"].map((column) => ({ key: `rows.${column}`, type: "string" }));
  const { json } = await admin.post("template/", { name: "Findings", published: true, pages, keyMap });
  // The first row has nothing but a day, which the template fills in by itself, so it still counts
  // as empty.
  const { formId } = (
    await inspector.post("form/", { templateId: json.templateId, data: [{ k: "rows.0.day", v: 1 }] })
  ).json;
  const take = async (client: TestClient, device: string) => {
    // Removes the lock, so that both devices can hold a copy of the same state.
    await admin.delete(`form/${formId}/lock`);
    const copy = (await client.get(`form/${formId}?applyLock=true&device=${device}`)).json;
    return { ...copy, id: device };
  };
  const [phone, office] = [await take(inspector, "phone"), await take(admin, "office")];
  // Turns rows into flat values, `rows.0.name` for the first. The copy keeps its old `lastChange`
  // each time, as if no answer had ever arrived.
  const send = (client: TestClient, copy: object, sentAt: number, ...rows: object[]) => {
    const data = rows.flatMap((row, at) =>
      Object.entries(row).map(([key, v]) => ({ k: `rows.${at}.${key}`, v })),
    );
    return client.put(`form/${formId}`, { ...copy, data, sentAt });
  };
  await send(admin, office, 1, { name: "Hem" });
  const names = { rowNames: { rows: ["#0", "own"] } };
  // The phone sends first without names for its rows, then with them. In all four requests its row
  // is the first one on the device, yet it has to end up once, behind the row of the office.
  for (const [round, copy] of [phone, { ...phone, ...names }].entries()) {
    expect((await send(inspector, copy, 2 * round, { name: "Cuff" })).status).toBe(200);
    expect((await send(inspector, copy, 2 * round + 1, { name: "Cuff", note: "torn" })).status).toBe(200);
    const { data } = (await admin.get(`form/${formId}`)).json;
    const stored = data.map(({ k, v }: { k: string; v: string }) => `${k}: ${v}`).sort();
    expect(stored).toEqual(["rows.0.name: Hem", "rows.1.name: Cuff", "rows.1.note: torn"]);
  }
});

/**
 * Makes one random edit in place and returns a line about it for the log.
 */
function edit(
  { fields, rows, tags: own }: Content,
  random: Random,
  unique: () => string,
  before: Content,
): string {
  const key = ["size", "place", "remark"][random(3)];
  const at = random(rows.length);
  // Kinds 0 to 3 work without any row; the others need one at `at`. Kind 5 draws the new place
  // before it takes the row out, so with three rows the place 2 is the end. Kinds 7 and 8 both
  // change the grade.
  const kind = random(rows.length ? 9 : 4);
  // Puts back the earlier value, so that an edit can also turn out to be no change.
  if (kind === 0) fields[key] = before.fields[key];
  else if (kind === 1) fields[key] = key === "size" ? String(random(90)) : unique();
  else if (kind === 2) {
    const tagId = tags[random(2)];
    if (own.includes(tagId)) own.splice(own.indexOf(tagId), 1);
    else own.push(tagId);
    // Tags are compared as lists, so they are kept sorted everywhere.
    own.sort();
  } else if (kind === 3)
    rows.splice(random(rows.length + 1), 0, {
      name: unique(),
      grade: ["minor", "major"][random(2)],
      note: "",
    });
  else if (kind === 4) rows.splice(at, 1);
  else if (kind === 5) rows.splice(random(rows.length), 0, ...rows.splice(at, 1));
  else if (kind === 6) rows[at].note = ["", "torn"][random(2)];
  else rows[at].grade = ["minor", "major"][random(2)];
  return `${kind} ${key} ${at} -> ${short({ fields, rows, tags: own })}`;
}

/** What two people have made of a document, with the changes of both. */
function together({ before, now }: Copy, present: Content, told: string): Content {
  const merge = <T>(old: T, own: T, other: T, what: string): T => {
    const [o, n, p] = [old, own, other].map((value) => JSON.stringify(value));
    // Without a change here, or with the same one on both sides, the other's value holds. From
    // "minor", "major" here and "minor" there gives "major". Two different changes throw, because
    // `mustBeRefused` should have caught them before.
    if (n === o || n === p) return other;
    if (p !== o) throw new Error(`${what}: ${o} became ${n} here and ${p} there\n${told}`);
    return own;
  };
  const fields = Object.fromEntries(
    Object.keys(now.fields).map((key) => [
      key,
      merge(before.fields[key], now.fields[key], present.fields[key], key),
    ]),
  );
  const names = new Set([before, now, present].flatMap(({ rows }) => rows.map(({ name }) => name)));
  const rows = [...names].flatMap((name) => {
    const [old, own, other] = [before, now, present].map((content) =>
      content.rows.find((row) => row.name === name),
    );
    // A row that all three have is merged cell by cell, so one person's note and another's grade
    // both survive.
    if (old && own && other)
      return Object.fromEntries(
        (["name", "grade", "note"] as const).map((key) => [
          key,
          merge(old[key], own[key], other[key], `${name}.${key}`),
        ]),
      ) as Row;
    // What one has changed stays when the other has removed it.
    const [isChangedHere, isChangedThere] = [own, other].map(
      (row) => row && JSON.stringify(row) !== JSON.stringify(old),
    );
    if (isChangedHere && !other) return own ?? [];
    if (isChangedThere && !own) return other ?? [];
    return [];
  });
  // Others' tags stay unless they were removed here. From Urgent before, Seen now and Urgent at
  // the server, nothing is kept and Seen is added.
  const kept = present.tags.filter((id) => now.tags.includes(id) || !before.tags.includes(id));
  const added = now.tags.filter((id) => !before.tags.includes(id));
  return { fields, rows, tags: [...new Set([...kept, ...added])].sort() };
}

/** Only where both have changed the same field to something else. */
function mustBeRefused({ before, now }: Copy, present: Content): boolean {
  const isContested = (read: (content: Content) => string | undefined) => {
    const [old, own, other] = [before, now, present].map(read);
    // Contested are 1, 2 and 3, but not 1, 2 and 2, where both have made the same change.
    return own !== old && other !== old && own !== other;
  };
  // A row that one side has removed is no reason for a refusal; `together` decides whether it
  // stays.
  const isInAll = (name: string) =>
    [before, now, present].every(({ rows }) => rows.some((row) => row.name === name));
  const cells = before.rows
    .filter(({ name }) => isInAll(name))
    .flatMap(({ name }) => (["grade", "note"] as const).map((key) => ({ name, key })));
  return (
    ["size", "place", "remark"].some((key) => isContested(({ fields }) => fields[key])) ||
    cells.some(({ name, key }) => isContested(({ rows }) => rows.find((row) => row.name === name)?.[key]))
  );
}

function short({ fields, rows, tags: own }: Content): string {
  const cells = rows.map((row) => Object.values(row).join());
  return `${[fields.size, fields.place, fields.remark]} | ${cells.join(" ")} | ${own.map((id) => tags.indexOf(id))}`;
}

function withoutOrder(content: Content): Content {
  // Names are unique within a document, so the comparison needs no case for equal ones. The rows
  // are copied because `sort` works in place.
  return { ...content, rows: [...content.rows].sort((one, other) => (one.name < other.name ? -1 : 1)) };
}

function bodyOf({ fields, rows, tags }: Content) {
  const cells = rows.flatMap((row, at) =>
    Object.entries(row).map(([key, v]) => [`rows.${at}.${key}`, v] as const),
  );
  // Sent as a client would have calculated it, from its own size, which may not be the merged one.
  const double = ["double", String(2 * Number(fields.size))] as const;
  // Empty values aren't sent at all; `contentOf` fills them in again on the way back.
  const data = [...Object.entries(fields), double, ...cells]
    .filter(([, v]) => v !== "")
    .map(([k, v]) => ({ k, v }));
  return { data, tags, rowNames: { rows: rows.map(({ name }) => name) } };
}

function contentOf({ data, tags }: { data: { k: string; v: string }[]; tags: string[] }): Content {
  const fields: Record<string, string> = { size: "", place: "", remark: "" };
  const rows: Row[] = [];
  for (const { k, v } of data) {
    const [, at, column] = k.split(".");
    // `rows.2.note` has a third part and goes to row 2, in whatever order the values come; `size`
    // has none and is a field.
    if (column)
      rows[Number(at)] = { ...(rows[Number(at)] ?? { name: "", grade: "", note: "" }), [column]: v };
    else if (k !== "double") fields[k] = v;
  }
  // `Array.from` also visits gaps in the numbering and makes them empty rows, so that a missing
  // number shows up in the comparison.
  return {
    fields,
    rows: Array.from(rows, (row) => row ?? { name: "", grade: "", note: "" }),
    tags: [...tags].sort(),
  };
}
