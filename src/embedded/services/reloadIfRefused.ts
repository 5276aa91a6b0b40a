import { reportFailure } from "../../base/events/reportFailure";
import { RequestError } from "../../base/transfer/http";

/** Passes a write on. The server mostly refuses one for what others have changed or deleted: that is loaded then. */
export async function reloadIfRefused<T>(write: Promise<T>, reload: () => Promise<unknown>): Promise<T> {
  try {
    return await write;
  } catch (error) {
    if (isRefusal(error)) reload().catch(reportFailure);
    throw error;
  }
}

/** Whether the server has answered that it won't do this. Anything else may succeed another time. */
export function isRefusal(error: unknown): boolean {
  return error instanceof RequestError && refusals.includes(error.status);
}

const refusals = [400, 403, 404, 409];
