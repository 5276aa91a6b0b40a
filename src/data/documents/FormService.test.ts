/*
 * Runs uploads, downloads, locks and tags of documents against a test server, and checks three
 * places after each step: the device's own list, the list of remote documents, and what the server
 * itself answers. Tests go through FormService as the pages would, while server.client acts behind
 * its back, as another user does or to order a failing answer. The requests the service makes are
 * collected in server.requests, which the client's orders don't enter. The lists, that log and the
 * spy on UI.ghostMsg are shared by the tests, so the hooks empty them and give locks back in
 * between.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { DataEntry } from "../../base/entries/DataEntry";
import { handleErrorsWith } from "../../base/events/raise";
import { app } from "../../core/app";
import { handleError } from "../../core/errors/handleError";
import { hookAllRequests } from "../../core/requests/hookAllRequests";
import { Queue } from "../../core/requests/Queue";
import { Account } from "../../core/session/Account";
import { Config } from "../../core/settings/Config";
import { notice } from "../../ui/boxes/notice";
import { UI } from "../../ui/UI";
import type { FileRef } from "../files/FileRef";
import { FileService } from "../files/FileService";
import { FormsRemote } from "../remoteForms/FormsRemote";
import type { Tag } from "../tags/Tag";
import { Template } from "../templates/Template";
import { Templates } from "../templates/Templates";
import { connectToServer } from "../testing/connectToServer";
import { Form } from "./Form";
import { FormService } from "./FormService";
import { Forms } from "./Forms";

let server: Awaited<ReturnType<typeof connectToServer>>;
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();

// The lists are loaded only once the connection stands. A template is added with nothing but its
// id, which is enough for a document to be taken: one whose template isn't in the list is left out
// of a download.
beforeAll(async () => {
  server = await connectToServer();
  await Promise.all([Forms.load(), Templates.load(), FormsRemote.load()]);
  for (const { templateId } of (await server.client.get("template/status/")).json)
    Templates.add(new Template({ templateId }));
});
afterAll(() => server.end());

beforeEach(() => {
  // The array is emptied in place, not replaced: the connection goes on writing into this same
  // one.
  server.requests.length = 0;
  ghostMsg.mockClear();
});
afterEach(async () => {
  // Orders for failing answers that a test hasn't used up would otherwise hit the requests of the
  // next one, and the unlocking just below.
  await server.client.delete("test/answers");
  // The loop runs over a copy, as removing a document changes the list. The lock is given back
  // first, since the next test mostly takes the same documents again.
  for (const form of [...Forms.records]) {
    await FormService.unlock(form);
    await FormService.removeLocal(form);
  }
});

/** Documents that the user may edit. The first has files. */
const editable = () =>
  FormsRemote.records
    .filter((form) => form.editable)
    .sort((one, other) => Number(Boolean(other.thumbnail)) - Number(Boolean(one.thumbnail)));
async function take([form] = editable()): Promise<Form> {
  // A download settles each document by itself and doesn't reject for one that fails. The reason
  // is thrown here, so that a test stops at the cause and not later at a missing document.
  const [outcome] = await FormService.download([form]);
  if (outcome?.status !== "fulfilled") throw outcome?.reason;
  return outcome.value;
}

test("a document comes with its files and a lock, and goes back with what was changed", async () => {
  const [listed] = editable();
  const form = await take();
  expect([Forms.records, form.files.length > 0, form.phantom, form.dirty]).toEqual([
    [form],
    true,
    false,
    false,
  ]);
  // Once on the device, a file is found by its storeId, and its url is gone.
  for (const { storeId, url } of form.files)
    expect([await FileService.exists(storeId ?? ""), url]).toEqual([true, undefined]);

  form.setValue("summary", "Changed on the way.");
  const [answer] = await FormService.upload([form]);
  // The upload ends the stay on the device: the document leaves the list, its lock is cleared in
  // the remote list too, and its stored files are deleted. The view that is opened next comes from
  // the server and isn't added to the device's list.
  expect([answer.formId, Forms.records, listed.lockedBy]).toEqual([listed.formId, [], null]);
  expect(await FileService.exists(form.files[0].storeId ?? "")).toBe(false);
  expect((await FormService.getView(listed.formId ?? "")).getValue("summary")).toBe("Changed on the way.");
  expect(Forms.records).toEqual([]);
});

