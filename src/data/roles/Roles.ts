import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { Role } from "./Role";

/** The company's own roles. */
export const Roles = new Collection(Role, {
  id: "Roles",
  storage: apiStorage("account/role/"),
  writesAtOnce: true,
});
