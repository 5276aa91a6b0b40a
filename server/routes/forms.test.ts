/*
 * Checks how documents are created, locked, edited, merged, tagged, shared, searched and listed,
 * by sending HTTP requests to one test server as several signed-in users. A typical path is to
 * create a document, take a copy with applyLock=true, send back that copy with changes spread over
 * it, and read the result or its history as somebody else. Copies are kept in variables on
 * purpose, so that a test can send an outdated one, or the same one twice as if the first answer
 * had been lost. The server and its data are shared, so documents, tags, roles and notifications
 * left by one test are there for those after it, and some checks depend on that order.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { wait } from "../../src/base/dates/clock.ts";
import { DATE_FORMAT, parseDate } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { attachedAt } from "../../src/base/entries/attachedAt.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { attach } from "../testing/attach.ts";
import { type Copy, EditedCopy } from "../testing/EditedCopy.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

/**
 * Set in beforeAll, so it is still undefined while the tests are being collected; read it inside a
 * test body, not beside one.
 */
let examples: Examples;
/**
 * The template that create() uses by default and that many searches are limited to.
 */
let inspectionId: string;
beforeAll(async () => {
  examples = await signInExamples();
  const templates = (await examples.admin.get("template/status/")).json;
  // If no group ends with "Quality", find gives undefined, reading templateId throws, and the
  // tests fail in the setup instead of later with odd statuses.
  inspectionId = templates.find((template: { group: string }) =>
    template.group.endsWith("Quality"),
  ).templateId;
});
afterAll(() => examples.server.end());

/**
 * Posts a new document and returns the whole response, so that callers can check a refusal by its
 * status as well as read json. The given members are spread last and so replace the defaults,
 * including data as a whole. The fresh UUID matters: the server recognises a copy sent again by
 * its id, so two plain calls count as two copies.
 */
async function create(client: TestClient, members = {}) {
  const data = [{ k: "order", v: "FO-1" }];
  return client.post("form/", {
    templateId: inspectionId,
    title: "New",
    phantom: true,
    id: crypto.randomUUID(),
    data,
    ...members,
  });
}

test("a document is taken, sent back and freed, and nobody overwrites what is newer", async () => {
  const { admin, inspector } = examples;
  const { formId } = (await create(inspector)).json;
  // This copy is used three times below: by the wrong user, for the real edit, and as an outdated
  // basis once that edit is stored.
  const taken = (await inspector.get(`form/${formId}/?applyLock=true`)).json;
  expect(await admin.get(`form/${formId}/?applyLock=true`)).toMatchObject({
    status: 423,
    json: { message: expect.stringContaining("inspector@vexo.example") },
  });
  // The admin sends exactly what the inspector was given and is still refused, so the lock goes by
  // the sender and not by the content.
  expect((await admin.put(`form/${formId}`, taken)).status).toBe(423);

  const data = [
    { k: "order", v: "FO-2" },
    { k: "lot", v: 5 },
  ];
  // Sending back also frees the document: lockedBy must be gone from the answer without a request
  // to the lock path. The member dirty must not come back either.
  const sent = await inspector.put(`form/${formId}`, { ...taken, data, dirty: true, valid: true });
  expect(sent.json).toMatchObject({ data });
  expect(sent.json).not.toHaveProperty("lockedBy");
  expect(sent.json).not.toHaveProperty("dirty");
  // Built on the copy from before the edit. The order was FO-1 there, is FO-2 by now and would
  // become FO-3, so both sides have changed the same value and the answer is a conflict.
  const contrary = { ...taken, data: [{ k: "order", v: "FO-3" }] };
  expect((await inspector.put(`form/${formId}`, contrary)).status).toBe(409);

  const history = (await admin.get(`form/${formId}/history`)).json;
  // Rows run from old to new, and a row between the first and the last holds what its edit
  // replaced: the order was FO-1, and lot had no value yet, hence null. The last row has the
  // present data. One creation and one edit thus make three rows.
  expect(history).toMatchObject([
    { user: "Minh Tran", latest: false, data: [] },
    {
      data: [
        { k: "order", v: "FO-1" },
        { k: "lot", v: null },
      ],
    },
    { latest: true, data },
  ]);
  // The timestamp of the first row brings back the document as it was created, with FO-1, and a
  // former state can't be edited.
  const first = await admin.get(`form/${formId}?versionTimestamp=${history[0].timestamp}`);
  expect(first.json).toMatchObject({ data: [{ k: "order", v: "FO-1" }], editable: false });
});

test("the history names the row that was removed, not those that have moved up", async () => {
  const { inspector } = examples;
  const findings = ["Sleeve", "Hem", "Cuff"].map((v, row) => ({ k: `findings.${row}.spot`, v }));
  const path = `form/${(await create(inspector, { data: findings })).json.formId}`;
  // Takes the document, changes it and sends it back. The callback's result is ignored: the change
  // has to reach json itself through the EditedCopy around it, because json is what is sent.
  const edit = async (change: (copy: EditedCopy<Copy>) => void) => {
    const { json } = await inspector.get(`${path}?applyLock=true`);
    change(new EditedCopy<Copy>(json));
    await inspector.put(path, json);
  };
  await edit((copy) => copy.removeRow("findings.", 0));
  // Row 0 is gone by now, so index 1 is the row that was created as 2, the one with "Cuff".
  await edit((copy) => copy.set("findings.1.spot", "Collar"));
  const [, removed, changed] = (await inspector.get(`${path}/history`)).json;
  // Compared index by index, the removal would look like Sleeve to Hem, Hem to Cuff and a lost
  // Cuff. The history has to give just the removed "Sleeve". In the next change, k is the row's
  // index at that time and lasting is the key it had before the rows moved up.
  expect([removed.data, changed.data]).toEqual([
    [{ k: "findings.0.spot", v: "Sleeve" }],
    [{ k: "findings.1.spot", v: "Cuff", lasting: "findings.2.spot" }],
  ]);
});

test("the history names the item that was removed from a matrix, and not those that have moved up", async () => {
  const { inspector } = examples;
  // Turns a short text into the entries of a matrix: "S1 M2" gives items.0.name "S" with items.0._
  // 1, and items.1.name "M" with items.1._ 2. A name is one letter and a count one digit.
  const items = (counts: string) =>
    counts.split(" ").flatMap((each, at) => [
      { k: `pieces.0.items.${at}.name`, v: each[0] },
      { k: `pieces.0.items.${at}._`, v: Number(each[1]) },
    ]);
  const path = `form/${(await create(inspector, { data: items("S1 M2 L3") })).json.formId}`;
  // The first step drops S, so that M and L move up; the second changes the count of L from 3 to
  // 4; the third renames L to X. Each step is sent on its own to get its own history row.
  for (const counts of ["M2 L3", "M2 L4", "M2 X4"]) {
    const { json } = await inspector.get(`${path}?applyLock=true`);
    await inspector.put(path, { ...json, data: items(counts) });
  }
  // One creation and three edits make five rows. The first is skipped here, and slice(0, 3) leaves
  // out the last, which holds the present data instead of a change.
  const [, ...changes] = (await inspector.get(`${path}/history`)).json;
  // L stands at index 1 after the removal, but lasting still points to index 2, where it was
  // created.
  expect(changes.slice(0, 3).map(({ data }: { data: DataEntry[] }) => data)).toEqual([
    [
      { k: "pieces.0.items.0.name", v: "S" },
      { k: "pieces.0.items.0._", v: 1 },
    ],
    [{ k: "pieces.0.items.1._", v: 3, lasting: "pieces.0.items.2._" }],
    [{ k: "pieces.0.items.1.name", v: "L", lasting: "pieces.0.items.2.name" }],
  ]);
});

