import type { FastifyReply } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import type { Store } from "../store/openStore.ts";
import type { Session, User } from "../store/records.ts";
import { hashSecret, newSecret } from "./secrets.ts";

export const SESSION_COOKIE = "vexo-session";

const SESSION_DAYS = 14;

/** Starts a session and hands its secret to the browser. */
export function startSession(
  reply: FastifyReply,
  store: Store,
  user: User,
  tenantId = user.tenantId,
): Session {
  endExpiredSessions(store);
  const secret = newSecret();
  const expiry = clock.now() + SESSION_DAYS * 24 * 3600 * 1000;
  reply.setCookie(SESSION_COOKIE, secret, {
    path: "/",
    httpOnly: true,
    sameSite: "lax",
    secure: reply.request.protocol === "https",
    expires: new Date(expiry),
  });
  return store.sessions.put({
    sessionId: hashSecret(secret),
    userId: user.userId,
    tenantId,
    expiry,
  });
}

export function endSession(reply: FastifyReply, store: Store, session: Session): void {
  store.sessions.remove(session.sessionId);
  reply.clearCookie(SESSION_COOKIE, { path: "/" });
}

export function endSessionsOf(store: Store, userId: string): void {
  for (const session of store.sessions.where((each) => each.userId === userId))
    store.sessions.remove(session.sessionId);
}

function endExpiredSessions(store: Store): void {
  for (const session of store.sessions.where((each) => each.expiry <= clock.now()))
    store.sessions.remove(session.sessionId);
}
