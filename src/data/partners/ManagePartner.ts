import { date, derived, flag, list, number, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { universaldate } from "../../base/records/universaldate";
import { apiStorage } from "../apiStorage";

interface Collaboration {
  disabled?: boolean;
  connectionDisabled?: boolean;
}

/** A company in the tree of partners and their partners, with what the user's own company notes of it. */
export class ManagePartner extends record(
  {
    clientId: text(),
    connectedAt: date(),
    firstUploadAt: date(),
    billingStart: universaldate(),
    name: text(),
    shortName: text(),
    /** The number that it has in the user's own systems. */
    codeName: text(),
    labels: list<string>(),
    tier: number(),
    country: text(),
    category: text(),
    /** Supplier codes, places and the like: what bears one of them goes to the partner by itself. */
    defaultTemplateMatches: list<string>(),
    chatPermission: text(),
    disabled: flag(),
    /** The collaboration has been stopped. */
    connectionDisabled: flag(),
    leaf: flag(),
    active: derived(({ disabled, connectionDisabled }: Collaboration) => !disabled && !connectionDisabled),
  },
  { id: "clientId" },
) {
  /** What the company notes of its partners, one by one. */
  static notes(): RestStorage<ManagePartner> {
    return apiStorage("partner/");
  }

  static storage(): RestStorage<ManagePartner> {
    return apiStorage("partner/tree/", { root: "children", idInPath: false, timeout: 230_000 });
  }
}
