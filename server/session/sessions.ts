import type { FastifyReply, FastifyRequest } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { TIME_ZONE_COOKIE, timeZoneCalled } from "../../src/base/dates/timeZone.ts";
import { hashSecret, newSecret } from "../base/secrets.ts";
import type { Session, User } from "../records/records.ts";
import { isDiskFull } from "../store/isDiskFull.ts";
import type { Store } from "../store/openStore.ts";

export const SESSION_COOKIE = "vexo-session";

/** In milliseconds. */
export const SESSION_LENGTH = 14 * 24 * 3600 * 1000;

/** Where a user goes, and what the server learns of them. */
export type SignIn = Partial<Pick<User, "tenantId" | "ownAddress">>;

/** Starts a session and hands its secret to the browser. */
export async function startSession(
  reply: FastifyReply,
  store: Store,
  { userId, tenantId: ownTenantId }: User,
  { tenantId = ownTenantId, ...learned }: SignIn = {},
): Promise<Session> {
  const secret = newSecret();
  const now = clock.now();
  const expiry = now + SESSION_LENGTH;
  const session = { sessionId: hashSecret(secret), userId, tenantId, expiry };
  await writeOrHold(store, session, () => {
    endExpiredSessions(store);
    const user = store.users.get(userId)!;
    const timeZone = timeZoneOf(reply.request) ?? user.timeZone;
    store.users.change(user, { ...learned, timeZone, lastLogin: new Date(now).toISOString() });
    store.sessions.put(session);
  });
  reply.setCookie(SESSION_COOKIE, secret, {
    path: "/",
    httpOnly: true,
    sameSite: "lax",
    secure: reply.request.protocol === "https",
    expires: new Date(expiry),
  });
  return session;
}

/** Where the sender of a request is, as the page says. */
export function timeZoneOf({ cookies }: FastifyRequest): string | undefined {
  return timeZoneCalled(cookies[TIME_ZONE_COOKIE]);
}

/** The session goes on for another company or partner. */
export async function changeSession(store: Store, session: Session): Promise<void> {
  await writeOrHold(store, session, () => store.sessions.put(session));
}

export async function endSession(reply: FastifyReply, store: Store, session: Session): Promise<void> {
  await writeOrHold(store, { ...session, expiry: 0 }, () => store.sessions.remove(session.sessionId));
  reply.clearCookie(SESSION_COOKIE, { path: "/" });
}

/** People sign in and out also when the disk is full: the session is then as given until the server ends. */
async function writeOrHold(store: Store, session: Session, write: () => void): Promise<void> {
  await store.transaction(write).catch((error) => {
    if (!isDiskFull(error)) throw error;
    store.sessions.hold(session);
  });
}

export function endSessionsOf(store: Store, userId: string): void {
  for (const session of store.sessions.where((each) => each.userId === userId))
    store.sessions.remove(session.sessionId);
}

function endExpiredSessions(store: Store): void {
  for (const session of store.sessions.where((each) => each.expiry <= clock.now()))
    store.sessions.remove(session.sessionId);
}
