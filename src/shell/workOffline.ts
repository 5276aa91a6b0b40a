import { phoneShell } from "../platform/phoneShell";
import { UI } from "../ui/UI";

/** Registers the worker with which a browser can open Vexo without a connection. The phone application needs none. */
export async function workOffline(): Promise<void> {
  window.addEventListener("vite:preloadError", onMissingFile);
  if (import.meta.env.DEV || phoneShell() || !navigator.serviceWorker) return;
  await navigator.serviceWorker.register("/offlineWorker.js");
}

/** A page that was open while a new version was installed asks for files that are gone. */
async function onMissingFile(): Promise<void> {
  if (!navigator.onLine) return;
  const reload = await UI.confirm(
    "Vexo Was Updated",
    "This page belongs to an older version. Reload it now?",
  );
  if (reload) location.reload();
}