test("who has lost the lock still brings what nobody else has changed", async () => {
  const { admin, inspector } = examples;
  // Builds the full data of a document from a plain object. Full data is needed because an edit
  // sends its values as a whole, and a key left out can count as removed.
  const content = (values: Record<string, string>) => ({
    data: Object.entries(values).map(([k, v]) => ({ k, v })),
  });
  const start = { order: "FO-1", "findings.0.spot": "Sleeve", "findings.1.spot": "Hem" };
  const path = `form/${(await create(inspector, content(start))).json.formId}`;
  // The basis for what the inspector sends from here on. It has to be fetched before the admin
  // breaks the lock and edits, or there would be nothing to merge.
  const outdated = (await inspector.get(`${path}?applyLock=true`)).json;
  await admin.delete(`${path}/lock`);
  const office = (await admin.get(`${path}?applyLock=true`)).json;
  // The office changes two values, the order and the first finding, and leaves the second finding
  // as it was.
  await admin.put(path, { ...office, ...content({ ...start, order: "FO-2", "findings.0.spot": "Cuff" }) });

  // Sends the inspector's outdated copy again and again under one id. Values that equal start are
  // no changes of the inspector, so order FO-1 in it must not undo the FO-2 of the office.
  const send = (values: object) =>
    inspector.put(path, { ...outdated, id: "copy", ...content({ ...start, ...values }) });
  // Reads as the admin without applyLock, so that looking at the result doesn't lock the document.
  const stored = async () => {
    const { data } = (await admin.get(path)).json as { data: { k: string; v: string }[] };
    return Object.fromEntries(data.map(({ k, v }) => [k, v]));
  };
  const both = { order: "FO-2", "findings.0.spot": "Cuff", "findings.1.spot": "Hem", place: "Da Nang" };
  // The second round repeats the request of the first, and neither the stored values nor the
  // answer may differ. The answer keeps the lastChange that the copy was taken with, although the
  // office has changed the document since.
  for (const _attempt of ["first", "its answer was lost"]) {
    expect((await send({ place: "Da Nang" })).json.lastChange).toBe(outdated.lastChange);
    expect(await stored()).toMatchObject(both);
  }
  // Each pair has a contrary edit and the part of the message that shows what the other side
  // entered. Rows are counted from 1 there, so findings.0.spot appears as "Findings 1, Where". The
  // third edit moves "Hem" up into the first row, as if that had been removed, which contradicts
  // the "Cuff" entered there.
  for (const [contrary, theirs] of [
    [{ order: "FO-3" }, 'Order No.: "FO-2"'],
    [{ "findings.0.spot": "Collar" }, 'Findings 1, Where: "Cuff"'],
    [{ "findings.1.spot": "", "findings.0.spot": "Hem" }, 'Findings 1, Where: "Cuff"'],
  ] as const) {
    const { status, json } = await send(contrary);
    expect([status, json.message]).toEqual([409, expect.stringContaining(theirs)]);
  }
  // The inspector now agrees to FO-2, so the order is no conflict any more, and adds a third row.
  const decided = { order: "FO-2", "findings.2.spot": "Zip" };
  expect((await send(decided)).status).toBe(200);
  const numbers = { "findings.0.no": "1.", "findings.1.no": "2.", "findings.2.no": "3." };
  // The place "Da Nang" is gone: it came with this same copy before, and the copy no longer has
  // it. "Cuff" stays, since the inspector sent the unchanged "Sleeve". The numbers were not sent
  // by the test; row index 0 gets "1." and so on.
  expect(await stored()).toEqual({ ...start, ...decided, ...numbers, "findings.0.spot": "Cuff" });

  // Another id makes this a separate copy on the same outdated basis, with an order that
  // contradicts FO-2.
  const own = { ...outdated, id: "other copy", ...content({ ...start, order: "FO-4" }) };
  const { lastChange } = (await inspector.put(path, own)).json;
  // The first answer names the lastChange of the stored state. Sending it back as overrules says
  // which state the user has decided against, and then FO-4 is stored despite the conflict.
  expect((await inspector.put(path, { ...own, overrules: lastChange })).status, "submitted again").toBe(200);
  expect((await stored()).order).toBe("FO-4");
  // No files were involved, so there is no news of replaced pictures. This has to run before the
  // next test, which gives the inspector just such a notification.
  expect((await inspector.get("notification")).text).not.toContain("picture");
});

test("where two people have taken a photo, the later one stands, both are told, and the history has the other", async () => {
  const { admin, inspector } = examples;
  // Sends the raw bytes with an image type and resolves to the id of the stored file, which a
  // document then refers to as fileId.
  const upload = async (user: typeof admin): Promise<string> =>
    (await user.send("POST", "file", Buffer.from("photo"), { "content-type": "image/png" })).json;
  const photo = { xtype: "photofield", key: "photo", keyName: "OverviewPhoto", label: "Overview" };
  const pages = [{ xtype: "page", items: [photo] }];
  const keyMap = [{ key: "photo", name: "OverviewPhoto", type: "file" }];
  const template = { name: "Overviews", published: true, pages, keyMap };
  const { templateId } = (await admin.post("template/", template)).json;
  const { formId } = (await inspector.post("form/", { templateId, title: "Seen by two", data: [] })).json;
  const path = `form/${formId}`;
  // Taken while the document has no photo. The admin then frees it and adds one, so the
  // inspector's copy doesn't know of that photo.
  const taken = (await inspector.get(`${path}?applyLock=true`)).json;
  await admin.delete(`${path}/lock`);
  // The elements of the array are awaited from left to right, so the uploads run one after the
  // other.
  const [theirs, own] = [await upload(admin), await upload(inspector)];
  const latest = (await admin.get(`${path}?applyLock=true`)).json;
  await admin.put(path, { ...latest, files: [{ key: "photo", fileId: theirs }] });

  // Two texts for one key would be a conflict, but for pictures the later copy is accepted with
  // 200 and takes the place of the other.
  const sent = await inspector.put(path, { ...taken, id: "phone", files: [{ key: "photo", fileId: own }] });
  expect([sent.status, sent.json.files]).toEqual([200, [expect.objectContaining({ fileId: own })]]);
  // The inspector's text is compared in full, the admin's only in part, as it says more before
  // these words. The title and its line break are taken out of the texts before comparing.
  for (const [user, news] of [
    [inspector, "Replaced a picture of others: Overview"],
    [admin, expect.stringContaining("has replaced a picture: Overview")],
  ] as const) {
    const texts = (await user.get("notification")).json.map(({ text }: { text: string }) => text);
    expect(texts.map((text: string) => text.replace("Seen by two<br>", ""))).toContainEqual(news);
  }
  // Gathers the files of the history rows into one list, since it doesn't matter here which row
  // has the replaced photo.
  const former = (await admin.get(`${path}/history`)).json.flatMap(({ files }: { files: object[] }) => files);
  expect(former).toContainEqual(expect.objectContaining({ key: "photo", fileId: theirs }));
});

test("a document stays locked until its user has given it back on every device", async () => {
  const { admin, inspector } = examples;
  const path = `form/${(await create(inspector)).json.formId}`;
  const take = (device: string) => inspector.get(`${path}/?applyLock=true&device=${device}`);
  const giveBack = (device: string) => inspector.delete(`${path}/lock?device=${device}`);
  // Asks as the admin and without applyLock, so the question itself neither takes nor renews a
  // lock. It is the presence of the key that counts, whatever its value.
  const isLocked = async () => "lockedBy" in (await admin.get(path)).json;
  // The laptop takes the document twice but gives it back once: the lock is kept by device and
  // isn't a count of requests. The phone still has it afterwards, so the document stays locked.
  for (const device of ["phone", "laptop", "laptop"]) await take(device);
  await giveBack("laptop");
  expect(await isLocked()).toBe(true);
  await giveBack("phone");
  expect(await isLocked()).toBe(false);

  // Both devices take the document, but only the phone's copy is kept for sending.
  const [sent] = [await take("phone"), await take("laptop")];
  // Sending from the phone gives back the phone's part alone. The laptop's part remains until the
  // delete without a device frees the document altogether.
  await inspector.put(`${path}?device=phone`, sent.json);
  expect(await isLocked()).toBe(true);
  await inspector.delete(`${path}/lock`);
  expect(await isLocked()).toBe(false);
});

test("a document is created once, under the id that was kept for it", async () => {
  const { inspector } = examples;
  // Asks for an id in advance, 24 hexadecimal digits, so that a document can be referred to before
  // it is sent.
  const formId = (await inspector.get("form/id")).json;
  expect(formId).toMatch(/^[0-9a-f]{24}$/);
  expect((await create(inspector, { formId })).json.formId).toBe(formId);
  // The same formId but a new copy id, as create() makes one for each call. It is therefore no
  // repetition, and the existing document must not be replaced.
  expect((await create(inspector, { formId })).status).toBe(409);

  // An id made on the device doesn't have the server's form, so the document gets another one.
  // That the second attempt is refused shows that the server still knows it by the local ids.
  const local = { formId: "m1x2-abc", creatorUUID: "m1x2-abc_phone" };
  expect((await create(inspector, local)).json.formId).toMatch(/^[0-9a-f]{24}$/);
  expect((await create(inspector, local)).status).toBe(409);
  // Freeing a document that the server has never received succeeds, so a device can give back a
  // lock without knowing whether its document has arrived.
  expect((await inspector.delete("form/m1x2-never-sent/lock")).status).toBe(200);
});

