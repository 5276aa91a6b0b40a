import { raise } from "../../base/events/raise";
import { reportFailure } from "../../base/events/reportFailure";
import { failedResponseOf } from "../../core/errors/failedResponseOf";

/** Tells the user of a failure that no caller is left to handle. */
export function reportApiFailure(error: unknown): void {
  const response = failedResponseOf(error);
  if (response) raise({ response });
  else reportFailure(error);
}
