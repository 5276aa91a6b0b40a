/*
 * Follows attachments through uploads, edits, moves and deletions, and checks which document, row
 * and person they end up with. The clients share one server and, for the most part, the template
 * of an example document, while the tests create the documents or templates that they change. A
 * key such as "findings.1.photo" ties a file to a field in a row. Several tests take a copy of a
 * document, let somebody else change it and then send the outdated copy, to see how the two are
 * merged. Files sent with "phantom=true" wait for a document that the server doesn't have yet.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { attach } from "../testing/attach.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let templateId: string;
beforeAll(async () => {
  examples = await signInExamples();
  templateId = (await examples.admin.get("form/?search=FO-10231")).json.forms[0].templateId;
});
afterAll(() => examples.server.end());

test("attachments that are sent again after a lost answer are there once", async () => {
  const { inspector, server } = examples;
  const { formId } = (await inspector.post("form/", { templateId, title: "Sent twice" })).json;
  const path = `form/${formId}/attach`;
  // The path, the files and the key are the same each time, as when a device repeats a request
  // whose answer it never got.
  const send = () => attach(inspector, `${path}/`, ["a.svg", "b.svg"], { "idempotency-key": "once" });
  // Counts the stored files themselves, since a repetition could leave a second copy that no
  // attachment refers to.
  const filesNow = async () => (await readdir(join(server.dataFolder, "files"))).length;
  const first = (await send()).json;
  const files = await filesNow();
  expect((await send()).json).toEqual(first);
  expect([(await inspector.get(`${path}/`)).json.length, await filesNow()]).toEqual([2, files]);

  await inspector.delete(`${path}/${first[0].attachmentId}/`);
  // Only the deleted file is attached anew, while the other one is answered as before. Sending it
  // all once more gives the new attachment again, so just one file is added in total.
  const [anew, kept] = (await send()).json;
  expect([anew.deletedAt, kept, (await send()).json[0]]).toEqual([undefined, first[1], anew]);
  expect(await filesNow()).toBe(files + 1);

  const [waiting] = (await attach(inspector, "form/m1x2-other/attach/?phantom=true", ["c.svg"])).json;
  const remove = () => inspector.delete(`form/m1x2-other/attach/${waiting.fileId}/phantom/`);
  expect([(await remove()).status, (await remove()).status]).toEqual([200, 404]);
  // The id has the form of a real one, but there is no such document. The count below shows that
  // the refused file isn't left behind, and that the removed one is gone as well.
  expect((await attach(inspector, "form/0123456789abcdef01234567/attach/", ["d.svg"])).status).toBe(404);
  expect(await filesNow()).toBe(files + 1);
});

test("a file that is attached to a row during an edit belongs to that row here, wherever the device has it", async () => {
  const { inspector } = examples;
  const data = ["Hole", "Stain"].map((v, row) => ({ k: `findings.${row}.spot`, v }));
  const { formId } = (await inspector.post("form/", { templateId, data })).json;
  const keysFor = async (row: string) => {
    // The key has the row's position on the device, and "row" tells which row it is on the server.
    // The encoding is needed because a bare "#" would begin the URL's fragment.
    const path = `form/${formId}/attach/?key=findings.0.proof&row=${encodeURIComponent(row)}`;
    return (await attach(inspector, path, ["proof.svg"])).json[0].keys;
  };
  // The device has the row at 0, but it is row 1 here, and that decides.
  expect(await keysFor("findings.#1.")).toEqual(["findings.1.proof"]);
  // The server doesn't have this row yet, so the key loses its number instead of pointing at a row
  // that belongs to something else.
  expect(await keysFor("findings.new.")).toEqual(["findings.proof"]);
});

test("no attachment goes beside a row that is too far out for the next edit", async () => {
  const { inspector } = examples;
  const { formId } = (await inspector.post("form/", { templateId, data: [] })).json;
  const path = `form/${formId}`;
  const far = "findings.1000000.proof";
  expect((await attach(inspector, `${path}/attach/?key=${far}`, ["proof.svg"])).status).toBe(400);
  const [{ attachmentId }] = (await attach(inspector, `${path}/attach/?key=photo`, ["proof.svg"])).json;
  const move = (key: string) => inspector.put(`${path}/attach/${attachmentId}`, { keys: [key] });
  // Row 2 is accepted although the document has no rows, so a gap is allowed and only the distance
  // is refused.
  expect([(await move(far)).status, (await move("findings.2.proof")).status]).toEqual([400, 200]);
  const attachments = [{ attachmentId, keys: [far] }];
  // An edit and a new document could bring in the same key along with their attachments, so these
  // ways are closed too.
  const edit = await inspector.put(path, { ...(await inspector.get(path)).json, attachments });
  expect([edit.status, (await inspector.post("form/", { templateId, attachments })).status]).toEqual([
    400, 400,
  ]);
  // The refused edit has changed nothing: the key is still that of the last move that was
  // accepted.
  expect((await inspector.get(path)).json.attachments).toMatchObject([{ keys: ["findings.2.proof"] }]);
});

test("a colleague's file in an empty row doesn't make it one with the row that another editor has begun", async () => {
  const { admin, inspector } = examples;
  const { formId } = (await inspector.post("form/", { templateId, data: [] })).json;
  const path = `form/${formId}`;
  const outdated = (await inspector.get(`${path}?applyLock=true`)).json;
  // Removing the lock lets the administrator open the same state, so that both editors begin a row
  // 0 without knowing of each other.
  await admin.delete(`${path}/lock`);
  const taken = (await admin.get(`${path}?applyLock=true`)).json;
  // For now the file is all there is in row 0. The administrator's edit then fills that same row.
  await attach(admin, `${path}/attach/?key=findings.0.proof&row=${encodeURIComponent("findings.#0.")}`, [
    "a.svg",
  ]);
  await admin.put(path, { ...taken, data: [{ k: "findings.0.spot", v: "Hole" }] });
  // This row 0 is another one than the administrator's, so it has to become row 1. If the two were
  // merged, "Oil" would stand beside "Hole" and its photo.
  await inspector.put(path, { ...outdated, id: "phone", data: [{ k: "findings.0.remark", v: "Oil" }] });
  const { data, attachments } = (await admin.get(path)).json;
  expect(data).toEqual(
    expect.arrayContaining([
      { k: "findings.0.spot", v: "Hole" },
      { k: "findings.1.remark", v: "Oil" },
    ]),
  );
  expect(attachments).toMatchObject([{ keys: ["findings.0.proof"] }]);
});

test("results that count attachments count those of two editors, and one that came without an edit", async () => {
  const { admin, inspector } = examples;
  const keyMap = [{ key: "papers", type: "attachment" }, { key: "count", type: "number" }, { key: "note" }];
  // The server puts the number of files under "papers" into "count".
  const calculations = [{ display: "{count}", formula: "{papers}" }];
  const template = (await admin.post("template/", { name: "Papers", published: true, keyMap, calculations }))
    .json;
  const path = `form/${(await inspector.post("form/", { templateId: template.templateId, data: [] })).json.formId}`;
  const take = async (client: TestClient) => {
    const taken = (await client.get(`${path}?applyLock=true`)).json;
    // The lock is removed at once, so that the next editor can take the document too.
    await admin.delete(`${path}/lock`);
    return taken;
  };
  // Sends the number that the device has worked out, with an entry of its own beside it, and
  // returns the number that the server keeps.
  const submit = async (client: TestClient, taken: object, id: string, count: number) => {
    const data = [
      { k: "count", v: count },
      { k: id, v: "read" },
    ];
    await client.put(path, { ...taken, id, data });
    return (await admin.get(path)).json.data.find(({ k }: { k: string }) => k === "count").v;
  };
  // Both copies are taken before the first file is there, so neither editor knows of the other's.
  const [first, second] = [await take(admin), await take(inspector)];
  await attach(admin, `${path}/attach/?key=papers`, ["a.svg"]);
  expect(await submit(admin, first, "note", 1)).toBe(1);
  await attach(inspector, `${path}/attach/?key=papers`, ["b.svg"]);
  // The inspector's device counts only its own file and sends 1. The server has two by now and
  // must correct that.
  expect(await submit(inspector, second, "remark", 1)).toBe(2);

  const last = await take(admin);
  await attach(inspector, `${path}/attach/?key=papers`, ["c.svg"]);
  // The copy was taken with two files, and the third came without an edit, so the 2 that is sent
  // has to become 3.
  expect(await submit(admin, last, "remark", 2)).toBe(3);

  const taken = await take(admin);
  const own = (await attach(admin, `${path}/attach/?key=papers`, ["d.svg"])).json;
  // This time the copy lists all four files. A 9 can't come from outdated knowledge then, so it
  // was typed in and is kept.
  const edited = { ...taken, attachments: [...taken.attachments, ...own] };
  expect(await submit(admin, edited, "typed over", 9)).toBe(9);
});

test("attachments are added, typed, linked, fetched and softly deleted", async () => {
  const { admin, inspector, partner } = examples;
  const { formId } = (await inspector.post("form/", { templateId, title: "With attachments" })).json;
  const path = `form/${formId}/attach`;
  const added = (
    await attach(inspector, `${path}/?key=photo&passToPartners=false`, ["plan.svg", "test (1).svg"])
  ).json;
  expect(added).toMatchObject([
    { name: "plan.svg", keys: ["photo"], passToChildren: false, readOnly: false, formId },
    { name: "test (1).svg" },
  ]);
  const [{ attachmentId, fileId }, second] = added;
  expect(attachmentId).toMatch(/^[0-9a-f]{24}$/);

  // Passing the file on is switched on here for the sake of the child document below, which must
  // show this file and not the other.
  await inspector.put(`${path}/${attachmentId}/`, {
    ...added[0],
    keys: ["photo", "overview"],
    passToChildren: true,
  });
  const [type] = (await admin.get("attachmenttypes/")).json;
  await inspector.put(`attachments/${attachmentId}/`, {
    attachmentTypeId: type.id,
    customValues: { laboratory: "X" },
  });
  // A colleague has the window open since before that.
  await admin.put(`attachments/${attachmentId}/`, {
    customValues: { result: "Passed" },
    changedFrom: { customValues: { result: null } },
  });
  // "changedFrom" tells what the colleague's window showed before. Only the result was changed
  // there, so the laboratory, which that window didn't know, has to survive.
  expect((await admin.get(`${path}/`)).json[0]).toMatchObject({
    keys: ["photo", "overview"],
    attachmentTypeId: type.id,
    customValues: { laboratory: "X", result: "Passed" },
  });

  const child = (await admin.post("form/", { templateId, title: "Child", parentIds: [formId] })).json;
  // The file keeps the parent's "formId" and can't be changed from the child.
  expect(child.attachments).toMatchObject([{ attachmentId, formId, readOnly: true }]);

  const shown = await inspector.open((await inspector.get(`${path}/${attachmentId}/url/?inline=true`)).json);
  expect(shown.headers.get("content-disposition")).toBeNull();
  // An SVG can contain scripts. Shown in the browser instead of downloaded, it must be sandboxed.
  expect(shown.headers.get("content-security-policy")).toContain("sandbox");
  const downloaded = await inspector.open((await inspector.get(`${path}/${second.attachmentId}/url/`)).json);
  // The parentheses have to be encoded separately, as encodeURIComponent leaves them as they are.
  expect(downloaded.headers.get("content-disposition")).toBe(
    "attachment; filename*=UTF-8''test%20%281%29.svg",
  );

  const deleted = (await inspector.delete(`${path}/${attachmentId}/`)).json;
  expect(deleted.deletedAt && deleted.deletedBy).toBeTruthy();
  // The deleted attachment is still listed with its mark, but its content can't be fetched any
  // more.
  expect((await inspector.get(`${path}/`)).json).toHaveLength(2);
  expect((await inspector.get(`${path}/${attachmentId}/url/`)).status).toBe(404);
  expect((await partner.get(`${path}/`)).status).toBe(404);
  expect((await partner.get(`file/${fileId}/`)).status).toBe(404);
});

test("what a partner attaches is for the company whose template it is, which keeps its own until it shares them", async () => {
  const { admin, partner } = examples;
  const { formId } = (await admin.post("form/", { templateId, title: "At the factory" })).json;
  await attach(admin, `form/${formId}/attach/`, ["costs.svg"]);
  const [mistake] = (await attach(admin, `form/${formId}/attach/?passToPartners=true`, ["mistake.svg"])).json;
  // The file was meant for partners but is deleted before the document is shared. The
  // administrator still sees it in the list, the partner must not.
  await admin.delete(`form/${formId}/attach/${mistake.attachmentId}/`);
  const [{ clientId }] = (await admin.get("account/link/")).json;
  await admin.put(`form/${formId}/sync/${clientId}`);
  await attach(partner, `form/${formId}/attach/`, ["report.svg"]);
  const seenBy = async (client: TestClient) =>
    (await client.get(`form/${formId}`)).json.attachments.map(({ name }: { name: string }) => name);
  expect([await seenBy(admin), await seenBy(partner)]).toEqual([
    ["costs.svg", "mistake.svg", "report.svg"],
    ["report.svg"],
  ]);
});

test("an attachment stays in its row when a device that doesn't know it moves the rows", async () => {
  const { admin } = examples;
  const rowsOf = (...spots: string[]) => spots.map((v, row) => ({ k: `findings.${row}.spot`, v }));
  const { formId } = (await admin.post("form/", { templateId, data: rowsOf("Hem", "Cuff") })).json;
  // The copy is taken before the photo is attached, so the edit below says nothing about it.
  const taken = (await admin.get(`form/${formId}/?applyLock=true`)).json;
  await attach(admin, `form/${formId}/attach/?key=findings.1.photo`, ["cuff.svg"]);
  // "rowNames" tells where each row was before: the first one is new, the second was row 0 and the
  // third was row 1. The photo of row 1 therefore goes to row 2.
  await admin.put(`form/${formId}`, {
    ...taken,
    data: rowsOf("Zip", "Hem", "Cuff"),
    rowNames: { findings: ["new", "#0", "#1"] },
  });
  expect((await admin.get(`form/${formId}/attach/`)).json).toMatchObject([{ keys: ["findings.2.photo"] }]);
});

// The second column is what remains once the key is taken off: nothing for a plain field, and the
// key without its row number for a field in a row.
test.each([
  ["photo", []],
  ["findings.0.photo", ["findings.photo"]],
])(
  "a file stays in %s when a colleague's edit knows nothing of that, and goes when it is taken off",
  async (key, left) => {
    const { admin } = examples;
    const data = [{ k: "findings.0.spot", v: "Hem" }];
    const { formId } = (await admin.post("form/", { templateId, data })).json;
    await attach(admin, `form/${formId}/attach/`, ["hem.svg"]);
    const take = async () => (await admin.get(`form/${formId}/?applyLock=true`)).json;
    // Gives every attachment of the copy the same keys, sends it and returns what a newly opened
    // document has.
    const send = async (copy: { attachments: object[] }, keys: string[], others = {}) => {
      const attachments = copy.attachments.map((each) => ({ ...each, keys }));
      expect((await admin.put(`form/${formId}`, { ...copy, ...others, attachments })).status).toBe(200);
      return (await take()).attachments[0].keys;
    };
    const [copy, outdated] = [await take(), await take()];
    expect(await send(copy, [key])).toEqual([key]);
    // This copy is from before the key was set, so its empty list isn't a removal. The same empty
    // list in a new copy, one line below, is.
    expect(await send(outdated, [], { data: [{ k: "findings.0.spot", v: "Cuff" }] })).toEqual([key]);
    expect(await send(await take(), [])).toEqual(left);
  },
);

test("attachments of a document on a device wait for it, and only for their owner", async () => {
  const { admin, inspector } = examples;
  const path = "form/m1x2-local/attach";
  const [first, second] = (await attach(inspector, `${path}/?phantom=true&key=photo`, ["a.svg", "b.svg"]))
    .json;
  const url = `${path}/${first.fileId}/url/?phantom=true&phantomFile=true`;
  expect((await inspector.open((await inspector.get(url)).json)).status).toBe(200);
  // Working for the same company isn't enough: until the document arrives, the file is there for
  // its uploader alone.
  expect((await admin.get(url)).status).toBe(404);
  expect((await inspector.delete(`${path}/${second.fileId}/phantom/`)).status).toBe(200);

  // The first file has moved into a row on the device since its upload, and the second is still
  // listed although it was removed.
  const sent = { templateId, title: "x", attachments: [{ ...first, keys: ["findings.0.photo"] }, second] };
  // The administrator sends the same body first and gets neither file. That attempt must not use
  // them up, as the inspector's own request comes after it.
  expect((await admin.post("form/", sent)).json.attachments).toEqual([]);
  const { attachments } = (await inspector.post("form/", sent)).json;
  expect(attachments).toMatchObject([{ fileId: first.fileId, keys: ["findings.0.photo"] }]);
  expect(attachments[0].attachmentId).toMatch(/^[0-9a-f]{24}$/);
});

test("a file that is attached to a new document after its answer was lost arrives, whatever others have changed", async () => {
  const { admin, inspector } = examples;
  const sent = { templateId, id: "copy", creatorUUID: "m1x2-late", data: [] };
  const path = `form/${(await inspector.post("form/", sent)).json.formId}`;
  // A colleague changes the title between the two requests of the device.
  await admin.put(path, { ...(await admin.get(`${path}?applyLock=true`)).json, id: "office", title: "Seen" });
  const attachments = (await attach(inspector, "form/m1x2-late/attach/?phantom=true", ["a.svg"])).json;
  // The same "creatorUUID" leads to the document that is already there. The file is added to it,
  // but the repeated content must not undo the colleague's title.
  expect((await inspector.post("form/", { ...sent, attachments })).status).toBe(200);
  expect((await admin.get(path)).json).toMatchObject({ title: "Seen", attachments: [{ name: "a.svg" }] });
});

test("what somebody has attached to a new document goes with it, also after being deleted and added again", async () => {
  const { admin, server } = examples;
  const email = "analyst@vexo.example";
  const analyst = await TestClient.signedIn(server.address, email);
  const { json: attachments } = await attach(analyst, "form/m1x2-left/attach/?phantom=true", ["a.svg"]);
  const users: { userId: string; email: string; userRoleIds: string[] }[] = (await admin.get("users/")).json;
  const { userId, userRoleIds } = users.find((user) => user.email === email)!;
  await admin.delete(`users/${userId}`);
  await admin.post("users/", { email, name: "Katrin", userRoleIds });
  const outbox = join(server.dataFolder, "outbox");
  // The mail may come after the answer, and the folder may not exist until then, which counts as
  // empty. Exactly one mail is expected, so no test before this one may cause another.
  await expect.poll(() => readdir(outbox).catch(() => [])).toHaveLength(1);
  const mail = await readFile(join(outbox, (await readdir(outbox))[0]), "utf8");
  const link = Object.fromEntries(new URL(/http\S+/.exec(mail)?.[0] ?? "").searchParams);
  const again = new TestClient(server.address);
  await again.post("account/setpassword/", { ...link, password: "long enough", agreeTCs: "on" });
  await again.signIn(email, "long enough");
  const url = `form/m1x2-left/attach/${attachments[0].fileId}/url/?phantom=true&phantomFile=true`;
  // The file was uploaded before the account was deleted, and is still found by the user who was
  // added again with the same address.
  expect((await again.get(url)).status).toBe(200);
  const { templateId } = (await admin.post("template/", { name: "Left", pages: [] })).json;
  // The document is sent under the id that the file was uploaded for, which brings the two
  // together.
  const sent = await again.post("form/", { templateId, formId: "m1x2-left", attachments });
  expect(sent.json.attachments).toMatchObject([{ name: "a.svg" }]);
});

test("a file that a colleague attaches to a template's field stays with it where the designer has moved it", async () => {
  const { admin } = examples;
  // The "itemId" stays the same while the key changes, which is how the field can be recognised
  // after the move.
  const pagesWith = (key: string) => [{ xtype: "page", items: [{ xtype: "textfield", itemId: "_a", key }] }];
  const { json: template } = await admin.post("template/", { name: "Manuals", pages: pagesWith("a") });
  const path = `template/${template.templateId}`;
  await attach(admin, `${path}/attach/?key=a`, ["manual.pdf"]);
  // The designer's copy is older than the upload and doesn't list the file. It must be kept all
  // the same, and its key has to follow the field from "a" to "b".
  const { json: uploaded } = await admin.put(path, { ...template, pages: pagesWith("b") });
  expect(uploaded.attachments).toMatchObject([{ name: "manual.pdf", keys: ["b"] }]);
});

test("a template's attachments are its designers' business, and everybody's to look at", async () => {
  const { admin, inspector } = examples;
  expect((await attach(inspector, `template/${templateId}/attach/`, ["guide.pdf"])).status).toBe(403);
  const [{ attachmentId }] = (await attach(admin, `template/${templateId}/attach/?key=order`, ["guide.pdf"]))
    .json;
  // Looking at the file takes no more than the attachment's id, and the inspector may do so
  // although adding one was refused.
  const { json: address } = await inspector.get(`attachments/${attachmentId}/url/?inline=true`);
  expect((await inspector.open(address)).status).toBe(200);
  await admin.delete(`template/${templateId}/attach/${attachmentId}/`);
  expect((await inspector.get(`attachments/${attachmentId}/url/`)).status).toBe(404);
});
