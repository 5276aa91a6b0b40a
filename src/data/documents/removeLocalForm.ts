import { FileService } from "../files/FileService";
import type { Form } from "./Form";
import { Forms } from "./Forms";

/** Takes a document off this device, with the files that nothing else here needs. */
export async function removeLocalForm(form: Form): Promise<void> {
  await Forms.erase(form);
  await FileService.remove(form.files);
}
