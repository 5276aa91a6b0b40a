import { registerType, settings } from "../Component";
import { ComboBox } from "./ComboBox";
import { growing } from "./TextArea";

/** Picks from a list whose items form a tree. */
class TreeCombo extends settings({ isTreeCombo: true }, ComboBox) {}

/** The same with a text of several lines. */
class MultilineTreeCombo extends settings(growing, TreeCombo) {}

registerType("vexo-treecombo", TreeCombo);
registerType("vexo-multilinetreecombo", MultilineTreeCombo);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-treecombo": typeof TreeCombo;
    "vexo-multilinetreecombo": typeof MultilineTreeCombo;
  }
}
