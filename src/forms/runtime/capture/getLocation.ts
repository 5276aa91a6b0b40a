import { timestamp } from "../../../base/dates/times";
import { DD2DMS } from "../../../base/numbers/coordinates";
import * as geolocation from "../../../core/device/geolocation";
import type { Component } from "../../../ui/Component";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { targetOf } from "./targetOf";

/** Writes into a field where the device is. */
export async function getLocation(form: OpenForm, button: Component): Promise<void> {
  const target = targetOf(form, button);
  if (!target?.dataKey) return;
  const locate = () => geolocation.getLocation(3000, 10_000).catch(() => undefined); // the user has been told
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

function describe({ latitude, longitude, accuracy }: geolocation.Fix, format: unknown): string {
  const isDecimal = format === "dd" || format === "dd(a)";
  const place = isDecimal
    ? `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`
    : `${DD2DMS(latitude, true)} ${DD2DMS(longitude, false)}`;
  return format === "dd" || format === "dms" ? place : `${place} (${Math.round(accuracy)}m)`;
}
