import { RequestError } from "../transfer/http";
import { raise } from "./raise";

/** Reports the failure of work that nobody waits for. One without a reason means that the user turned back. */
export function reportFailure(error: unknown): void {
  if (!error) return;
  if (error instanceof RequestError) {
    error.report();
    return;
  }
  const { name, message, stack } = error instanceof Error ? error : new Error(String(error));
  raise({ msg: message || name, stack });
}