test("a document is stored, however long the values are that its title is made of", async () => {
  // Five characters repeated 2000 times make 10,000. The title is cut to 2000 of them, while the
  // value in data must come back whole.
  const note = "seam ".repeat(2000);
  const { status, json } = await create(examples.admin, { title: note, data: [{ k: "note", v: note }] });
  expect([status, json.title.length, json.data[0].v]).toEqual([200, 2000, note]);
});

test("documents are really looked for", async () => {
  const { admin } = examples;
  // Returns titles rather than a number, so that a failing case shows which documents were found.
  // The empty limit and skip are sent on purpose and must not end in an empty list.
  const titles = async (query: string) =>
    (await admin.get(`form/?limit=&skip=0&page=1&${query}`)).json.forms.map(
      (form: { title: string }) => form.title,
    );
  const tags = (await admin.get("tag/")).json;
  const rejected = tags.find((tag: { name: string }) => tag.name === "Rejected").tagId;

  // The three documents found for "Lotus" supply the dates for the ranges below, so the cases
  // follow the example data instead of naming fixed days. The ranges take a higher index as the
  // earlier date.
  const dates = (await admin.get("form/?search=Lotus")).json.forms.map(
    (form: { sortDate: string }) => form.sortDate,
  );
  // Cuts an ISO timestamp down to its first ten characters, as in 2000-01-31.
  const day = (index: number) => dates[index].slice(0, 10);
  const [{ formId }] = (await admin.get("form/?search=FO-10231")).json.forms;

  // A query and how many documents it has to find. Words may stand anywhere, quoted words must be
  // adjacent and in order, and accents and case don't matter. In fieldValues, two hyphens make a
  // range that may be open at one end: "lot:700--" means 700 or more. The case with start and end
  // is given the dates of two documents and expects one, so its bounds aren't both included. New
  // example documents with such words or dates change these counts.
  const cases: [string, number][] = [
    ["search=open seam", 1],
    ["search=FO-102*1 lotus", 2],
    ["search=Lotus * Works FO-102*1", 2],
    ['search=FO-102 "open seam"', 1],
    ["search=“open seam”", 1],
    ['search="seam open"', 0],
    ["search=nowhere", 0],
    ["search=ÖPÉN séam", 1],
    ["search=seam*open*seam", 0], // a star stays within one value
    ["search=a*a*a*a*a*a*a*a*!", 0],
    ['search="]', 0],
    ["search=FO-10231 12", 2],
    ["search=FO-10231 zq", 0],
    ["search=FO-10231 F*O-*1", 2],
    ["search=FO-10231 %01", 2],
    [`search=FO-102 ${formatDate(parseDate(day(0), "Y-m-d")!, DATE_FORMAT)}`, 1],
    [`search=${formId}`, 1],
    [`search=${formId.slice(0, -1)}`, 0], // else a number such as 343 would find all that was made on some days
    [`tag=${rejected}`, 1],
    [`template=${inspectionId}&ntag=${rejected}&search=FO-102`, 2],
    [`template=${inspectionId}&fieldValues=findings.severity:major`, 2],
    [
      `template=${inspectionId}&fieldValues=findings.severity:major&fieldValues=findings.severity:critical`,
      2,
    ],
    [`template=${inspectionId}&fieldValues=supplier:NOR&fieldValues=supplier-display:lotus*`, 3],
    [`template=${inspectionId}&fieldValues=supplier:LOT&fieldValues=lot:640.0`, 1],
    [`template=${inspectionId}&fieldValues=lot:700--`, 2],
    [`template=${inspectionId}&fieldValues=lot:many`, 0],
    [`template=${inspectionId}&fieldValues=order:o-102`, 3],
    [`template=${inspectionId}&fieldValues=supplier:otus&fieldValues=supplier-display:otus`, 3],
    [`template=${inspectionId}&fieldValues=supplier:LO`, 0], // a part of what a list gives is nothing
    [`template=${inspectionId}&fieldValues=result:rejec`, 1],
    [`template=${inspectionId}&fieldValues=order:A--Z`, 0],
    [`template=${inspectionId}&fieldValues=date:${day(1)}--${day(0)}`, 2],
    [`template=${inspectionId}&fieldValues=result:&search=FO-102`, 1],
    [`start=${dates[2]}&end=${dates[1]}`, 1],
    ["locked=true", 0],
  ];
  // One query at a time, with the query as the message, since a bare length wouldn't tell which
  // case has failed.
  for (const [query, count] of cases) expect(await titles(query), query).toHaveLength(count);

  // The limit cuts the list to one document, but total still counts the three that match. The
  // entries in data are left out of lists.
  const answer = (await admin.get("form/?search=FO-102&limit=1")).json;
  expect(answer.forms).toHaveLength(1);
  expect(answer.total).toBe(3);
  expect(answer.forms[0]).toMatchObject({ templateName: "Final Inspection", hasTree: true });
  expect(answer.forms[0]).not.toHaveProperty("data");
});

test("numbers are found as they are shown, also with a decimal comma", async () => {
  // Sums such as 0.1 + 0.2 are stored as 0.30000000000000004, and 0.1 * 0.7 as
  // 0.06999999999999999. People see 0.3 and 0.07 and have to find the documents by that.
  const data = [
    { k: "lot", v: 0.1 + 0.2 },
    { k: "sample", v: 1234567890123456 },
    { k: "mass", v: 77.4125 },
    { k: "loss", v: 0.1 * 0.7 },
    { k: "price", v: 98765 },
    { k: "remark", v: 12.25 },
    { k: "rest", v: 0 },
  ];
  const { formId } = (await create(examples.admin, { data })).json;
  // Searches with a decimal comma are sent as this user. The admin's searches below use the comma
  // between thousands instead, so the same sign is read in two ways.
  const analyst = await TestClient.signedIn(examples.server.address, "analyst@vexo.example");
  const values = ["lot:0.3", `lot:${0.1 + 0.2}`, "sample:1234567890123456"];
  // The sum is looked for both as 0.3 and with its full digits, and the sample with 16 digits must
  // not lose any of them.
  const filters = [...values, "remark:12,25"].map((value) => `template=${inspectionId}&fieldValues=${value}`);
  // The list must have exactly this one document. In the last query both words have to match:
  // "0,00" is the zero in rest, and 98765 is the price.
  for (const query of [...filters, "search=77,4125", "search=0,07", "search=0,00 98765"])
    expect((await analyst.get(`form/?${query}`)).json.forms, query).toMatchObject([{ formId }]);
  // A further zero at the end and separated thousands still mean the same number. 9,876.00 is
  // 9876, which is merely how 98765 begins, and so it must find nothing.
  for (const [number, count] of [
    ["77.41250", 1],
    ["98,765.00", 1],
    ["9,876.00", 0],
  ])
    expect((await examples.admin.get(`form/?search=${number}`)).json.total, `${number}`).toBe(count);
});

test("a thousand order numbers are looked for at once", async () => {
  const { admin } = examples;
  // Uses total, which doesn't depend on how many documents fit into one answer.
  const found = async (query: string) =>
    (await admin.get(`form/?template=${inspectionId}&${query}`)).json.total;
  const one = "fieldValues=order:FO-10231";
  // The 999 other values are sent once as plain numbers and once as patterns with a star. Together
  // with the real one they make 1000 alternatives for one key, so the result must equal that of
  // the real one alone.
  for (const end of ["", "*"]) {
    const others = Array.from({ length: 999 }, (_, place) => `fieldValues=order:X-${place}${end}`);
    expect(await found([...others, one].join("&"))).toBe(await found(one));
  }
  // Without this, the comparisons above would also hold if nothing were found at all.
  expect(await found(one)).toBeGreaterThan(0);
});

