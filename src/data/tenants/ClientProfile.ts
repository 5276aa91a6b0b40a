/*
 * Defines a record known by its read-only clientId, with a flag for each part that can be switched
 * on, and ties it to the account endpoint.
 */
import { flag, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** The user's own company, and which parts of Vexo it uses. */
export class ClientProfile extends record(
  {
    clientId: text(undefined, { readOnly: true }),
    name: text(),
    country: text(),
    enableChat: flag(),
    enableVideoCall: flag(),
    enableDataViews: flag(),
    enableExcelTemplates: flag(),
    enableKryl: flag(),
    enableTaskManagement: flag(),
    enableTemplates: flag(),
    enableWatchlist: flag(),
  },
  { id: "clientId" },
) {
  /**
   * The id is kept out of the path, so the address is the same whichever company is asked for.
   */
  static storage(): RestStorage<ClientProfile> {
    return apiStorage("account/", { idInPath: false });
  }
}
