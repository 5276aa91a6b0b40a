import { registerType, settings } from "../../../ui/Component";
import { type ButtonEvents, FormButton } from "./FormButton";

const colorSettings = {
  color: "#000000",
  /** What can be chosen, as hexadecimal digits. */
  colors: ["FFFFFF", "FE0600", "FF7F00", "FFD301", "28EF28", "027BFF", "7401E1", "FFFF00", "000000"],
  isOpen: false,
};

interface ColorEvents extends ButtonEvents {
  /** As "#" and six hexadecimal digits. */
  select: [color: string];
}

/** Chooses a colour. */
export class ColorButton extends settings(colorSettings, FormButton) {
  declare readonly emits: ColorEvents;

  /** The entry of the palette that is chosen now, if any is. */
  get chosen(): string | undefined {
    return this.colors.find((color) => `#${color}` === this.color.toUpperCase());
  }

  override press(): void {
    if (!this.isInert) this.isOpen = !this.isOpen;
  }

  choose(digits: string): void {
    this.set({ color: `#${digits}`, isOpen: false });
    this.fire("select", this.color);
  }
}

registerType("vexo-colorbutton", ColorButton);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    "vexo-colorbutton": typeof ColorButton;
  }
}