test("results are found by the decimals that their field shows, chosen buttons by their labels", async () => {
  const { admin } = examples;
  // Key, keyName and label differ for both buttons, so a search that went by the wrong one of them
  // would show up in the counts.
  const buttons = [
    { xtype: "radio", key: "bad", keyName: "no", boxLabel: "Not passed" },
    { xtype: "radio", key: "good", keyName: "yes", boxLabel: "Passed" },
  ];
  // The field total has no decimalPrecision and is found by two decimals, share by the one decimal
  // it asks for.
  const items = [
    { xtype: "numberfield", key: "total" },
    { xtype: "numberfield", key: "share", decimalPrecision: 1 },
    { xtype: "radiogroup", key: "verdict", shallow: true, items: buttons },
  ];
  const keyMap = [
    { key: "total", type: "number" },
    { key: "share", type: "number" },
    { key: "verdict", type: "string" },
  ];
  const { templateId } = (await admin.post("template/", { name: "Bill", pages: [{ items }], keyMap })).json;
  const entries = { total: 1981.56753795, share: 12.25, verdict: "no" };
  const add = (values: object) =>
    admin.post("form/", { templateId, data: Object.entries(values).map(([k, v]) => ({ k, v })) });
  // This document names the button by its present keyName, "no". The next one has a name that no
  // button has, and is recognised by the button that is set, bad.
  await add(entries);
  await add({ verdict: "failed", bad: true, share: -12.25 }); // by the former name of its button
  const found = async (value: string) =>
    (await admin.get(`form/?template=${templateId}&fieldValues=${value}`)).json.forms.length;
  const values = [
    "total:1981.57",
    "total:1981.56",
    "total:1981.57--",
    "share:12.3",
    "share:12.2",
    "share:-12.3",
    "share:-12.2",
    "verdict:not passed",
    "verdict:passed",
    "verdict:not",
  ];
  // In the order of values: 1981.56753795 is shown as 1981.57, so 1981.56 finds nothing, and the
  // open range from 1981.57 includes it although the stored number is smaller. 12.25 is shown as
  // 12.3 and -12.25 as -12.3, so halves are rounded away from zero. Both documents have the label
  // "Not passed", which is found by its beginning "not" but not by "passed".
  expect(await Promise.all(values.map(found))).toEqual([1, 0, 1, 1, 0, 1, 0, 2, 0, 2]);
});

test("once an answer is corrected in its template, older documents go by the new one, whatever button has the former", async () => {
  const { admin } = examples;
  // Builds both versions of the template. The key and itemId of a button stay the same while its
  // name and label change, which is what makes it the same button in both versions.
  const design = (answer: string, more = {}) => {
    const items = Object.entries({ no: answer, yes: "Taken", ...more }).map(([key, keyName]) => {
      return { xtype: "radio", itemId: `_${key}`, key, keyName, boxLabel: keyName };
    });
    const group = { xtype: "radiogroup", itemId: "_verdict", key: "verdict", shallow: true, items };
    const keyMap = ["verdict", "no", "yes"].map((key) => ({ key }));
    return { name: "Verdicts", pages: [{ items: [group] }], keyMap };
  };
  const { templateId, lastChange } = (await admin.post("template/", design("Rejekted"))).json;
  // The document stores the former name and also which button was set. The second entry is what
  // later decides between two buttons.
  const data = [
    { k: "verdict", v: "Rejekted" },
    { k: "no", v: true },
  ];
  const { formId } = (await admin.post("form/", { templateId, data })).json;
  // The button no is now called "Refused", and a new button takes over the former name "Rejekted".
  // Going by the name alone would lead to the new button, which nobody has chosen.
  await admin.put(`template/${templateId}`, { ...design("Refused", { other: "Rejekted" }), lastChange });
  const found = async (text: string) =>
    (await admin.get(`form/?template=${templateId}&search=${text}`)).json.forms.length;
  // The documents may follow their template some time after the answer, so the search is repeated
  // until it finds the new name. Only then does it mean something that the former one finds
  // nothing.
  await expect.poll(() => found("refused")).toBe(1);
  expect(await found("rejekted")).toBe(0);
  // A data view has to give the new name, too, not the one that was stored.
  const projection = { templateProjections: [{ templateId, keys: { verdict: "verdict" } }] };
  const { dataViewId } = (await admin.post("dataviews/", { name: "V", isTql: true, projection })).json;
  const { json } = await admin.post("dataviews/query", { dataViewId });
  expect(json.projection.data).toMatchObject([{ verdict: "Refused" }]);

  const taken = (await admin.get(`form/${formId}/?applyLock=true`)).json;
  const other = [
    { k: "verdict", v: "Taken" },
    { k: "yes", v: true },
  ];
  await admin.put(`form/${formId}`, { ...taken, data: other });
  // The history also speaks of "Refused" as the replaced answer, though the document was sent with
  // the former name. The entries of the single buttons, no and yes, don't appear in it.
  const [, change, last] = (await admin.get(`form/${formId}/history`)).json;
  expect([change.data, last.data]).toEqual([
    [{ k: "verdict", v: "Refused" }],
    [{ k: "verdict", v: "Taken" }],
  ]);
});

test("an answer that is labelled anew goes by its label for searches, data views and the watchlist, too", async () => {
  const { admin, inspector } = examples;
  // Here just the label changes and the keyName stays "Rejected", so the stored data remains valid
  // and it is the shown text that has to follow.
  const design = (boxLabel: string) => {
    const button = { xtype: "radio", itemId: "_no", key: "no", keyName: "Rejected", boxLabel };
    const group = { xtype: "radiogroup", itemId: "_result", key: "result", shallow: true, items: [button] };
    return { name: "Lots", pages: [{ items: [group] }], keyMap: [{ key: "result" }, { key: "no" }] };
  };
  const { templateId, lastChange } = (await admin.post("template/", design("Rejected"))).json;
  const data = [
    { k: "result", v: "Rejected" },
    { k: "no", v: true },
  ];
  await inspector.post("form/", { templateId, data });
  await admin.put(`template/${templateId}`, { ...design("Sent Back"), lastChange });
  const found = async (text: string) =>
    (await admin.get(`form/?template=${templateId}&search=${text}`)).json.forms.length;
  // Waits for the documents to catch up with the template before the data view is queried.
  await expect.poll(() => found("sent back")).toBe(1);

  const projection = { templateProjections: [{ templateId, keys: { result: "result" } }] };
  const { dataViewId } = (await admin.post("dataviews/", { name: "V", isTql: true, projection })).json;
  const { json } = await admin.post("dataviews/query", { dataViewId });
  expect(json.projection.data).toMatchObject([{ result: "Sent Back" }]);

  // The rule names the new label, while the document posted next still carries the stored name
  // "Rejected". It matches only if the two are brought together before comparing.
  const restrictor = { segments: [{ data: [{ k: "result", v: "Sent Back" }] }] };
  await admin.post("watchlist/rules", { templateId, restrictor });
  await inspector.post("form/", { templateId, title: "Lot 7", data });
  // The notification may come after the answer to the post, hence the polling.
  await expect.poll(async () => (await admin.get("notification/")).text).toContain("Lot 7");
});

