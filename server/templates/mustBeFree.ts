import { Refusal } from "../http/Refusal.ts";
import type { Caller } from "../session/Caller.ts";
import type { Template } from "./Template.ts";

/** Refuses a change of a template whose lock another designer holds. */
export function mustBeFree({ lockedBy }: Template, { userId }: Caller): void {
  if (lockedBy && lockedBy !== userId) throw new Refusal(423);
}
