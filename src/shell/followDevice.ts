import { app } from "../core/app";
import { Info } from "../core/settings/Info";
import { phoneShell } from "../platform/phoneShell";

const PORTRAIT = "(orientation: portrait)";

/** Follows how the device is held, and keeps dropped files from replacing the page. */
export function followDevice(): void {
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

/** Held upright there is room for it; an iPad has none. */
function updateStatusBar(): void {
  const hasRoom = window.matchMedia(PORTRAIT).matches && (Info.device === "Phone" || Info.os === "Android");
  const statusBar = phoneShell()?.statusBar;
  if (hasRoom) statusBar?.show();
  else statusBar?.hide();
}
