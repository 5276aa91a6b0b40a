/*
 * Tests the portal's controller against a fake server and clock from setUpPortal, mostly through
 * what outlasts a portal: each new one reads the state that the former one saved. A typical test
 * opens a portal, answers its request, ends it, opens the next and compares tab, bookmark, ticks
 * and number of requests. Events have to be fired while a portal is open, because its listeners
 * stop when it ends.
 */
import { expect, test, vi } from "vitest";
import { viewState } from "../base/page/viewState";
import { app } from "../core/app";
import { Account } from "../core/session/Account";
import { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import type { MergeResult } from "../data/documents/mergeForms";
import { Notifications } from "../data/notifications/Notifications";
import { FormIO } from "../data/remoteForms/FormIO";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import { ViewController } from "../ui/screens";
import { showWindow } from "../ui/screens/openWindows";
import type { PortalController } from "./PortalController";
import { found, id, setUpPortal } from "./testing/setUpPortal";

/**
 * The const assertion keeps the literal types, without which switchTab would not accept these as
 * tab aliases.
 */
const [TASKS, PORTAL, LOCAL, TEMPLATES] = [
  "vexo-portal-taskmanagement",
  "vexo-portal-remoteforms",
  "vexo-portal-localforms",
  "vexo-portal-templates",
] as const;

/**
 * A bare controller, enough to stand for a window that was opened from the portal.
 */
class Letter extends ViewController {}

test("who comes back from a document finds list, ticks and bookmark without a request", async () => {
  const { open, openWith, asked, settle } = setUpPortal(LOCAL);
  const first = await openWith(1, 2, 3);
  first.browser.list.selection.select(FormsRemote.records.slice(0, 2));
  // Document 3 is opened while 1 and 2 are ticked, so that bookmark and ticks can't be mistaken
  // for each other. The portal saves the id at once, before it ends.
  app.fire("openform", new Form({ formId: id(3) }));
  first.end();

  const { browser, model } = open();
  await settle();
  expect([model.activeTab, browser.model.bookmark, browser.loader.illustration]).toEqual([
    PORTAL,
    id(3),
    undefined,
  ]);
  expect(browser.selected.map(({ formId }) => formId)).toEqual([id(1), id(2)]);
  // The one request is that of the first portal; the second shows the records that are still
  // there.
  expect(asked).toHaveLength(1);
});

test.each(["wasn't sent yet", "wasn't answered yet"])(
  "who has begun a search that %s finds its documents, and no ticks of the former ones",
  async (progress) => {
    const { open, openWith, last, clock } = setUpPortal(LOCAL);
    const first = await openWith(1, 2);
    first.browser.list.checkAll();
    first.browser.search.set({ searchTerm: "other" });
    if (progress === "wasn't answered yet") {
      // After this wait the search has been sent. In the other case the portal ends before that,
      // and the next one has to send it.
      await clock.advance(300);
      const request = await last();
      first.end();
      // The answer comes when its portal has already ended. The next portal asks again all the
      // same.
      await request.answer(found(2, 3));
    } else first.end();

    const { browser } = open();
    const request = await last();
    expect(request.params.get("search")).toBe("other");
    await request.answer(found(2, 3));
    // Document 2 was ticked and is found again, yet it has no tick: ticks belong to the search
    // they were made in.
    expect([FormsRemote.records.map(({ formId }) => formId), browser.selected]).toEqual([[id(2), id(3)], []]);
  },
);

test("a new document refreshes the list, which keeps its ticks; one that stays on the device is shown there", async () => {
  const { open, openWith, last, clock } = setUpPortal(LOCAL);
  const first = await openWith(1, 2);
  first.browser.list.checkAll();
  first.end();
  const sent = open({ focusedForm: new Form({ formId: id(9) }) });
  await (await last()).answer(found(9, 1));
  // Ticked were 1 and 2, and the answer holds 9 and 1, so only 1 keeps its tick. The flag is down
  // again once the list has loaded.
  expect([sent.browser.selected, sent.model.refreshRemoteForms]).toEqual([[FormsRemote.find(id(1))], false]);

  const kept = new Form({ formId: id(1) });
  Forms.add(kept);
  // This makes the open portal save the document's id. The next portal finds that id among the
  // device's documents and starts on their tab.
  app.fire("opensavedform", kept);
  sent.end();
  const { model } = open();
  expect(model.activeTab).toBe(LOCAL);
  Forms.remove(kept);
  // Without a document the tab loses its button, and the portal leaves it after 300 milliseconds:
  // not yet at 299, but at 300.
  await clock.advance(299);
  expect(model.activeTab).toBe(LOCAL);
  await clock.advance(1);
  expect(model.activeTab).toBe(PORTAL);
});

test.each([
  ["is loaded again when others follow it", { map: [{ sourceKey: "a", targetKey: "a", update: true }] }, 1],
  ["stays when the relation of its template is off", { action: 0, updateAllKeys: true }, 0],
])("the list that shows a submitted document %s", async (_, relation, requests) => {
  const { open, openWith, asked, settle } = setUpPortal(LOCAL);
  (await openWith(1, 2)).end();
  // The relation is spread last, so the second case replaces action 1 by 0.
  Templates.loadData([{ id: "t", templateId: "t", mergeSettings: { action: 1, ...relation } }]);
  open({ focusedForm: new Form({ formId: id(1), templateId: "t" }) });
  await settle();
  // The 1 stands for the first portal's own load.
  expect(asked).toHaveLength(1 + requests);
});

test("edit mode brings its tab and takes it away; a guard keeps its tab; old states hold positions", async () => {
  const { open, clock } = setUpPortal(LOCAL, TEMPLATES);
  Forms.add(new Form());
  // A saved number counts from the second tab: 1 is read as tabAliases[2], the tab of the device's
  // documents.
  viewState.save("portal", { activeTab: 1 });
  const portal = open();
  expect(portal.model.activeTab).toBe(LOCAL);
  portal.model.tabGuards.set(LOCAL, async () => false);
  await portal.switchTab(PORTAL);
  expect(portal.model.activeTab).toBe(LOCAL);

  portal.model.tabGuards.clear();
  // The first pass turns edit mode on, which switches to the templates at once. The second turns
  // it off, which takes the button away, and the delayed fallback leads back to the portal's main
  // tab.
  for (const tab of [TEMPLATES, PORTAL]) {
    portal.toggleEditMode();
    await clock.advance(300);
    expect(portal.model.activeTab).toBe(tab);
  }
});

test("search and edit mode outlast a new sign-in, but not a sign-out", () => {
  const portal = setUpPortal(TEMPLATES).open();
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  portal.browser.search.set({ searchTags: ["tag"] });
  portal.toggleEditMode();
  const after = (event: "login" | "logout") => {
    app.fire(event);
    return [portal.browser.search.values.searchTags, portal.model.editMode];
  };
  expect(after("login")).toEqual([["tag"], true]);
  // The sign-out has to come last, as it clears what the sign-in is expected to keep.
  expect(after("logout")).toEqual([[], false]);
});

test("a tab that may hold unsaved edits outlasts the end of the session, but not a sign-out", async () => {
  const { open, clock, viewport } = setUpPortal(TASKS);
  const portal = open();
  portal.model.tabGuards.set(TASKS, async () => true);
  // Set directly, so that no guard is asked on the way.
  portal.model.tabs.id = TASKS;
  app.fire("logout");
  // Long enough for the fallback to have left the tab, if a guarded tab counted as hidden here.
  await clock.advance(300);
  expect(portal.model.activeTab).toBe(TASKS);
  viewport.model.currentUser.set({ hasLeft: true });
  app.fire("logout");
  // No wait is needed: the tab is set while the event is being handled.
  expect(portal.model.activeTab).toBe(PORTAL);
});

test.each<[string, boolean, (portal: PortalController) => unknown]>([
  ["has stayed", true, () => undefined],
  ["has gone on to another tab", false, (portal) => portal.switchTab(TASKS)],
  [
    "has begun something in a window",
    false,
    (portal) => void showWindow(vi.fn() as never, new Letter(undefined, portal)),
  ],
])("a document that arrives late, for somebody who %s, opens: %s", async (_, opens, goOn) => {
  const { open, last, clock } = setUpPortal(TASKS);
  const portal = open();
  Templates.add(new Template({ templateId: "T" }));
  const opened = vi.fn();
  app.on("openform", opened, portal.ended);
  // Not awaited, since it can't finish before the answer that is given further down.
  void portal.browser.viewForm(new FormIO({ formId: id(1) }));
  await clock.advance(1000); // the mask is painted first
  const asked = await last(`GET form/${id(1)}`);
  await goOn(portal);
  await asked.answer({ formId: id(1), templateId: "T" });
  expect(opened).toHaveBeenCalledTimes(opens ? 1 : 0);
});

test("new documents are shown where they are", async () => {
  const { open, last, viewport, settle } = setUpPortal(LOCAL);
  const opened = vi.fn();
  // Bound to the viewport rather than to a portal, as three portals are opened here.
  app.on("opensavedform", opened, viewport.ended);
  const form = new Form({ formId: id(1) });
  // With an empty list of forms, the search by id falls back to the single form.
  const made = (result: Partial<MergeResult>) =>
    open({ mergeResult: { form, forms: [], ...result } as MergeResult });
  made({ createRemote: true });
  expect((await last()).params.getAll("form")).toEqual([id(1)]);
  Forms.add(form);
  const batch = made({ isBatchCreate: true });
  await settle();
  expect([batch.model.activeTab, opened.mock.calls]).toEqual([LOCAL, []]);
  // With neither flag set, the document is opened from within the constructor, so the call can be
  // checked right away.
  made({});
  expect(opened).toHaveBeenCalledExactlyOnceWith(form);
});

test.each([
  [0, undefined],
  [99, "99"],
  [100, "99+"],
])("%i unread notifications show as %s", (length, counter) => {
  const unread = Array.from({ length }, (_, index) => ({ notificationId: id(index), status: 0 }));
  // The read one must not count: otherwise 0 would show as 1, and 99 as "99+".
  Notifications.loadData([...unread, { notificationId: "read", status: 1 }]);
  expect(setUpPortal().open().unreadCounter).toBe(counter);
});
