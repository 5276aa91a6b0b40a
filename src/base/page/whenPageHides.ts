interface Options {
  /** Comes before those who only write down what is there. */
  first?: boolean;
  until?: AbortSignal;
}

/** Calls back whenever the page is left, closed or put aside: the last moment at which it surely runs. */
export function whenPageHides(callback: () => void, { first, until }: Options = {}): void {
  if (!globalThis.document) return;
  const options = { capture: first, signal: until };
  addEventListener("pagehide", callback, options);
  const hidden = () => {
    if (document.visibilityState === "hidden") callback();
  };
  document.addEventListener("visibilitychange", hidden, options);
}
