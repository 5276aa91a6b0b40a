/*
 * Drives the form panel in a browser as a user would, through its toolbar, dialogs, fields and
 * keys. `open` sets up the shared `formController` with a document and its template, draws the
 * panel under the current shell and returns the form once Exit can be pressed. How the document
 * was left shows in what the `closeform` listener receives, an empty list or an upload task, and
 * in the calls to `FormService.discard`. Shell and controller are ended after each test, so none
 * starts with the panel of another.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page as browser, userEvent } from "vitest/browser";
import type { PageComponent } from "../../base/templates/PageComponent";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { FileService } from "../../data/files/FileService";
import { Template } from "../../data/templates/Template";
import { type AnyController, openFrom, Screen, ViewController } from "../../ui/screens";
import { draw } from "../../ui/testing/draw";
import type { PhotoField } from "../controls/media/PhotoField";
import { Page } from "../controls/pages/Page";
import { formController } from "../runtime/FormController";
import type { FormPanelInputs } from "./PanelController";

class Shell extends ViewController {}

/**
 * Mocked before each test, so nothing is really removed; the calls alone tell that the panel
 * wanted it.
 */
const discard = vi.spyOn(FormService, "discard");
const closed = vi.fn();
let shell: AnyController;

beforeEach(() => {
  shell = new Shell(undefined) as AnyController;
  openFrom(
    {
      "vexo-formpanel": () => import("./FormPanel"),
      "vexo-formpanel-exitdialog": () => import("./ExitDialog"),
    },
    shell,
  );
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  discard.mockReset().mockResolvedValue();
  // A listener is added before each test, and `shell.ended` ties it to the shell that ends after
  // it.
  app.on("closeform", closed, shell.ended);
});
// `closed` is emptied last, so that a call during the teardown isn't counted in the next test.
afterEach(async () => {
  shell.end();
  await formController.reset();
  closed.mockReset();
});

const name = { xtype: "textfield", key: "name", fieldLabel: "Name" };
const pageOf = (caption: string, ...items: PageComponent[]) => ({
  xtype: "page",
  itemId: `_${caption}`,
  caption,
  items,
});

/**
 * The document counts as taken for editing unless a test says otherwise, since `document` is
 * spread after `editCached: true`. In the same way `inputs` come last and can replace what the
 * panel is given.
 */
async function open(document: object, inputs: Partial<FormPanelInputs> = {}, pages = [pageOf("One", name)]) {
  const template = new Template({ templateId: "t1", pages });
  template.updateProperties();
  const form = new Form({ templateId: "t1", formId: "f1", editCached: true, ...document });
  const { mode = "enabled" } = inputs;
  // The setup isn't awaited here; the wait for an enabled Exit button further down covers it
  // together with the drawing.
  void formController.setup(mode, form, template);
  const all = { mode, form, template, pages, enableFormUpload: true, ...inputs };
  draw(<Screen alias="vexo-formpanel" inputs={all} parent={shell} />);
  await expect.element(browser.getByRole("button", { name: "Exit" })).toBeEnabled();
  return form;
}

/**
 * The place matters because "Submit" is in the toolbar and in the exit dialog. Without `exact`,
 * "No" would also match longer names that contain it.
 */
const buttonIn = (place: "toolbar" | "dialog", name: string) =>
  browser.getByRole(place).getByRole("button", { name, exact: true });
const press = (name: string) => buttonIn("toolbar", name).click();
/** Answers the question that is open. */
const answer = (name: string) => buttonIn("dialog", name).click();

// A row without `answer` expects no question: if one opened, nobody would answer it and `closed`
// would not be called in time. Unchanged documents that were taken for editing or are new get
// removed silently, while a changed one is removed only by "Discard".
test.each<[string, object, Partial<FormPanelInputs>, { answer?: string; removed?: boolean }]>([
  ["a document that is only read", { dirty: true }, { mode: "disabled" }, {}],
  ["one that lies here, closed before", { dirty: true, editCached: false }, {}, {}],
  ["one taken for editing, unchanged", {}, {}, { removed: true }],
  ["a new one, unchanged", { phantom: true }, {}, { removed: true }],
  ["a changed one, to go on later", { dirty: true }, {}, { answer: "Work Offline" }],
  ["a changed one, discarded", { dirty: true }, {}, { answer: "Discard", removed: true }],
  ["a new one, discarded", { dirty: true, phantom: true }, {}, { answer: "Discard", removed: true }],
])("leaving %s", async (_, document, inputs, expected) => {
  const form = await open(document, inputs);
  await press("Exit");
  if (expected.answer) await answer(expected.answer);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledExactlyOnceWith([]));
  // A missing `removed` becomes false, so those rows also prove that nothing was discarded.
  expect(discard.mock.calls.length > 0).toBe(Boolean(expected.removed));
  // `open` had set this to true, so leaving for later has to release the document from editing.
  if (expected.answer === "Work Offline") expect(form.editCached).toBe(false);
});

