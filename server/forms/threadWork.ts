/*
 * Runs one of the listed functions by name for a work order. The caller is rebuilt from the order
 * and joined with a store read from the given database, which together form the access that the
 * function gets.
 */
import { orRefused } from "../base/Refusal.ts";
import { Caller } from "../session/Caller.ts";
import type { Database } from "../store/Database.ts";
import { readStore } from "../store/openStore.ts";
import type { WorkOrder } from "./askThread.ts";
import { FormAccess } from "./FormAccess.ts";
import { changesFromOrigins } from "./followOrigins.ts";
import { joinLong } from "./joinedWithOthers.ts";
import { makeFromOthers } from "./makeFromOthers.ts";
import { metRule } from "./metRule.ts";
import { shownFields } from "./otherResults.ts";
import { workOutAll } from "./workOut.ts";

/**
 * Keys must equal the names in work orders. `never` lets functions with different inputs share the
 * table, so the compiler doesn't check that an input suits its function.
 */
const works: Record<string, (access: FormAccess, input: never) => unknown> = {
  changesFromOrigins,
  joinLong,
  makeFromOthers,
  metRule,
  shownFields,
  workOutAll,
};

/** Runs in a reader's thread. */
export function answer(database: Database, { name, input, caller }: WorkOrder): unknown {
  const access = new FormAccess(readStore(database), Caller.from(caller));
  return access.caller.byOwnClock(() => orRefused(() => works[name](access, input as never)));
}
