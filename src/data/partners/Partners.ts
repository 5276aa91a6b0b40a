import { Collection } from "../../base/records/Collection";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A company that the user's own works with. */
class BasicPartnerProfile extends record({ clientId: text(), shortName: text() }, { id: "clientId" }) {}

/** The companies that the user's own works with. */
export const Partners = new Collection(BasicPartnerProfile, {
  id: "Partners",
  storage: apiStorage("account/link/"),
  sort: [{ by: "shortName" }],
});
