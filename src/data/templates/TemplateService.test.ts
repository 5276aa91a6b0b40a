/*
 * Runs the template service against a connected server that records requests and can be told how
 * to answer particular ones. One connection serves the whole run, while the device's templates are
 * fetched before each test and removed after it. The tests change the server directly, as another
 * designer or device would, or alter the local records, and then let the service bring both
 * together. They compare what the device holds afterwards with the exact requests made, since what
 * must not be fetched or sent matters as much as the result.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { storedUser } from "../../core/session/storedUser";
import { UI } from "../../ui/UI";
import { createForm } from "../documents/createForm";
import { Forms } from "../documents/Forms";
import type { FileRef } from "../files/FileRef";
import { FileService } from "../files/FileService";
import { List } from "../lists/List";
import { Lists } from "../lists/Lists";
import { ResourceService } from "../resources/ResourceService";
import { connectToServer } from "../testing/connectToServer";
import { Template } from "./Template";
import { TemplateService } from "./TemplateService";
import { Templates } from "./Templates";

let server: Awaited<ReturnType<typeof connectToServer>>;
/**
 * Silenced once for the whole run; the test about a foreign lock reads the last message from this
 * same spy.
 */
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();

beforeAll(async () => {
  server = await connectToServer();
  await Promise.all([Forms.load(), Templates.load()]);
});
afterAll(() => server.end());
beforeEach(() => TemplateService.sync());
afterEach(async () => {
  await server.client.delete("test/answers");
  // Loops over a copy, because removing a template changes the collection that is being walked
  // through.
  for (const template of [...Templates.records]) await TemplateService.removeLocal(template);
});

/**
 * Empties the array in place, because the server goes on writing to that same array. The copy
 * returned isn't touched by later requests. Two of these calls must not overlap: the second would
 * wipe what the first has recorded.
 */
const requestsDuring = async (work: () => Promise<unknown>) => {
  server.requests.length = 0;
  await work();
  return [...server.requests];
};

/** Saves a template as another designer would. */
async function changeOnServer({ templateId }: Template, changes: object): Promise<void> {
  // The current `lastChange` goes along, so that the change builds on the newest version. An
  // upload that starts from an older one is refused with 409, as the last test shows.
  const { lastChange } = (await server.client.get(`template/${templateId}`)).json;
  await server.client.put(`template/${templateId}`, { lastChange, ...changes });
}

/**
 * The server answers with the bare id of the file. The key is fixed, so whoever adds several files
 * to one template must give the others keys of their own.
 */
async function addFile(): Promise<FileRef> {
  const headers = { "content-type": "image/png" };
  const { json } = await server.client.send("POST", "file/", new TextEncoder().encode("picture"), headers);
  return { key: "_1", property: "src", fileId: json };
}

test("what hasn't changed is not fetched again, and two who ask share one run", async () => {
  expect(Templates.records.length).toBeGreaterThan(1);
  const [template] = Templates.records;
  // Unpublished behind the device's back: the status list alone must bring this news, without a
  // request for the template itself.
  await server.client.delete(`template/publish/${template.templateId}`);
  const requests = await requestsDuring(() => Promise.all([TemplateService.sync(), TemplateService.sync()]));
  expect([requests, template.published, template.hidden]).toEqual([["GET template/status/"], false, true]);
});

test("after a restored backup, devices have what the server has", async () => {
  const [template] = Templates.records;
  const { titleTpl, lastChange } = template;
  // The date lies far after the server's. A synchronization that took over only later versions
  // would keep the local title, so any difference has to count.
  template.set({ titleTpl: "Since the backup", lastChange: "2999-01-01T00:00:00.000Z" });
  await TemplateService.sync();
  expect(template).toMatchObject({ titleTpl, lastChange });
});

test("two tabs that fetch a template keep it once", async () => {
  const { length } = Templates.records;
  Templates.reset(); // another tab isn't notified of what this one has stored
  await TemplateService.sync();
  // Loading reads what is stored. Had the second fetch been stored beside the first, the
  // collection would now be longer than before.
  await Templates.load();
  expect(Templates.records).toHaveLength(length);
});