test("who edits a document by an older template brings no results of former formulas, but all that was entered", async () => {
  const { admin, inspector, inspectorRole } = examples;
  const keyMap = ["price", "limit", "total", "fee", "verdict", "third"].map((key) => ({ key }));
  // The key third is a number field, so its result is shown rounded; the others are text fields.
  const items = keyMap.map(({ key }) => ({ xtype: key === "third" ? "numberfield" : "textfield", key }));
  const fee = { display: "{fee}", formula: "{price} + 1" };
  const third = { display: "{third}", formula: "{price} / 3" };
  const calculations = [fee, third, { display: "{total}", formula: "{price} * 3" }];
  const bill = { name: "Bill", pages: [{ items }], keyMap, calculations, titleTpl: "{total} €" };
  const former = (await admin.post("template/", bill)).json;
  // This lastChange marks the template before its formulas change. Sent as templateChange, it
  // tells the server which formulas the results in a document come from.
  const { templateId, lastChange } = former;
  // Four cases in one change: fee keeps its formula, third gets one that differs in the last
  // digits at most, total really changes, and verdict gets a formula where it had none.
  const changed = [
    fee,
    { ...third, formula: "{price} * (1 / 3)" }, // looks the same in its field
    { display: "{total}", formula: "{price} * 2" },
    { display: "{verdict}", formula: "{price} > {limit} ? 'Fail' : 'Pass'" },
  ];
  const present = (await admin.put(`template/${templateId}`, { ...former, calculations: changed })).json;
  // With a price of 5, the former formulas give a total of 15 and a fee of 6. The 99 was therefore
  // entered by hand, and so was the verdict, which had no formula at that time.
  const sent = { price: 5, total: 15, fee: 99, verdict: "Good", third: 5 / 3 }; // the fee was corrected
  const data = Object.entries(sent).map(([k, v]) => ({ k, v }));
  // Sends the same values as a new document or as an edit and returns what the tests compare. An
  // edit takes the document first; a new one says by begunWith which template it was begun with.
  // The attachment is uploaded beforehand under a local id and then passed along in the body.
  const storedAfter = async (path: string, templateChange: string, method: "POST" | "PUT" = "POST") => {
    const taken =
      method === "PUT" ? (await admin.get(`${path}/?applyLock=true`)).json : { begunWith: lastChange };
    const attachments = (await attach(admin, "form/m1x2-bill/attach/?phantom=true", ["bill.svg"])).json;
    const body = { ...taken, templateId, title: "15 €", data, templateChange, attachments };
    const { formId, remarks } = (await admin.send(method, path, body)).json;
    const stored = (await admin.get(`form/${formId}`)).json;
    const values = Object.fromEntries(stored.data.map(({ k, v }: DataEntry) => [k, v]));
    return { formId, remarks, title: stored.title, values };
  };
  const remarks = ['These results have changed since you saw them: "total".'];
  // The total becomes 5 * 2 = 10 and the title, made from it, follows. The fee of 99 and the
  // verdict stay, because they were entered. Third becomes 1.6666666666666665 instead of
  // 1.6666666666666667, but isn't mentioned in the remarks, as both look the same in the field.
  const renewed = { remarks, title: "10 €", values: { ...sent, total: 10, third: 5 * (1 / 3) } };
  const { formId, ...created } = await storedAfter("form/", lastChange);
  expect(created).toEqual(renewed);
  expect(await storedAfter(`form/${formId}`, lastChange, "PUT")).toEqual({ formId, ...renewed });
  // The same values, sent with the present state of the template, are no former results: the total
  // of 15 is kept as it came, and there is nothing to remark.
  const unchanged = { remarks: [], title: "15 €", values: sent };
  expect(await storedAfter("form/", present.lastChange)).toMatchObject(unchanged);

  // Hides the total from the inspector's role. The remark about a changed result would give away
  // that it exists, so the inspector must get none.
  const hidesTotal = { isBlacklist: true, keyRestrictions: [{ key: "total", type: 2 }] };
  const accessRestriction = { ...hidesTotal, userRoleIds: [inspectorRole.roleId], tagIds: [] };
  await admin.put(`template/${templateId}/settings/accessrestrictions`, accessRestriction);
  await admin.post(`template/publish/${templateId}`);
  const unseen = await inspector.post("form/", { templateId, data, templateChange: lastChange });
  expect(unseen.json).toMatchObject({ remarks: [] });

  // What others have entered meanwhile is no result, either.
  const begun = { templateId, begunWith: lastChange, templateChange: lastChange, data: [{ k: "fee", v: 6 }] };
  // The document is stored with the present state of the template and later edited with both
  // states.
  const path = `form/${(await admin.post("form/", { ...begun, templateChange: present.lastChange })).json.formId}`;
  const taken = (await admin.get(path)).json;
  const edits = [
    { k: "verdict", v: "Good", templateChange: present.lastChange },
    { k: "limit", v: 7, templateChange: lastChange },
  ];
  // Both edits start from the same copy. The first enters a verdict under the present template;
  // the second comes with the former template and doesn't have that verdict. It must not be
  // dropped as a result of a formula, since somebody has typed it.
  for (const { templateChange, ...entry } of edits)
    await admin.put(path, { ...taken, data: [...begun.data, entry], templateChange });
  const joined = (await admin.get(path)).json;
  expect(joined.data).toContainEqual({ k: "verdict", v: "Good" });
});

test("roles and grants decide who may do what", async () => {
  const { admin, inspector } = examples;
  const { formId } = (await create(admin)).json;
  // The inspector sees the document in the list, but the list already says that it can't be
  // edited, in agreement with the refusals that follow.
  const listed = (await inspector.get(`form/?form=${formId}`)).json.forms[0];
  expect(listed).toMatchObject({ editable: false, permissible: false });
  expect((await inspector.get(`form/${formId}/?applyLock=true`)).status).toBe(403);
  expect((await inspector.delete(`form/${formId}`)).status).toBe(403);

  const { userId } = (await admin.get("users/profile/")).json.find(
    (user: { email: string }) => user.email === "inspector@vexo.example",
  );
  const path = `form/${formId}/authorizations`;
  // Grants one single edit. The grant doesn't include seeing the grants themselves, which is why
  // the next request is refused.
  await admin.put(`${path}/${userId}`, { userId, view: true, edit: true, endCount: 1, endDate: null });
  expect((await inspector.get(`${path}/`)).status).toBe(403);
  const taken = (await inspector.get(`form/${formId}/?applyLock=true`)).json;
  // Sending back an unchanged copy must not use up the one edit, or taking a document and giving
  // it back would cost the right to change it.
  expect((await inspector.put(`form/${formId}`, taken)).status, "it was no edit").toBe(200);
  // The id lets the server recognise this edit when it is sent once more.
  const edited = { ...taken, id: "copy", title: "Edited" };
  expect((await inspector.put(`form/${formId}`, edited)).status).toBe(200);
  // The one edit is used up, but its answer may have been lost.
  expect((await inspector.put(`form/${formId}`, edited)).status).toBe(200);
  // The same id with other content is a new edit, and the grant has none left. The text tells the
  // user that nothing typed is lost.
  for (const other of [{ data: [{ k: "order", v: "another edit" }] }, { title: "Another edit" }])
    expect(await inspector.put(`form/${formId}`, { ...taken, id: "copy", ...other })).toMatchObject({
      status: 403,
      text: expect.stringContaining("Your changes stay on this device"),
    });
  expect((await inspector.get(`form/${formId}/?applyLock=true`)).status).toBe(403);
  // Even with the right to edit withdrawn, the stored edit may come again: it would change
  // nothing, and a refusal would make the device believe that it hadn't arrived.
  await admin.put(`${path}/${userId}`, { userId, view: true, edit: false, endCount: null, endDate: null });
  const arrived = await inspector.put(`form/${formId}`, edited);
  expect(arrived.status, "nothing is left to be done").toBe(200);
});

test("a partner sees what is shared, and the document can be edited on one side only", async () => {
  const { admin, partner } = examples;
  // The link to a task belongs to the owner's side; it is followed below through sharing and an
  // edit by the partner.
  const [{ id: taskEventId }] = (await admin.get("taskevent")).json;
  const { formId } = (await create(admin, { taskEventId })).json;
  // Before it is shared, the document doesn't exist for the partner: 404, where a missing right to
  // edit gives 403.
  expect((await partner.get(`form/${formId}`)).status).toBe(404);

  const [{ tenantId }] = (await admin.get(`template/${inspectionId}/sync/`)).json;
  // Handing over the document also hands over the right to edit it, so the owner's own admin is
  // refused from here on.
  await admin.put(`form/${formId}/sync/${tenantId}`);
  expect((await admin.get(`form/${formId}/?applyLock=true`)).status).toBe(403);
  const taken = (await partner.get(`form/${formId}/?applyLock=true`)).json;
  expect(taken.sync).toMatchObject({ name: "Fjellheim Outdoor", locked: false });
  expect(taken).not.toHaveProperty("taskEventId");
  // Kept as a function because the same copy is sent again below, when the partner no longer has
  // access.
  const send = () => partner.put(`form/${formId}`, { ...taken, id: "copy" });
  await send();
  // The partner's copy had no taskEventId. Its absence must not be taken for a removal, so the
  // owner still has the link.
  expect((await admin.get(`form/${formId}`)).json).toMatchObject({ taskEventId });

  // Without a tenant in its path, this request gives the document back: the partner can still see
  // it but not take it. The delete below then ends the sharing, and the partner gets 404 again.
  await partner.put(`form/${formId}/sync/`);
  expect((await partner.get(`form/${formId}/?applyLock=true`)).status).toBe(403);
  expect((await admin.get(`form/${formId}`)).json.sync).toMatchObject({ clientId: tenantId, locked: false });
  await admin.delete(`form/${formId}/sync/`);
  expect((await partner.get(`form/${formId}`)).status).toBe(404);
  // Access has ended, yet the repeated copy is accepted, because its content has been stored
  // before.
  expect((await send()).status, "it has arrived, and only its answer was lost").toBe(200);

  // This way of sharing, with locked set, lets the partner read but not edit, and names the owner
  // among the partners.
  expect((await admin.post(`forms/${formId}/share`, { tenantId, locked: true })).json).toMatchObject({
    tenantId,
  });
  expect((await partner.get(`form/${formId}`)).json).toMatchObject({
    editable: false,
    partners: [{ name: "Fjellheim Outdoor", isOwner: true }],
  });
  // The answer is keyed by document id, as several can be asked for at once.
  expect((await admin.post("forms/share/partners", { formIds: [formId] })).json[formId]).toHaveLength(1);
});

