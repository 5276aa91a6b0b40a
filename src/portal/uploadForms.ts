/*
 * Uploads the valid documents among those given, under a progress display, and tells the user if
 * any were left out.
 */
import type { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import type { AnyController } from "../ui/screens";
import { UI } from "../ui/UI";
import { withProgress } from "./lists/withProgress";

/** Sends those of the device's documents that are valid. */
export async function uploadForms(host: AnyController, forms: readonly Form[]): Promise<void> {
  const valid = forms.filter((form) => form.valid);
  if (valid.length < forms.length) UI.ghostMsg("Cannot upload invalid documents.");
  if (!valid.length) return;
  // One document that FormsRemote lacks is enough to set this. It is set before the upload and
  // isn't taken back here if that fails.
  if (valid.some(({ formId }) => !FormsRemote.find(formId))) host.setInherited("refreshRemoteForms", true);
  await withProgress(host, (progress) => FormService.upload(valid, progress));
}
