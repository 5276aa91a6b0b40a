import { naming } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { invitationLink, type TenantData } from "./invitationLink";
import { validateTenantList } from "./validateTenantList";

export type ExistingTenant = {
  clientId?: string;
  name?: string;
  category?: string;
  disabled?: boolean;
  /** Its people were invited, and none of them has come yet: others can be invited in their place. */
  isAwaited?: boolean;
};

/** Brings organizations into Vexo: one by one, or a pasted table of them as links. */
export const Tenant = {
  async getPartnerList(): Promise<ExistingTenant[]> {
    await Account.ensureLogin();
    return Request.get({ url: "partner/list/", accepts: Array.isArray });
  },

  /** Returns what the server has stored. Sent again after a lost answer, corrected or not, it is one company. */
  create(url: "partner/" | "account/register/", tenant: CreateTenant): Promise<Record<string, unknown>> {
    return Request.post({
      url,
      jsonData: tenant.toStored(),
      once: tenant.key,
      accepts: naming("clientId"),
    });
  },

  validateTenantList,

  /** Nothing goes to the server: an invitation is its link. */
  sendImportInvitations(tenants: readonly TenantData[]): string[] {
    return tenants.map(invitationLink);
  },
};
