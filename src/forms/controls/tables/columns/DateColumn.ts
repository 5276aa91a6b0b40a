import { readDate } from "../../../../base/dates/dates";
import { formatDate } from "../../../../base/dates/formatDate";
import { optional, registerType, type Settings, settings } from "../../../../ui/Component";
import { DateField } from "../../../../ui/fields/DateField";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { dateColumn } from "../../../../ui/grid/columns/kinds/dateColumn";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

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
    return dateColumn({
      ...common,
      format: this.format,
      editor,
      validate: (value) => this.#refusalOf(value),
    });
  }

  /** What is pasted keeps to the limits of what is typed. */
  #refusalOf(value: unknown): string | undefined {
    const date = readDate(value);
    return date && this.field instanceof DateField ? this.field.refusalOf(date) : undefined;
  }
}

registerType("datecol", DateColumn);
