import { settings } from "../Component";
import type { Icon } from "../icons";
import type { FieldEvents } from "./BaseField";
import { isMobile } from "./device";
import type { FieldButton } from "./FieldButton";
import { TextField } from "./TextField";

const pickerSettings = {
  /** The picker's corner and the input's, as in "tl-bl?": with a question mark it stays on the page. */
  pickerAlign: "tl-bl?",
  /** The picker is at least as wide as the input. */
  matchFieldWidth: true,
  hideTrigger: false,
  triggerGlyph: "caret-down" as Icon,
  /** Opens as soon as the field gets the focus. */
  openOnFocus: false,
  isExpanded: false,
};

export interface PickerEvents extends FieldEvents {
  expand: [];
  collapse: [];
}

/** A text field from which something opens to pick the value. The focus stays in the field. */
export class PickerField extends settings(pickerSettings, TextField) {
  declare readonly emits: PickerEvents;

  expand(): void {
    if (!this.canExpand) return;
    this.isExpanded = true;
    this.fire("expand");
  }

  collapse(): void {
    if (!this.isExpanded) return;
    this.isExpanded = false;
    this.fire("collapse");
  }

  /** Whether the user has chosen from what is open, or gone through it. */
  get isPickerUsed(): boolean {
    return true;
  }

  /** Opens or closes the picker, as its button does. */
  onTriggerClick(): void {
    const { isExpanded } = this;
    this.focus(); // can open it
    if (isExpanded) this.collapse();
    else this.expand();
  }

  override enter(): void {
    super.enter();
    if (this.openOnFocus) this.expand();
  }

  override retype(text: string): void {
    super.retype(text);
    this.collapse();
  }

  override leave(): void {
    this.collapse();
    super.leave();
  }

  override destroy(): void {
    this.collapse();
    super.destroy();
  }

  override keyDown(event: KeyboardEvent): boolean {
    if (!super.keyDown(event)) return false;
    const { key, altKey } = event;
    if (this.isExpanded)
      return altKey && key === "ArrowUp" ? this.#done(() => this.collapse()) : this.pickerKey(event);
    const isSearch = this.isSearchKey(event);
    const opens = (key === "ArrowDown" && this.opensByKey) || (key === " " && !this.editable) || isSearch;
    if (!opens || !this.canExpand) return true;
    this.expand();
    return isSearch && this.pickerKey(event);
  }

  /** Where nothing can be typed, characters look for what they begin. */
  protected isSearchKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
    return !this.editable && key.length === 1 && key !== " " && !ctrlKey && !metaKey;
  }

  override get buttons(): readonly FieldButton[] {
    if (this.hideTrigger || this.isReadOnly) return super.buttons;
    return [...super.buttons, ...this.triggers];
  }

  /** A phone's keyboard covers half of the page: what opens needs the other half. */
  protected makeRoom(): void {
    if (isMobile && this.editable) this.element?.scrollIntoView({ block: "start" });
  }

  protected get canExpand(): boolean {
    return !this.isExpanded && !this.isReadOnly && !this.isDisabled;
  }

  /** The arrow down opens the picker. Once something is typed or deleted in a table's cell, it goes on to the next one. */
  protected get opensByKey(): boolean {
    return !this.isTypedIn || this.get("column") === undefined;
  }

  /** The buttons that lead to what can be picked. */
  protected get triggers(): readonly FieldButton[] {
    return [{ ...trigger, glyph: this.triggerGlyph }];
  }

  protected override get isPicking(): boolean {
    return this.isExpanded;
  }

  /** A key is pressed while the picker is open. False: it has done its work. */
  protected pickerKey({ key }: KeyboardEvent): boolean {
    return key === "Escape" ? this.#done(() => this.collapse()) : true;
  }

  #done(work: () => void): false {
    work();
    return false;
  }
}

const trigger: Omit<FieldButton, "glyph"> = {
  id: "picker",
  label: "Open",
  press: (field) => (field as PickerField).onTriggerClick(),
};