test("another user doesn't share the run of the one before", async () => {
  const getUser = vi.spyOn(storedUser, "get");
  const sync = (tenantId: string) => {
    getUser.mockReturnValue({ userId: "U", tenantId } as never);
    return TemplateService.sync();
  };
  // The three calls start in the same turn, each after the user was switched. Company 1 gets a run
  // of its own and the two calls for company 2 share one, which makes two status requests. This
  // works only if the user is read at once: read later, each call would see company 2.
  const requests = await requestsDuring(() => Promise.all(["1", "2", "2"].map(sync)));
  expect(requests.filter((request) => request === "GET template/status/")).toHaveLength(2);
});

test("who goes on for another company gets the templates as that one sees them", async () => {
  const getUser = vi.spyOn(Account, "getUser");
  const [{ templateId }] = Templates.records;
  // Answers a single fetch as a partner would see the template. The next fetch, for the owner,
  // gets the server's real one again, with `readOnly` false.
  await server.client.order({
    path: `template/${templateId}`,
    status: 200,
    body: { templateId, readOnly: true },
  });
  const seenAs = async (tenantId: string) => {
    getUser.mockReturnValue({ tenantId } as never);
    await TemplateService.sync();
    return Templates.findBy("templateId", templateId)?.readOnly;
  };
  // The awaits run from left to right, so the owner's synchronization starts only after the
  // partner's has ended. The template didn't change between them; the other company alone must
  // cause the second fetch.
  expect([await seenAs("partner"), await seenAs("owner")]).toEqual([true, false]);
});

test("a changed template keeps the files that it still has, and loses the others", async () => {
  const [template] = Templates.records;
  const [kept, dropped, added, drawnOn] = [
    await addFile(),
    { ...(await addFile()), key: "_2" },
    { ...(await addFile()), key: "_3" },
    { ...(await addFile()), key: "_4" },
  ];
  // The canvas refers to the fourth file by its key, `_4`. That sets this file apart from
  // `dropped`, which no page uses.
  const pages = [{ xtype: "page", items: [{ xtype: "canvas", itemId: "_4", key: "sketch" }] }];
  await changeOnServer(template, { pages, files: [kept, dropped, drawnOn] });
  await TemplateService.sync();
  const stored = () => Promise.all([dropped, drawnOn].map(({ fileId }) => FileService.exists(fileId ?? "")));
  expect(await stored()).toEqual([true, true]);

  await changeOnServer(template, { name: "Renamed", files: [kept, added] });
  const requests = await requestsDuring(TemplateService.sync);
  // The first request is the one for the status list. After it come the template and the added
  // file only: `kept` is already on the device and must not be fetched twice.
  expect(requests.slice(1)).toEqual([`GET template/${template.templateId}`, `GET file/${added.fileId}/`]);
  // A fetched file is stored under its server id, which is why `storeId` can be compared with
  // `fileId`.
  expect([template.name, template.files.map(({ storeId }) => storeId)]).toEqual([
    "Renamed",
    [kept.fileId, added.fileId],
  ]);
  expect(await stored()).toEqual([false, true]); // documents of before show the picture that they were drawn on
});

test("a template comes only with all its files; one that fails doesn't stop the others", async () => {
  const [first, second] = Templates.records;
  const file = await addFile();
  await changeOnServer(first, { name: "Incomplete", files: [file] });
  await changeOnServer(second, { name: "Complete" });
  // Fails one file request only. The first synchronization thus leaves the old version of `first`
  // untouched and still resolves; the second gets the file and takes the template over.
  await server.client.order({ path: "file/*", status: 404 });
  await TemplateService.sync();
  // Compared as a yes or no, because the name that the template had before isn't known here.
  expect([first.name === "Incomplete", second.name]).toEqual([false, "Complete"]);
  await TemplateService.sync();
  expect(first.name).toBe("Incomplete");
});

