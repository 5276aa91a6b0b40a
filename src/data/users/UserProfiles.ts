import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { UserProfile } from "./UserProfile";

/** All users of the company. */
export const UserProfiles = new Collection(UserProfile, {
  id: "UserProfiles",
  storage: apiStorage("users/profile/"),
});
