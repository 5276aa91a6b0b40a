/*
 * Checks how ListWindowController carries earlier choices into the list, counts picks and answers
 * on confirming. Lists loaded whole get their rows from DataViewLists, paged ones from a mocked
 * query that filters and slices like a server.
 */
import { afterEach, expect, test, vi } from "vitest";
import { DataViewList } from "../../data/dataViews/DataViewList";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import { DataViewService } from "../../data/dataViews/DataViewService";
import { ListWindowController } from "./ListWindowController";

afterEach(() => void vi.restoreAllMocks());

async function openList(selection: string[], { isTql = false, isMultiSelect = true } = {}) {
  const dataViewList = new DataViewList({
    dataViewId: "v",
    isTql,
    gridView: { columns: [{ dataIndex: "no" }] },
  });
  const list = new ListWindowController({ dataViewList, isMultiSelect, selection, selectionKey: "no" });
  await vi.waitUntil(() => !list.isBusy);
  return list;
}

/** Thirty rows, numbered from 0; the last two numbers but one are there twice. */
function servePages() {
  // That makes 32 rows, ending in 27, 27, 28, 28, 29.
  const all = [...Array(30).keys(), 27, 28].sort((a, b) => a - b).map((no) => ({ no: String(no) }));
  return vi
    .spyOn(DataViewService, "query")
    .mockImplementation(async ({ filters = [], start = 0, pageSize = 0 }) => {
      const among = filters.find(({ op }) => op === "In")?.value;
      const rows = all.filter(({ no }) => !Array.isArray(among) || among.includes(no));
      return { id: "v", projection: { data: rows.slice(start, start + pageSize) } };
    });
}

const pick = (list: ListWindowController, place: number) =>
  list.selection.toggle(list.grid!.rows.records[place]);
const answered = (list: ListWindowController) => list.answer?.rows.map(({ no }) => no);

test("what was chosen before is ticked, the chosen rows are answered whole, and what has no row any more stays", async () => {
  // Of these four, two become records: the second "B" repeats a value and the last row has none.
  const rows = [{ no: "A", town: "Porto" }, { no: "B", town: "Hanoi" }, { no: "B" }, { town: "nowhere" }];
  vi.spyOn(DataViewLists, "getListItems").mockResolvedValue(rows);
  const list = await openList(["B", "gone"]);
  // The count of 2 is the ticked "B" plus "gone", which waits for a row.
  expect([list.grid?.rows.records.length, list.selectionCount]).toEqual([2, 2]);
  pick(list, 0);
  await list.confirm();
  // "B" was ticked on loading and "A" picked later, hence the order.
  expect(list.answer).toEqual({ rows: [rows[1], rows[0]], missing: ["gone"] });
});

test.each([false, true])(
  "a list that can't be loaded closes without an answer (paged: %s)",
  async (isTql) => {
    // Both sources fail, so either mode meets its own failure.
    vi.spyOn(DataViewLists, "getListItems").mockRejectedValue(undefined);
    vi.spyOn(DataViewService, "query").mockRejectedValue(undefined);
    const list = await openList([], { isTql });
    expect([list.ended.aborted, list.answer]).toEqual([true, undefined]);
  },
);

test("picks on pages that weren't shown are counted, outlast a failure, and come last", async () => {
  const query = servePages();
  // The first page ends at 19, so "3" is matched and four values wait. With the pick of "1" that
  // makes six.
  const list = await openList(["27", "28", "29", "gone", "3"], { isTql: true });
  pick(list, 1);
  expect(list.selectionCount).toBe(6);

  query.mockRejectedValueOnce(undefined);
  await list.confirm();
  expect([list.ended.aborted, list.isBusy, list.selectionCount]).toEqual([false, false, 6]);
  await list.confirm();
  // The four waiting ids fill a page with the doubled 27 and 28, so "29" takes a second request.
  expect(answered(list)).toEqual(["3", "1", "27", "28", "29"]);
  expect(list.answer?.missing).toEqual(["gone"]);
});

test("a single pick replaces the one on another page", async () => {
  servePages();
  const list = await openList(["25"], { isTql: true, isMultiSelect: false });
  pick(list, 2);
  // Page 2 holds "25", which must not be ticked again after "2" has replaced it.
  await list.paging?.load(2);
  await list.confirm();
  expect(answered(list)).toEqual(["2"]);
});
