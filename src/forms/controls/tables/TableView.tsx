/*
 * Draws a table of a form as a titled box with its grid and, where the table has a toolbar, a bar
 * to add and delete rows. The views keep no state: a click calls the table, and as observers they
 * draw again when observable values they read change.
 */
import { observer } from "mobx-react-lite";
import { IconButton } from "../../../ui/buttons/IconButton";
import { drawComponents } from "../../../ui/components/ComponentView";
import { Grid } from "../../../ui/grid/view/Grid";
import { bodyStyle, titledBox } from "../boxes/boxViews";
import { Table } from "./Table";
import "./tables.css";

drawComponents(Table, (table) => titledBox(table, <TableBody table={table} />));

const TableBody = observer(({ table }: { table: Table }) => (
  <div className="form-table" style={bodyStyle(table)}>
    <Grid grid={table.grid} label={table.title ?? (table.get("label") as string | undefined)} />
    {table.toolbar && <RowBar table={table} />}
  </div>
));

/**
 * A repeated table disables both buttons, a row count of 0 only the second.
 */
const RowBar = observer(({ table }: { table: Table }) => (
  <div role="toolbar" className="form-table-bar">
    <IconButton
      color="primary"
      glyph="plus"
      label="Add Row"
      disabled={table.isRepeated}
      onClick={() => table.addRows()}
    />
    <IconButton
      color="primary"
      glyph="minus"
      label="Delete Row"
      disabled={table.isRepeated || table.rowCount === 0}
      onClick={() => void table.removeRows()}
    />
  </div>
));
