/*
 * Registers the column kind "timecol". Entered values pass through changesFor on their way into a
 * row, and describe hands the same format to the grid's time column, so both sides work with one
 * format.
 */
import { optional, registerType, type Settings, settings } from "../../../../ui/Component";
import { readTime } from "../../../../ui/fields/readTime";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import { timeColumn } from "../../../../ui/grid/columns/kinds/timeColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** Times of day. A cell holds them as documents do: "09:30". */
class TimeColumn extends settings({ format: optional<string>() }, TableColumn) {
  override changesFor(value: unknown, row: TableRow): Settings {
    // A text that can't be read as a time, such as "noon", is stored as entered instead of being
    // lost.
    return super.changesFor(readTime(value, this.format) ?? value, row);
  }

  protected override get leastWidth(): number {
    // The base width follows flex or the longest word of the header: "At" gives 58 there, and so
    // 74 here.
    return Math.max(super.leastWidth, 74);
  }

  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return timeColumn({ ...common, format: this.format });
  }
}

registerType("timecol", TimeColumn);
