import { registerType, settings } from "../Component";
import { accentColours } from "../theme/accentColours";
import { PickerField } from "./PickerField";

const colorSettings = {
  regex: /^#(?:[\da-f]{3}|[\da-f]{6})$/i,
  regexText: 'This is no colour such as "#365AE7".',
  matchFieldWidth: false,
  triggerGlyph: 0xf53f,
  /** Six hexadecimal digits each. */
  colors: accentColours as readonly string[],
};

/** A colour, as "#" and hexadecimal digits: picked from the theme's or typed. */
export class ColorField extends settings(colorSettings, PickerField) {
  /** The colour of the palette that the field holds. */
  get picked(): string | undefined {
    const colour = String(this.value).replace("#", "").toUpperCase();
    return this.colors.find((one) => one.toUpperCase() === colour);
  }

  /** The user picks a colour of the palette; others are ignored. */
  pick(color: string): void {
    if (this.isReadOnly || !this.colors.includes(color)) return;
    this.forgetText();
    this.setValue(`#${color}`);
    this.fire("select", this, this.value);
    this.collapse();
  }
}

registerType("vexo-colorfield", ColorField);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-colorfield": typeof ColorField;
  }
}