test("a picture that was drawn on comes with its document, also when the template has another one by now", async () => {
  const [listed] = editable();
  const image = { "content-type": "image/svg+xml" };
  // The picture is known to the document's template only, as a former proposal, and not to the
  // document's own files. That it exists on the device afterwards, under its fileId, shows that
  // the download also looks there.
  const { json: fileId } = await server.client.send("POST", "file/", "<svg/>", image);
  const fields = { _drawing: { files: [{ key: "_drawing", fileId }] } };
  Templates.findBy("templateId", listed.templateId)?.set({ formerProposals: [{ until: "9999", fields }] });
  await take([listed]);
  expect(await FileService.exists(fileId)).toBe(true);
});

test("who has just read or edited a document may approve it in a list that is older", async () => {
  const [listed] = editable();
  const path = `form/${listed.formId}`;
  const { tagId } = (await server.client.get("tag/")).json.find((tag: Tag) => tag.lockForm);
  const look = { read: () => FormService.getView(listed.formId ?? ""), edit: () => take([listed]) };
  for (const [title, open] of Object.entries(look)) {
    // Changes the title on the server without the list hearing of it, so the listed document is
    // out of date until it is opened. Reading or taking it must bring the entry up to date, or
    // tagging would start from the older state.
    await server.client.put(path, { ...(await server.client.get(`${path}?applyLock=true`)).json, title });
    await open();
    expect(listed.title).toBe(title);
    expect((await FormService.tag(listed, tagId, true)).tagIds).toContain(tagId);
    // Takes the tag off again, so that the second round, which edits where the first one read,
    // starts from the same state.
    await FormService.tag(listed, tagId, false);
  }
});

test("after an edit, the list shows which tags it has cleared, and what came about while it lasted", async () => {
  const [listed] = editable();
  const { tagId } = (await server.client.get("tag/")).json.find((tag: Tag) => tag.clearOnEdit);
  await FormService.tag(listed, tagId, true);
  const form = await take([listed]);
  // Taking the document doesn't clear the tag yet; that comes with the upload of an edit.
  expect(form.tags).toContain(tagId);
  const topics = [{ topicId: listed.formId, topicType: "form" }];
  // The channel is made on the server while the document is being edited, so the list can learn of
  // it only from what the upload brings back.
  const { channel } = (await server.client.post("chat/channels/topic", { topics })).json;
  form.setValue("summary", "Looked at again.");
  await FormService.upload([form]);
  expect([listed.tags.includes(tagId), tagId in listed.tagInfo]).toEqual([false, false]);
  expect(listed.chatChannels).toContain(channel.channelId);
});

test("what can't be taken is named and left out", async () => {
  const [{ formId }] = editable();
  const form = await take();
  const templateId = form.templateId;
  // The first is on the device already, and the second has a template that nobody knows. Neither
  // gets an outcome, not even a rejected one: the result is empty, and each is named in a message
  // of its own.
  const outcomes = await FormService.download([
    { formId, templateId },
    { formId: "other", templateId: "unknown" },
  ]);
  expect([outcomes, ghostMsg.mock.calls]).toEqual([
    [],
    [["Document(s) have been downloaded already. Remove first."], ["Template not available."]],
  ]);
  // Makes the queue look full for one reading. The document asked for is new here and its template
  // is known, so that the limit alone can be what keeps it out.
  vi.spyOn(Queue, "length", "get").mockReturnValueOnce(999);
  await FormService.download([{ formId: "third", templateId }]);
  expect(ghostMsg).toHaveBeenLastCalledWith("Exceeding download limit.");
});

// The second case says no until a request has been logged, so the cancel is noticed only after the
// document, and with it the lock, has been fetched. That is why a DELETE has to follow the GET.
test.each([
  ["its turn has come: it isn't asked for", () => true, []],
  ["it is here: its lock is given back", () => server.requests.length > 0, ["GET form/", "DELETE form/"]],
])("a download is cancelled before %s", async (_, isCancelled, expected) => {
  const [listed] = editable();
  const [outcome] = await FormService.download([listed], undefined, isCancelled);
  // A cancel is told from a failure by its reason, which is undefined.
  expect(outcome).toEqual({ status: "rejected", reason: undefined });
  // Cuts ids and parameters off, so that "DELETE form/12/lock" is compared as "DELETE form/".
  expect(server.requests.map((request) => request.replace(/form.*/, "form/"))).toEqual(expected);
  expect([Forms.records, listed.lockedBy ?? null]).toEqual([[], null]);
  expect((await server.client.get(`form/${listed.formId}`)).json.lockedBy ?? null).toBe(null);
});

