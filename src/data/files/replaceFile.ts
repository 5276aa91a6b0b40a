import { timestamp } from "../../base/dates/times";
import type { FileRef } from "./FileRef";
import { FileService } from "./FileService";
import { releaseFiles } from "./releaseFiles";

/** Lets a component's reference name a file that was just stored, in the place of the one before. */
export function replaceFile(
  files: FileRef[],
  key: string,
  property: NonNullable<FileRef["property"]>,
  storeId: string,
): FileRef {
  const file = FileService.getRef(files, key, property, true);
  releaseFiles([file]);
  return Object.assign(file, { fileId: null, url: undefined, storeId, timestamp: timestamp() });
}
