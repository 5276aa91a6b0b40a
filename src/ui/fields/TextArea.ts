import { registerType, settings } from "../Component";
import { TextField } from "./TextField";

/** How an input of several lines takes its height: by default it grows with its text. */
export const growing = {
  multiline: true,
  grow: true,
  /** In pixels. */
  growMin: 32,
  growMax: 99_999,
  /** Text that counts when the height is found. */
  growAppend: "",
  preventScrollbars: true,
};

/** Text of several lines. */
class TextArea extends settings(growing, TextField) {
  /** Whoever is brought here goes on writing. */
  override focus(): void {
    super.focus();
    const input = this.inputElement;
    if (!this.selectOnFocus) input?.setSelectionRange(input.value.length, input.value.length);
  }
}

registerType("textarea", TextArea);

declare module "../components/types" {
  interface ComponentTypes {
    textarea: typeof TextArea;
  }
}