test("what is discarded on a dead line is gone, and others get it when the server answers again", async () => {
  const holderOf = async (form: Form) =>
    (await server.client.get(`form/${form.formId}`)).json.lockedBy ?? null;
  const [first, second] = editable();
  const forms = [await take([first]), await take([second])];
  // The requests that would give the locks back never reach the server. Discarding still resolves
  // and empties the list here, while the server goes on naming a holder.
  await server.client.order({ path: "form/*/lock", method: "DELETE", drop: "request", times: 3 });
  for (const form of forms) await FormService.discard(form);
  expect([Forms.records, await holderOf(forms[0])]).toEqual([[], expect.any(String)]);

  // The second document is taken anew while its unlocking is still owed. When the server is back,
  // only the first may be unlocked: an old unlocking sent now would take away the lock that has
  // just been got.
  const takenAgain = await take([second]);
  app.fire("serverback");
  await vi.waitFor(async () => expect(await holderOf(forms[0])).toBe(null));
  expect(await holderOf(takenAgain)).not.toBe(null);
});

test("a document that somebody else holds isn't taken, the others are", async () => {
  await server.client.order({ path: "form/*", status: 423 });
  const [first, second] = editable();
  const outcomes = await FormService.download([first, second]);
  // One of the two requests gets the 423, whichever comes first. The statuses are sorted so that
  // the test doesn't depend on which.
  expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  expect(Forms.records).toHaveLength(1);
});

test("a new document is created; where the server has a newer one, the copy stays", async () => {
  const [{ templateId }] = editable();
  const form = new Form({ templateId, phantom: true, title: "New" });
  Forms.add(form);
  await FormService.ensureServerFormId(form);
  const { formId } = form;
  // The second call finds the id that the first one fetched: the log below has a single "GET
  // form/id".
  await FormService.ensureServerFormId(form);
  const [{ formId: sentId }] = await FormService.upload([form]);
  expect([sentId, server.requests]).toEqual([formId, ["GET form/id", "POST form/"]]);

  // Has the id of the document just created but a much older lastChange, and isn't a phantom, so
  // it stands for a copy that the server has overtaken. It is refused with 409, and stays listed
  // and dirty.
  const late = new Form({ formId, templateId, lastChange: "2001-01-01T00:00:00.000Z", dirty: true });
  Forms.add(late);
  await expect(FormService.upload([late])).rejects.toMatchObject({ response: { status: 409 } });
  expect([Forms.records, late.dirty]).toEqual([[late], true]);
});

test("who submits again, once told what others have entered, keeps their own", async () => {
  const [listed] = editable();
  const form = await take([listed]);
  const key = form.data.find(({ v }) => typeof v === "string" && v)!.k;
  const { client } = server;
  // Releases the lock that the download took, so that the client can lock and change the document
  // as somebody else would.
  await client.delete(`form/${form.formId}/lock`);
  const { json } = await client.get(`form/${form.formId}?applyLock=true`);
  // Puts new entries in place of the old ones instead of changing them, so that neither side's
  // data is altered through a shared object.
  const enter = (data: DataEntry[], v: string) =>
    data.map((entry) => (entry.k === key ? { k: key, v } : entry));
  await client.put(`form/${form.formId}`, { ...json, data: enter(json.data, "theirs") });

  // Setting the data directly goes past the methods that note an edit, so dirty has to be set by
  // hand.
  form.set({ data: enter(form.data, "mine"), dirty: true });
  // The same call is made twice on purpose: the first is refused with 409 and tells the user, the
  // second counts as their decision and stores "mine" over "theirs".
  await expect(FormService.upload([form])).rejects.toMatchObject({ status: 409 });
  await FormService.upload([form]);
  const { data } = (await client.get(`form/${form.formId}`)).json;
  expect(data).toContainEqual({ k: key, v: "mine" });
});

