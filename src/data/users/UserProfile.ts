import { derived, flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { nameAndEmail } from "./describeUser";

/** A user of the company, as all others see them. */
export class UserProfile extends record(
  {
    userId: text(),
    email: text(),
    name: text(),
    title: text(),
    photoUrl: text(),
    userRoleIds: list<string>(),
    /** The user's own rights, where the server sends them. */
    canView: flag(),
    canEdit: flag(),
    description: derived(nameAndEmail),
  },
  { id: "userId", undeclared: "keep" },
) {}
