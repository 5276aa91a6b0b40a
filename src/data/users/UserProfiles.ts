import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { UserProfile } from "./UserProfile";

/** All users of the company. The server lists its partners with them, without a user id. */
export const UserProfiles = new Collection(UserProfile, {
  id: "UserProfiles",
  storage: apiStorage("users/profile/", { reshape: (rows) => rows.filter(({ userId }) => userId) }),
});