test("a tag takes the place of another one of its group, and changes nothing for who has the document", async () => {
  const { admin, inspector } = examples;
  const { formId } = (await create(inspector)).json;
  // The inspector holds the document during the tagging below, and this copy has none of the tags
  // set meanwhile.
  const taken = (await inspector.get(`form/${formId}/?applyLock=true`)).json;
  // Maps names to ids so that the requests below can be read by name.
  const tags = Object.fromEntries(
    (await admin.get(`tag/authorized/?template=${inspectionId}`)).json.map(
      (tag: { name: string; tagId: string }) => [tag.name, tag.tagId],
    ),
  );
  await admin.put(`form/${formId}/tag/${tags.Urgent}`);
  await admin.put(`form/${formId}/tag/${tags["In Review"]}`);
  // Rejected takes the place of the tag set just before, which is of its group. Urgent isn't of
  // that group and stays.
  const { json } = await admin.put(`form/${formId}/tag/${tags.Rejected}`);
  expect(json).toMatchObject({
    tagIds: [tags.Urgent, tags.Rejected],
    tagInfo: { [tags.Rejected]: { name: "Rejected" } },
    editable: true,
  });
  expect((await inspector.get(`userinfo/form/${formId}/tag/${tags.Rejected}`)).json).toContain(
    "Ingrid Solberg",
  );
  expect((await inspector.put(`form/${formId}/tag/${tags.Approved}`)).status).toBe(403);

  // What the editor did to the tags counts, what others did meanwhile stays.
  const sent = await inspector.put(`form/${formId}`, { ...taken, tags: [tags.Approved] });
  // Approved is refused to the inspector and so isn't added. Urgent and Rejected are missing from
  // what was sent, but they were missing from the copy as well, so nobody meant to remove them.
  expect(sent.json.tags).toEqual([tags.Urgent, tags.Rejected]);
  // Edits the document with the second tag in the list, while the admin sets that tag in between.
  // The id is also used as the new order, so that each call is a real edit.
  const reviewed = async (id: string) => {
    const open = (await inspector.get(`form/${formId}/?applyLock=true`)).json;
    const now = [tags.Urgent, tags["In Review"]];
    await admin.put(`form/${formId}/tag/${tags["In Review"]}`); // a colleague means the same
    return (await inspector.put(`form/${formId}`, { ...open, id, tags: now, data: [{ k: "order", v: id }] }))
      .json.tags;
  };
  // In the first call the tag is new to the inspector's copy, so setting it is part of the edit
  // and it stays. In the second the copy already has it, so it is no decision of that edit, which
  // clears it.
  expect(await reviewed("one")).toEqual([tags.Urgent, tags["In Review"]]);
  expect(await reviewed("two"), "cleared by the next edit").toEqual([tags.Urgent]);

  // Approved makes the document uneditable, and taking it off undoes that. A tag given at creation
  // also records who has set it.
  const tagged = (await create(admin, { tags: [tags.Urgent] })).json.formId;
  expect((await admin.put(`form/${tagged}/tag/${tags.Approved}`)).json.editable).toBe(false);
  expect((await admin.delete(`form/${tagged}/tag/${tags.Approved}`)).json.editable).toBe(true);
  expect((await inspector.get(`userinfo/form/${tagged}/tag/${tags.Urgent}`)).json).toContain(
    "Ingrid Solberg",
  );
});

test("a family of documents is shown from its eldest, also when it runs in a circle", async () => {
  const { admin } = examples;
  const parent = (await create(admin, { title: "Parent" })).json;
  const child = (await create(admin, { title: "Child", parentIds: [parent.formId] })).json;
  const family = { children: [{ title: "Parent", children: [{ title: "Child", children: [] }] }] };
  // Asked for the child, the tree still starts with the parent.
  expect((await admin.get(`form/${child.formId}/tree`)).json).toMatchObject(family);

  // Now each is the other's parent and there is no eldest. The tree has to start at the document
  // asked for and stop before repeating it, hence the empty children below "Child".
  await admin.put(`form/${parent.formId}`, { ...parent, parentIds: [child.formId] });
  expect((await admin.get(`form/${parent.formId}/tree`)).json).toMatchObject(family);
});

/**
 * The parts of a document's JSON that tell what somebody had seen when deciding on a tag. Within
 * this module the name hides the browser's global type Document.
 */
interface Document {
  lastChange: string;
  tags: string[];
  attachments: { createdAt: string }[];
}

test("nobody decides on what they haven't seen", async () => {
  const { admin, inspector } = examples;
  const path = `form/${(await create(inspector)).json.formId}`;
  // Attaches a file as the admin, who also sets the tags below. The owner read from the result
  // identifies the admin's attachments for attachedAt.
  const attachOwn = async () => (await attach(admin, `${path}/attach/`, ["own.svg"])).json[0];
  const { owner } = await attachOwn();
  // Approved and Rejected share a group and so exclude each other; Urgent has none, as JSON leaves
  // out an undefined member. Approved also locks the document.
  const [approved, rejected, urgent] = await Promise.all(
    ["Approved", "Rejected", "Urgent"].map(async (name) => {
      const group = name === "Urgent" ? undefined : "Verdict";
      return (await admin.post("tag/", { name: `${name} here`, group, lockForm: name === "Approved" })).json;
    }),
  );
  // Sets a tag and tells the server which state the decision is based on: the last change, the
  // tags, joined by commas, and the attachments. It returns just the status, so an expectation can
  // compare several attempts at once.
  const tag = async ({ tagId }: { tagId: string }, { lastChange, tags, attachments }: Document) => {
    const seen = `lastChange=${lastChange}&tags=${tags}&attachedAt=${attachedAt(attachments, owner)}`;
    return (await admin.put(`${path}/tag/${tagId}?${seen}`)).status;
  };
  const seen = async () => (await admin.get(path)).json;
  const first = await seen();
  await inspector.put(path, { ...(await inspector.get(`${path}?applyLock=true`)).json, title: "Corrected" });
  // The title was corrected after the first look, so the approval is refused. Urgent passes with
  // the same outdated state, since it excludes no other tag and locks nothing.
  expect([await tag(approved, first), await tag(urgent, first)], "changed since").toEqual([409, 200]);
  const second = await seen();
  expect(await tag(rejected, second)).toBe(200);
  // The second state has no rejection yet. Approving by it would silently replace a verdict that
  // the user hasn't seen.
  expect(await tag(approved, second), "rejected since").toBe(409);
  const { text } = await admin.put(`${path}/tag/${approved.tagId}?lastChange=${second.lastChange}&tags=`);
  expect(text, "many refusals open one box, as they say the same").not.toContain(second.title);
  const third = await seen();
  await attach(inspector, `${path}/attach/`, ["certificate.svg"]);
  // The inspector's certificate comes after the third look and the admin's own file after that.
  // Adding just the own file to the copy must not hide that the certificate, which is older, is
  // still unseen.
  third.attachments.push(await attachOwn());
  expect(await tag(approved, third), "attached since").toBe(409);
  const fourth = await seen();
  // An own attachment made after the last look is no news to the one who decides, so the approval
  // goes through and replaces the rejection that the fourth state shows.
  await attachOwn();
  expect(await tag(approved, fourth)).toBe(200);
});

