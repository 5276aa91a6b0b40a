/*
 * Tells who a user id belongs to, for a list of ids or a single one. Both routes pass each id
 * through one local check of the caller's company and its partners before describeUser words the
 * answer.
 */
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { asks, texts } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import { describeUser } from "../session/describeUser.ts";
import { partnersOf } from "../session/profileOf.ts";

/** Who the users are whose ids stand in documents. */
export function userInfoRoutes(app: Api, { store }: Server): void {
  app.get("/userinfo", asks({ id: texts }), async ({ caller, query: { id = [] } }) =>
    id.map((userId) => describe(caller, userId)),
  );

  app.get("/userinfo/:userId", async ({ caller, params }, reply) =>
    jsonText(reply, describe(caller, params.userId)),
  );

  /** Colleagues and people of partners, nobody else. */
  function describe(caller: Caller, userId: string): string {
    const tenantId = store.users.get(userId)?.tenantId;
    const known = [caller.tenant, ...partnersOf(caller.tenantId, store)];
    // A stored user of another company and an id that nobody has both end up as undefined, so the
    // answer doesn't tell them apart.
    return describeUser(store, known.some((tenant) => tenant.tenantId === tenantId) ? userId : undefined);
  }
}
