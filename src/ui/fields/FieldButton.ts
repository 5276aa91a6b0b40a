import type { Icon } from "../icons";
import type { BaseField } from "./BaseField";

/** A small button inside a field, at the end of its input. */
export interface FieldButton {
  id: string;
  /** Its icon. */
  glyph: Icon;
  /** Read out to those who don't see the icon. */
  label: string;
  press(field: BaseField): void;
}
