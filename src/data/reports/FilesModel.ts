import { flag, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A file that reports are made of. */
export class FilesModel extends record(
  {
    fileId: text(),
    fileName: text(),
    /** Uploaded or replaced since the window with the files was opened. */
    isFresh: flag(false, { readOnly: true }),
  },
  { id: "fileId" },
) {
  static storage(): RestStorage<FilesModel> {
    return apiStorage("ebi/file/meta/");
  }
}
