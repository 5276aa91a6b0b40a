/*
 * Shows the cells as check boxes through the grid's own check column, which gets the common
 * settings without the editor.
 */
import { registerType } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../../../ui/grid/columns/kinds/checkColumn";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** Boxes that are checked in their cells. */
class CheckColumn extends TableColumn {
  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return checkColumn({
      ...common,
      align: common.align ?? "center",
      // False, 0 and an empty text all sort as null, so an unchecked box sorts like one that was
      // never set.
      sortValue: (row) => this.read(row) || null,
    });
  }
}

registerType("checkcol", CheckColumn);
