import { registerType, settings } from "../Component";
import { Checkbox } from "./Checkbox";

/** A check box with a third look: neither on nor off, whatever its value. */
export class TriCheckbox extends settings({ indeterminate: false }, Checkbox) {}

registerType("tricheckbox", TriCheckbox);

declare module "../components/types" {
  interface ComponentTypes {
    tricheckbox: typeof TriCheckbox;
  }
}
