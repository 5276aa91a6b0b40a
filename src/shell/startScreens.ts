import { when } from "mobx";
import { startChat } from "../chat/startChat";
import { Forms } from "../data/documents/Forms";
import "../data/sharedCollections";
import { Templates } from "../data/templates/Templates";
import { asksBeforeKeeping, keepStorage } from "../platform/keepStorage";
import { phoneShell } from "../platform/phoneShell";
import { type Directory, openFrom } from "../ui/screens";
import { followStartAddress } from "./followStartAddress";
import { installWorker } from "./installWorker";
import { ViewportController } from "./ViewportController";

/** Starts all that needs the device's documents. `hasSignedIn` tells of a sign-in that came before. */
export function startScreens(screens: Directory, hasSignedIn: boolean): ViewportController {
  const viewport = new ViewportController(undefined);
  viewport.hasMissedLogin = hasSignedIn;
  openFrom(screens, viewport);
  startChat(viewport);
  void workOffline(viewport);
  void keepWork();
  followStartAddress();
  return viewport;
}

/** From the first work on; but nobody is asked in the middle of it: that waits until somebody leaves it on the device. */
async function keepWork(): Promise<void> {
  if (asksBeforeKeeping) return;
  await when(() => Forms.records.length > 0 || Templates.records.some(({ dirty }) => dirty));
  await keepStorage();
}

/** The phone application needs no worker for that. */
async function workOffline(viewport: ViewportController): Promise<void> {
  if (import.meta.env.DEV || phoneShell() || !navigator.serviceWorker) return;
  // The worker fetches the whole application, which must not hold up the start on a slow line.
  await viewport.firstPaint;
  await installWorker();
}
