import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import { AttachmentButton } from "../../controls/buttons/AttachmentButton";
import { prepareAttachmentButton } from "../hooks/prepareFiles";
import type { OpenForm } from "../OpenForm";

const shownFor = new WeakSet<OpenForm>();

/** Opens the attachments of a button's key, or without a button those of the whole document. */
export async function showAttachments(form: OpenForm, button?: Component): Promise<void> {
  const { mode, document, template, panel, changes } = form;
  const isDesignMode = mode === "design";
  // The designer opens the template's own attachments, which belong to no row.
  if (!panel || (isDesignMode && (button?.keyPath || shownFor.has(form)))) return;
  if (template.phantom) {
    UI.ghostMsg("Upload new template first.");
    return;
  }

  shownFor.add(form);
  await panel.open("vexo-attachments", {
    form: document,
    template,
    key: button?.dataKey,
    readOnly: !isDesignMode && (button?.isReadOnly ?? false),
    isFormEditingMode: mode === "enabled",
    isDesignMode,
    passToChildren: Boolean(button?.get("passToChildren")),
    passToPartners: Boolean(button?.get("passToPartners")),
    onChanged(keys) {
      if (!form.isReadOnly) changes.during(() => keys.forEach((key) => void changes.note(key)));
    },
  });
  shownFor.delete(form);
  for (const each of form.componentsOf(AttachmentButton)) prepareAttachmentButton(form, each);
}
