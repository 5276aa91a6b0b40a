import { raise } from "../../../base/events/raise";
import { html } from "../../../base/text/html";
import { phoneShell, type ScannedCode } from "../../../platform/phoneShell";
import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { targetOf } from "./targetOf";

/** Scans a code into a field. */
export async function scanBarcode(form: OpenForm, button: Component): Promise<void> {
  const scanner = phoneShell()?.barcodeScanner;
  const target = targetOf(form, button);
  if (!scanner || !target) return;
  const scan = () => scanner.scan({ showTorchButton: true }).catch(tell);
  const code = await underMask(form, undefined, scan);
  if (code && !code.cancelled) target.setValue(textFor(button, code, target.getValue()));
}

/** With a delimiter, a code is added to those that are there. */
function textFor(button: Component, { text, format }: ScannedCode, present: unknown): string {
  const delimiter = button.get("delimiter");
  const before = delimiter && present ? `${present}${delimiter}` : "";
  return before + text + (button.get("resultFormat") ? ` (${format})` : "");
}

function tell(error: unknown): undefined {
  if (typeof error === "string" && /scan is already in progress/i.test(error)) return;
  raise({ msg: `Barcode Error: ${error}`, sourceClass: "scanBarcode" });
  void UI.alert("Barcode Error", html`${String(error)}`);
}
