import { clock, type Timer } from "../../base/dates/clock";
import { timestamp } from "../../base/dates/times";
import { getLocation } from "../../core/device/geolocation";
import { Info } from "../../core/settings/Info";
import type { OpenForm } from "./OpenForm";

const MINUTE = 60_000;
const LEAST_DISTANCE = 25 * MINUTE;

/** Notes from time to time where a document is while it is filled in, when its template wants that. */
export class LocationMarkers {
  #timer: Timer | undefined;

  constructor(readonly form: OpenForm) {}

  /** A browser only notes the place once, a phone goes on. */
  start(): void {
    const minutes = this.form.template.locationSettings.autoIntervalMinutes;
    if (!minutes) return;
    void this.saveLocationMarker();
    if (Info.phoneShell) this.#timer = clock.setTimeout(() => this.start(), minutes * MINUTE);
  }

  stop(): void {
    clock.clearTimeout(this.#timer);
  }

  /** Adds a marker when the last one is old enough. */
  async saveLocationMarker(): Promise<void> {
    const { locationMarkers } = this.form.document;
    const last = locationMarkers[locationMarkers.length - 1];
    if (last && clock.now() - Date.parse(last.timestamp) < LEAST_DISTANCE) return;
    const position = await getLocation(3000, 15_000, true).catch(() => undefined);
    if (!position) return;
    const { longitude, latitude } = position;
    locationMarkers.push({ location: { coordinates: [longitude, latitude] }, timestamp: timestamp() });
  }
}
