import { expect, test, vi } from "vitest";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { UI } from "../../../ui/UI";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { Table } from "./Table";

const columns = [
  { xtype: "gridcol", key: "name" },
  { xtype: "numbercol", key: "qty", summaryType: "sum" },
];

function open(settings: object = {}, data: Record<string, unknown> = {}, template: object = {}) {
  const table: PageComponent = { xtype: "table", key: "tbl", columns, ...settings };
  const form = openTestForm([table], { data, template });
  const found = form.find<Table>("tbl");
  const edit = (row: number, column: string, value: unknown) => {
    const gridColumn = found.grid.columns.find(column);
    return gridColumn && found.grid.editing.change(found.source.records[row], gridColumn, value);
  };
  const stored = () => Object.fromEntries(form.document.data.map(({ k, v }) => [k, v]));
  return { ...form, table: found, edit, stored };
}

test("smoke", () => {
  const { table, edit, stored } = open({ rows: 2 }, { "tbl.0.name": "a", "tbl.3.qty": 4 });
  expect(table.rowCount).toBe(4);
  edit(1, "qty", 3);
  expect(stored()).toEqual({ "tbl.0.name": "a", "tbl.3.qty": 4, "tbl.1.qty": 3, "tbl-qty-sum": 7 });
});
