import { createRoot } from "react-dom/client";
import { handleErrorsWith } from "../base/events/raise";
import { startChat } from "../chat/startChat";
import { guardLeaving } from "../core/device/guardLeaving";
import type { EmbeddedLayer } from "../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import { Errors } from "../core/errors/ErrorLog";
import { handleError } from "../core/errors/handleError";
import { watchPage } from "../core/errors/watchPage";
import { hookAllRequests } from "../core/requests/hookAllRequests";
import { Account } from "../core/session/Account";
import "../data/sharedCollections";
import { AppThemeProvider } from "../ui/AppThemeProvider";
import { type Directory, openFrom, Windows } from "../ui/screens";
import { appTheme } from "../ui/theme";
import { explainMissingFiles } from "./explainMissingFiles";
import { followDevice } from "./followDevice";
import { followStartAddress } from "./followStartAddress";
import { Viewport } from "./Viewport";
import { ViewportController } from "./ViewportController";
import { workOffline } from "./workOffline";

/** Brings the page from its start picture to the viewport. */
export function startApplication(screens: Directory, loadEmbeddedLayer: () => Promise<EmbeddedLayer>): void {
  handleErrorsWith(handleError);
  watchPage();
  hookAllRequests();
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
  document.getElementById("splash")?.remove();
  followStartAddress();
  createRoot(document.body.appendChild(document.createElement("div"))).render(
    <AppThemeProvider theme={appTheme}>
      <Viewport viewport={viewport} />
      <Windows />
    </AppThemeProvider>,
  );
}
