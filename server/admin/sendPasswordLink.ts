import { clock } from "../../src/base/dates/clock.ts";
import { hashSecret, newSecret } from "../base/secrets.ts";
import type { Server } from "../http/Server.ts";
import type { PasswordLink, User } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";

const DAY = 24 * 3600 * 1000;

/** A new user may be away when the invitation comes. */
const INVITED_DAYS = 14;

/** Mails a user a link under which a password can be set, once; a new user also the news of an invitation. */
export async function sendPasswordLink(
  { store, address, sendMail }: Server,
  user: User,
  invitation?: string,
): Promise<void> {
  const token = newSecret();
  const [days, span] = invitation ? [INVITED_DAYS, `${INVITED_DAYS} days`] : [1, "24 hours"];
  const expiry = clock.now() + days * DAY;
  const earlier = passwordLinks(store, user.userId);
  store.passwordResets.put({ userId: user.userId, tokenHash: hashSecret(token), expiry, earlier });
  const query = new URLSearchParams({ userId: user.userId, token, expiry: String(expiry) });
  const company = store.tenants.get(user.tenantId)?.name;
  const request = `To set your password for ${company}, open this address within ${span}: ${address()}/?${query}`;
  await sendMail({
    to: [user.email],
    subject: invitation ? "You are invited to Vexo" : "Set a new password for Vexo",
    text: invitation ? `${invitation}\n\n${request}` : request,
  });
}

/** The links that are good: a new one doesn't end those before it, as anybody can ask for one. */
export function passwordLinks(store: Store, userId: string): PasswordLink[] {
  const latest = store.passwordResets.get(userId);
  if (!latest) return [];
  const { tokenHash, expiry, earlier = [] } = latest;
  return [{ tokenHash, expiry }, ...earlier].filter((link) => link.expiry > clock.now());
}
