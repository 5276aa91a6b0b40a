import { array } from "../../base/records/array";
import { present } from "../../base/records/checks";
import { flag, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** Who may see a report: everybody, or some users, roles and dividers. */
export class AccessModel extends record(
  {
    embeddedBiAccessId: text(),
    lastChange: text(),
    /** The report. */
    resourceId: text(undefined, { checks: [present()] }),
    authorizeAll: flag(),
    userIds: array<string>(() => []),
    userRoleIds: array<string>(() => []),
    divs: array<string>(() => []),
    /** The same users may change the report, too. */
    canEdit: flag(),
  },
  { id: "embeddedBiAccessId", update: "all" },
) {
  static storage(): RestStorage<AccessModel> {
    return apiStorage("ebi/access/", {
      // The server wants a name for what has no id yet.
      body: (stored, access) => (access.isNew ? { ...stored, clientId: access.key } : stored),
    });
  }
}
