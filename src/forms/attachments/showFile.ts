import { browserFacts } from "../../platform/browser";
import { phoneShell } from "../../platform/phoneShell";
import { UI } from "../../ui/UI";

/** What the Android shell can show by itself. */
const shownOnAndroid = [".jpg", ".jpeg", ".png", ".txt"];

const inside = {
  addressBar: false,
  navigationButtons: false,
  closeButton: "Done",
  scaling: true,
  spinner: false,
  backCloses: true,
  transition: "crossdissolve",
} as const;

/** Shows what lies at an address: in a window of its own, or as the phone does it. */
export async function showFile(address: string, extension: string | null): Promise<void> {
  const shell = phoneShell();
  if (!shell) return showInWindow(address);
  const isShownInside = browserFacts().os !== "Android" || shownOnAndroid.includes(extension ?? "");
  if (isShownInside) shell.opener?.openInside(address, inside);
  else shell.opener?.openOutside(address);
}

async function showInWindow(address: string): Promise<void> {
  const preview = window.open(address, "preview", "width=640,height=640");
  if (!preview) return UI.alert("Pop-up window blocked", "Please allow pop-up windows in your browser.");
  preview.opener = null; // what others have uploaded gets no hold of this page
  preview.focus();
}
