import { orRefused } from "../base/Refusal.ts";
import { Caller, type SentCaller } from "../session/Caller.ts";
import type { Database } from "../store/Database.ts";
import { readStore } from "../store/openStore.ts";
import { FormAccess } from "./FormAccess.ts";
import { changesFromOrigins } from "./followOrigins.ts";
import { joinLong } from "./joinedWithOthers.ts";
import { makeFromOthers } from "./makeFromOthers.ts";
import { metRule } from "./metRule.ts";
import { workOutAll } from "./workOut.ts";

const works = {
  make: makeFromOthers,
  follow: changesFromOrigins,
  join: joinLong,
  workOut: workOutAll,
  meet: metRule,
};
export type ThreadWork = typeof works;

export interface WorkOrder {
  name: keyof ThreadWork;
  input: unknown;
  caller: SentCaller;
  /** The versions of the documents that are read, and of the company's templates. */
  states: (string | undefined)[];
}

/** Runs in a reader's thread. */
export function answer(database: Database, { name, input, caller }: WorkOrder): unknown {
  const access = new FormAccess(readStore(database), Caller.from(caller));
  const work: (access: FormAccess, input: never) => unknown = works[name];
  return access.caller.byOwnClock(() => orRefused(() => work(access, input as never)));
}
