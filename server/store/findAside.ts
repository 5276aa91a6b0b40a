import { AsyncLocalStorage } from "node:async_hooks";
import { accepted, Refusal, type Refused, refusedBy } from "../base/Refusal.ts";
import { FairTurns } from "./FairTurns.ts";
import type { Store } from "./openStore.ts";

/** What threads have found for a piece of work, by what they were asked. */
type Findings = Map<string, unknown>;

/** Who asks so often has asked about what changes all the time. */
const MOST_ASKED = 10;

const known = new AsyncLocalStorage<Findings>();
/** Searches find a free thread. A company whose documents take long waits for itself, and not the others for it. */
const turns = new FairTurns(2, 1);

/** Ends an attempt that lacks a finding. */
class Missing {
  constructor(readonly find: (findings: Findings) => Promise<void>) {}
}

/**
 * What a module's `answer` returns for the input. It would hold everybody up, so a thread works it out, and the transaction
 * begins anew with it. The input names the state of all that is read: should that change meanwhile, the thread is asked again.
 * @param tenantId The company that it is for.
 * @param mostTime In milliseconds. What takes longer is refused.
 */
export function findAside<Answer>(
  { runAside }: Store,
  module: URL,
  input: object,
  tenantId: string,
  mostTime?: number,
): Answer {
  const question = module.href + JSON.stringify(input);
  const findings = known.getStore();
  if (!findings) throw new Error("Only within transactAnew() can threads be asked.");
  if (!findings.has(question))
    throw new Missing(async () => {
      const find = () => runAside(module, input, mostTime).catch(refusedBy);
      findings.set(question, await turns.take(find, tenantId));
    });
  return accepted(findings.get(question) as Answer | Refused);
}

/** A transaction that can ask threads. */
export async function transactAnew<R>(
  store: Store,
  work: () => R | Promise<R>,
  how?: { confirms?: boolean },
): Promise<R> {
  const findings: Findings = new Map();
  const attempt = async (): Promise<R> => {
    try {
      return await known.run(findings, () => store.transaction(work, how));
    } catch (error) {
      if (!(error instanceof Missing)) throw error;
      if (findings.size === MOST_ASKED) throw new Refusal(429);
      await error.find(findings);
      return attempt();
    }
  };
  // Whatever lives longer than the work, such as a thread that was started for it, still holds the map.
  return attempt().finally(() => findings.clear());
}
