import { templateFilesOf } from "../../base/templates/formerSettings";
import type { FileRef } from "../files/FileRef";
import { findTemplate } from "../templates/findTemplate";
import type { ServerForm } from "./ServerForm";

/** All files that a document shows: also its template's, such as a picture to draw on that has been replaced since. */
export function shownFilesOf(document: ServerForm): FileRef[] {
  const template = findTemplate(document.templateId);
  const ofTemplate = template ? templateFilesOf(document, template) : [];
  return [...(document.files ?? []), ...ofTemplate];
}
