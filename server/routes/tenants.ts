import { Type } from "typebox";
import { awaitedPartners } from "../admin/awaitedPartners.ts";
import { countryCode, countryName } from "../admin/countries.ts";
import { newTenant, registerAccount, tenantMembers } from "../admin/createTenant.ts";
import { replaceAwaited } from "../admin/replaceAwaited.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, moment, some, takes, text } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Item } from "../records/Item.ts";
import type { Features, Tenant } from "../records/records.ts";
import { updateAllCopies } from "../templates/handedOn.ts";

/** Switches of the account window and the features that they stand for. */
const switches: Record<string, keyof Features> = {
  enableChat: "chat",
  enableVideoCall: "videoCall",
  enableDataViews: "dataViews",
  enableExcelTemplates: "excelTemplates",
  enableKryl: "kryl",
  enableTaskManagement: "taskManagement",
  enableTemplates: "templates",
  enableWatchlist: "watchlist",
};

const sentAccount = some({
  ...Object.fromEntries(Object.keys(switches).map((name) => [name, flag])),
  name: text,
  country: text,
});

const sentClient = some({
  ...tenantMembers,
  disabled: flag,
  isStandaloneCustomer: flag,
  billingStart: moment,
  billingPeriodMonths: Type.Integer({ minimum: 1 }),
  partnerBillingBlockSize: Type.Integer({ minimum: 1 }),
  billedReadWriteUsers: Type.Number({ minimum: 0 }),
  billedReadOnlyUsers: Type.Number({ minimum: 0 }),
  fixedPayment: flag,
});

const noUsers = { readWriteUserCount: 0, readOnlyUserCount: 0 };

/** A company's own account, and all accounts for the people who serve them. */
export function tenantRoutes(app: Api, server: Server): void {
  const { store } = server;

  app.get("/account", async ({ caller }) => accountOf(caller.tenant));

  app.put("/account", takes(sentAccount), async ({ caller, body }) => {
    caller.mustHave();
    const sent = withoutLocalFlags(onTopOf(accountOf(caller.tenant), body));
    const features = { ...caller.tenant.features };
    for (const [name, feature] of Object.entries(switches)) {
      if (typeof sent[name] !== "boolean" || sent[name] === features[feature]) continue;
      caller.mustServe();
      features[feature] = sent[name];
    }
    return accountOf(
      store.tenants.change(caller.tenant, { ...nameAndCountry(caller.tenant, sent), features }),
    );
  });

  app.get("/admin/client", asks({ detailed: flag }), async ({ caller, query }) => {
    caller.mustServe();
    const tenants = store.tenants.all();
    const awaited = awaitedPartners(store);
    const listed = (tenant: Tenant) => ({ ...clientOf(tenant), isAwaited: awaited.has(tenant.tenantId) });
    if (!query.detailed) return tenants.map(listed);
    const counts = userCounts();
    return tenants.map((tenant) => ({
      ...listed(tenant),
      ...withBilling(tenant),
      ...(counts.get(tenant.tenantId) ?? noUsers),
    }));
  });

  for (const path of ["/admin/client", "/account/register"])
    app.post(path, takes(newTenant), async (request) => {
      const { caller, body } = request;
      caller.mustServe();
      const origin = body.originTenantId ? find(body.originTenantId) : undefined;
      if (origin && body.existingTenantId)
        await replaceAwaited(server, caller, origin, find(body.existingTenantId));
      return clientOf(await registerAccount(server, request, body, origin));
    });

  app.put("/admin/client/:clientId", takes(sentClient), async ({ caller, body, params }) => {
    caller.mustServe();
    const tenant = find(params.clientId);
    const sent = onTopOf(clientOf(tenant), body);
    const { clientId, tenantId, features, dividers, ...members } = withoutLocalFlags(sent);
    const { category, formerCategories = [] } = tenant;
    const earlier = [category ?? "", ...formerCategories].filter((each) => each !== members.category);
    const changed = store.tenants.change(tenant, {
      ...members,
      ...nameAndCountry(tenant, sent),
      formerCategories: [...new Set(earlier)],
    });
    updateAllCopies(store);
    return withBilling(changed);
  });

  /** The account is closed, not erased: its partners still hold documents of it. */
  app.delete("/admin/client/:clientId", async ({ caller, params }) => {
    caller.mustServe();
    store.tenants.change(find(params.clientId), { disabled: true });
    return {};
  });

  function find(tenantId: string): Tenant {
    const tenant = store.tenants.get(tenantId);
    if (!tenant) throw new Refusal(404, "This account doesn't exist any more.");
    return tenant;
  }

  function userCounts(): Map<string, typeof noUsers> {
    const counts = new Map<string, typeof noUsers>();
    for (const { tenantId, isReadOnly } of store.users.where((user) => !user.del)) {
      const count = counts.get(tenantId) ?? { ...noUsers };
      count[isReadOnly ? "readOnlyUserCount" : "readWriteUserCount"] += 1;
      counts.set(tenantId, count);
    }
    return counts;
  }
}

function nameAndCountry(tenant: Tenant, sent: { name?: string; country?: string }) {
  const { name = tenant.name, country } = { country: tenant.country, ...sent };
  if (!name.trim()) throw new Refusal(400, "A company needs a name.");
  return { name: name.trim(), country: countryCode(country) };
}

function clientOf({ tenantId, features, dividers, country, formerCategories, ...tenant }: Tenant): Item {
  return { ...tenant, clientId: tenantId, country: countryName(country) };
}

function withBilling(tenant: Tenant): Item {
  return { ...clientOf(tenant), unbilled: !tenant.billingStart };
}

function accountOf({ tenantId, name, country, features }: Tenant): Item {
  const states = Object.entries(switches).map(([name, feature]) => [name, features[feature]]);
  return { clientId: tenantId, name, country, ...Object.fromEntries(states) };
}
