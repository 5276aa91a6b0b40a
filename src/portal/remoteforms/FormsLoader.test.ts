/*
 * Pins down when the forms loader sends a query, which answer counts and which illustration is
 * shown. Each test sets up a portal whose clock is moved by hand and whose requests are collected
 * in a list, to be answered or dropped in the order the test chooses. That makes delays, late
 * answers and lost connections repeatable.
 */
import { expect, test, vi } from "vitest";
import { app } from "../../core/app";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Templates } from "../../data/templates/Templates";
import { found, id, setUpPortal } from "../testing/setUpPortal";

// Vitest hoists this call above the imports, so the portal gets the mock. The id in the link is 23
// zeros and a 1, which the last test expects as id(1).
vi.mock("../../core/device/scanCode", () => ({
  scanCode: async () => ({ text: `https://vexo.example/?form=${"1".padStart(24, "0")}` }),
}));

test("a burst of changes makes one request, and the same query none until it is forced", async () => {
  const { open, clock, asked, last } = setUpPortal();
  const { search, loader } = open().browser;
  search.set({ searchTerm: "a" });
  await clock.advance(299);
  // The second change restarts the wait: 598 ms pass without a request, and the next millisecond
  // completes 300 since this change. The term is sent without its outer spaces.
  search.set({ searchTerm: " ab ", searchLocked: true });
  await clock.advance(299);
  expect(asked).toEqual([]);
  await clock.advance(1);
  expect(Object.fromEntries((await last()).params)).toMatchObject({
    search: "ab",
    locked: "true",
    limit: "",
    page: "1",
  });
  await asked[0].drop();
  expect(loader.illustration).toBe("NO_CONNECTION_ERROR");

  // Unlocking and locking again ends at the query already sent, so no request follows, even though
  // that one was dropped. Only force repeats it.
  search.set({ searchLocked: false });
  search.set({ searchLocked: true });
  await clock.advance(300);
  expect(asked).toHaveLength(1);
  void loader.loadForms({ force: true });
  await (await last()).answer({}, 500);
  expect([asked.length, loader.illustration]).toEqual([2, "ERROR"]);
});

// A search term that finds nothing gets its own illustration; a start date alone gets the general
// one.
test.each([
  [{ searchTerm: "a" }, "NO_SEARCH_RESULT"],
  [{ searchStart: "2026-03-01" }, "NO_EXISTING_FORMS"],
])("nothing found for %o shows %s", async (values, illustration) => {
  const { open, clock, last } = setUpPortal();
  const { search, loader } = open().browser;
  search.set(values);
  await clock.advance(300);
  await (await last()).answer(found());
  expect(loader.illustration).toBe(illustration);
});

test("a link to a document that is gone says so, whatever is searched for", async () => {
  const { open, last } = setUpPortal();
  const { browser } = open();
  browser.loadSearchFilter({ form: [id(1)] }, true);
  await (await last()).answer(found());
  expect(browser.loader.illustration).toBe("NO_LINKED_FORM");
  // The notice about the link belongs to the link's own load. The next load comes back just as
  // empty but shows the general illustration.
  void browser.loader.loadForms();
  await (await last()).answer(found());
  expect(browser.loader.illustration).toBe("NO_EXISTING_FORMS");
});

test("answers to older queries are dropped, however they end", async () => {
  const { open, clock, asked, last } = setUpPortal();
  const { browser } = open();
  for (const searchTerm of ["a", "b", "c"]) {
    browser.search.set({ searchTerm });
    await clock.advance(300);
  }
  // The newest query is answered first, then an older one succeeds and another is dropped. Neither
  // may replace document 3, change the total of 1 or raise an error.
  await (await last()).answer(found(3));
  await asked[0].answer(found(1, 2));
  await asked[1].drop();
  expect([FormsRemote.records[0].formId, browser.total, browser.loader.illustration]).toEqual([
    id(3),
    1,
    undefined,
  ]);
  expect(asked).toHaveLength(3);
});

test("a search that asks for the sign-in goes out when that has taken its course", async () => {
  const { open, signIn, viewport, asked, settle, last } = setUpPortal();
  const { loader } = open().browser;
  // A refused sign-in does not make loadForms reject: it resolves, sends nothing and leaves the
  // start screen.
  signIn.mockRejectedValueOnce(undefined);
  await loader.loadForms();
  expect([loader.illustration, asked]).toEqual(["START_SCREEN", []]);

  signIn.mockImplementationOnce(async () => {
    // While userUpdates is above zero the search is held back, even after the login event; it goes
    // out once the count is back at 0.
    viewport.model.userUpdates = 1;
    app.fire("login");
  });
  void loader.loadForms();
  await settle();
  expect(asked).toEqual([]);
  viewport.model.userUpdates = 0;
  await (await last()).answer(found(1));
  expect(loader.illustration).toBeUndefined();

  app.fire("login"); // as another company
  // The login makes the earlier result stale, so a load without force asks again.
  void loader.loadForms();
  await (await last()).answer(found(2));
  expect(FormsRemote.records[0].formId).toBe(id(2));
});

test("a link opens its own single document, and never one of a later search", async () => {
  const { open, signIn, last, settle, asked } = setUpPortal();
  Templates.loadData([{ id: "t", templateId: "t" }]);
  const one = { formId: id(1), templateId: "t" };
  const { browser } = open();
  const viewed = vi.spyOn(browser, "viewForm").mockResolvedValue();
  expect(browser.loadSearchFilter({ form: [id(1), "nonsense"] }, true)).toBe(false);

  // The refusal also ends the link's claim to open its document: the next load finds that same
  // document, yet it is only listed.
  signIn.mockRejectedValueOnce(undefined);
  browser.loadSearchFilter({ form: [id(1)] }, true);
  await settle();
  void browser.loader.loadForms();
  await (await last()).answer(found(one));
  expect(viewed).not.toHaveBeenCalled();

  browser.loadSearchFilter({ form: [id(1)] }, true);
  await browser.loader.loadForms({ force: true }); // refused meanwhile
  await (await last()).answer(found(one));
  browser.loadSearchFilter({ form: [id(1)] }, true); // it is listed already
  await settle();
  // The two requests are the plain load after the refusal and the second link's. The two views are
  // the second link's and the third's, which needs no request.
  expect([viewed.mock.calls.length, asked.length, browser.loader.suspendLoadForms]).toEqual([2, 2, false]);
});

test("a scanned link opens its document, and is looked up anew when that is the search already", async () => {
  const { open, last, settle, clock, asked } = setUpPortal();
  Templates.loadData([{ id: "t", templateId: "t" }]);
  const { browser } = open();
  const viewed = vi.spyOn(browser, "viewForm").mockResolvedValue();
  // Both rounds scan the same code. The first finds nothing, so the second must ask again although
  // the search term has not changed, which makes two requests and one view.
  for (const answer of [found(), found({ formId: id(1), templateId: "t" })]) {
    // Awaited only at the end of the round, after the request has been answered by hand.
    const scanned = browser.onCodeScan();
    await clock.advance(100);
    await settle();
    void browser.loader.loadNow(); // it is on its way already
    await (await last()).answer(answer);
    await scanned;
  }
  expect([browser.search.values.searchTerm, asked.length, viewed.mock.calls.length]).toEqual([id(1), 2, 1]);
});
