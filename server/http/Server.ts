import type { limitInvitations } from "../session/limitInvitations.ts";
import type { CheckIdToken } from "../session/microsoft.ts";
import type { Vault } from "../session/Vault.ts";
import type { Store } from "../store/openStore.ts";
import type { HoldUps } from "../watch/HoldUps.ts";
import type { FileStore } from "./openFileStore.ts";

/** What the routes work with. */
export interface Server {
  store: Store;
  files: FileStore;
  vault: Vault;
  /** Where users find this server. Never taken from a request: anybody can name any host there. */
  address(): string;
  /** Puts a mail where the outbox keeps it: this server sends none. */
  sendMail(mail: Mail): Promise<void>;
  checkIdToken: CheckIdToken;
  holdUps: HoldUps;
  countInvited: ReturnType<typeof limitInvitations>;
}

export interface Mail {
  from?: string;
  to: string[];
  cc?: string[];
  bcc?: string[];
  subject: string;
  text: string;
  /** Files that never change, or that are there until the mail is sent. */
  attachments?: { name: string; path: string }[];
}
