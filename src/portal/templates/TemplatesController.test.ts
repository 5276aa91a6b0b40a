/*
 * Tests the templates tab through its controller, with the shared Templates and a test server
 * behind it; the user, the messages and the confirmations are replaced by mocks. Before each test
 * a sync runs, a new tab is made and the log of requests is emptied. The server and Templates are
 * shared by all tests, so what one of them changes can reach the next unless the test itself or a
 * sync puts it back. Drops are not awaited by the controller, so their effect on the server is
 * polled for.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { TestClient } from "../../../server/testing/TestClient.ts";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { TemplateService } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { connectToServer } from "../../data/testing/connectToServer";
import { RowLoad } from "../../ui/grid/drag/RowDrop";
import { ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { TemplatesController } from "./TemplatesController";
import { templateMenu } from "./templateMenus";

const user = new CurrentUser({ userId: "me" });
/**
 * The tab's parent. The controller reads editMode and currentUser from it through `inherited`, and
 * compares the user's id with a template's lockedBy.
 */
class Portal extends ViewController {
  override readonly model = { editMode: true, currentUser: user };
}

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
/**
 * Each question is answered with yes, so a test that removes something or breaks a lock goes
 * straight on.
 */
const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
vi.spyOn(Account, "getUser").mockReturnValue(user);
let server: Awaited<ReturnType<typeof connectToServer>>;
let tab: TemplatesController;

const show = () => new TemplatesController(undefined, new Portal(undefined));
const named = (name: string) => Templates.findBy("name", name)!;
/**
 * The order across all groups, read just as the controller reads it when it hands a drop to
 * templateOrder.
 */
const listed = () => tab.grid.rows.groups.flatMap(({ records }) => records);
const drop = (name: string, position: "before" | "after", target: string) =>
  tab.grid.events.fire("beforedrop", {
    load: new RowLoad(tab.grid as never, [named(name)]),
    target: named(target),
    position,
  });

beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());
beforeEach(async () => {
  await TemplateService.sync();
  tab = show();
  // Emptied last, so that requests of the sync above don't count.
  server.requests.length = 0;
});
afterEach(() => tab.end());

test("of three quick drops the first and the last are sent, and the server ends with the same order", async () => {
  drop("Order Book", "before", "Final Inspection");
  // Waits until the first order is on its way. The next two drops then fall into that request:
  // each replaces the waiting order, and only the later one is sent, which makes two requests for
  // three drops.
  await vi.waitUntil(() => server.requests.length, { interval: 0 });
  drop("Supplier Audit", "after", "Order Book");
  drop("Final Inspection", "before", "Supplier Audit");
  // A move renumbers the templates before its first await, so the final order can be read at once.
  // The drops give Order Book, Final Inspection; then Order Book, Supplier Audit, Final
  // Inspection; then Order Book, Final Inspection, Supplier Audit.
  const wanted = listed().map(({ templateId, group }, index) => ({ templateId, group, index }));
  expect(
    listed()
      .map(({ name }) => name)
      .join(),
  ).toContain("Order Book,Final Inspection,Supplier Audit");
  await vi.waitFor(async () => {
    const { json } = await server.client.get("template/status/");
    expect(json).toEqual(expect.arrayContaining(wanted.map((place) => expect.objectContaining(place))));
  });
  expect(server.requests).toEqual(["PUT template/sort/", "PUT template/sort/"]);
});

test("a drop leaves templates in the groups that a colleague has put them into", async () => {
  const { templateId } = named("Supplier Audit");
  await server.client.put("template/sort/", [{ templateId, group: "Theirs", index: 50 }]);
  drop("Order Book", "before", "Final Inspection");
  await vi.waitFor(async () => {
    const { json } = await server.client.get("template/status/");
    // Only Order Book was regrouped here. The others are sent with a changedFrom that names just
    // the index, so the group stays "Theirs" while 50 gives way to the index in this list.
    const place = { templateId, group: "Theirs", index: listed().indexOf(named("Supplier Audit")) };
    expect(json).toEqual(expect.arrayContaining([expect.objectContaining(place)]));
  });
});

test("a copy stays on the device: it is ordered, edited and deleted without the server", async () => {
  const opened = vi.fn();
  app.on("opendesigner", opened, tab.ended);
  tab.copy(named("Order Book"));
  const copy = named("Order Book - Copy");
  expect([copy.templateId, copy.mergeTemplates, copy.published, copy.pages]).toEqual([
    undefined,
    [],
    false,
    named("Order Book").pages,
  ]);
  // A copy is a phantom, so the move ends after the local renumbering and sends nothing.
  drop(copy.name, "before", "Supplier Audit");
  const group = (name: string) => {
    tab.grid.editing.change(copy, tab.grid.columns.find("group")!, name);
    return copy.group;
  };
  expect([group("Quality"), group("New")]).toEqual([named("Final Inspection").group, "New"]);
  // The edit of the group reveals the record, so it has a row even in a group that has just come
  // up.
  expect(tab.grid.rows.all).toContainEqual(expect.objectContaining({ kind: "record", record: copy }));
  await tab.edit(copy);
  await tab.remove(copy);
  expect([opened.mock.calls, Templates.records.includes(copy), server.requests]).toEqual([
    [[copy]],
    false,
    [],
  ]);
});