test("who closes the question stays; what was typed last is sent", async () => {
  const form = await open({ dirty: true });
  await press("Exit");
  // This closes the dialog without a choice, and the panel stays open with the document.
  await answer("Close");
  await browser.getByLabelText("Name").fill("Bolt");
  await press("Submit");
  // Submit asks for confirmation here. The photo test, whose document has `editableAgain`, gets
  // through without an answer.
  await answer("No");
  expect(closed).not.toHaveBeenCalled();
  await press("Exit");
  await answer("Submit");
  await answer("Yes");
  await vi.waitFor(() => expect(closed).toHaveBeenCalledExactlyOnceWith([{ type: "upload", form }]));
  expect(form.getValue("name")).toBe("Bolt");
});

test("an invalid document is left at the second try, and never sent", async () => {
  await open({ dirty: true, editableAgain: true }, {}, [
    pageOf("One"),
    pageOf("Two", { ...name, allowBlank: false }),
  ]);
  // The required field is on the second page while the first is in view, so Submit has to turn the
  // page, scroll to the field and focus it.
  await press("Submit");
  await expect.element(browser.getByText("Correct them to submit.")).toBeVisible();
  await expect.element(browser.getByLabelText("Name")).toBeInViewport();
  await expect.element(browser.getByLabelText("Name")).toHaveFocus();
  expect(closed).not.toHaveBeenCalled();
  // The fault has been shown by Submit already, so Exit goes straight to its question. The empty
  // list at the end proves that nothing was sent.
  await press("Exit");
  await answer("Work Offline");
  await vi.waitFor(() => expect(closed).toHaveBeenCalledExactlyOnceWith([]));
});

