import { FileService } from "../files/FileService";
import type { Form } from "./Form";
import { Forms } from "./Forms";
import { isShownElsewhere } from "./followOtherTabs";

/** Takes a document off this device, with the files that nothing else here needs. */
export async function removeLocalForm(form: Form): Promise<void> {
  await Forms.erase(form);
  // Another tab may go on with the document: it can't fetch the files that the server has never had.
  const isShown = await isShownElsewhere(form);
  await FileService.remove(isShown ? form.files.filter(({ fileId }) => fileId) : form.files);
}
