import { reportFailure } from "../../base/events/reportFailure";
import { mayHaveArrived, RequestError } from "../../base/transfer/http";

/**
 * Passes a write on. After a failure, what the server has now is loaded: it mostly refuses a write for what others have
 * changed or deleted, and where its answer was lost, it has done it all the same.
 */
export async function reloadIfFailed<T>(write: Promise<T>, reload: () => Promise<unknown>): Promise<T> {
  try {
    return await write;
  } catch (error) {
    if (isRefusal(error) || mayHaveArrived(error)) reload().catch(reportFailure);
    throw error;
  }
}

/** Whether the server has answered that it won't do this. Anything else may succeed another time. */
export function isRefusal(error: unknown): boolean {
  return error instanceof RequestError && refusals.includes(error.status);
}

const refusals = [400, 403, 404, 409];
