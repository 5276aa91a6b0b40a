import { browserFacts } from "./browser";

/** Firefox puts the question to its user; others answer it themselves. */
export const asksBeforeKeeping = browserFacts().name === "Firefox";

/** A browser that is short of room clears what it wasn't asked to keep. */
export async function keepStorage(): Promise<void> {
  if (!(await navigator.storage?.persisted?.())) await navigator.storage?.persist?.();
}
