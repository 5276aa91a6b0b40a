import { reaction } from "mobx";
import { clock } from "../../../../base/dates/clock";
import { counterText } from "../../../../base/text/counterText";
import { optional, registerType, settings } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

const counterSettings = {
  /** What the first row shows. */
  startCount: optional<number>(),
  prefix: optional<string>(),
  suffix: optional<string>(),
  /** Shows the numbers of the rows around the table, too, as in "3.5". */
  fullPath: false,
  /** Stores what is shown. */
  saveValue: false as boolean | undefined,
};

/** Numbers the rows as the document has them, whatever is shown and in which order. */
class CounterColumn extends settings(counterSettings, TableColumn) {
  #isUnsaved = false;

  override init(): void {
    super.init();
    if (!this.saveValue) return;
    // The form is still being opened, and takes no values yet.
    this.#isUnsaved = true;
    clock.setTimeout(() => this.flush(), 0);
    if (!this.fullPath) return;
    reaction(
      () => this.table.keyPath,
      () => this.rowsMoved(0),
      { signal: this.ended },
    );
  }

  override flush(): void {
    if (!this.#isUnsaved) return;
    this.#isUnsaved = false;
    this.rowsMoved(0);
  }

  override destroy(): void {
    this.#isUnsaved = false;
    super.destroy();
  }

  labelOf(row: TableRow): string {
    const { prefix, suffix, startCount, fullPath } = this;
    return counterText(this.table.pathOf(row), {
      prefix,
      suffix,
      startCount: startCount || undefined,
      fullPath,
    });
  }

  override rowsMoved(from: number): void {
    if (!this.saveValue || this.isDestroyed) return;
    for (const row of this.table.source.records.slice(from)) row.set({ [this.dataIndex]: this.labelOf(row) });
  }

  protected override get leastWidth(): number {
    return 28;
  }

  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return {
      ...common,
      isRowHeader: true,
      fitsContent: true,
      cellClass: undefined,
      filter: false,
      ignoreExport: true,
      value: (row) => this.labelOf(row),
    };
  }
}

registerType("countercol", CounterColumn);
