/*
 * Checks how SearchState turns a search into a query and back, and how filterPills puts that
 * search into words. The template and the list below are loaded once and shared, while each test
 * makes its own SearchState. The tests write through set, applyFilter or restore, then read the
 * values, the query or the pills. Stubbed time zones are undone after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { FormQuery } from "../../data/filters/FormQuery";
import { Lists } from "../../data/lists/Lists";
import { Tags } from "../../data/tags/Tags";
import { Templates } from "../../data/templates/Templates";
import { filterPills } from "./filterPills";
import { SearchState } from "./SearchState";

const keyMap = [
  { key: "due", label: "Due", type: "date" },
  { key: "code", name: "Code", type: "string" },
  { key: "maker", name: "Maker", type: "string", listReference: { type: "user", listId: "makers" } },
  { key: "result", name: "Result", type: "string" },
];
/**
 * The document stores keyName, "Rejected", while its reader sees boxLabel, "Sent Back". The last
 * test relies on the two being different.
 */
const button = { xtype: "radio", keyName: "Rejected", boxLabel: "Sent Back" };
const pages = [{ xtype: "page", items: [{ xtype: "radiogroup", key: "result", items: [button] }] }];
Templates.loadData([{ id: "t", templateId: "t", name: "Audit", keyMap, pages }]);
const items = [{ t: "Asia", items: [{ t: "Lotus Garment Works", v: "LOT" }] }];
Lists.loadData([{ id: "makers", listId: "makers", valueField: true, items }]);

afterEach(() => void vi.unstubAllEnvs());

test("two days stay as they were typed, and are ordered by the query", () => {
  const search = new SearchState();
  search.set({ searchStart: "2026-11-01", searchEnd: "2026-11-30" });
  search.set({ searchStart: "2026-12-01" });
  // The start has now passed the end: 1 December against 30 November. Only the query swaps them,
  // and its end is the midnight after the last day, hence 2 December. Months count from 0 in the
  // dates below.
  const { start, end } = search.getFormQuery();
  expect([start, end]).toEqual(
    [new Date(2026, 10, 30), new Date(2026, 11, 2)].map((day) => day.toISOString()),
  );
  // Had set swapped the two days itself, the start would now be 30 November instead of the day
  // that was typed.
  search.set({ searchEnd: "2026-12-31" });
  expect(search.values).toMatchObject({ searchStart: "2026-12-01", searchEnd: "2026-12-31" });
});

test.each([
  ["Europe/Oslo", ""],
  ["America/New_York", ""],
  ["Asia/Tokyo", ""],
  ["Pacific/Auckland", "Europe/Oslo"],
  ["Pacific/Honolulu", "Europe/Oslo"],
])("days that were chosen in Oslo stay so in %s, also where the clocks change on one", (zone, timeZone) => {
  vi.stubEnv("TZ", "Europe/Oslo");
  // Oslo's clocks change on 29 March: the first midnight is at UTC+1, so 23:00 the day before, and
  // the closing one at UTC+2, so 22:00.
  const days = { searchStart: "2026-03-03", searchEnd: "2026-03-29" };
  const search = new SearchState();
  search.set(days);
  const { queryId, ...query } = search.getFormQuery();
  expect([query.start, query.end]).toEqual(["2026-03-02T23:00:00.000Z", "2026-03-29T22:00:00.000Z"]);

  vi.stubEnv("TZ", zone);
  const open = search.getFormQuery();
  expect([open.start, open.end]).toEqual(
    [new Date(2026, 2, 3), new Date(2026, 2, 30)].map((day) => day.toISOString()),
  );
  // Without a noted zone, half a day is added before the local day is read: in New York the start
  // is 18:00 on 2 March, which becomes 06:00 on 3 March. In Auckland it is noon on 3 March, which
  // would become the 4th, so that row names the zone.
  const found = new SearchState();
  found.applyFilter(new FormQuery({ ...query, timeZone }));
  expect(found.values).toMatchObject(days);
  found.restore(search.values);
  expect(found.values).toMatchObject(days);
});

test("tags exclude missing tags, and field conditions need exactly one template", () => {
  const search = new SearchState();
  // Only the first colon parts key from value, and "--" makes a range for date and time fields
  // alone, so "a:b--c" stays one value of code. The template has no field "new", yet its condition
  // must survive.
  search.applyFilter(
    new FormQuery({
      template: ["t"],
      tag: ["a", "b"],
      fieldValues: ["code:a:b--c", "due:--2026-01-31", "new:1"],
    }),
  );
  search.set({ searchNTags: ["a"] });
  expect(search.getFormQuery()).toMatchObject({
    tag: ["b"],
    ntag: ["a"],
    fieldValues: ["code:a:b--c", "due:--2026-01-31", "new:1"],
  });
  search.set({ searchTemplates: ["t", "u"] });
  expect(search.values.searchFieldValues).toEqual([]);
});

test("every condition is a pill that removes it; a term alone is none", () => {
  const search = new SearchState();
  const fieldValues = ["due:2026-01-02--", "code:7"];
  search.applyFilter(
    new FormQuery({ search: "x", template: ["t"], ntag: ["gone"], limit: 5, locked: true, fieldValues }),
  );
  const pills = () => filterPills(search.values, false);
  expect(pills().map(({ text }) => text)).toEqual([
    "x",
    "Due: on or after 02 Jan 2026",
    "Code: 7",
    "Limit: 5",
    "Locked",
    "Audit",
    "Not: gone",
  ]);
  // The term stays first, so index 1 is each time the next of the other six pills. The field
  // conditions go before "Audit", since removing the template would clear them too.
  for (let left = 6; left > 0; left--) {
    const { conditions } = search;
    search.set(pills()[1].removal);
    expect(search.conditions).not.toBe(conditions);
  }
  // Only the term is left: it gives no pill with false, and one with true.
  expect([pills().length, filterPills(search.values, true).length]).toEqual([0, 1]);
});

test("pills say what was chosen, not what is stored for it", () => {
  const search = new SearchState();
  const fieldValues = ["maker:LOT", "maker:Other", "result:Rejected"];
  search.applyFilter(new FormQuery({ template: ["t"], ntag: ["gone"], fieldValues }));
  // Until tags are loaded, a tag's id stands in for its name, as "Not: gone" above shows. Once
  // they are, an id that isn't among them is an unknown tag.
  Tags.loadData([]);
  expect(filterPills(search.values, false).map(({ text }) => text)).toEqual([
    "Maker: Lotus Garment Works",
    "Maker: Other",
    "Result: Sent Back",
    "Audit",
    "Not: Unknown Tag",
  ]);
});
