import type { FastifyInstance } from "fastify";
import { SignJWT } from "jose";
import { clock } from "../../src/base/dates/clock.ts";
import { jsonText } from "../http/jsonText.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Server } from "../Server.ts";
import { partnersOf, profileOf, tenantsOf } from "../session/profileOf.ts";
import { antiForgeryToken } from "../session/requireSession.ts";
import { equalSecrets, hashPassword, hashSecret, isPassword, newSecret } from "../session/secrets.ts";
import { sendPasswordLink } from "../session/sendPasswordLink.ts";
import { endSession, endSessionsOf, startSession } from "../session/sessions.ts";
import type { Store } from "../store/openStore.ts";
import type { User } from "../store/records.ts";

const helpDeskKey = process.env.HELP_DESK_KEY || newSecret();

interface NewPassword {
  userId: string;
  token: string;
  expiry: string;
  password: string;
  agreeTCs: string;
}

/** Signing in and out, and what belongs to the session. */
export function accountRoutes(app: FastifyInstance, server: Server): void {
  const { store, checkIdToken } = server;
  const open = { config: { open: true } };

  app.post<{ Body: { userName?: string; password?: string } }>(
    "/account/login",
    open,
    async (request, reply) => {
      const user = userNamed(request.body.userName, store);
      if (user?.usesAD) throw new Refusal(400, "This account signs in with Microsoft.");
      const hash = store.passwords.get(user?.userId ?? "")?.hash ?? "";
      const matches = await isPassword(String(request.body.password), hash);
      if (!user || !matches) throw new Refusal(401);
      return profileOf(startSession(reply, store, signedIn(user)), store);
    },
  );

  app.post<{ Body: { idToken: string; tenantId?: string } }>(
    "/account/tokenlogin",
    open,
    async (request, reply) => {
      const email = await checkIdToken(request.body.idToken).catch(() => undefined);
      const user = userNamed(email, store);
      if (!user) throw new Refusal(401);
      const tenant = tenantsOf(user, store).find((each) => each.tenantId === request.body.tenantId);
      return profileOf(startSession(reply, store, signedIn(user), tenant?.tenantId), store);
    },
  );

  app.post<{ Body: { tenantId: string; partnerId?: string } }>(
    "/account/switch",
    async ({ caller, body }) => {
      const tenant = tenantsOf(caller.user, store).find((each) => each.tenantId === body.tenantId);
      if (!tenant) throw new Refusal(403, "You don't belong to this account.");
      const partner = partnersOf(tenant.tenantId, store).find((each) => each.tenantId === body.partnerId);
      if (body.partnerId && !partner) throw new Refusal(403, "This account has no such partner.");
      const members = { tenantId: tenant.tenantId, partnerId: partner?.tenantId };
      return profileOf(store.sessions.change(caller.session, members), store);
    },
  );

  app.post("/account/logout", async ({ caller }, reply) => {
    endSession(reply, store, caller.session);
    return {};
  });

  app.get("/account/xsrf", async (request, reply) =>
    reply.type("text/plain").send(antiForgeryToken(request)),
  );

  app.get("/account/zendesk/jwt", async ({ caller }, reply) => {
    const token = await new SignJWT({ name: caller.user.name, email: caller.user.email, jti: newSecret() })
      .setProtectedHeader({ alg: "HS256" })
      .setIssuedAt()
      .sign(Buffer.from(helpDeskKey));
    return jsonText(reply, token);
  });

  app.get<{ Querystring: { userName?: string } }>("/account/reset", open, async (request) => {
    const user = userNamed(request.query.userName, store);
    // Whoever asks must not learn which addresses have an account.
    if (user && !user.usesAD) await sendPasswordLink(server, user);
    return {};
  });

  app.post<{ Body: NewPassword }>("/account/setpassword", open, async ({ body }) => {
    const reset = store.passwordResets.get(String(body.userId));
    if (
      !reset ||
      reset.expiry <= clock.now() ||
      !equalSecrets(hashSecret(String(body.token)), reset.tokenHash)
    )
      throw new Refusal(400, "This link is no longer valid. Please ask for a new one.");
    if (body.agreeTCs !== "on") throw new Refusal(400, "Please agree to the terms and conditions.");
    if (typeof body.password !== "string" || body.password.length < 8 || body.password.length > 64)
      throw new Refusal(400, "A password has 8 to 64 characters.");
    store.passwords.put({ userId: reset.userId, hash: await hashPassword(body.password) });
    store.passwordResets.remove(reset.userId);
    endSessionsOf(store, reset.userId);
    return {};
  });

  function signedIn(user: User): User {
    return store.users.change(user, { lastLogin: new Date(clock.now()).toISOString() });
  }
}

function userNamed(userName: string | undefined, store: Store): User | undefined {
  const name = String(userName).trim().toLowerCase();
  return store.users.find((user) => user.userName.toLowerCase() === name && !user.del);
}
