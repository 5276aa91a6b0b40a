import { viewState } from "../../base/page/viewState";
import { nameOfButton } from "../../base/templates/radioButtons";
import { readFlag } from "../../base/values/readFlag";
import { valueOfType } from "../../base/values/valueOfType";
import { optional, registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

const checkSettings = {
  /** Whether the box starts checked, when no value is given. */
  checked: optional<boolean>(),
  boxLabel: optional<string>(),
  /** What a group holds for this box while it is checked. */
  inputValue: true as unknown,
  /** The readable name of the box's data key. */
  keyName: optional<string>(),
  /** Under this id, the device remembers whether it was checked. */
  stateId: optional<string>(),
  checkChangeBuffer: 0,
};

/** A box to check. Its value is true or false. */
export class Checkbox extends settings(checkSettings, BaseField) {
  override init(): void {
    const saved = this.stateId ? viewState.load<{ checked?: boolean }>(this.stateId)?.checked : undefined;
    if (saved !== undefined) this.set({ value: saved });
    else if (this.value === undefined) this.set({ value: this.checked });
    super.init();
    if (this.stateId)
      this.on("change", () => viewState.save(this.stateId as string, { checked: this.value }));
  }

  /** The user presses the box. */
  toggle(): void {
    if (!this.isReadOnly && !this.isDisabled) this.setValue(!this.value);
  }

  override get isEmpty(): boolean {
    return !this.value;
  }

  /** "No" takes the tick away, as an empty text does. */
  override paste(text: string): boolean {
    const isTicked = text.trim() ? readFlag(text) : false;
    if (isTicked !== undefined) this.setValue(isTicked);
    return isTicked !== undefined;
  }

  protected override readValue(given: unknown): unknown {
    return Boolean(valueOfType(given, "boolean"));
  }
}

/** A check box with a third look: neither on nor off, whatever its value. */
export class TriCheckbox extends settings({ indeterminate: false }, Checkbox) {}

/** One choice of a radio group. */
export class Radio extends Checkbox {
  /** What the group holds while this one is chosen; nothing where the template gives it no name. */
  get choice(): unknown {
    return nameOfButton(this);
  }

  override toggle(): void {
    if (!this.value) super.toggle();
  }

  /** The group has the focus for all of them. Chromium's Tab stops at every button when the focused one is drawn anew. */
  override enter(): void {}
}

registerType("checkbox", Checkbox);
registerType("tricheckbox", TriCheckbox);
registerType("radio", Radio);

declare module "../components/types" {
  interface ComponentTypes {
    checkbox: typeof Checkbox;
    tricheckbox: typeof TriCheckbox;
    radio: typeof Radio;
  }
}
