import type { Answer } from "../base/transfer/http";
import { app } from "./app";

/**
 * Calls back when what is shown may have changed unheard: each time the user comes back to the browser's tab, and once the
 * line or the server is back. What can take long returns its promise: it isn't begun again meanwhile.
 */
export function whenBack(refresh: () => unknown, signal: AbortSignal): void {
  let wasAway = false;
  let isUnderWay = false;
  const catchUp = async () => {
    wasAway = false;
    if (isUnderWay) return;
    isUnderWay = true;
    try {
      await refresh();
    } finally {
      isUnderWay = false;
    }
  };
  const noteVisit = () => void (document.visibilityState === "visible" && navigator.onLine && catchUp());
  globalThis.document?.addEventListener("visibilitychange", noteVisit, { signal });
  globalThis.addEventListener?.("online", catchUp, { signal });
  const noteOutage = ({ status }: Answer) => {
    if (!status || status > 500) wasAway = true;
  };
  app.on("beforerequestexception", noteOutage, signal);
  app.on("serveranswer", () => void (wasAway && catchUp()), signal);
}
