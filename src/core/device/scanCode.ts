import { raise } from "../../base/events/raise";
import { html } from "../../base/text/html";
import { phoneShell, type ScannedCode } from "../../platform/phoneShell";
import { UI } from "../../ui/UI";

/** Scans a code with the phone's camera. Nothing when the user gives up, or has been told what went wrong. */
export async function scanCode(): Promise<ScannedCode | undefined> {
  const code = await phoneShell()?.barcodeScanner?.scan({ showTorchButton: true }).catch(tell);
  return code?.cancelled ? undefined : code;
}

function tell(error: unknown): undefined {
  if (typeof error === "string" && /scan is already in progress/i.test(error)) return;
  raise({ msg: `Barcode Error: ${error}`, sourceClass: "scanCode" });
  void UI.alert("Barcode Error", html`${String(error)}`);
}
