/*
 * Tests how the kinds of table columns show, sort, filter, paste and number their cells, through a
 * form with a table. Most tests go through open, which puts the column under test first, fills its
 * cells by their document keys and hands back the grid together with a reader for the shown texts.
 * One manual clock serves them all: it is set before each test and reset afterwards, and the
 * counter tests advance it before they read the document.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../../../base/dates/clock";
import type { PageComponent } from "../../../../base/templates/PageComponent";
import { openTestForm } from "../../../runtime/testing/openTestForm";
import type { DynamicPanel } from "../../rows/DynamicPanel";
import type { Table } from "../Table";

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => setClock());

/** A table of one column that holds these values. */
function open(column: object, values: readonly unknown[], others: object[] = []) {
  const columns = [{ key: "x", ...column } as PageComponent, ...(others as PageComponent[])];
  const data = Object.fromEntries(values.map((value, row) => [`tbl.${row}.x`, value]));
  // As many rows as values, so that an empty or null value gets its row too.
  const form = openTestForm([{ xtype: "table", key: "tbl", columns, rows: values.length }], { data });
  const { grid, source } = form.find<Table>("tbl");
  const shown = grid.columns.every[0];
  return {
    ...form,
    grid,
    source,
    column: shown,
    // Computed anew at each call from the grid's records, so it follows sorting and filtering.
    texts: () => grid.rows.records.map((row) => shown.textOf(row)),
  };
}

// With "0,000.00" the comma groups thousands, while in "0,000" it is the decimal mark: 1.5 shows
// as "1,500", with three decimals.
test.each([
  [{ xtype: "gridcol" }, "one<br>two<b>", "one\ntwo<b>"],
  [{ xtype: "numbercol" }, 1234.5, "1234.50"],
  [{ xtype: "numbercol" }, "7", "7.00"],
  [{ xtype: "numbercol", decimalPrecision: 0 }, 12, "12"],
  [{ xtype: "numbercol", format: "0,000.00" }, 1234.5, "1,234.50"],
  [{ xtype: "numbercol", format: "0,000" }, 1.5, "1,500"],
  [{ xtype: "datecol" }, "2024-05-31", "31 May 2024"],
  [{ xtype: "datecol", format: "Y-m" }, "2024-05-31", "2024-05"],
  [{ xtype: "timecol" }, "09:30", "09:30"],
  [{ xtype: "timecol" }, "noon", "noon"],
  [{ xtype: "listcol" }, "unknown", "unknown"],
])("%o shows %o as %o", (column, value, text) => {
  expect(open(column, [value]).texts()).toEqual([text]);
});

test.each([
  [{ xtype: "gridcol" }, ["", "b", "a10", "a2"], ["a2", "a10", "b", ""]],
  [{ xtype: "numbercol" }, [3, -5, 1.5, 1.25], ["-5.00", "1.25", "1.50", "3.00"]],
  [{ xtype: "datecol" }, ["2024-05-31", "2023-06-01"], ["01 Jun 2023", "31 May 2024"]],
])("%o sorts %o as people expect", (settings, values, sorted) => {
  const { grid, column, texts } = open(settings, values);
  grid.sort(column, "ASC");
  expect(texts()).toEqual(sorted);
  grid.sort(column, "DESC");
  // Empty cells stay at the end in both directions: "a2", "a10", "b", "" becomes "b", "a10", "a2",
  // "". The filter makes a new array, so reversing it leaves the expected list alone.
  const filled = sorted.filter(Boolean);
  expect(texts()).toEqual([...filled.reverse(), ...sorted.filter((text) => !text)]);
});

// Month 4 is May, and the time of 15:00 must not matter to a filter by day. Where "in" and "like"
// are both given, both must hold: "Ben" has an "n" too, but isn't in the list.
test.each([
  [{ xtype: "timecol" }, ["10:30", "09:59", ""], { gt: "10:00" }, ["10:30"]],
  [{ xtype: "datecol" }, ["2024-05-31", "2024-06-01"], { eq: new Date(2024, 4, 31, 15) }, ["31 May 2024"]],
  [{ xtype: "listcol" }, ["Anna", "Ben", ""], { like: "BLANK" }, [""]],
  [{ xtype: "listcol" }, ["Anna", "Ben", ""], { in: ["Anna"], like: "n" }, ["Anna"]],
  [{ xtype: "listcol" }, ["Anna", "Ben", ""], { in: ["Ben", "(blank)"] }, ["Ben", ""]],
])("%o filters %o by %o", (settings, values, wanted, left) => {
  const { grid, column, texts } = open(settings, values);
  grid.filters.replace(column, wanted);
  expect(texts()).toEqual(left);
});

test.each([
  [{ xtype: "numbercol" }, "12\n12 kg", [12, null]],
  [{ xtype: "datecol" }, "31 May 2024\n2024-01-02", ["2024-05-31", "2024-01-02"]],
  [{ xtype: "timecol" }, "9:30\n1400", ["09:30", "14:00"]],
  [{ xtype: "checkcol" }, "FALSE\nx", [null, true]],
])("%o reads %o from a spreadsheet", (settings, text, stored) => {
  const { grid, document } = open(settings, ["", ""]);
  grid.clipboard.putCellData(text);
  // Only the positions of the expected values are used here, to name the rows that are read from
  // the document.
  expect(stored.map((_, row) => document.getValue(`tbl.${row}.x`))).toEqual(stored);
});

test.each([
  [{ startCount: 5, prefix: "A-", suffix: "." }, ["A-5.", "A-6."]],
  [{ startCount: 0 }, ["1", "2"]],
])("a counter with %o says %o, and stores it where that is wanted", async (settings, labels) => {
  // Both cells begin as null, so the labels come from the counter alone. A startCount of 0 still
  // counts from 1.
  const { texts, find, document } = open({ xtype: "countercol", saveValue: true, ...settings }, [null, null]);
  await clock.advance(0);
  expect(texts()).toEqual(labels);
  find<Table>("tbl").deleteRows(0);
  // The row that is left takes the first label, and the place it had before holds nothing.
  expect([document.getValue("tbl.0.x"), document.getValue("tbl.1.x")]).toEqual([labels[0], null]);
});

test("a counter can show the rows around the table, too, and follows them", async () => {
  const columns = [{ xtype: "countercol", key: "no", fullPath: true, saveValue: true }];
  const table = { xtype: "table", key: "tbl", rows: 5, columns };
  const items = [{ xtype: "container", items: [table] }];
  const { find, document } = openTestForm([{ xtype: "dynamicpanel", key: "dp", rows: 3, items }]);
  const { grid, source } = find<Table>("dp.2.tbl");
  // Third panel row and fifth table row, both counted from 1: positions 2 and 4 give "3.5".
  expect(grid.columns.every[0].textOf(source.records[4])).toBe("3.5");

  await clock.advance(0);
  find<DynamicPanel>("dp").removeChild(0);
  // Without the first panel row, the table at dp.2 lies at dp.1, so its fifth row must now store
  // "2.5".
  expect(document.getValue("dp.1.tbl.4.no")).toBe("2.5");
});
