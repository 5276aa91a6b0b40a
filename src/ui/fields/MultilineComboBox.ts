import { registerType, settings } from "../Component";
import { ComboBox } from "./ComboBox";
import { growing } from "./TextArea";

/** Picks from a list whose items have long texts, shown on several lines. */
class MultilineComboBox extends settings(growing, ComboBox) {}

registerType("multilinecombo", MultilineComboBox);

declare module "../components/types" {
  interface ComponentTypes {
    multilinecombo: typeof MultilineComboBox;
  }
}
