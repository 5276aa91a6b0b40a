import { optional, registerType, settings } from "../Component";
import { BaseField } from "./BaseField";
import { ComboBox } from "./ComboBox";
import { valueIn } from "./lists/items";

/** An icon whose tip is the field's value. */
export class InfoField extends settings({ linkKey: optional<string>() }, BaseField) {
  /** The tip, in the user's language where the linked list is translated. Without one, nothing is shown. */
  override get text(): string {
    const text = String(this.value || this.tooltip || "");
    const linked = this.linkedComponent;
    if (!text || !(linked instanceof ComboBox) || !linked.get("translated")) return text;
    const item = linked.allItems.find((one) => startsWith(valueIn(one, "ot"), text));
    return item ? linked.itemText(item) : text;
  }
}

function startsWith(untranslated: unknown, text: string): boolean {
  return typeof untranslated === "string" && untranslated.toLowerCase().startsWith(text.toLowerCase());
}

registerType("infofield", InfoField);

declare module "../components/types" {
  interface ComponentTypes {
    infofield: typeof InfoField;
  }
}
