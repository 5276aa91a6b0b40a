import { timestamp } from "../../../base/dates/times";
import { DD2DMS } from "../../../base/numbers/coordinates";
import * as geolocation from "../../../core/device/geolocation";
import { scanCode } from "../../../core/device/scanCode";
import { phoneShell, type ScannedCode } from "../../../platform/phoneShell";
import type { Component } from "../../../ui/Component";
import { takesValue, type ValueControl } from "../../controls/kinds";
import { destinationOf } from "../destinationOf";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";

/** Scans a code into a field. */
export async function scanBarcode(form: OpenForm, button: Component): Promise<void> {
  const scanner = phoneShell()?.barcodeScanner;
  const target = targetOf(form, button);
  if (!scanner || !target) return;
  const code = await underMask(form, undefined, scanCode);
  if (code) target.setValue(textFor(button, code, target.getValue()));
}

/** Writes into a field where the device is. */
export async function getLocation(form: OpenForm, button: Component): Promise<void> {
  const target = targetOf(form, button);
  if (!target?.dataKey) return;
  const locate = () => geolocation.getLocation(3000, 10_000).catch(() => undefined); // the user has seen why
  const fix = await underMask(form, "Locating...", locate);
  if (!fix || target.isDestroyed) return;

  const { longitude, latitude } = fix;
  form.document.locationMarkers.push({
    key: target.dataKey,
    type: 1,
    location: { coordinates: [longitude, latitude] },
    timestamp: timestamp(),
  });
  const text = describe(fix, button.get("locationFormat"));
  // The marker is there already. An unchanged value isn't written, and would leave the note for the next one.
  if (text !== target.getValue()) target.set({ skipLocationSave: true });
  target.setValue(text);
}

/** The field that a button fills in, in the button's own row. Nothing when the field is locked. */
function targetOf(form: OpenForm, button: Component): ValueControl | undefined {
  const target = destinationOf(form, button);
  return takesValue(target) && !target.isReadOnly && !target.isDisabled ? target : undefined;
}

/** With a delimiter, a code is added to those that are there. */
function textFor(button: Component, { text, format }: ScannedCode, present: unknown): string {
  const delimiter = button.get("delimiter");
  const before = delimiter && present ? `${present}${delimiter}` : "";
  return before + text + (button.get("resultFormat") ? ` (${format})` : "");
}

function describe({ latitude, longitude, accuracy }: geolocation.Fix, format: unknown): string {
  const isDecimal = format === "dd" || format === "dd(a)";
  const place = isDecimal
    ? `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`
    : `${DD2DMS(latitude, true)} ${DD2DMS(longitude, false)}`;
  return format === "dd" || format === "dms" ? place : `${place} (${Math.round(accuracy)}m)`;
}
