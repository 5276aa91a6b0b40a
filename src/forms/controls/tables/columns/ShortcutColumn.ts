import { type Component, registerType, type Settings } from "../../../../ui/Component";
import { ButtonColumn } from "./ButtonColumn";

/** Jumps to a part of the form that belongs to the row. Events: buttonrender, buttonclick (column, button). */
class ShortcutColumn extends ButtonColumn {
  protected override get button(): Settings & { xtype: string } {
    return { xtype: "shortcut", icon: this.get("icon") };
  }

  protected override made(button: Component): void {
    button.on("afterrender", () => void this.fire("buttonrender", this, button));
    button.on("click", () => void this.fire("buttonclick", this, button));
  }
}

registerType("shortcutcol", ShortcutColumn);