test("Exit shows what is wrong on another page, and a second Enter leaves", async () => {
  const pages = [pageOf("One"), pageOf("Two", { ...name, key: "other" }, { ...name, allowBlank: false })];
  await open({ dirty: true }, {}, pages);
  await press("Exit");
  // Both fields on page two are labelled "Name"; index 1 is the required one that is empty.
  await expect.element(browser.getByLabelText("Name").nth(1)).toHaveAttribute("aria-invalid");
  // Unlike Submit, Exit keeps the focus when it shows a fault. The Enter that follows depends on
  // it, as it must press the same button again.
  await expect.element(buttonIn("toolbar", "Exit")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await answer("Work Offline");
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
});

test("Submit leads to the reading that a chart has refused, and what is typed next replaces it", async () => {
  await open({ dirty: true, editableAgain: true }, {}, [
    pageOf("One", { xtype: "measurementtable", key: "chart", toolbar: true, blocks: ["M"] }),
  ]);
  const spec = browser.getByRole("gridcell").nth(4);
  await spec.click();
  // "5x" is no number, so the chart refuses it. After Submit the focus is back on the grid, and
  // "51" must replace the refused text and not be added to it.
  await userEvent.keyboard("5x{Enter}");
  await press("Submit");
  await expect.element(browser.getByRole("grid")).toHaveFocus();
  await userEvent.keyboard("51{Enter}");
  await expect.element(spec).toHaveTextContent("51.0");
});

test("an old version says of when it is, and can't be tagged: the tag would go to the latest one", async () => {
  // Months count from 0, so 2 is March. The date is built in local time and sent as ISO text, so
  // 09:30 is expected in whatever time zone the test runs.
  await open({}, { mode: "disabled", version: new Date(2026, 2, 1, 9, 30).toISOString() });
  await expect.element(browser.getByText("Version of 01 Mar 2026, 09:30")).toBeVisible();
  await press("More Options");
  await expect.element(browser.getByRole("menuitem", { name: "Tags" })).toBeDisabled();
});

test("pages without access are passed over; without any, the document closes", async () => {
  const pages = ["One", "Two", "Three"].map((caption) => ({ ...pageOf(caption), skip: caption === "Two" }));
  await open({}, { activePage: 0 }, pages);
  // Page two is skipped, so one step leads from "One" to "Three". That is the last page, hence the
  // disabled button, and the menu lists two pages instead of three.
  await browser.getByRole("button", { name: "Next Page" }).click();
  await expect.element(browser.getByRole("button", { name: "Three" })).toBeVisible();
  await expect.element(browser.getByRole("button", { name: "Next Page" })).toBeDisabled();
  await userEvent.click(browser.getByRole("button", { name: "Three" }));
  expect(browser.getByRole("menuitemcheckbox").elements()).toHaveLength(2);
  await userEvent.keyboard("{Escape}");
  expect(closed).not.toHaveBeenCalled();

  // The cleanup between tests hasn't run yet, so the first panel and its controller state are
  // removed by hand before a second one opens under the same shell.
  draw(null);
  await formController.reset();
  await open(
    {},
    {},
    pages.map((page) => ({ ...page, skip: true })),
  );
  expect(closed).toHaveBeenCalledExactlyOnceWith([]);
});

test("the keyboard stays in the navigation where there is no further page to turn to", async () => {
  await open({}, {}, [pageOf("One", name), pageOf("Two")]);
  await expect.element(browser.getByLabelText("Name")).toHaveFocus();
  const next = browser.getByRole("button", { name: "Next Page" });
  await expect.element(next).toBeEnabled();
  // Focused directly and pressed with Enter, because the test is about the keyboard. Page two is
  // the last and has no field, so the button gets disabled and the focus must move to the page
  // button.
  (next.element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(browser.getByRole("button", { name: "Two" })).toHaveFocus();
});

test("the first field has the focus when a page opens, and isn't missed by who goes elsewhere", async () => {
  const order = { xtype: "textfield", key: "order", fieldLabel: "Order", allowBlank: false };
  const verdict = {
    xtype: "radiogroup",
    key: "verdict",
    items: [{ xtype: "radio", key: "ok", boxLabel: "Good" }],
  };
  await open({}, {}, [
    pageOf("One", { ...name, readOnly: true, key: "by" }, order, name),
    pageOf("Two", verdict, { ...name, key: "other" }),
    pageOf("Three", { ...name, key: "far", margin: "3000 0 0" }),
  ]);
  // The field before it is read-only and is passed over, so "Order" is the first that can be
  // filled in. That read-only field is also labelled "Name", which is why the next click uses
  // index 1.
  const first = browser.getByLabelText("Order");
  await expect.element(first).toHaveFocus();
  await browser.getByLabelText("Name").nth(1).click();
  // The panel put the focus here, so leaving the empty required field isn't held against the user.
  // After a click of their own, Tab does mark it.
  await expect.element(first).not.toHaveAttribute("aria-invalid");
  await first.click();
  await userEvent.keyboard("{Tab}");
  await expect.element(first).toHaveAttribute("aria-invalid");
  // A key that scrolls the page would choose an answer.
  const next = browser.getByRole("button", { name: "Next Page" });
  await next.click();
  await expect.element(browser.getByLabelText("Good")).not.toHaveFocus();
  await next.click();
  const far = browser.getByLabelText("Name").last();
  await expect.element(far).toBeVisible();
  // The field lies 3000 pixels down and must not have taken the focus; if it had, the "x" would be
  // its value.
  await userEvent.keyboard("x");
  await expect.element(far).toHaveValue("");
});

test("pictures that are still to come mask the page, and not the buttons above it", async () => {
  // With the getter always true and the monitoring stubbed, the page waits for pictures for as
  // long as the test runs, without needing a real one.
  const awaited = vi.spyOn(Page.prototype, "awaitsPictures", "get").mockReturnValue(true);
  const monitor = vi.spyOn(Page.prototype, "monitorLoading").mockResolvedValue();
  // Both spies sit on the prototype that pages share, so without restoring them the pages of later
  // tests would stay masked.
  onTestFinished(() => {
    awaited.mockRestore();
    monitor.mockRestore();
  });
  const onEdit = vi.fn();
  await open({}, { mode: "disabled", enableFormEdit: true, onEdit });
  await expect.element(browser.getByText("Loading...")).toBeVisible();
  // A browser click needs the button to be uncovered, so this fails if the mask reaches over the
  // toolbar.
  await press("Edit");
  await expect.poll(() => onEdit).toHaveBeenCalledOnce();
});

test("Submit and Exit can be pressed while a photo is made smaller, and wait for it", async () => {
  const form = await open({ dirty: true, editableAgain: true }, {}, [
    pageOf("One", { xtype: "photofield", key: "photo" }),
  ]);
  // The test decides when the resizing ends, so Submit is certain to be pressed before that.
  const smaller = Promise.withResolvers<string>();
  vi.spyOn(FileService, "resizeImageAndSave").mockReturnValue(smaller.promise);
  const photo = formController.current?.fields.getField("photo") as PhotoField;
  // Fired on the field directly, which spares the test a file chooser.
  photo.fire("photochange", [new File(["x"], "a.png", { type: "image/png" })]);
  await expect.element(browser.getByText("Resizing...")).toBeVisible();
  await press("Submit");
  // A blob is really saved, so the id handed back as the resized photo belongs to a stored file
  // and can be found in `form.files`.
  const storeId = await FileService.save(null, new Blob(["x"]));
  smaller.resolve(storeId);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledExactlyOnceWith([{ type: "upload", form }]));
  expect(form.files).toMatchObject([{ key: "photo", storeId }]);
});

test("a field's own style covers no more than its page", async () => {
  // Left to itself, this style would lay the field over the whole window and catch the click meant
  // for Exit. The unchanged document then closes without a question.
  const style = "position: fixed; inset: 0; z-index: 99999; background: white";
  await open({}, {}, [pageOf("One", { ...name, style })]);
  await buttonIn("toolbar", "Exit").click();
  await expect.poll(() => closed.mock.calls.length).toBe(1);
});
