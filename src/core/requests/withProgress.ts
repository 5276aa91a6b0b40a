import { wait } from "../../base/dates/clock";
import { awaitedRequests } from "../../base/transfer/awaitedRequests";
import { Progress } from "../../ui/boxes/Progress";
import type { AnyController } from "../../ui/screens";
import { app } from "../app";
import { Account } from "../session/Account";
import { presentOwner } from "../session/presentOwner";
import { Queue, type ReportProgress } from "./Queue";

/** Whoever takes one document for editing waits this long, in milliseconds, before a window counts and can call it off. */
export const PATIENCE = 3000;

/**
 * Runs a transfer. The progress window opens at its first report, and closes when it has ended, however. The transfer
 * can ask whether the user has cancelled it there. When it meets the end of the session, somebody else may sign in: it
 * is cancelled, and nobody hears what has come of it.
 * @param after keeps the window back for so many milliseconds
 */
export async function withProgress<T>(
  host: AnyController | undefined,
  transfer: (report: ReportProgress, isCancelled: () => boolean) => Promise<T>,
  after?: number,
): Promise<T> {
  let window: Progress | undefined;
  let hasEnded = false;
  const owner = presentOwner();
  const isForAnother = () => owner !== "" && presentOwner() !== owner;
  try {
    const report: ReportProgress = (step) => {
      // After one has failed, the others still report.
      if (!hasEnded)
        window ??= Progress.open(host, { onCancel: breakOff, due: after ? passed(after) : undefined });
      return window?.update(step);
    };
    const isCancelled = () => isForAnother() || (window?.cancelled ?? false);
    return await transfer(report, isCancelled).finally(() => (isForAnother() ? Promise.reject() : undefined));
  } finally {
    hasEnded = true;
    window?.end();
  }
}

/** Ends after so many milliseconds with somebody signed in: the window would cover what asks for the password. */
async function passed(pause: number): Promise<void> {
  await wait(pause);
  if (Account.isLoggedIn()) return;
  await new Promise<void>((resolve) => app.once("login", resolve));
  await passed(pause);
}

function breakOff(): void {
  Queue.cancel();
  awaitedRequests.breakOff();
}
