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

type FindAddress = () => Promise<string | undefined>;

/** Shows the file whose address is found: in a window of its own, or as the phone does it. Without an address, nothing. */
export async function showFile(findAddress: FindAddress, extension: string | null): Promise<void> {
  const shell = phoneShell();
  if (!shell) return showInWindow(findAddress);
  const address = await findAddress();
  if (!address) return;
  const isShownInside = browserFacts().os !== "Android" || shownOnAndroid.includes(extension ?? "");
  if (isShownInside) shell.opener?.openInside(address, inside);
  else shell.opener?.openOutside(address);
}

async function showInWindow(findAddress: FindAddress): Promise<void> {
  // Opens at the press itself: Safari blocks windows that come after a request.
  const preview = window.open("", "preview", "width=640,height=640");
  if (!preview) return UI.alert("Pop-up window blocked", "Please allow pop-up windows in your browser.");
  let address: string | undefined;
  try {
    address = await findAddress();
  } finally {
    if (!address) preview.close();
  }
  if (!address) return;
  preview.opener = null; // what others have uploaded gets no hold of this page
  preview.location.replace(address);
  preview.focus();
}