test("an edit is stored, but not its decision on what others have changed or attached meanwhile", async () => {
  const { admin, inspector } = examples;
  const path = `form/${(await create(inspector)).json.formId}`;
  const verdict = async (name: string, lockForm = false) =>
    (await admin.post("tag/", { name, group: "Outcome", lockForm })).json.tagId;
  // Both tags are in one group, and Passed locks the document. Failed is the one set at first, and
  // the one that has to survive.
  const [passed, failed] = [await verdict("Passed", true), await verdict("Failed")];
  const take = async (client: TestClient) => (await client.get(`${path}?applyLock=true`)).json;
  // Makes a changed copy and leaves the one taken as it is, so its tags and attachments can still
  // be read.
  const edited = (taken: { data: DataEntry[] }, k: string, v: string | number) => ({
    ...taken,
    data: [...taken.data, { k, v }],
  });
  await admin.put(`${path}/tag/${failed}`);

  // Functions rather than promises, so that each change happens inside the loop, after the admin
  // has taken a copy.
  const changes = {
    "another edit": async () => inspector.put(path, edited(await take(inspector), "lot", 5)),
    "another attachment": () => attach(inspector, `${path}/attach/`, ["certificate.svg"]),
  };
  for (const [name, change] of Object.entries(changes)) {
    const taken = await take(admin);
    // Without this, the inspector couldn't take the document for the other edit.
    await admin.delete(`${path}/lock`);
    await change();
    const [own] = (await attach(admin, `${path}/attach/`, ["own.svg"])).json;
    // The admin's own file was attached last, but it doesn't show knowledge of what the inspector
    // did before it.
    const seen = attachedAt([...taken.attachments, own], own.owner);
    // In the second round, data has two entries for summary, the stored one and the one appended
    // here. The appended value has to be stored.
    const sent = { ...edited(taken, "summary", name), id: name, tags: [passed], attachedAt: seen };
    const remarks = [expect.stringContaining('"Passed" wasn\'t set: others have changed')];
    // The edit and the decision part ways: the summary is stored, while Failed stays and a remark
    // says why.
    expect((await admin.put(path, sent)).json).toMatchObject({ tags: [failed], remarks });
    // The repeated copy changes nothing, but must bring the remark again, since the user may not
    // have seen the first answer.
    expect((await admin.put(path, sent)).json, "the answer was lost").toMatchObject({ remarks });
    const { data, tags } = (await admin.get(path)).json;
    expect([data, tags]).toEqual([expect.arrayContaining([{ k: "summary", v: name }]), [failed]]);
  }
  // The counterpart: nothing has happened since this copy was taken, so Passed is set without a
  // remark.
  const approved = { ...(await take(admin)), tags: [passed] };
  expect((await admin.put(path, approved)).json).toMatchObject({ tags: [passed], remarks: [] });
});

test("a tag that an editor may not take off keeps others of its group away, unless it goes with the edit", async () => {
  const { admin, inspector } = examples;
  // Adds a tag to the group "State" unless the given members say otherwise, and resolves to its
  // id.
  const add = async (sent: object) => (await admin.post("tag/", { group: "State", ...sent })).json.tagId;
  // Open and Waiting may be set by anybody, while Closed doesn't have that permission. Checked
  // goes away by itself with an edit.
  const open = await add({ name: "Open", authorizeAll: true });
  const waiting = await add({ name: "Waiting", authorizeAll: true });
  const closed = await add({ name: "Closed" });
  const checked = await add({ name: "Checked", clearOnEdit: true });
  const path = `form/${(await create(inspector, { tags: [waiting] })).json.formId}`;
  // Sends a real edit as the inspector, with the id as the new lot, and adds the tags to those the
  // copy has. Nothing is removed explicitly, so it is the group that decides what has to go.
  const submit = async (id: string, tags: string[]) => {
    const taken = (await inspector.get(`${path}?applyLock=true`)).json;
    const sent = { ...taken, id, tags: [...taken.tags, ...tags], data: [{ k: "lot", v: id }] };
    const { tags: stored, remarks, data } = (await inspector.put(path, sent)).json;
    return { stored, remarks, data };
  };
  await admin.put(`${path}/tag/${closed}`);
  const remarks = [`"Open" wasn't set: the document has "Closed", which you may not remove.`];
  // Open can't replace Closed, which the inspector may not take off. The lot is stored all the
  // same, and a remark explains the tag.
  expect(await submit("1", [open])).toEqual({ stored: [closed], remarks, data: [{ k: "lot", v: "1" }] });
  // Checked takes the place of Closed. As an edit clears Checked anyway, it doesn't stand in the
  // way of Open.
  await admin.put(`${path}/tag/${checked}`);
  expect(await submit("2", [open])).toMatchObject({ stored: [open], remarks: [] });

  // These two were put into one group later.
  const other = await add({ name: "Settled", group: "" });
  await admin.put(`${path}/tag/${other}`);
  // Moving the tag into the group leaves the document with two tags of one group, a state that
  // setting tags one by one wouldn't produce.
  await admin.put(`tag/${other}`, { name: "Settled", group: "State" });
  // An edit that doesn't touch the tags must leave both in place, and setting Open, which is there
  // already, is no conflict either. Waiting would have to replace Settled, which the inspector may
  // not remove.
  expect(await submit("3", [])).toMatchObject({ stored: [open, other], remarks: [] });
  expect((await inspector.put(`${path}/tag/${open}`)).json.tagIds).toEqual([open, other]);
  expect((await inspector.put(`${path}/tag/${waiting}`)).status).toBe(409);
});

test("a copy whose answer was lost comes again with what was typed since; any other is a conflict", async () => {
  const { admin, inspector } = examples;
  const saying = (v: string) => ({ data: [{ k: "order", v }] });
  // The id names the copy, formId and creatorUUID name the document on its device, and sentAt puts
  // the attempts to send it in order.
  const local = { id: "copy-1", formId: "m1x2-def", creatorUUID: "m1x2-def_phone", sentAt: 1 };
  const { formId } = (await create(inspector, local)).json;
  // The same copy with a higher sentAt: its newer content goes into the existing document, and no
  // second one is made.
  const again = await create(inspector, { ...local, ...saying("added"), sentAt: 3 });
  expect(again.json).toMatchObject({ formId, ...saying("added") });
  // Attempt 2 arrives after attempt 3 and would bring back older content, so it is refused. The
  // next two come late enough, but with another copy id or from another user.
  expect((await create(inspector, { ...local, sentAt: 2 })).status, "overtaken").toBe(409);
  expect((await create(inspector, { ...local, sentAt: 4, id: "copy-2" })).status, "other copy").toBe(409);
  expect((await create(admin, { ...local, sentAt: 4 })).status, "other user").toBe(409);

  const path = `form/${formId}`;
  const taken = { ...(await inspector.get(`${path}/?applyLock=true`)).json, id: "copy-3" };
  await inspector.put(path, { ...taken, ...saying("edited") });
  // The document is no longer locked by the inspector after the first put, yet the same copy may
  // bring what was typed since.
  expect((await inspector.put(path, { ...taken, ...saying("more") })).json).toMatchObject(saying("more"));
  // One creation and three changes, to "added", "edited" and "more", make five rows.
  expect((await admin.get(`${path}/history`)).json).toHaveLength(5);

  const tag = (await admin.post("tag/", { name: "Done", lockForm: true, clearOnEdit: true })).json;
  await admin.put(`${path}/tag/${tag.tagId}`);
  const { json: history } = await admin.get(`${path}/history`);
  // Content that is stored already gets 200 even though the tag locks the document. As nothing is
  // stored, the tag isn't cleared, and the history doesn't grow. Content that differs is refused
  // below.
  const asItWas = await inspector.put(path, { ...taken, ...saying("more") });
  expect([asItWas.status, asItWas.json.tags]).toEqual([200, [tag.tagId]]);
  expect((await admin.get(`${path}/history`)).json).toHaveLength(history.length);
  expect(await inspector.put(path, { ...taken, ...saying("late") }), "locked since").toMatchObject({
    status: 423,
    json: { message: 'This document is locked by the tag "Done".' },
  });
  const [{ templateId: other }] = (await admin.get("template/status")).json.filter(
    (each: { templateId: string }) => each.templateId !== taken.templateId,
  );
  // The tag now applies to another template only, but the document still has it. It must remain
  // known when named as present, and removable, or the document would stay locked for good.
  await admin.put(`tag/${tag.tagId}`, { ...tag, templateIds: [other] });
  const known = await admin.get(`tag/authorized/?template=${taken.templateId}&present=${tag.tagId}`);
  expect(known.json).toContainEqual(expect.objectContaining({ tagId: tag.tagId }));
  expect((await admin.delete(`${path}/tag/${tag.tagId}`)).status, "applies elsewhere by now").toBe(200);

  // The admin's lock holds against a known copy, too, when that would change something. Once it is
  // freed, the same copy is accepted.
  await admin.get(`${path}/?applyLock=true`);
  expect((await inspector.put(path, taken)).status).toBe(423);
  await admin.delete(`${path}/lock`);
  expect((await inspector.put(path, { ...taken, ...saying("late") })).status, "opened since").toBe(200);

  // Adds one entry as the admin under a copy id of its own, so that it counts as the edit of
  // somebody else.
  const add = async (k: string, v: string) => {
    const office = (await admin.get(`${path}/?applyLock=true`)).json;
    await admin.put(path, { ...office, id: `office-${k}`, data: [...office.data, { k, v }] });
  };
  const send = (copy: object, v: string, sentAt: number) =>
    inspector.put(path, { ...copy, ...saying(v), sentAt });
  await add("place", "Hanoi");
  const { data } = (await send(taken, "latest", 2)).json;
  // The copy doesn't know the place, which was added after it was taken, so the place stays beside
  // the new order. Attempt 1 of the same copy then comes too late, after attempt 2.
  expect(data).toEqual([...saying("latest").data, { k: "place", v: "Hanoi" }]);
  expect((await send(taken, "held up", 1)).status).toBe(409);

  const next = { ...(await inspector.get(`${path}/?applyLock=true`)).json, id: "copy-5" };
  // The second of these attempts has the same content as the first, but its number still has to be
  // remembered. Otherwise attempt 2 would pass for the newest below and overwrite with held up
  // content.
  for (const sentAt of [1, 3]) await send(next, "as it was", sentAt);
  await add("remark", "Seen");
  expect((await send(next, "held up", 2)).status).toBe(409);
});

