import { serialize } from "node:v8";
import { FormAccess } from "../forms/FormAccess.ts";
import { Refusal } from "../http/Refusal.ts";
import { Caller } from "../session/Caller.ts";
import type { Database } from "../store/Database.ts";
import { readStore } from "../store/openStore.ts";
import { exportKinds } from "./exportKinds.ts";
import type { FailedPlan, FileOrder, PackedFile } from "./planFile.ts";

/** Runs in a reader's thread. */
export function answer(
  database: Database,
  { kind, order, caller, folder }: FileOrder,
): PackedFile | FailedPlan {
  const { session, user, tenant, roleIds } = caller;
  const access = new FormAccess(readStore(database), new Caller(session, user, tenant, roleIds));
  try {
    const { name, type, content } = exportKinds[kind].plan(order, access, folder);
    return { name, type, content: Uint8Array.from(serialize(content)) };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { status: error.statusCode, reason: error.message };
  }
}
