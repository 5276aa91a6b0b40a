import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { dateOrder } from "../base/dates/dates";
import { handleErrorsWith, raise } from "../base/events/raise";
import { emptyAnswer, sendPlain } from "../base/transfer/http";
import { app } from "../core/app";
import { guardLeaving } from "../core/device/guardLeaving";
import { Errors } from "../core/errors/ErrorLog";
import { handleError } from "../core/errors/handleError";
import { watchPage } from "../core/errors/watchPage";
import { hookAllRequests } from "../core/requests/hookAllRequests";
import { sendWhenBack } from "../core/requests/sendWhenBack";
import { Account } from "../core/session/Account";
import Login from "../core/session/Login";
import { tellTimeZone } from "../core/session/tellTimeZone";
import { Info } from "../core/settings/Info";
import { opensForNewPassword } from "../core/settings/startParameter";
import { phoneShell } from "../platform/phoneShell";
import { AppThemeProvider } from "../ui/AppThemeProvider";
import { isSaid } from "../ui/boxes/messageBox";
import { undoInPlace } from "../ui/gestures/undoInPlace";
import { painted } from "../ui/painted";
import { Windows } from "../ui/screens";
import { setDirectory } from "../ui/screens/directory";
import { endAllScreens } from "../ui/screens/openWindows";
import { appTheme } from "../ui/theme";
import { UI } from "../ui/UI";
import { StartFailure } from "./StartFailure";

const PORTRAIT = "(orientation: portrait)";
const updated = ["Vexo Was Updated", "This page belongs to an older version. Reload it now?"] as const;

/** The code of everything but the sign-in. */
type Application = { showApplication(hasSignedIn: boolean): { content: ReactNode; drawn: Promise<void> } };

/** Brings the page from its start picture to the viewport. */
export function startApplication(loadApplication: () => Promise<Application>): void {
  handleErrorsWith(handleError);
  watchPage();
  hookAllRequests();
  tellTimeZone();
  dateOrder.isDayFirst = writesDayFirst();
  sendWhenBack();
  guardLeaving();
  undoInPlace();
  explainMissingFiles();
  followDevice();
  void Account.start();
  void Errors.start();
  void showPage(loadApplication);
}

async function showPage(loadApplication: () => Promise<Application>): Promise<void> {
  const splash = document.getElementById("splash");
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const show = (content?: ReactNode) =>
    root.render(
      <AppThemeProvider theme={appTheme}>
        {content}
        <Windows />
      </AppThemeProvider>,
    );
  let hasSignedIn = false;
  const stopListening = app.once("login", () => {
    hasSignedIn = true;
  });
  // Who has never signed in here can do nothing else: all that isn't needed for it loads behind the window.
  if (Info.compatible && !Account.getUser()?.tenantId && !opensForNewPassword()) {
    setDirectory({ "vexo-login": async () => ({ default: Login }) });
    show();
    Account.promptLogin();
    await painted();
  }
  try {
    const { showApplication } = await loadApplication();
    splash?.setAttribute("data-loaded", ""); // from here on, load-check.js has nothing to explain
    stopListening();
    const { content, drawn } = showApplication(hasSignedIn);
    show(content);
    await drawn;
  } catch (error) {
    endAllScreens(); // the sign-in window would only lead to what is missing
    show(<StartFailure />);
    throw error;
  } finally {
    // Only now: until there is something else to see, it is what everybody looks at.
    splash?.remove();
  }
}

/** Explains why a part of the application that is needed doesn't load. */
function explainMissingFiles(): void {
  document.addEventListener("load", refuseEmptyStyles, true);
  const ownScript = document.querySelector("script[type=module]")?.getAttribute("src") ?? "";
  window.addEventListener("vite:preloadError", async () => {
    const response = await sendPlain({ url: location.origin });
    const { responseText } = response;
    if (!responseText.includes('id="splash"')) raise({ response });
    // The server has this very version: the line broke for a moment.
    else if (responseText.includes(ownScript)) raise({ response: emptyAnswer() });
    else if (!isSaid(...updated) && (await UI.confirm(...updated))) location.reload();
  });
}

/** Styles in whose place the network has sent a page of its own count as loaded, and would never be asked for again. */
function refuseEmptyStyles(event: Event): void {
  const { target } = event;
  if (!(target instanceof HTMLLinkElement) || new URL(target.href).origin !== location.origin) return;
  if (target.sheet?.cssRules.length !== 0) return;
  event.stopImmediatePropagation();
  target.dispatchEvent(new Event("error"));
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

/** Whether the browser writes dates so, in its language and for its country. */
function writesDayFirst(): boolean {
  const parts = new Intl.DateTimeFormat(undefined, { day: "numeric", month: "numeric" }).formatToParts();
  return parts.find(({ type }) => type !== "literal")?.type === "day";
}