test("a name changed without the lock doesn't replace a colleague's work, and discarding it leaves their lock", async () => {
  const template = named("Order Book");
  const { templateId, lastChange } = template;
  tab.grid.editing.change(template, tab.grid.columns.find("name")!, "Mine");
  const colleague = await TestClient.signedIn(server.client.address, "designer@vexo.example");
  await colleague.post(`template/lock/${templateId}/?lastChange=${lastChange}`);
  // The upload is refused because of the colleague's lock, and the change stays on the device.
  expect([await tab.upload(template), template.dirty]).toEqual([false, true]);

  // The template is dirty and no phantom, so this discards. The lock isn't the user's own, so it
  // isn't released, and the edit below still meets it.
  await tab.remove(template);
  await tab.edit(named("Order Book"));
  expect(ghost).toHaveBeenLastCalledWith("Locked by somebody else.");
  await tab.toggleLock(named("Order Book"));
  expect(confirm).toHaveBeenLastCalledWith(expect.stringMatching(/^Locked by Clara/), expect.anything());
  expect(named("Order Book").lockedBy).toBeUndefined();
});

test("changes that can't be discarded for want of a line stay, with the template", async () => {
  const template = named("Order Book");
  const { lastChange } = template;
  template.set({ name: "Orders", dirty: true });
  await server.client.order({ path: "template/status", status: 503 });
  // The sync fails while lastChange is cleared, and #discard then puts back both lastChange and
  // the dirty mark. The second attempt gets its answer and brings the old name.
  await tab.remove(template);
  expect(named("Orders")).toMatchObject({ dirty: true, lastChange });
  await tab.remove(template);
  expect(named("Order Book")).toMatchObject({ dirty: false, lastChange });
});

test("a template that a colleague has just begun to change is shown as locked", async () => {
  const template = named("Supplier Audit");
  const { templateId, lastChange } = template;
  const colleague = await TestClient.signedIn(server.client.address, "designer@vexo.example");
  await colleague.post(`template/lock/${templateId}/?lastChange=${lastChange}`);
  await tab.edit(template);
  expect(named("Supplier Audit").lockedBy).toBeTruthy();
  // Releases the lock and fetches that state, so that later tests find the template free.
  await colleague.delete(`template/lock/${templateId}`);
  await tab.refresh();
});

test("a company's first template is in sight once it has come", async () => {
  const [first] = (await server.client.get("template/status/")).json;
  await server.client.order({ path: "template/status", status: 200, body: [first] });
  // Goes through a copy of the records, because each removal changes the collection itself.
  await Promise.all([...Templates.records].map(TemplateService.removeLocal));
  await tab.refresh();
  // A closed group would give only the "group" row. The refresh opens it because it is the only
  // one.
  expect(tab.grid.rows.all.map(({ kind }) => kind)).toEqual(["group", "record"]);
});

test("a partner's template can be copied, and nothing is offered that only its owner may do", async () => {
  const template = named("Order Book");
  template.set({ syncFrom: { clientId: "p", codeName: "", shortName: "" } });
  const offered = () =>
    templateMenu(tab, template).flatMap((entry) =>
      typeof entry === "object" && "text" in entry && !entry.disabled ? entry.text : [],
    );
  expect(offered()).toEqual(["Copy", "Show Template ID"]);
  expect(tab.grid.editing.mayEdit(template, tab.grid.columns.find("name")!)).toBe(false);
  // Changes on this device can be dropped without the owner, so this entry appears even for a
  // partner's template.
  template.set({ dirty: true });
  expect(offered()).toContain("Discard Changes");
  template.set({ dirty: false, syncFrom: null });
});

test("the tab comes back with its search, its open groups and its selection", () => {
  // Case and accents don't count: this finds "Final Inspection".
  tab.search("INSPÉCTION");
  tab.grid.selection.select(named("Final Inspection"));
  const shown = tab.grid.rows.records;
  tab.end();
  tab = show();
  expect(shown).toContain(named("Final Inspection"));
  expect([tab.grid.rows.records, tab.grid.selection.records]).toEqual([shown, [named("Final Inspection")]]);

  const renamed = named("Final Inspection");
  tab.end(); // for the designer
  // The saved search no longer matches this name. The new tab therefore gives up the search and
  // keeps the selection.
  renamed.set({ name: "Last Look" });
  tab = show();
  expect([tab.searchTerm, tab.grid.selection.records]).toEqual(["", [renamed]]);
  renamed.set({ name: "Final Inspection" });
});

test("a search shows what it finds, also when that comes later, and ends with a new template or a copy", () => {
  const template = named("Order Book");
  tab.grid.rows.openGroups(() => false);
  // Taken out before the search and added after it, with all groups closed. The record shows only
  // if the search also opens a group that appears later.
  Templates.remove(template);
  tab.search("order book");
  Templates.add(template);
  expect(tab.grid.rows.records).toEqual([template]);
  for (const add of [tab.newTemplate, () => tab.copy(template)]) {
    tab.search("order book");
    add();
    const [added] = tab.grid.selection.records;
    // Matches no search for "order book". The record stays listed because adding it has cleared
    // the search.
    added.set({ name: "Another" });
    expect(tab.grid.rows.records).toContain(added);
    Templates.remove(added);
  }
});
