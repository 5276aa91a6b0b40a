import type { FastifyInstance, FastifyRequest } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import { equalSecrets, hashSecret } from "../base/secrets.ts";
import type { Session } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { Caller, type SentCaller } from "./Caller.ts";
import { tenantsOf } from "./profileOf.ts";
import { SESSION_COOKIE, timeZoneOf } from "./sessions.ts";

declare module "fastify" {
  interface FastifyRequest {
    caller: Caller;
  }
  interface FastifyContextConfig {
    /** The route needs no session and no anti-forgery token. */
    open?: boolean;
  }
}

/** Lets only signed-in users pass, and writes only with their anti-forgery token. */
export function requireSession(app: FastifyInstance, store: Store): void {
  app.decorateRequest("caller");
  app.addHook("onRequest", async (request) => {
    if (request.routeOptions.config.open) return;
    request.caller = callerOf(request, store);
    if (isFromElsewhere(request)) throw new Refusal(401);
    if (request.method !== "GET") mustHaveToken(request);
  });
}

/** A body can take minutes to arrive, and a turn to come: what the caller may do counts when the work begins. */
export function renewCaller(request: FastifyRequest): void {
  if (request.routeOptions.config.open) return;
  const caller = callerOf(request, request.server.store);
  if (caller.tenantId !== request.caller.tenantId) throw new Refusal(401);
  request.caller = caller;
}

/** Derived from the session's secret, which no page can read; so there is nothing to store. */
export function antiForgeryToken(request: FastifyRequest): string {
  return hashSecret(`anti-forgery ${request.cookies[SESSION_COOKIE]}`);
}

/** For a GET that changes something. All other methods are checked by themselves. */
export function mustHaveToken(request: FastifyRequest): void {
  if (!equalSecrets(String(request.headers["x-xsrf-token"]), antiForgeryToken(request)))
    throw new Refusal(403, "The anti-forgery token is missing or out of date.");
}

function callerOf(request: FastifyRequest, store: Store): Caller {
  const caller = presentCaller(request, store);
  if (!caller) throw new Refusal(401);
  return caller;
}

/**
 * A page that never got the answer to its switch still shows the former company. What it sends is meant for that one,
 * not for the one for which the session goes on. Its user signs in again.
 */
function isFromElsewhere({ headers, url, caller }: FastifyRequest): boolean {
  const shown = headers["x-app-tenant"];
  return shown !== undefined && shown !== caller.tenantId && !url.startsWith("/api/account/");
}

/** Whom a request's session stands for at this moment. A web socket outlasts its handshake, and checks again. */
export function presentCaller(request: FastifyRequest, store: Store): Caller | undefined {
  const session = store.sessions.get(hashSecret(request.cookies[SESSION_COOKIE] ?? ""));
  if (!session || session.expiry <= clock.now()) return undefined;
  return callerIn(store, session, timeZoneOf(request));
}

/** Whoever has begun something, with what they may do at this moment. Refuses those who are gone. */
export function callerNow(store: Store, { session, timeZone }: SentCaller): Caller {
  const caller = callerIn(store, session, timeZone);
  if (!caller) throw new Refusal(403);
  return caller;
}

/** Who somebody is at a company at this moment: a session may outlast that, and so may what it has begun. */
export function callerIn(
  store: Store,
  session: Pick<Session, "userId" | "tenantId">,
  timeZone?: string,
): Caller | undefined {
  const user = store.users.get(session.userId);
  const tenant = user && tenantsOf(user, store).find((each) => each.tenantId === session.tenantId);
  return tenant && !user.del ? Caller.of(store, user, tenant, session, timeZone) : undefined;
}
