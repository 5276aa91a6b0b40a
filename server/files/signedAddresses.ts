import { createHmac } from "node:crypto";
import { getEnvironmentData, setEnvironmentData } from "node:worker_threads";
import { clock } from "../../src/base/dates/clock.ts";
import { equalSecrets, newSecret } from "../base/secrets.ts";

const HOUR = 3600 * 1000;
const VALID_HOURS = 2;

const KEY_NAME = "vexo signed addresses";
/** Lives as long as the server runs: addresses are short-lived anyway. The server's threads sign with the same one. */
const key = String(getEnvironmentData(KEY_NAME) ?? newSecret());
setEnvironmentData(KEY_NAME, key);

interface SignedFile {
  fileId: string;
  /** Downloads it under this name; without one the browser shows it. */
  name?: string;
}

/**
 * An address that gives the file to whoever has it, for a short time and without a session. It begins at the page's
 * own host: what a proxy is called there, and whether it speaks https, this server needn't know.
 */
export function signedAddress({ fileId, name = "" }: SignedFile): string {
  // The address stays the same for an hour, so that browsers can keep a picture.
  const expiry = String((Math.ceil(clock.now() / HOUR) + VALID_HOURS) * HOUR);
  const query = new URLSearchParams({ fileId, name, expiry, signature: sign(fileId, name, expiry) });
  return `/api/${pathOf(fileId)}?${query}`;
}

export function isSigned({
  fileId,
  name = "",
  expiry,
  signature,
}: Partial<SignedFile & { expiry: string; signature: string }>): boolean {
  if (!fileId || !expiry || Number(expiry) < clock.now()) return false;
  return equalSecrets(String(signature), sign(fileId, name, expiry));
}

/** Devices request pictures in the size they need where "imageresizer" stands in the address. */
function pathOf(fileId: string): string {
  return /\.(jpg|jpeg|png|gif|webp|svg)$/.test(fileId) ? "imageresizer" : "download";
}

function sign(...parts: string[]): string {
  return createHmac("sha256", key).update(JSON.stringify(parts)).digest("base64url");
}
