/*
 * Gives each row an attachment button and keeps the row's cell in step with the count that the
 * button holds.
 */
import { reaction } from "mobx";
import { type Component, registerType, type Settings } from "../../../../ui/Component";
import type { TableRow } from "../TableRow";
import { ButtonColumn } from "./ButtonColumn";

/** Files attached to single cells. A cell holds how many there are. */
class AttachmentColumn extends ButtonColumn {
  override read(row: TableRow): unknown {
    // Asks the button, not the row, and so makes the button if there is none yet. A count of 3
    // reads as 3, but 0 or a missing count as null.
    return Number(this.buttonFor(row).get("inputCount")) || null;
  }

  protected override get button(): Settings & { xtype: string } {
    const { key, allowBlank, text: label } = this;
    return { ...this.editor, xtype: "attachmentbutton", key, allowBlank, label };
  }

  protected override made(button: Component, row: TableRow): void {
    // Runs only when the count changes later, not for the one found at the start, and ends with
    // the button.
    reaction(
      () => button.get("inputCount"),
      (count) => row.set({ [this.dataIndex]: count || null }, "edit"),
      { signal: button.ended },
    );
  }
}

registerType("vexo-attachmentcol", AttachmentColumn);