/** One that was deleted on the server meanwhile: its user has been told. */
async function takeDeleted(): Promise<Form> {
  const form = await take();
  form.setValue("summary", "Added without a line.");
  await server.client.delete(`form/${form.formId}/lock`);
  await server.client.delete(`form/${form.formId}`);
  // Loads the remote list again after the deletion, so that it no longer has the document when the
  // upload is tried.
  await FormsRemote.load();
  await expect(FormService.upload([form])).rejects.toMatchObject({ status: 410 });
  return form;
}

test("who submits again what was deleted meanwhile makes a new document of it, with its pictures", async () => {
  const form = await takeDeleted();
  const pictures = form.files.map(({ key }) => key);
  const [{ formId }] = await FormService.upload([form]);
  const { data, files } = (await server.client.get(`form/${formId}`)).json;
  expect(data).toContainEqual({ k: "summary", v: "Added without a line." });
  expect([files.map(({ key }: FileRef) => key), Forms.records]).toEqual([pictures, []]);
  // The files went with the deleted document, so each picture is sent once more from the device.
  expect(server.requests.filter((request) => request === "POST file/")).toHaveLength(pictures.length);
});

test("the results of a changed document follow a formula that was corrected meanwhile; an unchanged one keeps its own", async () => {
  const { client } = server;
  const calculations = [{ display: "{total}", formula: "{price} * 2" }];
  const keyMap = ["price", "total"].map((key) => ({ key, type: "number" }));
  const pages = [{ items: keyMap.map(({ key }) => ({ xtype: "numberfield", key })) }];
  const former = (await client.post("template/", { name: "Bill", pages, keyMap, calculations })).json;
  const { templateId, lastChange } = former;
  Templates.add(new Template({ templateId, lastChange }));
  // 5 * 2 = 10 fits the formula both documents were made with. After the correction the edited one
  // gets 6 * 3 = 18, while the untouched one keeps 10, although the new formula would give 15.
  const data = Object.entries({ price: 5, total: 10 }).map(([k, v]) => ({ k, v }));
  for (const title of ["One", "Other"]) await client.post("form/", { templateId, title, data });
  await FormsRemote.load();
  await FormService.download(FormsRemote.records.filter((form) => form.templateId === templateId));

  const corrected = [{ display: "{total}", formula: "{price} * 3" }];
  await client.put(`template/${templateId}`, { ...former, calculations: corrected });
  Forms.records[0].setValue("price", 6);
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  const sent = await FormService.upload([...Forms.records]);
  // The text is markup, hence the escaped quotes. One alert is expected for two documents, as only
  // one has a result that changed.
  const told = "Bill: These results have changed since you saw them: &quot;total&quot;.";
  expect(alert).toHaveBeenCalledExactlyOnceWith("Not As Submitted", told);
  const stored = await Promise.all(sent.map(({ formId }) => FormService.getView(formId ?? "")));
  expect(stored.map((form) => form.getValue("total"))).toEqual([18, 10]);
});

/** A new document of this device with photos that no server has. */
async function newDocument(photos: number): Promise<Form> {
  // The mapping is async, so this is an array of promises until they are awaited together below.
  // The files have a storeId but no fileId: they exist on this device only.
  const files = Array.from({ length: photos }, async (_, index) => ({
    key: `photo${index}`,
    storeId: await FileService.save(null, new Blob([`${index}`], { type: "image/png" })),
  }));
  const { templateId } = editable()[0];
  const form = new Form({ templateId, phantom: true, title: "New", files: await Promise.all(files) });
  Forms.add(form);
  return form;
}

test("who cancels the upload of several documents is told how many were sent", async () => {
  const forms = await Promise.all(Array.from({ length: 5 }, () => newDocument(0)));
  // The callback answers false as soon as something is reported as done. Four documents have still
  // gone through by then, and only the fifth stays.
  await expect(FormService.upload(forms, (report) => report !== "-")).rejects.toBeUndefined();
  expect(Forms.records).toEqual([forms[4]]);
  expect(ghostMsg).toHaveBeenCalledExactlyOnceWith("4 documents submitted.");
});

