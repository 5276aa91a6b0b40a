/*
 * Plans one ordered file: rebuilds the caller's access to the store, lets the planner for the
 * order's kind work under that caller's number marks and clock, and returns the content as
 * serialized bytes.
 */
import { serialize } from "node:v8";
import { separators } from "../../src/base/numbers/numberFormat.ts";
import { orRefused, type Refused } from "../base/Refusal.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { Caller } from "../session/Caller.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import type { Database } from "../store/Database.ts";
import { readStore } from "../store/openStore.ts";
import type { FileOrder, PackedFile } from "./planFile.ts";
import { planners } from "./planners.ts";

/** Runs in a reader's thread. Numbers, days and times are written as on the screen of who has ordered the file. */
export function answer(database: Database, { kind, order, caller, folder }: FileOrder): PackedFile | Refused {
  const access = new FormAccess(readStore(database), Caller.from(caller));
  // `separators` is one object shared by its importers, so it is changed in place, and this copy
  // puts the old marks back even when planning throws.
  const usual = { ...separators };
  Object.assign(separators, numberMarksOf(caller.user));
  try {
    return access.caller.byOwnClock(() =>
      orRefused(() => {
        const { name, type, content } = planners[kind].plan(order, access, folder);
        return { name, type, content: Uint8Array.from(serialize(content)) };
      }),
    );
  } finally {
    Object.assign(separators, usual);
  }
}
