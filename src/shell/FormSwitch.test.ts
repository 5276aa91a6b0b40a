/*
 * Checks how a FormSwitch moves between documents and the portal. The tests open, edit and close
 * documents, then read what the switch has put into the viewport's content. The services for
 * documents and news are spied on, and time is a manual clock, so work that waits on it stands
 * still until a test advances it. Stores, viewport and switch are renewed before each test,
 * whereas the clock and the spies at the top are shared by all of them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock, wait } from "../base/dates/clock";
import { Account } from "../core/session/Account";
import { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { Forms } from "../data/documents/Forms";
import type { MergeResult } from "../data/documents/mergeForms";
import { FormIO } from "../data/remoteForms/FormIO";
import { ResourceService } from "../data/resources/ResourceService";
import { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import type { FormPanelInputs } from "../forms/panel/PanelController";
import { formController } from "../forms/runtime/FormController";
import type { Progress } from "../ui/boxes/Progress";
import { openWindows } from "../ui/screens/openWindows";
import { UI } from "../ui/UI";
import { FormSwitch } from "./FormSwitch";
import { openPlace } from "./openPlace";
import { ViewportController } from "./ViewportController";

const persist = vi.fn();
// Enough of a page for these tests: it has a title to read and can dispatch events. Imports are
// evaluated before this line, so a module meets the stub only if it reads the global later.
vi.stubGlobal("document", Object.assign(new EventTarget(), { title: "", hidden: true }));
vi.stubGlobal("navigator", { storage: { persist } });
const clock = new ManualClock();
/**
 * This default must outlast each test; clearing the mocks forgets their calls but keeps their
 * implementations.
 */
const news = vi.spyOn(ResourceService, "fetchNews").mockResolvedValue();
const upload = vi.spyOn(FormService, "upload");
const getView = vi.spyOn(FormService, "getView");
const download = vi.spyOn(FormService, "download");
let viewport: ViewportController;
let forms: FormSwitch;

// Tests change the template in place (pages, syncFrom, dirty, keyMap), so each gets a new one with
// a single page.
beforeEach(() => {
  setClock(clock);
  Forms.reset();
  Templates.reset();
  Templates.add(new Template({ templateId: "t", name: "Audit", pages: [{ xtype: "page", itemId: "_a" }] }));
  viewport = new ViewportController(undefined);
  forms = new FormSwitch(viewport);
});
// The reset may wait on the manual clock, so it has to come before setClock() puts that clock out
// of use. Clearing keeps implementations: what a test sets with mockResolvedValue stays in force
// until it is replaced.
afterEach(async () => {
  await inTime(formController.reset());
  vi.clearAllMocks();
  setClock();
});

/**
 * Runs work that waits on the clock for up to 2000. Work that needs longer would never settle
 * here, as nothing moves the clock on.
 */
async function inTime<T>(work: Promise<T>): Promise<T> {
  // A rejection during the advance would otherwise count as unhandled, since nobody awaits the
  // work yet. The caller still gets it, because the original promise is returned.
  work.catch(() => undefined);
  await clock.advance(2000);
  return work;
}

/**
 * Reads the content anew at each call, so it follows every switch. The cast holds only while a
 * document is shown, not the portal.
 */
const panelInputs = () => viewport.content?.inputs as FormPanelInputs;

/**
 * Puts a document on the device. Without a formId of its own, each one is another "f1".
 */
function local(document: object = {}): Form {
  const form = new Form({ formId: "f1", templateId: "t", title: "Here", ...document });
  Forms.add(form);
  return form;
}

test("a document is read first, then taken for editing at the same page, once", async () => {
  const read = new Form({ formId: "f1", templateId: "t", editable: true });
  await inTime(forms.openForm(read, { noDataViews: true }));
  expect(panelInputs()).toMatchObject({ mode: "disabled", enableFormEdit: true, enableDataViews: false });

  // The local copy is made only when the download is called, so until then Forms is empty and the
  // document counts as remote.
  download.mockImplementation(async () => [{ status: "fulfilled", value: local() }]);
  // The handler is optional and may return no promise, hence the wrapping.
  await inTime(Promise.resolve(panelInputs().onEdit?.(2)));
  const [taken] = Forms.records;
  expect(panelInputs()).toMatchObject({
    mode: "enabled",
    form: taken,
    activePage: 2,
    enableFormUpload: true,
  });
  expect([taken.editCached, document.title]).toEqual([true, "Vexo - Here"]);
  // The second edit finds the copy in Forms, so the count of downloads stays at one.
  await inTime(forms.edit(read, 0));
  expect(download).toHaveBeenCalledOnce();
});

