import type { FormContent } from "../records/FormContent.ts";
import { mixedMarkers } from "./locationOf.ts";

/** The content without the values, files and places under some keys. */
export function without(content: FormContent, isTaken: (key: string) => boolean): FormContent {
  return {
    ...content,
    data: content.data.filter(({ k }) => !isTaken(k)),
    files: content.files.filter(({ key }) => !isTaken(key)),
    locationMarkers: mixedMarkers(content, {}, isTaken),
  };
}
