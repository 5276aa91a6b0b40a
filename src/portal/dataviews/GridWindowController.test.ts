/*
 * Drives GridWindowController with a mocked query and checks what its grid shows, what it sends to
 * the server and when it loads again. The tests share one helper that opens a window on two sample
 * rows and waits until it has loaded. From there they act on the grid, the paging or the app's
 * events, and compare records, texts or the query's arguments. Many run both with all rows loaded
 * at once and with pages, which the isTql switch decides.
 */
import { action } from "mobx";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { separators } from "../../base/numbers/numberFormat";
import { app } from "../../core/app";
import { DataViewInfo, type GridView } from "../../data/dataViews/DataViewInfo";
import { type DataViewAnswer, DataViewService } from "../../data/dataViews/DataViewService";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { UI } from "../../ui/UI";
import { GridWindowController } from "./GridWindowController";
import { RowRecord } from "./RowRecord";

afterEach(() => void vi.restoreAllMocks());

const fields = Object.entries({ shop: "string", day: "date", ok: "boolean", "items.qty": "number" }).map(
  ([name, type]) => ({ name, type }),
);
const columns = fields.map(({ name }) => ({ dataIndex: name }));
/**
 * The first row is one document with two items, which become two records unless the column is
 * inline; one quantity is a string on purpose, and 5 and "7" must add up to 12. The second row
 * stems from two documents and carries the tag.
 */
const data = [
  { shop: "B", _formIds: ["1"], "items.0.qty": 5, "items.1.qty": "7" },
  { shop: "A", _formIds: ["2", "3"], "items.0.qty": -1.5, _formTags: [{ tagId: "t", name: "Late" }] },
];
/**
 * An answer with this many copies of the second sample row, which has a single item and so gives
 * one record each. The total may be left out, as a server may not tell it.
 */
const answer = (rows: number, total?: number): DataViewAnswer => ({
  id: "v",
  total,
  projection: { data: Array.from({ length: rows }, () => data[1]) },
});

/**
 * Opens a window and waits for its first load, so the query has been called once when a test
 * begins. A paged data view brings its fields along; otherwise they come with the answer. Grid and
 * paging are asserted to exist, though faulty settings leave no grid and an unpaged view has no
 * paging: tests of those must not touch them.
 */
async function open(gridView: GridView | undefined, isTql = false) {
  const query = vi
    .spyOn(DataViewService, "query")
    .mockResolvedValue({ id: "v", projection: { fields, data } });
  const dataView = new DataViewInfo({
    dataViewId: "v",
    name: "Sales",
    isTql,
    gridView,
    fields: isTql ? fields : [],
  });
  const window = new GridWindowController({ title: "Sales", dataView, formIds: ["1"] });
  // Ending the window takes its listeners off the shared app, or events fired by later tests would
  // reach it too.
  onTestFinished(() => window.end());
  await vi.waitUntil(() => !window.isBusy);
  return { window, query, grid: window.grid!, paging: window.paging! };
}

// The first case has no grid settings at all, which the controller passes on as an empty object.
// In the last, "items" and "parts" are two different lists, and a row can't be expanded along
// both.
test.each([
  [undefined, "Missing column configuration"],
  [{ columns: [{ text: "A" }] }, "Missing dataIndex on column"],
  [
    { columns: [{ dataIndex: "items.qty" }, { dataIndex: "parts.no" }] },
    "Nested values must be from the same path",
  ],
])("faulty settings are told, and close the window: %j", async (gridView, fault) => {
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  expect((await open(gridView)).window.ended.aborted).toBe(true);
  expect(alert).toHaveBeenCalledWith("Invalid Grid", fault);
});

test("groups start closed and end with their sums; tags stand before the button that opens a document", async () => {
  const sum = { dataIndex: "items.qty", summary: "sum({group.items_qty})", summaryLabel: "Total: {value}" };
  const { grid } = await open({ columns: [sum], groupField: "shop", showTags: true, canOpenForm: true });
  const [qty, tags] = grid.columns.shown;
  // Reads the grid from top to bottom: a group gives its value, a summary its drawn text, and a
  // record the id of its document.
  const lines = () =>
    grid.rows.all.map((row) => {
      if (row.kind === "summary") return qty.drawSummary(grid.summaryOf(qty, row.records));
      return row.kind === "group" ? row.value : row.record.formId;
    });
  expect(grid.columns.shown.map(({ label }) => label)).toEqual(["items.qty", "Tags", "open"]);
  expect(lines()).toEqual(["A", "Total: -1.5", "B", "Total: 12"]);
  grid.rows.openGroups(() => true);
  // The row under "A" belongs to two documents and thus has no single formId, while the two items
  // of document 1 stand as two rows under "B".
  expect(lines()).toEqual(["A", undefined, "Total: -1.5", "B", "1", "1", "Total: 12"]);
  // Only the row of "A" has the tag "t", so the group "B" goes together with its rows.
  grid.filters.set(tags, "in", ["t"]);
  expect(lines()).toEqual(["A", undefined, "Total: -1.5"]);
});