test("a document follows a template that was changed, unless somebody is at work in it by then", async () => {
  const template = Templates.findBy("templateId", "t")!;
  const pagesAfter = async (sign?: string) => {
    const pages = [...template.pages, { xtype: "page", itemId: `_${template.pages.length}` }];
    // The news comes at 5000, after the 2000 of opening and after the sign of work, but within the
    // 10,000 that follow. That the opening still completes shows that it doesn't wait for the
    // news.
    news.mockImplementationOnce(async () => {
      await wait(5000);
      template.set({ pages, lastChange: String(pages.length) });
    });
    await inTime(forms.openSavedForm(local()));
    if (sign) document.dispatchEvent(new Event(sign));
    await clock.advance(10_000);
    return panelInputs().pages.length;
  };
  // The template starts with one page and gains one per call. The first document follows it from 1
  // to 2. The second opens with 2 and keeps them after the key press, though the template grows to
  // 3. The third opens with 3 and keeps them while the template goes to 4. The calls must run in
  // this order, as each builds on the last.
  expect([await pagesAfter(), await pagesAfter("keydown"), await pagesAfter("pointerdown")]).toEqual([
    2, 2, 3,
  ]);
});

test("a document that was left open comes back at the page where its user was", async () => {
  const [form, other] = [local({ editCached: true }), local({ formId: "f2" })];
  await inTime(forms.openSavedForm(form));
  panelInputs().onCardChange?.(2);
  await inTime(forms.reopen(other));
  // The page belongs to the first document; the other has none remembered, and going there doesn't
  // lose the first one's.
  expect(panelInputs().activePage).toBeUndefined();
  await inTime(forms.reopen(form));
  expect(panelInputs().activePage).toBe(2);
  expect(openPlace.load().id).toBe(form.id);
  await inTime(forms.closeForm());
  // Closing, unlike switching to another document, also clears the stored place.
  expect(openPlace.load()).toEqual({});
});

test("the browser is asked to keep what stays on the device once its document is left: it may ask the user", async () => {
  const form = local();
  await inTime(forms.openSavedForm(form));
  expect(persist).not.toHaveBeenCalled();
  await inTime(forms.closeForm());
  expect(persist).toHaveBeenCalledOnce();
  await inTime(forms.openSavedForm(form));
  // With the document gone from Forms there is nothing to keep, so the second close leaves the
  // count at one.
  Forms.remove(form);
  await inTime(forms.closeForm());
  expect(persist).toHaveBeenCalledOnce();
});

test("a document that takes long to come can be called off, and is read on", async () => {
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  const read = new Form({ formId: "f1", templateId: "t", editable: true });
  await inTime(forms.openForm(read));
  download.mockImplementation(async (_, progress) => {
    progress?.("+");
    await wait(10_000);
    return [{ status: "rejected", reason: undefined }];
  });
  // Not passed through inTime, which would move the clock by 2000 and then wait for a download
  // that takes 10,000.
  const edited = forms.edit(read, 0);
  await clock.advance(2900);
  expect(openWindows).toEqual([]);
  // The progress window is still absent at 2900 and there at 3100, so a short wait shows none.
  await clock.advance(200);
  (openWindows[0].controller as Progress).cancel();
  // Takes the clock past the end of the download, whose late rejection must neither reopen a
  // window nor replace the document being read.
  await clock.advance(10_000);
  await edited;
  expect([openWindows.length, panelInputs().mode]).toEqual([0, "disabled"]);
});

test("a closed document is sent; then comes the next one, or the portal when that can't be had", async () => {
  const form = local();
  const sent = new FormIO({ formId: "f1" });
  upload.mockResolvedValue([sent]);
  // The answers are used up in order: the first close gets the next document, the second fails to.
  getView.mockResolvedValueOnce(new Form({ formId: "f2", templateId: "t" })).mockRejectedValueOnce(undefined);
  const actions = [
    { type: "upload", form },
    { type: "open", formId: "f2" },
  ] as const;
  const ghost = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  await inTime(forms.closeForm(actions));
  expect(upload).toHaveBeenCalledWith([form], expect.any(Function), true);
  expect(ghost).toHaveBeenCalledExactlyOnceWith("Document submitted.");
  expect(panelInputs().form.formId).toBe("f2");
  // The actions carry their own document, so "f1" is sent again although "f2" is on screen. As the
  // next one can't be had, the portal opens with the sent document in focus.
  await inTime(forms.closeForm(actions));
  expect(viewport.content).toMatchObject({ alias: "portal", inputs: { focusedForm: sent } });
});

