import type { Entity } from "../../../../base/records/Entity";
import type { ColumnSettings } from "../ColumnSettings";

/** Counts the rows as they are shown. Where cells are selected, a press on a number selects its row. */
export function rowNumberColumn<R extends Entity>(settings: ColumnSettings<R> = {}): ColumnSettings<R> {
  return {
    id: "row-number",
    text: "#",
    align: "center",
    width: 46,
    locked: true,
    numbersRows: true,
    sortable: false,
    resizable: false,
    hideable: false,
    filter: false,
    ignoreExport: true,
    render: (_value, record, { grid }) => grid.rows.numberOf(record),
    ...settings,
  };
}