// Plain floating-point addition would give 0.30000000000000004 for the first case and miss 100
// after a thousand steps of 0.1. In the average, undefined and "ND" count neither in the sum nor
// in the divisor: (2 + 4) / 2 is 3. The last case takes the greatest of two dates and writes it as
// a cell of the day column would.
test.each([
  ["sum", [0.1, 0.2, undefined, ""], "0.3"],
  ["sum", [0.1, 0.2, -0.3], "0"],
  ["sum", Array(1000).fill(0.1), "100"],
  ["sum", [123_456_789_012.1, 0.02], "123456789012.12"],
  ["avg", [2, undefined, "ND", 4], "3"],
  ["max", ["2026-03-01", "2026-05-15"], "15 May 2026", "day"],
])(
  "a group's summary is exact, counts numbers only, and reads like its cells (%s, %#)",
  async (name, values, text, dataIndex = "items.qty") => {
    // A summary names a nested field with an underscore, so "items.qty" becomes {group.items_qty}.
    const sum = { dataIndex, summary: `${name}({group.${dataIndex.replace(".", "_")}})` };
    const { grid } = await open({ columns: [sum], groupField: "shop" });
    const [qty] = grid.columns.shown;
    const records = values.map((value) => new RowRecord({ [dataIndex]: value }));
    expect(qty.drawSummary(grid.summaryOf(qty, records))).toBe(text);
  },
);

// A rule is either a color or an expression over the cell's value, which is 5 here. So "value > 4"
// colors the cell and "value > 5" yields null and no style. The text turns white on black and
// black on white, and an expression that can't be parsed leaves the cell plain instead of
// throwing.
test.each([
  ["#000000", { backgroundColor: "#000000", color: "#FFF" }],
  ["value > 4 ? '#FFFFFF' : null", { backgroundColor: "#FFFFFF", color: "#000" }],
  ["value > 5 ? '#FFFFFF' : null", undefined],
  ["value >", undefined],
])("the color rule %s", async (bgColor, style) => {
  const { grid } = await open({ columns: [{ dataIndex: "items.qty", styles: { bgColor } }] });
  expect(grid.columns.shown[0].settings.cellStyle?.(5, grid.rows.records[0])).toEqual(style);
});

// Besides the formats, these cases fix how lists are joined: texts and numbers with a semicolon,
// as they may hold commas themselves, but dates and booleans with a comma. The day column shows
// dates even as a "numbercol", so there the field's type outweighs the xtype.
test.each([
  [{ dataIndex: "shop", xtype: "numbercol", format: "0.00" }, "1.5", "1.50"],
  [{ dataIndex: "shop", xtype: "datecol", format: "d.m.Y" }, "2025-03-01", "01.03.2025"],
  [{ dataIndex: "shop", xtype: "timecol", format: "g:i A" }, "15:05", "3:05 PM"],
  [{ dataIndex: "shop", xtype: "checkcol" }, "false", "No"],
  [{ dataIndex: "shop", xtype: "listcol", renderer: "uppercase" }, "red", "RED"],
  [{ dataIndex: "shop" }, ["Oslo, harbour", "Bergen"], "Oslo, harbour; Bergen"],
  [{ dataIndex: "day", xtype: "numbercol" }, ["2025-03-01", "2025-03-02"], "01 Mar 2025, 02 Mar 2025"],
  [{ dataIndex: "day", inline: true, format: "d.m.Y" }, ["2025-03-01"], "01.03.2025"],
  [{ dataIndex: "items.qty", inline: true, format: "0,000.0" }, [2.25, 1000], "2.3; 1,000.0"],
  [{ dataIndex: "ok", inline: true }, ["true", false], "Yes, No"],
])("the column %j shows %j", async (column, value, text) => {
  const { grid } = await open({ columns: [column] });
  expect(grid.columns.shown[0].textOf(new RowRecord({ [column.dataIndex]: value }))).toBe(text);
});

