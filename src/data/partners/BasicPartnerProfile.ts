import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A company that the user's own works with. */
export class BasicPartnerProfile extends record(
  { clientId: text(), shortName: text() },
  { id: "clientId" },
) {}
