/*
 * Signs users in by password or by an ID token, moves their sessions between tenants, and replaces
 * forgotten passwords. Both ways in find the accounts through usersNamed and end in signIn, which
 * starts the session, marks the device and answers with the profile. A link for a password is
 * mailed by the reset route, looked at by the GET of setpassword and used up by its POST; both
 * check it with userOfLink. The marks on devices decide in which order later sign-ins try the
 * accounts of a name.
 */
import type { FastifyReply, FastifyRequest } from "fastify";
import { SignJWT } from "jose";
import type { TSchema } from "typebox";
import { awaitedPartners } from "../admin/awaitedPartners.ts";
import { sendConnectingLink } from "../admin/sendConnectingLink.ts";
import { passwordLinks, sendPasswordLink } from "../admin/sendPasswordLink.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, object, takes, text } from "../base/schemas.ts";
import { equalSecrets, hashPassword, hashSecret, newSecret } from "../base/secrets.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import type { User } from "../records/records.ts";
import { accountInstead, accountsNamed } from "../session/accountsNamed.ts";
import { Limit } from "../session/Limit.ts";
import { limitGuesses } from "../session/limitGuesses.ts";
import { usualMarks } from "../session/numberMarks.ts";
import { ownDevice, rememberDevice } from "../session/ownDevices.ts";
import { partnersOf, profileOf, tenantsOf } from "../session/profileOf.ts";
import { antiForgeryToken } from "../session/requireSession.ts";
import { changeSession, endSession, endSessionsOf, type SignIn, startSession } from "../session/sessions.ts";

const helpDeskKey = process.env.HELP_DESK_KEY || newSecret();

/** In an hour, for each account: anybody can ask for them. */
const MOST_MAILS = 3;

const microsoftAdvice = {
  subject: "Your sign-in to Vexo",
  text: 'Your account has no password here: it signs in with Microsoft. Press "Sign In With Microsoft".',
};

const credentials = object({ userName: text, password: text });
/**
 * The consent is optional here so that a request without it reaches the handler and gets a message
 * of its own.
 */
const newPassword = object({ userId: text, token: text, password: text }, { agreeTCs: text });

/** The options of a route that anybody may call with a few words. Passwords and tokens take long to check. */
function openly<Body extends TSchema>(body: Body) {
  return { ...takes(body, { bytes: 32 * 1024 }), config: { open: true, slow: true } };
}

