import { afterEach, expect, test, vi } from "vitest";
import { DataViewList } from "../../data/dataViews/DataViewList";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import { ListWindowController } from "./ListWindowController";

afterEach(() => void vi.restoreAllMocks());

const dataViewList = new DataViewList({ dataViewId: "v", name: "Suppliers", fields: [{ name: "no" }] });
const rows = [
  { no: "A", town: "Porto" },
  { no: "B", town: "Hanoi" },
  { no: "B", town: "Hanoi" },
  { town: "nowhere" },
];

function openList(selection: string[]) {
  return new ListWindowController({ dataViewList, isMultiSelect: true, selection, selectionKey: "no" });
}

test("what was chosen before is ticked, and the chosen rows are answered whole", async () => {
  vi.spyOn(DataViewLists, "getListItems").mockResolvedValue(rows);
  const list = openList(["B", "gone"]);
  await vi.waitUntil(() => list.grid);
  const records = list.grid!.rows.records;
  expect(records.map((row) => row.get("no"))).toEqual(["A", "B"]);
  list.selection.toggle(records[0]);
  await list.confirm();
  expect(list.answer).toEqual([rows[1], rows[0]]);
});

test("a list that can't be loaded closes its window without an answer", async () => {
  vi.spyOn(DataViewLists, "getListItems").mockRejectedValue(undefined);
  const hasFailed = new Promise((resolve) => process.once("unhandledRejection", resolve));
  const list = openList([]);
  await hasFailed;
  expect([list.ended.aborted, list.answer]).toEqual([true, undefined]);
});
