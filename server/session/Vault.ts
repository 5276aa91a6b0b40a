import { createCipheriv, createDecipheriv, createHmac, randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

const CIPHER = "aes-256-gcm";

/** Seals what the server must be able to read again, such as another system's password, and signs what it gives away. */
export class Vault {
  readonly #key: Buffer;

  /** The key lies in a file of its own, made at the first start: a copy of the database gives nothing away. */
  constructor(keyFile: string) {
    if (!existsSync(keyFile)) writeFileSync(keyFile, randomBytes(32), { mode: 0o600, flush: true });
    this.#key = readFileSync(keyFile);
  }

  seal(secret: string): string {
    const nonce = randomBytes(12);
    const sealing = createCipheriv(CIPHER, this.#key, nonce);
    const text = Buffer.concat([sealing.update(secret), sealing.final()]);
    return [nonce, sealing.getAuthTag(), text].map((part) => part.toString("base64url")).join(".");
  }

  open(sealed: string): string {
    const [nonce, tag, text] = sealed.split(".").map((part) => Buffer.from(part, "base64url"));
    const opening = createDecipheriv(CIPHER, this.#key, nonce).setAuthTag(tag);
    return Buffer.concat([opening.update(text), opening.final()]).toString();
  }

  sign(text: string): string {
    return createHmac("sha256", this.#key).update(text).digest("base64url");
  }
}
