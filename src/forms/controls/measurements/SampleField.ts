import { plainNumber } from "../../../base/numbers/numberFormat";
import { askForNumber } from "../../../base/numbers/TableMarks";
import { NOT_DETECTED } from "../../../base/templates/controlTypes";
import { optional, registerType, settings } from "../../../ui/Component";
import { ComboBox } from "../../../ui/fields/ComboBox";
import type { ListItem } from "../../../ui/fields/lists/items";
import { NO_RESULT, readSample } from "./readSample";

const sampleSettings = {
  items: [
    { t: "ND", v: NOT_DETECTED },
    { t: "No Test", v: null },
  ] as readonly ListItem[],
  valueField: "v" as string | undefined,
  /** A number is typed: only an arrow leads to the list. */
  inputMode: "decimal" as "decimal" | undefined,
  autoSelect: false,
  openOnFocus: false,
  /** Called once something of the list is chosen. */
  afterPick: optional<() => void>(),
};

/** What was found in a sample: a number, or one of the two other outcomes. */
class SampleField extends settings(sampleSettings, ComboBox) {
  override pick(item: ListItem): void {
    super.pick(item);
    this.afterPick?.();
  }

  override textOf(value: unknown): string {
    return typeof value === "number" && value !== NOT_DETECTED ? plainNumber(value) : super.textOf(value);
  }

  override get takesNames(): boolean {
    return false;
  }

  protected override rawToValue(text: string): unknown {
    return readSample(text) ?? null;
  }

  protected override textError(text: string): string | undefined {
    return readSample(text) === undefined ? NO_RESULT + askForNumber(text) : undefined;
  }

  /** After a number, the arrow goes on to the next cell. */
  protected override get opensByKey(): boolean {
    return !this.isTypedIn;
  }

  /** A list that opened by itself would cover the rows whose results come next. */
  protected override get opensWithKeyboard(): boolean {
    return false;
  }
}

registerType("vexo-samplefield", SampleField);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    "vexo-samplefield": typeof SampleField;
  }
}
