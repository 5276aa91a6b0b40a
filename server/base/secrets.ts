/*
 * Makes random secrets, and turns secrets and passwords into texts by which they can be checked
 * but not read back.
 */
import { createHash, randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";

const derive = promisify<string, Buffer, number, Buffer>(scrypt);
const KEY_LENGTH = 64;

/**
 * 32 bytes become 43 characters, which a link can carry unescaped.
 */
export function newSecret(): string {
  return randomBytes(32).toString("base64url");
}

/** For long random secrets; passwords need `hashPassword`. */
export function hashSecret(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url");
}

/** Compares in a time that reveals nothing about where the texts differ. */
export function equalSecrets(one: string, other: string): boolean {
  // Hashing first makes both equally long: `timingSafeEqual` throws when lengths differ.
  return timingSafeEqual(Buffer.from(hashSecret(one)), Buffer.from(hashSecret(other)));
}

export async function hashPassword(password: string): Promise<string> {
  // A new salt each time gives equal passwords different texts. It must be stored too, before a
  // dot, which base64url never contains.
  const salt = randomBytes(16);
  const key = await derive(password, salt, KEY_LENGTH);
  return `${salt.toString("base64url")}.${key.toString("base64url")}`;
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [salt = "", key = ""] = hash.split(".");
  const derived = await derive(password, Buffer.from(salt, "base64url"), KEY_LENGTH);
  return equalSecrets(derived.toString("base64url"), key);
}
