/*
 * Imitates a tab that sends a document by removing its key from localStorage and dispatching the
 * StorageEvent by hand, then looks at what Forms and formsStorage have left. Removal and event are
 * separate steps, so that typing can come before or after the news.
 */
import { afterEach, expect, test, vi } from "vitest";
import { UI } from "../../ui/UI";
import { Form } from "./Form";
import { Forms, formsStorage } from "./Forms";
import { holdForm } from "./followRemovals";

const ghostMsg = vi.spyOn(UI, "ghostMsg").mockImplementation(() => {});
afterEach(() => formsStorage.clear());

function newForm(): Form {
  const form = new Form({
    phantom: true,
    dirty: true,
    files: [{ key: "photo", property: "src", storeId: "s1" }],
  });
  Forms.add(form);
  return form;
}

/** Returns the moment at which this tab hears of it. */
function sendInOtherTab(form: Form): () => void {
  const key = `Forms-${form.id}`;
  // Both ids are present here: storeId "s1" finds the matching file of this tab, which then takes
  // over fileId "f1".
  const files = [{ ...form.files[0], fileId: "f1" }];
  const oldValue = JSON.stringify({
    ...form.toStored(),
    files,
    formId: "F1",
    lastChange: "2026",
    phantom: false,
  });
  localStorage.removeItem(key);
  return () => dispatchEvent(new StorageEvent("storage", { key, oldValue }));
}

test("a document that another tab has sent leaves the list", () => {
  const form = newForm();
  sendInOtherTab(form)();
  // Neither edited nor held, the document has no reason to stay.
  expect(Forms.records).not.toContain(form);
});

test.each(["before", "after"])(
  "what is typed %s this tab hears of it stays, as a change of the sent document",
  async (when) => {
    const form = newForm();
    await Forms.save(form);
    holdForm(form, new AbortController().signal);
    const hear = sendInOtherTab(form);
    if (when === "after") hear();
    form.setValue("remark", "late");
    // By now the remark makes the two contents differ, which counts as an edit and keeps the
    // document.
    if (when === "before") hear();

    expect(ghostMsg).toHaveBeenLastCalledWith(expect.stringContaining("another tab"));
    // Polling allows for the 10 ms hold on writes.
    await expect
      .poll(() => formsStorage.find(form.id ?? ""))
      .toMatchObject({
        formId: "F1",
        lastChange: "2026",
        phantom: false,
        dirty: true,
        data: [{ k: "remark", v: "late" }],
        files: [{ fileId: "f1" }],
      });
  },
);
