import { list } from "../../base/records/fields";

/** Who gets something: kinds of users, users with one of these roles, and these users. */
export const recipients = {
  recipients: list<string | number>(),
  userRoleIds: list<string>(),
  userIds: list<string>(),
};
