/*
 * Fills local storage up to its limit and checks what is left of the documents afterwards. They
 * are changed through the shared Forms and formsStorage, then looked for in localStorage itself or
 * by a second collection that reads the same stored data. The shared objects live on between
 * tests, so the storage is emptied before Forms loads and again after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Collection } from "../../base/records/Collection";
import { IndexedDB } from "../../base/records/database/IndexedDB";
import { LocalStorage } from "../../base/records/LocalStorage";
import { UI } from "../../ui/UI";
import "../files/FileService";
import { Form } from "./Form";
import { Forms, formsStorage } from "./Forms";

const formOf = (length: number) => new Form({ data: [{ k: "a", v: "x".repeat(length) }] });
/**
 * dispatchEvent returns false once a listener has cancelled the event, so true means that nothing
 * holds the page back.
 */
const mayLeave = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));

/** What a page finds that starts now. */
async function restart(): Promise<readonly Form[]> {
  return new Collection(Form, { storage: new LocalStorage<Form>("Forms", { backedUp: true }) }).load();
}

beforeEach(async () => {
  vi.spyOn(UI, "alert").mockResolvedValue();
  vi.spyOn(console, "error").mockImplementation(() => {});
  await formsStorage.clear();
  await Forms.load();
});

afterEach(async () => {
  vi.restoreAllMocks();
  await formsStorage.clear();
});

test("what the local storage refuses survives a restart, and moves there once there is room", async () => {
  // 120 × 50,000 are 6,000,000 characters, more than the roughly 5 million that browsers usually
  // grant, so a part has to go elsewhere.
  const forms = Array.from({ length: 120 }, () => formOf(50_000));
  for (const form of forms) Forms.add(form);
  const [first] = forms;
  first.setValue("remark", "y".repeat(100_000));
  for (const form of forms) await formsStorage.ensureStored(form);

  const found = await restart();
  expect(found).toHaveLength(120);
  expect(found.find(({ id }) => id === first.id)?.getValue("remark")).toHaveLength(100_000);
  expect([vi.mocked(UI.alert).mock.calls, mayLeave()]).toEqual([[], true]);

  // Erasing 39 of 120 documents leaves 81 and frees about 1,950,000 characters, enough for the
  // 100,000 of the first one.
  for (const form of forms.slice(1, 40)) await Forms.erase(form);
  expect(await restart()).toHaveLength(81);
  expect(localStorage.getItem(`Forms-${first.id}`)).toContain("yyy");
});

test("of the two copies the later one counts, whichever a killed browser or a closed page has lost", async () => {
  const [typed, sent, closed, made] = [formOf(1), formOf(2), formOf(3), formOf(4)];
  for (const form of [typed, sent, closed]) Forms.add(form);
  // Put back below, this copy makes local storage look as if the later writes had never reached
  // the disk.
  const onDisk = { ...localStorage };
  typed.setValue("a", "typed");
  Forms.add(made);
  await Forms.erase(sent);
  formsStorage.flush();
  localStorage.clear();
  Object.assign(localStorage, onDisk);

  // From here on the object database takes nothing in, so the last change can only be found in
  // local storage.
  vi.spyOn(IndexedDB.prototype, "setItem").mockResolvedValue("never written");
  closed.setValue("a", "closed");
  formsStorage.flush();
  expect((await restart()).map((form) => form.getValue("a"))).toEqual(["typed", "closed", "xxxx"]);
});

test("when the object database is full too, the user is told at each attempt to leave, and nothing is dropped", async () => {
  vi.spyOn(IndexedDB.prototype, "setItem").mockRejectedValue(new DOMException("full", "QuotaExceededError"));
  // The big document leaves room for the small one, but not for 100,000 characters more.
  const [form, big] = [formOf(1), formOf(5_150_000)];
  Forms.add(form);
  Forms.add(big);
  form.setValue("remark", "y".repeat(100_000));
  await expect.poll(() => UI.alert).toHaveBeenCalledOnce();
  await formsStorage.ensureStored(form);
  expect(UI.alert).toHaveBeenCalledTimes(2);

  const isStored = () => localStorage.getItem(`Forms-${form.id}`)?.includes("yyy");
  // False, not undefined: the entry from before the change is still there.
  expect([isStored(), mayLeave()]).toEqual([false, false]);
  await Forms.erase(big);
  expect([isStored(), mayLeave()]).toEqual([true, true]);
});
