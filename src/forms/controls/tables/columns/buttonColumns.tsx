import { reaction, untracked } from "mobx";
import {
  type Component,
  type ComponentEvents,
  createStored,
  registerType,
  type Settings,
} from "../../../../ui/Component";
import { ComponentView } from "../../../../ui/components/ComponentView";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/** A button in each row, which the form treats like any other button in such a row. */
class ButtonColumn extends TableColumn {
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

/** Files attached to single cells. A cell holds how many there are. */
class AttachmentColumn extends ButtonColumn {
  override read(row: TableRow): unknown {
    return Number(this.buttonFor(row).get("inputCount")) || null;
  }

  protected override get button(): Settings & { xtype: string } {
    const { key, allowBlank, text: label } = this;
    return { ...this.editor, xtype: "attachmentbutton", key, allowBlank, label };
  }

  protected override made(button: Component, row: TableRow): void {
    reaction(
      () => button.get("inputCount"),
      (count) => row.set({ [this.dataIndex]: count || null }, "edit"),
      { signal: button.ended },
    );
  }
}

registerType("vexo-attachmentcol", AttachmentColumn);

const passedOn = ["linkType", "foreignKeyTemplateId", "foreignKeyTpl", "dataViewId", "dataViewName"];

/** Opens a document or a data view that belongs to the row. */
class FormLinkColumn extends ButtonColumn {
  protected override get button(): Settings & { xtype: string } {
    const link = Object.fromEntries(passedOn.map((name) => [name, this.get(name)]));
    return { xtype: "vexo-formlink", ...link };
  }
}

registerType("vexo-formlinkcol", FormLinkColumn);

interface ShortcutEvents extends ComponentEvents {
  buttonrender: [button: Component];
  buttonclick: [button: Component];
}

/** Jumps to a part of the form that belongs to the row. */
class ShortcutColumn extends ButtonColumn {
  declare readonly emits: ShortcutEvents;

  protected override get button(): Settings & { xtype: string } {
    return { xtype: "shortcut", icon: this.get("icon") };
  }

  protected override made(button: Component): void {
    button.on("afterrender", () => void this.fire("buttonrender", button));
    button.on("click", () => void this.fire("buttonclick", button));
  }
}

registerType("shortcutcol", ShortcutColumn);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    shortcutcol: typeof ShortcutColumn;
  }
}
