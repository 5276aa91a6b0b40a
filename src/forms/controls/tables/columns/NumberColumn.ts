/*
 * Shows and edits numbers in a table's cells. The column's settings serve both sides: formatValue
 * reads them for the text of cells and summaries, and describe hands the limits and decimals to
 * the field that edits a cell.
 */
import { numberInCell } from "../../../../base/numbers/shownNumbers";
import { optional, registerType, settings } from "../../../../ui/Component";
import { isMobile } from "../../../../ui/fields/device";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { numberColumn } from "../../../../ui/grid/columns/kinds/numberColumn";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import { storedEditor } from "../../../../ui/grid/editing/EditorSettings";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

const numberSettings = {
  /** Such as "0,000.00". */
  format: optional<string>(),
  decimalPrecision: 2,
  minValue: optional<number>(),
  maxValue: optional<number>(),
  /** False shows buttons that count up and down while a cell is edited. */
  hideTrigger: true,
};

class NumberColumn extends settings(numberSettings, TableColumn) {
  formatValue(value: unknown): string {
    // Only real numbers are formatted: the text "12" stays as it is, and null or undefined becomes
    // an empty text.
    return typeof value === "number" ? numberInCell(value, this) : String(value ?? "");
  }

  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    const { format, decimalPrecision, minValue, maxValue } = this;
    const hideTrigger = this.hideTrigger || isMobile; // a finger's buttons would cover the number
    // These are spread after the editor's settings, so the column's values win where both have
    // one. A decimalPrecision of 0 turns allowDecimals off, the default of 2 leaves it on.
    const own = { decimalPrecision, allowDecimals: decimalPrecision > 0, minValue, maxValue, hideTrigger };
    return numberColumn({
      ...common,
      format,
      toText: (value) => this.formatValue(value),
      // A count isn't a value of the column, so it skips the column's format.
      renderSummary: (summary) =>
        this.summaryType === "count" ? String(summary) : this.formatValue(summary),
      editor: editor && storedEditor({ xtype: "numberfield", ...editor, ...own }),
    });
  }
}

registerType("numbercol", NumberColumn);
