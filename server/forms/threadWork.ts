import { Refusal } from "../http/Refusal.ts";
import { Caller } from "../session/Caller.ts";
import type { Database } from "../store/Database.ts";
import type { Refused } from "../store/findAside.ts";
import { readStore } from "../store/openStore.ts";
import { FormAccess } from "./FormAccess.ts";
import { changesFromOrigins } from "./followOrigins.ts";
import { joinLong } from "./joinedWithOthers.ts";
import { makeFromOthers } from "./makeFromOthers.ts";

const works = {
  make: makeFromOthers,
  follow: changesFromOrigins,
  join: joinLong,
};
export type ThreadWork = typeof works;

export interface WorkOrder {
  name: keyof ThreadWork;
  input: unknown;
  userId: string;
  tenantId: string;
  /** The versions of the documents that are read. */
  states: (string | undefined)[];
}

/** Runs in a reader's thread. */
export function answer(database: Database, { name, input, userId, tenantId }: WorkOrder): unknown | Refused {
  const store = readStore(database);
  const [user, tenant] = [store.users.get(userId), store.tenants.get(tenantId)];
  if (!user || !tenant) return { status: 401, reason: "" };
  const work: (access: FormAccess, input: never) => unknown = works[name];
  try {
    return work(new FormAccess(store, Caller.of(store, user, tenant)), input as never);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { status: error.statusCode, reason: error.message };
  }
}
