import { optional, registerType, settings } from "../Component";
import type { Icon } from "../icons";
import { accentColors } from "../theme/accentColors";
import { PickerField } from "./PickerField";

const colorSettings = {
  regex: /^#(?:[\da-f]{3}|[\da-f]{6})$/i,
  regexText: 'This is no color such as "#365AE7".',
  matchFieldWidth: false,
  triggerGlyph: "palette" as Icon,
  /** Six hexadecimal digits each. */
  colors: accentColors as readonly string[],
  /** The one of them that the keyboard is at. */
  highlighted: optional<string>(),
};

/** As many as stand side by side. */
const PER_ROW = 6;

/** A colour, as "#" and hexadecimal digits: picked from the theme's or typed. */
export class ColorField extends settings(colorSettings, PickerField) {
  /** The colour of the palette that the field holds. */
  get picked(): string | undefined {
    const color = String(this.value).replace("#", "").toUpperCase();
    return this.colors.find((one) => one.toUpperCase() === color);
  }

  override expand(): void {
    if (!this.isExpanded) this.highlighted = this.picked;
    super.expand();
  }

  /** The user picks a colour of the palette; others are ignored. */
  pick(color: string): void {
    if (this.isReadOnly || !this.colors.includes(color)) return;
    this.forgetText();
    if (color !== this.picked) this.setValue(`#${color}`);
    this.fire("select", this.value);
    this.collapse();
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    const { colors, highlighted } = this;
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -PER_ROW, ArrowDown: PER_ROW }[event.key];
    if (step)
      this.highlighted = highlighted
        ? (colors[colors.indexOf(highlighted) + step] ?? highlighted)
        : colors[0];
    else if (event.key === "Enter" && highlighted && this.typedText === undefined) this.pick(highlighted);
    else return super.pickerKey(event);
    return false;
  }
}

registerType("vexo-colorfield", ColorField);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-colorfield": typeof ColorField;
  }
}
