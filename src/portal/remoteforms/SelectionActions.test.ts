/*
 * Checks the menu of a document and the actions on ticked ones, with the test playing the server.
 * The browser sends its requests through the portal that setUpPortal makes; last waits for such a
 * request, and answer or drop settles it. Actions are therefore started without await, and awaited
 * only after their requests are answered. FormsRemote holds the listed documents, so its records
 * show what a deletion or a reload has done.
 */
import { expect, test, vi } from "vitest";
import { app } from "../../core/app";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Templates } from "../../data/templates/Templates";
import { Progress } from "../../ui/boxes/Progress";
import { isItem } from "../../ui/menus/MenuEntry";
import type { Inputs } from "../../ui/screens/directory";
import { UI } from "../../ui/UI";
import { found, id, setUpPortal } from "../testing/setUpPortal";
import { contextMenu } from "./contextMenu";

const populates = { templateId: "target", action: 16 };
const partner = { name: "Lotus", canSendToPartner: true };

// Each row holds a document, its template and the entries expected beyond the common ones. Whoever
// is in lockedBy, "Delete" is missing from those rows; a document that says nothing of deletable
// still offers it. The last row has no template loaded at all, and the menu must cope with that.
test.each<[object, object | undefined, string[]]>([
  [{ editable: true, permissible: true }, {}, ["Edit", "Manage Access", "Share To Partner", "Delete"]],
  [{ editable: true, permissible: true, lockedBy: "u" }, {}, ["Edit", "Unlock", "Manage Access"]],
  [{ lockedBy: "u" }, { mergeSettings: { target: 1 } }, ["New"]],
  [{ permissible: true, sync: partner }, { syncFrom: {} }, ["Send to Lotus", "Manage Access", "Delete"]],
  [{ permissible: true, sync: { ...partner, canSendToPartner: false } }, {}, ["Manage Access", "Delete"]],
  [
    { permissible: true, lockedBy: "u", sync: { ...partner, locked: true } },
    { syncFrom: {} },
    ["Manage Access", "Share To Partner"],
  ],
  [{ deletable: false }, {}, []],
  [{}, { mergeTemplates: [populates, { action: 1, pluckKey: "rows" }] }, ["Copy To Clipboard", "Delete"]],
  [{ permissible: true }, undefined, ["Manage Access", "Delete"]],
])("the menu of %j with the template %j offers %j", (values, template, offered) => {
  const { browser } = setUpPortal().open();
  Templates.loadData(template ? [{ id: "t", templateId: "t", ...template }] : []);
  FormsRemote.loadData([{ formId: id(1), templateId: "t", ...values }]);
  // These entries are taken out before the comparison, so that the rows name only what depends on
  // the document and its template.
  const always = ["Tags", "Attachments", "Watch", "Copy Link", "Groups", "History"];
  const shown = contextMenu(FormsRemote.records[0], browser)
    .filter(isItem)
    .filter(({ hidden }) => !hidden);
  expect(shown.map(({ text }) => String(text)).filter((text) => !always.includes(text))).toEqual(offered);
});

test("deleting leaves locked documents out, goes on after a refusal, and drops what is gone already", async () => {
  const { open, last, notices, clock } = setUpPortal();
  const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  const { browser } = open();
  void browser.loader.loadForms();
  // Document 3 is locked, which leaves three of the four to delete. The total of 500 exceeds what
  // is listed, so that its change can be told from the length of the list.
  await (await last()).answer({ ...found(1, 2, { formId: id(3), lockedBy: "u" }, 4), total: 500 });
  browser.list.checkAll();
  const removed = browser.actions.onRemoveForms();
  await clock.advance(100);
  // The refusal is caught and reported for this document alone, so the loop goes on to the next
  // one.
  await (await last(`DELETE form/${id(1)}`)).answer({}, 423);
  await (await last(`DELETE form/${id(2)}`)).answer({});
  // A 404 means that the document is gone already, so it leaves the list just like a deleted one.
  await (await last(`DELETE form/${id(4)}`)).answer({}, 404);
  await removed;
  expect([notices.mock.calls, confirm.mock.lastCall?.[1]]).toEqual([
    [["Cannot delete locked documents."]],
    "Delete 3 selected documents?",
  ]);
  // Document 1 was refused and 3 never asked for. Two have left the list, and each lowered the
  // total by one: 500 - 2 = 498.
  expect([FormsRemote.records.map(({ formId }) => formId), browser.total]).toEqual([[id(1), id(3)], 498]);
});

