/*
 * Drives the saved filters through an opened browser and answers the requests by hand, so that a
 * test decides when a request is answered, refused or lost. The filters live in the shared
 * FormFilters store, which withFilters fills before a browser is opened. The tests then compare
 * the shown names, the selected filter and its count with what was sent. Loads of documents that
 * follow a changed search need the clock moved on first.
 */
import { expect, test } from "vitest";
import { FormFilters } from "../../../data/filters/FormFilters";
import { found, id, setUpPortal } from "../../testing/setUpPortal";

function withFilters() {
  const around = setUpPortal();
  // The first filter has an empty search, so choosing it leaves an untouched browser's controls as
  // they are. B and C search for their own names, which lets a test tell whose search is in use.
  FormFilters.loadData(
    ["All", "B", "C"].map((name, index) => ({ queryId: id(index), name, index, search: index ? name : "" })),
  );
  // A function, since the order has to be read anew after each step.
  const names = () => FormFilters.shown.map(({ name }) => name);
  return { ...around, browser: around.open().browser, names };
}

test("a filter that changes no control is loaded and counted, and a change by hand ends it", async () => {
  const { browser, clock, last } = withFilters();
  const [all] = FormFilters.records;
  browser.filters.onFilterSelect(all);
  await clock.advance(300);
  // Two documents are found, and the load event writes that total to the filter that is selected
  // at that moment.
  await (await last()).answer(found(1, 2));
  expect([browser.filters.selected, all.count]).toEqual([all, 2]);

  // The change by hand takes the filter's id out of the search. With nothing selected, the next
  // total of 1 goes to no filter, and the count of "All" stays 2.
  browser.search.set({ searchTerm: "other" });
  await clock.advance(300);
  await (await last()).answer(found(1));
  expect([browser.filters.selected, all.count, (await last()).params.get("queryId")]).toEqual([
    undefined,
    2,
    "",
  ]);
});

test("Save As makes one new filter, however often it is left without a name", async () => {
  const { browser, last, names } = withFilters();
  const { filters } = browser;
  const { editing } = filters.grid;
  filters.onFilterSelect(FormFilters.records[1]);
  filters.onSaveAs();
  // Blanks don't pass the validator, so the edit can't be completed. Cancelling leaves the new
  // record in the store without a name, and the second onSaveAs finds and fills that one instead
  // of adding another.
  editing.edit?.field.setValue("  ");
  expect(editing.complete()).toBe(false);
  editing.cancel();
  browser.search.set({ searchFormGroups: ["g"] });
  filters.onSaveAs();
  editing.edit?.field.setValue("Mine");
  editing.complete();
  const saved = await last("POST userfilter/");
  // The search comes from B, selected before, and the form group from the change between the two
  // calls. The index is the filter's place among the shown ones: after All, B and C that is 3.
  expect(saved.body).toMatchObject({ name: "Mine", index: 3, search: "B", formgroup: ["g"] });
  await saved.answer({ queryId: id(7), index: 3 });
  expect([names(), filters.selected?.name]).toEqual([["All", "B", "C", "Mine"], "Mine"]);
});

test("who names a new filter while the filters are loaded again goes on typing", async () => {
  const { browser, last, names } = withFilters();
  const { editing } = browser.filters.grid;
  void browser.filters.load({ force: true });
  const loading = await last("GET userfilter/");
  browser.filters.onSaveAs();
  editing.edit?.field.setValue("Mi");
  // The answer holds the three stored filters but not the new one, which hasn't been sent yet.
  // Neither its record nor the open editor may be lost by this, or the rest of the name would go
  // nowhere.
  await loading.answer({ children: FormFilters.records.slice(0, 3).map((filter) => filter.getData()) });
  editing.edit?.field.setValue("Mine");
  editing.complete();
  expect((await last("POST userfilter/")).body).toMatchObject({ name: "Mine" });
  expect(names()).toEqual(["All", "B", "C", "Mine"]);
});

