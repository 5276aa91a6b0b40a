import { Account } from "../../core/session/Account";
import { FileIO } from "../files/FileIO";
import { removeLocalTemplate } from "./removeLocalTemplate";
import type { Template } from "./Template";
import { TemplateIO } from "./TemplateIO";
import { Templates } from "./Templates";

/**
 * Sends a template with its files, takes over what the server made of it, and frees it for other designers. What is
 * edited meanwhile stays, still to be sent.
 */
export async function uploadTemplate(template: Template): Promise<void> {
  template.updateProperties();
  await Account.ensureLogin();
  await FileIO.upload(template);

  const content = template.getData();
  const before = JSON.stringify(content);
  const sent = new TemplateIO(template.phantom ? { ...content, templateId: undefined } : content);
  await sent.send(template.id);
  const { templateId, lastChange } = sent;
  const isEdited = JSON.stringify(template.getData()) !== before;
  template.set({
    ...(isEdited ? { templateId, lastChange } : { ...sent.getData(), dirty: false }),
    lockedBy: undefined,
    phantom: false,
  });
  // After a lost answer, a synchronization may have brought the same template.
  const twin = Templates.records.find((other) => other !== template && other.templateId === templateId);
  if (twin && !twin.dirty) await removeLocalTemplate(twin);
}