test("tags sort by their number, then by the first name; rows that tell of none come last", async () => {
  const { grid } = await open({ columns: [], showTags: true });
  // The ids are the places in this list. Ascending, the empty list (3) comes first, then one tag
  // "a" (4), one tag "b" (1) and two tags (2). The row without a list (0) comes last, since
  // unknown isn't the same as none.
  const lists = [undefined, ["b"], ["a", "z"], [], ["a"]];
  const records = lists.map(
    (names, id) => new RowRecord({ id, _formTags: names?.map((name) => ({ name })) }),
  );
  grid.rows.source = { records };
  grid.sort(grid.columns.shown[0], "ASC");
  expect(grid.rows.records.map(({ row }) => row.id)).toEqual([3, 4, 1, 2, 0]);
});

// Inline, the quantities 5 and "7" stay together in one record, so "B" appears once; the -1.5 of
// "A" fails the filter.
test("inline values pass a filter when one of them does", async () => {
  const { grid } = await open({ columns: [{ dataIndex: "items.qty", inline: true }] });
  grid.filters.set(grid.columns.shown[0], "gt", 4);
  expect(grid.rows.records.map(({ row }) => row.shop)).toEqual(["B"]);
});

test("cells are found by what they show, whatever marks the user and the column write numbers with", async () => {
  // The separators are shared by the whole module graph, so the test must put them back when it
  // ends.
  const write = action(
    (decimal: string, thousands: string) => void Object.assign(separators, { decimal, thousands }),
  );
  write(",", ".");
  onTestFinished(() => write(".", ","));
  const { grid } = await open({
    columns: [{ dataIndex: "shop" }, { dataIndex: "items.qty", format: "0.00" }],
  });
  // Both columns hold the same numbers but show them differently. 12.25 reads "12,25" in the plain
  // column, and 9.375 reads "9,38" with two decimals, which is why filtering for 9.38 finds it.
  const rows = [12.25, 9.375].map((number) => new RowRecord({ shop: number, "items.qty": number }));
  grid.rows.source = { records: rows };
  const [shop, qty] = grid.columns.shown;
  grid.filters.set(shop, "like", "12,25");
  expect(grid.rows.records).toEqual([rows[0]]);
  // Without clearing this filter, the next one would apply on top of it and leave no row.
  grid.filters.set(shop, "like", undefined);
  grid.filters.set(qty, "eq", 9.38);
  expect(grid.rows.records).toEqual([rows[1]]);
});

test("an export names the visible columns, the order and what the rows are filtered by, also in a hidden column", async () => {
  const { window, grid } = await open({ columns, canOpenForm: true });
  const openDownloads = vi.spyOn(window, "openDownloads").mockReturnValue();
  // Hides day, ok and items.qty but not the button column that follows them. The slice is taken
  // before the first change, so hiding one column doesn't shift the others.
  for (const column of grid.columns.shown.slice(1, 4)) column.change({ hidden: true });
  grid.sort(grid.columns.shown[0], "DESC");
  const [shop, day, ok, qty] = grid.columns.every;
  grid.filters.set(shop, "like", "b");
  grid.filters.set(day, "gt", new Date(2025, 2, 1));
  grid.filters.set(ok, "eq", false);
  // A date that couldn't be read goes out as "In" with an empty list, next to the readable "gt" on
  // the same column.
  grid.filters.set(day, "lt", { unread: "31.2." });
  grid.filters.set(qty, "eq", 5);
  window.exportToExcel();
  // The hidden columns are missing from the columns but present in the filters, which follow the
  // order of the columns and not that in which they were set. formQuery is undefined here, which
  // toEqual overlooks.
  expect(openDownloads.mock.calls[0][0]?.[0].body).toEqual({
    formIds: ["1"],
    dataViewId: "v",
    columns: [{ dataIndex: "shop", name: "shop" }],
    sort: { key: "shop", order: "desc" },
    filters: [
      { field: "shop", op: "Like", value: "b" },
      { field: "day", op: "Gt", value: "2025-03-01" },
      { field: "day", op: "In", value: [] },
      { field: "ok", op: "==", value: false },
      { field: "items.qty", op: "Eq", value: 5 },
    ],
  });
});

test("a document that can't be fetched leaves the window as it was", async () => {
  vi.spyOn(FormService, "getView").mockRejectedValue(undefined);
  const { window, grid } = await open({ columns });
  await window.openForm(grid.rows.records[0]);
  expect([window.isBusy, window.isAway]).toEqual([false, false]);
});

