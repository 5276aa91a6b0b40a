import { present } from "../../base/records/checks";
import { flag, list, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { FormExport } from "./FormExport";
import { workflowStorage } from "./TaskBase";

/** Posts a document's data to an address. */
export class Webhook extends record(
  {
    /** The document's id follows the address. */
    appendFormId: flag(false),
    url: text(undefined, { checks: [present()] }),
    /** Shapes the address for OData. */
    entity: text(),
    /** As in "Authorization: Basic …". */
    headers: list<string>(),
    /** User name, password and domain. */
    credentials: list<string>(),
    // The server knows it by either name.
    certThumprint: text(),
    certThumbprint: text(),
  },
  {},
  FormExport,
) {
  static storage(): RestStorage<Webhook> {
    return workflowStorage("task/http/");
  }
}
