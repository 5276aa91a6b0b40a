import type { Reason } from "./Entity";

/** Only what user or program do is to be written: everything else comes from the storage. */
export function needsWriting(reason: Reason): boolean {
  return reason === "edit" || reason === "program";
}
