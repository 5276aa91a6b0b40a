import { neededByForms } from "../documents/neededByForms";
import { FileService } from "../files/FileService";
import type { Template } from "./Template";
import { Templates } from "./Templates";

/** What becomes of a template that only documents of this device need. */
export const withdrawn = { published: false, hidden: true, readOnly: true, lockedBy: undefined };

/** Takes templates off this device that the server has no more. Those of documents here stay, hidden, as long as these do. */
export async function dropTemplates(gone: readonly Template[]): Promise<void> {
  const needed = neededByForms();
  for (const template of gone.filter((each) => needed.has(each))) template.set(withdrawn);
  await Promise.all(gone.filter((each) => !needed.has(each)).map(removeLocalTemplate));
}

/** Takes a template off this device, with the files that nothing else here needs. */
export async function removeLocalTemplate(template: Template): Promise<void> {
  await Templates.erase(template);
  await FileService.remove(template.allFiles);
}
