import { when } from "mobx";
import { createRoot } from "react-dom/client";
import { handleErrorsWith, raise } from "../base/events/raise";
import { sendPlain } from "../base/transfer/http";
import { startChat } from "../chat/startChat";
import { app } from "../core/app";
import { guardLeaving } from "../core/device/guardLeaving";
import type { EmbeddedLayer } from "../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import { Errors } from "../core/errors/ErrorLog";
import { handleError } from "../core/errors/handleError";
import { watchPage } from "../core/errors/watchPage";
import { hookAllRequests } from "../core/requests/hookAllRequests";
import { sendWhenBack } from "../core/requests/sendWhenBack";
import { Account } from "../core/session/Account";
import { Info } from "../core/settings/Info";
import { Forms } from "../data/documents/Forms";
import "../data/sharedCollections";
import { Templates } from "../data/templates/Templates";
import { phoneShell } from "../platform/phoneShell";
import { AppThemeProvider } from "../ui/AppThemeProvider";
import { type Directory, openFrom, Windows } from "../ui/screens";
import { appTheme } from "../ui/theme";
import { UI } from "../ui/UI";
import { followStartAddress } from "./followStartAddress";
import { Viewport } from "./Viewport";
import { ViewportController } from "./ViewportController";

const PORTRAIT = "(orientation: portrait)";

/** Brings the page from its start picture to the viewport. */
export function startApplication(screens: Directory, loadEmbeddedLayer: () => Promise<EmbeddedLayer>): void {
  handleErrorsWith(handleError);
  watchPage();
  hookAllRequests();
  sendWhenBack();
  guardLeaving();
  explainMissingFiles();
  followDevice();
  void ZaduVoz.load(loadEmbeddedLayer);
  void Account.start();
  void Errors.start();

  const viewport = new ViewportController(undefined);
  openFrom(screens, viewport);
  startChat(viewport);
  void workOffline(viewport);
  void keepWork();
  document.getElementById("splash")?.remove();
  followStartAddress();
  createRoot(document.body.appendChild(document.createElement("div"))).render(
    <AppThemeProvider theme={appTheme}>
      <Viewport viewport={viewport} />
      <Windows />
    </AppThemeProvider>,
  );
}

/** Explains why a part of the application that is needed doesn't load. */
function explainMissingFiles(): void {
  window.addEventListener("vite:preloadError", async () => {
    const response = await sendPlain({ url: location.origin });
    if (response.status !== 200) raise({ response });
    // The server is there, but has the files of a newer version only.
    else if (await UI.confirm("Vexo Was Updated", "This page belongs to an older version. Reload it now?"))
      location.reload();
  });
}

/** Follows how the device is held, and keeps dropped files from replacing the page. */
function followDevice(): void {
  window.matchMedia(PORTRAIT).addEventListener("change", onOrientationChange);
  void phoneShell()?.ready.then(updateStatusBar);
  for (const name of ["dragover", "drop"]) document.addEventListener(name, (event) => event.preventDefault());
}

function onOrientationChange(): void {
  app.fire("orientationchange");
  if (!phoneShell()) return;
  // The on-screen keyboard would stay in the old orientation.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  updateStatusBar();
}

/** A device that is held upright has room for the status bar; an iPad has none. */
function updateStatusBar(): void {
  const hasRoom = window.matchMedia(PORTRAIT).matches && (Info.device === "Phone" || Info.os === "Android");
  const statusBar = phoneShell()?.statusBar;
  if (hasRoom) statusBar?.show();
  else statusBar?.hide();
}

/**
 * A browser that is short of room clears what it wasn't asked to keep. Some put the question to the user, so it comes
 * with the first work that is kept there.
 */
async function keepWork(): Promise<void> {
  await when(() => Forms.records.length > 0 || Templates.records.some(({ dirty }) => dirty));
  if (!(await navigator.storage?.persisted?.())) await navigator.storage?.persist?.();
}

/** Registers the worker with which a browser can open Vexo without a connection. The phone application needs none. */
async function workOffline(viewport: ViewportController): Promise<void> {
  if (import.meta.env.DEV || phoneShell() || !navigator.serviceWorker) return;
  // The worker fetches the whole application, which must not hold up the start on a slow line.
  await when(() => viewport.content !== undefined);
  await navigator.serviceWorker.register("/offlineWorker.js");
}
