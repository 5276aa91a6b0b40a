/*
 * Plays two tabs within one page: Forms and formsStorage are the tab under test, and the other tab
 * is imitated through localStorage and hand-made StorageEvents. That is needed because a browser
 * doesn't send this event to the page that made the change. The helpers build the old and new
 * values, and the tests check what the event does to the record, to its place in the list and to
 * whoever holds it. Storage is cleared after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { UI } from "../../ui/UI";
import { Form } from "./Form";
import { Forms, formsStorage } from "./Forms";
import { holdForm } from "./followOtherTabs";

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

/** Returns the moment at which this tab is notified. */
function sendInOtherTab(form: Form): () => void {
  // The storage keeps each document under "Forms-" and its id, so the event has to name the same
  // key.
  const key = `Forms-${form.id}`;
  // The file keeps storeId "s1" beside its new fileId, because files of the two copies are matched
  // by storeId.
  const files = [{ ...form.files[0], fileId: "f1" }];
  const oldValue = JSON.stringify({
    ...form.toStored(),
    files,
    formId: "F1",
    lastChange: "2026",
    phantom: false,
  });
  // The key goes at once but the event waits for the returned function, so a test can type in the
  // gap between them.
  localStorage.removeItem(key);
  return () => dispatchEvent(new StorageEvent("storage", { key, oldValue }));
}

/**
 * Only the event is sent; localStorage itself stays as it was. Old and new value differ by the
 * given changes alone.
 */
function writeInOtherTab(form: Form, changes: object): void {
  const [oldValue, newValue] = [{}, changes].map((more) =>
    JSON.stringify({ savedAt: Number.MAX_SAFE_INTEGER, ...form.toStored(), ...more }),
  );
  dispatchEvent(new StorageEvent("storage", { key: `Forms-${form.id}`, oldValue, newValue }));
}

test("a document that another tab has taken is known here, unless it is another account's", async () => {
  // Unknown documents are taken in only once the collection is loaded.
  await Forms.load();
  writeInOtherTab(new Form({ formId: "F2" }), { id: "ours" });
  writeInOtherTab(new Form({ formId: "F3" }), { id: "theirs", heldFor: "somebody else" });
  expect([Forms.find("ours")?.formId, Forms.find("theirs")]).toEqual(["F2", undefined]);
});

test("whoever shows a document hears once that another tab has changed its content, or what was refused in it", () => {
  const form = newForm();
  const onOutdated = vi.fn();
  holdForm(form, new AbortController().signal, onOutdated);
  writeInOtherTab(form, { title: "Checked" });
  expect(onOutdated).not.toHaveBeenCalled();
  // "a" differs from the empty old content, so the holder is told and the hold counts as outdated.
  // "ab" then finds no current hold: no second call, though the record still takes the value.
  for (const v of ["a", "ab"]) writeInOtherTab(form, { data: [{ k: "remark", v }] });
  expect([onOutdated.mock.calls.length, form.getValue("remark")]).toEqual([1, "ab"]);

  const refused = newForm();
  holdForm(refused, new AbortController().signal, onOutdated);
  writeInOtherTab(refused, { refusedTexts: { price: "12x" } });
  expect(onOutdated).toHaveBeenCalledTimes(2);
});

// 30 ms is well past the 10 ms for which formsStorage holds a write. With 0 ms the hidden tab
// can't have waited for that.
test.each([
  ["shown", 30],
  ["hidden", 0], // its timers come late
])(
  "what a %s tab changes is stored before another one, in which somebody types, stores its own",
  async (state, pause) => {
    const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(state === "hidden");
    const clock = new ManualClock();
    setClock(clock);
    const form = newForm();
    form.setValue("remark", "entered");
    await clock.advance(pause);
    // Clock and spy are put back before the check, since a failing expect throws and would leave
    // them to later tests.
    setClock();
    hidden.mockRestore();
    expect(localStorage.getItem(`Forms-${form.id}`)).toContain("entered");
  },
);

test("a document that another tab has sent leaves the list", () => {
  const form = newForm();
  sendInOtherTab(form)();
  // Nobody holds the document, and a new fileId is no edit: only key and storeId of files are
  // compared. So it is dropped.
  expect(Forms.records).not.toContain(form);
  expect(form.files).toMatchObject([{ fileId: "f1" }]); // for an upload that is under way here
});

test.each(["before", "after"])(
  "what is typed %s this tab hears of it stays, as a change of the sent document",
  async (when) => {
    const form = newForm();
    await Forms.save(form);
    // Without the hold, the "after" case would lose the document before anything is typed, as it
    // is still unedited when the event comes.
    holdForm(form, new AbortController().signal, () => {});
    const hear = sendInOtherTab(form);
    if (when === "after") hear();
    form.setValue("remark", "late");
    if (when === "before") hear();

    expect(ghostMsg).toHaveBeenLastCalledWith(expect.stringContaining("another tab"));
    // The write is held back for a moment, hence the poll. Id and phantom come from the other tab,
    // the remark from this one.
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
