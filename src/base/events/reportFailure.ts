import { RequestError } from "../transfer/http";
import { raise } from "./raise";

/**
 * Reports the failure of work that nobody waits for. A failed request has been reported already, and a failure
 * without a reason means that the user turned back.
 */
export function reportFailure(error: unknown): void {
  if (!error || error instanceof RequestError) return;
  const { message, stack } = error instanceof Error ? error : new Error(String(error));
  raise({ msg: message, stack });
}
