import { registerType, settings } from "../../../ui/Component";
import { FormButton } from "./FormButton";

const attachmentSettings = {
  /** How many files the document itself has under the button's key. */
  inputCount: 0,
  /** The document's files and the template's own. */
  attachments: [] as readonly { readonly name?: string }[],
  /** False: the document needs at least one file here. */
  allowBlank: true,
  isInvalid: false,
};

const LONGEST_NAME = 38;

/** Shows how many files are attached under its key, and opens them. */
export class AttachmentButton extends settings(attachmentSettings, FormButton) {
  override get label(): string {
    return this.text || String(this.get("label") || this.kind.label);
  }

  override get tip(): string | undefined {
    return this.attachments.map(({ name = "" }) => shorten(name)).join("\n") || super.tip;
  }

  validate(): boolean {
    const isInvalid = !this.allowBlank && this.inputCount === 0;
    if (isInvalid !== this.isInvalid) {
      this.isInvalid = isInvalid;
      this.fire("validitychange", !isInvalid);
    }
    return !isInvalid;
  }
}

function shorten(name: string): string {
  return name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME - 3)}...` : name;
}

registerType("attachmentbutton", AttachmentButton);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    attachmentbutton: typeof AttachmentButton;
  }
}
