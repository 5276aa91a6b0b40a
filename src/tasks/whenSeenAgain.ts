/** Calls back each time the user comes back to the browser's tab, unless there is no line. */
export function whenSeenAgain(refresh: () => void, signal: AbortSignal): void {
  const listen = () => document.visibilityState === "visible" && navigator.onLine && refresh();
  globalThis.document?.addEventListener("visibilitychange", listen, { signal });
}
