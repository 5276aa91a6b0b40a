/*
 * Makes a token, stores its hash with the user and the expiry, then mails an address whose query
 * carries the token itself.
 */
import { clock } from "../../src/base/dates/clock.ts";
import type { Server } from "../Server.ts";
import type { User } from "../store/records.ts";
import { hashSecret, newSecret } from "./secrets.ts";

const validHours = 24;

/** Mails a user a link under which a password can be set, once. */
export async function sendPasswordLink({ store, address, sendMail }: Server, user: User): Promise<void> {
  const token = newSecret();
  // In milliseconds: 24 * 3600 * 1000 adds 86,400,000, one day.
  const expiry = clock.now() + validHours * 3600 * 1000;
  store.passwordResets.put({ userId: user.userId, tokenHash: hashSecret(token), expiry });
  // Ids and tokens are escaped here, so they can stand in an address as they are.
  const query = new URLSearchParams({ userId: user.userId, token, expiry: String(expiry) });
  await sendMail({
    to: [user.email],
    subject: "Set a new password for Vexo",
    text: `Open this address within ${validHours} hours: ${address()}/?${query}`,
  });
}
