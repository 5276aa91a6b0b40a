import { when } from "mobx";
import { phoneShell } from "../platform/phoneShell";
import type { ViewportController } from "./ViewportController";

/** Registers the worker with which a browser can open Vexo without a connection. The phone application needs none. */
export async function workOffline(viewport: ViewportController): Promise<void> {
  if (import.meta.env.DEV || phoneShell() || !navigator.serviceWorker) return;
  // It fetches the whole application, which must not hold up the start on a slow line.
  await when(() => viewport.content !== undefined);
  await navigator.serviceWorker.register("/offlineWorker.js");
}