/** Signing in and out, and what belongs to the session. */
export async function accountRoutes(app: Api, server: Server): Promise<void> {
  const { store, vault, checkIdToken } = server;
  const isRight = limitGuesses();
  // Counted by user, and shared by the reset route and referToService: three mails of either kind
  // use up the hour.
  const passwordMails = new Limit(MOST_MAILS, 60);

  app.post("/account/login", openly(credentials), async (request, reply) => {
    const { body, ip: address } = request;
    const users = usersNamed(request, body.userName);
    const withPassword = users.filter(({ userId, usesAD }) => !usesAD && store.passwords.get(userId));
    // Strangers don't learn who has an account here: without one, the answer takes as long.
    if (!withPassword.length && users.some((user) => user.usesAD && ownDevice(request, vault, user.userId)))
      throw new Refusal(400, "This account signs in with Microsoft.");
    // Several accounts can answer to one name; the password signs in to the first that it fits.
    // Without an account the loop still runs once, with undefined and no hash, so that isRight
    // does its work. The check of user then refuses whatever it says.
    for (const user of withPassword.length ? withPassword : [undefined]) {
      const hash = store.passwords.get(user?.userId ?? "")?.hash ?? "";
      const device = user && ownDevice(request, vault, user.userId);
      if ((await isRight({ ...body, hash, address, ownDevice: device })) && user) return signIn(reply, user);
    }
    throw new Refusal(401);
  });

  app.post(
    "/account/tokenlogin",
    openly(object({ idToken: text }, { tenantId: text })),
    async (request, reply) => {
      // A token that fails the check is treated like an unknown address and ends in the same 401,
      // not in a server error.
      const email = await checkIdToken(request.body.idToken).catch(() => undefined);
      const [user] = usersNamed(request, email ?? "");
      if (!user) throw new Refusal(401);
      const tenant = tenantsOf(user, store).find((each) => each.tenantId === request.body.tenantId);
      return signIn(reply, user, { tenantId: tenant?.tenantId, ownAddress: user.userName });
    },
  );

  app.post(
    "/account/switch",
    { ...takes(object({ tenantId: text }, { partnerId: text })), config: { slow: true } },
    async ({ caller, body }) => {
      const tenant = tenantsOf(caller.user, store).find((each) => each.tenantId === body.tenantId);
      if (!tenant) throw new Refusal(403, "You don't belong to this account.");
      const partner = partnersOf(tenant.tenantId, store).find((each) => each.tenantId === body.partnerId);
      if (body.partnerId && !partner) throw new Refusal(403, "This account has no such partner.");
      // Without a partner in the request this sets partnerId to undefined, so a partner of the
      // former tenant doesn't stay in the session.
      const session = { ...caller.session, tenantId: tenant.tenantId, partnerId: partner?.tenantId };
      await changeSession(store, session);
      return profileOf(session, store);
    },
  );

  app.post("/account/logout", { config: { slow: true } }, async ({ caller }, reply) => {
    await endSession(reply, store, caller.session);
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

  app.get("/account/reset", { ...asks({ userName: text }), config: { open: true } }, async (request) => {
    for (const user of accountsNamed(store, request.query.userName ?? "")) {
      if (accountInstead(store, user) || passwordMails.minutesLeft(user.userId)) continue;
      // Counted before the mail goes out, so that requests which arrive during the sending find
      // the place taken.
      passwordMails.count(user.userId);
      if (user.usesAD) await server.sendMail({ to: [user.email], ...microsoftAdvice });
      else await sendPasswordLink(server, user);
    }
    return {}; // whoever asks must not learn which addresses have an account
  });

  /** Whoever follows a link that is over hears of it before they think of a password. */
  app.get(
    "/account/setpassword",
    { ...asks({ userId: text, token: text }), config: { open: true, slow: true } },
    async ({ query: { userId = "", token = "" } }) => {
      const user = userOfLink(userId, token);
      // Has to come before mustBeFirst, which would refuse the same user without the mail for
      // customer service.
      await referToService(user);
      mustBeFirst(user);
      return {};
    },
  );

  app.post("/account/setpassword", openly(newPassword), async ({ body, headers }, reply) => {
    const { userId, token, password, agreeTCs } = body;
    mustBeFirst(userOfLink(userId, token));
    if (agreeTCs !== "on") throw new Refusal(400, "Please agree to the terms and conditions.");
    // Counts UTF-16 units: 8 and 64 still pass, 7 and 65 don't.
    if (password.length < 8 || password.length > 64)
      throw new Refusal(400, "A password has 8 to 64 characters.");
    // Awaited outside the transaction, whose callback runs without a pause. In the meantime
    // another request can use the same link, hence the second check.
    const hash = await hashPassword(password);
    return store.transaction(() => {
      const user = userOfLink(userId, token); // it may have been used meanwhile
      mustBeFirst(user);
      // Only a first password brings number marks along; later ones leave the user's as they are.
      // This has to be read before the new hash is put.
      const marks = store.passwords.get(userId) ? undefined : usualMarks(headers["accept-language"]);
      store.users.change(user, { ownAddress: user.email, ...marks });
      store.passwords.put({ userId, hash });
      // Removes the latest link together with the earlier ones, so no other mailed link works
      // after this.
      store.passwordResets.remove(userId);
      // Whoever was signed in to this account is out, and no new session starts here: the user
      // signs in next.
      endSessionsOf(store, userId);
      rememberDevice(reply, vault, userId);
      return { userName: user.userName };
    });
  });

  function userOfLink(userId: string, token: string): User {
    // Earlier links count like the latest, as long as passwordLinks returns them. Only hashes are
    // stored, so the token is hashed for the comparison.
    const isGood = passwordLinks(store, userId).some(({ tokenHash }) =>
      equalSecrets(hashSecret(token), tokenHash),
    );
    if (!isGood) throw new Refusal(400, "This link is no longer valid. Please ask for a new one.");
    return store.users.get(userId)!;
  }

  function mustBeFirst(user: User): void {
    if (accountInstead(store, user))
      throw new Refusal(
        409,
        `You have another account already, as ${user.userName}. Sign in with its password.`,
      );
  }

  /**
   * Two companies can invite somebody before the first is answered. Then customer service has to connect the second one: the
   * request ends with a mail for them.
   */
  async function referToService(user: User): Promise<void> {
    // Goes on only when the user has another account and there is an invitation for this one's
    // company. Otherwise it returns, and the caller makes its own check.
    const [own, invitation] = [accountInstead(store, user), awaitedPartners(store).get(user.tenantId)];
    if (!own || !invitation) return;
    const origin = store.tenants.get(invitation.tenantId)!;
    if (!passwordMails.minutesLeft(user.userId)) {
      passwordMails.count(user.userId);
      await sendConnectingLink(server, own, store.tenants.get(user.tenantId)!, origin);
    }
    throw new Refusal(
      409,
      `You have an account already, as ${user.userName}. Customer service can connect your company with ${origin.name}: please forward them the mail that you have just got.`,
    );
  }

  /** Whoever has signed in on the device comes first: guesses at the passwords of the others keep nobody out there. */
  function usersNamed(request: FastifyRequest, userName: string): User[] {
    const isKnown = ({ userId }: User) => ownDevice(request, vault, userId) !== undefined;
    const users = accountsNamed(store, userName);
    // Keeps the order within both groups: of A, B and C, with only C known on the device, come C,
    // A, B.
    return [...users.filter(isKnown), ...users.filter((user) => !isKnown(user))];
  }

  async function signIn(reply: FastifyReply, user: User, details?: SignIn) {
    // Comes before startSession, so that a user without an open tenant gets no session.
    if (tenantsOf(user, store).length === 0)
      throw new Refusal(400, "This company's account has been closed.");
    const session = await startSession(reply, store, user, details);
    rememberDevice(reply, vault, user.userId);
    return profileOf(session, store);
  }
}
