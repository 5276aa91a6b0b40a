import { readDate } from "../../../../base/dates/dates";
import { formatDate } from "../../../../base/dates/formatDate";
import { readTime } from "../../../../base/dates/readTime";
import { shownText } from "../../../../base/numbers/numberFormat";
import { compareNaturally } from "../../../../base/text/compareNaturally";
import { isBlank } from "../../../../base/values/isEmpty";
import { optional, registerType, type Settings, settings } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../../../ui/grid/columns/kinds/dateColumn";
import { infoColumn } from "../../../../ui/grid/columns/kinds/infoColumn";
import { type KindSettings, textColumn } from "../../../../ui/grid/columns/kinds/textColumn";
import { timeColumn } from "../../../../ui/grid/columns/kinds/timeColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

const TYPED_LINE_BREAK = /<br\s*\/?>/gi;

/** Texts. Whoever can't type a line break writes "<br>". */
class TextColumn extends TableColumn {
  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return textColumn({
      ...common,
      compare: compareNaturally,
      parse: (text) => this.field?.valueOfPasted(text) ?? text,
      toText: (value) => shownText(value).replace(TYPED_LINE_BREAK, "\n"),
    });
  }
}

registerType("gridcol", TextColumn);

/** Boxes that are checked in their cells. */
class CheckColumn extends TableColumn {
  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return checkColumn({
      ...common,
      align: common.align ?? "center",
      sortValue: (row) => this.read(row) || null,
    });
  }
}

registerType("checkcol", CheckColumn);

/** Days. A cell holds them as documents do: "2024-05-31". */
class DateColumn extends settings({ format: optional<string>() }, TableColumn) {
  override changesFor(value: unknown, row: TableRow): Settings {
    const date = readDate(value);
    return super.changesFor(date && formatDate(date, "Y-m-d"), row);
  }

  protected override get leastWidth(): number {
    return 94;
  }

  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    // The calendar opens with the cell: a button for it would cover the date.
    const editor = common.editor && { openOnFocus: true, hideTrigger: true, ...common.editor };
    return dateColumn({ ...common, format: this.format, editor });
  }
}

registerType("datecol", DateColumn);

/** Times of day. A cell holds them as documents do: "09:30". */
class TimeColumn extends settings({ format: optional<string>() }, TableColumn) {
  override changesFor(value: unknown, row: TableRow): Settings {
    return super.changesFor(readTime(value, this.format) ?? value, row);
  }

  protected override get leastWidth(): number {
    return Math.max(super.leastWidth, 74);
  }

  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return timeColumn({
      ...common,
      format: this.format,
      // A text that is no time is shown, too: the present time must not take its place.
      prepareEditor: (field, row) => field.set({ proposesNow: isBlank(this.read(row)) }),
    });
  }
}

registerType("timecol", TimeColumn);

/** Shows what repeaters, formulas or default data have put into its cells as a tip. */
class InfoColumn extends TableColumn {
  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return infoColumn(common);
  }
}

registerType("infocol", InfoColumn);
