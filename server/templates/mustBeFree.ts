import { Refusal } from "../base/Refusal.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";

/** Refuses a change of a template whose lock another designer holds. */
export function mustBeFree({ lockedBy }: Template, { userId }: Caller): void {
  if (lockedBy && lockedBy !== userId) throw new Refusal(423);
}
