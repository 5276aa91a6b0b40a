import { present } from "../../base/records/checks";
import { flag, list, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { Config } from "../../core/settings/Config";
import { apiStorage } from "../apiStorage";

const OWN_GROUPS = "formGroups/currentUser/manage/";
const ALL_GROUPS = "formGroups/";

/** A group of documents, as those see it who set it up. */
export class ManageFormGroup extends record(
  {
    formGroupId: text(undefined, { readOnly: true }),
    name: text(undefined, { checks: [present()] }),
    description: text(),
    /** All users may use it; otherwise these users, and those with one of these roles. */
    isPublic: flag(false),
    /** Only administrators may change it. */
    isManagedByAdmin: flag(false),
    /** The templates whose documents it takes; all when empty. */
    templateIds: list<string>(),
    userIds: list<string>(),
    userRoleIds: list<string>(),
    createdByUserId: text(),
  },
  { id: "formGroupId" },
) {
  /** The user's own groups. */
  static storage(): RestStorage<ManageFormGroup> {
    return apiStorage(OWN_GROUPS);
  }

  /** Lets a storage serve the groups of all users, for administrators, or the user's own again. */
  static toggleUrl(storage: RestStorage<ManageFormGroup>, all: boolean): void {
    storage.url = Config.apiUrl + (all ? ALL_GROUPS : OWN_GROUPS);
  }
}
