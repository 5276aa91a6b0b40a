import { createTenant, newTenant, tenantMembers } from "../admin/createTenant.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, some, takes, text } from "../http/schemas.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import type { Features, Tenant } from "../store/records.ts";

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

/** A company's own account, and all accounts for the people who serve them. */
export function tenantRoutes(app: Api, server: Server): void {
  const { store } = server;

  app.get("/account", async ({ caller }) => accountOf(caller.tenant));

  app.put("/account", takes(sentAccount), async ({ caller, body }) => {
    caller.mustHave();
    const sent = withoutLocalFlags(body);
    const features = { ...caller.tenant.features };
    for (const [name, feature] of Object.entries(switches))
      if (typeof sent[name] === "boolean") features[feature] = sent[name];
    const { name = caller.tenant.name, country = caller.tenant.country } = body;
    return accountOf(store.tenants.change(caller.tenant, { name, country, features }));
  });

  app.get("/admin/client", async ({ caller, query }) => {
    mustServe(caller);
    return store.tenants.all().map((tenant) => clientOf(tenant, query.detailed === "true"));
  });

  for (const path of ["/admin/client", "/account/register"])
    app.post(path, takes(newTenant), async ({ caller, body }) => {
      mustServe(caller);
      return clientOf(await createTenant(server, body));
    });

  app.put(
    "/admin/client/:clientId",
    takes(some({ ...tenantMembers, disabled: flag })),
    async ({ caller, body, params }) => {
      mustServe(caller);
      const { clientId, tenantId, features, dividers, ...members } = withoutLocalFlags(body);
      const tenant = find(params.clientId);
      return clientOf(store.tenants.change(tenant, { ...members, name: body.name ?? tenant.name }));
    },
  );

  /** The account is closed, not erased: its partners still hold documents of it. */
  app.delete("/admin/client/:clientId", async ({ caller, params }) => {
    mustServe(caller);
    store.tenants.change(find(params.clientId), { disabled: true });
    return {};
  });

  function find(tenantId: string): Tenant {
    const tenant = store.tenants.get(tenantId);
    if (!tenant) throw new Refusal(404, "This account doesn't exist any more.");
    return tenant;
  }

  function clientOf({ tenantId, features, dividers, ...tenant }: Tenant, detailed = false): Item {
    const users = store.users.where((user) => user.tenantId === tenantId && !user.del);
    const readOnlyUserCount = users.filter((user) => user.isReadOnly).length;
    const counts = { readOnlyUserCount, readWriteUserCount: users.length - readOnlyUserCount };
    return { ...tenant, clientId: tenantId, ...(detailed ? counts : {}) };
  }
}

function accountOf({ tenantId, name, country, features }: Tenant): Item {
  const states = Object.entries(switches).map(([name, feature]) => [name, features[feature]]);
  return { clientId: tenantId, name, country, ...Object.fromEntries(states) };
}

function mustServe({ user }: Caller): void {
  if (!user.serviceLevel) throw new Refusal(403, "Only customer service can do this.");
}