test("access is managed for the documents that the user may let others in to", async () => {
  const { openWith, notices } = setUpPortal();
  // The second document is given by its number alone and isn't permissible. It is left out of the
  // window's input, and the notice accounts for it.
  const { browser } = await openWith({ formId: id(1), permissible: true }, 2);
  const open = vi.spyOn(browser, "open").mockResolvedValue(undefined);
  browser.list.checkAll();
  await browser.actions.manageAccess();
  expect(open.mock.calls).toEqual([["vexo-form-manage-access", { form: [FormsRemote.records[0]] }]]);
  expect(notices.mock.calls).toEqual([["You can't give access to all selected documents."]]);
});

test("ticks outlast a refresh, but no other search, also when it arrives behind the question", async () => {
  const { openWith, last, clock, asked } = setUpPortal();
  const { browser } = await openWith(1, 2);
  browser.list.checkAll();
  void browser.forceLoadForms();
  await (await last()).answer(found(1, 2));
  expect(browser.selected).toHaveLength(2);
  let confirm = (_isSure: boolean) => {};
  const answered = new Promise<boolean>((resolve) => {
    confirm = resolve;
  });
  vi.spyOn(UI, "confirmWarning").mockReturnValue(answered);
  const removed = browser.actions.onRemoveForms();
  browser.search.set({ searchTerm: "other" });
  void browser.loader.loadNow();
  // Document 2 is in both results, yet it loses its tick because the search is another one. A
  // refresh of the same search, as above, keeps the ticks.
  await (await last()).answer(found(2, 3));
  expect(browser.selected).toEqual([]);
  // The user agrees to a question about documents that are no longer ticked. onRemoveForms
  // compares with the current ticks after the answer, so nothing is left to delete.
  confirm(true);
  await clock.advance(100);
  await removed;
  expect(asked.filter(({ line }) => line.startsWith("DELETE"))).toEqual([]);
});

test("a document that was deleted although the answer was lost is listed no longer than until the server is back", async () => {
  const { openWith, last, clock } = setUpPortal();
  const { browser } = await openWith(1, 2);
  const removed = browser.actions.removeForms([FormsRemote.records[0]]);
  await clock.advance(100);
  // The connection breaks without an answer, so nobody knows whether the document was deleted. It
  // stays listed, and a single reload is set up for the moment when "serverback" is fired.
  await (await last(`DELETE form/${id(1)}`)).drop();
  await removed;
  expect(FormsRemote.records).toHaveLength(2);
  app.fire("serverback");
  await (await last()).answer(found(2));
  expect(FormsRemote.records.map(({ formId }) => formId)).toEqual([id(2)]);
});

test("once all listed documents are deleted, the next ones are asked for", async () => {
  const { open, last, clock } = setUpPortal();
  const { browser } = open();
  void browser.loader.loadForms();
  await (await last()).answer({ ...found(1), total: 2 });
  const removed = browser.actions.removeForms([...FormsRemote.records]);
  await clock.advance(100);
  await (await last(`DELETE form/${id(1)}`)).answer({});
  // The list is empty after the deletion, so removeForms loads again and waits for that. This
  // answer must come before the await below, which would otherwise never end.
  await (await last()).answer(found());
  await removed;
  expect(browser.loader.illustration).toBe("NO_EXISTING_FORMS");
});