test("what a colleague has added to a new document stays, however often its answer is lost", async () => {
  const { admin, inspector } = examples;
  const local = { id: "copy", formId: "n1x2-def", creatorUUID: "n1x2-def_phone" };
  const saying = (v: string) => ({ data: [{ k: "order", v }] });
  const { formId } = (await create(inspector, { ...local, sentAt: 1 })).json;
  const path = `form/${formId}`;
  // The entry is named after its key, and so is the copy id, to keep the colleague's two edits
  // apart.
  const add = async (k: string) => {
    const office = (await admin.get(`${path}/?applyLock=true`)).json;
    await admin.put(path, { ...office, id: k, data: [...office.data, { k, v: "added" }] });
  };
  await add("place");
  await create(inspector, { ...local, ...saying("more"), sentAt: 2 });
  // The creation is sent a third time, now after a colleague's change, and its lastChange becomes
  // the basis of the edit below.
  const { lastChange } = (await create(inspector, { ...local, ...saying("more"), sentAt: 3 })).json;
  await add("remark");
  // This copy has neither of the colleague's entries: the device knows just its own data. Place
  // was stored before the lastChange given here and remark after it, and neither may count as
  // removed.
  const edited = { ...local, ...saying("typed meanwhile"), templateId: inspectionId, lastChange, sentAt: 4 };
  expect((await inspector.put(path, edited)).status).toBe(200);
  const added = ["place", "remark"].map((k) => ({ k, v: "added" }));
  const all = [...edited.data, ...added];
  // The order of the entries doesn't matter here, and others may be present.
  expect((await admin.get(path)).json.data).toEqual(expect.arrayContaining(all));
});

test("in lists, a document has the photo of its first row, and not only what is drawn on it, for all who may see that", async () => {
  const { admin, inspector, inspectorRole } = examples;
  const upload = async (text: string): Promise<string> =>
    (await admin.send("POST", "file", Buffer.from(text), { "content-type": "image/png" })).json;
  const items = [{ xtype: "dynamicpanel", key: "rows", items: [{ xtype: "canvas", key: "photo" }] }];
  const userRoleIds = [inspectorRole.roleId];
  // Hides the photo from the inspector's role; a thumbnail in a list would otherwise show what the
  // document itself keeps back.
  const keyRestrictions = [{ key: "rows.photo", type: 2 }];
  const template = {
    name: "Rows",
    published: true,
    pages: [{ xtype: "page", items }],
    thumbnailKey: "rows.photo",
    accessRestriction: { userRoleIds, isBlacklist: true, keyRestrictions },
  };
  const { templateId } = (await admin.post("template/", template)).json;
  const photo = await upload("photo");
  // Arranged so that simple choices fail: row 10 comes first in the list and also sorts before row
  // 2 as text, and the drawing of row 2 comes before its photo.
  const files = [
    { key: "rows.10.photo", fileId: await upload("later") },
    { key: "rows.2.photo", property: "canvasSrc", fileId: await upload("drawing") },
    { key: "rows.2.photo", fileId: photo },
  ];
  await admin.post("form/", { templateId, title: "Photos in rows", data: [], files });
  // The admin gets the photo of row 2. For the inspector the document is listed without a
  // thumbnail.
  for (const [client, thumbnail] of [
    [admin, expect.stringContaining(photo)],
    [inspector, undefined],
  ] as const) {
    const { forms } = (await client.get("form/?search=Photos in rows")).json;
    expect(forms.map((form: { thumbnail?: string }) => form.thumbnail)).toEqual([thumbnail]);
  }
});

test("lists show exactly the documents that a role lets a user open", async () => {
  const { admin, inspector, inspectorRole: role } = examples;
  // Gives the case with divs a document to find.
  await create(admin, { divs: ["Asia"] });
  // What the admin can list serves as the full set, in the order of lists. The limit has to stay
  // above the number of documents that the tests have made.
  const everything: { formId: string }[] = (await admin.get("form/?limit=1000")).json.forms;
  const restrictor = { segments: [{ data: [{ k: "order", v: "FO-10231" }] }] };
  const cases = [
    { view: "Own" },
    { view: "" },
    { divs: ["Asia"] },
    { templateIds: [inspectionId] },
    { restrictor },
    {},
  ];
  for (const rights of cases) {
    // The role is spread afresh before the rights of the case, so that no case inherits from the
    // one before it. The last case, {}, leaves the role without special rights for the tests that
    // follow.
    await admin.put(`account/role/${role.roleId}`, { restrictor: null, ...role, ...rights });
    // Opening the documents one by one is the measure that the list is held against. Promise.all
    // keeps their order, so expected is in list order as well.
    const opened = await Promise.all(everything.map(({ formId }) => inspector.get(`form/${formId}`)));
    const expected = opened
      .filter(({ status }) => status === 200)
      .map(({ json: { formId } }) => ({ formId }));
    // Comparing arrays this way also checks length and order, so a document too many fails just
    // like a missing one.
    expect((await inspector.get("form/?limit=1000")).json).toMatchObject({ forms: expected });
    expect((await inspector.get("form/?limit=1")).json.total).toBe(expected.length);
  }
});

test("a list shows all documents that it names, however many", async () => {
  const { admin } = examples;
  const made = await Promise.all(Array.from({ length: 101 }, () => create(admin)));
  // 101 documents that exist and 900 ids that belong to none make a query of 1001 ids. No limit is
  // given, and still the list may not stop at a round number such as 100.
  const ids = [
    ...made.map(({ json }) => json.formId),
    ...Array.from({ length: 900 }, () => crypto.randomUUID()),
  ];
  const { json } = await admin.get(`form/?${ids.map((id) => `form=${id}`).join("&")}`);
  expect([json.total, json.forms.length]).toEqual([101, 101]);
});

test("what was cancelled before the server came to it isn't done", async () => {
  const { admin } = examples;
  const { formId } = (await create(admin)).json;
  // Announces the coming DELETE with a delay of a second, which leaves time to cancel it. It is
  // awaited so that it is in place before the request is sent.
  await admin.order({ method: "DELETE", path: `form/${formId}`, delay: 1000 });
  // The time starts to run here and not with the request, so it is created just before it.
  const signal = AbortSignal.timeout(100);
  const path = `${admin.address}/api/form/${formId}`;
  // A plain fetch, as it takes the signal; the headers identify the admin. It has to fail after
  // 100 ms, long before the delay is over.
  await expect(fetch(path, { method: "DELETE", headers: admin.identity, signal })).rejects.toThrow();
  // Waits until the delay has passed. Looking at once would find the document even if it were
  // still going to be deleted.
  await wait(1000);
  expect((await admin.get(`form/${formId}`)).status).toBe(200);
});

test("what was given up on the way isn't done when it comes after all", async () => {
  const { admin } = examples;
  const { id } = (await admin.post("taskeventstatus", { name: "Open", color: "#365AE7" })).json;
  const rename = (name: string, headers: object) =>
    admin.send("PUT", "taskeventstatus", { id, name, color: "#365AE7" }, headers);
  // The newer write arrives first and names the older one as given up. When that one comes after
  // all, it is answered with 499 and must not bring back its name.
  const corrected = await rename("Corrected", { "x-write-id": "WRITE2222222", "x-given-up": "WRITE1111111" });
  const late = await rename("Held up", { "x-write-id": "WRITE1111111" });
  expect([corrected.json.name, late.status]).toEqual(["Corrected", 499]);
  const stored = (await admin.get("taskeventstatus")).json;
  // Reads the stored name, since the status of the late request alone wouldn't show that nothing
  // was written.
  expect(stored.find((status: { id: string }) => status.id === id).name).toBe("Corrected");
});
