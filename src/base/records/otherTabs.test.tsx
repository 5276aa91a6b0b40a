/*
 * Checks that a record follows what another tab stores, and that an edit made here is neither lost
 * nor mixed with old values. For localStorage the other tab is an iframe, for IndexedDB a second
 * storage object on the same database.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Collection } from "./Collection";
import { text } from "./fields";
import { IndexedDBStorage } from "./IndexedDBStorage";
import { LocalStorage } from "./LocalStorage";
import { record } from "./record";

class Form extends record({ id: text(), title: text(""), remark: text("") }) {}

/** Another page of the same browser: this one is notified of what it stores. */
let otherTab: HTMLIFrameElement;
// Browsers send the storage event to other documents of the origin, not to the one that wrote, so
// writing from this window would notify nobody here.
beforeEach(() => {
  otherTab = document.body.appendChild(document.createElement("iframe"));
});
afterEach(() => otherTab.remove());

test("a document that another tab has changed isn't written back in its old state", async () => {
  const storage = new LocalStorage<Form>("Forms", { hold: 10 });
  const forms = new Collection(Form, { storage, writesAtOnce: true });
  const form = new Form({ id: "1", title: "A", remark: "short" });
  forms.add(form);
  await vi.waitFor(() => expect(localStorage.getItem("Forms-1")).toBeTruthy());
  otherTab.contentWindow?.localStorage.setItem("Forms-1", JSON.stringify({ id: "1", title: "B" }));
  // The other tab's text has no `remark`, so "short" must give way to the default.
  await vi.waitFor(() => expect([form.title, form.remark]).toEqual(["B", ""]));

  form.remark = "typed here";
  // Title "B" proves that the edit was saved on top of the other tab's state, not on "A".
  const stored = { id: "1", title: "B", remark: "typed here" };
  await vi.waitFor(() => expect(JSON.parse(localStorage.getItem("Forms-1") ?? "")).toEqual(stored));
  await storage.clear();
});

test("a template that another tab has changed is up to date here, unless it was changed here since", async () => {
  const openTab = () => new IndexedDBStorage<Form>({ id: "Templates", database: "tabs" });
  const [ours, theirs] = [openTab(), openTab()];
  const templates = new Collection(Form, { storage: ours, writesAtOnce: true });
  const template = new Form({ id: "1", title: "A" });
  templates.add(template);
  await ours.flush();
  await theirs.create(new Form({ id: "1", title: "B" }));
  await theirs.flush();
  await vi.waitFor(() => expect(template.title).toBe("B"));

  await theirs.create(new Form({ id: "1", title: "C" }));
  await theirs.flush();
  // Set without waiting for "C" to show up here: the local edit has to win.
  template.title = "typed here";
  await ours.flush();
  expect(template.title).toBe("typed here");
  await ours.clear();
});
