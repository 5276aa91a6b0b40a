/*
 * Plays another tab by writing through a second storage with the same id, then waits until the
 * Templates collection of this tab has followed.
 */
import { expect, test, vi } from "vitest";
import { IndexedDBStorage } from "../base/records/IndexedDBStorage";
import { Template } from "./templates/Template";
import { Templates, templatesStorage } from "./templates/Templates";

test("a tab offers the templates that the device has by now, and those that were changed here", async () => {
  const otherTab = new IndexedDBStorage<Template>({ id: "Templates" });
  await Templates.load();
  const ids = () => Templates.records.map(({ id }) => id);
  const [kept, dropped, changed] = ["kept", "dropped", "changed"].map((id) => new Template({ id }));
  for (const template of [kept, dropped, changed]) await otherTab.create(template);
  // Neither this row nor the next may appear: followDesigns skips what is held for another
  // account, and phantoms.
  await otherTab.create(new Template({ id: "theirs", heldFor: "somebody else" }));
  await otherTab.create(new Template({ id: "new", phantom: true }));
  await otherTab.flush();
  await vi.waitFor(() => expect(ids()).toEqual(["kept", "dropped", "changed"]));

  // Being dirty, this one outlives its erasure in the other tab, while "dropped" goes.
  Templates.find("changed")?.set({ dirty: true });
  await templatesStorage.flush();
  for (const template of [dropped, changed]) await otherTab.erase(template);
  await otherTab.flush();
  await vi.waitFor(() => expect(ids()).toEqual(["kept", "changed"]));
  await templatesStorage.clear();
});
