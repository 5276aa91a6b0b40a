import { registerType } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { infoColumn } from "../../../../ui/grid/columns/kinds/infoColumn";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** Shows what repeaters, formulas or default data have put into its cells as a tip. */
class InfoColumn extends TableColumn {
  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return infoColumn(common);
  }
}

registerType("infocol", InfoColumn);
