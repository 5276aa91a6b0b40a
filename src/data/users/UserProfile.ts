import { derived, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { describeUser } from "./describeUser";

/** A user of the company, as all others see them. */
export class UserProfile extends record(
  {
    userId: text(),
    email: text(),
    name: text(),
    title: text(),
    photoUrl: text(),
    userRoleIds: list<string>(),
    /** Markup. */
    description: derived(describeUser),
  },
  { id: "userId", undeclared: "keep" },
) {}
