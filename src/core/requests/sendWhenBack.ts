import { Delay } from "../../base/dates/Delay";
import { isUnsentWaiting, sendUnsent } from "../../base/records/UnsentRecords";
import { app } from "../app";
import { Account } from "../session/Account";
import { isNewOwner } from "../session/presentOwner";
import { Request } from "./Request";

/** Milliseconds. Whoever waits for the server goes on within seconds, also where nothing else asks it. */
const ASK_EVERY = 4000;
const PAUSE = 500;

/**
 * Has changes that found no line, no server or no session sent when these are back, and tells those who wait for an
 * answer.
 */
export function sendWhenBack(): void {
  const sending = new Delay();
  const asking = new Delay();
  const maySend = () => isUnsentWaiting() && Account.isLoggedIn() && !isNewOwner();
  const send = () => {
    if (maySend() && !sending.isPending) sending.start(() => maySend() && sendUnsent(), PAUSE);
  };
  // Its answer is as good as any other: nothing else may be asked for a long time.
  const ask = () => {
    asking.start(ask, ASK_EVERY);
    const isAwaited = Account.isLoggedIn() && app.hasListeners("serverback");
    if (isAwaited || maySend())
      Request.raw({ url: "account/xsrf", silentRefresh: true, timeout: ASK_EVERY }).catch(() => undefined);
  };
  app.on("serveranswer", send);
  app.on("serveranswer", () => void app.fire("serverback"));
  app.on("userchange", send);
  globalThis.addEventListener?.("online", ask);
  ask();
}
