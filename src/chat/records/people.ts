import { flag, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** Somebody who can take part in a channel. */
export class User extends record(
  {
    userId: text(""),
    name: text(""),
    imageUrl: text(""),
    tenantId: text(""),
    unknown: flag(false, { readOnly: true }),
  },
  { id: "userId" },
) {}

export class Role extends record(
  { roleId: text(""), name: text(""), tenantId: text(""), unknown: flag(false, { readOnly: true }) },
  { id: "roleId" },
) {}

/** A company whose people the user can chat with; the user's own is one of them. */
export class Partner extends record(
  { tenantId: text(""), tenantName: text(""), canInitiateWith: flag(false) },
  { id: "tenantId" },
) {}
