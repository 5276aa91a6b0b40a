import { naming } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { invitationLink, type TenantData } from "./invitationLink";
import { validateTenantList } from "./validateTenantList";

export type ExistingTenant = { clientId?: string; name?: string };

/** Brings organizations into Vexo: one by one, or a pasted table of them as links. */
export const Tenant = {
  async getPartnerList(): Promise<ExistingTenant[]> {
    await Account.ensureLogin();
    return Request.get({ url: "partner/list/", accepts: Array.isArray });
  },

  /** Returns what the server has stored. Sent again unchanged, after a lost answer, it is stored once. */
  create(url: "partner/" | "account/register/", tenant: CreateTenant): Promise<Record<string, unknown>> {
    const jsonData = tenant.toStored();
    const once = `${tenant.key} ${JSON.stringify(jsonData)}`;
    return Request.post({ url, jsonData, once, accepts: naming("clientId") });
  },

  validateTenantList,

  /** Nothing goes to the server: an invitation is its link. */
  sendImportInvitations(tenants: readonly TenantData[]): string[] {
    return tenants.map(invitationLink);
  },
};
