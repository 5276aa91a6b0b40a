import type { AttachmentEntry } from "../../../data/documents/AttachmentEntry";
import type { Component } from "../../../ui/Component";
import { isValid } from "../controls";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

/** Shows on a button how many files are attached under its key, and which. */
export function prepareAttachmentButton(form: OpenForm, button: Component): void {
  const { dataKey } = button;
  if (!dataKey) return;
  const isFiledHere = ({ keys }: AttachmentEntry) => keys?.includes(dataKey);
  const own = form.document.attachments.filter((each) => isFiledHere(each) && !each.deletedAt);
  const attachments = [...own, ...form.template.attachments.filter(isFiledHere)];
  button.set({ inputCount: own.length, attachments });
  if (attachments.length === 0) hideEmpty(form, button);
  if (form.mode !== "enabled") return;
  if (button.isReady) isValid(button);
  else button.silently(() => isValid(button)); // its page isn't whole yet
}