test.each([
  [true, 'To return it, choose "Send to Mill &amp; Co" in its menu.'],
  [
    false,
    'Mill &amp; Co can read it now, and edit it once a colleague with the right "Assign" sends it there.',
  ],
])("whoever submits a partner's document is told how it gets back: %s", async (permissible, hint) => {
  const sync = { clientId: "p", name: "Mill & Co", locked: false, canSendToPartner: true };
  const ghost = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  Templates.findBy("templateId", "t")?.set({ syncFrom: { codeName: "", shortName: "" } });
  const form = local();
  upload.mockResolvedValue([new FormIO({ formId: "f1", templateId: "t", permissible, sync })]);
  await inTime(forms.closeForm([{ type: "upload", form }]));
  // The table has the ampersand escaped already but the quotes plain; these are escaped here, as
  // the message is HTML.
  const expected = `Document submitted.<br>${hint.replaceAll('"', "&quot;")}`;
  expect(ghost).toHaveBeenCalledExactlyOnceWith(expected);
});

test("a document that a merge has made on the server is pointed out to the portal, whose list lacks it", async () => {
  await inTime(forms.openForm(new Form({ formId: "f1", templateId: "t" })));
  const form = new Form({ formId: "f2", templateId: "t" });
  // The merged document is never added to Forms, so the switch has to remember it from this call
  // until the close.
  await inTime(Promise.resolve(panelInputs().onMerge?.({ form, createRemote: true } as MergeResult)));
  await inTime(forms.closeForm());
  expect(viewport.content).toMatchObject({ alias: "portal", inputs: { focusedForm: form } });
});

test("what can't be sent stays here, and the portal goes on with a new document", async () => {
  const form = local({ editCached: true });
  upload.mockRejectedValue(undefined);
  const mergeResult = { forms: [form] } as unknown as MergeResult;
  await inTime(
    forms.closeForm([
      { type: "upload", form },
      { type: "newForm", mergeResult },
    ]),
  );
  expect(viewport.content).toMatchObject({
    alias: "portal",
    inputs: { focusedForm: undefined, mergeResult },
  });
  // The failed upload neither removes the document nor stops the next action, and it no longer
  // counts as open for editing.
  expect([Forms.records, form.editCached]).toEqual([[form], false]);
  expect(viewport.mask.text).toBeUndefined();
});

test("a document with a value that is there twice is opened once that is settled", async () => {
  const data = [1, 2].map((v) => ({ k: "a", v }));
  const form = local({ editCached: true, dirty: true, data });
  // Stands for the window that settles the double value: dismissed the first time, confirmed the
  // second. The spy sits on this test's viewport and goes with it.
  const settle = vi.spyOn(viewport, "open").mockResolvedValueOnce(undefined).mockResolvedValueOnce(true);
  await inTime(forms.openSavedForm(form));
  // Dismissing leaves the portal in place and ends the editing.
  expect([viewport.content?.alias, form.editCached]).toEqual(["portal", false]);
  await inTime(forms.openSavedForm(form));
  expect(settle).toHaveBeenCalledTimes(2);
  expect(panelInputs().form).toBe(form);

  const discard = vi.spyOn(FormService, "discard").mockResolvedValue();
  settle.mockResolvedValue(undefined);
  // Dismissed again, for two more cases: a copy without changes of its own, and a changed one
  // opened with defaultSelectIncomingData. Both are discarded, in that order.
  const unchanged = local({ editCached: true, data });
  await inTime(forms.openSavedForm(unchanged));
  const pasted = local({ dirty: true, data });
  await inTime(forms.openSavedForm(pasted, { defaultSelectIncomingData: true }));
  expect(discard.mock.calls).toEqual([[unchanged], [pasted]]);
});

test("whoever fills in a document by a template that was changed only here is told", async () => {
  const ghost = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  await inTime(forms.openForm(local()));
  expect(ghost).not.toHaveBeenCalled();
  Templates.records[0].set({ dirty: true });
  // The same document again: only the template's dirty flag differs, so the message must come from
  // that.
  await inTime(forms.openForm(Forms.records[0]));
  expect(ghost).toHaveBeenCalledExactlyOnceWith("This template has changes that aren't uploaded.");
});

test("a document whose template is missing or broken leaves the portal in place", async () => {
  const ghost = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  // Awaited without the clock being moved, so the refusal has to come without waiting on it.
  expect(await forms.openForm(new Form({ templateId: "gone" }))).toBe(false);
  expect(ghost).toHaveBeenCalledWith("Template not available.");

  vi.spyOn(UI, "alert").mockResolvedValue();
  const field = { key: "a", name: "A", type: "string" };
  // The same key twice is what breaks this template; opening then rejects instead of returning
  // false.
  Templates.records[0].set({ keyMap: [field, field] as never });
  await expect(inTime(forms.openForm(local()))).rejects.toThrow();
  expect(viewport.content?.alias).toBe("portal");
});
