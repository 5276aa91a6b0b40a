import { present } from "../../base/records/checks";
import { derived, flag, list, text, value } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { describeUser } from "./describeUser";

/** A user, as administrators and the users themselves change them. */
export class ManageUser extends record(
  {
    userId: text(),
    /** Deleted, but still known. */
    del: flag(),
    /** The dividers that the user is restricted to; none when empty. */
    divs: list<string>(),
    userName: text(),
    name: text(undefined, { checks: [present()] }),
    email: text(undefined, { checks: [present()] }),
    /** Markup. */
    description: derived(describeUser),
    title: text(),
    /** Signs in with a Microsoft account. */
    usesAD: flag(),
    /** What the user may administrate: "UserAdmin", "TemplateDesign" and the like. */
    roles: list<string>(),
    /** The company's own roles. The highest rights of all of them apply, */
    userRoleIds: list<string>(),
    /** unless the user has rights of their own. */
    view: text(),
    create: text(),
    edit: text(),
    delete: text(),
    permit: text(),
    lastLogin: text(),
    updatedAt: text(),
    photoUrl: text(),
    country: text(),
    locale: text(),
    decimalSeparator: text("."),
    thousandSeparator: text(","),
    /** Minutes until an unread notification is sent as an e-mail; null for never. */
    notificationReminderDelay: value<number | null>(),
    enableCodeScan: flag(),
    saveToPhotoAlbum: flag(),
    /** Gets the notifications that nobody else is meant to get. */
    defaultNotify: flag(),
    isReadOnly: flag(),
  },
  { id: "userId" },
) {
  static storage(): RestStorage<ManageUser> {
    return apiStorage("users/");
  }
}