test("what was changed or made here stays, also when it was changed a moment ago", async () => {
  const [dirty, edited] = Templates.records;
  dirty.set({ name: "Mine", dirty: true });
  // `own` has no server id yet and must stay. `gone` has one that the server doesn't list, and no
  // changes of its own, so it must go.
  const own = new Template({ name: "New", phantom: true });
  const gone = new Template({ name: "Gone", templateId: "gone" });
  Templates.add(own, gone);
  for (const template of [dirty, edited]) await changeOnServer(template, { name: "Server's" });
  // Recording a request is the moment between asking and answering. Editing the template right
  // there proves that `dirty` is looked at again once the answer has come, and not only before the
  // fetch.
  const fetching = vi.spyOn(server.requests, "push").mockImplementation((request) => {
    if (request.endsWith(String(edited.templateId))) edited.set({ name: "Typed", dirty: true });
    return 0;
  });
  await TemplateService.sync();
  // While the spy was in place nothing was recorded, so later tests need the real `push` back.
  fetching.mockRestore();
  expect([dirty.name, edited.name]).toEqual(["Mine", "Typed"]);
  expect([Templates.records.includes(own), Templates.records.includes(gone)]).toEqual([true, false]);
});

test("a template that the server has no more stays, hidden, with its lists while documents here need them", async () => {
  const [deleted, unpublished] = Templates.records;
  const list = new List({ listId: "withdrawn", name: "Colours" });
  Lists.add(list);
  deleted.set({ lists: [{ key: "_1", listId: "withdrawn", type: "user" }] });
  // A document of each template is what holds both on the device.
  const forms = [deleted, unpublished].map((template) => createForm(template));
  // The empty status list says that the server has no templates at all. It is needed twice, once
  // for each of the two synchronizations below.
  await server.client.order([
    { method: "DELETE", path: "template/*", status: 200, body: {} },
    { path: "template/status", times: 2, status: 200, body: [] },
    { path: "list/sync", times: 2, status: 200, body: [] },
  ]);
  await TemplateService.remove(deleted);
  await ResourceService.syncTemplates();
  expect(Templates.records).toEqual([deleted, unpublished]);
  expect([deleted, list]).toMatchObject([{ hidden: true, readOnly: true }, { hidden: true }]);
  // With the documents erased nothing needs the templates any more, and the list goes with the
  // template that used it.
  for (const form of forms) await Forms.erase(form);
  await ResourceService.syncTemplates();
  expect([Templates.records.length, Lists.records.length]).toEqual([0, 0]);
});

test("without a list of templates, none is removed", async () => {
  const { length } = Templates.records;
  // An empty array would mean that each template is gone. A failure, or an answer that isn't an
  // array, must not be read like that, so both reject, the second in spite of its status 200.
  await server.client.order([
    { path: "template/status", status: 500 },
    { path: "template/status", status: 200, body: {} },
  ]);
  await expect(TemplateService.sync()).rejects.toMatchObject({ response: { status: 500 } });
  await expect(TemplateService.sync()).rejects.toMatchObject({ response: { status: 200 } });
  expect(Templates.records).toHaveLength(length);
});

test("a template is made, published, locked and sent again", async () => {
  vi.spyOn(Account, "getUser").mockReturnValue({ userId: "me" } as never);
  // The picture exists on the device only and has no `fileId`. The upload therefore has to send it
  // before the template that refers to it.
  const storeId = await FileService.save(null, new Blob(["x"], { type: "image/png" }));
  const template = new Template({
    name: "New",
    phantom: true,
    dirty: true,
    files: [{ key: "_1", storeId }],
    pages: [{ xtype: "page", items: [{ xtype: "textfield", itemId: "_1", key: "a", keyName: "A" }] }],
  });
  Templates.add(template);
  expect(await requestsDuring(() => TemplateService.upload(template))).toEqual([
    "POST file/",
    "POST template/",
  ]);
  expect(template).toMatchObject({ phantom: false, dirty: false, lockedBy: undefined });
  // The key map was never set here: the upload derives it from the pages before it sends anything.
  expect(template.keyMap.map(({ key }) => key)).toEqual(["a"]);

  await TemplateService.publish(template, true);
  expect([template.published, template.hidden]).toEqual([true, false]);
  await TemplateService.lock(template);
  // `lockedBy` holds the user's id, set on the device after the server agreed. The text comes from
  // the server and names the person.
  expect([template.lockedBy, await TemplateService.getLocking(template)]).toEqual([
    "me",
    expect.stringContaining("Ingrid"),
  ]);
  template.set({ name: "Newer", dirty: true });
  await server.client.order({ method: "PUT", path: "template/*", status: 401 }); // it goes on after the sign-in
  // The first PUT is refused with 401 and the same one is sent again after the sign-in, hence two
  // equal requests for one upload.
  expect(await requestsDuring(() => TemplateService.upload(template))).toEqual([
    `PUT template/${template.templateId}`,
    `PUT template/${template.templateId}`,
  ]);
  expect(template).toMatchObject({ name: "Newer", dirty: false, lockedBy: undefined });
  await TemplateService.remove(template);
  expect(Templates.records).not.toContain(template);
});