test("a new filter is counted by its own search, also when its documents come after its name", async () => {
  const { browser, clock, last } = withFilters();
  const { filters, search } = browser;
  void browser.loader.loadForms();
  await (await last()).answer(found(1, 2, 3));
  // The list still shows the three documents of the search before. Taking their total as the new
  // filter's count would be wrong, so onSaveAs leaves the count empty until this search has been
  // loaded.
  search.set({ searchTerm: "seam" });
  filters.onSaveAs();
  filters.grid.editing.edit?.field.setValue("Mine");
  filters.grid.editing.complete();
  const saved = await last("POST userfilter/");
  expect(saved.body).toMatchObject({ search: "seam" });
  expect(saved.body).not.toHaveProperty("count");
  // The name is saved first and the filter becomes the selected one; the total of 1 arrives with
  // the later load and is counted then.
  await saved.answer({ queryId: id(7) });
  await clock.advance(300);
  await (await last()).answer(found(1));
  expect(filters.selected).toMatchObject({ name: "Mine", count: 1 });
});

test("who names a new filter by pressing another one gets the other's documents, under its name", async () => {
  const { browser, last } = withFilters();
  const { filters, search } = browser;
  const [, b] = FormFilters.records;
  search.set({ searchTerm: "seam" });
  filters.onSaveAs();
  filters.grid.editing.edit?.field.setValue("Mine");
  filters.grid.editing.complete();
  // Changes the search while the POST is still open. When its answer comes, saveAdvancedFilter
  // finds other conditions than it started with and leaves the selection to B.
  filters.onFilterSelect(b);
  await (await last("POST userfilter/")).answer({ queryId: id(7) });
  expect([filters.selected, search.values.searchTerm]).toEqual([b, "B"]);
});

test("a filter that is saved again after a lost answer goes out under the same key; another search doesn't", async () => {
  const { browser, last } = withFilters();
  const { filters, search } = browser;
  const saveInVain = async () => {
    filters.onSaveAs();
    filters.grid.editing.edit?.field.setValue("Mine");
    filters.grid.editing.complete();
    const request = await last("POST userfilter/");
    // A lost answer doesn't tell whether the server has made the filter. The failure also marks
    // the filters as not loaded, which #takeUnanswered requires before it hands out the same
    // record again.
    await request.drop();
    return request;
  };
  search.set({ searchTerm: "seam" });
  // The second attempt starts after the first has failed, as the elements are awaited in order.
  const [first, again] = [await saveInVain(), await saveInVain()];
  // Other conditions mean another filter, so the unanswered record isn't used again and the key
  // differs.
  search.set({ searchTerm: "zipper" });
  const keys = [first, again, await saveInVain()].map(({ headers }) => headers.get("Idempotency-Key"));
  expect(again).not.toBe(first);
  expect(again.body).toMatchObject({ name: "Mine", search: "seam" });
  expect(keys.map((key) => key === keys[0])).toEqual([true, true, false]);
});

test("a move stays when the server agrees; a failure puts everything back", async () => {
  const { browser, last, names } = withFilters();
  const [all, b, c] = FormFilters.records;
  // The new index is counted without the moved filter: of B and C, C is at 1, so after it is 2.
  void browser.filters.onReorderFilter(all, { target: c, position: "after" });
  const move = await last(`GET userfilter/${id(0)}/move/`);
  await move.answer({});
  expect([move.params.get("newIndex"), names()]).toEqual(["2", ["B", "C", "All"]]);

  // Three changes are now unsaved: a new filter, an icon for C, and B moved between C and All. The
  // one lost answer takes them all back, but only to B, C, All, since the first move was
  // committed.
  browser.filters.onSaveAs();
  void browser.filters.onSelectFilterIcon(c, "f005");
  void browser.filters.onReorderFilter(b, { target: all, position: "before" });
  await (await last(`GET userfilter/${id(1)}/move/`)).drop();
  expect([names(), c.icon, FormFilters.isLoaded]).toEqual([["B", "C", "All"], undefined, false]);
});

test("a filter that was deleted elsewhere leaves the panel once its change is refused", async () => {
  const { browser, last, names } = withFilters();
  const [all, b, c] = FormFilters.records;
  void browser.filters.onSelectFilterIcon(b, "f005");
  // A refusal is an answer, unlike a dropped request, so the filters are loaded again at once.
  // That list comes without B.
  await (await last(`PUT userfilter/${id(1)}`)).answer({}, 404);
  await (await last("GET userfilter/")).answer({ children: [all, c].map((filter) => filter.getData()) });
  expect(names()).toEqual(["All", "C"]);
});
