import { untracked } from "mobx";
import { type Component, createStored, type Settings } from "../../../../ui/Component";
import { ComponentView } from "../../../../ui/components/ComponentView";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** A button in each row, which the form treats like any other button in such a row. */
export class ButtonColumn extends TableColumn {
  readonly #buttons = new Map<TableRow, Component>();

  /** The type of the buttons, and their settings. */
  protected get button(): Settings & { xtype: string } {
    return { xtype: "shortcut" };
  }

  /** Called once for each button, when it is made. */
  protected made(_button: Component, _row: TableRow): void {}

  /** Made when it is first needed. */
  buttonFor(row: TableRow): Component {
    const known = this.#buttons.get(row);
    if (known) return known;
    // What the form reads to prepare the button is no part of the cell that is being drawn.
    return untracked(() => {
      const { xtype, ...settings } = this.button;
      const button = createStored(xtype, { ...settings, tableRow: row }, this);
      this.#buttons.set(row, button);
      this.made(button, row);
      return button;
    });
  }

  override dropRow(row: TableRow): void {
    this.#buttons.get(row)?.destroy();
    this.#buttons.delete(row);
  }

  override destroy(): void {
    for (const row of [...this.#buttons.keys()]) this.dropRow(row);
    super.destroy();
  }

  protected override describe({ editor, ...common }: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return {
      ...common,
      align: common.align ?? "center",
      filter: false,
      sortable: false,
      ignoreExport: true,
      cellClass: () => "actions",
      render: (_value, row) => <ComponentView component={this.buttonFor(row)} />,
    };
  }
}