test.each(["Cancel", "a change of user"])(
  "%s stops a deletion: what isn't deleted yet stays",
  async (stop) => {
    const { openWith, last, clock, asked } = setUpPortal();
    // The spy lets the real call through and is there for its result, the open progress window,
    // whose cancel the test needs.
    const opened = vi.spyOn(Progress, "open");
    const portal = await openWith(1, 2, 3);
    const removed = portal.browser.actions.removeForms([...FormsRemote.records]);
    await clock.advance(100);
    const deletion = await last(`DELETE form/${id(1)}`);
    if (stop === "Cancel") opened.mock.results.at(-1)?.value.cancel();
    else portal.end();
    // The request under way is still answered. The loop looks for a stop before each document, so
    // the second one is the first that can be spared.
    await deletion.answer({});
    await removed;
    // The first deletion is still the last request: neither another DELETE nor a reload has
    // followed.
    expect(asked.at(-1)).toBe(deletion);
  },
);

test("exports take the ticked documents, else the search, else the linked documents", async () => {
  const { open, last, notices } = setUpPortal();
  const { browser } = open();
  const { exports } = browser.actions;
  const jobs = vi.spyOn(exports, "openDownloads").mockImplementation(() => undefined);
  void browser.loader.loadForms();
  // The numbers run from 0 to 100, which makes 101 documents, one more than a PDF export takes.
  // The total of 2500 is more than the 1000 that the Excel job's description names.
  await (await last()).answer({
    ...found(...Array.from({ length: 101 }, (_, number) => number)),
    total: 2500,
  });
  exports.getExcel({ flat: false });
  const former = browser.search.getFormQuery();
  browser.search.set({ searchTerm: "seam" }); // nobody knows yet how many it finds
  exports.getExcel({ flat: false });
  // This brings back the search whose documents are listed, so that all 101 can be ticked.
  browser.search.set({ searchTerm: null });
  browser.list.checkAll();
  exports.getPdf();
  expect(notices).toHaveBeenLastCalledWith("Select 1-100 documents.");
  // Selecting one record replaces the 101 ticks. The record at index 1 has the number 1, hence
  // id(1) in the PDF job.
  browser.list.selection.select(FormsRemote.records[1]);
  exports.getPdf();
  // The list is now one of linked documents and nothing in it is ticked, so the export names their
  // ids instead of a query.
  browser.loadSearchFilter({ form: [id(200), id(201)] });
  await (await last()).answer(found(200, 201));
  exports.getExcel({ flat: true });

  // Flattening takes away the levels of calls and arguments, leaving one row per job. The refused
  // PDF export has none.
  expect(jobs.mock.calls.flat(2).map((job) => [job?.kind, job?.body, job?.description])).toEqual([
    ["xls", { formQuery: former, formIds: [] }, "1000x Excel"],
    ["xls", { formQuery: { ...former, search: "seam" }, formIds: [] }, "Excel"],
    ["pdf", { formIds: [id(1)], language: null }, undefined],
    ["xls", { formIds: [id(200), id(201)], flat: true }, "2x Excel"],
  ]);
});

test("an e-mail's pages go under its template's id", async () => {
  const { open, last } = setUpPortal();
  Templates.loadData([{ id: "t", templateId: "t" }]);
  FormsRemote.loadData([1, 2].map((number) => ({ formId: id(number), templateId: "t" })));
  const { browser } = open();
  const opened = vi.spyOn(browser, "open").mockResolvedValue(undefined);
  browser.list.checkAll();
  await browser.actions.exports.emailPdf();
  // The window is never shown: the test takes the inputs meant for it and calls send as the window
  // would.
  const { title, subject, send } = opened.mock.calls[0][1] as Inputs<"email">;
  const email = { to: ["a@b.example"], cc: [], bcc: [], language: "de", attachmentIds: [] };
  // The page ids come as a plain list. Both documents share the template "t", so the request files
  // them under that id, while the language stands both in the e-mail and beside it.
  void send({ ...email, printRangePageIds: ["p"] });
  expect([title, subject, (await last("POST export/emailpdf/")).body]).toEqual([
    "Send 2 PDFs",
    "Vexo Pdf Reports",
    { formIds: [id(1), id(2)], email, language: "de", printRangePageIds: { t: ["p"] } },
  ]);
});
