/** Lets the browser ask before the page is left while something would be lost with it. */
export function askBeforeLeaving(wouldLose: () => boolean): void {
  if (!globalThis.document) return;
  addEventListener("beforeunload", (event) => {
    if (wouldLose()) event.preventDefault();
  });
}
