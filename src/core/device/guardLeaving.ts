import { phoneShell } from "../../platform/phoneShell";
import { isSaid } from "../../ui/boxes/messageBox";
import { UI } from "../../ui/UI";
import { windowStack } from "../../ui/windows/WindowStack";
import { app } from "../app";

const marker = { loaded: true };
const question = ["Confirm Exit", "Do you want to leave Vexo?"] as const;

/** Asks before the back button leaves Vexo. */
export function guardLeaving(): void {
  const shell = phoneShell();
  shell?.onBackButton(() => {
    // A window that lies over the form closes first.
    if (!windowStack.escape() && app.fire("backbutton")) shell.exit?.();
  });
  // A redirect sign-in changes the history by itself: the guard comes after it.
  app.once("login-redirects-completed", guardHistory);
}

/** A state of our own lies on top of the history: going back takes it away, and only then may leave the page. */
function guardHistory(): void {
  if (history.state?.loaded !== true) history.pushState(marker, "");
  window.addEventListener("popstate", async () => {
    if (isSaid(...question)) return;
    if (await UI.confirm(...question)) history.back();
    else if (history.state?.loaded !== true) history.pushState(marker, "");
  });
}
