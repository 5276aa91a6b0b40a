import { reportFailure } from "../../base/events/reportFailure";
import { isUnanswered } from "../../base/transfer/http";
import { app } from "../app";

/** Loads what is shown, and loads it again when the server is back if it hasn't answered. Failures are reported. */
export async function untilAnswered(load: () => Promise<unknown>, until?: AbortSignal): Promise<void> {
  try {
    await load();
  } catch (error) {
    if (isUnanswered(error)) app.once("serverback", () => void untilAnswered(load, until), until);
    reportFailure(error);
  }
}
