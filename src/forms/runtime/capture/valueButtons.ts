import { timestamp } from "../../../base/dates/times";
import { DD2DMS } from "../../../base/numbers/coordinates";
import { html } from "../../../base/text/html";
import { isEmpty } from "../../../base/values/isEmpty";
import * as geolocation from "../../../core/device/geolocation";
import { scanCode } from "../../../core/device/scanCode";
import { phoneShell } from "../../../platform/phoneShell";
import type { Component } from "../../../ui/Component";
import { BaseField } from "../../../ui/fields/BaseField";
import { ComboBox } from "../../../ui/fields/ComboBox";
import { UI } from "../../../ui/UI";
import { destinationOf } from "../destinationOf";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";

/** Scans a code into a field. */
export async function scanBarcode(form: OpenForm, button: Component): Promise<void> {
  const scanner = phoneShell()?.barcodeScanner;
  const target = targetOf(form, button);
  if (!scanner || !target) return;
  const code = await underMask(form, undefined, scanCode);
  if (!code || target.isDestroyed) return;
  const delimiter = button.get("delimiter");
  const present = delimiter ? target.getValue() : undefined;
  const text = code.text + (button.get("resultFormat") ? ` (${code.format})` : "");
  const isJoined = !isEmpty(present) && !Array.isArray(present);
  const scanned = meantBy(target, isJoined ? `${target.text}${delimiter}${text}` : text);
  if (scanned === undefined) return;
  target.setValue(Array.isArray(present) ? [...new Set([...present, ...[scanned].flat()])] : scanned);
}

/** Writes into a field where the device is. */
export async function getLocation(form: OpenForm, button: Component): Promise<void> {
  const target = targetOf(form, button);
  if (!target?.dataKey) return;
  const locate = () => geolocation.getLocation(3000, 10_000).catch(() => undefined); // the user has seen why
  const fix = await underMask(form, "Locating...", locate);
  if (!fix || target.isDestroyed) return;

  const value = meantBy(target, describe(fix, button.get("locationFormat")));
  if (value === undefined) return;
  const { longitude, latitude } = fix;
  form.document.locationMarkers.push({
    key: target.dataKey,
    type: 1,
    location: { coordinates: [longitude, latitude] },
    timestamp: timestamp(),
  });
  // The marker is there already. An unchanged value isn't written, and would leave the note for the next one.
  if (value !== target.getValue()) target.set({ skipLocationSave: true });
  target.setValue(value);
}

/** The field that a button fills in, in the button's own row. Nothing when the field is locked. */
function targetOf(form: OpenForm, button: Component): BaseField | undefined {
  const target = destinationOf(form, button);
  return target instanceof BaseField && !target.isReadOnly && !target.isDisabled ? target : undefined;
}

/** What a text stands for in a field. Nothing, and the user is told, when it doesn't fit. */
function meantBy(target: BaseField, text: string): unknown {
  const value = target instanceof ComboBox ? choiceFor(target, text) : target.valueOfPasted(text);
  if (!isEmpty(value)) return value;
  UI.ghostMsg(html`"${text}" doesn't fit this field.`);
  return undefined;
}

/** The item of a list that has this value, else what the text would be if the user had pasted it. */
export function choiceFor(list: ComboBox, text: string): unknown {
  const item = list.findRecordByValue(text);
  const isChoice = item && list.isOffered(item) && list.isChoosable(item);
  return isChoice ? text : list.valueOfPasted(text);
}

function describe({ latitude, longitude, accuracy }: geolocation.Fix, format: unknown): string {
  const isDecimal = format === "dd" || format === "dd(a)";
  const place = isDecimal
    ? `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`
    : `${DD2DMS(latitude, true)} ${DD2DMS(longitude, false)}`;
  return format === "dd" || format === "dms" ? place : `${place} (${Math.round(accuracy)}m)`;
}
