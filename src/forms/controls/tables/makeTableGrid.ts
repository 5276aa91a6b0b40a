/*
 * Builds the grid model of a table and ties the two together. Whether a row may be added or a cell
 * edited is asked anew each time, while settings such as the height are read once, when the grid
 * is made. An edit in the grid goes to its column first, then its row is validated, and then the
 * table's own listeners hear of it.
 */
import { reaction } from "mobx";
import { GridModel } from "../../../ui/grid/GridModel";
import { CellSelection } from "../../../ui/grid/selection/CellSelection";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import { leaveCell } from "./columns/ListColumn";
import type { TableColumn } from "./columns/TableColumn";
import { appendRow } from "./rowCommands";
import type { Table } from "./Table";
import type { TableRow } from "./TableRow";

/** The grid that shows a table and edits its cells. */
export function makeTableGrid(table: Table, columns: readonly TableColumn[]): GridModel<TableRow> {
  const { clipboard, columnLines, hideHeaders, drawsAll, height, group } = table;
  // Counts only without a clipboard; with one, cells are selected, even where disableSelection is
  // set.
  const rows = new RowSelection<TableRow>({ mode: table.disableSelection ? "none" : "multi" });
  const grid: GridModel<TableRow> = new GridModel<TableRow>({
    owner: table,
    source: table.source,
    columns: columns.map((column) => column.gridColumn),
    selection: clipboard ? new CellSelection({ columnSelect: true }) : rows,
    hasClipboard: clipboard,
    isFilledIn: true,
    mayAddRow: () => table.toolbar && table.mayChangeRows,
    addRow: () => appendRow(table),
    rowHeight: "auto",
    fullHeight: !height && !table.get("flex"),
    columnLines,
    hideHeaders,
    drawsAll,
    emptyText: "No rows",
    groupHeader: ({ records }) => nameOfGroup(grid, records[0]),
  });
  if (group) grid.groupBy(grid.columns.find(group), { collapsible: false });
  follow(table, grid);
  if (table.isFitted) {
    // The sum starts from 2, so full widths of 35 and 110 make 147. The reaction ends with the
    // table.
    const widthOfAll = () => grid.columns.shown.reduce((sum, { fullWidth }) => sum + fullWidth, 2);
    reaction(widthOfAll, (width) => table.set({ width }), { signal: table.ended });
  }
  return grid;
}

/** Values may begin with a number and a line, which only give the groups their order. */
function nameOfGroup({ columns, rows }: GridModel<TableRow>, row: TableRow): string {
  // The text "2|Late" is shown as "Late", and one with nothing behind the line, such as "3|", as
  // "(blank)".
  const column = columns.find(rows.grouping?.id ?? "");
  return column?.textOf(row).replace(/^\d+\|/, "") || "(blank)";
}

function follow(table: Table, { events, editing }: GridModel<TableRow>): void {
  const columnOf = ({ column }: { column: { id: string } }) => table.columnOf(column.id);
  events.on("beforeedit", () => !table.isDisabled);
  events.on("edit", (change) => {
    const column = columnOf(change);
    column?.cellChanged(change);
    // The field is left only if the grid has no edit open at this point.
    if (!editing.edit) leaveCell(column?.field);
    if (column) table.validateRow(change.record, [column]);
    table.fire("edit", change);
  });
  events.on("canceledit", (change) => leaveCell(columnOf(change)?.field, true));
  for (const event of ["beforeputcelldata", "afterputcelldata"] as const)
    events.on(event, (text, format) => table.fire(event, text, format));
}
