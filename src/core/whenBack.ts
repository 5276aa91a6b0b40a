import type { Answer } from "../base/transfer/http";
import { app } from "./app";

/**
 * Calls back when what is shown may have changed unheard: each time the user comes back to the browser's tab, and once the
 * line or the server is back.
 */
export function whenBack(refresh: () => void, signal: AbortSignal): void {
  let wasAway = false;
  const catchUp = () => {
    wasAway = false;
    refresh();
  };
  const noteVisit = () => document.visibilityState === "visible" && navigator.onLine && catchUp();
  globalThis.document?.addEventListener("visibilitychange", noteVisit, { signal });
  globalThis.addEventListener?.("online", catchUp, { signal });
  const noteOutage = ({ status }: Answer) => {
    if (!status || status > 500) wasAway = true;
  };
  app.on("beforerequestexception", noteOutage, signal);
  app.on("serveranswer", () => void (wasAway && catchUp()), signal);
}