test.each([false, true])(
  "a row shows what was changed in its document once that is sent (paged: %s)",
  async (isTql) => {
    const { grid, query } = await open({ columns }, isTql);
    const form = new Form();
    // While the form is among the records, it counts as not yet sent.
    Forms.withoutWriting(() => Forms.add(form));
    query.mockResolvedValue({ id: "v", projection: { data: [{ shop: "Corrected" }] } });
    const shops = () => grid.rows.records.map(({ row }) => row.shop);
    app.fire("closeform", [{ type: "upload", form }]);
    // The one call is that of opening the window: the upload has been announced, but loading now
    // would bring the old values. Removing the form sets off the second load.
    expect(query).toHaveBeenCalledOnce();
    Forms.withoutWriting(() => Forms.remove([form]));
    await vi.waitFor(() => expect(shops()).toEqual(["Corrected"]));
  },
);

test.each([false, true])(
  "after an outage, rows show what colleagues have changed, and the chosen one stays chosen (paged: %s)",
  async (isTql) => {
    const { grid, query } = await open({ columns }, isTql);
    const chosen = grid.rows.records.find(({ row }) => row.shop === "A")!;
    grid.focus.set({ row: chosen });
    grid.selection.select(chosen);
    // The chosen row moves from the first place in the answer to the second, behind a new one, and
    // changes its text. It has to be recognized by its documents, not by place or content.
    const changed = [{ _formIds: ["4"] }, { ...data[1], shop: "Corrected" }];
    query.mockResolvedValue({ id: "v", projection: { data: changed } });
    // Two outages in quick succession must lead to one load, which together with the opening one
    // makes the two calls expected below.
    for (let outage = 0; outage < 2; outage += 1) {
      app.fire("beforerequestexception", { status: 0 } as never, {} as never);
      app.fire("serveranswer");
    }
    await vi.waitFor(() => expect(grid.focus.record?.row.shop).toBe("Corrected"));
    expect(grid.selection.records).toEqual([grid.rows.records[1]]);
    expect(query).toHaveBeenCalledTimes(2);
  },
);

test("a row shows what its reader has decided on the document", async () => {
  const { grid, query } = await open({ columns });
  const form = new Form();
  app.fire("openform", form);
  query.mockResolvedValue({ id: "v", projection: { data: [{ shop: "Approved" }] } });
  // Changing the tags of the opened form is enough to load the rows again; no "closeform" is
  // needed.
  form.set({ tags: ["approved"] });
  await vi.waitFor(() => expect(grid.rows.records.map(({ row }) => row.shop)).toEqual(["Approved"]));
});

test("the server is told what the user has sorted and filtered by", async () => {
  const { window, grid, query } = await open({ columns, idProperty: "shop", groupField: "shop" }, true);
  const [shop, day, ok] = grid.columns.shown;
  grid.sort(shop, "DESC");
  grid.filters.set(day, "lt", new Date(2025, 2, 1));
  grid.filters.set(ok, "eq", false);
  await vi.waitUntil(() => !window.isBusy);
  // Grouping is dropped for paged rows despite the groupField.
  expect(grid.rows.grouping).toBeUndefined();
  // Each change may cause a query of its own, so the last call is the one that has to hold all of
  // them. The "Ne" filter comes from the idProperty, not from the user.
  expect(query).toHaveBeenLastCalledWith({
    ...{ dataViewId: "v", formIds: ["1"], format: "flat", page: 1, pageSize: 20, start: 0 },
    sorting: [{ field: "shop", order: "descending" }],
    filters: [
      { field: "day", op: "Lt", value: "2025-03-01" },
      { field: "ok", op: "==", value: false },
      { field: "shop", op: "Ne", value: null },
    ],
  });
});

// Without a total, a full page of 20 suggests that another follows, and one of 7 doesn't. With a
// total, that decides: page two ends at 40, so 41 rows leave one more.
test.each([
  [answer(20), "21 - 40", true],
  [answer(7), "21 - 27", false],
  [answer(20, 40), "21 - 40", false],
  [answer(20, 41), "21 - 40", true],
])("the second page knows whether another follows (%#)", async (second, range, hasNext) => {
  const { paging, query } = await open({ columns }, true);
  query.mockResolvedValue(second);
  await paging.load(2);
  expect(paging).toMatchObject({ range, hasNext });
});

test("neither a late answer nor a failed one changes the page", async () => {
  const { paging, query } = await open({ columns }, true);
  // The promise hands over its resolve function at once, so the test can answer page 2 after page
  // 3 has arrived.
  let answerLate = (_late: DataViewAnswer) => {};
  query
    .mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
    .mockResolvedValueOnce(answer(1));
  const late = paging.load(2);
  await paging.load(3);
  answerLate(answer(20));
  await late;
  query.mockRejectedValueOnce(undefined);
  await paging.load(4);
  // Page 3 holds a single row, number (3 - 1) * 20 + 1 = 41. Page 2 would read "21 - 40".
  expect(paging.range).toBe("41 - 41");
});