test("a line that drops in the middle of an upload is waited for, and nothing is missing then", async () => {
  const clock = new ManualClock();
  setClock(clock);
  // Three different losses: a file that never arrives, a file that arrives but whose answer is
  // lost, and a document that never arrives. Both files are sent again, which makes 3 + 2 = 5 file
  // requests.
  await server.client.order([
    { path: "file", drop: "request" },
    { path: "file", drop: "answer" },
    { path: "form", drop: "request" },
  ]);
  const [{ formId = "" }] = await FormService.upload([await newDocument(3)]);
  const { files } = (await server.client.get(`form/${formId}/`)).json;
  expect([files.map(({ fileId }: FileRef) => Boolean(fileId)), Forms.records]).toEqual([
    [true, true, true],
    [],
  ]);
  expect(server.requests.filter((request) => request === "POST file/")).toHaveLength(5);
  // Moves the manual clock on before the usual one is put back, as the tests that follow need it.
  await clock.advance(120_000);
  setClock();
});

test("a session that has ended on the way is renewed, and the upload goes on", async () => {
  await server.client.order([
    { path: "file", status: 401 },
    { path: "form", status: 401 },
  ]);
  const forms = [await newDocument(1), await newDocument(0)];
  await FormService.upload(forms);
  // One file and two documents make three requests, and the two answered with 401 are repeated:
  // five.
  expect([Forms.records, server.requests.length]).toEqual([[], 5]);

  await server.client.order({ path: "form", status: 401 });
  // The first login check passes and the second fails, so the session can't be renewed. The upload
  // then rejects with the 401 itself, and the document is kept.
  vi.mocked(Account.ensureLogin).mockResolvedValueOnce(undefined).mockRejectedValueOnce(undefined);
  const kept = await newDocument(0);
  await expect(FormService.upload([kept])).rejects.toMatchObject({ status: 401 });
  expect(Forms.records).toEqual([kept]);
});

test("a page closed in the middle of an upload sends the rest when it is open again", async () => {
  await server.client.order({ path: "file", status: 500 });
  const closed = await newDocument(3);
  await expect(FormService.upload([closed])).rejects.toMatchObject({ response: { status: 500 } });
  // One file failed, yet the other two were sent as well, and the document wasn't. What has
  // arrived is remembered, so after reopening only one file and the document are left to send.
  expect(server.requests).toEqual(Array(3).fill("POST file/"));
  server.requests.length = 0;

  // Stands for closing and opening the page: the list is read back from storage, which gives
  // another object with the same formId.
  Forms.reset();
  await Forms.load();
  const [form] = Forms.records;
  expect([form === closed, form.formId]).toEqual([false, closed.formId]);
  await FormService.upload([form]);
  expect([server.requests, Forms.records]).toEqual([["POST file/", "POST form/"], []]);
});

test.each([
  ["a new document", () => newDocument(0)],
  ["an edited one", () => take()],
  ["one that was deleted meanwhile", takeDeleted],
])("%s whose answer got lost stays here, and arrives once with what was typed since", async (_, open) => {
  const lost = await open();
  const sentence = "Added afterwards.";
  // The server does the work, but its answer is lost, also for repeated attempts. The device can't
  // know that the document has arrived.
  await server.client.order({ path: "form*", drop: "answer", times: 10 });
  await expect(FormService.upload([lost])).rejects.toThrow();
  await server.client.delete("test/answers");
  // Counted after the lost attempt, so the document is already in it. The same total at the end
  // proves that the next upload didn't create a second one.
  const { total } = (await server.client.get("form/")).json;

  Forms.reset();
  const [form] = await Forms.load();
  form.setValue("summary", sentence);
  // Sets the clock back by 24 hours, so the second attempt seems earlier than the first. It must
  // still count as the newer one, or the sentence typed since would be lost.
  setClock(new ManualClock(Date.now() - 86_400_000)); // which was a day fast
  const [{ formId = "" }] = await FormService.upload([form]).finally(setClock);
  expect((await FormService.getView(formId)).getValue("summary")).toBe(sentence);
  expect((await server.client.get("form/")).json.total).toBe(total);
});

