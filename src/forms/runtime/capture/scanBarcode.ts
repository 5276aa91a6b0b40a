/*
 * Scans a code with the phone's scanner and writes it into the field that the button points to.
 * Without a scanner or a target nothing happens, and an empty scan leaves the value alone.
 */
import { scanCode } from "../../../core/device/scanCode";
import { phoneShell, type ScannedCode } from "../../../platform/phoneShell";
import type { Component } from "../../../ui/Component";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { targetOf } from "./targetOf";

/** Scans a code into a field. */
export async function scanBarcode(form: OpenForm, button: Component): Promise<void> {
  const scanner = phoneShell()?.barcodeScanner;
  const target = targetOf(form, button);
  if (!scanner || !target) return;
  const code = await underMask(form, undefined, scanCode);
  if (code) target.setValue(textFor(button, code, target.getValue()));
}

/** With a delimiter, a code is added to those that are there. */
function textFor(button: Component, { text, format }: ScannedCode, present: unknown): string {
  const delimiter = button.get("delimiter");
  // With "," as delimiter, "A1" present and "B2" scanned, the result is "A1,B2"; without a
  // delimiter "B2" replaces "A1".
  const before = delimiter && present ? `${present}${delimiter}` : "";
  return before + text + (button.get("resultFormat") ? ` (${format})` : "");
}
