/*
 * Turns plain rows into a read-only grid, all at once and without filters. Each row is wrapped in
 * a new record; the columns come from the view's settings or, without them, from its fields.
 */
import type { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import type { DataViewRow } from "../../data/dataViews/DataViewService";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { tickColumn } from "../../ui/grid/columns/kinds/tickColumn";
import { GridModel } from "../../ui/grid/GridModel";
import type { RowSelection } from "../../ui/grid/selection/RowSelection";
import { RowRecord } from "./RowRecord";

/**
 * Types that aren't listed here, and columns without a field, are shown as text.
 */
const kinds: Readonly<
  Record<string, (settings: Omit<ColumnSettings<RowRecord>, "editor">) => ColumnSettings<RowRecord>>
> = {
  number: numberColumn,
  date: dateColumn,
};

/** Shows rows of a data view in its own columns. With a selection, rows are picked by a box in front of them. */
export function rowsGrid(
  dataView: DataViewInfo,
  rows: readonly DataViewRow[],
  selection?: RowSelection<RowRecord>,
): GridModel<RowRecord> {
  // The same selection goes to the boxes and to the grid, so both work on one set of picked rows.
  const ticks = selection ? [tickColumn(selection, { hasHeaderBox: false })] : [];
  return new GridModel<RowRecord>({
    source: { records: rows.map((row) => new RowRecord(row)) },
    columns: [...ticks, ...columnsOf(dataView)],
    selection,
    readOnly: true,
    emptyText: "No data found.",
  });
}

function columnsOf({ fields, gridView }: DataViewInfo): ColumnSettings<RowRecord>[] {
  // Only missing columns fall back on the fields; an empty list stays empty and gives a grid
  // without columns of its own.
  const columns = gridView?.columns ?? fields.map(({ name }) => ({ dataIndex: name, text: name }));
  return columns.map(({ dataIndex, text = dataIndex }) => {
    const type = fields.find(({ name }) => name === dataIndex)?.type ?? "";
    const kind = kinds[type] ?? textColumn;
    return kind({ dataIndex, text, flex: 1, minWidth: 120, filter: false });
  });
}
