/*
 * Checks that a change to a record, held back for a minute, is written during the pagehide event
 * itself.
 */
import { expect, test } from "vitest";
import { Collection } from "../records/Collection";
import { text } from "../records/fields";
import { LocalStorage } from "../records/LocalStorage";
import { record } from "../records/record";

class Form extends record({ id: text(), title: text("") }) {}
/**
 * The timer fires after promise callbacks that are already queued, which lets them run first.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test("what is still to be written reaches the device when the page is left", async () => {
  const storage = new LocalStorage<Form>("Forms", { hold: 60_000 });
  const forms = new Collection(Form, { storage, writesAtOnce: true });
  const form = new Form({ id: "1", title: "a" });
  forms.add(form);
  await settled();
  form.title = "typed";
  await settled();
  // The old title shows that the change is still held back, so the write found below comes from
  // the event.
  expect(localStorage.getItem("Forms-1")).toContain('"a"');
  dispatchEvent(new Event("pagehide"));
  expect(localStorage.getItem("Forms-1")).toContain('"typed"');
  await storage.clear();
});
