import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { BasicPartnerProfile } from "./BasicPartnerProfile";

/** The companies that the user's own works with. */
export const Partners = new Collection(BasicPartnerProfile, {
  id: "Partners",
  storage: apiStorage("account/link/"),
  sort: [{ by: "shortName" }],
});
