import { createHmac } from "node:crypto";
import type { FastifyRequest } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { equalSecrets, newSecret } from "../session/secrets.ts";

const HOUR = 3600 * 1000;
const VALID_HOURS = 2;

/** Lives as long as the server runs: addresses are short-lived anyway. */
const key = newSecret();

interface SignedFile {
  fileId: string;
  /** Downloads it under this name; without one the browser shows it. */
  name?: string;
}

/** An address that gives the file to whoever has it, for a short time and without a session. */
export function signedAddress(request: FastifyRequest, { fileId, name = "" }: SignedFile): string {
  // The address stays the same for an hour, so that browsers can keep a picture.
  const expiry = String((Math.ceil(clock.now() / HOUR) + VALID_HOURS) * HOUR);
  const query = new URLSearchParams({ fileId, name, expiry, signature: sign(fileId, name, expiry) });
  return `${request.protocol}://${request.host}/api/${pathOf(fileId)}?${query}`;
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
