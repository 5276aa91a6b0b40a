import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { Collection, type Item } from "./Collection.ts";
import type { Partnership, Password, PasswordReset, Session, Tenant, User } from "./records.ts";

/** Everything the server keeps, one file for each collection. */
export type Store = ReturnType<typeof openStore>;

export function openStore(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const collections: { write(): Promise<void> }[] = [];

  function open<T extends Item>(name: string, idName: keyof T & string): Collection<T> {
    const collection = new Collection<T>(join(folder, `${name}.json`), idName);
    collections.push(collection);
    return collection;
  }

  return {
    tenants: open<Tenant>("tenants", "tenantId"),
    partnerships: open<Partnership>("partnerships", "partnershipId"),
    users: open<User>("users", "userId"),
    passwords: open<Password>("passwords", "userId"),
    passwordResets: open<PasswordReset>("passwordResets", "userId"),
    sessions: open<Session>("sessions", "sessionId"),
    clientErrors: open<Item>("clientErrors", "errorId"),

    /** Resolves when everything is on the disk. */
    async write(): Promise<void> {
      await Promise.all(collections.map((collection) => collection.write()));
    },
  };
}
