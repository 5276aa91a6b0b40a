import type { Entity } from "../../../../base/records/Entity";
import type { ColumnSettings } from "../ColumnSettings";
import { rowHeader } from "./rowHeader";

/** Counts the rows as they are shown. Where cells are selected, a press on a number selects its row. */
export function rowNumberColumn<R extends Entity>(settings: ColumnSettings<R> = {}): ColumnSettings<R> {
  return {
    ...rowHeader,
    id: "row-number",
    text: "#",
    width: 46,
    fitsContent: true,
    render: (_value, record, { grid }) => grid.rows.numberOf(record),
    ...settings,
  };
}
