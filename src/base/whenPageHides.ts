/** Calls back whenever the page is left, closed or put aside: the last moment at which it surely runs. */
export function whenPageHides(callback: () => void): void {
  if (!globalThis.document) return;
  addEventListener("pagehide", callback);
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") callback();
  });
}
