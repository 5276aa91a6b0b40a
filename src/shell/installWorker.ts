import { app } from "../core/app";

/** A browser that can never install it, such as a full one, isn't kept busy. */
const MOST_ATTEMPTS = 20;

/**
 * Has the browser install the worker with which it opens Vexo without a connection. A line that breaks ends an
 * installation; the next one begins when the server answers again, and fetches only what is missing.
 */
export async function installWorker(): Promise<void> {
  for (let attempts = 1; !(await isInstalled().catch(() => false)) && attempts < MOST_ATTEMPTS; attempts++)
    await new Promise<void>((resolve) => app.once("serverback", resolve));
}

async function isInstalled(): Promise<boolean> {
  const { installing } = await navigator.serviceWorker.register("/offlineWorker.js");
  await new Promise((ended) =>
    installing ? installing.addEventListener("statechange", ended) : ended(null),
  );
  return installing?.state !== "redundant";
}
