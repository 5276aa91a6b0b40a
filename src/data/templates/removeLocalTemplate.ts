import { FileService } from "../files/FileService";
import type { Template } from "./Template";
import { Templates } from "./Templates";

/** Takes a template off this device, with the files that nothing else here needs. */
export async function removeLocalTemplate(template: Template): Promise<void> {
  await Templates.erase(template);
  await FileService.remove(template.files);
}
