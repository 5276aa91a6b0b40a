import { accepted, type Refused } from "../base/Refusal.ts";
import type { SentCaller } from "../session/Caller.ts";
import { callerNow } from "../session/requireSession.ts";
import { FairTurns } from "../store/FairTurns.ts";
import type { Store } from "../store/openStore.ts";

/** What a thread needs to find out what a file is to hold: plain data, which reaches it as a copy. */
export interface FileOrder {
  kind: string;
  order: unknown;
  caller: SentCaller;
  /** Where the files are. */
  folder: string;
}

/** A `PlannedFile` whose content is serialized: this thread only hands it on. */
export interface PackedFile {
  name: string;
  type: string;
  content: Uint8Array;
}

/** One after another, so that they need one thread only: each that starts takes seconds of processor time. */
const turns = new FairTurns(1);

/**
 * Reads what an ordered file is to hold, which may stand in a thousand documents. Refuses what its caller can't have when
 * its turn comes.
 */
export async function planFile(store: Store, order: FileOrder): Promise<PackedFile> {
  const module = new URL("./readPlan.ts", import.meta.url);
  const plan = async () =>
    store.runAside<PackedFile | Refused>(module, { ...order, caller: callerNow(store, order.caller) });
  return accepted(await turns.take(plan));
}
