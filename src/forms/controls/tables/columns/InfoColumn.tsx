/*
 * Shows a sign in place of a cell's text, which moves to the tip. Sign, class and tip each test
 * the value the same way, so a cell has all three or none.
 */
import { registerType } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import { Sign } from "../../../../ui/grid/view/Sign";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** A question mark whose tip says what the cell holds. */
export class InfoColumn extends TableColumn {
  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return {
      ...common,
      align: common.align ?? "center",
      filter: false,
      readOnly: true,
      render: (value) => (value ? <Sign code="circle-question" /> : ""),
      cellClass: (value) => (value ? "infocol" : undefined),
      // The number 0 counts as empty here, but the text "0" gets a sign and the tip "0".
      cellTip: (value) => (value ? String(value) : undefined),
    };
  }
}

registerType("infocol", InfoColumn);
