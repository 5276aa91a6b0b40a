import { compareStructural } from "mobx";
import { plainText } from "../../base/text/plainText";
import { searchable } from "../../base/text/searchFor";
import { type Component, createStored, optional, registerType, type Settings, settings } from "../Component";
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
    this.#followBoxes();
  }

  override get isEmpty(): boolean {
    return !this.#boxes.some((box) => box.value);
  }

  /** Other items mean other boxes. The value stays, and checks those that it names. */
  protected override write(name: string, value: unknown): void {
    // A screen may describe the same boxes anew each time it is drawn.
    if (name === "items" && this.isReady && compareStructural(value, this.items)) return;
    super.write(name, value);
    if (name !== "items" || !this.isReady) return;
    for (const box of this.#boxes) box.destroy();
    this.#boxes = this.items.map((item) => this.createBox(item));
    this.#followBoxes();
  }

  #followBoxes(): void {
    for (const box of this.#boxes) {
      box.silently(() => this.showValue(box));
      box.on("change", () => this.boxChanged(box));
    }
  }

  protected createBox(item: Readonly<Settings>): Checkbox {
    const { xtype = "checkbox", ...given } = item;
    return createStored(String(xtype), given, this as Component) as Checkbox;
  }

  /** Takes over that one of the boxes was pressed or set. */
  protected boxChanged(_box: Checkbox): void {
    this.setValue(this.checkedValues());
  }

  protected checkedValues(): unknown {
    return this.#boxes.filter((box) => box.value).map((box) => box.inputValue);
  }

  /** Checks a box when the value names it. One with a data key has a value of its own. */
  protected showValue(box: Checkbox): void {
    const values = this.value as readonly unknown[];
    if (!box.key) box.silently(() => box.setValue(values.includes(box.inputValue)));
  }

  protected override readValue(given: unknown): unknown {
    return Array.isArray(given) ? given : [];
  }

  protected override valueChanged(): void {
    for (const box of this.#boxes) this.showValue(box);
  }
}

/** Several choices of which one holds. Its value is that of the chosen one. */
export class RadioGroup extends CheckboxGroup {
  protected override createBox(item: Readonly<Settings>): Checkbox {
    return super.createBox({ xtype: "radio", ...item });
  }

  /** A text names a button by its label, or by what is stored for it. */
  override paste(text: string): boolean {
    const wanted = searchable(text.trim());
    if (!wanted) return super.paste(text);
    const namesOf = (box: Checkbox) => [box instanceof Radio && box.choice, box.boxLabel].map(plainText);
    const named = this.children.find((box) => namesOf(box).some((name) => searchable(name) === wanted));
    named?.setValue(true);
    return named !== undefined;
  }

  protected override boxChanged(chosen: Checkbox): void {
    if (!chosen.value) return;
    for (const box of this.children) if (box !== chosen) box.setValue(false);
    this.setValue(this.checkedValues());
  }

  protected override checkedValues(): unknown {
    const chosen = this.children.find((box) => box.value);
    return chosen instanceof Radio ? chosen.choice : undefined;
  }

  protected override showValue(box: Checkbox): void {
    const choice = box instanceof Radio ? box.choice : undefined;
    if (choice !== undefined || this.value !== null)
      box.setValue(choice !== undefined && choice === this.value);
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