test.each([
  [
    "a web page",
    { status: 200, body: "<html>" },
    "The network answered in place of the server. Are you online?",
  ],
  ["an error", { status: 500, statusText: "Full" }, "Full"],
  ["a status without a notice of its own", { status: 503 }, undefined],
])(
  "who submits a document that is answered with %s is told why it waits, and where",
  async (_, answer, why) => {
    // Keeps the handler that was set before, to put it back at the end.
    const before = handleErrorsWith(handleError);
    hookAllRequests();
    // Messages are passed on to the real notice here, so that the test reads what the user would
    // see last.
    ghostMsg.mockImplementation((markup) => notice.show({ markup }));
    const shown = () => notice.message?.markup;
    notice.message = undefined;
    const form = new Form({ phantom: true, dirty: true });
    Forms.add(form);
    // Where there is no reason to tell, the filter drops it, and the second sentence stands alone
    // without a line break before it.
    const told = [why, 'What is still to be sent waits under "In Progress".'].filter(Boolean).join("<br>");
    // Submitting again must fail with the same full message, and leave the document a phantom that
    // is still listed.
    for (let attempt = 0; attempt < 2; attempt++) {
      await server.client.order({ path: "form", ...answer });
      await expect(FormService.upload([form])).rejects.toThrow();
      expect([Forms.records.includes(form), form.phantom, shown()]).toEqual([true, true, told]);
    }
    handleErrorsWith(before);
    // Clearing the spy between tests forgets its calls but not what it does, so it is silenced
    // again here.
    ghostMsg.mockReturnValue();
  },
);

test("the progress of an upload counts the document and its files from the start, so it never goes back", async () => {
  const reports: unknown[] = [];
  // The callback returns the new length from push, which is never 0, so it doesn't cancel. Two
  // photos and the document give three "+" before the first "-".
  await FormService.upload([await newDocument(2)], (report) => reports.push(report));
  expect(reports.filter((report) => typeof report === "string").join("")).toBe("+++---");
});

test("Cancel while the only file goes up keeps the document from being sent", async () => {
  const storeId = await FileService.save(null, new Blob(["x"], { type: "image/png" }));
  const form = new Form({ phantom: true, files: [{ key: "photo", storeId }] });
  Forms.add(form);
  let reports = 0;
  // Lets the first two reports pass and cancels at the third. The file has been sent by then, but
  // no request for the document follows.
  await expect(FormService.upload([form], () => ++reports < 3)).rejects.toBeUndefined();
  expect(server.requests).toEqual(["POST file/"]);
});

test("what is typed while a document is sent stays on the device", async () => {
  const form = await take();
  // Uses the moment at which the server logs the upload's first request to type into the document,
  // so the edit falls between sending and answer.
  vi.spyOn(server.requests, "push").mockImplementationOnce(() => {
    form.setValue("summary", "Typed meanwhile");
    return 0;
  });
  const [{ lastChange }] = await FormService.upload([form]);
  expect(Forms.records).toEqual([form]);
  // The new text keeps the document dirty and listed, but it takes over the lastChange of the
  // version just stored, so that the second upload follows on from it.
  expect([form.dirty, form.lastChange]).toEqual([true, lastChange]);
  await FormService.upload([form]);
  expect(Forms.records).toEqual([]);
});

test("tags, watching and partners are noted as the server took them", async () => {
  const [form] = FormsRemote.records;
  const tags = (await server.client.get("tag/")).json;
  const { tagIds } = await FormService.tag(form, tags[0].tagId, true);
  expect(tagIds).toContain(tags[0].tagId);
  // The session has ended on the way, and goes on.
  await server.client.order({ path: "form/*/watch", status: 401 });
  await FormService.watch(form);
  // Watching is noted on the entry without leaving it marked as changed. The second argument of
  // the next call ends the watching.
  expect([form.watching, form.isChanged]).toEqual([true, false]);
  await FormService.watch(form, true);
  expect(form.watching).toBe(false);
});

test.each(["https://vexo.example", "https://vexo.example/"])(
  "the link of a document starts at %s",
  (originUrl) => {
    // Both spellings must give the same link, with exactly one slash before the question mark.
    vi.spyOn(Config as { originUrl: string }, "originUrl", "get").mockReturnValue(originUrl);
    expect(FormService.getFormLinkUrl("5f")).toBe("https://vexo.example/?form=5f");
  },
);