test("a lock that the user may not take over stays", async () => {
  const [template] = Templates.records;
  template.set({ lockedBy: "other" });
  await server.client.order({ path: "template/lock/*", status: 423 });
  // The lock is cleared on the device only after the server has agreed, so the error leaves
  // `lockedBy` as it was.
  await expect(TemplateService.unlock(template)).rejects.toMatchObject({ response: { status: 423 } });
  expect(template.lockedBy).toBe("other");
  expect(ghostMsg).toHaveBeenLastCalledWith("Locked by another administrator.");
});

test("a template with a key that is there twice stays on the device", async () => {
  const items = [1, 2].map((id) => ({ xtype: "textfield", itemId: `_${id}`, key: "a" }));
  const template = new Template({ phantom: true, pages: [{ xtype: "page", items }] });
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  // The check comes before the sign-in and the files, so nothing is sent. The upload resolves all
  // the same: the user is told by the alert, not by an error.
  expect(await requestsDuring(() => TemplateService.upload(template))).toEqual([]);
  expect(alert).toHaveBeenCalledExactlyOnceWith("Invalid Data Schema", expect.stringContaining("twice: a"));
  expect(template.phantom).toBe(true);
  const { keyMap } = template; // as an older version of the page sends it
  // Goes past the device's check to show that the server refuses the doubled key by itself.
  expect((await server.client.post("template/", { keyMap })).status).toBe(400);
});

test("who has changed a template that somebody deletes is told how to keep the changes", async () => {
  const template = new Template({ name: "Deleted", phantom: true });
  await TemplateService.upload(template);
  await server.client.delete(`template/${template.templateId}`);
  template.set({ name: "Changed", dirty: true });
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  // The upload clears `dirty` only after a success, so the changes are still there to be copied.
  await expect(TemplateService.upload(template)).rejects.toMatchObject({ status: 404 });
  expect(alert).toHaveBeenLastCalledWith("Template Deleted", expect.stringContaining("Copy"));
  expect(template).toMatchObject({ name: "Changed", dirty: true });
});

test("an upload whose answer was lost is repeated; the same user's work on another device isn't undone", async () => {
  const [here] = Templates.records;
  const { templateId } = here;
  // Copied before the first upload, so it has the same `lastChange` but will send an upload id of
  // its own.
  const otherDevice = new Template({ ...here.getData(), name: "Other device", dirty: true });
  here.set({ name: "Here", dirty: true });
  // The server stores the template, but the device never learns of it and keeps its old
  // `lastChange` and its upload id.
  await server.client.order({ method: "PUT", path: `template/${templateId}`, drop: "answer" });
  await expect(TemplateService.upload(here)).rejects.toMatchObject({ status: 0 });
  here.set({ name: "Here, edited since" });
  // The kept upload id tells the server that this is the same upload again, although `lastChange`
  // is out of date and the name has changed since. The other device is just as far behind but
  // sends a different id, so it gets 409 and stays dirty.
  await TemplateService.upload(here);
  await expect(TemplateService.upload(otherDevice)).rejects.toMatchObject({ status: 409 });
  expect((await server.client.get(`template/${templateId}`)).json).toMatchObject({ name: here.name });
  expect([here.dirty, otherDevice.dirty, otherDevice.name]).toEqual([false, true, "Other device"]);
});
