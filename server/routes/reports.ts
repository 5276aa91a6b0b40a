/*
 * Decides who may open which report and serves the figures behind it. A client first asks for a
 * report's config, which holds a token, and sends that token along when it asks for the figures.
 * Tokens aren't stored: the server computes the expected one again from the caller, the report and
 * the expiry written in the token. The figures also check the caller's right anew, so a valid
 * token doesn't outlast a right that is withdrawn.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, object, takes, text, texts, withOthers } from "../base/schemas.ts";
import { equalSecrets } from "../base/secrets.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import type { Api } from "../http/Api.ts";
import { ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { figuresOf } from "../reports/figuresOf.ts";
import { nameOf, REPORT_MANAGER, reportsOf, rightsTo } from "../reports/reportsOf.ts";
import type { Caller } from "../session/Caller.ts";
import { serveCollection } from "./serveCollection.ts";

const TOKEN_MINUTES = 10;

/** Embedded reports: who may open which, and the figures that stand in for the report service. */
export function reportRoutes(app: Api, { store, vault }: Server): void {
  serveCollection(app, store.reportAccess, {
    path: "/ebi/access",
    body: withOthers(
      object(
        { resourceId: text },
        {
          authorizeAll: flag,
          canEdit: flag,
          userIds: texts,
          userRoleIds: texts,
          divs: texts,
        },
      ),
    ),
    readers: [REPORT_MANAGER],
    writers: [REPORT_MANAGER],
    defaults: { authorizeAll: false, canEdit: false, userIds: [], userRoleIds: [], divs: [] },
  });

  app.get("/ebi/resource", async ({ caller }) =>
    reportsOf(store, caller)
      .filter((report) => rightsTo(store, caller, report).canView)
      .map((report) => ({ resourceId: report.fileId, resourceType: "report", name: nameOf(report) })),
  );

  // canEdit is computed first, so open refuses a caller without the right before a token is made.
  app.get("/ebi/resource/report/:resourceId/config", async ({ caller, params: { resourceId } }) => ({
    canEdit: open(caller, resourceId).canEdit,
    config: {
      Id: resourceId,
      embedUrl: `${app.prefix}/ebi/figures/${resourceId}`,
      embedToken: { token: tokenFor(caller, resourceId, clock.now() + TOKEN_MINUTES * 60_000) },
      minutesToExpiration: TOKEN_MINUTES,
    },
  }));

  app.get(
    "/ebi/figures/:resourceId",
    { ...asks({ templateId: text }), config: { slow: true } },
    async ({ caller, params, query, headers }) => {
      const { name } = open(caller, params.resourceId);
      const token = headers.authorization?.replace("EmbedToken ", "") ?? "";
      // Reads the digits before the dot: "5000.abc" gives 5000. Without a header the token is
      // empty and the expiry NaN, and the comparison below fails.
      const expiry = Number.parseInt(token, 10);
      // A changed expiry leads to another signature, so it can't be extended by hand. The token
      // ends at the very millisecond of its expiry.
      if (!equalSecrets(token, tokenFor(caller, params.resourceId, expiry)) || expiry <= clock.now())
        throw new Refusal(403, "The access token of this report has run out.");
      return { name, ...(await figuresOf(new FormAccess(store, caller), query.templateId)) };
    },
  );

  app.get("/ebi/workspace", async ({ caller }) => {
    caller.mustServe();
    // Null tells that no workspace has been set for this tenant.
    return { workspaceId: store.reportWorkspaces.get(caller.tenantId)?.workspaceId ?? null };
  });

  app.put(
    "/ebi/workspace",
    takes(object({ workspaceId: text })),
    async ({ caller, body: { workspaceId } }) => {
      caller.mustServe();
      store.reportWorkspaces.put({ tenantId: caller.tenantId, workspaceId });
      return { workspaceId };
    },
  );

  function open(caller: Caller, resourceId: string) {
    const report = ownItem(store.reports, caller, resourceId, "report");
    const { canView, canEdit } = rightsTo(store, caller, report);
    if (!canView) throw new Refusal(403, "You have no right to this report.");
    return { name: nameOf(report), canEdit };
  }

  // The expiry stands in front in plain digits, to be read back, and again in the signed text,
  // which ties it to the user and the report.
  function tokenFor({ userId }: Caller, resourceId: string, expiry: number): string {
    return `${expiry}.${vault.sign([userId, resourceId, expiry].join())}`;
  }
}
