/*
 * Makes the read-only grid of a data view from its columns, set between those that a window adds,
 * and groups the rows where the device arranges them. The titles of the groups look up the
 * grouping in the grid at the time they are drawn.
 */
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { BLANK } from "../../ui/grid/filters/cellParts";
import { GridModel } from "../../ui/grid/GridModel";
import type { GroupRow } from "../../ui/grid/rows/Row";
import type { RecordSource } from "../../ui/grid/rows/Rows";
import type { RowSelection } from "../../ui/grid/selection/RowSelection";
import { dataViewColumns, type Layout, readerOf } from "./dataViewColumns";
import type { RowRecord } from "./RowRecord";

/** What a window adds to the view's own columns. */
export interface GridExtras {
  firstColumn?: ColumnSettings<RowRecord>;
  lastColumn?: ColumnSettings<RowRecord>;
  selection?: RowSelection<RowRecord>;
}

const THUMBNAIL_ROW_HEIGHT = 64;

/** The grid of a data view, with its groups closed. */
export function dataViewGrid(
  layout: Layout,
  source: RecordSource<RowRecord>,
  { firstColumn, lastColumn, selection }: GridExtras = {},
): GridModel<RowRecord> {
  const { gridView, fields, isTql } = layout;
  const own = dataViewColumns(layout, source.records);
  const isPicture = ({ dataIndex }: ColumnSettings<RowRecord>) =>
    fields.some(({ name, type }) => name === dataIndex && type === "file");
  const groups = {
    startsClosed: Boolean(gridView.groupField),
    summaries: own.some(({ summaryType }) => summaryType),
  };
  // The type has to be written out, as groupHeader refers to the grid within its own initializer.
  // For the same reason, groupHeader can't be called before the constructor has returned.
  const grid: GridModel<RowRecord> = new GridModel({
    source,
    arrangedBySource: isTql,
    columns: [firstColumn ?? [], own, lastColumn ?? []].flat(),
    selection,
    readOnly: true,
    hideableColumns: true,
    movableColumns: true,
    rowHeight: own.some(isPicture) ? THUMBNAIL_ROW_HEIGHT : undefined,
    emptyText: "No data found.",
    groups,
    groupHeader: (group) => <GroupTitle grid={grid} group={group} />,
  });

  const { groupField } = gridView;
  if (groupField && !isTql) {
    // Rows can be grouped by a field that has no column. Its values are then read straight from
    // the records, by the field's type.
    const column = grid.columns.every.find(({ settings }) => settings.dataIndex === groupField);
    if (column) grid.groupBy(column);
    else grid.rows.grouping = { ...groups, id: groupField, value: readerOf(groupField, layout) };
  }
  return grid;
}

function GroupTitle({ grid, group }: { grid: GridModel<RowRecord>; group: GroupRow<RowRecord> }) {
  const { value, records } = group;
  // Without a column the title has no label. A value of null or undefined then ends up as BLANK,
  // as an empty text does.
  const column = grid.columns.find(grid.rows.grouping?.id ?? "");
  const text = column ? column.textFor(value, records[0]) : String(value ?? "");
  return (
    <>
      {column && `${column.label}: `}
      {text || BLANK} <small>{records.length}</small>
    </>
  );
}
