import { type Component, create, optional, registerType, type Settings, settings } from "../Component";
import { BaseField } from "./BaseField";
import { type Checkbox, Radio } from "./Checkbox";

const groupSettings = {
  /** Its boxes, each with the settings of one. */
  items: [] as readonly Readonly<Settings>[],
  /** In how many columns they stand; side by side when not given. */
  columns: optional<number>(),
  /** Fills one column after the other. */
  vertical: false,
};

/** Several boxes with one label. Its value lists what the checked ones stand for. */
export class CheckboxGroup extends settings(groupSettings, BaseField) {
  #boxes: readonly Checkbox[] = [];

  override get children(): readonly Checkbox[] {
    return this.#boxes;
  }

  override init(): void {
    this.#boxes = this.items.map((item) => this.createBox(item));
    if (this.value === undefined) this.set({ value: this.checkedValues() });
    super.init();
    this.showValue();
    for (const box of this.#boxes) box.on("change", () => this.boxChanged(box));
  }

  protected createBox(item: Readonly<Settings>): Checkbox {
    const { xtype = "checkbox", ...given } = item;
    return create(String(xtype), given, this as Component) as Checkbox;
  }

  /** Takes over that one of the boxes was pressed or set. */
  protected boxChanged(_box: Checkbox): void {
    this.setValue(this.checkedValues());
  }

  protected checkedValues(): unknown {
    return this.#boxes.filter((box) => box.value).map((box) => box.inputValue);
  }

  /** Checks the boxes that the value names. */
  protected showValue(): void {
    const values = this.value as readonly unknown[];
    for (const box of this.#boxes)
      if (!box.key) box.silently(() => box.setValue(values.includes(box.inputValue)));
  }

  protected override readValue(given: unknown): unknown {
    return Array.isArray(given) ? given : [];
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, value);
    if (name === "value" && this.isReady) this.showValue();
  }
}

/** Several choices of which one holds. Its value is that of the chosen one. */
export class RadioGroup extends CheckboxGroup {
  protected override createBox(item: Readonly<Settings>): Checkbox {
    return super.createBox({ xtype: "radio", ...item });
  }

  protected override boxChanged(box: Checkbox): void {
    if (box instanceof Radio && box.value) this.setValue(box.choice);
  }

  protected override checkedValues(): unknown {
    const chosen = this.children.find((box) => box.value);
    return chosen instanceof Radio ? chosen.choice : undefined;
  }

  protected override showValue(): void {
    for (const box of this.children)
      if (box instanceof Radio) box.silently(() => box.setValue(Object.is(box.choice, this.value)));
  }

  protected override readValue(given: unknown): unknown {
    return given ?? null;
  }
}

registerType("checkboxgroup", CheckboxGroup);
registerType("radiogroup", RadioGroup);

declare module "../components/types" {
  interface ComponentTypes {
    checkboxgroup: typeof CheckboxGroup;
    radiogroup: typeof RadioGroup;
  }
}
