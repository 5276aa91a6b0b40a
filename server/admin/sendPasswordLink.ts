import { clock } from "../../src/base/dates/clock.ts";
import { hashSecret, newSecret } from "../base/secrets.ts";
import type { Server } from "../http/Server.ts";
import type { PasswordLink, User } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";

const VALID_HOURS = 24;

/** Mails a user a link under which a password can be set, once; a new user also the news of an invitation. */
export async function sendPasswordLink(
  { store, address, sendMail }: Server,
  user: User,
  invitation?: string,
): Promise<void> {
  const token = newSecret();
  const expiry = clock.now() + VALID_HOURS * 3600 * 1000;
  const earlier = passwordLinks(store, user.userId);
  store.passwordResets.put({ userId: user.userId, tokenHash: hashSecret(token), expiry, earlier });
  const query = new URLSearchParams({ userId: user.userId, token, expiry: String(expiry) });
  const company = store.tenants.get(user.tenantId)?.name;
  const request = `To set your password for ${company}, open this address within ${VALID_HOURS} hours: ${address()}/?${query}`;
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
