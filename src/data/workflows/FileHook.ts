import { present } from "../../base/records/checks";
import { int, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { FormExport } from "./FormExport";
import { workflowStorage } from "./TaskBase";

const required = { checks: [present()] };

/** Puts a document's data onto a file server. */
export class FileHook extends record(
  {
    server: text(undefined, required),
    port: int(22),
    username: text(undefined, required),
    password: text(undefined, required),
    // The server knows it by either name.
    certThumprint: text(),
    certThumbprint: text(),
  },
  {},
  FormExport,
) {
  static storage(): RestStorage<FileHook> {
    return workflowStorage("task/sftp/");
  }
}
