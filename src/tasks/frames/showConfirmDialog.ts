import { html } from "../../base/text/html";
import { UI } from "../../ui/UI";

export interface Confirmation {
  title: string;
  /** Plain text. */
  content: string;
  /** The labels of the button that goes on, and of the one that leaves everything as it is. */
  primaryAction: string;
  secondaryAction: string;
  isDestructive?: boolean;
}

/** Asks before a record or unsaved work is lost. Returns whether the user goes on; closing the dialog is a no. */
export async function showConfirmDialog(confirmation: Confirmation): Promise<boolean> {
  const { title, content, primaryAction, secondaryAction, isDestructive } = confirmation;
  const { button } = await UI.messageBox({
    title,
    message: html`${content}`,
    buttons: { no: secondaryAction, yes: primaryAction },
    buttonCls: { yes: isDestructive ? "danger" : "primary" },
    losesWork: true,
  });
  return button === "yes";
}
